#include "game/weapons/consumable_item.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/time/frame_timer.h"
#include "entity/messages/message_router.h"
#include "game/characters/action_names.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/item_holder.h"
#include "game/objects/thing_attributes.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
ConsumableItem::ConsumableItem(InventoryCategory &category, NameHash id) : Item(ItemKind::Consumable, category, id)
{
    AllowStates(0xE0);
}

void ConsumableItem::LoadItemData()
{
    Item::LoadItemData();
    const Blueprint *data = GetDataRecord();
    mEffect = GetBlueprintInt(data, 0x8A93967E, 0);
    mValues[0] = GetBlueprintFloat(data, ItemAttribute::kHealth, 0);
    mValues[1] = GetBlueprintFloat(data, ItemAttribute::kHealingTime, 0);
}

/// Returns the health that it hasn't restored yet. Guests' machines don't hear that from the host.
f32 ConsumableItem::GetHealthToCome() const
{
    const f32 timeLeft = mValues[1] - (gFrameTimer.mScaledTime - mUseTime);
    return timeLeft > 0 ? mHealing * timeLeft / mValues[1] : 0;
}

bool ConsumableItem::CanUseNow() const
{
    const ActorClient *owner = GetHolder().GetActorClient();
    return !IsEmpty() && owner && owner->GetHealth() + GetHealthToCome() < owner->GetMaximumHealth();
}

bool CanUseBesideWeapon(const Item &item)
{
    const Item *weapon = item.GetHolder().GetCurrentCategoryItem(kWeaponGroup);
    if (!weapon || weapon->IsWeaponStateUsable(weapon->GetState(), true))
    {
        return true;
    }
    return weapon->IsWeaponStateUsable(weapon->GetState(), false) && weapon->GetActionCode() == 1 &&
           weapon->IsGoingTo(ItemState::Ready);
}

bool ConsumableItem::CanUseItem(u8 action, u8 parameter) const
{
    return CanUseBesideWeapon(*this) && Item::CanUseItem(action, parameter);
}

void ConsumableItem::OnItemStateChanged(ItemState before, ItemState now)
{
    Item::OnItemStateChanged(before, now);
    if (now == ItemState::Starting && GetHolder().GetClient())
    {
        const ActorClient *owner = GetHolder().GetActorClient();
        const Vector3 place = GetHolder().GetClient()->GetPosition();
        PlaySound({.mEvent = FindSoundEvent(ActionSound::kBandage),
                   .mPosition = owner && owner->IsControlledByPlayer() ? nullptr : &place});
    }
    if (now == ItemState::Acting && GetHolder().HasAuthority())
    {
        UseConsumable();
    }
}

void ConsumableItem::UseConsumable()
{
    mHealing = mValues[0] + GetHealthToCome();
    mUseTime = gFrameTimer.mScaledTime;
    const EntityId owner = GetHolder().GetOwnerId();
    if (EntityMessage *message =
            CreateEntityMessage(MessageId::ConsumableUsed, ConsumablePayload{mEffect, mValues[0], mValues[1]}))
    {
        message->mAddress = message->mSecondId = owner;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

bool ConsumableItem::IsLike(const ConsumablePayload &used) const
{
    return used.mEffect == mEffect && used.mHealth == mValues[0] && used.mDuration == mValues[1];
}

void ConsumableItem::UpdateItemLocal()
{
    if (GetTimeInState() <= 0)
    {
        return;
    }
    if (GetState() == ItemState::Starting)
    {
        RemoveCount(1);
        BeginItemAction();
    }
    else if (GetState() == ItemState::Acting && GetHolder().HasAuthority())
    {
        StepItemState(GetState(), false, 0);
    }
    else if (GetState() == ItemState::Recovering)
    {
        AdvanceItemState();
    }
}

const Item *FindAuthorityItem(const Item &mirror)
{
    const ActorClient *owner = FindActorClient(mirror.GetHolder().GetOwnerId());
    return owner ? owner->mItems.FindItem(mirror.GetCategory().GetKey(), mirror.GetId()) : nullptr;
}

void ConsumableItem::UpdateItemMirror()
{
    if (GetTimeInState() <= 0)
    {
        return;
    }
    const Item *decider = FindAuthorityItem(*this);
    if (GetState() == ItemState::Starting)
    {
        const bool isWaiting = decider && !decider->TestItemStateForAction(decider->GetState(), true) &&
                               decider->GetRequest() == ItemRequest::Action;
        if (!isWaiting)
        {
            RemoveCount(1);
            BeginItemAction();
        }
    }
    else if (GetState() == ItemState::Recovering)
    {
        const bool isWaiting = decider && decider->TestItemStateForAction(decider->GetState(), false) &&
                               decider->GetRequest() == ItemRequest::Step;
        if (!isWaiting)
        {
            AdvanceItemState();
        }
    }
}
}
