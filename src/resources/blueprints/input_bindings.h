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

/// The attribute by which a layout names the action's binding. 0 for a number that is no action.
NameHash GetActionBindingName(u32 action);

/// Binds each action of the map to what the layout names under the action's name, and to what that binding lists as its
/// "More00", "More01" and so on. An action that the layout leaves out gets nothing.
void BuildActionMapFromBlueprints(ActionMap &map, const Blueprint *layout, Span<const NameHash> actionNames);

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
