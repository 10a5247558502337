#pragma once

#include "core/types.h"

namespace Kovra
{
class ActorClient;
class InventoryCategory;
class PlayerController;

// Items of a group follow one another by their order, then by their ids. 0: there is none.
NameHash FirstItemId(const InventoryCategory &group);
NameHash NextItemId(const InventoryCategory &group, NameHash id);
/// The next one that can be taken, from the first on again at the end.
NameHash NextUsableItem(const InventoryCategory &group, NameHash id, u32 argument);
NameHash PreviousUsableItem(const InventoryCategory &group, NameHash id, u32 argument);

/// Each frame: the keys for weapons. Who leafs through them gets the one at which he stops.
void UpdateWeaponSelection(PlayerController &controller, ActorClient &character);
}
