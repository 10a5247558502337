#include "animation/clip_player.h"

#include "animation/animation_tree.h"
#include "animation/clip_keys.h"
#include "animation/quaternion4.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace Kovra
{
static constexpr f32 kNoEnd = 1e30f;

AnimationClipPlayer::AnimationClipPlayer(AnimationTree *tree, u32 id, u32 flags, u32 priority, NameHash clip)
    : AnimationNode(tree, id, flags, priority), mClipId(clip)
{
    BindPlayerClip();
}

AnimationClipPlayer::~AnimationClipPlayer()
{
    delete[] mKeyCache;
    AnimationClipPlayer *const *found = mTree->mPlayers.FindHashEntry(mId);
    if (found && *found == this)
    {
        mTree->mPlayers.RemoveHashEntry(mId);
    }
}

void AnimationClipPlayer::BindPlayerClip()
{
    mClip = mClipId != 0 ? FindAnimationClip(mClipId) : nullptr;
    if (mClip)
    {
        mDuration = mClip->mDuration;
        mRate = mDuration > 0 ? 1 / mDuration : 0;
        mKeyCache = new (std::nothrow) u16[mClip->mTracks.GetCount()]();
        mBoneMap = mTree->mSkeleton ? GetBoneTrackMap(*mClip, *mTree->mSkeleton) : nullptr;
    }
    mRemainingTime = HasFlag(Loop) ? kNoEnd : mDuration;
    mTime = mPreviousTime = HasFlag(Reversed) ? 1 : 0;
}

bool AnimationClipPlayer::RequestPlay()
{
    if (mPendingState != None || mState != Playing)
    {
        mPendingState = Playing;
    }
    return true;
}

bool AnimationClipPlayer::RequestPause()
{
    if (mPendingState == None)
    {
        mPendingState = mState == Playing ? Paused : None;
        return mState != Finished;
    }
    mPendingState = mPendingState == Finished ? Finished : Paused; // an end that was asked for stays
    return true;
}

bool AnimationClipPlayer::RequestFinish()
{
    mPendingState = Finished;
    return true;
}

bool AnimationClipPlayer::Command(AnimationCommand command, const AnimationNode *node)
{
    switch (command)
    {
    case AnimationCommand::Play:
        return mState == Playing || RequestPlay();
    case AnimationCommand::Pause:
        return mState != Playing || RequestPause();
    case AnimationCommand::Finish:
        return IsFinished() || RequestFinish();
    case AnimationCommand::FinishAndRemove:
    case AnimationCommand::FinishCovered:
        if (!HasFlag(RemoveWhenFinished | RemoveOnCommand))
        {
            return command == AnimationCommand::FinishCovered;
        }
        mFlags |= RemoveWhenFinished;
        return IsFinished() || RequestFinish();
    case AnimationCommand::Follow:
    {
        if (!IsGoingOn())
        {
            return true;
        }
        // A leader that ends takes its position along, so from then on this one runs by itself.
        const AnimationClipPlayer *leader = node ? node->AsPlayer() : nullptr;
        if (!leader || !leader->IsGoingOn())
        {
            return mState != Paused || RequestPlay();
        }
        if (leader->mPosition >= 0 && leader->mPosition <= 1)
        {
            mPosition = leader->mPosition;
            RecomputePlayback(false);
            return (mState != Playing && mPendingState != Playing) || RequestPause();
        }
        return true;
    }
    }
    return false;
}

void AnimationClipPlayer::FinishNext()
{
    mPendingState = Finished;
}

/// Returns true if the clip has reached its stop. It then stays there.
bool AnimationClipPlayer::HoldAtStop()
{
    if (!mHasStop || mPosition < mStopPosition)
    {
        return false;
    }
    f32 position = std::fmod(mStopPosition, 1.0f);
    position += position < 0 ? 1 : 0;
    mPosition = mStopPosition > 0 && position == 0 ? mRangeEnd : position;
    mRounds += mStopPosition > 1 ? 1 : 0;
    mStopPosition = mPosition;
    FinishNext();
    return true;
}

/// Wraps a position beyond the end back into the clip, and counts the repetitions.
void AnimationClipPlayer::WrapPosition()
{
    const f32 range = mRangeEnd - mRangeStart;
    if (range <= 0)
    {
        mPosition = mHasStop ? mStopPosition : mRangeStart;
        return;
    }
    const f32 rounds = std::trunc((mPosition - mRangeStart) / range);
    mPosition = std::clamp(mPosition - rounds * range, mRangeStart, mRangeEnd);
    mStopPosition -= mHasStop ? rounds : 0;
    mRounds += u32(std::min(rounds, 1000.0f));
}

void AnimationClipPlayer::AdvancePosition(f32 dt)
{
    if (mDelay > 0)
    {
        const f32 waited = std::min(dt, mDelay);
        mDelay -= waited;
        dt -= waited;
        if (mDelay > 0)
        {
            return;
        }
    }
    const f32 before = mPosition;
    mPosition += mRate * dt;
    if (!HoldAtStop() && mPosition >= mRangeEnd)
    {
        if (HasFlag(Loop) || mHasStop)
        {
            WrapPosition();
            HoldAtStop();
        }
        else
        {
            mPosition = mRangeEnd;
            FinishNext();
        }
    }
    mStepTime = mPosition != before || mRounds > 0 ? dt : 0;
}

void AnimationClipPlayer::RecomputePlayback(bool keepPrevious)
{
    f32 position = std::clamp(mPosition, mRangeStart, mRangeEnd);
    position = mHasStop ? std::min(position, mStopPosition) : position;
    if (keepPrevious)
    {
        mPreviousTime = mTime;
    }
    mTime = HasFlag(Reversed) ? 1 - position : position;
    if (!mHasStop)
    {
        mRemainingTime = HasFlag(Loop) ? kNoEnd : (mRangeEnd - position) * mDuration;
        return;
    }
    f32 left = mStopPosition - position;
    if ((mRangeStart != 0 || mRangeEnd != 1) && mRangeEnd <= mStopPosition)
    {
        const f32 rounds = std::trunc(mStopPosition);
        const f32 range = mRangeEnd - mRangeStart;
        left = mRangeEnd - position + (rounds > 1 ? range * (rounds - 1) : 0) +
               std::min(range, std::max(mStopPosition - rounds - mRangeStart, 0.0f));
    }
    mRemainingTime = std::max(left * mDuration, 0.0f);
}

void AnimationClipPlayer::Update(f32 dt, bool)
{
    if (mPendingState != None)
    {
        mState = mPendingState;
        mPendingState = None;
    }
    mRounds = 0;
    mStepTime = 0;
    if (mState == Playing)
    {
        AdvancePosition(dt);
    }
    RecomputePlayback(true);
    mIsReadyForRemoval = mIsOver;
    mIsOver = HasFlag(RemoveWhenFinished) && IsFinished();
}

void SetAnimationNodePosition(AnimationClipPlayer &player, f32 position, bool keepPrevious)
{
    if (!(position >= 0 && position <= 1))
    {
        return;
    }
    player.mPosition = position;
    player.mStepTime = 0;
    player.RecomputePlayback(false);
    if (!keepPrevious)
    {
        player.mPreviousTime = player.mTime;
    }
}

void SetAnimationNodeStopPosition(AnimationClipPlayer &player, f32 position)
{
    player.mStopPosition = position;
    player.mHasStop = true;
}

void SetPlayerStartDelay(AnimationClipPlayer &player, f32 delay)
{
    if (delay >= 0)
    {
        player.mDelay = delay;
        return;
    }
    const f32 begun = -delay * player.mRate;
    const f32 range = player.mRangeEnd - player.mRangeStart;
    player.mDelay = 0;
    if (player.mHasStop && range > 0)
    {
        player.mPosition += begun;
        if (!player.HoldAtStop() && player.mPosition >= player.mRangeEnd)
        {
            player.WrapPosition();
            player.HoldAtStop();
        }
    }
    else if (player.HasFlag(AnimationNode::Loop))
    {
        player.mPosition = player.mRangeStart + (range > 0 ? std::fmod(begun, range) : 0);
    }
    else
    {
        player.mPosition = std::clamp(begun, player.mRangeStart, player.mRangeEnd);
    }
    player.RecomputePlayback(false);
}

void SetPlayerDuration(AnimationClipPlayer &player, f32 duration)
{
    if (duration > 0)
    {
        player.mDuration = duration;
        player.mRate = 1 / duration;
    }
}

void SetPlayerRangeStart(AnimationClipPlayer &player, f32 start)
{
    player.mRangeStart = start <= player.mRangeEnd ? start : player.mRangeStart;
}

void SetPlayerRangeEnd(AnimationClipPlayer &player, f32 end)
{
    player.mRangeEnd = end >= player.mRangeStart ? end : player.mRangeEnd;
}

/// Returns true if the last update touched a part of the clip. Both ends count.
bool AnimationClipPlayer::HasSwept(f32 start, f32 end) const
{
    const bool isReversed = HasFlag(Reversed);
    const f32 first = isReversed ? mTime : mPreviousTime; // in the order of the clip's time
    const f32 last = isReversed ? mPreviousTime : mTime;
    if (first <= last && mRounds == 0)
    {
        return start <= last && end >= first;
    }
    const f32 low = isReversed ? 1 - mRangeEnd : mRangeStart;
    const f32 high = isReversed ? 1 - mRangeStart : mRangeEnd;
    if (end < low || start > high)
    {
        return false; // it never gets there
    }
    // Around the end of what it plays; more than once, or once and further than it began: all of it.
    return mRounds > 1 || first <= last || end >= first || start <= last;
}

bool AnimationClipPlayer::IsTagged(const TagRange &range) const
{
    if (!(range.mFlags & (HasFlag(Reversed) ? ClipMark::Reversed : ClipMark::Forward)))
    {
        return false;
    }
    const bool isPoint = range.mStart == range.mEnd;
    if (mPreviousTime == mTime && mRounds == 0)
    {
        return !isPoint && range.mStart <= mTime && mTime <= range.mEnd;
    }
    if (isPoint && range.mStart == mTime)
    {
        return mPendingState == Finished; // else the next update begins there
    }
    return HasSwept(range.mStart, range.mEnd);
}

u32 AnimationClipPlayer::GetEventTags() const
{
    u32 tags = 0;
    if (mClip)
    {
        for (const TagRange &range : mClip->mTagRanges)
        {
            tags |= IsTagged(range) ? range.mTags : 0;
        }
    }
    return tags;
}

ClipEventState TestClipEvent(const AnimationClipPlayer &player, const ClipEvent &event)
{
    const bool isReversed = player.HasFlag(AnimationNode::Reversed);
    if (!(event.mFlags & (isReversed ? ClipMark::Reversed : ClipMark::Forward)))
    {
        return ClipEventState::Silent;
    }
    const f32 time = player.mTime;
    if (event.mStart < event.mEnd)
    {
        const bool isInside =
            player.mState == AnimationClipPlayer::Playing && event.mStart <= time && time <= event.mEnd;
        return isInside ? ClipEventState::Inside : ClipEventState::Silent;
    }
    if (player.mPreviousTime == time && player.mRounds == 0)
    {
        return ClipEventState::Silent;
    }
    if (event.mStart == time)
    {
        // The next update begins there, unless the clip ends.
        const bool isEnd = time == (isReversed ? 1 - player.mRangeEnd : player.mRangeEnd);
        return isEnd && !player.HasFlag(AnimationNode::Loop) ? ClipEventState::Passed : ClipEventState::Silent;
    }
    return player.HasSwept(event.mStart, event.mStart) ? ClipEventState::Passed : ClipEventState::Silent;
}

u32 AnimationClipPlayer::ExtendBounds(Bounds &bounds) const
{
    if (mClip && mClip->mHasBounds && !mClip->IsAdditive())
    {
        bounds.IncludeBounds(mClip->mBounds);
    }
    return 1;
}

bool AnimationClipPlayer::SampleBoneTransform(const Skeleton &skeleton, u32 bone, BoneTransform &outTransform)
{
    const bool isMirrored = HasFlag(Mirrored);
    const u32 source = isMirrored ? GetMirroredBone(skeleton, bone) : bone;
    const i32 track = mBoneMap ? mBoneMap[source] : i32(source);
    if (!mClip || track < 0 || u32(track) >= mClip->GetBoneTrackCount())
    {
        if (IsAdditive())
        {
            return false;
        }
        outTransform = skeleton.mReference[source];
        if (isMirrored)
        {
            outTransform = GetMirroredTransform(skeleton, bone, outTransform);
        }
        return true;
    }
    if (!EvaluateTrack(*mClip, u32(track), mTime, outTransform, mKeyCache ? &mKeyCache[track] : nullptr))
    {
        return false;
    }
    const BoneTransform &reference = skeleton.mReference[source];
    if (u32(track) < mClip->mReferenceLengths.GetCount() && mClip->mReferenceLengths[u32(track)] > 0.01f)
    {
        outTransform.mPosition *= Length3(reference.mPosition) / mClip->mReferenceLengths[u32(track)];
    }
    if (mClip->mFlags & AnimationClip::RelativeToReference)
    {
        if (mClip->mFlags & AnimationClip::RotationRelative)
        {
            outTransform.mRotation = reference.mRotation * outTransform.mRotation;
            outTransform.mPosition = RotateVector3ByQuaternion(reference.mRotation, outTransform.mPosition);
        }
        outTransform.mPosition += reference.mPosition;
    }
    if (isMirrored)
    {
        outTransform = GetMirroredTransform(skeleton, bone, outTransform);
    }
    return true;
}

/// Most clips are full ones that were made for their skeleton.
bool AnimationClipPlayer::SamplesPlainly() const
{
    return mClip && mKeyCache && !mBoneMap && !HasFlag(Mirrored) && mClip->mReferenceLengths.IsEmpty() &&
           !(mClip->mFlags & (AnimationClip::Additive | AnimationClip::RelativeToReference));
}

namespace
{
/// Up to four bones on their way from one key to the next.
struct BoneBatch
{
    u32 mCount = 0;
    u32 mBones[4];
    const Quaternion *mFrom[4], *mTo[4];
    Float4 mParts = {};
};
}

static void BlendBatch(BoneBatch &batch, f32 weight, Pose &pose)
{
    bool isBlended = weight < 1;
    Quaternion *targets[4];
    for (u32 i = 0; i < 4; ++i)
    {
        const u32 source = i < batch.mCount ? i : 0;
        batch.mFrom[i] = batch.mFrom[source];
        batch.mTo[i] = batch.mTo[source];
        targets[i] = &pose.mBones[batch.mBones[source]].mRotation;
    }
    for (u32 i = 0; isBlended && i < batch.mCount; ++i)
    {
        const u32 bone = batch.mBones[i];
        isBlended = pose.IsWritten(bone) && !pose.IsAdditive(bone);
    }
    Quaternion4 rotations = Slerp4(LoadQuaternions(batch.mFrom), LoadQuaternions(batch.mTo), batch.mParts);
    if (isBlended)
    {
        const Quaternion4 old = LoadQuaternions({targets[0], targets[1], targets[2], targets[3]});
        rotations = Slerp4(old, rotations, Splat4(weight));
    }
    if (isBlended || weight >= 1)
    {
        StoreQuaternions(rotations, targets, batch.mCount);
        for (u32 i = 0; i < batch.mCount; ++i)
        {
            MarkBoneWritten(pose, batch.mBones[i], false);
        }
    }
    else
    {
        Quaternion single[4];
        StoreQuaternions(rotations, {&single[0], &single[1], &single[2], &single[3]}, 4);
        for (u32 i = 0; i < batch.mCount; ++i)
        {
            BlendBoneRotation(pose, batch.mBones[i], single[i], false, weight);
        }
    }
    batch.mCount = 0;
}

void AnimationClipPlayer::SamplePlainBones(u32 first, u32 last, f32 weight, Pose &pose)
{
    BoneBatch batch;
    for (u32 bone = first; bone <= last; ++bone)
    {
        const ClipTrack &track = mClip->mTracks[bone];
        if (track.mKeyCount == 0)
        {
            continue;
        }
        const RotationKey *keys = mClip->mKeys.GetData() + track.mFirstKey;
        const Vector3 *positions = mClip->mPositions.GetData() + track.mFirstPosition;
        const KeyPair pair =
            track.mKeyCount == 1 ? KeyPair{0, 0} : FindKeys(keys, track.mKeyCount, mTime, &mKeyCache[bone]);
        const u32 next = track.mKeyCount == 1 ? 0 : pair.mFirst + 1;
        BlendBonePosition(pose,
                          bone,
                          track.mSinglePosition ? positions[0]
                                                : LerpVector3(positions[pair.mFirst], positions[next], pair.mPart),
                          false,
                          weight);
        batch.mBones[batch.mCount] = bone;
        batch.mFrom[batch.mCount] = &keys[pair.mFirst].mRotation;
        batch.mTo[batch.mCount] = &keys[next].mRotation;
        batch.mParts[batch.mCount] = pair.mPart;
        if (++batch.mCount == 4)
        {
            BlendBatch(batch, weight, pose);
        }
    }
    if (batch.mCount > 0)
    {
        BlendBatch(batch, weight, pose);
    }
}

u32 AnimationClipPlayer::SampleBones(const Skeleton &skeleton, const BoneRange &range, f32 weight, bool layering,
                                     Pose *parent)
{
    const u32 boneCount = std::min(skeleton.GetBoneCount(), parent ? parent->GetBoneCount() : 0);
    const u32 count = mClip && !mBoneMap ? std::min(boneCount, mClip->GetBoneTrackCount()) : boneCount;
    if (range.mFirst >= count)
    {
        return 1;
    }
    const u32 last = std::min(range.mLast, count - 1);
    if (SamplesPlainly() && !(range.mFirst == 0 && HasFlag(FullBonePosition | FullBoneRotation)))
    {
        SamplePlainBones(range.mFirst, last, weight, *parent);
        return 1;
    }
    const bool isAdditive = IsAdditive();
    for (u32 bone = range.mFirst; bone <= last; ++bone)
    {
        const bool isLayered = layering && parent->IsWritten(bone) && parent->IsAdditive(bone);
        BoneTransform transform;
        if (!SampleBoneTransform(skeleton, bone, transform))
        {
            if (!isAdditive || !isLayered)
            {
                continue;
            }
            transform = {};
        }
        const f32 positionWeight = bone == 0 && HasFlag(FullBonePosition) ? 1 : weight;
        const f32 rotationWeight = bone == 0 && HasFlag(FullBoneRotation) ? 1 : weight;
        if (!isAdditive || isLayered)
        {
            BlendBonePosition(*parent, bone, transform.mPosition, isAdditive, positionWeight);
            BlendBoneRotation(*parent, bone, transform.mRotation, isAdditive, rotationWeight);
        }
        else
        {
            ApplyAdditivePosition(*parent, bone, transform.mPosition, positionWeight);
            ApplyAdditiveRotation(*parent, bone, transform.mRotation, rotationWeight);
        }
    }
    return 1;
}

void AnimationClipPlayer::CopyPlayback(const AnimationClipPlayer &source)
{
    mFlags = source.mFlags;
    mUserWord = source.mUserWord;
    mDuration = source.mDuration;
    mRate = source.mRate;
    mDelay = source.mDelay;
    mRangeStart = source.mRangeStart;
    mRangeEnd = source.mRangeEnd;
    mPosition = source.mPosition;
    mStopPosition = source.mStopPosition;
    mTime = source.mTime;
    mPreviousTime = source.mPreviousTime;
    mRemainingTime = source.mRemainingTime;
    mRounds = source.mRounds;
    mStepTime = source.mStepTime;
    mState = source.mState;
    mPendingState = source.mPendingState;
    mHasStop = source.mHasStop;
    mIsOver = source.mIsOver;
    mIsReadyForRemoval = source.mIsReadyForRemoval;
    mHasEvents = source.mHasEvents;
}

AnimationNode *AnimationClipPlayer::CloneInto(AnimationTree &tree) const
{
    AnimationBlendNode *parent = mParent ? FindBlendNode(tree, mParent->mId) : nullptr;
    AnimationClipPlayer *clone =
        AddAnimationClipPlayer(tree, mId, mFlags & ~AutomaticId, mPriority, mClipId, CloneLink(), parent);
    if (clone)
    {
        clone->CopyPlayback(*this);
    }
    return clone;
}

StoredPosePlayer::StoredPosePlayer(AnimationTree *tree, u32 id, u32 flags, u32 priority, AnimationClip *clip)
    : AnimationClipPlayer(tree, id, flags, priority, 0)
{
    mClip = clip;
}

StoredPosePlayer::~StoredPosePlayer()
{
    delete mClip;
}

AnimationNode *StoredPosePlayer::CloneInto(AnimationTree &tree) const
{
    AnimationClip *clip = mClip ? new (std::nothrow) AnimationClip : nullptr;
    if (!clip || !clip->mTracks.CopyArray(mClip->mTracks) || !clip->mKeys.CopyArray(mClip->mKeys) ||
        !clip->mPositions.CopyArray(mClip->mPositions))
    {
        delete clip;
        return nullptr;
    }
    AnimationBlendNode *parent = mParent ? FindBlendNode(tree, mParent->mId) : nullptr;
    StoredPosePlayer *clone = AddStoredPoseClip(tree, mId, mFlags & ~AutomaticId, mPriority, clip, CloneLink(), parent);
    if (clone)
    {
        clone->CopyPlayback(*this);
    }
    return clone;
}
}
