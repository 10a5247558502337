#include "render/materials/texture_animation.h"

#include "core/containers/dynamic_array.h"
#include "core/maths/random.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/load_set_store.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kChunkType = ChunkCode("TXAN");
constexpr u32 kChunkVersion = 3;

/// Its keys are those of the base.
struct StoredTrack : TextureAnimationTrack
{
    DynamicArray<TextureAnimationKey> mStorage;
};

struct TextureAnimation
{
    DynamicArray<StoredTrack> mTracks;
    AnimationClock mClock;
    TextureAnimationState mState; // at the clock's time
    bool mHasState = false;
};
}

static LoadSetStore<TextureAnimation> sAnimations;

/// Returns the position within the track. Wraps or limits `time` to one round.
static f32 WrapTime(const TextureAnimationTrack &track, f32 &time)
{
    const bool isThereAndBack = track.mFlags & TextureAnimationTrack::ThereAndBack;
    const bool repeats = track.mFlags & (TextureAnimationTrack::Loops | TextureAnimationTrack::ThereAndBack);
    const f32 round = isThereAndBack ? 2 * track.mDuration : track.mDuration;
    if (time > round)
    {
        const f32 rest = round == 0 ? 0 : time - std::trunc(time / round) * round;
        time = repeats ? std::clamp(rest, 0.0f, round) : round;
    }
    else if (time < 0)
    {
        const f32 rest = round == 0 ? 0 : time - (std::trunc(time / round) - 1) * round;
        time = repeats ? std::clamp(rest, 0.0f, round) : 0;
    }
    return isThereAndBack && time > track.mDuration ? round - time : time;
}

/// The track must have keys.
static u32 FindKey(const TextureAnimationTrack &track, f32 place)
{
    u32 key = track.mKeys.mCount - 1;
    while (key > 0 && place < track.mKeys[key].mStart)
    {
        --key;
    }
    return key;
}

static Vector2 MakeOffset(const TextureAnimationTrack &track, u32 index, f32 place)
{
    const TextureAnimationKey &key = track.mKeys[index];
    if (track.mFlags & TextureAnimationTrack::IsRandom)
    {
        const f32 u = RandomUnitFloat() * key.mOffset.x;
        return {u, RandomUnitFloat() * key.mOffset.y};
    }
    if (!(track.mFlags & TextureAnimationTrack::Interpolates) || index + 1 == track.mKeys.mCount)
    {
        return key.mOffset;
    }
    const TextureAnimationKey &next = track.mKeys[index + 1];
    const f32 share = std::clamp((place - key.mStart) / (next.mStart - key.mStart), 0.0f, 1.0f);
    return {key.mOffset.x + (next.mOffset.x - key.mOffset.x) * share,
            key.mOffset.y + (next.mOffset.y - key.mOffset.y) * share};
}

static bool EvaluateTextureAnimation(const TextureAnimation &animation, AnimationClock &clock,
                                     TextureAnimationState &outState)
{
    if (clock.mTrack >= animation.mTracks.GetCount())
    {
        return false;
    }
    const TextureAnimationTrack &track = animation.mTracks[clock.mTrack];
    const f32 place = WrapTime(track, clock.mTime) / track.mDuration;
    const u32 key = FindKey(track, place);
    outState = {MakeOffset(track, key, place), track.mKeys[key].mSetFlags, track.mKeys[key].mClearFlags};
    return true;
}

static void Refresh(TextureAnimation &animation)
{
    animation.mHasState = EvaluateTextureAnimation(animation, animation.mClock, animation.mState);
}

bool GetTextureAnimationState(NameHash id, const AnimationClock *clock, TextureAnimationState &outState)
{
    const TextureAnimation *animation = id ? sAnimations.FindStoreEntry(id) : nullptr;
    if (!animation)
    {
        return false;
    }
    if (clock)
    {
        AnimationClock copy = *clock;
        return EvaluateTextureAnimation(*animation, copy, outState);
    }
    outState = animation->mState;
    return animation->mHasState;
}

Vector2 GetTextureAnimationOffset(NameHash id, const AnimationClock *clock)
{
    TextureAnimationState state;
    return GetTextureAnimationState(id, clock, state) ? state.mOffset : Vector2();
}

u32 ApplyTextureAnimationFlags(NameHash id, const AnimationClock *clock, u32 flags)
{
    TextureAnimationState state;
    return GetTextureAnimationState(id, clock, state) ? (flags | state.mSetFlags) & ~state.mClearFlags : flags;
}

template <class Change>
static void ChangeClocks(Change &&change)
{
    sAnimations.VisitStore(
        [&](u32, TextureAnimation &animation)
        {
            change(animation.mClock);
            Refresh(animation);
            return true;
        });
}

void AdvanceTextureAnimationClocks()
{
    ChangeClocks([](AnimationClock &clock) { clock.mTime += clock.mSpeed * gFrameTimer.mScaledFrameTime; });
}

void ResetTextureAnimationClocks()
{
    ChangeClocks([](AnimationClock &clock) { clock = {}; });
}

bool SetTextureAnimationState(NameHash id, i32 speedPercent, u32 track)
{
    TextureAnimation *animation = sAnimations.FindStoreEntry(id);
    if (!animation)
    {
        return false;
    }
    AnimationClock &clock = animation->mClock;
    clock.mTime = clock.mTrack == track ? clock.mTime : 0;
    clock.mTrack = track;
    clock.mSpeed = static_cast<f32>(speedPercent) * 0.01f;
    Refresh(*animation);
    return true;
}

static TextureAnimationKey ReadKey(Stream &stream, u32 version)
{
    TextureAnimationKey key;
    key.mOffset = ReadVector2(stream);
    key.mStart = ReadStreamF32(stream);
    if (version >= 1)
    {
        const u32 setFlags = ReadStreamU32(stream);
        const u32 clearFlags = ReadStreamU32(stream);
        key.mSetFlags = version >= 2 ? setFlags : 0; // they meant something else before
        key.mClearFlags = version >= 2 ? clearFlags : 0;
    }
    return key;
}

/// Returns false if the track has no keys or no valid duration.
static bool ReadTrack(Stream &stream, u32 version, StoredTrack &track)
{
    track.mDuration = ReadStreamF32(stream);
    track.mFlags = ReadStreamU32(stream);
    const u32 count = ReadStreamCount(stream, version >= 1 ? 20 : 12);
    if (count == 0 || !std::isfinite(track.mDuration) || track.mDuration < 0 || !track.mStorage.ReserveArray(count))
    {
        return false;
    }
    while (track.mStorage.GetCount() < count)
    {
        track.mStorage.AppendToArray(ReadKey(stream, version));
    }
    track.mKeys = {track.mStorage.GetData(), count};
    return true;
}

static bool ReadTracks(Stream &stream, u32 version, TextureAnimation &animation)
{
    const u32 count = ReadStreamCount(stream, 12);
    if (!animation.mTracks.ReserveArray(count))
    {
        return false;
    }
    while (animation.mTracks.GetCount() < count)
    {
        StoredTrack track;
        if (!ReadTrack(stream, version, track))
        {
            return false;
        }
        animation.mTracks.AppendToArray(std::move(track));
    }
    return !stream.HasFailed();
}

bool ReadTextureAnimationChunk(const ChunkHeader &header, Stream &stream)
{
    char name[128];
    ReadStreamString(stream, name, sizeof(name));
    const NameHash id = HashName(name);
    if (sAnimations.ShareStoreEntry(id))
    {
        return SkipChunk(stream);
    }
    if (header.mVersion >= 3)
    {
        ReadStreamString(stream, nullptr, 0); // of the tools
    }
    auto *animation = new TextureAnimation;
    if (!ReadTracks(stream, header.mVersion, *animation))
    {
        delete animation;
        return false;
    }
    Refresh(*animation);
    return sAnimations.InsertStoreEntry(id, animation) != nullptr;
}

void WriteTextureAnimationChunk(Stream &stream, const char *name, Span<const TextureAnimationTrack> tracks)
{
    BeginChunk(stream, kChunkType, kChunkVersion, 0);
    WriteStreamString(stream, name);
    WriteStreamString(stream, nullptr);
    WriteStreamU32(stream, tracks.mCount);
    for (const TextureAnimationTrack &track : tracks)
    {
        WriteStreamF32(stream, track.mDuration);
        WriteStreamU32(stream, track.mFlags);
        WriteStreamU32(stream, track.mKeys.mCount);
        for (const TextureAnimationKey &key : track.mKeys)
        {
            WriteVector2(stream, key.mOffset);
            WriteStreamF32(stream, key.mStart);
            WriteStreamU32(stream, key.mSetFlags);
            WriteStreamU32(stream, key.mClearFlags);
        }
    }
    EndChunk(stream);
}

void ClearTextureAnimations()
{
    sAnimations.ClearStore();
}
}
