#include "entity/core/state_requests.h"

#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
namespace
{
constexpr u32 kWindowTime = 1000; // milliseconds
constexpr EntityId kFirstRequestedId = 1000;

/// The entities that were asked for within a time.
struct RequestWindow
{
    EntityId mIds[256];
    u32 mCount;
    u32 mEnd; // milliseconds

    bool Has(EntityId id) const
    {
        for (u32 i = 0; i < mCount; ++i)
        {
            if (mIds[i] == id)
            {
                return true;
            }
        }
        return false;
    }
};

RequestWindow sWindows[2];
u32 sCurrentWindow;
}

static bool StateRequestAllowed(EntityId id)
{
    const u32 now = gFrameTimer.mMilliseconds;
    if (static_cast<i32>(now - sWindows[sCurrentWindow].mEnd) >= 0)
    {
        sCurrentWindow ^= 1;
        sWindows[sCurrentWindow].mCount = 0;
        sWindows[sCurrentWindow].mEnd = now + kWindowTime;
    }
    if (sWindows[0].Has(id) || sWindows[1].Has(id))
    {
        return false;
    }
    RequestWindow &window = sWindows[sCurrentWindow];
    if (window.mCount < 256)
    {
        window.mIds[window.mCount++] = id;
    }
    return true;
}

static void PostRequest(EntityId id, u16 classId)
{
    if (EntityMessage *message = CreateEntityMessage(MessageId::RequestState, 0, classId))
    {
        message->mAddress = id;
        message->mSecondId = GetLocalMachineId();
        PostEntityMessage(message);
    }
}

void RequestEntityState(EntityId id, u16 classId)
{
    if (id >= kFirstRequestedId)
    {
        PostRequest(id, classId);
    }
}

void RequestClassState(const EntityMessage &message)
{
    if (StateRequestAllowed(message.mSecondId))
    {
        PostRequest(message.mSecondId, message.mSenderClass);
    }
}

void ResetStateRequests()
{
    for (RequestWindow &window : sWindows)
    {
        window.mCount = 0;
        window.mEnd = gFrameTimer.mMilliseconds + kWindowTime;
    }
}
}
