#include "ai/perception/character_brain.h"

#include "ai/characters/character_controller.h"
#include "core/maths/scalar.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/entity_message.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "physics/collision/ray_cast.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>
#include <cstdio>
#include <new>

namespace Kovra
{
static constexpr NameHash kAiCategory = HashName("AI");
static constexpr NameHash kEyes[] = {0xCDB1A9A7, 0xA847B0DD, 0xCFFD63DC, 0xE4B09184}; // of the object, by awareness
static constexpr u16 kSeesThrough = 0x8008;                                           // surfaces
static u32 sLastSerial;

PerceptionBrain *CreateCharacterBrain(CharacterAiController &controller)
{
    return new (std::nothrow) CharacterPerceptionBrain(controller);
}

// Its eyes

static VisionCone ReadVisionCone(const Blueprint *eyes, u32 index)
{
    const auto read = [&](const char *what)
    {
        char name[64];
        std::snprintf(name, sizeof(name), "Cone.%02u.%s", index, what);
        return GetBlueprintFloat(eyes, HashName(name), 0);
    };
    const f32 kRadians = kPi / 180;
    return {read("Range"),
            std::tan(read("Angle.Horizontal") * kRadians / 2),
            std::tan(read("Angle.Vertical.Up") * kRadians),
            std::tan(read("Angle.Vertical.Down") * kRadians),
            read("Range.Score"),
            read("Range.Score.Minimum")};
}

void CharacterPerceptionBrain::ReadEyes()
{
    const u32 mode = mController.mMemory.mIsEngaged ? u32(Awareness::Fighting) : u32(mController.GetAwareness());
    if (mode == mEyesMode)
    {
        return;
    }
    mEyesMode = mode;
    const Blueprint *object = FindObjectBlueprint(mController.GetActor());
    const Blueprint *eyes = FindBlueprint(kAiCategory, GetBlueprintInt(object, kEyes[mode], 0));
    mCones.TruncateArray(0);
    for (VisionCone cone = ReadVisionCone(eyes, 0); cone.mRange > 0; cone = ReadVisionCone(eyes, mCones.GetCount()))
    {
        if (!mCones.GrowAndAppend(cone))
        {
            break;
        }
    }
    const auto read = [eyes](NameHash key, f32 otherwise) { return GetBlueprintFloat(eyes, key, otherwise); };
    mTuning = {.mThreshold = read(0xCA199AC0, eyes ? 1 : 100),
               .mDoubtLimit = read(0x2666301A, 20),
               .mForgetAge = read(0x1003D031, 1e30f),
               .mMovingBonus = read(0x5642F88B, 0),
               .mStanding = read(0xAAAE3428, 0),
               .mCrouched = read(0xDB14F3B5, 0),
               .mProne = read(0x1AC93EC8, 0)};
}

void CharacterPerceptionBrain::RefreshView()
{
    const Actor &actor = mController.GetActor();
    constexpr f32 kEyeHeight = 1.2f; // without a model
    mEye = actor.GetPosition() + kWorldUp * kEyeHeight;
    GetEntityLocatorTransform(actor.GetId(), BoneName::kEyes, &mEye, nullptr);
    mView = MatrixFromDirection(actor.mLookDirection);
}

/// One look at somebody.
struct CharacterPerceptionBrain::Look
{
    const Actor *mActor;
    Vector3 mPoint; // his eyes
    Vector3 mDirection;
    f32 mDistance;
};

CharacterPerceptionBrain::Look CharacterPerceptionBrain::LookAt(const Actor &other) const
{
    Look look{&other, other.GetPosition() + kWorldUp};
    GetEntityLocatorTransform(other.GetId(), BoneName::kEyes, &look.mPoint, nullptr);
    look.mDirection = look.mPoint - mEye;
    look.mDistance = NormaliseVector3(look.mDirection);
    return look;
}

f32 CharacterPerceptionBrain::Score(const Look &look) const
{
    constexpr f32 kMovingSpeed = 2; // metres a second
    const Vector3 way = ToLocal(mView, look.mDirection);
    f32 score = 0;
    for (const VisionCone &cone : mCones)
    {
        const bool isInside = way.z > 0 && std::fabs(way.x) <= way.z * cone.mSideTangent &&
                              -way.y <= way.z * cone.mUpTangent && way.y <= way.z * cone.mDownTangent;
        if (isInside && look.mDistance < cone.mRange)
        {
            score += BlendValue(cone.mNearScore, cone.mFarScore, look.mDistance / cone.mRange);
        }
    }
    if (Length3(look.mActor->GetVelocity()) > kMovingSpeed)
    {
        score += mTuning.mMovingBonus;
    }
    const Posture posture = look.mActor->GetPosture();
    return score * (posture == Posture::Crouch  ? mTuning.mCrouched
                    : posture == Posture::Prone ? mTuning.mProne
                                                : mTuning.mStanding);
}

bool CharacterPerceptionBrain::IsLineClear(const Look &look) const
{
    constexpr f32 kAlmost = 0.01f; // metres
    const RayQuery query{.mStart = mEye,
                         .mDirection = look.mDirection,
                         .mLength = look.mDistance,
                         .mIgnoredEntity = mController.GetActor().GetId(),
                         .mExcludeMask = kSeesThrough};
    RayHit hit;
    CastRay(query, hit);
    return !hit.mHitWorld && (hit.mEntity == look.mActor->GetId() || look.mDistance - hit.mDistance < kAlmost);
}

// Records

static void TakePlace(PerceptionRecord &record, const Vector3 &point, const Vector3 &place, const Vector3 &direction,
                      f32 distance)
{
    record.mPerceivedPosition = point;
    record.mSourcePosition = place;
    record.mDirection = direction;
    record.mDistance = distance;
    record.mAge = record.mAgeC = 0;
}

const PerceptionRecord *CharacterPerceptionBrain::FindSeenRecord(EntityId entity) const
{
    for (const PerceptionRecord &record : mSeen)
    {
        if (record.mEntity == entity && entity != kNoEntity)
        {
            return &record;
        }
    }
    return nullptr;
}

void CharacterPerceptionBrain::Notice(const Look &look)
{
    const f32 score = Score(look);
    if (score < mTuning.mThreshold || !IsLineClear(look))
    {
        return;
    }
    PerceptionRecord record;
    record.mSerial = ++sLastSerial;
    record.mEntity = look.mActor->GetId();
    record.mClass = look.mActor->GetClassId();
    record.mOrigin = PerceptionOrigin::Seen;
    record.mKind = 1;
    record.mScore = score;
    record.mCountdown = mTuning.mDoubtLimit;
    TakePlace(record, look.mPoint, look.mActor->GetPosition(), look.mDirection, look.mDistance);
    mSeen.GrowAndAppend(record);
}

bool CharacterPerceptionBrain::Judge(PerceptionRecord &record, const Look &look)
{
    constexpr f32 kNotCounting = 1e30f;
    constexpr f32 kBlockedBy = 5; // below the threshold
    f32 score = Score(look);
    if (score >= mTuning.mThreshold && !IsLineClear(look))
    {
        score = mTuning.mThreshold - kBlockedBy;
    }
    const bool isSeen = score >= mTuning.mThreshold;
    if (record.mState == PerceptionState::Perceived)
    {
        record.mScore = score;
        if (isSeen)
        {
            TakePlace(record, look.mPoint, look.mActor->GetPosition(), look.mDirection, look.mDistance);
        }
        record.mState = isSeen ? PerceptionState::Perceived : PerceptionState::Remembered;
        return true;
    }
    if (record.mCountdown != kNotCounting)
    {
        record.mCountdown += mTuning.mThreshold - record.mScore;
    }
    else if (isSeen)
    {
        record.mCountdown = mTuning.mDoubtLimit;
    }
    record.mScore = score;
    if (isSeen && record.mCountdown <= 0)
    {
        record.mState = PerceptionState::Perceived;
        record.mCountdown = kNotCounting;
        record.mReporter = kNoEntity;
        TakePlace(record, look.mPoint, look.mActor->GetPosition(), look.mDirection, look.mDistance);
    }
    else if (!isSeen && record.mCountdown > mTuning.mDoubtLimit)
    {
        record.mCountdown = kNotCounting;
        return record.mState != PerceptionState::Noticed; // he was mistaken
    }
    return true;
}

void CharacterPerceptionBrain::Update(f32 step)
{
    ReadEyes();
    RefreshView();
    const Actor &self = mController.GetActor();
    for (u32 i = mSeen.GetCount(); i > 0; --i)
    {
        PerceptionRecord &record = mSeen[i - 1];
        record.mAge += step;
        record.mAgeB += step;
        record.mAgeC += step;
        const Actor *other = FindActor(record.mEntity);
        if (!other || other->GetHealth() <= 0 || record.mAge > mTuning.mForgetAge || !Judge(record, LookAt(*other)))
        {
            mSeen.RemoveArrayElements(i - 1);
        }
    }
    for (const Actor *other : GetActors())
    {
        if (other != &self && other->IsActive() && other->GetHealth() > 0 && other->GetTeam() != self.GetTeam() &&
            !FindSeenRecord(other->GetId()))
        {
            Notice(LookAt(*other));
        }
    }
    ChooseFocus();
}

/// Whom it sees, it follows with its eyes.
void CharacterPerceptionBrain::Track(f32)
{
    RefreshView();
    for (PerceptionRecord &record : mSeen)
    {
        const Actor *other = record.mState == PerceptionState::Perceived ? FindActor(record.mEntity) : nullptr;
        if (other && other->GetHealth() > 0)
        {
            const Look look = LookAt(*other);
            record.mScore = Score(look);
            TakePlace(record, look.mPoint, other->GetPosition(), look.mDirection, look.mDistance);
        }
    }
}

/// Whom it sees before whom it remembers, then who is seen best. A scripted target before all.
void CharacterPerceptionBrain::ChooseFocus()
{
    const PerceptionRecord *best = FindSeenRecord(mController.mMemory.mScriptedTarget.mEntity);
    for (const PerceptionRecord &record : mSeen)
    {
        const bool isCertain =
            record.mState == PerceptionState::Perceived || record.mState == PerceptionState::Remembered;
        if (isCertain &&
            (!best || record.mState < best->mState || (record.mState == best->mState && record.mScore > best->mScore)))
        {
            best = &record;
        }
    }
    mFocus = best ? best->mEntity : kNoEntity;
}

void CharacterPerceptionBrain::ForgetAllButFocus()
{
    const PerceptionRecord *focus = GetFocusRecord();
    if (!focus || mController.mMemory.mIsEngaged)
    {
        return;
    }
    mSeen[0] = PerceptionRecord(*focus);
    mSeen.TruncateArray(1);
}

// Orders and checkpoints

bool CharacterPerceptionBrain::HandleMessage(const EntityMessage &message)
{
    const auto *payload = message.mId == MessageId::AddTarget ? message.GetPayload<TargetPayload>() : nullptr;
    const Actor *other = payload && payload->mComponent == 0 ? FindActor(payload->mTarget) : nullptr;
    if (!other)
    {
        return false;
    }
    RefreshView();
    const Look look = LookAt(*other);
    auto *record = const_cast<PerceptionRecord *>(FindSeenRecord(payload->mTarget));
    if (!record)
    {
        PerceptionRecord fresh;
        fresh.mSerial = ++sLastSerial;
        fresh.mEntity = payload->mTarget;
        fresh.mClass = other->GetClassId();
        fresh.mOrigin = PerceptionOrigin::Seen;
        if (!mSeen.GrowAndAppend(fresh))
        {
            return true;
        }
        record = &mSeen[mSeen.GetCount() - 1];
    }
    TakePlace(*record, look.mPoint, other->GetPosition(), look.mDirection, look.mDistance);
    record->mKind = payload->mKind;
    record->mScore = payload->mScore;
    record->mState = PerceptionState::Remembered;
    record->mCountdown = 1e30f;
    ChooseFocus();
    return true;
}

void CharacterPerceptionBrain::Save(Stream &stream) const
{
    const PerceptionRecord *focus = GetFocusRecord();
    WriteStreamBool(stream, focus != nullptr);
    if (focus)
    {
        WriteStreamBytes(stream, sizeof(*focus), focus);
    }
}

void CharacterPerceptionBrain::Load(Stream &stream)
{
    mSeen.TruncateArray(0);
    mFocus = kNoEntity;
    if (ReadStreamBool(stream))
    {
        const auto record = ReadStreamValue<PerceptionRecord>(stream);
        if (!stream.HasFailed() && mSeen.GrowAndAppend(record))
        {
            mFocus = record.mEntity;
        }
    }
}
}
