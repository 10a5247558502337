#include "ai/perception/squad_reports.h"

#include "ai/perception/character_brain.h"
#include "ai/perception/senses_settings.h"
#include "core/time/frame_timer.h"
#include "game/characters/actor.h"

namespace Kovra
{
bool AcceptsSquadReport(const PerceptionRecord &record)
{
    const bool isCertain = record.mState == PerceptionState::Perceived || record.mState == PerceptionState::Remembered;
    switch (record.mOrigin)
    {
    case PerceptionOrigin::Seen:
        return isCertain && record.mKind != SeenKind::kDead;
    case PerceptionOrigin::Heard:
        return isCertain && StimulusKind::IsShot(record.mKind) && record.mAge <= kOldNews;
    case PerceptionOrigin::Touched:
        return record.mKind != StimulusKind::kNone && record.mAge <= kOldNews;
    case PerceptionOrigin::None:
        break;
    }
    return false;
}

f32 SquadReport::GetAge() const
{
    return gFrameTimer.mScaledTime - mTime;
}

void SquadReport::Take(const PerceptionRecord &record, EntityId reporter)
{
    const f32 time = gFrameTimer.mScaledTime - record.mAge;
    if (time <= mTime)
    {
        return;
    }
    mTime = time;
    mPerceivedPosition = record.mPerceivedPosition;
    mSourcePosition = record.mSourcePosition;
    mOrigin = record.mOrigin;
    mReporter = reporter;
    mDetail = record.mOrigin == PerceptionOrigin::Touched ? record.mKind : record.mStimulusSerial;
}

/// Makes a record of somebody whom the character knows only by a squad report.
static PerceptionRecord MakeRecord(const CharacterPerceptionBrain &brain, const SquadReport &report)
{
    PerceptionRecord record;
    record.mEntity = report.mTarget;
    record.mClass = kActorClass;
    record.mAgeC = 1e30f;
    record.mPerceivedPosition = report.mPerceivedPosition;
    record.mSourcePosition = report.mSourcePosition;
    record.mDirection = report.mPerceivedPosition - brain.GetEyePosition();
    record.mDistance = NormaliseVector3(record.mDirection);
    record.mState = PerceptionState::Remembered;
    record.mIsPreferred = brain.PrefersEntity(report.mTarget);
    record.mReporter = brain.GetActor().mSquad;
    return record;
}

static PerceptionRecord *Remember(CharacterPerceptionBrain &brain, const SquadReport &report)
{
    PerceptionRecord record = MakeRecord(brain, report);
    switch (report.mOrigin)
    {
    case PerceptionOrigin::Seen:
        record.mKind = SeenKind::kAlive;
        return brain.GetTargetMemory().AddRecord(record);
    case PerceptionOrigin::Heard:
        record.mKind = report.mDetail != 0 ? StimulusKind::kCountedShot : StimulusKind::kShot;
        record.mStimulusSerial = report.mDetail;
        return brain.GetStimulusSensor().AddRecord(record);
    case PerceptionOrigin::Touched:
        return brain.GetContactSensor().RememberEntityAt(
            report.mTarget, report.mPerceivedPosition, report.mSourcePosition, report.mDetail);
    case PerceptionOrigin::None:
        break;
    }
    return nullptr;
}

void HearSquadReport(CharacterPerceptionBrain &brain, const SquadReport &report)
{
    if (brain.ExcludesEntity(report.mTarget))
    {
        return; // its ears wouldn't find the record again, and would take the same shot for a new one each frame
    }
    const PerceptionRecord *known = brain.FindAnyRecord(report.mTarget);
    if (!known)
    {
        Remember(brain, report);
        return;
    }
    const f32 age = report.GetAge();
    if (known->mState == PerceptionState::Perceived || age >= known->mAge)
    {
        return;
    }
    if (report.mOrigin == PerceptionOrigin::Heard)
    {
        const u32 kind = report.mDetail != 0 ? StimulusKind::kCountedShot : StimulusKind::kShot;
        if (!brain.GetStimulusSensor().FindRecord(report.mTarget, kind, report.mDetail))
        {
            Remember(brain, report);
        }
        return;
    }
    const bool wasSeen = report.mOrigin == PerceptionOrigin::Seen;
    PerceptionRecord *record = wasSeen ? brain.GetTargetMemory().FindRecord(report.mTarget)
                                       : brain.GetContactSensor().FindRecord(report.mTarget);
    record = record ? record : Remember(brain, report);
    if (record)
    {
        record->mPerceivedPosition = report.mPerceivedPosition;
        record->mSourcePosition = report.mSourcePosition;
        record->mKind = wasSeen ? record->mKind : report.mDetail;
        record->mAge = age;
        record->mAgeB = 0;
        record->mReporter = report.mReporter;
    }
}
}
