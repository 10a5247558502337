#pragma once

#include "core/time/calendar.h"
#include "entity/core/trigger_base.h"

namespace Kovra
{
/// Follows the player's system clock: strikes the hours and quarters, has an alarm, and turns two objects as its hands.
class ClockTrigger : public TriggerBase
{
public:
    static constexpr u16 kClass = 36;
    enum Flags : u32
    {
        QuarterPast = 1,
        HalfPast = 2,
        QuarterTo = 4,
        EveryHour = 8,
        Alarm = 16,
    };
    /// Events that have their own link set.
    enum Signal : u32
    {
        QuarterPastSignal,
        HalfPastSignal,
        QuarterToSignal,
        HourSignal,
        ChimeSignal,
        AlarmSignal,
        SignalCount,
    };

    explicit ClockTrigger(EntityId id) : TriggerBase(kClass, id) {}

    void Update() override;
    void TransferFields(RecordFields &fields) const override;

    u32 mFlags = 0;
    bool mChimes = false;   // one chime per hour of the time, on the hour
    f32 mChimeInterval = 0; // seconds
    u32 mUnused = 0;
    u32 mAlarm[3] = {}; // hour, minute, second
    EntityId mHourHand = kNoEntity;
    EntityId mMinuteHand = kNoEntity;
    u16 mLinkSets[SignalCount] = {kNoLinkSet, kNoLinkSet, kNoLinkSet, kNoLinkSet, kNoLinkSet, kNoLinkSet};

protected:
    bool ShouldTrigger() override { return false; }
    void OnTrigger() override {}
    void OnUntrigger() override {}

private:
    void CheckClock();
    void FireSignal(Signal signal);

    DateTime mSeen = GetLocalDateTime(true);
    bool mHasLooked = false; // the hands show the time since then
    f32 mCheckTimer = 0;     // seconds
    f32 mChimeTimer = 0;     // seconds
    u32 mChimesLeft = 0;
};
}
