#pragma once

// Control settings are blueprints of the category "Controls". Each layout has one that assigns a binding to each player
// action. A binding defines the key or stick and how its value is used: see BindingSettings.

#include "core/input/binding_sources.h"
#include "core/text/name_hash.h"

namespace Kovra
{
struct ActionMap;
struct Blueprint;
struct BlueprintAttributeData;

inline constexpr NameHash kControlsCategory = HashName("Controls");
inline constexpr u32 kPlayerActionCount = 76;

/// The player's own choices, which override the controls in the data.
struct ControlChoice
{
    static constexpr i32 kPadLayouts = 3;
    static constexpr u32 kPadButtons = 16; // from kPadA to kPadRightStick

    u16 mKeys[kPlayerActionCount][2] = {}; // for an action and its opposite; 0: default from the data
    i32 mPadLayout = 0;
    u8 mPadButtons[kPadButtons] = {}; // index + 1 of the button that replaces this one; 0: unchanged
};
extern ControlChoice gControlChoice;

/// Returns the layout for a set of controls, such as "Game", on the keyboard or the pad.
const Blueprint *FindControlLayout(const char *controls, bool isForPad);

/// Returns the keyboard key for an action: the player's choice, or else the default from the data. Returns kNoInput if
/// there is none. isOpposite: for the opposite direction of a two-way action, such as "left" for "right".
u32 GetActionKey(u32 action, bool isOpposite = false);

/// Returns the layout's attribute that names the action's binding, or 0 if there is no such action.
NameHash GetActionBindingName(u32 action);

/// Binds each action of the map to the binding that the layout assigns to it, and to the further ones that this binding
/// lists as "More00", "More01" and so on. Actions missing from the layout get no binding.
void BuildActionMapFromBlueprints(ActionMap &map, const Blueprint *layout, Span<const NameHash> actionNames);

/// Applies the player's keys to a keyboard map that was built from a layout.
void ApplyChosenKeys(ActionMap &map);

// Buttons of the pad, by PadCode. The player can swap their functions.

/// Returns the button for an action in the game, or kNoInput if it has none.
u32 GetActionPadButton(u32 action);
/// Swaps the functions of two buttons.
void ExchangePadButtons(u32 first, u32 second);
/// Restores stored buttons. If they are damaged and don't form a permutation, resets them to the layout's.
void SetPadButtons(const u8 (&buttons)[ControlChoice::kPadButtons]);
/// Applies the player's buttons to a pad's map that was built from a layout.
void ApplyChosenButtons(ActionMap &map);

/// Returns null if the blueprint is null or isn't a binding.
[[nodiscard]] InputBindingSource *CreateBindingSourceFromBlueprint(const Blueprint *binding);

/// Returns the index of the input that the binding reads. For a stick, `positive` selects its direction. Returns the
/// device's number of values if the binding reads no single input.
u32 GetBindingInputIndex(const Blueprint *binding, bool positive, u32 device);

/// Writes the attributes of a binding's blueprint, for building data. Returns their number, at most 32.
u32 GetBindingAttributes(const BindingSettings &settings, Span<BlueprintAttributeData> outAttributes);

/// Called by InitBlueprints.
void InitInputBindings();
}
