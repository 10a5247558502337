#pragma once

// The data of music. A track has up to three layers, streams that play in sync and loop together. Cues start a track,
// stop it, or fade its layers.
//
// Main thread. Pointers to tracks and cues stay valid until ReleaseMusicData; reading one again updates it in place.

#include "audio/mixer/categories.h"
#include "audio/music/fade_curve.h"
#include "core/text/name_hash.h"

namespace Kovra
{
inline constexpr u32 kMostMusicLayers = 3;

struct MusicTrack
{
    /// The length of a bar, for cues that wait for one. 0: the track can't be played.
    f32 GetBarSeconds() const { return mTempo > 0 ? 60 / mTempo * static_cast<f32>(mBeatsPerBar) : 0; }

    char mName[64] = {};
    char mLayers[kMostMusicLayers][64] = {}; // streamed sources; empty: no layer

    // Seconds.
    f32 mLoopStart = 0; // bars are counted from here
    f32 mLoopEnd = 0;   // the outro follows it
    f32 mAltStart = 0;  // alternative entry point, before the loop
    f32 mEndTime = 0;   // end of the track; 0: the end of its streams

    f32 mVolume = 1;
    f32 mLayerVolumes[kMostMusicLayers] = {1, 1, 1};
    f32 mTempo = 60; // beats a minute
    u32 mBeatsPerBar = 4;
    bool mFadesOut = true; // briefly, when the outro takes over
    CategoryRef mCategory{.mNameHash = HashName(kMusicCategoryName)};
};

struct MusicCue
{
    enum class Type : u32
    {
        Crossfade,
        Play, // at once
        Stop,
        FadeLayers,
        Count
    };
    enum class Fade : u32
    {
        None,
        Raise, // the layer is at least as loud as the curve says
        Lower, // at most
    };
    struct LayerFade
    {
        Fade mFade = Fade::None;
        FadeCurve mCurve;
    };

    u32 mId = 0;
    Type mType = Type::Crossfade;
    char mName[64] = {};
    bool mIsQueueable = true;  // else it replaces all queued cues
    NameHash mPoppedState = 0; // mixer state popped when the cue starts
    NameHash mPushedState = 0; // mixer state pushed mPushTime later
    f32 mPushTime = 0;         // seconds
    bool mWaitsForBar = false; // Stop, FadeLayers
    bool mPlaysOutroAtOnce = false;

    // Crossfade and Play
    NameHash mTrack = 0; // 0: only fades out
    bool mFromAltStart = true;
    bool mLoops = true;
    bool mMutedLayers[kMostMusicLayers] = {};

    // Crossfade: seconds since it began
    f32 mOutroTime = 10;    // also for Stop
    f32 mAltStartTime = 20; // when the new track's streams must be open, if it enters at mAltStart
    f32 mStartTime = 30;    // when the new track reaches the start of its loop

    FadeCurve mFadeOut; // Crossfade, Stop
    FadeCurve mFadeIn;
    LayerFade mLayers[kMostMusicLayers];
};

/// Both return null if there is none.
const MusicTrack *FindMusicTrack(NameHash name);
const MusicCue *FindMusicCue(u32 id);

/// Both replace an entry of the same name or id, and return null if out of memory.
MusicTrack *AddMusicTrack(MusicTrack &&track);
MusicCue *AddMusicCue(MusicCue &&cue);
void ReleaseMusicData();

void WriteMusicChunk(Stream &stream, Span<const MusicTrack> tracks, Span<const MusicCue> cues);

/// Reads both lists, which all chunks of music contain. Returns false if they are damaged.
bool ReadTracksAndCues(Stream &stream);
void WriteTracksAndCues(Stream &stream, Span<const MusicTrack> tracks, Span<const MusicCue> cues);
}
