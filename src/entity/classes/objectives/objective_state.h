#pragma once

#include "core/types.h"

namespace Kovra
{
/// Payload of an objective's MessageId::ClassState: the layout can't change.
struct ObjectiveStatePayload
{
    u8 mState = 0;
    u8 mUnused[3] = {};
    u32 mCount = 0;
    u8 mIsTimerRunning = 0;
    u8 mAlsoUnused[3] = {};
    f32 mEndTime = 0; // game clock; if the rate is 0, the seconds left
    f32 mEffectiveRate = 1;
    f32 mTimeLimit = 0;
};
static_assert(sizeof(ObjectiveStatePayload) == 24);
}
