#pragma once

// Control settings are blueprints of the category "Controls". One for each layout names for each action of the player a
// binding; a binding says which key or stick it is and how that counts: see BindingSettings.

#include "core/input/binding_sources.h"
#include "core/text/name_hash.h"

namespace Kovra
{
struct ActionMap;
struct Blueprint;
struct BlueprintAttributeData;

inline constexpr NameHash kControlsCategory = HashName("Controls");
inline constexpr u32 kPlayerActionCount = 76;

/// What the player has chosen in place of the data's controls.
struct ControlChoice
{
    static constexpr i32 kPadLayouts = 3;
    static constexpr u32 kPadButtons = 16; // from kPadA to kPadRightStick

    u16 mKeys[kPlayerActionCount][2] = {}; // of an action, and of its opposite; 0: as the data says
    i32 mPadLayout = 0;
    u8 mPadButtons[kPadButtons] = {}; // from 1 on: which one does what the layout gives to this; 0: itself
};
extern ControlChoice gControlChoice;

/// The layout of one of the controls, "Game" for instance, for the keyboard or for the pad.
const Blueprint *FindControlLayout(const char *controls, bool isForPad);

/// Of the keyboard: the chosen one, or else that of the data. kNoInput for none. isOpposite: of an action that goes two
/// ways, as "left" is of "right".
u32 GetActionKey(u32 action, bool isOpposite = false);

/// The attribute by which a layout names the action's binding. 0 for a number that is no action.
NameHash GetActionBindingName(u32 action);

/// Binds each action of the map to what the layout names under the action's name, and to what that binding lists as its
/// "More00", "More01" and so on. An action that the layout leaves out gets nothing.
void BuildActionMapFromBlueprints(ActionMap &map, const Blueprint *layout, Span<const NameHash> actionNames);

/// Puts the chosen keys into a keyboard's map that was built from a layout.
void ApplyChosenKeys(ActionMap &map);

// Buttons of the pad, by PadCode. Each does something; the player may have them do it for each other.

/// Of the player's game; kNoInput for an action that has none.
u32 GetActionPadButton(u32 action);
/// What each of them does, the other does from now on.
void ExchangePadButtons(u32 first, u32 second);
/// Stored ones may be damaged: what isn't an exchange of buttons leaves the layout as it is.
void SetPadButtons(const u8 (&buttons)[ControlChoice::kPadButtons]);
/// Puts them into a pad's map that was built from a layout.
void ApplyChosenButtons(ActionMap &map);

/// Null for no blueprint, and for one that is no binding.
[[nodiscard]] InputBindingSource *CreateBindingSourceFromBlueprint(const Blueprint *binding);

/// What the binding reads; of a stick the positive or the negative half. The device's number of values when there is
/// nothing.
u32 GetBindingInputIndex(const Blueprint *binding, bool positive, u32 device);

/// The attributes of a binding's blueprint, for those who write the data. Their number; never more than 32.
u32 GetBindingAttributes(const BindingSettings &settings, Span<BlueprintAttributeData> outAttributes);

/// A step of InitBlueprints.
void InitInputBindings();
}
