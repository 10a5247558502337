#include "animation/animation_clip.h"

#include "animation/clip_keys.h"
#include "core/text/name_hash.h"
#include "resources/stores/load_set_store.h"
#include "resources/tags/tag_index.h"

#include <algorithm>
#include <new>

namespace Kovra
{
static TagIndex sClipTags; // outlives the store
static LoadSetStore<AnimationClip> sClips;

TagIndex &GetClipTagIndex()
{
    return sClipTags;
}

AnimationClip::~AnimationClip()
{
    if (mIsIndexed)
    {
        sClipTags.RemoveFromTagIndex(mNameHash);
    }
    while (mBoneMaps)
    {
        BoneTrackMap *map = mBoneMaps;
        mBoneMaps = map->mNext;
        delete map;
    }
}

template <class T>
static bool AppendAll(DynamicArray<T> &array, Span<const T> values)
{
    const u32 count = array.GetCount() + values.mCount;
    if (count > array.GetCapacity() && !array.ReserveArray(std::max(count, 2 * array.GetCapacity())))
    {
        return false;
    }
    for (const T &value : values)
    {
        array.AppendToArray(value);
    }
    return true;
}

bool AddClipTrack(AnimationClip &clip, Span<const RotationKey> keys, Span<const Vector3> positions)
{
    ClipTrack track;
    track.mKeyCount = keys.mCount;
    track.mFirstKey = clip.mKeys.GetCount();
    track.mFirstPosition = clip.mPositions.GetCount();
    track.mSinglePosition = positions.mCount == 1;
    const bool fits =
        keys.mCount == 0 ? positions.mCount <= 1 : track.mSinglePosition || positions.mCount == keys.mCount;
    return fits && AppendAll(clip.mKeys, keys) && (keys.mCount == 0 || AppendAll(clip.mPositions, positions)) &&
           clip.mTracks.GrowAndAppend(track);
}

bool SetClipRootTrack(AnimationClip &clip, Span<const RotationKey> keys, Span<const Vector3> positions)
{
    const bool isAdded = !clip.mHasRootTrack && AddClipTrack(clip, keys, positions);
    clip.mHasRootTrack |= isAdded;
    return isAdded;
}

void SetClipBounds(AnimationClip &clip, const Bounds &bounds)
{
    clip.mHasBounds = true;
    clip.mBounds = bounds;
}

void UpdateScaleBone(AnimationClip &clip)
{
    const DynamicArray<f32> &lengths = clip.mReferenceLengths;
    clip.mScaleBone = lengths.GetCount() > 1 && lengths[0] < 0.1f && lengths[0] < lengths[1] ? 1 : 0;
}

const AnimationClip *FindAnimationClip(NameHash id)
{
    return sClips.FindStoreEntry(id);
}

const AnimationClip *StoreAnimationClip(AnimationClip *clip)
{
    clip->mNameHash = HashName(clip->mName.GetText());
    const AnimationClip *stored = sClips.InsertStoreEntry(clip->mNameHash, clip);
    if (stored == clip && !clip->mTagKeys.IsEmpty())
    {
        clip->mIsIndexed = true;
        sClipTags.AddToTagIndex(clip->mNameHash, clip->mTagKeys);
    }
    return stored;
}

/// If the clip exists already, makes the current load set one of its owners. Returns false if it doesn't exist.
bool ShareAnimationClip(NameHash id)
{
    return sClips.ShareStoreEntry(id) != nullptr;
}

void ClearAnimationClips()
{
    sClips.ClearStore();
    sClipTags.ClearTagIndex();
}

bool EvaluateTrack(const AnimationClip &clip, u32 trackIndex, f32 time, BoneTransform &outTransform, u16 *cachedKey)
{
    if (trackIndex >= clip.mTracks.GetCount() || clip.mTracks[trackIndex].mKeyCount == 0)
    {
        return false;
    }
    const ClipTrack &track = clip.mTracks[trackIndex];
    const RotationKey *keys = clip.mKeys.GetData() + track.mFirstKey;
    const Vector3 *positions = clip.mPositions.GetData() + track.mFirstPosition;
    if (track.mKeyCount == 1)
    {
        outTransform = {positions[0], keys[0].mRotation};
        return true;
    }
    const KeyPair pair = FindKeys(keys, track.mKeyCount, time, cachedKey);
    const u32 i = pair.mFirst;
    outTransform.mPosition =
        track.mSinglePosition ? positions[0] : LerpVector3(positions[i], positions[i + 1], pair.mPart);
    outTransform.mRotation = SlerpQuaternion(keys[i].mRotation, keys[i + 1].mRotation, pair.mPart);
    return true;
}

bool SampleRootTrack(const AnimationClip &clip, const Skeleton *skeleton, f32 time, bool mirror,
                     BoneTransform &outTransform)
{
    if (!clip.mHasRootTrack || !EvaluateTrack(clip, clip.GetBoneTrackCount(), time, outTransform, nullptr))
    {
        return false;
    }
    outTransform.mPosition *= GetRootMotionScale(clip, skeleton);
    if (mirror)
    {
        outTransform.mPosition.x = -outTransform.mPosition.x;
        outTransform.mRotation.y = -outTransform.mRotation.y;
        outTransform.mRotation.z = -outTransform.mRotation.z;
    }
    return true;
}

f32 GetRootMotionScale(const AnimationClip &clip, const Skeleton *skeleton)
{
    const u32 bone = clip.mScaleBone;
    if (!skeleton || bone >= clip.mReferenceLengths.GetCount() || bone >= skeleton->GetBoneCount() ||
        clip.mReferenceLengths[bone] <= 0.01f)
    {
        return 1;
    }
    return Length3(skeleton->mReference[bone].mPosition) / clip.mReferenceLengths[bone];
}

static i16 FindTrackOfBone(const AnimationClip &clip, NameHash bone)
{
    for (u32 i = 0; i < clip.mTrackBones.GetCount(); ++i)
    {
        if (clip.mTrackBones[i] == bone)
        {
            return static_cast<i16>(i);
        }
    }
    return -1;
}

const i16 *GetBoneTrackMap(const AnimationClip &clip, const Skeleton &skeleton)
{
    if (clip.mSkeletonId == 0 || skeleton.mId == 0 || clip.mSkeletonId == skeleton.mId)
    {
        return nullptr;
    }
    for (const BoneTrackMap *map = clip.mBoneMaps; map; map = map->mNext)
    {
        if (map->mSkeletonId == skeleton.mId)
        {
            return map->mTracks.GetData();
        }
    }
    BoneTrackMap *map = new (std::nothrow) BoneTrackMap{skeleton.mId, DynamicArray<i16>(), clip.mBoneMaps};
    if (!map || !map->mTracks.ReserveArray(skeleton.GetBoneCount()))
    {
        delete map;
        return nullptr;
    }
    for (u32 i = 0; i < skeleton.GetBoneCount(); ++i)
    {
        map->mTracks.AppendToArray(i < skeleton.mBoneNames.GetCount() ? FindTrackOfBone(clip, skeleton.mBoneNames[i])
                                                                      : i16(-1));
    }
    clip.mBoneMaps = map;
    return map->mTracks.GetData();
}
}
