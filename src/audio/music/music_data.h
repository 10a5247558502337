#pragma once

// What music is made of. A track has up to three layers, streams that play in step and loop together. Cues bring a
// track in, take it out, or fade its layers.
//
// Main thread. Tracks and cues stay where they are until ReleaseMusicData; one that is read again changes in place.

#include "audio/mixer/categories.h"
#include "audio/music/fade_curve.h"
#include "core/text/name_hash.h"

namespace Kovra
{
inline constexpr u32 kMostMusicLayers = 3;

struct MusicTrack
{
    /// A cue that waits for a bar goes by this. 0: it can't be played.
    f32 GetBarSeconds() const { return mTempo > 0 ? 60 / mTempo * static_cast<f32>(mBeatsPerBar) : 0; }

    char mName[64] = {};
    char mLayers[kMostMusicLayers][64] = {}; // streamed sources; empty: no layer

    // Seconds.
    f32 mLoopStart = 0; // where bars are counted from
    f32 mLoopEnd = 0;   // what lies behind it is heard when the music ends
    f32 mAltStart = 0;  // another way in, before the loop
    f32 mEndTime = 0;   // it is over here, unless this is 0

    f32 mVolume = 1;
    f32 mLayerVolumes[kMostMusicLayers] = {1, 1, 1};
    f32 mTempo = 60; // beats a minute
    u32 mBeatsPerBar = 4;
    bool mFadesOut = true; // for a moment, where it gives way to its own end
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
    bool mIsQueueable = true;  // else it takes the place of all that wait
    NameHash mPoppedState = 0; // of the mixer, when it starts
    NameHash mPushedState = 0; // so many seconds later
    f32 mPushTime = 0;         // seconds
    bool mWaitsForBar = false; // Stop, FadeLayers
    bool mPlaysOutroAtOnce = false;

    // Crossfade and Play
    NameHash mTrack = 0; // 0: only fades out
    bool mFromAltStart = true;
    bool mLoops = true;
    bool mMutedLayers[kMostMusicLayers] = {};

    // Crossfade: seconds since it began
    f32 mOutroTime = 10;    // Stop has it too
    f32 mAltStartTime = 20; // when the other one's streams must be open, if it enters at its second way in
    f32 mStartTime = 30;    // when the other one is at its loop's start

    FadeCurve mFadeOut; // Crossfade, Stop
    FadeCurve mFadeIn;
    LayerFade mLayers[kMostMusicLayers];
};

/// Null when there is none.
const MusicTrack *FindMusicTrack(NameHash name);
const MusicCue *FindMusicCue(u32 id);

/// One of the same name or id is replaced. Null without memory.
MusicTrack *AddMusicTrack(MusicTrack &&track);
MusicCue *AddMusicCue(MusicCue &&cue);
void ReleaseMusicData();

void WriteMusicChunk(Stream &stream, Span<const MusicTrack> tracks, Span<const MusicCue> cues);

/// Both lists, as they stand in all chunks of music. False: they are damaged.
bool ReadTracksAndCues(Stream &stream);
void WriteTracksAndCues(Stream &stream, Span<const MusicTrack> tracks, Span<const MusicCue> cues);
}
