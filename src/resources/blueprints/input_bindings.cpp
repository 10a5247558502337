/*
 * Turns control blueprints into the input sources of an action map and lays the player's choices
 * over them. A map is first built from a layout: each action's binding is read into
 * BindingSettings and made into a source. ApplyChosenKeys or ApplyChosenButtons then changes the
 * inputs of these sources in place. The queries for a single action's key or button go from the
 * layout to the binding without needing a map. The steps that respect the player's choices share
 * gControlChoice, where zeros mean that the default holds.
 */
#include "resources/blueprints/input_bindings.h"

#include "core/input/action_map.h"
#include "core/input/devices.h"
#include "core/input/key_codes.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/blueprints/blueprint_queries.h"

#include <algorithm>

namespace Kovra
{
// Maps hold their own copies of the inputs, so a change here doesn't reach a map that is already
// built.
ControlChoice gControlChoice;

// By number. Those whose name ends with one are free.
static constexpr const char *kPlayerActions[kPlayerActionCount] = {
    "Look_RL",
    "Look_UD",
    "Look_RL_ADS",
    "Look_UD_ADS",
    "Look_RL_Scoped",
    "Look_UD_Scoped",
    "Look_RL_Turret",
    "Look_UD_Turret",
    "Look_RL_EmptyLung",
    "Look_UD_EmptyLung",
    "Move_FB",
    "Move_RL",
    "Binoculars_Zoom",
    "Scope_Hold",
    "ADS_Hold",
    "Binoculars",
    "Pause",
    "Action_17",
    "Action_18",
    "Action_19",
    "Action_20",
    "Weapon_Last",
    "Weapon_Next",
    "Weapon_Rifle",
    "Weapon_Pistol",
    "Weapon_Third",
    "Item_Last",
    "Item_Next",
    "Slow",
    "Fast",
    "Crouch",
    "Prone",
    "Reload",
    "Fire",
    "Fire_Weapon",
    "Use_Item",
    "Ready_Item",
    "Context_Move",
    "Objectives",
    "Show_Markers",
    "Chat",
    "Camera_Next",
    "Camera_Previous",
    "Respawn",
    "Empty_Lung",
    "Interact",
    "Cover",
    "Camera_Swap_Side",
    "Action_48",
    "Context_Use",
    "Pickup",
    "Scope_Zoom_In",
    "Scope_Zoom_Out",
    "Scope_ADS_Toggle",
    "Weapon_Last_Wheel",
    "Weapon_Next_Wheel",
    "Zoom_In",
    "Zoom_Out",
    "Vote_Yes",
    "Scope_Toggle",
    "ADS_Toggle",
    "Select_Grenade",
    "Search",
    "Binoculars_Toggle",
    "Cancel_Item",
    "Fast_Toggle",
    "Scoreboard",
    "Select_Item",
    "Select_Stick",
    "Select_Item_Kind_12",
    "Select_Mine",
    "Select_Item_Kind_9",
    "Select_Item_Kind_10",
    "Talk",
    "Chat_Team",
    "Vote_No",
};
// Missing names would leave null pointers at the end of the array, so checking the last entry is
// enough to notice a list that is too short.
static_assert(kPlayerActions[kPlayerActionCount - 1], "each action needs a name");

namespace
{
// Pairs an attribute's name with a member of BindingSettings. The tables below serve both
// ReadBindingSettings and GetBindingAttributes, so a field added to a table is read and written
// under the same name.
template <class Value>
struct Field
{
    const char *mName;
    Value BindingSettings::*mMember;
};

constexpr Field<u32> kWholeFields[] = {
    {"Input", &BindingSettings::mInput},
    {"NegativeInput", &BindingSettings::mNegativeInput},
    {"Count", &BindingSettings::mCount},
    {"ChargeMode", &BindingSettings::mChargeMode},
};

constexpr Field<bool> kBoolFields[] = {
    {"NoThreshold", &BindingSettings::mNoThreshold},
    {"Keep", &BindingSettings::mKeep},
    {"CrossAxis", &BindingSettings::mHasCrossAxis},
};

constexpr Field<f32> kFloatFields[] = {
    {"Scale", &BindingSettings::mScale},
    {"DeadZone", &BindingSettings::mDeadZone},
    {"LowerBound", &BindingSettings::mLowerBound},
    {"UpperBound", &BindingSettings::mUpperBound},
    {"MaximumHold", &BindingSettings::mMaximumHold},
    {"MaximumGap", &BindingSettings::mMaximumGap},
    {"HoldTime", &BindingSettings::mHoldTime},
    {"RiseTime", &BindingSettings::mRiseTime},
    {"FallTime", &BindingSettings::mFallTime},
    {"RotationTime", &BindingSettings::mRotationTime},
    {"Exponent", &BindingSettings::mExponent},
    {"RampThreshold", &BindingSettings::mRampThreshold},
    {"RampTime", &BindingSettings::mRampTime},
};

constexpr const char kType[] = "Type";
constexpr const char kMode[] = "Mode";
constexpr const char kRampCurve[] = "RampCurve";

// Combinations. Their mode is 1 to add both parts up, else they are multiplied.
constexpr NameHash kFirstPart = HashName("First");
constexpr NameHash kSecondPart = HashName("Second");
// Combinations can sit at depths 0 to 3. One at depth 4 gives no source, which ends the recursion.
constexpr u32 kMostNested = 4;
}

NameHash GetActionBindingName(u32 action)
{
    return action < kPlayerActionCount ? HashName(kPlayerActions[action]) : 0;
}

static BindingSettings ReadBindingSettings(const Blueprint *binding)
{
    // The members' initial values are the defaults for the fields in the tables, so an attribute
    // that is missing or has another type leaves its field as it was. Type, mode and ramp curve
    // fall back to 0 instead.
    BindingSettings settings;
    settings.mType = static_cast<BindingType>(GetBlueprintInteger(binding, HashName(kType), 0));
    settings.mMode = static_cast<PressMode>(GetBlueprintInteger(binding, HashName(kMode), 0));
    settings.mRampCurve = GetBlueprintInt(binding, HashName(kRampCurve), 0);
    for (const auto &field : kWholeFields)
    {
        u32 &value = settings.*field.mMember;
        value = static_cast<u32>(GetBlueprintInteger(binding, HashName(field.mName), static_cast<i32>(value)));
    }
    for (const auto &field : kBoolFields)
    {
        bool &value = settings.*field.mMember;
        value = GetBlueprintBool(binding, HashName(field.mName), value);
    }
    for (const auto &field : kFloatFields)
    {
        f32 &value = settings.*field.mMember;
        value = GetBlueprintFloat(binding, HashName(field.mName), value);
    }
    return settings;
}

// Follows a reference in two steps: the attribute holds the hash of a binding's name, which is
// then looked up among the controls.
static const Blueprint *FindBinding(const Blueprint *blueprint, NameHash attribute)
{
    return FindBlueprint(kControlsCategory, GetBlueprintInt(blueprint, attribute, 0));
}

static InputBindingSource *CreateSource(const Blueprint *binding, u32 depth)
{
    const BindingSettings settings = ReadBindingSettings(binding);
    switch (settings.mType)
    {
    case BindingType::Key:
    case BindingType::Tap:
    case BindingType::Hold:
    case BindingType::Stick:
        return CreateInputBindingSource(settings);
    case BindingType::Combination:
    {
        if (depth == kMostNested)
        {
            return nullptr; // it may be made of itself
        }
        // Each part is a blueprint of its own and may be another combination, hence the depth.
        InputBindingSource *first = CreateSource(FindBinding(binding, kFirstPart), depth + 1);
        InputBindingSource *second = CreateSource(FindBinding(binding, kSecondPart), depth + 1);
        return CreateCombination(first, second, settings.mMode == PressMode{1});
    }
    default:
        return nullptr;
    }
}

InputBindingSource *CreateBindingSourceFromBlueprint(const Blueprint *binding)
{
    return CreateSource(binding, 0);
}

void BuildActionMapFromBlueprints(ActionMap &map, const Blueprint *layout, Span<const NameHash> actionNames)
{
    // The position in actionNames becomes the action's number in the map. For the player's map the
    // names must be in the order of kPlayerActions, or ApplyChosenKeys would change the wrong
    // actions.
    for (u32 action = 0; action < actionNames.mCount; ++action)
    {
        const Blueprint *binding = FindBinding(layout, actionNames[action]);
        AddActionSource(map, action, CreateBindingSourceFromBlueprint(binding));
        EnumerateIndexedAttributes(binding,
                                   HashName("More"),
                                   2,
                                   [&map, action, binding](u32, NameHash name, const AttributeValue &)
                                   {
                                       // Looks the name up in the binding, not in the layout: the
                                       // further bindings belong to the first one.
                                       const Blueprint *more = FindBinding(binding, name);
                                       AddActionSource(map, action, CreateBindingSourceFromBlueprint(more));
                                       return true;
                                   });
    }
}

/// Returns true if the player has chosen this key for any action.
static bool IsKeyChosen(u32 key)
{
    // Searches both columns as one run of 2 * 76 = 152 numbers, so a key counts whether it was
    // chosen for an action or for its opposite.
    const u16 *keys = gControlChoice.mKeys[0];
    const u16 *end = keys + 2 * kPlayerActionCount;
    return std::find(keys, end, key) != end;
}

void ApplyChosenKeys(ActionMap &map)
{
    // Index of "Chat_Team" in kPlayerActions. It has to follow if that list is reordered.
    constexpr u32 kTeamChat = 74;
    // The map may have more or fewer actions than the player's list, and the smaller count keeps
    // both arrays in range.
    for (u32 action = 0; action < std::min(map.mCount, kPlayerActionCount); ++action)
    {
        InputBindingSource *source = map.mActions[action].mSources;
        if (!source)
        {
            continue;
        }
        const u16(&keys)[2] = gControlChoice.mKeys[action];
        BindingSettings &settings = source->mSettings;
        // Only the first source takes the player's keys. Each direction is decided separately, so
        // choosing just the opposite key keeps the default for the main one.
        settings.mInput = keys[0] != 0 ? keys[0] : settings.mInput;
        settings.mNegativeInput = keys[1] != 0 ? keys[1] : settings.mNegativeInput;
        // A second key for the same is given up when the player wants it for something else. So is the only one for
        // what he can't choose a key for.
        for (source = action == kTeamChat ? source : source->mNext; source; source = source->mNext)
        {
            source->mSettings.mInput = IsKeyChosen(source->mSettings.mInput) ? u32(kNoInput) : source->mSettings.mInput;
        }
    }
}

// Buttons of the pad

static_assert(kPadRightStick - kPadA + 1 == ControlChoice::kPadButtons);

/// Sticks and what isn't a button stay.
static u32 GetChosenButton(u32 button)
{
    // Below kPadA the subtraction wraps to a huge number, so one comparison rejects inputs on both
    // sides of the range. An entry of 3 at place 0 gives kPadA + 2.
    const u32 place = button - kPadA;
    const bool isMoved = place < ControlChoice::kPadButtons && gControlChoice.mPadButtons[place] != 0;
    return isMoved ? kPadA + gControlChoice.mPadButtons[place] - 1 : button;
}

u32 GetActionPadButton(u32 action)
{
    const Blueprint *binding = FindBinding(FindControlLayout("Game", true), GetActionBindingName(action));
    return binding ? GetChosenButton(GetBindingInputIndex(binding, true, kFirstPad)) : u32(kNoInput);
}

// Compares with the buttons in use now, not with the places, so that exchanges add up. From all
// zeros, exchanging kPadA and kPadA + 1 stores 2 at place 0 and 1 at place 1. Doing it again leads
// each place back to its own button, which is stored as 0. Both arguments must be among the 16
// buttons, since their distance from kPadA has to fit the entry.
void ExchangePadButtons(u32 first, u32 second)
{
    ControlChoice choice = gControlChoice;
    for (u32 place = 0; place < ControlChoice::kPadButtons; ++place)
    {
        const u32 button = GetChosenButton(kPadA + place);
        const u32 chosen = button == first ? second : button == second ? first : button;
        choice.mPadButtons[place] = static_cast<u8>(chosen == kPadA + place ? 0 : chosen - kPadA + 1);
    }
    gControlChoice = choice;
}

void SetPadButtons(const u8 (&buttons)[ControlChoice::kPadButtons])
{
    // One bit for each button that a place leads to. Sixteen places fill sixteen bits only if no
    // button occurs twice, so a full mask proves a permutation. With 2 at place 0 and zeros
    // elsewhere, places 0 and 1 both set bit 1, bit 0 stays clear and all entries are reset.
    u32 taken = 0;
    for (u32 place = 0; place < ControlChoice::kPadButtons; ++place)
    {
        // The limit of 31 keeps the shift defined. An entry above 16 sets a bit outside the mask
        // and so fails the comparison too.
        taken |= 1u << (buttons[place] != 0 ? std::min<u32>(buttons[place] - 1, 31) : place);
    }
    const bool isExchange = taken == (1u << ControlChoice::kPadButtons) - 1;
    for (u32 place = 0; place < ControlChoice::kPadButtons; ++place)
    {
        gControlChoice.mPadButtons[place] = isExchange ? buttons[place] : u8(0);
    }
}

// Run this once for each built map. Inputs are replaced in place, so a second run would translate
// them again and undo an exchange of two buttons. Unlike the keys, the buttons are changed in all
// sources of an action.
void ApplyChosenButtons(ActionMap &map)
{
    for (u32 action = 0; action < map.mCount; ++action)
    {
        for (InputBindingSource *source = map.mActions[action].mSources; source; source = source->mNext)
        {
            source->mSettings.mInput = GetChosenButton(source->mSettings.mInput);
        }
    }
}

const Blueprint *FindControlLayout(const char *controls, bool isForPad)
{
    const NameHash name = HashNameContinue(HashName(controls), isForPad ? "Pad" : "");
    // Layout 1 adds '2' to the name, as in "GamePad2", while layout 0 has no number. If there is
    // no blueprint for the numbered name, the one without a number is used.
    const char number[] = {static_cast<char>('1' + gControlChoice.mPadLayout), '\0'};
    const bool isOther = isForPad && gControlChoice.mPadLayout != 0;
    const Blueprint *other = isOther ? FindBlueprint(kControlsCategory, HashNameContinue(name, number)) : nullptr;
    return other ? other : FindBlueprint(kControlsCategory, name);
}

u32 GetActionKey(u32 action, bool isOpposite)
{
    // The range check has to come before the array access. The bool picks the column: 0 for the
    // action itself, 1 for its opposite.
    if (action < kPlayerActionCount && gControlChoice.mKeys[action][isOpposite] != 0)
    {
        return gControlChoice.mKeys[action][isOpposite];
    }
    const Blueprint *binding = FindBinding(FindControlLayout("Game", false), GetActionBindingName(action));
    return binding ? GetBindingInputIndex(binding, !isOpposite, kKeyboardMouse) : u32(kNoInput);
}

// Only sticks have two directions. For a key, tap or hold binding, `positive` makes no difference,
// so GetActionKey finds the same default for an action and its opposite. Combinations end up in
// the default case.
u32 GetBindingInputIndex(const Blueprint *binding, bool positive, u32 device)
{
    const BindingSettings settings = ReadBindingSettings(binding);
    switch (settings.mType)
    {
    case BindingType::Key:
    case BindingType::Tap:
    case BindingType::Hold:
        return settings.mInput;
    case BindingType::Stick:
        return positive ? settings.mInput : settings.mNegativeInput;
    default:
        return GetDeviceValueCount(device);
    }
}

u32 GetBindingAttributes(const BindingSettings &settings, Span<BlueprintAttributeData> outAttributes)
{
    u32 count = 0;
    const auto add = [&](const BlueprintAttributeData &attribute)
    {
        // Once the span is full, further attributes are dropped without an error. There are 3 + 4
        // + 3 + 13 = 23 in all, not including the parts of a combination.
        if (count < outAttributes.mCount)
        {
            outAttributes[count++] = attribute;
        }
    };
    add(BlueprintAttributeData::Integer(kType, static_cast<i32>(settings.mType)));
    add(BlueprintAttributeData::Integer(kMode, static_cast<i32>(settings.mMode)));
    add(BlueprintAttributeData::Hash(kRampCurve, settings.mRampCurve));
    for (const auto &field : kWholeFields)
    {
        add(BlueprintAttributeData::Integer(field.mName, static_cast<i32>(settings.*field.mMember)));
    }
    for (const auto &field : kBoolFields)
    {
        add(BlueprintAttributeData::Bool(field.mName, settings.*field.mMember));
    }
    for (const auto &field : kFloatFields)
    {
        add(BlueprintAttributeData::Float(field.mName, settings.*field.mMember));
    }
    return count;
}

void InitInputBindings()
{
    // The settings hold only the name of a ramp curve. Looking it up at each call means that no
    // pointer is kept here that a load could invalidate.
    gFindRampCurve = [](NameHash name) { return FindBlueprintCurve(kControlsCategory, name); };
}
}
