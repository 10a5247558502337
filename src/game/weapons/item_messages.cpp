// Messages between the copies of an item.

#include "entity/messages/achievement_triggers.h"
#include "entity/messages/message_router.h"
#include "entity/messages/remote_messages.h"
#include "game/characters/actor_client.h"
#include "game/characters/item_holder.h"
#include "game/weapons/item.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// Splits up ItemPayload's last word, and adds another one that these messages have.
struct ItemStatePayload
{
    u32 mCategory = 0;
    u32 mItem = 0;
    u8 mParameter = 0;
    u8 mAction = 0;
    u16 mCountAndFlags = 0;
    u32 mUnused = 0;
};
static_assert(sizeof(ItemStatePayload) == 16);

constexpr u16 kCountMask = 0x3FF;
constexpr u16 kAtOnce = 0x400;
constexpr u16 kNotifies = 0x800;
}

bool Item::PostItemMessage(MessageId id, u32 address, u8 action, u8 parameter, bool atOnce) const
{
    ItemStatePayload payload;
    payload.mCategory = mCategory.GetKey();
    payload.mItem = mId;
    payload.mParameter = parameter;
    payload.mAction = action;
    payload.mCountAndFlags =
        static_cast<u16>(std::min<u32>(GetUnits(), kCountMask) | (atOnce ? kAtOnce : 0) | kNotifies);
    EntityMessage *message = CreateEntityMessage(id, payload);
    if (!message)
    {
        return false;
    }
    message->mAddress = address;
    message->mSecondId = GetHolder().GetOwnerId();
    message->mReliable = true;
    PostEntityMessage(message);
    return true;
}

void Item::TellItemUse() const
{
    const ActorClient *owner = QueryOwnerState(GetHolder()) ? GetHolder().GetActorClient() : nullptr;
    if (!owner)
    {
        return;
    }
    if (EntityMessage *message = CreateEntityMessage(MessageId::RaiseAchievementEvent,
                                                     KeyValuePayload{AchievementEvent::kItemUsed, mItemType}))
    {
        SendReliably(*owner, message, owner->GetPlayerId());
    }
}

/// Limits the count, because other machines send it. A firearm limits its own.
static void TakeCount(Item &item, u32 count)
{
    const bool isFirearm = item.GetKind() == ItemKind::Firearm;
    item.SetUnits(isFirearm ? count & kCountMask : std::min(count & kCountMask, std::max(item.mMaximumCount, 1u)));
}

bool Item::HandleItemMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::ItemSelection:
    case MessageId::ItemStep:
    case MessageId::RequestWeaponAction:
    case MessageId::RequestItemUse:
        break;
    case MessageId::ItemCount:
        if (const ItemPayload *payload = message.GetPayload<ItemPayload>(); payload && !GetHolder().HasAuthority())
        {
            TakeCount(*this, payload->mCounts);
        }
        return true;
    case MessageId::ItemCleared:
        mIsUnlimited = false;
        SetUnits(0);
        return true;
    default:
        return false;
    }
    // The last word is unused, and level data leaves it out.
    const ItemPayload *start = message.GetPayload<ItemPayload>();
    if (!start || message.mTimeStamp < mLastMessageTime)
    {
        return true;
    }
    ItemStatePayload payload;
    __builtin_memcpy(static_cast<void *>(&payload), start, sizeof(ItemPayload));
    mLastMessageTime = message.mTimeStamp;

    const bool decides = GetHolder().HasAuthority();
    if (message.mId == MessageId::RequestWeaponAction)
    {
        if (decides)
        {
            RequestWeaponAction(payload.mAction, payload.mParameter);
        }
        return true;
    }
    if (message.mId == MessageId::RequestItemUse)
    {
        if (decides)
        {
            RequestItemUse((payload.mCountAndFlags & kAtOnce) != 0, payload.mParameter);
        }
        return true;
    }
    if (!decides)
    {
        if (message.mId == MessageId::ItemSelection)
        {
            FollowSelection(payload.mAction, payload.mParameter);
        }
        else
        {
            FollowStep(payload.mParameter);
        }
        TakeCount(*this, payload.mCountAndFlags);
    }
    if (GetHolder().IsMirror() &&
        (message.mId == MessageId::ItemSelection || (payload.mCountAndFlags & kNotifies) != 0))
    {
        RepostEntityMessage(message, ToClientObjects, GetHolder().GetOwnerId(), Reliability::Yes, false);
    }
    return true;
}
}
