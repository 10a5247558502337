#include "ai/perception/stimulus_sensor.h"

#include "ai/perception/character_brain.h"
#include "ai/perception/senses_settings.h"
#include "ai/perception/speech_events.h"
#include "ai/perception/squad_reports.h"
#include "ai/perception/stimuli.h"
#include "core/streams/record_fields.h"
#include "entity/messages/entity_message.h"
#include "game/characters/actor.h"

namespace Kovra
{
static constexpr f32 kAboveGround = 1.7f; // metres, where sources of steps are assumed

/// The position for the record of a stimulus.
static Vector3 GetPerceivedPoint(u32 kind, const Vector3 &position)
{
    return StimulusKind::IsOnGround(kind) ? position + kWorldUp * kAboveGround : position;
}

bool StimulusSensor::IgnoresStimulus(const StimulusRecord &stimulus) const
{
    if (stimulus.mKind != StimulusKind::kFromAnybody)
    {
        const Actor &self = mBrain.GetActor();
        const GamePhysicalObject *source = FindGamePhysicalObject(stimulus.mSource);
        if (stimulus.mSource == self.GetId() || (source && source->GetTeam() == self.GetTeam()))
        {
            return true;
        }
    }
    const Vector3 way = stimulus.mPosition - mBrain.GetEyePosition();
    const f32 range = mBrain.GetSettings().GetHearingRange(stimulus.mKind);
    return Dot3(way, way) > range * range || stimulus.mKind == StimulusKind::kNone;
}

/// Noises of one kind from one source share a record, and so do all traces.
PerceptionRecord *StimulusSensor::FindSameSource(const StimulusRecord &stimulus)
{
    const u32 kind = stimulus.mKind;
    const auto hasPlaceOfItsOwn = [](u32 other)
    { return StimulusKind::IsShot(other) || StimulusKind::IsTrace(other) || other == StimulusKind::kFromAnybody; };
    if (kind == StimulusKind::kCountedShot)
    {
        return FindRecord(stimulus.mSource, kind, stimulus.mSerial);
    }
    for (u32 i = mRecords.GetCount(); i > 0; --i)
    {
        PerceptionRecord &record = mRecords[i - 1];
        const bool isSame = StimulusKind::IsTrace(kind)          ? StimulusKind::IsTrace(record.mKind)
                            : kind == StimulusKind::kFromAnybody ? record.mKind == kind
                            : record.mEntity != stimulus.mSource ? false
                            : kind == StimulusKind::kShot        ? record.mKind == kind
                                                                 : !hasPlaceOfItsOwn(record.mKind);
        if (isSame)
        {
            return &record;
        }
    }
    return nullptr;
}

void StimulusSensor::Hear(const StimulusRecord &stimulus)
{
    PerceptionRecord *known = FindSameSource(stimulus);
    PerceptionRecord record = known ? *known : PerceptionRecord();
    if (!known)
    {
        record.mClass = stimulus.mSourceClass;
        record.mKind = stimulus.mKind;
        record.mStimulusSerial = stimulus.mSerial;
        record.mCountdown = 0;
    }
    record.mAge = record.mAgeB = record.mAgeC = record.mScore = 0;
    record.mState = PerceptionState::Perceived;
    record.mReporter = kNoEntity;
    record.mEntity = stimulus.mSource; // only the latest grenade counts
    record.mOriginEntity = stimulus.mFiringEntity;
    record.mPerceivedPosition = GetPerceivedPoint(record.mKind, stimulus.mPosition);
    record.mSourcePosition = stimulus.mPosition;
    record.mDirection = stimulus.mPosition - mBrain.GetEyePosition();
    record.mDistance = NormaliseVector3(record.mDirection);
    if (known)
    {
        *known = record;
    }
    else if (AddRecord(record) && record.mKind == StimulusKind::kCall)
    {
        PlayAiSpeech(mBrain.GetActor(), AiSpeech::kHeardCall);
    }
}

void StimulusSensor::Update(f32 step)
{
    constexpr f32 kNotHeard = -1;
    const SensesSettings &settings = mBrain.GetSettings();
    const bool forgets = mBrain.SquadForgets();
    for (PerceptionRecord &record : mRecords)
    {
        record.mScore = kNotHeard;
    }
    for (const StimulusRecord &stimulus : GetStimuli())
    {
        if (!IgnoresStimulus(stimulus))
        {
            Hear(stimulus);
        }
    }
    for (u32 i = mRecords.GetCount(); i > 0; --i)
    {
        PerceptionRecord &record = mRecords[i - 1];
        if (record.mScore == kNotHeard)
        {
            record.mAge += step;
            record.mAgeB += step;
            record.mAgeC += step;
            record.mScore = 0;
            record.mState =
                record.mState == PerceptionState::Stale ? PerceptionState::Stale : PerceptionState::Remembered;
            const GamePhysicalObject *source = FindGamePhysicalObject(record.mEntity);
            if ((forgets && settings.mForgetsHeard < record.mAge) || (source && source->GetHealth() <= 0))
            {
                mRecords.RemoveArrayElements(i - 1);
                continue;
            }
        }
        const bool isNews = (record.mAgeC > settings.mShareDelay && record.mAgeC < kOldNews) ||
                            (record.mState == PerceptionState::Perceived && record.mAgeB > settings.mShareDelay);
        if (record.mReporter == kNoEntity && StimulusKind::IsShot(record.mKind) && isNews && AcceptsSquadReport(record))
        {
            mBrain.ShareWithSquad(record);
        }
    }
}

// Choice of the best record

static bool IsBetter(const PerceptionRecord &record, const PerceptionRecord &best)
{
    if (record.mIsPreferred != best.mIsPreferred)
    {
        return record.mIsPreferred;
    }
    if (StimulusKind::IsShot(record.mKind) != StimulusKind::IsShot(best.mKind))
    {
        return StimulusKind::IsShot(record.mKind);
    }
    if (record.mKind == best.mKind && record.mState != best.mState)
    {
        return record.mState == PerceptionState::Perceived;
    }
    return record.mAge < best.mAge;
}

PerceptionRecord *StimulusSensor::FindRecord(EntityId entity, u32 kind, u32 serial)
{
    PerceptionRecord *best = nullptr;
    for (u32 i = mRecords.GetCount(); i > 0; --i)
    {
        PerceptionRecord &record = mRecords[i - 1];
        const bool isAsked = (entity == kNoEntity || record.mEntity == entity) &&
                             (kind == 0 ? !StimulusKind::IsTrace(record.mKind) : record.mKind == kind) &&
                             (serial == 0 || record.mStimulusSerial == serial);
        if (isAsked && record.mState != PerceptionState::Stale && !mBrain.ExcludesEntity(record.mEntity) &&
            (!best || IsBetter(record, *best)))
        {
            best = &record;
        }
    }
    return best;
}

PerceptionRecord *StimulusSensor::FindTrace()
{
    PerceptionRecord *best = nullptr;
    for (PerceptionRecord &record : mRecords)
    {
        const bool isYounger = !best || record.mAge < best->mAge ||
                               (record.mAge == best->mAge && record.mKind == StimulusKind::kOtherTrace);
        if (StimulusKind::IsTrace(record.mKind) && record.mState != PerceptionState::Stale && isYounger)
        {
            best = &record;
        }
    }
    return best;
}

PerceptionRecord *StimulusSensor::BestRecord()
{
    PerceptionRecord *best = nullptr;
    for (u32 i = mRecords.GetCount(); i > 0; --i)
    {
        PerceptionRecord &record = mRecords[i - 1];
        if (StimulusKind::IsTrace(record.mKind) || record.mState == PerceptionState::Stale ||
            mBrain.ExcludesEntity(record.mEntity))
        {
            continue;
        }
        const bool isBetter = !best || (record.mIsPreferred != best->mIsPreferred
                                            ? record.mIsPreferred
                                            : (record.mState < best->mState || record.mAge < best->mAge));
        best = isBetter ? &record : best;
    }
    return best ? best : FindTrace();
}

u32 StimulusSensor::CountShots(f32 youngerThan) const
{
    u32 count = 0;
    for (const PerceptionRecord &record : mRecords)
    {
        count += record.mKind == StimulusKind::kCountedShot && record.mState != PerceptionState::Stale &&
                 record.mAge < youngerThan;
    }
    return count;
}

// Orders and checkpoints

bool StimulusSensor::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::AddTarget)
    {
        const auto *target = message.GetPayload<TargetPayload>();
        if (!target || target->mComponent != u32(mOrigin))
        {
            return false;
        }
        PerceptionRecord record;
        if (mBrain.LocateEntity(mBrain.ResolvePlayerSlot(target->mTarget), record))
        {
            record.mKind = target->mKind;
            record.mScore = target->mScore;
            record.mState = PerceptionState::Remembered;
            record.mPerceivedPosition = GetPerceivedPoint(record.mKind, record.mSourcePosition);
            AddRecord(record);
        }
        return true;
    }
    const auto *target = message.mId == MessageId::RemoveTarget ? message.GetPayload<RemoveTargetPayload>() : nullptr;
    if (!target || target->mComponent != u32(mOrigin))
    {
        return false;
    }
    ForgetEntity(mBrain.ResolvePlayerSlot(target->mTarget));
    return true;
}

void StimulusSensor::TransferFields(RecordFields &fields) const
{
    constexpr u32 kLeastRecord = 68; // bytes
    constexpr f32 kGain = 1;         // hearing can't be turned off
    fields.Unused(4);
    const u32 version = fields.Value(1u);
    fields.Value(kGain);
    if (version != 1)
    {
        return;
    }
    fields.Value(kGain);
    const u32 first = mRecords.GetCount();
    for (u32 left = fields.Count(first, kLeastRecord); left > 0 && !fields.HasFailed(); --left)
    {
        const PerceptionRecord record = fields.Value(fields.IsReading() ? PerceptionRecord() : mRecords[left - 1]);
        if (fields.IsReading())
        {
            fields.Edit(mRecords).InsertArrayElement(first, record);
        }
    }
}
}
