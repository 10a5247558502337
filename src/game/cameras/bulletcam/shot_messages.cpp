#include "game/cameras/bulletcam/shot_messages.h"

#include "core/containers/dynamic_array.h"
#include "core/time/frame_timer.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
namespace
{
struct ShotMessage
{
    EntityMessage *mMessage;
    f32 mDelay;
    u32 mSegment;
    i32 mShot;
};
}

static DynamicArray<ShotMessage> sMessages; // in the order in which they came

void QueueShotMessage(EntityMessage *message, f32 delay, u32 segment, i32 shot)
{
    if (message && !sMessages.GrowAndAppend({message, delay, segment, shot}))
    {
        PostEntityMessage(message);
    }
}

/// Posts all messages that are due, one at a time: each may change the list.
template <class Condition>
static void PostThose(Condition &&isDue)
{
    for (u32 i = 0; i < sMessages.GetCount();)
    {
        if (!isDue(sMessages[i]))
        {
            ++i;
            continue;
        }
        EntityMessage *message = sMessages[i].mMessage;
        sMessages.RemoveArrayElements(i);
        PostEntityMessage(message);
        i = 0;
    }
}

void TickShotMessages(i32 heldShot)
{
    for (ShotMessage &message : sMessages)
    {
        message.mDelay -= gFrameTimer.mScaledFrameTime;
    }
    PostThose([heldShot](const ShotMessage &message) { return message.mDelay <= 0 && message.mShot != heldShot; });
}

void ReleaseShotMessages(u32 lastSegment, i32 shot)
{
    PostThose([=](const ShotMessage &message) { return message.mShot == shot && message.mSegment <= lastSegment; });
}

void RemoveShotMessages(MessageId id, i32 shot, u32 segment)
{
    for (u32 i = sMessages.GetCount(); i-- > 0;)
    {
        const ShotMessage &message = sMessages[i];
        if (message.mMessage->mId == id && message.mShot == shot && (segment == 0 || message.mSegment == segment))
        {
            ReleaseEntityMessage(message.mMessage);
            sMessages.RemoveArrayElements(i);
        }
    }
}

void ClearShotMessages()
{
    for (const ShotMessage &message : sMessages)
    {
        ReleaseEntityMessage(message.mMessage);
    }
    sMessages.ClearBuffer();
}

u32 CountShotMessages(i32 shot)
{
    u32 count = 0;
    for (const ShotMessage &message : sMessages)
    {
        count += message.mShot == shot;
    }
    return count;
}
}
