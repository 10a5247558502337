#include "animation/facial_animation.h"

#include "animation/character/clip_names.h"
#include "animation/ik_chain.h"
#include "core/maths/easing.h"
#include "core/maths/heading_smoother.h"
#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/load_set_store.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace Kovra
{
namespace
{
constexpr u32 kClipType = ChunkCode("FAAN");
constexpr u32 kRigType = ChunkCode("FACE");
constexpr u32 kNodeId = HashName("FacialAnimation");
constexpr u32 kPriority = 128;
constexpr u32 kPlayerPriority = 0x8000;
constexpr f32 kConvergence = 1.7453293f; // radians, at 1

constexpr f32 kBlinkRamp = 0.075f; // seconds to close, and to open
constexpr f32 kShortestWait = 12, kLongestWait = 30;

/// Curves whose smallest value counts, not their largest: the lids' blend, and what the face keeps.
constexpr bool TakesSmallest(u32 curve)
{
    return curve == 4 || curve == 6;
}
}

static LoadSetStore<FacialClip> sClips;
static LoadSetStore<FacialRig> sRigs(64);

template <u32 N>
static void TransferFields(RecordFields &fields, const FacialKey<N> &key)
{
    fields(key.mTime, key.mValues);
}

/// A curve of another version is read as empty.
template <u32 N>
static void TransferCurve(RecordFields &fields, const DynamicArray<FacialKey<N>> &curve)
{
    fields.If(fields.Value(1u) == 1, curve);
}

static void TransferClip(RecordFields &fields, const FacialClip &clip, u32 version)
{
    fields(clip.mLength);
    fields.List(clip.mChannels, [&](const DynamicArray<FacialKey<2>> &channel) { TransferCurve(fields, channel); });
    fields.Set(clip.mHasEyeCurves, version >= 2 && fields.Value(u32(clip.mHasEyeCurves)) != 0);
    for (u32 i = 0; clip.mHasEyeCurves && i < FacialClip::kEyeCurves; ++i)
    {
        TransferCurve(fields, clip.mEyeCurves[i]);
    }
}

static bool ReadFaceAnimationChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion != 1)
    {
        return false;
    }
    const u32 id = ReadStreamU32(stream);
    const u32 version = ReadStreamU32(stream);
    if (stream.HasFailed() || version == 0 || version > 2)
    {
        return false;
    }
    FacialClip *clip = new (std::nothrow) FacialClip;
    if (!clip)
    {
        return false;
    }
    RecordFields fields(stream, true);
    TransferClip(fields, *clip, version);
    if (stream.HasFailed())
    {
        delete clip;
        return false;
    }
    delete sClips.ReplaceStoreEntry(id, clip); // faces look up their clips in each frame
    return true;
}

static constexpr f32 FacialRig::*kLimits[] = {&FacialRig::mYawOuter,
                                              &FacialRig::mPitchUpCentre,
                                              &FacialRig::mYawInner,
                                              &FacialRig::mPitchDownCentre,
                                              &FacialRig::mPitchUpSide,
                                              &FacialRig::mPitchDownSide,
                                              &FacialRig::mYawScale,
                                              &FacialRig::mPitchScale};

static void TransferFields(RecordFields &fields, const FacialRig::Channel &channel)
{
    fields.Expect(1);
    fields(channel.mKind);
    const u32 count = fields.Count(channel.mClipCount, sizeof(NameHash));
    fields.Set(channel.mClipCount, std::min(count, 2u));
    for (u32 i = 0; i < count; ++i)
    {
        i < 2 ? fields(channel.mClips[i]) : fields.Unused(sizeof(NameHash));
    }
}

static void TransferFields(RecordFields &fields, const FacialRig::EyeBone &bone)
{
    fields(bone.mBone, bone.mLidFull, bone.mLidZero, bone.mLidMin, bone.mLidMax, bone.mFlags);
}

static void TransferRig(RecordFields &fields, const FacialRig &rig, u32 version)
{
    fields(rig.mChannels);
    fields.Unused(version == 2 ? 88 : 0);
    if (version >= 3)
    {
        for (f32 FacialRig::*limit : kLimits)
        {
            fields(rig.*limit);
        }
        fields(rig.mEyeBones);
    }
}

static bool ReadFaceChunk(const ChunkHeader &header, Stream &stream)
{
    const u32 id = ReadStreamU32(stream);
    const u32 format = ReadStreamU32(stream);
    if (header.mVersion != 1 || format == 0 || format > 3)
    {
        return false;
    }
    if (sRigs.ShareStoreEntry(id))
    {
        return SkipChunk(stream);
    }
    FacialRig *rig = new (std::nothrow) FacialRig;
    if (!rig)
    {
        return false;
    }
    RecordFields fields(stream, true);
    TransferRig(fields, *rig, format);
    if (stream.HasFailed())
    {
        delete rig;
        return false;
    }
    return sRigs.InsertStoreEntry(id, rig) != nullptr;
}

void WriteFacialClip(Stream &stream, u32 id, const FacialClip &clip)
{
    BeginChunk(stream, kClipType, 1, 0);
    WriteStreamU32(stream, id);
    WriteStreamU32(stream, 2);
    RecordFields fields(stream, false);
    TransferClip(fields, clip, 2);
    EndChunk(stream);
}

void WriteFacialRig(Stream &stream, u32 id, const FacialRig &rig)
{
    BeginChunk(stream, kRigType, 1, 0);
    WriteStreamU32(stream, id);
    WriteStreamU32(stream, 3);
    RecordFields fields(stream, false);
    TransferRig(fields, rig, 3);
    EndChunk(stream);
}

void RegisterFaces()
{
    SetChunkReader(kClipType, ReadFaceAnimationChunk);
    SetChunkReader(kRigType, ReadFaceChunk);
}

void ClearFaces()
{
    sClips.ClearStore();
    sRigs.ClearStore();
}

const FacialClip *FindFacialClip(u32 id)
{
    return sClips.FindStoreEntry(id);
}

const FacialRig *FindFacialRig(u32 id)
{
    return sRigs.FindStoreEntry(id);
}

/// Returns false before the first key, or if there are no keys.
template <u32 N>
static bool SampleCurve(const DynamicArray<FacialKey<N>> &curve, f32 time, f32 (&outValues)[N])
{
    if (curve.IsEmpty() || time < curve[0].mTime)
    {
        return false;
    }
    u32 next = 0;
    while (next < curve.GetCount() && curve[next].mTime < time)
    {
        ++next;
    }
    // Beyond the last key the first one counts.
    const FacialKey<N> &before = curve[next > 0 && next < curve.GetCount() ? next - 1 : 0];
    const FacialKey<N> &after = curve[next < curve.GetCount() ? next : 0];
    const f32 length = after.mTime - before.mTime;
    const f32 part = length > 0 ? (time - before.mTime) / length : 0;
    for (u32 i = 0; i < N; ++i)
    {
        outValues[i] = BlendValue(before.mValues[i], after.mValues[i], part);
    }
    return true;
}

static DynamicArray<FacialAnimation *> sSpeakers; // faces, the latest one last

FacialAnimation::FacialAnimation(AnimationTree &tree, u32 rig, EntityId speaker)
    : mTree(tree), mRigId(rig), mSpeaker(speaker)
{
    if (speaker != kNoEntity)
    {
        sSpeakers.GrowAndAppend(this);
    }
}

FacialAnimation::~FacialAnimation()
{
    RemoveAnimationNode(mNode ? FindBlendNode(mTree, mNode) : nullptr);
    sSpeakers.TruncateArray(
        static_cast<u32>(std::remove(sSpeakers.begin(), sSpeakers.end(), this) - sSpeakers.begin()));
}

FacialAnimation *FindFace(EntityId speaker)
{
    for (u32 i = sSpeakers.GetCount(); i > 0 && speaker != kNoEntity; --i)
    {
        if (sSpeakers[i - 1]->GetSpeaker() == speaker)
        {
            return sSpeakers[i - 1];
        }
    }
    return nullptr;
}

void PlayFaceWithClip(const AnimationTree &tree, NameHash clip)
{
    for (FacialAnimation *face : sSpeakers)
    {
        if (face->IsOn(tree))
        {
            face->AddEntry(clip, false);
        }
    }
}

bool FacialAnimation::AddEntry(u32 clip, bool loops, SoundHandle voice)
{
    for (const Entry &entry : mEntries)
    {
        if (entry.mClip == clip)
        {
            return false;
        }
    }
    return FindFacialClip(clip) && mEntries.GrowAndAppend({clip, loops, voice, 0});
}

void FacialAnimation::RemoveEntry(u32 clip)
{
    for (u32 i = 0; i < mEntries.GetCount(); ++i)
    {
        if (mEntries[i].mClip == clip)
        {
            mEntries.RemoveArrayElements(i);
            return;
        }
    }
}

/// Starts a clip for each name in the rig, all at weight 0.
bool FacialAnimation::BuildNodes(const FacialRig &rig)
{
    constexpr u32 kFlags = AnimationNode::Active | AnimationNode::AutomaticId | AnimationNode::Overlay;
    AnimationBlendNode *node = AddAnimationBlendNode(
        mTree, kNodeId, AnimationNode::Active | AnimationNode::AutomaticId, kPriority, new AnimationWeightModifier);
    if (!node)
    {
        return false;
    }
    mNode = node->mId;
    // Holds the first place, so that all others have links. It changes nothing.
    AnimationClipPlayer *first =
        AddAnimationPlayerAutoId(mTree, kFlags, kPlayerPriority + 1, kRestClip, new AnimationWeightModifier, node);
    if (first && !first->GetClip())
    {
        first->Deactivate();
    }
    for (const FacialRig::Channel &channel : rig.mChannels)
    {
        for (u32 i = 0; i < channel.mClipCount; ++i)
        {
            const AnimationClipPlayer *player = AddAnimationPlayerAutoId(
                mTree, kFlags, kPlayerPriority, channel.mClips[i], new AnimationWeightModifier(0), node);
            if (!mPlayers.GrowAndAppend(player && player->GetClip() ? player->mId : 0))
            {
                return false;
            }
        }
    }
    return true;
}

/// Takes the stronger of two values, or the weaker one if `smallest`.
static void TakeStronger(f32 &value, f32 other, bool smallest)
{
    value = (std::fabs(other) > std::fabs(value)) != smallest ? other : value;
}

/// Returns false if the entry has ended.
bool FacialAnimation::AdvanceEntry(Entry &entry, f32 dt)
{
    const FacialClip *clip = FindFacialClip(entry.mClip);
    if (!clip)
    {
        return false;
    }
    entry.mTime += entry.mVoice == kNoSound || IsSoundPlaying(entry.mVoice) ? dt : 0;
    if (entry.mLoops && entry.mTime > clip->mLength)
    {
        entry.mTime = clip->mLength > 0 ? std::fmod(entry.mTime, clip->mLength) : 0;
    }
    if (entry.mTime > clip->mLength)
    {
        return false;
    }
    for (u32 i = 0; i < std::min(clip->mChannels.GetCount(), kMostChannels); ++i)
    {
        f32 values[2];
        if (SampleCurve(clip->mChannels[i], entry.mTime, values))
        {
            TakeStronger(mValues[i], values[0], false);
            TakeStronger(mPhases[i], values[1], false);
        }
    }
    for (u32 i = 0; clip->mHasEyeCurves && i < FacialClip::kEyeCurves; ++i)
    {
        f32 value[1];
        if (SampleCurve(clip->mEyeCurves[i], entry.mTime, value))
        {
            TakeStronger(mEyeValues[i], value[0], TakesSmallest(i));
        }
    }
    return true;
}

static void SetPlayer(AnimationTree &tree, u32 id, f32 weight, f32 place)
{
    AnimationClipPlayer *player = id ? FindAnimationNode(tree, id) : nullptr;
    if (player && player->mOwnLink)
    {
        player->mOwnLink->mWeight = weight;
        if (place >= 0)
        {
            SetAnimationNodePosition(*player, place);
        }
    }
}

void FacialAnimation::ApplyChannel(const FacialRig::Channel &channel, u32 firstNode, f32 value, f32 phase)
{
    const u32 first = channel.mClipCount > 0 ? mPlayers[firstNode] : 0;
    const u32 second = channel.mClipCount > 1 ? mPlayers[firstNode + 1] : 0;
    const f32 place = ClampToUnit((phase + 1) * 0.5f);
    switch (channel.mKind)
    {
    case FacialRig::Kind::Weight:
        SetPlayer(mTree, first, value, -1);
        break;
    case FacialRig::Kind::Place:
        SetPlayer(mTree, first, value, value > 0 ? place : -1);
        break;
    case FacialRig::Kind::EitherClip:
    case FacialRig::Kind::EitherPlace:
    {
        const bool hasPlace = channel.mKind == FacialRig::Kind::EitherPlace;
        SetPlayer(mTree, first, std::max(-value, 0.0f), hasPlace && value < 0 ? place : -1);
        SetPlayer(mTree, second, std::max(value, 0.0f), hasPlace && value > 0 ? place : -1);
        break;
    }
    }
}

void FacialAnimation::UpdateFacial(f32 dt, f32 distance)
{
    const FacialRig *rig = FindFacialRig(mRigId);
    if (!rig || (mNode == 0 && !BuildNodes(*rig)))
    {
        return;
    }
    AnimationBlendNode *node = FindBlendNode(mTree, mNode);
    const bool isSeen = distance < mMaxDistance;
    if (node && node->IsActive() != (isSeen && !mEntries.IsEmpty()))
    {
        node->IsActive() ? node->Deactivate() : node->Activate();
    }
    std::fill(mValues, mValues + kMostChannels, 0.0f);
    std::fill(mPhases, mPhases + kMostChannels, 0.0f);
    for (u32 i = 0; i < FacialClip::kEyeCurves; ++i)
    {
        mEyeValues[i] = TakesSmallest(i) ? 1 : 0;
    }
    for (u32 i = mEntries.GetCount(); i > 0 && isSeen; --i)
    {
        if (!AdvanceEntry(mEntries[i - 1], dt))
        {
            mEntries.RemoveArrayElements(i - 1);
        }
    }
    for (u32 i = 0, player = 0; i < std::min(rig->mChannels.GetCount(), kMostChannels) && isSeen; ++i)
    {
        ApplyChannel(rig->mChannels[i], player, mValues[i], mPhases[i]);
        player += rig->mChannels[i].mClipCount;
    }
    const f32 own = mEyeValues[6];
    mEyes = mBaseEyes;
    mEyes.mYaw = BlendValue(mEyeValues[0], mBaseEyes.mYaw, own);
    mEyes.mPitch = BlendValue(mEyeValues[1], mBaseEyes.mPitch, own);
    mEyes.mConvergence = BlendValue(mEyeValues[2], mBaseEyes.mConvergence, own);
    TakeStronger(mEyes.mLidClose, mEyeValues[3], false);
    mEyes.mLidBlend = std::min(mEyeValues[4], mBaseEyes.mLidBlend);
    TakeStronger(mEyes.mWink, mEyeValues[5], false);
}

void FacialAnimation::ApplyToPose(Pose &pose) const
{
    const FacialRig *rig = FindFacialRig(mRigId);
    if (rig && mTree.mSkeleton)
    {
        ApplyEyes(*rig, mEyes, *mTree.mSkeleton, pose);
    }
}

namespace
{
struct EyeTurn
{
    f32 mYaw, mPitch;
};
}

static EyeTurn TurnEye(const FacialRig &rig, const EyePose &eyes, bool isFirstSide)
{
    const f32 convergence = eyes.mConvergence * kConvergence;
    const f32 yaw = isFirstSide ? ClampValue(eyes.mYaw * rig.mYawScale + convergence, -rig.mYawOuter, rig.mYawInner)
                                : ClampValue(eyes.mYaw * rig.mYawScale - convergence, -rig.mYawInner, rig.mYawOuter);
    // An eye that looks to the side has less room up and down.
    const f32 aside = rig.mYawScale > 0 ? (yaw / rig.mYawScale) * (yaw / rig.mYawScale) : 0;
    return {yaw,
            ClampValue(eyes.mPitch * rig.mPitchScale,
                       -BlendValue(rig.mPitchDownCentre, rig.mPitchDownSide, aside),
                       BlendValue(rig.mPitchUpCentre, rig.mPitchUpSide, aside))};
}

static Quaternion GetReferenceRotation(const Skeleton &skeleton, i32 bone)
{
    Quaternion rotation;
    for (; bone >= 0; bone = skeleton.mParents[u32(bone)])
    {
        rotation = skeleton.mReference[u32(bone)].mRotation * rotation;
    }
    return rotation;
}

void FacialAnimation::LookTo(const Vector3 &direction, f32 dt)
{
    constexpr f32 kFurthest = 1.2f; // radians: who would have to look behind himself looks ahead
    constexpr f32 kRate = 12;
    const FacialRig *rig = FindFacialRig(mRigId);
    const Skeleton *skeleton = mTree.mSkeleton;
    const Pose &pose = mTree.GetPose();
    if (!rig || !skeleton || rig->mEyeBones.IsEmpty() || pose.mFlags & Pose::InWorldSpace)
    {
        return;
    }
    const u32 eye = u32(rig->mEyeBones[0].mBone);
    const i32 head = eye < skeleton->GetBoneCount() ? skeleton->mParents[eye] : -1;
    Vector3 ahead{0, 0, 1};
    if (head >= 0 && u32(head) < pose.GetBoneCount())
    {
        const Quaternion now = GetBonePlace(pose, *skeleton, head).mRotation;
        ahead = RotateVector3ByQuaternion(GetReferenceRotation(*skeleton, head) * ConjugateQuaternion(now), direction);
    }
    const f32 yaw = GetHeading(ahead);
    const bool isSeen = std::abs(yaw) < kFurthest;
    const auto turn = [&](f32 &value, f32 angle, f32 scale)
    { value = MoveTowards(value, isSeen && scale > 0 ? ClampValue(angle / scale, -1, 1) : 0, kRate * dt); };
    turn(mBaseEyes.mYaw, -yaw, rig->mYawScale);
    turn(mBaseEyes.mPitch, -std::asin(ClampValue(ahead.y, -1, 1)), rig->mPitchScale);
}

void ApplyEyes(const FacialRig &rig, const EyePose &eyes, const Skeleton &skeleton, Pose &pose)
{
    if (rig.mEyeBones.IsEmpty() || pose.mFlags & Pose::InWorldSpace)
    {
        return;
    }
    const EyeTurn turns[2] = {TurnEye(rig, eyes, false), TurnEye(rig, eyes, true)};
    for (const FacialRig::EyeBone &entry : rig.mEyeBones)
    {
        const u32 bone = u32(entry.mBone);
        if (bone >= pose.GetBoneCount() || bone >= skeleton.GetBoneCount())
        {
            continue;
        }
        const bool isFirstSide = entry.mFlags & FacialRig::EyeBone::IsFirstSide;
        const EyeTurn &turn = turns[isFirstSide];
        Vector3 angles{turn.mPitch, -turn.mYaw, 0};
        if (!(entry.mFlags & FacialRig::EyeBone::IsEye))
        {
            f32 closure = BlendValue(entry.mLidZero, entry.mLidFull, eyes.mLidBlend) * eyes.mLidClose;
            closure *= isFirstSide ? 1 + std::min(eyes.mWink, 0.0f) : 1 - std::max(eyes.mWink, 0.0f);
            angles = {ClampValue(turn.mPitch - closure, entry.mLidMin, entry.mLidMax), 0, 0};
        }
        // In the frame that the head has in the reference pose.
        const Quaternion head = GetReferenceRotation(skeleton, skeleton.mParents[bone]);
        const Quaternion look =
            QuaternionFromAxisAngle({0, 1, 0}, angles.y) * QuaternionFromAxisAngle({1, 0, 0}, angles.x);
        pose.mBones[bone].mRotation = ConjugateQuaternion(head) * look * head * skeleton.mReference[bone].mRotation;
    }
}

f32 Blink::Update(f32 dt)
{
    mTimer -= dt;
    const f32 left = ClampToUnit(mTimer / kBlinkRamp);
    const f32 closed = mPhase == Phase::Closing ? 1 - left : mPhase == Phase::Opening ? left : 0;
    if (mTimer < 0)
    {
        mTimer = mPhase == Phase::Opening ? RandomFloatInRange(kShortestWait, kLongestWait) : kBlinkRamp;
        mPhase = mPhase == Phase::Open ? Phase::Closing : mPhase == Phase::Closing ? Phase::Opening : Phase::Open;
    }
    return closed;
}
}
