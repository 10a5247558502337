#include "world/rules/delayed_responses.h"

#include "core/time/frame_timer.h"
#include "world/rules/rule_responses.h"

#include <algorithm>

namespace Kovra
{
namespace
{
constexpr u32 kMost = 512;

struct DelayedResponse
{
    f32 mDue; // of gFrameTimer.mScaledTime
    const GroupResponse *mResponse;
    RuleContext mContext;
};

DelayedResponse sWaiting[kMost]; // the next one first; of those due at the same time the newest
u32 sCount;

}

bool QueueDelayedResponse(f32 delay, const GroupResponse &response, const RuleContext &context)
{
    if (sCount == kMost)
    {
        return false;
    }
    const DelayedResponse entry = {gFrameTimer.mScaledTime + delay, &response, context};
    DelayedResponse *place = std::lower_bound(sWaiting,
                                              sWaiting + sCount,
                                              entry.mDue,
                                              [](const DelayedResponse &other, f32 due) { return other.mDue < due; });
    std::move_backward(place, sWaiting + sCount, sWaiting + sCount + 1);
    *place = entry;
    ++sCount;
    return true;
}

static bool IsAsleep(const DelayedResponse &entry)
{
    return gIsRuleObjectAsleep && gIsRuleObjectAsleep(entry.mContext);
}

void RunDueResponses()
{
    const f32 now = gFrameTimer.mScaledTime;
    u32 next = 0; // behind those that sleep
    // A group whose delay is shorter than the clock can tell would be due again at once, for ever.
    for (u32 budget = sCount; budget > 0 && next < sCount && sWaiting[next].mDue <= now; --budget)
    {
        const DelayedResponse entry = sWaiting[next];
        if (IsAsleep(entry))
        {
            ++next;
            continue;
        }
        std::move(sWaiting + next + 1, sWaiting + sCount, sWaiting + next);
        --sCount;
        if (RuleObject *object = gFindRuleObject ? gFindRuleObject(entry.mContext) : nullptr)
        {
            entry.mResponse->RunNow(entry.mContext, *object);
        }
    }
}

bool CancelDelayedResponses(RuleSide side, EntityId entity)
{
    const DelayedResponse *end = std::remove_if(
        sWaiting,
        sWaiting + sCount,
        [=](const DelayedResponse &entry) { return entry.mContext.mSide == side && entry.mContext.mEntity == entity; });
    const u32 before = sCount;
    sCount = u32(end - sWaiting);
    return sCount != before;
}

void ClearDelayedResponses()
{
    sCount = 0;
}

bool AreResponsesPending()
{
    return !std::all_of(sWaiting, sWaiting + sCount, IsAsleep);
}
}
