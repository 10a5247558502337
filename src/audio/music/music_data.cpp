#include "audio/music/music_data.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"

#include <new>

namespace Kovra
{
namespace
{
constexpr u32 kTrackVersion = 11, kCueVersion = 9;
constexpr u32 kBodyVersions[] = {4, 3, 4, 2}; // by MusicCue::Type
}

static DynamicArray<MusicTrack *> sTracks;
static DynamicArray<MusicCue *> sCues;

// Finding

static MusicTrack *FindTrack(NameHash name)
{
    for (MusicTrack *track : sTracks)
    {
        if (HashName(track->mName) == name)
        {
            return track;
        }
    }
    return nullptr;
}

static MusicCue *FindCue(u32 id)
{
    for (MusicCue *cue : sCues)
    {
        if (cue->mId == id)
        {
            return cue;
        }
    }
    return nullptr;
}

const MusicTrack *FindMusicTrack(NameHash name)
{
    return FindTrack(name);
}

const MusicCue *FindMusicCue(u32 id)
{
    return FindCue(id);
}

template <class T>
static T *AddOrReplace(DynamicArray<T *> &all, T *old, T &&added)
{
    if (old)
    {
        *old = std::move(added);
        return old;
    }
    T *item = new (std::nothrow) T(std::move(added));
    if (!item || !all.GrowAndAppend(item))
    {
        delete item;
        return nullptr;
    }
    return item;
}

MusicTrack *AddMusicTrack(MusicTrack &&track)
{
    return AddOrReplace(sTracks, FindTrack(HashName(track.mName)), std::move(track));
}

MusicCue *AddMusicCue(MusicCue &&cue)
{
    return AddOrReplace(sCues, FindCue(cue.mId), std::move(cue));
}

void ReleaseMusicData()
{
    for (MusicTrack *track : sTracks)
    {
        delete track;
    }
    for (MusicCue *cue : sCues)
    {
        delete cue;
    }
    sTracks.ClearBuffer();
    sCues.ClearBuffer();
}

// Reading. Old versions have fields that nobody uses any more.

template <class ReadItem>
static void ReadForLayers(Stream &stream, u32 leastSize, ReadItem &&readItem)
{
    const u32 count = ReadStreamCount(stream, leastSize);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        readItem(i);
    }
}

static void ReadTrack(Stream &stream, MusicTrack &track)
{
    const u32 version = ReadStreamU32(stream);
    ReadStreamString(stream, track.mName, sizeof(track.mName));
    const u32 layers = ReadStreamCount(stream, 4);
    for (u32 i = 0; i < layers; ++i)
    {
        const bool isKept = i < kMostMusicLayers;
        ReadStreamString(stream, isKept ? track.mLayers[i] : nullptr, isKept ? sizeof(track.mLayers[i]) : 0);
    }
    track.mLoopStart = ReadStreamFiniteF32(stream);
    track.mLoopEnd = ReadStreamFiniteF32(stream);
    track.mVolume = ReadStreamFiniteF32(stream);
    const f32 tempo = ReadStreamFiniteF32(stream);
    track.mTempo = version >= 9 ? tempo : track.mTempo;
    track.mBeatsPerBar = ReadStreamU32(stream);
    SkipStreamBytes(stream, version >= 2 && version <= 7 ? 1 : 0);
    SkipStreamBytes(stream, version >= 3 && version <= 5 ? 1 : 0);
    if (version >= 4 && ReadStreamU32(stream) != 0)
    {
        ReadStreamString(stream, nullptr, 0);
        ReadStreamString(stream, nullptr, 0);
        SkipStreamBytes(stream, 16);
    }
    if (version >= 5)
    {
        track.mAltStart = ReadStreamFiniteF32(stream);
        track.mEndTime = ReadStreamFiniteF32(stream);
    }
    SkipStreamBytes(stream, version == 5 ? 1 : 0);
    SkipStreamBytes(stream, version >= 6 ? 16 : 0); // how its layers went together
    track.mFadesOut = version < 7 || ReadStreamBool(stream);
    track.mCategory = version >= 10 ? CategoryRef{.mNameHash = ReadStreamU32(stream)} : track.mCategory;
    for (u32 i = 0; i < layers && version >= 11 && !stream.HasFailed(); ++i)
    {
        const f32 volume = ReadStreamFiniteF32(stream);
        if (i < kMostMusicLayers)
        {
            track.mLayerVolumes[i] = volume;
        }
    }
}

static void SetCurve(FadeCurve &curve, std::initializer_list<FadeCurve::Point> points)
{
    curve.mPoints.TruncateArray(0);
    for (const FadeCurve::Point &point : points)
    {
        AddCurvePoint(curve, point.x, point.y);
    }
}

static void ReadPoints(Stream &stream, FadeCurve &curve, u32 count)
{
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        const f32 x = ReadStreamFiniteF32(stream);
        AddCurvePoint(curve, x, ReadStreamFiniteF32(stream));
    }
}

/// Old cues store three points of each curve, alternating between the two. Adds the missing ends.
static void ReadOldCrossfade(Stream &stream, MusicCue &cue)
{
    constexpr f32 kEnd = 60, kApart = 0.0001f;
    for (u32 i = 0; i < 3; ++i)
    {
        for (FadeCurve *curve : {&cue.mFadeOut, &cue.mFadeIn})
        {
            const f32 x = ReadStreamFiniteF32(stream);
            AddCurvePoint(*curve, x + static_cast<f32>(i) * kApart, ReadStreamFiniteF32(stream));
        }
    }
    for (FadeCurve *curve : {&cue.mFadeOut, &cue.mFadeIn})
    {
        const bool goesOut = curve == &cue.mFadeOut;
        if (curve->mPoints[0].x > 0.01f)
        {
            AddCurvePoint(*curve, 0, goesOut ? 1 : 0);
        }
        if (curve->mPoints[curve->mPoints.GetCount() - 1].x < kEnd - 0.01f)
        {
            AddCurvePoint(*curve, kEnd, goesOut ? 0 : 1);
        }
    }
}

static void ReadCrossfade(Stream &stream, MusicCue &cue, u32 version)
{
    constexpr f32 kLeast = -1, kMost = 10;
    cue.mTrack = ReadStreamU32(stream);
    cue.mOutroTime = ReadStreamFiniteF32(stream);
    ReadStreamU32(stream);
    cue.mAltStartTime = ReadStreamFiniteF32(stream);
    cue.mStartTime = ReadStreamFiniteF32(stream);
    if (version <= 3)
    {
        ReadOldCrossfade(stream, cue);
    }
    else
    {
        ReadFadeCurve(cue.mFadeOut, stream);
        ReadFadeCurve(cue.mFadeIn, stream);
        const f32 out = EvaluateFadeCurve(cue.mFadeOut, 0), in = EvaluateFadeCurve(cue.mFadeIn, 0);
        if (out < kLeast || out > kMost || in < kLeast || in > kMost)
        {
            SetCurve(cue.mFadeOut, {{0, 1}, {5, 0}, {60, 0}});
            SetCurve(cue.mFadeIn, {{0, 0}, {1, 0}, {5, 1}, {60, 1}});
        }
    }
    if (version >= 2)
    {
        cue.mFromAltStart = ReadStreamBool(stream);
        for (bool &isMuted : cue.mMutedLayers)
        {
            isMuted = ReadStreamBool(stream);
        }
    }
    cue.mLoops = version < 3 || ReadStreamBool(stream);
}

static void ReadPlay(Stream &stream, MusicCue &cue, u32 version)
{
    cue.mTrack = ReadStreamU32(stream);
    const auto readMuted = [&](u32 layer)
    {
        const bool isMuted = ReadStreamBool(stream);
        if (layer < kMostMusicLayers)
        {
            cue.mMutedLayers[layer] = isMuted;
        }
    };
    ReadForLayers(stream, 1, readMuted);
    cue.mFromAltStart = version < 2 || ReadStreamBool(stream);
    cue.mLoops = version < 3 || ReadStreamBool(stream);
}

static void ReadStop(Stream &stream, MusicCue &cue, u32 version)
{
    cue.mOutroTime = 5;
    if (version < 2)
    {
        return;
    }
    SkipStreamBytes(stream, version == 2 ? 1 : 0);
    cue.mPlaysOutroAtOnce = ReadStreamBool(stream);
    cue.mWaitsForBar = ReadStreamBool(stream);
    cue.mOutroTime = ReadStreamFiniteF32(stream);
    if (version == 3)
    {
        ReadPoints(stream, cue.mFadeOut, 4);
    }
    else
    {
        ReadFadeCurve(cue.mFadeOut, stream);
    }
}

static void ReadLayerFades(Stream &stream, MusicCue &cue, u32 version)
{
    cue.mWaitsForBar = ReadStreamBool(stream);
    const auto readFade = [&](u32 layer)
    {
        MusicCue::LayerFade fade;
        fade.mFade = static_cast<MusicCue::Fade>(ReadStreamU32(stream));
        if (fade.mFade != MusicCue::Fade::None && version >= 2)
        {
            ReadFadeCurve(fade.mCurve, stream);
        }
        else if (fade.mFade != MusicCue::Fade::None)
        {
            ReadPoints(stream, fade.mCurve, ReadStreamCount(stream, 8));
        }
        if (layer < kMostMusicLayers)
        {
            cue.mLayers[layer] = std::move(fade);
        }
    };
    ReadForLayers(stream, 4, readFade);
}

static void ReadCue(Stream &stream, MusicCue &cue)
{
    const u32 version = ReadStreamU32(stream);
    if (version == 1)
    {
        ReadStreamString(stream, nullptr, 0);
    }
    cue.mType = static_cast<MusicCue::Type>(ReadStreamU32(stream));
    cue.mId = ReadStreamU32(stream);
    SkipStreamBytes(stream, version >= 4 && version <= 7 ? 1 : 0);
    if (version >= 4)
    {
        ReadStreamString(stream, cue.mName, sizeof(cue.mName));
    }
    SkipStreamBytes(stream, version >= 5 && version <= 8 ? 1 : 0);
    cue.mIsQueueable = version < 6 || ReadStreamBool(stream);
    if (version >= 7)
    {
        cue.mPushedState = ReadStreamU32(stream);
        cue.mPushTime = ReadStreamFiniteF32(stream);
    }
    cue.mPoppedState = version >= 9 ? ReadStreamU32(stream) : 0;
    if (cue.mType >= MusicCue::Type::Count)
    {
        return;
    }
    using ReadBody = void(Stream & stream, MusicCue & cue, u32 version);
    constexpr ReadBody *kBodies[] = {ReadCrossfade, ReadPlay, ReadStop, ReadLayerFades};
    const u32 bodyVersion = ReadStreamU32(stream);
    kBodies[static_cast<u32>(cue.mType)](stream, cue, bodyVersion);
}

/// Discards damaged data.
bool ReadTracksAndCues(Stream &stream)
{
    constexpr u32 kLeastTrack = 36, kLeastCue = 12;
    const u32 tracks = ReadStreamCount(stream, kLeastTrack);
    for (u32 i = 0; i < tracks; ++i)
    {
        MusicTrack track;
        ReadTrack(stream, track);
        if (stream.HasFailed() || !AddMusicTrack(std::move(track)))
        {
            return false;
        }
    }
    const u32 cues = ReadStreamCount(stream, kLeastCue);
    for (u32 i = 0; i < cues; ++i)
    {
        MusicCue cue;
        ReadCue(stream, cue);
        if (stream.HasFailed() || !AddMusicCue(std::move(cue)))
        {
            return false;
        }
    }
    return !stream.HasFailed();
}

// Writing

static void WriteTrack(Stream &stream, const MusicTrack &track)
{
    WriteStreamU32(stream, kTrackVersion);
    WriteStreamString(stream, track.mName);
    WriteStreamU32(stream, kMostMusicLayers);
    for (const char *layer : track.mLayers)
    {
        WriteStreamString(stream, layer);
    }
    for (const f32 value : {track.mLoopStart, track.mLoopEnd, track.mVolume, track.mTempo})
    {
        WriteStreamF32(stream, value);
    }
    WriteStreamU32(stream, track.mBeatsPerBar);
    WriteStreamU32(stream, 0);
    WriteStreamF32(stream, track.mAltStart);
    WriteStreamF32(stream, track.mEndTime);
    constexpr u32 kModes[4] = {};
    WriteStreamBytes(stream, sizeof(kModes), kModes);
    WriteStreamBool(stream, track.mFadesOut);
    WriteStreamU32(stream, track.mCategory.mNameHash);
    for (const f32 volume : track.mLayerVolumes)
    {
        WriteStreamF32(stream, volume);
    }
}

static void WriteBools(Stream &stream, Span<const bool> values)
{
    for (const bool value : values)
    {
        WriteStreamBool(stream, value);
    }
}

static void WriteBody(Stream &stream, const MusicCue &cue)
{
    switch (cue.mType)
    {
    case MusicCue::Type::Crossfade:
        WriteStreamU32(stream, cue.mTrack);
        for (const f32 time : {cue.mOutroTime, 0.0f, cue.mAltStartTime, cue.mStartTime})
        {
            WriteStreamF32(stream, time);
        }
        WriteFadeCurve(cue.mFadeOut, stream);
        WriteFadeCurve(cue.mFadeIn, stream);
        WriteStreamBool(stream, cue.mFromAltStart);
        WriteBools(stream, cue.mMutedLayers);
        WriteStreamBool(stream, cue.mLoops);
        break;
    case MusicCue::Type::Play:
        WriteStreamU32(stream, cue.mTrack);
        WriteStreamU32(stream, kMostMusicLayers);
        WriteBools(stream, cue.mMutedLayers);
        WriteStreamBool(stream, cue.mFromAltStart);
        WriteStreamBool(stream, cue.mLoops);
        break;
    case MusicCue::Type::Stop:
        WriteStreamBool(stream, cue.mPlaysOutroAtOnce);
        WriteStreamBool(stream, cue.mWaitsForBar);
        WriteStreamF32(stream, cue.mOutroTime);
        WriteFadeCurve(cue.mFadeOut, stream);
        break;
    default:
        WriteStreamBool(stream, cue.mWaitsForBar);
        WriteStreamU32(stream, kMostMusicLayers);
        for (const MusicCue::LayerFade &layer : cue.mLayers)
        {
            WriteStreamU32(stream, static_cast<u32>(layer.mFade));
            if (layer.mFade != MusicCue::Fade::None)
            {
                WriteFadeCurve(layer.mCurve, stream);
            }
        }
    }
}

static void WriteCue(Stream &stream, const MusicCue &cue)
{
    WriteStreamU32(stream, kCueVersion);
    WriteStreamU32(stream, static_cast<u32>(cue.mType));
    WriteStreamU32(stream, cue.mId);
    WriteStreamString(stream, cue.mName);
    WriteStreamBool(stream, cue.mIsQueueable);
    WriteStreamU32(stream, cue.mPushedState);
    WriteStreamF32(stream, cue.mPushTime);
    WriteStreamU32(stream, cue.mPoppedState);
    WriteStreamU32(stream, kBodyVersions[static_cast<u32>(cue.mType)]);
    WriteBody(stream, cue);
}

void WriteTracksAndCues(Stream &stream, Span<const MusicTrack> tracks, Span<const MusicCue> cues)
{
    WriteStreamU32(stream, tracks.mCount);
    for (const MusicTrack &track : tracks)
    {
        WriteTrack(stream, track);
    }
    WriteStreamU32(stream, cues.mCount);
    for (const MusicCue &cue : cues)
    {
        WriteCue(stream, cue);
    }
}

void WriteMusicChunk(Stream &stream, Span<const MusicTrack> tracks, Span<const MusicCue> cues)
{
    BeginChunk(stream, ChunkCode("DYMU"), 2, 0);
    WriteTracksAndCues(stream, tracks, cues);
    EndChunk(stream);
}
}
