#include "audio/music/music_data.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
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

static void TransferFields(RecordFields &fields, const MusicTrack &track)
{
    const u32 version = fields.Value(kTrackVersion); // newer ones are read like it
    fields(track.mName);
    const u32 layers = fields.Count(kMostMusicLayers, 4);
    for (u32 i = 0; i < layers; ++i)
    {
        i < kMostMusicLayers ? fields(track.mLayers[i]) : fields.UnusedTexts(1);
    }
    fields(track.mLoopStart, track.mLoopEnd, track.mVolume);
    version >= 9 ? fields(track.mTempo) : fields.Unused(4);
    fields(track.mBeatsPerBar);
    fields.Unused(version >= 2 && version <= 7 ? 1 : 0);
    fields.Unused(version >= 3 && version <= 5 ? 1 : 0);
    if (version >= 4 && fields.Value(0u) != 0) // data of tools
    {
        fields.UnusedTexts(2);
        fields.Unused(16);
    }
    fields.If(version >= 5, track.mAltStart, track.mEndTime);
    fields.Unused(version == 5 ? 1 : version >= 6 ? 16 : 0); // how its layers went together
    fields.If(version >= 7, track.mFadesOut);
    fields.If(version >= 10, track.mCategory.mNameHash);
    for (u32 i = 0; i < layers && version >= 11; ++i)
    {
        i < kMostMusicLayers ? fields(track.mLayerVolumes[i]) : fields.Unused(4);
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

/// Replaces curves with impossible values.
static void CheckCrossfade(MusicCue &cue)
{
    constexpr f32 kLeast = -1, kMost = 10;
    const f32 out = EvaluateFadeCurve(cue.mFadeOut, 0), in = EvaluateFadeCurve(cue.mFadeIn, 0);
    if (out < kLeast || out > kMost || in < kLeast || in > kMost)
    {
        SetCurve(cue.mFadeOut, {{0, 1}, {5, 0}, {60, 0}});
        SetCurve(cue.mFadeIn, {{0, 0}, {1, 0}, {5, 1}, {60, 1}});
    }
}

static void TransferCrossfade(RecordFields &fields, const MusicCue &cue, u32 version)
{
    fields(cue.mTrack, cue.mOutroTime);
    fields.Unused(4);
    fields(cue.mAltStartTime, cue.mStartTime);
    if (version <= 3)
    {
        ReadOldCrossfade(fields.GetStream(), fields.Edit(cue));
    }
    else
    {
        fields(cue.mFadeOut, cue.mFadeIn);
        if (fields.IsReading())
        {
            CheckCrossfade(fields.Edit(cue));
        }
    }
    fields.If(version >= 2, cue.mFromAltStart, cue.mMutedLayers);
    fields.If(version >= 3, cue.mLoops);
}

static void TransferPlay(RecordFields &fields, const MusicCue &cue, u32 version)
{
    fields(cue.mTrack);
    const u32 layers = fields.Count(kMostMusicLayers);
    for (u32 i = 0; i < layers; ++i)
    {
        i < kMostMusicLayers ? fields(cue.mMutedLayers[i]) : fields.Unused(1);
    }
    fields.If(version >= 2, cue.mFromAltStart);
    fields.If(version >= 3, cue.mLoops);
}

static void TransferStop(RecordFields &fields, const MusicCue &cue, u32 version)
{
    fields.Set(cue.mOutroTime, 5);
    if (version < 2)
    {
        return;
    }
    fields.Unused(version == 2 ? 1 : 0);
    fields(cue.mPlaysOutroAtOnce, cue.mWaitsForBar, cue.mOutroTime);
    version == 3 ? ReadPoints(fields.GetStream(), fields.Edit(cue.mFadeOut), 4) : fields(cue.mFadeOut);
}

static void TransferLayerFades(RecordFields &fields, const MusicCue &cue, u32 version)
{
    fields(cue.mWaitsForBar);
    const u32 layers = fields.Count(kMostMusicLayers, 4);
    for (u32 i = 0; i < layers && !fields.HasFailed(); ++i)
    {
        MusicCue::LayerFade unused;
        const MusicCue::LayerFade &fade = i < kMostMusicLayers ? cue.mLayers[i] : unused;
        fields(fade.mFade);
        if (fade.mFade != MusicCue::Fade::None)
        {
            version >= 2 ? fields(fade.mCurve)
                         : ReadPoints(fields.GetStream(), fields.Edit(fade.mCurve), fields.Count(0, 8));
        }
    }
}

static void TransferFields(RecordFields &fields, const MusicCue &cue)
{
    const u32 version = fields.Value(kCueVersion);
    fields.UnusedTexts(version == 1 ? 1 : 0);
    fields(cue.mType, cue.mId);
    fields.Unused(version >= 4 && version <= 7 ? 1 : 0);
    fields.If(version >= 4, cue.mName);
    fields.Unused(version >= 5 && version <= 8 ? 1 : 0);
    fields.If(version >= 6, cue.mIsQueueable);
    fields.If(version >= 7, cue.mPushedState, cue.mPushTime);
    fields.If(version >= 9, cue.mPoppedState);
    if (cue.mType >= MusicCue::Type::Count)
    {
        return;
    }
    using TransferBody = void(RecordFields & fields, const MusicCue &cue, u32 version);
    constexpr TransferBody *kBodies[] = {TransferCrossfade, TransferPlay, TransferStop, TransferLayerFades};
    const u32 type = static_cast<u32>(cue.mType);
    kBodies[type](fields, cue, fields.Value(kBodyVersions[type]));
}

/// Discards damaged data.
bool ReadTracksAndCues(Stream &stream)
{
    constexpr u32 kLeastTrack = 36, kLeastCue = 12;
    const u32 tracks = ReadStreamCount(stream, kLeastTrack);
    for (u32 i = 0; i < tracks; ++i)
    {
        MusicTrack track;
        ReadRecord(stream, track);
        if (stream.HasFailed() || !AddMusicTrack(std::move(track)))
        {
            return false;
        }
    }
    const u32 cues = ReadStreamCount(stream, kLeastCue);
    for (u32 i = 0; i < cues; ++i)
    {
        MusicCue cue;
        ReadRecord(stream, cue);
        if (stream.HasFailed() || !AddMusicCue(std::move(cue)))
        {
            return false;
        }
    }
    return !stream.HasFailed();
}

// Writing

void WriteTracksAndCues(Stream &stream, Span<const MusicTrack> tracks, Span<const MusicCue> cues)
{
    WriteStreamU32(stream, tracks.mCount);
    for (const MusicTrack &track : tracks)
    {
        WriteRecord(stream, track);
    }
    WriteStreamU32(stream, cues.mCount);
    for (const MusicCue &cue : cues)
    {
        WriteRecord(stream, cue);
    }
}

void WriteMusicChunk(Stream &stream, Span<const MusicTrack> tracks, Span<const MusicCue> cues)
{
    BeginChunk(stream, ChunkCode("DYMU"), 2, 0);
    WriteTracksAndCues(stream, tracks, cues);
    EndChunk(stream);
}
}
