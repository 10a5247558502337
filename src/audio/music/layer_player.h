#pragma once

#include "audio/engine/sound_voice.h"
#include "audio/music/music_data.h"

namespace Kovra
{
/// Plays one track. Its layers are streams that start in the same pass of the mixer and loop independently. The outro,
/// which lies behind the loop, is opened in advance and takes over when a cue asks for it.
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
    /// Releases the voices and resets the player. The owner must call it: the destructor doesn't. `fadesOut`: with a
    /// short fade.
    void ReleasePlayer(bool fadesOut = false);
    void SetPaused(bool isPaused);
    /// Mutes the music until the next update.
    void Hush();

    /// Opens the same layers at another position.
    void PrepareNext(f32 startSeconds);
    bool HasPrepared() const { return mHasPrepared; }
    bool IsPrepared() const { return mHasPrepared && !IsOpening(mPrepared); }
    /// Switches to the prepared streams. Only if IsPrepared.
    void SwapToPrepared();

    const MusicTrack *GetTrack() const { return mTrack; }
    /// True while any of its streams is being opened.
    bool IsOpening() const { return IsOpening(mVoices); }
    bool IsStarted() const { return mIsStarted; }
    bool HasEnded() const { return mHasEnded; }
    bool Loops() const { return mLoops; }
    /// True if the last update passed a bar. Reports it slightly early, so that layers turned up then are audible on
    /// the beat.
    bool HasPassedBar() const { return mHasPassedBar; }
    /// Position in the track, in seconds.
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
