#include "entity/classes/triggers/time_trigger.h"

#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/entity_class.h"
#include "entity/messages/entity_message.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
/// Restarts the timer.
void TimeTrigger::OnActivateTrigger()
{
    mFlags &= ~u32(Fired);
    mRemaining = mPeriod;
}

/// Keeps the time that has already passed.
void TimeTrigger::SetPeriod(f32 period)
{
    mRemaining += period - mPeriod;
    mPeriod = period;
}

void TimeTrigger::Update()
{
    const bool isHeld = (mFlags & WaitsForCutscenes) && IsInCutscene();
    if (!(mFlags & Paused) && !isHeld)
    {
        mRemaining -= gFrameTimer.mScaledFrameTime;
    }
    mFlags &= ~u32(Fired);
    TriggerBase::Update();
}

bool TimeTrigger::ShouldTrigger()
{
    if (!(mRemaining <= 0) || (mFlags & Paused))
    {
        return false;
    }
    if (mFlags & Repeats)
    {
        // If this frame is late, the next period is shorter.
        mRemaining = mPeriod > 0 ? mPeriod + std::fmod(mRemaining, mPeriod) : 0;
        return true;
    }
    mRemaining = mPeriod;
    mFlags |= Fired;
    SetEntityEnabled(false);
    return true;
}

bool TimeTrigger::HandleMessage(const EntityMessage &message)
{
    const auto *number = message.GetPayload<FloatPayload>();
    const auto getNumber = [number](f32 otherwise) { return number ? number->mValue : otherwise; };
    switch (message.mId)
    {
    case MessageId::Reset:
        OnActivateTrigger();
        SetEntityEnabled(true);
        return true;
    case MessageId::SetElapsedTime:
        mRemaining = mPeriod - getNumber(mPeriod - mRemaining);
        return true;
    case MessageId::SetPeriod:
        SetPeriod(getNumber(mPeriod));
        return true;
    case MessageId::AddToPeriod:
        SetPeriod(std::max(mPeriod + getNumber(0), 0.0f));
        return true;
    case MessageId::AddToRemaining:
        mRemaining = std::max(mRemaining + getNumber(0), 0.0f);
        return true;
    case MessageId::PauseTimer:
        mFlags |= Paused;
        return true;
    case MessageId::UnpauseTimer:
        mFlags &= ~u32(Paused);
        return true;
    default:
        return TriggerBase::HandleMessage(message);
    }
}

void TimeTrigger::TransferFields(RecordFields &fields) const
{
    TriggerBase::TransferFields(fields);
    fields.If(fields.Value(4u) >= 4, mPeriod, mRemaining, mFlags);
}

extern const EntityClass KovraEntityClass_TimeTrigger = {
    TimeTrigger::kClass, "KovraEntityClass_TimeTrigger", CreateEntity<TimeTrigger>};
}
