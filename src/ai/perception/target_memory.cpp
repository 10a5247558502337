#include "ai/perception/target_memory.h"

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/perception/senses_settings.h"
#include "ai/perception/squad_reports.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/achievement_triggers.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "physics/collision/ray_cast.h"
#include "world/container_record.h"
#include "world/model_object.h"

namespace Kovra
{
static constexpr f32 kNotCounting = PerceptionRecord::kNotCounting;
static constexpr f32 kBlockedBy = 5;        // below the threshold
static constexpr u16 kSeesThrough = 0x8008; // surfaces

/// The result of one look at a character.
struct CharacterTargetMemory::Frame
{
    const Actor *mActor;
    Vector3 mPoint; // of the eyes
    Vector3 mDirection;
    f32 mDistance;
    bool mIsDead;
    bool mIsFriend; // or was one, if dead
};

CharacterTargetMemory::Frame CharacterTargetMemory::LookAt(const Actor &other) const
{
    Frame frame{&other, other.GetPosition() + kWorldUp};
    GetEntityLocatorTransform(other.GetId(), BoneName::kEyes, &frame.mPoint, nullptr);
    frame.mDirection = frame.mPoint - mBrain.GetEyePosition();
    frame.mDistance = NormaliseVector3(frame.mDirection);
    frame.mIsDead = other.GetHealth() <= 0 ||
                    (other.mPlayer != kNoEntity && other.GetPosture() == Posture::Down && other.mFlags.mIsDownAndOut);
    frame.mIsFriend = other.GetTeam() == mBrain.GetActor().GetTeam();
    return frame;
}

f32 CharacterTargetMemory::Score(const Frame &frame) const
{
    constexpr f32 kMovingSpeed = 2;   // metres a second
    constexpr f32 kBodyDistance = 20; // metres
    constexpr f32 kInMarkup = 0.66f;  // such characters are hard to see
    const SensesSettings &settings = mBrain.GetSettings();
    const Actor &other = *frame.mActor;
    if (other.mPlayer != kNoEntity && IsInCutscene())
    {
        return -1; // the player can't hide during a cutscene
    }
    const bool isHidden = other.mFlags.mHasLowVisibility;
    const Vector3 direction = ToLocal(mBrain.GetView(), frame.mDirection);
    f32 score = Length3(other.GetVelocity()) > kMovingSpeed ? settings.mMovingBonus : 0;
    for (const VisionCone &cone : settings.mCones)
    {
        score += cone.Contains(direction) ? cone.GetScore(frame.mDistance) : 0;
    }
    if (frame.mIsDead)
    {
        return frame.mDistance <= kBodyDistance && !isHidden ? score * settings.mCrouched : -1;
    }
    score *= !IsOutOfCover(other.mStance)            ? settings.mInStance
             : other.GetPosture() == Posture::Crouch ? settings.mCrouched
             : other.GetPosture() == Posture::Prone  ? settings.mProne
                                                     : settings.mStanding;
    return isHidden ? score * kInMarkup : score;
}

bool CharacterTargetMemory::IsLineOfSightBlocked(const Frame &frame) const
{
    constexpr f32 kAlmost = 0.01f; // metres
    const RayQuery query{.mStart = mBrain.GetEyePosition(),
                         .mDirection = frame.mDirection,
                         .mLength = frame.mDistance,
                         .mIgnoredEntity = mBrain.GetActor().GetId(),
                         .mExcludeMask = kSeesThrough};
    RayHit hit;
    {
        const SwitchScope scope(gIsSightTest);
        CastRay(query, hit);
    }
    const EntityId partner = frame.mActor->mPartner;
    const bool isHim = hit.mEntity == frame.mActor->GetId() || (partner != kNoEntity && hit.mEntity == partner);
    return hit.mHitWorld || !(isHim || frame.mDistance - hit.mDistance < kAlmost);
}

CharacterTargetMemory::Sight CharacterTargetMemory::Examine(const Actor &other) const
{
    const Frame frame = LookAt(other);
    return {Score(frame), ToLocal(mBrain.GetView(), frame.mDirection), frame.mDistance, IsLineOfSightBlocked(frame)};
}

static void TakePlace(PerceptionRecord &record, const Vector3 &point, const Vector3 &place, const Vector3 &direction,
                      f32 distance)
{
    record.mPerceivedPosition = point;
    record.mSourcePosition = place;
    record.mDirection = direction;
    record.mDistance = distance;
    record.mAge = record.mAgeC = 0;
}

/// Notifies the player that he has been noticed.
static void TellPlayer(const Actor &player, EntityId observer)
{
    if (EntityMessage *message =
            CreateEntityMessage(MessageId::RaiseAchievementEvent, KeyValuePayload{AchievementEvent::kNoticed}))
    {
        message->mAddress = player.mPlayer;
        message->mSecondId = observer;
        PostEntityMessage(message);
    }
}

// Results of a look

void CharacterTargetMemory::Notice(const Frame &frame)
{
    const SensesSettings &settings = mBrain.GetSettings();
    const f32 score = Score(frame);
    if ((frame.mIsDead && !frame.mIsFriend) || score < settings.mThreshold || IsLineOfSightBlocked(frame))
    {
        return;
    }
    PerceptionRecord record;
    record.mEntity = frame.mActor->GetId();
    record.mClass = frame.mActor->GetClassId();
    record.mScore = score;
    TakePlace(record, frame.mPoint, frame.mActor->GetPosition(), frame.mDirection, frame.mDistance);
    record.mAgeC = 1e30f;
    record.mKind = frame.mIsDead ? SeenKind::kDead : SeenKind::kAlive;
    record.mState = frame.mIsDead ? PerceptionState::Perceived : PerceptionState::Noticed;
    record.mCountdown = frame.mIsDead ? kNotCounting : settings.mDoubtLimit;
    if (AddRecord(record) && !frame.mIsDead && frame.mActor->mPlayer != kNoEntity)
    {
        TellPlayer(*frame.mActor, mBrain.GetActor().GetId());
    }
}

/// Marks the contact as certain.
static void Ascertain(PerceptionRecord &record)
{
    record.mState = PerceptionState::Perceived;
    record.mCountdown = kNotCounting;
    record.mReporter = kNoEntity;
    record.mAgeB = 0;
}

bool CharacterTargetMemory::Confirm(PerceptionRecord &record, const Frame &frame, f32 score, bool isSeen) const
{
    record.mScore = score;
    if (!isSeen)
    {
        return record.mCountdown <= mBrain.GetSettings().mDoubtLimit;
    }
    if (record.mCountdown <= 0)
    {
        Ascertain(record);
        TakePlace(record, frame.mPoint, frame.mActor->GetPosition(), frame.mDirection, frame.mDistance);
    }
    return true;
}

bool CharacterTargetMemory::Keep(PerceptionRecord &record, const Frame &frame, f32 score) const
{
    const SensesSettings &settings = mBrain.GetSettings();
    const CharacterAiController &controller = mBrain.GetController();
    if (score < settings.mThreshold && frame.mDistance < settings.mCloseRange &&
        controller.GetAwareness() == Awareness::Searching && controller.GetCurrentTargetId() == record.mEntity)
    {
        score = settings.mThreshold;
    }
    record.mScore = score;
    if (score < settings.mThreshold || IsLineOfSightBlocked(frame))
    {
        record.mState = PerceptionState::Remembered;
    }
    else
    {
        TakePlace(record, frame.mPoint, frame.mActor->GetPosition(), frame.mDirection, frame.mDistance);
    }
    return true;
}

bool CharacterTargetMemory::Reacquire(PerceptionRecord &record, const Frame &frame, f32 score, bool isSeen) const
{
    const f32 doubt = mBrain.GetSettings().mDoubtLimit;
    record.mScore = score;
    if (!isSeen)
    {
        record.mCountdown = record.mCountdown > doubt ? kNotCounting : record.mCountdown;
    }
    else if (record.mCountdown == kNotCounting)
    {
        record.mCountdown = doubt;
    }
    else if (record.mCountdown > 0)
    {
        record.mCountdown = record.mCountdown > doubt ? kNotCounting : record.mCountdown;
    }
    else
    {
        Ascertain(record);
        TakePlace(record, frame.mPoint, frame.mActor->GetPosition(), frame.mDirection, frame.mDistance);
    }
    return true;
}

/// Forgets dead enemies. Notices dead friends, and remembers where they lie.
bool CharacterTargetMemory::JudgeBody(PerceptionRecord &record, const Frame &frame, f32 score) const
{
    if (!frame.mIsFriend)
    {
        return false;
    }
    if (score >= mBrain.GetSettings().mThreshold && !IsLineOfSightBlocked(frame))
    {
        record.mKind = SeenKind::kDead;
        record.mScore = record.mAge = record.mAgeC = 0;
        record.mState = record.mState == PerceptionState::Noticed ? PerceptionState::Perceived : record.mState;
        record.mCountdown = kNotCounting;
    }
    else if (record.mState == PerceptionState::Perceived)
    {
        record.mState = PerceptionState::Remembered;
        record.mScore = score;
    }
    return true;
}

bool CharacterTargetMemory::Judge(PerceptionRecord &record, const Frame &frame) const
{
    const f32 threshold = mBrain.GetSettings().mThreshold;
    f32 score = Score(frame);
    if (frame.mIsDead || frame.mIsFriend)
    {
        return frame.mIsDead && JudgeBody(record, frame, score); // a revived friend needs no record
    }
    if (record.mState == PerceptionState::Perceived)
    {
        return Keep(record, frame, score);
    }
    if (record.mCountdown != kNotCounting)
    {
        record.mCountdown += threshold - record.mScore;
    }
    const bool isBlocked = score >= threshold && IsLineOfSightBlocked(frame);
    score = isBlocked ? threshold - kBlockedBy : score;
    const bool isSeen = score >= threshold;
    return record.mState == PerceptionState::Noticed ? Confirm(record, frame, score, isSeen)
                                                     : Reacquire(record, frame, score, isSeen);
}

void CharacterTargetMemory::Update(f32 step)
{
    const Actor &self = mBrain.GetActor();
    const SensesSettings &settings = mBrain.GetSettings();
    const bool forgets = mBrain.SquadForgets();
    for (u32 i = mRecords.GetCount(); i > 0; --i)
    {
        PerceptionRecord &record = mRecords[i - 1];
        record.mAge += step;
        record.mAgeB += step;
        record.mAgeC += step;
        const Actor *other = FindActor(record.mEntity);
        const bool isStale = record.mState == PerceptionState::Stale;
        if (!other || (isStale && record.mKind != SeenKind::kDead) ||
            (!isStale && other->IsActive() && !Judge(record, LookAt(*other))) ||
            (forgets && settings.mForgetsSeen < record.mAge))
        {
            mRecords.RemoveArrayElements(i - 1);
            continue;
        }
        const bool isNews = (record.mAgeC > settings.mShareDelay && record.mAgeC < kOldNews) ||
                            (record.mState == PerceptionState::Perceived && record.mAgeB > settings.mShareDelay);
        if (record.mReporter == kNoEntity && isNews && AcceptsSquadReport(record))
        {
            mBrain.ShareWithSquad(record);
        }
    }
    for (const Actor *other : GetActors())
    {
        if (other != &self && other->IsActive() && (other->GetTeam() != self.GetTeam() || other->GetHealth() <= 0) &&
            !FindKnown(other->GetId()))
        {
            Notice(LookAt(*other));
        }
    }
}

void CharacterTargetMemory::Track()
{
    for (PerceptionRecord &record : mRecords)
    {
        const Actor *other = record.mState == PerceptionState::Perceived ? FindActor(record.mEntity) : nullptr;
        if (!other)
        {
            continue;
        }
        const Frame frame = LookAt(*other);
        if (frame.mIsDead)
        {
            record.mKind = SeenKind::kDead;
            record.mScore = record.mAge = 0;
            continue;
        }
        record.mScore = Score(frame);
        TakePlace(record, frame.mPoint, other->GetPosition(), frame.mDirection, frame.mDistance);
    }
}

// Lookup

PerceptionRecord *CharacterTargetMemory::FindRecord(EntityId entity)
{
    PerceptionRecord *record = FindKnown(entity);
    const bool isIgnored = record && record->mKind == SeenKind::kDead && mBrain.GetSettings().mIgnoresBodies;
    return isIgnored ? nullptr : record;
}

PerceptionRecord *CharacterTargetMemory::FindKnown(EntityId entity)
{
    for (PerceptionRecord &record : mRecords)
    {
        if (entity != kNoEntity && record.mEntity == entity)
        {
            return &record;
        }
    }
    return nullptr;
}

/// True if the record is a better target than the best one so far.
static bool IsBetter(const PerceptionRecord &record, const PerceptionRecord &best)
{
    if (record.mIsPreferred != best.mIsPreferred)
    {
        return record.mIsPreferred;
    }
    if (best.mKind == SeenKind::kAlive)
    {
        return record.mKind == SeenKind::kAlive && (record.mState < best.mState || record.mScore > best.mScore);
    }
    return record.mKind == SeenKind::kAlive || record.mState < best.mState;
}

PerceptionRecord *CharacterTargetMemory::BestRecord()
{
    PerceptionRecord *best = nullptr;
    for (PerceptionRecord &record : mRecords)
    {
        const bool isCertain =
            record.mState == PerceptionState::Perceived || record.mState == PerceptionState::Remembered;
        const bool isWanted = !mBrain.ExcludesEntity(record.mEntity) &&
                              !(record.mKind == SeenKind::kDead && mBrain.GetSettings().mIgnoresBodies);
        if (isCertain && isWanted && (!best || IsBetter(record, *best)))
        {
            best = &record;
        }
    }
    return best;
}

void CharacterTargetMemory::MergeReportedRecord(const PerceptionRecord &source)
{
    PerceptionRecord *known = FindKnown(source.mEntity);
    PerceptionRecord merged = source;
    merged.mScore = 0;
    merged.mStimulusSerial = 0;
    merged.mOriginEntity = kNoEntity;
    merged.mState = known ? known->mState : PerceptionState::Remembered;
    if (!known)
    {
        AddRecord(merged);
        return;
    }
    merged.mSerial = known->mSerial;
    merged.mIsPreferred = mBrain.PrefersEntity(source.mEntity);
    merged.mDirection = source.mPerceivedPosition - mBrain.GetActor().GetPosition();
    merged.mDistance = NormaliseVector3(merged.mDirection);
    *known = merged;
}

bool CharacterTargetMemory::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::AddTarget)
    {
        const auto *target = message.GetPayload<TargetPayload>();
        PerceptionRecord record;
        if (!target || target->mComponent != u32(mOrigin))
        {
            return false;
        }
        if (!mBrain.LocateEntity(mBrain.ResolvePlayerSlot(target->mTarget), record))
        {
            return true;
        }
        if (record.mClass != kActorClass)
        {
            return false;
        }
        PerceptionRecord *known = FindKnown(record.mEntity);
        const u32 serial = known ? known->mSerial : 0;
        known = known ? known : AddRecord(record);
        if (known)
        {
            record.mSerial = serial ? serial : known->mSerial;
            record.mOrigin = mOrigin;
            record.mKind = target->mKind;
            record.mScore = target->mScore;
            record.mState = PerceptionState::Remembered;
            record.mIsPreferred = mBrain.PrefersEntity(record.mEntity);
            *known = record;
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
}
