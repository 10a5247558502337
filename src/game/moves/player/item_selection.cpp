#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/classes/triggers/action_trigger.h"
#include "frontend/hud/prompts.h"
#include "game/characters/action_names.h"
#include "game/characters/actor_client.h"
#include "game/moves/player/player_step.h"
#include "game/weapons/item_types.h"
#include "game/weapons/placeable_item.h"
#include "resources/data_names.h"

namespace Kovra
{
static constexpr f32 kCycleDelay = 0.3f; // seconds to wait for further presses
static constexpr f32 kChangePause = 0.25f;

bool ComesBefore(const Item &a, const Item &b)
{
    return a.mClassCode != b.mClassCode ? a.mClassCode < b.mClassCode : a.GetId() < b.GetId();
}

/// Returns the next or previous item of the group, which is a ring: after the last one comes the first. Returns null if
/// nothing else can be selected.
static Item *FindNeighbour(const InventoryCategory &group, const Item *from, bool isNext, bool canBeEmpty)
{
    const auto isFurther = [isNext](const Item &a, const Item &b)
    { return isNext ? ComesBefore(a, b) : ComesBefore(b, a); };
    Item *nearest = nullptr;
    Item *first = nullptr;
    for (Item *item : group.GetItems())
    {
        const bool isLeftOut = !canBeEmpty && item->IsEmpty();
        if (item == from || isLeftOut || !item->IsSelectable() || !group.CanSelect(*item, 0))
        {
            continue;
        }
        if (!first || isFurther(*item, *first))
        {
            first = item;
        }
        if (from && isFurther(*from, *item) && (!nearest || isFurther(*item, *nearest)))
        {
            nearest = item;
        }
    }
    return nearest ? nearest : first;
}

/// Chooses the next weapon by the keys.
static void ReadWeaponKeys(PlayerController &controller, const ActorClient &character, const InventoryCategory &weapons)
{
    struct Key
    {
        PlayerAction mAction;
        u32 mPlace;
    };
    constexpr Key kKeys[] = {{PlayerAction::Rifle, WeaponPlace::kRifle},
                             {PlayerAction::Pistol, WeaponPlace::kPistol},
                             {PlayerAction::ThirdWeapon, WeaponPlace::kThird}};
    for (const Key &key : kKeys)
    {
        if (controller.IsPressed(key.mAction))
        {
            const Item *weapon = character.GetInventoryWeapon(key.mPlace);
            controller.mPendingWeapon = weapon ? weapon->GetId() : 0;
            controller.mWeaponSelectDelay = 0;
            return;
        }
    }
    if (controller.mRequestedViewMode == ViewMode::Scope || controller.mRequestedViewMode == ViewMode::Binoculars)
    {
        controller.mWeaponSelectDelay = 0; // the wheel zooms
        return;
    }
    const bool hasMap = controller.IsHeld(PlayerAction::Objectives); // the wheel zooms it
    const bool isNext = controller.IsPressed(PlayerAction::NextWeapon) ||
                        (controller.IsPressed(PlayerAction::NextWeaponWheel) && !hasMap);
    const bool isPrevious = controller.IsPressed(PlayerAction::PreviousWeapon) ||
                            (controller.IsPressed(PlayerAction::PreviousWeaponWheel) && !hasMap);
    if (isNext || isPrevious)
    {
        const Item *from =
            controller.mPendingWeapon ? weapons.FindItem(controller.mPendingWeapon) : weapons.GetCurrentItem();
        const Item *weapon = FindNeighbour(weapons, from, isNext, true);
        if (weapon && weapon->mClassCode == WeaponPlace::kBinoculars) // they have a key of their own
        {
            weapon = FindNeighbour(weapons, weapon, isNext, true);
        }
        controller.mPendingWeapon = weapon ? weapon->GetId() : 0;
        controller.mWeaponSelectDelay = kCycleDelay;
    }
}

static void TakePendingWeapon(PlayerController &controller, ActorClient &character, InventoryCategory &weapons)
{
    constexpr NameHash kPistolPutAway = 0x37B1A29D;
    if (controller.mPendingWeapon == 0 || character.IsWeaponGroupBusy() || controller.mWeaponSelectDelay > 0)
    {
        return;
    }
    const Item *before = weapons.GetCurrentItem();
    const Item *now = weapons.FindItem(controller.mPendingWeapon);
    controller.mPendingWeapon = 0;
    controller.mAreBinocularsToggled = false;
    if (!now || now == before)
    {
        return;
    }
    if (now == character.GetInventoryWeapon(WeaponPlace::kPistol))
    {
        FireActionTriggers(PlayerDeed::kTakesPistol);
    }
    else if (before && before == character.GetInventoryWeapon(WeaponPlace::kPistol))
    {
        FireActionTriggers(kPistolPutAway);
    }
    character.mWeaponChangeTime = gFrameTimer.mScaledTime;
    UseInventoryItem(weapons, now->GetId());
}

void UpdateWeaponSelection(PlayerController &controller, ActorClient &character)
{
    InventoryCategory *weapons = character.mItems.FindInventoryCategory(kWeaponGroup);
    const bool hasChangedLately = gFrameTimer.mScaledTime - character.mWeaponChangeTime < kChangePause;
    if (!weapons || hasChangedLately || character.mFlags.mIsScripted || character.mCarriesBody || character.IsDowned())
    {
        return;
    }
    const Item *weapon = character.GetCurrentWeapon();
    if (weapon && weapon->mItemType == ItemType::kHeavy && character.IsProne())
    {
        character.SetCharacterPosture(Posture::Crouch, false);
    }
    if (character.IsCurrentMoveFree() && !character.IsUsingItem() && character.mTurret == kNoEntity)
    {
        ReadWeaponKeys(controller, character, *weapons);
        TakePendingWeapon(controller, character, *weapons);
    }
    controller.mWeaponSelectDelay -= gFrameTimer.mFrameTime;
}

/// Tells the player if it is a mine or a charge that has no place in front of him.
static void ExplainNoGround(const Item &item)
{
    if (item.GetKind() != ItemKind::Placeable || item.IsEmpty() ||
        static_cast<const PlaceableItem &>(item).IsPlacementValid())
    {
        return;
    }
    GetHUDPrompts().FinishPrompt(PromptId::ChosenItem); // shown again rather than twice
    GetHUDPrompts().AddPrompt({.mId = PromptId::ChosenItem,
                               .mList = HUDPrompt::List::Information,
                               .mTextCategory = HashName(Names::kMenuTexts),
                               .mTextKey = HashName("Item.NoGround")});
}

/// Selects the first usable item of this type, in the order of the group.
static void SelectItemOfType(InventoryCategory &items, i32 type)
{
    const Item *first = nullptr;
    for (const Item *item : items.GetItems())
    {
        if (item->mItemType == type && item->CanUseNow() && (!first || ComesBefore(*item, *first)))
        {
            first = item;
        }
        else if (item->mItemType == type)
        {
            ExplainNoGround(*item);
        }
    }
    if (first)
    {
        UseInventoryItem(items, first->GetId());
    }
}

/// Selects this item, or any grenade if there is none left.
static void SelectNamedItem(InventoryCategory &items, NameHash id)
{
    const Item *item = items.FindItem(id);
    if (item && item->CanUseNow())
    {
        UseInventoryItem(items, id);
    }
    else
    {
        SelectItemOfType(items, ItemType::kGrenade);
    }
}

static void ReadItemKeys(const PlayerController &controller, InventoryCategory &items, const Item *selected)
{
    struct Key
    {
        PlayerAction mAction;
        i32 mType;
    };
    constexpr Key kKeys[] = {{PlayerAction::SelectGrenade, ItemType::kGrenade},
                             {PlayerAction::SelectOtherThrown, ItemType::kOtherThrown},
                             {PlayerAction::SelectMine, ItemType::kMine},
                             {PlayerAction::SelectTripMine, ItemType::kTripMine},
                             {PlayerAction::SelectSatchel, ItemType::kSatchel}};
    struct NamedKey
    {
        PlayerAction mAction;
        NameHash mItem;
    };
    constexpr NamedKey kNamedKeys[] = {{PlayerAction::SelectItem, 0x064ADE63}, {PlayerAction::SelectStick, 0xC7E71F2B}};
    const bool isNext = controller.IsPressed(PlayerAction::NextItem);
    if (isNext || controller.IsPressed(PlayerAction::PreviousItem))
    {
        if (const Item *item = FindNeighbour(items, selected, isNext, false))
        {
            UseInventoryItem(items, item->GetId());
        }
        return;
    }
    for (const Key &key : kKeys)
    {
        if (controller.IsPressed(key.mAction) && (!selected || selected->mItemType != key.mType))
        {
            SelectItemOfType(items, key.mType);
            return;
        }
    }
    for (const NamedKey &key : kNamedKeys)
    {
        if (controller.IsPressed(key.mAction) && (!selected || selected->GetId() != key.mItem))
        {
            SelectNamedItem(items, key.mItem);
            return;
        }
    }
    if (selected && selected->mItemType == ItemType::kGrenade && selected->IsEmpty())
    {
        SelectItemOfType(items, ItemType::kGrenade); // the last of its kind is used up
    }
}

/// Fires triggers when mines are selected or put away: the level may comment on that.
static void FireItemTriggers(const Item &before, const Item &now)
{
    struct Trigger
    {
        i32 mType;
        NameHash mTaken, mPutAway;
    };
    constexpr Trigger kTriggers[] = {{ItemType::kTripMine, 0xEE59BA56, 0x76A4C3AF},
                                     {ItemType::kMine, 0xB42D1A68, 0x15206741}};
    for (const Trigger &trigger : kTriggers)
    {
        const bool isTaken = now.mItemType == trigger.mType;
        if (isTaken != (before.mItemType == trigger.mType))
        {
            FireActionTriggers(isTaken ? trigger.mTaken : trigger.mPutAway);
        }
    }
}

bool IsReloadingWeapon(const ActorClient &character)
{
    constexpr u8 kReload = 1;
    const Item *weapon = character.GetCurrentWeapon();
    return weapon && weapon->GetActionCode() == kReload && weapon->TestItemStateForAction(weapon->GetState(), false);
}

bool CanPutItemBack(const ActorClient &character)
{
    const Item *item = character.GetSelectedItem();
    return item && item->TestItemStateForAction(item->GetState(), false) && item->WaitsForRelease();
}

/// Gets the item ready while the key is held. Releasing it throws or places the item.
static void UseSelectedItem(PlayerController &controller, const ActorClient &character, Item &item)
{
    constexpr u8 kRelease = 1;
    constexpr u8 kCancel = 2;
    const bool isReady = item.IsWeaponStateUsable(item.GetState(), true);
    const bool isHeld = controller.IsHeld(PlayerAction::ReadyItem);
    controller.mHasUsedItem = controller.mHasUsedItem && isHeld;
    if (isHeld && isReady)
    {
        const bool isFree = !character.IsWeaponGroupBusy() && controller.mPendingWeapon == 0 &&
                            controller.mViewMode == ViewMode::Normal &&
                            controller.mRequestedViewMode == ViewMode::Normal && character.IsCurrentMoveFree() &&
                            character.GetSpeedClass() != SpeedClass::Sprint;
        if (isFree && !controller.mHasUsedItem && item.CanUseNow())
        {
            if (IsReloadingWeapon(character))
            {
                character.GetCurrentWeapon()->RequestItemUse(true, 0); // he needs the hand
            }
            controller.mHasUsedItem = item.RequestWeaponAction(1, 0);
        }
        else if (isFree && !controller.mHasUsedItem)
        {
            ExplainNoGround(item);
        }
        return;
    }
    if (!CanPutItemBack(character))
    {
        return;
    }
    if (controller.IsActionBlocked(PlayerAction::UseItem))
    {
        item.RequestItemUse(false, kCancel); // he hasn't let go of it
    }
    else if (!controller.IsHeld(PlayerAction::UseItem))
    {
        item.RequestItemUse(false, kRelease);
    }
    else if (controller.IsHeld(PlayerAction::CancelItem) || controller.IsPressed(PlayerAction::ToggleAim))
    {
        controller.mHasCancelledItem = true;
        item.RequestItemUse(false, kCancel);
    }
}

/// True until it has left his hand. He comes out of cover for it, and the camera makes room for the arm.
static bool IsThrowing(const ActorClient &character)
{
    const Item *item = character.GetSelectedItem();
    return item && item->GetKind() == ItemKind::Thrown &&
           (item->GetState() == ItemState::Acting || item->GetState() == ItemState::Recovering);
}

void UpdateItemSelection(PlayerController &controller, ActorClient &character)
{
    character.mFlags.mAimsThrow = IsThrowing(character);
    controller.mHasCancelledItem = controller.mHasCancelledItem && controller.IsHeld(PlayerAction::CancelItem);
    InventoryCategory *items = character.mItems.FindInventoryCategory(kItemGroup);
    if (!items || character.mFlags.mIsScripted || character.mCarriesBody || character.mTurret != kNoEntity ||
        character.IsDowned())
    {
        return;
    }
    const Item *selected = character.GetSelectedItem();
    const bool isScoped = controller.mViewMode == ViewMode::Scope || controller.mViewMode == ViewMode::Binoculars;
    if (!isScoped && (!selected || selected->IsWeaponStateUsable(selected->GetState(), true)))
    {
        ReadItemKeys(controller, *items, selected);
    }
    Item *item = character.GetSelectedItem();
    if (selected && item && item != selected)
    {
        FireItemTriggers(*selected, *item);
    }
    if (item)
    {
        UseSelectedItem(controller, character, *item);
    }
}
}
