#include "entity/messages/network/missing_clients.h"

#include "core/containers/hash_table.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/core/state_requests.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
namespace
{
constexpr f32 kGenerationTime = 5; // seconds; what is destroyed is known for one to two of them
constexpr u16 kLookAtTriggerClass = 35;
constexpr u16 kContainerClass = 83;

HashTable<f32> sDestroyed[2] = {HashTable<f32>(256), HashTable<f32>(256)}; // when, game clock
u32 sCurrent;
f32 sAge;
}

static void RecordDestroyedId(EntityId id, f32 time)
{
    if (f32 *known = sDestroyed[sCurrent].FindHashEntry(id))
    {
        *known = time > *known ? time : *known;
    }
    else
    {
        sDestroyed[sCurrent].InsertHashEntry(id, time);
    }
}

/// Call it when the object exists again.
static void ForgetDestroyedId(EntityId id)
{
    for (HashTable<f32> &generation : sDestroyed)
    {
        generation.RemoveHashEntry(id);
    }
}

static const f32 *FindDestroyedId(EntityId id)
{
    const f32 *time = sDestroyed[sCurrent].FindHashEntry(id);
    return time ? time : sDestroyed[sCurrent ^ 1].FindHashEntry(id);
}

static void AgeDestroyed()
{
    sAge += gFrameTimer.mFrameTime;
    if (sAge > kGenerationTime)
    {
        sAge = 0;
        sCurrent ^= 1;
        sDestroyed[sCurrent].ClearHashTable();
    }
}

/// After an object's end, accepts only messages that create it again and were sent later. Within one frame, reliable
/// messages arrive in order.
static bool IsTooLate(const EntityMessage &message)
{
    const f32 *time = FindDestroyedId(message.mSecondId);
    return time && (message.mId != MessageId::CreateClient || message.mTimeStamp < *time ||
                    (message.mTimeStamp == *time && !message.mReliable));
}

static bool HandleMessageForMissingClientObject(const EntityMessage &message)
{
    if (!IsNetworkGame())
    {
        return false;
    }
    switch (message.mId)
    {
    case MessageId::Destroy: // before anything else of it has come
        RecordDestroyedId(message.mSecondId, message.mTimeStamp);
        return true;
    case MessageId::ClassState:
    case MessageId::OneMemberMoved:
    case MessageId::MembersMoved:
        if (message.mSenderClass == kLookAtTriggerClass || message.mSenderClass == kContainerClass)
        {
            RequestClassState(message);
        }
        return true;
    default:
        return false;
    }
}

void StartMissingClients()
{
    FlushDestroyedIds();
    gEntityHooks.mClientCreated = ForgetDestroyedId;
    gEntityHooks.mClientDestroyed = RecordDestroyedId;
    gEntityHooks.mAgeDestroyedIds = AgeDestroyed;
    gMessageHooks.mIsTooLate = IsTooLate;
    gMessageHooks.mMissingClient = HandleMessageForMissingClientObject;
}

void FlushDestroyedIds()
{
    for (HashTable<f32> &generation : sDestroyed)
    {
        generation.DestroyHashTable();
    }
    sCurrent = 0;
    sAge = 0;
}
}
