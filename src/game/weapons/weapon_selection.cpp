#include "game/weapons/weapon_selection.h"

#include "core/time/frame_timer.h"
#include "game/characters/actor_client.h"
#include "game/moves/player/player_controller.h"
#include "game/weapons/item.h"

namespace Kovra
{
static constexpr f32 kLeafingTime = 0.3f; // seconds until a choice counts

/// Before which other item it stands.
static bool StandsBefore(const Item &a, const Item &b)
{
    return a.mDataValue != b.mDataValue ? a.mDataValue < b.mDataValue : a.GetId() < b.GetId();
}

/// The nearest one behind an item, or before it. Null: the first, or the last.
static Item *FindNeighbour(const InventoryCategory &group, const Item *start, bool isBackwards)
{
    Item *best = nullptr;
    for (Item *item : group.GetItems())
    {
        const bool isBeyond = !start || (isBackwards ? StandsBefore(*item, *start) : StandsBefore(*start, *item));
        if (isBeyond && (!best || (isBackwards ? StandsBefore(*best, *item) : StandsBefore(*item, *best))))
        {
            best = item;
        }
    }
    return best;
}

NameHash FirstItemId(const InventoryCategory &group)
{
    const Item *item = FindNeighbour(group, nullptr, false);
    return item ? item->GetId() : 0;
}

NameHash NextItemId(const InventoryCategory &group, NameHash id)
{
    const Item *item = FindNeighbour(group, group.FindItem(id), false);
    return item ? item->GetId() : 0;
}

static NameHash FindUsable(const InventoryCategory &group, NameHash id, u32 argument, bool isBackwards)
{
    const Item *start = group.FindItem(id);
    const Item *item = start;
    for (u32 steps = group.GetItems().mCount + 1; steps > 0; --steps) // the end of the list is one more
    {
        item = FindNeighbour(group, item, isBackwards);
        if (item && item == start)
        {
            return 0;
        }
        if (item && group.CanSelect(*item, argument))
        {
            return item->GetId();
        }
    }
    return 0;
}

NameHash NextUsableItem(const InventoryCategory &group, NameHash id, u32 argument)
{
    return FindUsable(group, id, argument, false);
}

NameHash PreviousUsableItem(const InventoryCategory &group, NameHash id, u32 argument)
{
    return FindUsable(group, id, argument, true);
}

/// Keys that name a weapon take it at once.
static bool ReadSlotKeys(PlayerController &controller, const ActorClient &character)
{
    constexpr PlayerAction kKeys[] = {PlayerAction::Rifle, PlayerAction::Pistol, PlayerAction::ThirdWeapon};
    for (u32 entry = 0; entry < 3; ++entry)
    {
        if (controller.IsPressed(kKeys[entry]))
        {
            const Item *weapon = character.GetInventoryWeapon(entry);
            controller.mPendingWeapon = weapon ? weapon->GetId() : 0;
            controller.mWeaponSelectDelay = 0;
            return true;
        }
    }
    return false;
}

static void ReadLeafingKeys(PlayerController &controller, const InventoryCategory &group)
{
    const Item *current = group.GetCurrentItem();
    const NameHash start = controller.mPendingWeapon != 0 ? controller.mPendingWeapon : current ? current->GetId() : 0;
    const bool isWheel =
        controller.IsPressed(PlayerAction::NextWeaponWheel) || controller.IsPressed(PlayerAction::PreviousWeaponWheel);
    const bool isForwards =
        controller.IsPressed(PlayerAction::NextWeapon) || controller.IsPressed(PlayerAction::NextWeaponWheel);
    if (isForwards || isWheel || controller.IsPressed(PlayerAction::PreviousWeapon))
    {
        controller.mPendingWeapon =
            isForwards ? NextUsableItem(group, start, isWheel) : PreviousUsableItem(group, start, isWheel);
        controller.mWeaponSelectDelay = kLeafingTime;
    }
}

void UpdateWeaponSelection(PlayerController &controller, ActorClient &character)
{
    InventoryCategory *group = character.mItems.FindInventoryCategory(kWeaponGroup);
    const Item *item = character.GetSelectedItem();
    const bool isItemBusy = item && item->TestItemStateForAction(item->GetState(), false);
    if (!group || character.mFlags.mIsScripted || character.mCarriesBody || character.IsDowned() ||
        character.GetHealth() <= 0 || !character.IsCurrentMoveFree() || isItemBusy || character.mTurret != kNoEntity)
    {
        return;
    }
    const bool looksThroughGlass =
        controller.mRequestedViewMode == ViewMode::Scope || controller.mRequestedViewMode == ViewMode::Binoculars;
    if (!ReadSlotKeys(controller, character))
    {
        looksThroughGlass ? void(controller.mWeaponSelectDelay = 0) : ReadLeafingKeys(controller, *group);
    }
    if (controller.mPendingWeapon != 0 && !character.IsWeaponGroupBusy() && controller.mWeaponSelectDelay <= 0)
    {
        UseInventoryItem(*group, controller.mPendingWeapon);
        controller.mPendingWeapon = 0;
        controller.mAreBinocularsToggled = false;
    }
    controller.mWeaponSelectDelay -= gFrameTimer.mFrameTime;
}
}
