#pragma once

// An animation as it was loaded: a track of keys for each bone, perhaps one for the root, and marks on its time line.
// Times in a clip are fractions of its length. Clips are shared by all who play them, and never change.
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

/// Keys of one bone. Without any the clip leaves the bone as it is.
struct ClipTrack
{
    u32 mKeyCount = 0;
    u32 mFirstKey = 0;
    u32 mFirstPosition = 0;
    bool mSinglePosition = false; // one for all keys
};

/// Bits of tag ranges and events. Not for tags themselves.
struct ClipMark
{
    enum Flag : u32
    {
        Forward = 0x2, // counts when the clip plays forward
        Reversed = 0x4,
        BothWays = 6,
    };
};

/// A state that the clip is in for a part of its time: "the magazine is in the hand".
struct TagRange
{
    u32 mTags = 0;
    f32 mStart = 0, mEnd = 0; // the same: counts in one frame
    u32 mFlags = ClipMark::BothWays;
};

/// Something that sounds. Start = end: once when the clip passes there; otherwise for as long as the clip is inside.
struct ClipEvent
{
    f32 mStart = 0, mEnd = 0;
    u32 mId = 0; // in the sound table of the model
    u32 mFlags = ClipMark::BothWays;
    NameHash mLocator = 0; // where; 0: at the model
};

/// The tracks that move the bones of another skeleton.
struct BoneTrackMap
{
    u32 mSkeletonId;
    DynamicArray<i16> mTracks; // one a bone, -1 for none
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
        Additive = 0x1, // its keys are changes to what lies below it
        RelativeToReference = 0x2,
        RotationRelative = 0x4, // with RelativeToReference
        KeptFlag = 0x8,         // data tools set it
    };

    DynamicString mName;
    NameHash mNameHash = 0; // the clip's id; readers and StoreAnimationClip set it
    f32 mDuration = 0;      // seconds
    f32 mRootSpeed = 0;     // units per second, where a character's speed is matched to the clip; 0: not
    u32 mValue2 = 0;        // kept
    f32 mBlendValue = 0;    // kept
    u32 mFlags = 0;

    // One track a bone; the root's track is the last.
    bool mHasRootTrack = false;
    DynamicArray<ClipTrack> mTracks;
    DynamicArray<RotationKey> mKeys;
    DynamicArray<Vector3> mPositions;

    DynamicArray<TagRange> mTagRanges;
    DynamicArray<ClipEvent> mEvents;

    // For skeletons of other sizes: how long each bone was. May be empty.
    DynamicArray<f32> mReferenceLengths;
    u32 mScaleBone = 0; // scales the root's way

    // For skeletons with other bones.
    u32 mSkeletonId = 0;
    DynamicArray<NameHash> mTrackBones;
    mutable BoneTrackMap *mBoneMaps = nullptr; // GetBoneTrackMap makes them

    bool mHasBounds = false;
    Bounds mBounds; // of the model in all moments of the clip
    f32 mBoundRadius = 0;

    DynamicArray<u32> mTagKeys; // tags that the clip can be chosen by
    bool mIsIndexed = false;    // by them

    u32 GetBoneTrackCount() const { return mTracks.GetCount() - (mHasRootTrack ? 1 : 0); }
    bool IsAdditive() const { return mFlags & Additive; }
};

// To build clips. positions: one, or one for each key. Both may be empty. False when there is no memory or the counts
// don't fit together.
bool AddClipTrack(AnimationClip &clip, Span<const RotationKey> keys, Span<const Vector3> positions);
/// After all bones.
bool SetClipRootTrack(AnimationClip &clip, Span<const RotationKey> keys, Span<const Vector3> positions);
void SetClipBounds(AnimationClip &clip, const Bounds &bounds);
void UpdateScaleBone(AnimationClip &clip);

/// The "HANM" chunk, in its newest version.
void WriteAnimationClip(Stream &stream, const AnimationClip &clip);
/// The "HCAN" chunk: less than half the size. Rotations are off by up to 0.0014. At most 65535 keys in all.
void WriteCompressedClip(Stream &stream, const AnimationClip &clip);

/// A start-up step: the readers of both.
void RegisterAnimationClips();
/// A step of shut-down.
void ClearAnimationClips();

/// Any thread. Null when there is none.
const AnimationClip *FindAnimationClip(NameHash id);
/// Takes the clip over, for the load set that is being read. Returns what is stored under its name from now on: the
/// first one stays. Null when there is no memory.
const AnimationClip *StoreAnimationClip(AnimationClip *clip);

/// Clips by their tags.
TagIndex &GetClipTagIndex();

/// Where the track is at a time of the clip. cachedKey: where to look first, kept by the caller for each track; null is
/// fine. False, and nothing is written, when there is no such track or it has no keys.
bool EvaluateTrack(const AnimationClip &clip, u32 track, f32 time, BoneTransform &outTransform, u16 *cachedKey);

// Where the root is, and how it moves, at a time of the clip. False without a root track. The skeleton may be null.
bool SampleRootTrack(const AnimationClip &clip, const Skeleton *skeleton, f32 time, bool mirror,
                     BoneTransform &outTransform);
f32 GetRootMotionScale(const AnimationClip &clip, const Skeleton *skeleton);

/// The track of each bone, -1 for none, when the clip was made for another skeleton. Null: track i moves bone i. Lives
/// as long as the clip. Main thread.
const i16 *GetBoneTrackMap(const AnimationClip &clip, const Skeleton &skeleton);

/// Rotations of the oldest compressed clips.
Quaternion DecodePackedRotation(u32 word);
}
