#pragma once

#include "audio/engine/sound_voice.h"
#include "audio/music/music_data.h"

namespace Kovra
{
/// Plays one track. Its layers are streams that begin in the same pass of the mixer, and each goes round its loop by
/// itself. What lies behind the loop, the outro, is opened in time and takes over when a cue asks for it.
class LayerPlayer
{
public:
    LayerPlayer() = default;
    LayerPlayer(const LayerPlayer &) = delete;
    LayerPlayer &operator=(const LayerPlayer &) = delete;

    /// Opens the streams. Nothing is heard before StartLayerPlayer.
    void StartPlayerTrack(const MusicTrack &track, f32 startSeconds, bool loops);
    void StartLayerPlayer();
    /// Once a frame.
    void UpdateLayerPlayer();
    /// As if new. Its owner calls this in the end: it doesn't go by itself. `fadesOut`: what is heard does, in a
    /// moment.
    void ReleasePlayer(bool fadesOut = false);
    void SetPaused(bool isPaused);
    /// Until the next update.
    void Hush();

    /// Opens the same layers at another place.
    void PrepareNext(f32 startSeconds);
    bool HasPrepared() const { return mHasPrepared; }
    bool IsPrepared() const { return mHasPrepared && !IsOpening(mPrepared); }
    /// They take over. Only once they are open.
    void SwapToPrepared();

    const MusicTrack *GetTrack() const { return mTrack; }
    /// Some of its streams aren't open yet.
    bool IsOpening() const { return IsOpening(mVoices); }
    bool IsStarted() const { return mIsStarted; }
    bool HasEnded() const { return mHasEnded; }
    bool Loops() const { return mLoops; }
    /// In this update. A little early, so that what is turned up then is there on the beat.
    bool HasPassedBar() const { return mHasPassedBar; }
    /// Seconds in the track.
    f32 MusicPosition() const;
    f32 GetPreparedStart() const { return mPreparedStart; }

    f32 mLayerVolumes[kMostMusicLayers] = {1, 1, 1}; // cues fade these

private:
    using Voices = VoiceHandle[kMostMusicLayers];

    static bool IsOpening(const Voices &voices);
    void OpenVoices(Voices &voices, f32 startSeconds, bool loops) const;
    void PlayVoices();
    void ApplyVolumes();
    i32 GetBar() const;

    const MusicTrack *mTrack = nullptr;
    Voices mVoices = {kNoVoice, kNoVoice, kNoVoice};
    Voices mPrepared = {kNoVoice, kNoVoice, kNoVoice};
    f32 mStart = 0;
    f32 mPreparedStart = 0;
    i32 mBar = 0;
    bool mLoops = true;
    bool mHasPrepared = false;
    bool mIsStarted = false;
    bool mHasEnded = false;
    bool mHasPassedBar = false;
};
}
