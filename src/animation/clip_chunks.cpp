#include "animation/animation_clip.h"
#include "core/containers/resize_array.h"
#include "core/streams/maths_io.h"
#include "core/streams/stored_arrays.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"
#include "resources/tags/tag_index.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace Kovra
{
bool ShareAnimationClip(NameHash id);

static constexpr u32 kClipType = ChunkCode("HANM");
static constexpr u32 kClipVersion = 22;
static constexpr u32 kCompressedType = ChunkCode("HCAN");
static constexpr u32 kCompressedVersion = 11;

static constexpr u32 kNameSize = 256;
static constexpr u32 kRotationKeySize = 20;
static constexpr u32 kPositionSize = 12;

namespace
{
/// The chunk's fourth word. The two types number some of their bits differently.
struct ChunkFlag
{
    enum Shared : u32
    {
        ReferenceLengths = 0x1,
        Additive = 0x2,
        HasBounds = 0x8,
        HasRootTrack = 0x10,
    };
    enum Plain : u32
    {
        BoneTexts = 0x40,
        FirstExtra = 0x80,
        RelativeToReference = 0x100,
        RotationRelative = 0x200,
        SecondExtra = 0x400,
        ThirdExtra = 0x800,
        Kept = 0x1000,
        HasSkeleton = 0x2000,
    };
    enum Compressed : u32
    {
        ShortTable = 0x20,
        PackedRelativeToReference = 0x200,
        PackedRotationRelative = 0x400,
        PackedKept = 0x800,
        PackedHasSkeleton = 0x1000,
    };
};

struct PackedTrack
{
    u16 mKeyCount, mFirstKey, mSinglePosition, mFirstPosition;
};
}

namespace
{
struct FlagPair
{
    u32 mInChunk, mInClip;
};
}

static constexpr FlagPair kClipFlags[] = {{ChunkFlag::Additive, AnimationClip::Additive},
                                          {ChunkFlag::RelativeToReference, AnimationClip::RelativeToReference},
                                          {ChunkFlag::RotationRelative, AnimationClip::RotationRelative},
                                          {ChunkFlag::Kept, AnimationClip::KeptFlag}};
static constexpr FlagPair kPackedClipFlags[] = {
    {ChunkFlag::Additive, AnimationClip::Additive},
    {ChunkFlag::PackedRelativeToReference, AnimationClip::RelativeToReference},
    {ChunkFlag::PackedRotationRelative, AnimationClip::RotationRelative},
    {ChunkFlag::PackedKept, AnimationClip::KeptFlag}};

static u32 ReadClipFlags(u32 chunkFlags, const FlagPair (&pairs)[4])
{
    u32 flags = 0;
    for (const FlagPair &pair : pairs)
    {
        flags |= chunkFlags & pair.mInChunk ? pair.mInClip : 0;
    }
    return flags;
}

static void ReadBoundsOfClip(AnimationClip &clip, Stream &stream)
{
    SetClipBounds(clip, ReadBounds(stream));
}

static void ReadReferenceLengths(AnimationClip &clip, Stream &stream, u32 trackCount)
{
    const u32 count = CheckStreamCount(stream, trackCount, 4);
    if (!clip.mReferenceLengths.ReserveArray(count))
    {
        stream.Fail("no memory for an animation clip");
        return;
    }
    for (u32 i = 0; i < count; ++i)
    {
        clip.mReferenceLengths.AppendToArray(ReadStreamFiniteF32(stream));
    }
    UpdateScaleBone(clip);
}

static void ReadSkeletonOfClip(AnimationClip &clip, Stream &stream, u32 trackCount)
{
    clip.mSkeletonId = ReadStreamU32(stream);
    const u32 count = CheckStreamCount(stream, trackCount, 4);
    if (!clip.mTrackBones.ReserveArray(count))
    {
        stream.Fail("no memory for an animation clip");
        return;
    }
    ReadStreamNumbers<u32>(stream, count, [&](u32 bone) { clip.mTrackBones.AppendToArray(bone); });
}

/// Words of another version are left alone; they are the last thing in a chunk.
static void ReadTagKeys(AnimationClip &clip, Stream &stream)
{
    if (!ReadWordArray(stream, clip.mTagKeys))
    {
        clip.mTagKeys.TruncateArray(0);
    }
}

static TagRange ReadTagRange(Stream &stream, bool hasFlags)
{
    TagRange range;
    range.mTags = ReadStreamU32(stream);
    range.mStart = ReadStreamFiniteF32(stream);
    range.mEnd = ReadStreamFiniteF32(stream);
    range.mFlags = hasFlags ? ReadStreamU32(stream) : u32(ClipMark::BothWays);
    return range;
}

static f32 ReadBlendValue(Stream &stream)
{
    return std::clamp(ReadStreamFiniteF32(stream), 0.0f, 1.0f);
}

/// Returns false if any value isn't finite, because one such value would spread to all results that build on it.
static bool IsUsable(const AnimationClip &clip)
{
    for (const RotationKey &key : clip.mKeys)
    {
        if (!std::isfinite(DotQuaternion(key.mRotation, key.mRotation)) || !std::isfinite(key.mTime))
        {
            return false;
        }
    }
    for (const Vector3 &position : clip.mPositions)
    {
        if (!std::isfinite(Dot3(position, position)))
        {
            return false;
        }
    }
    return std::isfinite(clip.mDuration) && std::isfinite(clip.mRootSpeed);
}

/// Enters a clip that was read whole.
static bool KeepClip(AnimationClip *clip, Stream &stream)
{
    if (!stream.HasFailed() && !IsUsable(*clip))
    {
        stream.Fail("an animation clip has values that are no numbers");
    }
    if (stream.HasFailed())
    {
        delete clip;
        return false;
    }
    return StoreAnimationClip(clip) != nullptr;
}

/// Appends `count` elements, so that they can be read at once. Returns the first of them, or null if out of memory.
template <class T>
static T *AppendBlock(DynamicArray<T> &array, u32 count)
{
    const u32 old = array.GetCount();
    const bool hasRoom =
        old + count <= array.GetCapacity() || array.ReserveArray(std::max(old + count, 2 * array.GetCapacity()));
    return hasRoom && ResizeArray(array, old + count) ? array.GetData() + old : nullptr;
}

static_assert(sizeof(RotationKey) == kRotationKeySize && sizeof(Vector3) == kPositionSize);

/// Reads the oldest format, in which the position, rotation and time of each key stand together.
static void ReadMixedKeys(Stream &stream, const ClipTrack &track, RotationKey *keys, Vector3 *positions)
{
    for (u32 i = 0; i < track.mKeyCount; ++i)
    {
        positions[i] = ReadVector3(stream);
        keys[i].mRotation = ReadQuaternion(stream);
        keys[i].mTime = ReadStreamF32(stream);
    }
}

static void ReadTrack(AnimationClip &clip, Stream &stream, u32 version)
{
    ClipTrack track;
    track.mKeyCount = ReadStreamU32(stream);
    track.mFirstKey = clip.mKeys.GetCount();
    track.mFirstPosition = clip.mPositions.GetCount();
    track.mSinglePosition = version > 2 && ReadStreamBool(stream);
    track.mKeyCount = CheckStreamCount(stream, track.mKeyCount, kRotationKeySize);
    const u32 positionCount = track.mSinglePosition && track.mKeyCount > 0 ? 1 : track.mKeyCount;
    RotationKey *keys = AppendBlock(clip.mKeys, track.mKeyCount);
    Vector3 *positions = AppendBlock(clip.mPositions, positionCount);
    if ((track.mKeyCount > 0 && (!keys || !positions)) || !clip.mTracks.GrowAndAppend(track))
    {
        stream.Fail("no memory for an animation clip");
        return;
    }
    if (track.mKeyCount == 0)
    {
        return;
    }
    if (version <= 2)
    {
        ReadMixedKeys(stream, track, keys, positions);
        return;
    }
    ReadStreamBytes(stream, track.mKeyCount * kRotationKeySize, keys);
    ReadStreamBytes(stream, positionCount * kPositionSize, positions);
}

static ClipEvent ReadEvent(Stream &stream, u32 version)
{
    ClipEvent event;
    event.mStart = ReadStreamFiniteF32(stream);
    event.mId = ReadStreamU32(stream);
    event.mEnd = version >= 15 ? ReadStreamFiniteF32(stream) : event.mStart;
    event.mFlags = version >= 16 ? ReadStreamU32(stream) : 0; // the oldest stay silent
    event.mFlags |= version == 16 || version == 17 ? u32(ClipMark::BothWays) : 0;
    event.mLocator = version >= 22 ? ReadStreamU32(stream) : 0;
    return event;
}

/// Skips data that only tools use.
static void SkipToolData(Stream &stream, u32 version, u32 flags, u32 trackCount)
{
    if (version >= 11 && flags & ChunkFlag::BoneTexts)
    {
        SkipStreamBytes(stream, CheckStreamCount(stream, trackCount, 4) * 4);
        for (u32 i = 0; i < trackCount && !stream.HasFailed(); ++i)
        {
            ReadStreamString(stream, nullptr, 0);
        }
    }
    struct Block
    {
        u32 mVersion, mFlag, mSize;
    };
    static constexpr Block kBlocks[] = {
        {12, ChunkFlag::FirstExtra, 16}, {13, ChunkFlag::SecondExtra, 28}, {14, ChunkFlag::ThirdExtra, 28}};
    for (const Block &block : kBlocks)
    {
        if (version >= block.mVersion && flags & block.mFlag)
        {
            SkipStreamBytes(stream, CheckStreamCount(stream, trackCount, block.mSize) * block.mSize);
        }
    }
    if (version >= 17)
    {
        SkipStreamBytes(stream, 9);
    }
}

static void ReadMarks(AnimationClip &clip, Stream &stream, u32 version, u32 flags, u32 trackCount)
{
    if (version >= 2)
    {
        clip.mRootSpeed = ReadStreamF32(stream);
        clip.mValue2 = ReadStreamU32(stream);
    }
    if (flags & ChunkFlag::ReferenceLengths)
    {
        ReadReferenceLengths(clip, stream, trackCount);
    }
    if (version >= 5)
    {
        const bool hasFlags = version >= 18;
        ReadStoredArray(stream, clip.mTagRanges, hasFlags ? 16 : 12, [&] { return ReadTagRange(stream, hasFlags); });
    }
    if (version >= 7 && flags & ChunkFlag::HasBounds)
    {
        ReadBoundsOfClip(clip, stream);
    }
    clip.mBlendValue = version >= 8 ? ReadBlendValue(stream) : 0;
    if (version >= 9)
    {
        ReadStoredArray(stream, clip.mEvents, 8, [&] { return ReadEvent(stream, version); });
    }
}

/// Returns false if there already is a clip of this name. The first one stays.
static bool ReadAnimationClipChunk(const ChunkHeader &header, Stream &stream)
{
    const u32 version = header.mVersion;
    const u32 flags = header.mFourth;
    char name[kNameSize] = {};
    if (version < 6)
    {
        ReadStreamBytes(stream, kNameSize, name);
        name[kNameSize - 1] = '\0';
    }
    u32 trackCount = ReadStreamU32(stream);
    const f32 duration = ReadStreamF32(stream);
    if (version >= 6)
    {
        ReadStreamString(stream, name, kNameSize);
    }
    if (stream.HasFailed())
    {
        return false;
    }
    if (ShareAnimationClip(HashName(name)))
    {
        return SkipChunk(stream);
    }
    AnimationClip *clip = new (std::nothrow) AnimationClip;
    if (!clip || !clip->mName.AssignText(name))
    {
        delete clip;
        return false;
    }
    trackCount = CheckStreamCount(stream, trackCount, 4);
    clip->mDuration = duration;
    clip->mFlags = ReadClipFlags(flags, kClipFlags);
    clip->mHasRootTrack = flags & ChunkFlag::HasRootTrack;
    for (u32 i = 0; i < trackCount + (clip->mHasRootTrack ? 1 : 0) && !stream.HasFailed(); ++i)
    {
        ReadTrack(*clip, stream, version);
    }
    ReadMarks(*clip, stream, version, flags, trackCount);
    SkipToolData(stream, version, flags, trackCount);
    if (version >= 19)
    {
        ReadTagKeys(*clip, stream);
    }
    if (version >= 20 && flags & ChunkFlag::HasSkeleton)
    {
        ReadSkeletonOfClip(*clip, stream, trackCount);
    }
    return KeepClip(clip, stream);
}

static PackedTrack ReadPackedTrack(Stream &stream, bool isShort)
{
    u16 words[4];
    for (u16 &word : words)
    {
        word = isShort ? ReadStreamU16(stream) : static_cast<u16>(ReadStreamU32(stream));
    }
    return words[0] != 0 ? PackedTrack{words[0], words[1], words[2], words[3]} : PackedTrack{};
}

static bool FitsPools(const PackedTrack &track, u32 keyCount, u32 positionCount)
{
    const u32 positions = track.mSinglePosition == 1 ? 1 : track.mKeyCount;
    return track.mKeyCount == 0 || (u32(track.mFirstKey) + track.mKeyCount <= keyCount &&
                                    u32(track.mFirstPosition) + positions <= positionCount);
}

/// Compressed clips are unpacked here, so that players know one form only.
static void ReadPackedKeys(AnimationClip &clip, Stream &stream, u32 version, u32 keyCount, u32 positionCount)
{
    RotationKey *keys = AppendBlock(clip.mKeys, CheckStreamCount(stream, keyCount, 6));
    Vector3 *positions = AppendBlock(clip.mPositions, CheckStreamCount(stream, positionCount, kPositionSize));
    if (stream.HasFailed())
    {
        return;
    }
    if ((!keys && keyCount > 0) || (!positions && positionCount > 0))
    {
        stream.Fail("no memory for an animation clip");
        return;
    }
    for (u32 i = 0; i < keyCount; ++i)
    {
        const u32 word = ReadStreamU32(stream);
        keys[i].mRotation = version < 5 ? DecodePackedRotation(word) : DecodeQuaternion32(word);
    }
    for (u32 i = 0; i < keyCount; ++i)
    {
        keys[i].mTime = f32(ReadStreamU16(stream)) / 65535;
    }
    if (positionCount > 0)
    {
        ReadStreamBytes(stream, positionCount * kPositionSize, positions);
    }
}

static void ReadPackedTracks(AnimationClip &clip, Stream &stream, const ChunkHeader &header, u32 trackCount,
                             u32 keyCount, u32 positionCount)
{
    const bool isShort = header.mFourth & ChunkFlag::ShortTable;
    trackCount = CheckStreamCount(stream, trackCount + (clip.mHasRootTrack ? 1 : 0), isShort ? 8 : 16);
    if (!clip.mTracks.ReserveArray(trackCount))
    {
        stream.Fail("no memory for an animation clip");
        return;
    }
    for (u32 i = 0; i < trackCount; ++i)
    {
        const PackedTrack track = ReadPackedTrack(stream, isShort);
        if (!FitsPools(track, keyCount, positionCount))
        {
            stream.Fail("a track points behind the keys of its clip");
            return;
        }
        clip.mTracks.AppendToArray(
            {track.mKeyCount, track.mFirstKey, track.mFirstPosition, track.mSinglePosition == 1});
    }
    ReadPackedKeys(clip, stream, header.mVersion, keyCount, positionCount);
}

static ClipEvent ReadPackedEvent(Stream &stream, u32 version)
{
    ClipEvent event;
    event.mStart = ReadStreamFiniteF32(stream);
    event.mId = ReadStreamU32(stream);
    event.mEnd = version >= 6 ? ReadStreamFiniteF32(stream) : event.mStart;
    event.mFlags = version >= 7 ? ReadStreamU32(stream) : 0;
    event.mFlags |= version == 7 ? u32(ClipMark::BothWays) : 0;
    event.mLocator = version >= 11 ? ReadStreamU32(stream) : 0;
    return event;
}

static void ReadPackedMarks(AnimationClip &clip, Stream &stream, const ChunkHeader &header, u32 trackCount,
                            u32 tagCount)
{
    const u32 version = header.mVersion;
    const bool hasFlags = version >= 8;
    if (header.mFourth & ChunkFlag::ReferenceLengths)
    {
        ReadReferenceLengths(clip, stream, trackCount);
    }
    tagCount = CheckStreamCount(stream, tagCount, hasFlags ? 16 : 12);
    for (u32 i = 0; i < tagCount && !stream.HasFailed(); ++i)
    {
        if (!clip.mTagRanges.GrowAndAppend(ReadTagRange(stream, hasFlags)))
        {
            stream.Fail("no memory for an animation clip");
        }
    }
    if (header.mFourth & ChunkFlag::HasBounds)
    {
        SetClipBounds(clip, version >= 1 ? ReadBounds(stream) : Bounds());
    }
    clip.mBlendValue = version >= 2 ? ReadBlendValue(stream) : 0;
    if (version >= 3)
    {
        ReadStoredArray(stream, clip.mEvents, 8, [&] { return ReadPackedEvent(stream, version); });
    }
    if (version >= 9 && header.mFourth & ChunkFlag::PackedHasSkeleton)
    {
        ReadSkeletonOfClip(clip, stream, trackCount);
    }
    if (version >= 10)
    {
        ReadTagKeys(clip, stream);
    }
}

static bool ReadCompressedClipChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > kCompressedVersion)
    {
        return false;
    }
    const u32 trackCount = ReadStreamU32(stream);
    const f32 duration = ReadStreamF32(stream);
    const f32 rootSpeed = ReadStreamF32(stream);
    const u32 value2 = ReadStreamU32(stream);
    const u32 keyCount = ReadStreamU32(stream);
    const u32 positionCount = ReadStreamU32(stream);
    const u32 tagCount = ReadStreamU32(stream);
    char name[kNameSize] = {};
    ReadStreamString(stream, name, kNameSize);
    if (stream.HasFailed())
    {
        return false;
    }
    if (ShareAnimationClip(HashName(name)))
    {
        return SkipChunk(stream);
    }
    AnimationClip *clip = new (std::nothrow) AnimationClip;
    if (!clip || !clip->mName.AssignText(name))
    {
        delete clip;
        return false;
    }
    clip->mDuration = duration;
    clip->mRootSpeed = rootSpeed;
    clip->mValue2 = value2;
    clip->mFlags = ReadClipFlags(header.mFourth, kPackedClipFlags);
    clip->mHasRootTrack = header.mFourth & ChunkFlag::HasRootTrack;
    ReadPackedTracks(*clip, stream, header, CheckStreamCount(stream, trackCount, 8), keyCount, positionCount);
    ReadPackedMarks(*clip, stream, header, trackCount, tagCount);
    return KeepClip(clip, stream);
}

void RegisterAnimationClips()
{
    SetChunkReader(ChunkCode("QCHA"),
                   [](const ChunkHeader &header, Stream &stream)
                   { return ReadTagChoices(header.mVersion, stream, GetClipTagIndex()); });
    SetChunkReader(kClipType, ReadAnimationClipChunk);
    SetChunkReader(kCompressedType, ReadCompressedClipChunk);
}

Quaternion DecodePackedRotation(u32 word)
{
    const f32 w = f32(word & 0x7FF) / 1024;
    if (w >= 1)
    {
        return {};
    }
    const f32 e = std::min(f32(word >> 11 & 0x1FF) * kPi / 512, 1.5708f);
    const f32 a = std::min(f32(word >> 20 & 0x1FF) * kPi / 512, 1.5708f);
    const f32 length = std::sqrt(1 - w * w);
    const f32 x = std::sin(a) * std::cos(e) * length;
    const f32 y = std::sin(e) * length;
    const f32 z = std::cos(a) * std::cos(e) * length;
    return {word & 1u << 31 ? -x : x, word & 1u << 30 ? -y : y, word & 1u << 29 ? -z : z, w};
}

static void WriteTagRanges(Stream &stream, const AnimationClip &clip)
{
    for (const TagRange &range : clip.mTagRanges)
    {
        WriteStreamU32(stream, range.mTags);
        WriteStreamF32(stream, range.mStart);
        WriteStreamF32(stream, range.mEnd);
        WriteStreamU32(stream, range.mFlags);
    }
}

static void WriteEvents(Stream &stream, const AnimationClip &clip)
{
    WriteStreamU32(stream, clip.mEvents.GetCount());
    for (const ClipEvent &event : clip.mEvents)
    {
        WriteStreamF32(stream, event.mStart);
        WriteStreamU32(stream, event.mId);
        WriteStreamF32(stream, event.mEnd);
        WriteStreamU32(stream, event.mFlags);
        WriteStreamU32(stream, event.mLocator);
    }
}

static void WriteWords(Stream &stream, const DynamicArray<u32> &words)
{
    WriteStreamBytes(stream, words.GetCount() * 4, words.GetData());
}

/// Lists with an entry for each track are left out when they don't fit.
static bool HasEachTrack(const AnimationClip &clip, u32 count)
{
    return count > 0 && count == clip.GetBoneTrackCount();
}

static void WriteTrack(Stream &stream, const AnimationClip &clip, const ClipTrack &track)
{
    WriteStreamU32(stream, track.mKeyCount);
    WriteStreamBool(stream, track.mSinglePosition);
    WriteStreamBytes(stream, track.mKeyCount * kRotationKeySize, clip.mKeys.GetData() + track.mFirstKey);
    const u32 positions = track.mSinglePosition && track.mKeyCount > 0 ? 1 : track.mKeyCount;
    WriteStreamBytes(stream, positions * kPositionSize, clip.mPositions.GetData() + track.mFirstPosition);
}

void WriteAnimationClip(Stream &stream, const AnimationClip &clip)
{
    const bool hasLengths = HasEachTrack(clip, clip.mReferenceLengths.GetCount());
    const bool hasSkeleton = clip.mSkeletonId != 0 && HasEachTrack(clip, clip.mTrackBones.GetCount());
    u32 flags = hasLengths * ChunkFlag::ReferenceLengths | clip.mHasBounds * ChunkFlag::HasBounds |
                clip.mHasRootTrack * ChunkFlag::HasRootTrack | hasSkeleton * ChunkFlag::HasSkeleton;
    for (const FlagPair &pair : kClipFlags)
    {
        flags |= clip.mFlags & pair.mInClip ? pair.mInChunk : 0;
    }
    BeginChunk(stream, kClipType, kClipVersion, flags);
    WriteStreamU32(stream, clip.GetBoneTrackCount());
    WriteStreamF32(stream, clip.mDuration);
    WriteStreamString(stream, clip.mName.GetText());
    for (const ClipTrack &track : clip.mTracks)
    {
        WriteTrack(stream, clip, track);
    }
    WriteStreamF32(stream, clip.mRootSpeed);
    WriteStreamU32(stream, clip.mValue2);
    if (hasLengths)
    {
        WriteStreamBytes(stream, clip.mReferenceLengths.GetCount() * 4, clip.mReferenceLengths.GetData());
    }
    WriteStreamU32(stream, clip.mTagRanges.GetCount());
    WriteTagRanges(stream, clip);
    if (clip.mHasBounds)
    {
        WriteBounds(stream, clip.mBounds);
    }
    WriteStreamF32(stream, clip.mBlendValue);
    WriteEvents(stream, clip);
    static constexpr u8 kNoToolData[9] = {};
    WriteStreamBytes(stream, sizeof(kNoToolData), kNoToolData);
    WriteWordArray(stream, clip.mTagKeys);
    if (hasSkeleton)
    {
        WriteStreamU32(stream, clip.mSkeletonId);
        WriteWords(stream, clip.mTrackBones);
    }
    EndChunk(stream);
}

static void WritePackedTracks(Stream &stream, const AnimationClip &clip)
{
    for (const ClipTrack &track : clip.mTracks)
    {
        WriteStreamU16(stream, static_cast<u16>(track.mKeyCount));
        WriteStreamU16(stream, static_cast<u16>(track.mFirstKey));
        WriteStreamU16(stream, track.mSinglePosition);
        WriteStreamU16(stream, static_cast<u16>(track.mFirstPosition));
    }
    for (const RotationKey &key : clip.mKeys)
    {
        WriteStreamU32(stream, PackQuaternion32(key.mRotation));
    }
    for (const RotationKey &key : clip.mKeys)
    {
        WriteStreamU16(stream, static_cast<u16>(std::clamp(key.mTime, 0.0f, 1.0f) * 65535 + 0.5f));
    }
    WriteStreamBytes(stream, clip.mPositions.GetCount() * kPositionSize, clip.mPositions.GetData());
}

void WriteCompressedClip(Stream &stream, const AnimationClip &clip)
{
    if (std::max(clip.mKeys.GetCount(), clip.mPositions.GetCount()) > 0xFFFF)
    {
        stream.Fail("an animation clip has too many keys to be compressed");
        return;
    }
    const bool hasLengths = HasEachTrack(clip, clip.mReferenceLengths.GetCount());
    const bool hasSkeleton = clip.mSkeletonId != 0 && HasEachTrack(clip, clip.mTrackBones.GetCount());
    u32 flags = hasLengths * ChunkFlag::ReferenceLengths | clip.mHasBounds * ChunkFlag::HasBounds |
                clip.mHasRootTrack * ChunkFlag::HasRootTrack | hasSkeleton * ChunkFlag::PackedHasSkeleton |
                ChunkFlag::ShortTable;
    for (const FlagPair &pair : kPackedClipFlags)
    {
        flags |= clip.mFlags & pair.mInClip ? pair.mInChunk : 0;
    }
    BeginChunk(stream, kCompressedType, kCompressedVersion, flags);
    WriteStreamU32(stream, clip.GetBoneTrackCount());
    WriteStreamF32(stream, clip.mDuration);
    WriteStreamF32(stream, clip.mRootSpeed);
    WriteStreamU32(stream, clip.mValue2);
    WriteStreamU32(stream, clip.mKeys.GetCount());
    WriteStreamU32(stream, clip.mPositions.GetCount());
    WriteStreamU32(stream, clip.mTagRanges.GetCount());
    WriteStreamString(stream, clip.mName.GetText());
    WritePackedTracks(stream, clip);
    if (hasLengths)
    {
        WriteStreamBytes(stream, clip.mReferenceLengths.GetCount() * 4, clip.mReferenceLengths.GetData());
    }
    WriteTagRanges(stream, clip);
    if (clip.mHasBounds)
    {
        WriteBounds(stream, clip.mBounds);
    }
    WriteStreamF32(stream, clip.mBlendValue);
    WriteEvents(stream, clip);
    if (hasSkeleton)
    {
        WriteStreamU32(stream, clip.mSkeletonId);
        WriteWords(stream, clip.mTrackBones);
    }
    WriteWordArray(stream, clip.mTagKeys);
    EndChunk(stream);
}
}
