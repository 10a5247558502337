#include "data/data_set.h"
#include "game/moves/player/player_actions.h"

namespace Kovra
{
// The keys that the game starts with. What is pressed counts in the frame in which it goes down: a switch would flip in
// every frame otherwise. What is held counts all the while.
//
// A key that does two things does them in different situations, or at different lengths: B of the pad crouches when it
// is tapped and lies down when it is held.

namespace
{
struct Binding
{
    PlayerAction mAction;
    BindingSettings mSettings;
};
}

static constexpr f32 kMouseScale = 5;   // an eighth of a degree a pixel with the slider in the middle
static constexpr f32 kTapTime = 0.3f;   // seconds; longer is a hold
static constexpr f32 kLookExponent = 2; // of sticks: fine near the middle
static constexpr f32 kAiming = 0.6f, kScoped = 0.5f, kSteady = 0.35f;

static constexpr BindingSettings Held(u32 input)
{
    return {.mType = BindingType::Key, .mInput = input, .mMode = PressMode::Held};
}

/// Still counts when a menu closes over it.
static constexpr BindingSettings HeldOn(u32 input)
{
    BindingSettings settings = Held(input);
    settings.mKeep = true;
    return settings;
}

static constexpr BindingSettings Pressed(u32 input)
{
    return {.mType = BindingType::Key, .mInput = input, .mMode = PressMode::Pressed};
}

static constexpr BindingSettings Tapped(u32 input)
{
    return {.mType = BindingType::Tap, .mInput = input, .mMode = PressMode::Released, .mMaximumHold = kTapTime};
}

static constexpr BindingSettings Kept(u32 input)
{
    return {.mType = BindingType::Hold, .mInput = input, .mMode = PressMode::Pressed, .mHoldTime = kTapTime};
}

/// For as long as it is held, but not for a tap.
static constexpr BindingSettings KeptDown(u32 input)
{
    return {.mType = BindingType::Hold, .mInput = input, .mMode = PressMode::Held, .mHoldTime = kTapTime};
}

static constexpr BindingSettings Keys(u32 positive, u32 negative)
{
    return {.mType = BindingType::Stick, .mInput = positive, .mNegativeInput = negative};
}

/// The smoothing and the exponent only count for players who want them.
static constexpr BindingSettings Mouse(u32 positive, u32 negative)
{
    constexpr f32 kSmoothing = 0.04f; // seconds
    constexpr f32 kAcceleration = 1.25f;
    return {.mType = BindingType::Stick,
            .mInput = positive,
            .mNegativeInput = negative,
            .mScale = kMouseScale,
            .mRiseTime = kSmoothing,
            .mFallTime = kSmoothing,
            .mExponent = kAcceleration};
}

static constexpr BindingSettings MoveStick(u32 positive, u32 negative)
{
    return {.mType = BindingType::Stick, .mInput = positive, .mNegativeInput = negative, .mHasCrossAxis = true};
}

/// scale: a part of the speed at which he looks round. Small corrections need more of the stick's way than it has with
/// the device's own dead zone.
static constexpr BindingSettings LookStick(u32 positive, u32 negative, f32 scale = 1)
{
    constexpr f32 kDeadZone = 0.15f;
    return {.mType = BindingType::Stick,
            .mInput = positive,
            .mNegativeInput = negative,
            .mScale = scale,
            .mNoThreshold = true,
            .mLowerBound = kDeadZone,
            .mHasCrossAxis = true,
            .mExponent = kLookExponent};
}

static constexpr Binding kKeyboard[] = {
    {PlayerAction::LookRight, Mouse(kMouseRight, kMouseLeft)},
    {PlayerAction::LookUp, Mouse(kMouseUp, kMouseDown)},
    {PlayerAction::LookRightAiming, Mouse(kMouseRight, kMouseLeft)},
    {PlayerAction::LookUpAiming, Mouse(kMouseUp, kMouseDown)},
    {PlayerAction::LookRightScoped, Mouse(kMouseRight, kMouseLeft)},
    {PlayerAction::LookUpScoped, Mouse(kMouseUp, kMouseDown)},
    {PlayerAction::LookRightTurret, Mouse(kMouseRight, kMouseLeft)},
    {PlayerAction::LookUpTurret, Mouse(kMouseUp, kMouseDown)},
    {PlayerAction::LookRightBreathHeld, Mouse(kMouseRight, kMouseLeft)},
    {PlayerAction::LookUpBreathHeld, Mouse(kMouseUp, kMouseDown)},
    {PlayerAction::MoveForward, Keys('W', 'S')},
    {PlayerAction::MoveRight, Keys('D', 'A')},
    {PlayerAction::Fast, HeldOn(kKeyLeftShift)},
    {PlayerAction::Slow, HeldOn(kKeyLeftAlt)},
    {PlayerAction::Crouch, Pressed('C')},
    {PlayerAction::Crouch, Pressed(kKeyLeftControl)},
    {PlayerAction::Prone, Pressed('X')},
    {PlayerAction::ContextMove, Pressed(kKeySpace)},
    {PlayerAction::Cover, Pressed('Q')},
    {PlayerAction::Interact, HeldOn('E')},
    {PlayerAction::ContextUse, Pressed('E')},
    {PlayerAction::Pickup, Held('E')},
    {PlayerAction::Search, HeldOn('E')},
    {PlayerAction::Aim, HeldOn(kMouseButton2)},
    {PlayerAction::ToggleScope, Pressed(kMouseButton3)},
    {PlayerAction::SwapShoulder, Pressed('V')},
    {PlayerAction::HoldBreath, Pressed(kKeyLeftShift)},
    {PlayerAction::ToggleBinoculars, Pressed('B')},
    {PlayerAction::ZoomIn, Pressed(kMouseWheelForward)},
    {PlayerAction::ZoomOut, Pressed(kMouseWheelBack)},
    {PlayerAction::Fire, Held(kMouseButton1)},
    {PlayerAction::FireWeapon, Pressed(kMouseButton1)},
    {PlayerAction::Reload, Pressed('R')},
    {PlayerAction::Rifle, Pressed('1')},
    {PlayerAction::Pistol, Pressed('2')},
    {PlayerAction::ThirdWeapon, Pressed('3')},
    {PlayerAction::PreviousWeaponWheel, Pressed(kMouseWheelForward)},
    {PlayerAction::NextWeaponWheel, Pressed(kMouseWheelBack)},
    {PlayerAction::SelectGrenade, Pressed('4')},
    {PlayerAction::SelectMine, Pressed('5')},
    {PlayerAction::NextItem, Pressed('F')},
    {PlayerAction::ReadyItem, HeldOn('G')},
    {PlayerAction::UseItem, HeldOn('G')},
    {PlayerAction::CancelItem, Held(kMouseButton2)},
    {PlayerAction::ShowMarkers, Pressed(kKeyTab)},
    {PlayerAction::Objectives, Held(kKeyTab)},
    {PlayerAction::Scoreboard, Held(kKeyTab)},
    {PlayerAction::Chat, Pressed('T')},
    {PlayerAction::TeamChat, Pressed('U')},
    {PlayerAction::Talk, Held('Y')},
    {PlayerAction::VoteYes, Pressed(kKeyF1)},
    {PlayerAction::VoteNo, Pressed(kKeyF1 + 1)},
    {PlayerAction::Respawn, Pressed(kKeySpace)},
    // These have no key until the player gives them one.
    {PlayerAction::ToggleAim, Pressed(kNoInput)},
    {PlayerAction::PreviousItem, Pressed(kNoInput)},
    {PlayerAction::SelectTripMine, Pressed(kNoInput)},
    {PlayerAction::SelectSatchel, Pressed(kNoInput)},
};

static constexpr Binding kPad[] = {
    {PlayerAction::LookRight, LookStick(kPadRightStickRight, kPadRightStickLeft)},
    {PlayerAction::LookUp, LookStick(kPadRightStickUp, kPadRightStickDown)},
    {PlayerAction::LookRightAiming, LookStick(kPadRightStickRight, kPadRightStickLeft, kAiming)},
    {PlayerAction::LookUpAiming, LookStick(kPadRightStickUp, kPadRightStickDown, kAiming)},
    {PlayerAction::LookRightScoped, LookStick(kPadRightStickRight, kPadRightStickLeft, kScoped)},
    {PlayerAction::LookUpScoped, LookStick(kPadRightStickUp, kPadRightStickDown, kScoped)},
    {PlayerAction::LookRightTurret, LookStick(kPadRightStickRight, kPadRightStickLeft, kAiming)},
    {PlayerAction::LookUpTurret, LookStick(kPadRightStickUp, kPadRightStickDown, kAiming)},
    {PlayerAction::LookRightBreathHeld, LookStick(kPadRightStickRight, kPadRightStickLeft, kSteady)},
    {PlayerAction::LookUpBreathHeld, LookStick(kPadRightStickUp, kPadRightStickDown, kSteady)},
    {PlayerAction::MoveForward, MoveStick(kPadLeftStickUp, kPadLeftStickDown)},
    {PlayerAction::MoveRight, MoveStick(kPadLeftStickRight, kPadLeftStickLeft)},
    {PlayerAction::ToggleFast, Pressed(kPadLeftStick)},
    {PlayerAction::HoldBreath, Pressed(kPadLeftStick)},
    {PlayerAction::Crouch, Tapped(kPadB)},
    {PlayerAction::Prone, Kept(kPadB)},
    {PlayerAction::ContextMove, Pressed(kPadA)},
    {PlayerAction::Cover, Pressed(kPadLeftShoulder)},
    {PlayerAction::Interact, HeldOn(kPadX)},
    {PlayerAction::ContextUse, Kept(kPadX)},
    {PlayerAction::Pickup, Held(kPadX)},
    {PlayerAction::Search, HeldOn(kPadX)},
    {PlayerAction::Aim, HeldOn(kPadLeftTrigger)},
    {PlayerAction::ToggleScope, Pressed(kPadRightStick)},
    {PlayerAction::SwapShoulder, Pressed(kPadUp)},
    {PlayerAction::ToggleBinoculars, Pressed(kPadDown)},
    {PlayerAction::ZoomIn, Pressed(kPadUp)},
    {PlayerAction::ZoomOut, Pressed(kPadDown)},
    {PlayerAction::Fire, Held(kPadRightTrigger)},
    {PlayerAction::FireWeapon, Pressed(kPadRightTrigger)},
    {PlayerAction::Reload, Tapped(kPadX)},
    {PlayerAction::NextWeapon, Pressed(kPadY)},
    {PlayerAction::PreviousItem, Pressed(kPadLeft)},
    {PlayerAction::NextItem, Pressed(kPadRight)},
    {PlayerAction::ReadyItem, HeldOn(kPadRightShoulder)},
    {PlayerAction::UseItem, HeldOn(kPadRightShoulder)},
    {PlayerAction::CancelItem, Held(kPadB)},
    {PlayerAction::ShowMarkers, Pressed(kPadBack)},
    {PlayerAction::Objectives, Held(kPadBack)},
    {PlayerAction::Scoreboard, Held(kPadBack)},
    {PlayerAction::Talk, KeptDown(kPadUp)},
    {PlayerAction::Respawn, Pressed(kPadA)},
};

// While a bullet camera runs: on with the game.
static constexpr Binding kBulletCamKeyboard[] = {{PlayerAction::ContextMove, Pressed(kKeySpace)}};
static constexpr Binding kBulletCamPad[] = {{PlayerAction::ContextMove, Pressed(kPadA)}};

// While a cutscene plays: to its end.
static constexpr Binding kCutsceneKeyboard[] = {{PlayerAction::ContextMove, Pressed(kKeySpace)}};
static constexpr Binding kCutscenePad[] = {{PlayerAction::ContextMove, Pressed(kPadA)}};

/// A blueprint for each binding, and one that lists them by action. Further bindings of an action hang on its first.
static void AddLayout(DataSet &data, const char *name, Span<const Binding> bindings)
{
    constexpr u32 kMostAttributes = 32;
    const auto nameBinding = [&](u32 index) { return HashNameContinue(HashName(name), ".") * 31 + index + 1; };
    DynamicArray<BlueprintAttributeData> layout;
    for (u32 index = 0; index < bindings.mCount; ++index)
    {
        BlueprintAttributeData attributes[kMostAttributes + 1];
        u32 count = GetBindingAttributes(bindings[index].mSettings, {attributes, kMostAttributes});
        const bool isSecond = index > 0 && bindings[index - 1].mAction == bindings[index].mAction;
        const bool hasSecond = index + 1 < bindings.mCount && bindings[index + 1].mAction == bindings[index].mAction;
        if (hasSecond)
        {
            attributes[count++] = BlueprintAttributeData::Hash("More00", nameBinding(index + 1));
        }
        data.AddBlueprint("Controls", {nameBinding(index), 0, {attributes, count}});
        if (!isSecond)
        {
            const NameHash action = GetActionBindingName(static_cast<u32>(bindings[index].mAction));
            layout.GrowAndAppend(BlueprintAttributeData::Hash(action, nameBinding(index)));
        }
    }
    data.AddBlueprint("Controls", {HashName(name), 0, layout});
}

namespace
{
struct Exchange
{
    u32 mA, mB;
};
}

static constexpr Exchange kSticks[] = {{kPadLeftStickUp, kPadRightStickUp},
                                       {kPadLeftStickDown, kPadRightStickDown},
                                       {kPadLeftStickLeft, kPadRightStickLeft},
                                       {kPadLeftStickRight, kPadRightStickRight},
                                       {kPadLeftStick, kPadRightStick}};
static constexpr Exchange kTriggers[] = {{kPadLeftShoulder, kPadLeftTrigger}, {kPadRightShoulder, kPadRightTrigger}};

/// The pad's first layout with some inputs in each other's place.
static void AddPadLayout(DataSet &data, const char *name, Span<const Exchange> exchanges)
{
    DynamicArray<Binding> bindings;
    for (Binding binding : kPad)
    {
        for (u32 *input : {&binding.mSettings.mInput, &binding.mSettings.mNegativeInput})
        {
            for (const Exchange &exchange : exchanges)
            {
                if (*input == exchange.mA || *input == exchange.mB)
                {
                    *input = exchange.mA + exchange.mB - *input;
                    break;
                }
            }
        }
        bindings.GrowAndAppend(binding);
    }
    AddLayout(data, name, bindings);
}

void AddControls(DataSet &data)
{
    AddLayout(data, "Game", kKeyboard);
    AddLayout(data, "GamePad", kPad);
    AddPadLayout(data, "GamePad2", kSticks);
    AddPadLayout(data, "GamePad3", kTriggers);
    AddLayout(data, "BulletCam", kBulletCamKeyboard);
    AddLayout(data, "BulletCamPad", kBulletCamPad);
    AddLayout(data, "Cutscene", kCutsceneKeyboard);
    AddLayout(data, "CutscenePad", kCutscenePad);
}
}
