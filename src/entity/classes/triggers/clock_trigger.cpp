#include "entity/classes/triggers/clock_trigger.h"

#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/volume_base.h"
#include "entity/messages/event_links.h"

#include <utility>

namespace Kovra
{
static u32 GetSecondOfDay(u32 hour, u32 minute, u32 second)
{
    return (hour * 60 + minute) * 60 + second;
}

/// Turns the object about its own forward axis.
static void TurnHand(EntityId hand, f32 angle)
{
    BaseEntity *object = FindEntity(hand);
    Vector3 position;
    Quaternion rotation;
    if (object && gLogicHooks.mPlaceObject && GetEntityPosition(*object, position) &&
        GetEntityRotation(*object, rotation))
    {
        Vector3 angles = QuaternionToEulerAngles(rotation);
        angles.z = angle;
        gLogicHooks.mPlaceObject(hand, position, MatrixFromEulerAngles(angles));
    }
}

void ClockTrigger::FireSignal(Signal signal)
{
    FireLinkSetByIndex(mLinkSets[signal], GetId());
}

void ClockTrigger::CheckClock()
{
    const DateTime now = GetLocalDateTime(true);
    const DateTime seen = mSeen;
    mSeen = now;
    const auto isQuarter = [&](u32 flag, u8 minute)
    { return (mFlags & flag) && now.mMinute == minute && seen.mMinute == minute - 1; };
    if (isQuarter(QuarterPast, 15))
    {
        FireSignal(QuarterPastSignal);
    }
    if (isQuarter(HalfPast, 30))
    {
        FireSignal(HalfPastSignal);
    }
    if (isQuarter(QuarterTo, 45))
    {
        FireSignal(QuarterToSignal);
    }
    if ((mFlags & EveryHour) && now.mHour != seen.mHour)
    {
        if (mChimes)
        {
            mChimesLeft = now.mHour % 12 != 0 ? now.mHour % 12 : 12;
            mChimeTimer = mChimeInterval;
        }
        FireSignal(HourSignal);
    }
    // One look a second can miss the second of the alarm, and then sees the next one.
    constexpr u32 kDay = 24 * 60 * 60;
    const u32 alarm = GetSecondOfDay(mAlarm[0], mAlarm[1], mAlarm[2]);
    const u32 second = GetSecondOfDay(now.mHour, now.mMinute, now.mSecond);
    const u32 seenSecond = GetSecondOfDay(seen.mHour, seen.mMinute, seen.mSecond);
    if ((mFlags & Alarm) && (second + kDay - alarm) % kDay <= 1 && seenSecond != alarm && seenSecond != second)
    {
        FireSignal(AlarmSignal);
    }
    const bool isFirstLook = !std::exchange(mHasLooked, true);
    if (isFirstLook || now.mHour != seen.mHour)
    {
        TurnHand(mHourHand, static_cast<f32>(now.mHour % 12) * (kPi / 6));
    }
    if (isFirstLook || now.mMinute != seen.mMinute)
    {
        TurnHand(mMinuteHand, static_cast<f32>(now.mMinute) * (kPi / 30));
    }
}

void ClockTrigger::Update()
{
    mCheckTimer -= gFrameTimer.mScaledFrameTime;
    if (mCheckTimer <= 0)
    {
        mCheckTimer += 1;
        CheckClock();
    }
    if (mChimesLeft == 0)
    {
        return;
    }
    mChimeTimer -= gFrameTimer.mScaledFrameTime;
    if (mChimeTimer <= 0)
    {
        --mChimesLeft;
        mChimeTimer += mChimeInterval;
        FireSignal(ChimeSignal);
    }
}

void ClockTrigger::TransferFields(RecordFields &fields) const
{
    TriggerBase::TransferFields(fields);
    const u32 version = fields.Value(2u);
    if (version > 2)
    {
        return;
    }
    fields(mFlags, mChimes);
    fields.Unused(version == 0 ? 0 : 3);
    fields(mChimeInterval, mUnused, mAlarm);
    fields.If(version > 0, mHourHand, mMinuteHand);
    for (const u16 &linkSet : mLinkSets)
    {
        fields(linkSet);
        fields.Set(linkSet, version < 2 ? kNoLinkSet : linkSet);
    }
}

extern const EntityClass KovraEntityClass_ClockTrigger = {
    ClockTrigger::kClass, "KovraEntityClass_ClockTrigger", CreateEntity<ClockTrigger>};
}
