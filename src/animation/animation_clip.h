#pragma once

// An animation as loaded: a track of keys for each bone, optionally one for the root, and marks on its timeline. Times
// in a clip are fractions of its length. Clips are shared by all their players and never change.
//
// To make one:
//
//     AnimationClip clip;
//     clip.mName.AssignText("rifle.walk");
//     clip.mDuration = 1.1f;
//     for (each bone)
//     {
//         AddClipTrack(clip, {rotationKeys, count}, {positions, 1});
//     }
//     SetClipRootTrack(clip, {rotationKeys, count}, {positions, count});
//     clip.mTagRanges.GrowAndAppend({ClipTag::LeftFootStands, 0, 0.62f});
//     clip.mEvents.GrowAndAppend({0, 0, HashName("step"), ClipMark::BothWays, HashName("LeftFoot")});
//     WriteAnimationClip(stream, clip);

#include "animation/skeleton.h"
#include "core/containers/dynamic_string.h"
#include "core/maths/bounds.h"

namespace Kovra
{
class Stream;
class TagIndex;

struct RotationKey
{
    Quaternion mRotation;
    f32 mTime = 0; // 0 to 1
};

/// The keys of one bone. Without keys the clip doesn't move the bone.
struct ClipTrack
{
    u32 mKeyCount = 0;
    u32 mFirstKey = 0;
    u32 mFirstPosition = 0;
    bool mSinglePosition = false; // one for all keys
};

/// Flags of tag ranges and events, not of the tags themselves.
struct ClipMark
{
    enum Flag : u32
    {
        Forward = 0x2, // counts when the clip plays forward
        Reversed = 0x4,
        BothWays = 6,
    };
};

/// A state that applies during a part of the clip: "the magazine is in the hand".
struct TagRange
{
    u32 mTags = 0;
    f32 mStart = 0, mEnd = 0; // if equal, applies for one frame
    u32 mFlags = ClipMark::BothWays;
};

/// A sound event. If start and end are equal, it plays once when the clip passes there; otherwise for as long as the
/// clip is inside.
struct ClipEvent
{
    f32 mStart = 0, mEnd = 0;
    u32 mId = 0; // key in the model's sound table
    u32 mFlags = ClipMark::BothWays;
    NameHash mLocator = 0; // plays at this locator; 0: at the model
};

/// Maps the bones of another skeleton to the clip's tracks.
struct BoneTrackMap
{
    u32 mSkeletonId;
    DynamicArray<i16> mTracks; // one for each bone; -1: none
    BoneTrackMap *mNext;
};

struct AnimationClip
{
    AnimationClip() = default;
    ~AnimationClip();
    AnimationClip(const AnimationClip &) = delete;
    AnimationClip &operator=(const AnimationClip &) = delete;

    enum Flag : u32
    {
        Additive = 0x1, // its keys are added to the pose below
        RelativeToReference = 0x2,
        RotationRelative = 0x4, // with RelativeToReference
        KeptFlag = 0x8,         // set by data tools
    };

    DynamicString mName;
    NameHash mNameHash = 0; // the clip's id; readers and StoreAnimationClip set it
    f32 mDuration = 0;      // seconds
    f32 mRootSpeed = 0;     // units per second, to match the clip to a character's speed; 0: not matched
    u32 mValue2 = 0;        // unused, but stored again
    f32 mBlendValue = 0;    // unused, but stored again
    u32 mFlags = 0;

    // One track for each bone; the root's track is the last.
    bool mHasRootTrack = false;
    DynamicArray<ClipTrack> mTracks;
    DynamicArray<RotationKey> mKeys;
    DynamicArray<Vector3> mPositions;

    DynamicArray<TagRange> mTagRanges;
    DynamicArray<ClipEvent> mEvents;

    // Original bone lengths, for skeletons of other sizes. May be empty.
    DynamicArray<f32> mReferenceLengths;
    u32 mScaleBone = 0; // scales the root's movement

    // For skeletons with other bones.
    u32 mSkeletonId = 0;
    DynamicArray<NameHash> mTrackBones;
    mutable BoneTrackMap *mBoneMaps = nullptr; // created by GetBoneTrackMap

    bool mHasBounds = false;
    Bounds mBounds; // encloses the model throughout the clip

    DynamicArray<u32> mTagKeys; // tags that the clip can be chosen by
    bool mIsIndexed = false;    // in GetClipTagIndex

    u32 GetBoneTrackCount() const { return mTracks.GetCount() - (mHasRootTrack ? 1 : 0); }
    bool IsAdditive() const { return mFlags & Additive; }
};

// For building clips. positions: one, or one for each key. Both may be empty. Returns false if out of memory or the
// counts don't match.
bool AddClipTrack(AnimationClip &clip, Span<const RotationKey> keys, Span<const Vector3> positions);
/// Call it after adding all bones.
bool SetClipRootTrack(AnimationClip &clip, Span<const RotationKey> keys, Span<const Vector3> positions);
void SetClipBounds(AnimationClip &clip, const Bounds &bounds);
void UpdateScaleBone(AnimationClip &clip);

/// Writes the "HANM" chunk in its newest version.
void WriteAnimationClip(Stream &stream, const AnimationClip &clip);
/// Writes the "HCAN" chunk, less than half the size. Rotations are off by up to 0.0014. At most 65,535 keys in all.
void WriteCompressedClip(Stream &stream, const AnimationClip &clip);

/// A step of start-up: registers the readers of both chunks.
void RegisterAnimationClips();
/// A step of shut-down.
void ClearAnimationClips();

/// Returns null if there is none. Thread-safe.
const AnimationClip *FindAnimationClip(NameHash id);
/// Takes ownership of the clip, for the load set that is being read. Returns the clip stored under its name: the first
/// one stays. Returns null if out of memory.
const AnimationClip *StoreAnimationClip(AnimationClip *clip);

/// The index of clips by tags.
TagIndex &GetClipTagIndex();

/// Evaluates a track at a time of the clip. cachedKey: the key to try first, kept by the caller for each track; may be
/// null. Returns false and writes nothing if there is no such track or it has no keys.
bool EvaluateTrack(const AnimationClip &clip, u32 track, f32 time, BoneTransform &outTransform, u16 *cachedKey);

// Gets the root's transform at a time of the clip. Returns false without a root track. The skeleton may be null.
bool SampleRootTrack(const AnimationClip &clip, const Skeleton *skeleton, f32 time, bool mirror,
                     BoneTransform &outTransform);
f32 GetRootMotionScale(const AnimationClip &clip, const Skeleton *skeleton);

/// Returns the track of each bone, -1 for none, if the clip was made for another skeleton. Returns null if track i
/// moves bone i. The map lives as long as the clip. Main thread.
const i16 *GetBoneTrackMap(const AnimationClip &clip, const Skeleton &skeleton);

/// Decodes rotations of the oldest compressed clips.
Quaternion DecodePackedRotation(u32 word);
}
