#pragma once

// A voice plays one wave. It keeps volume, pitch, place and send levels, and hands them to the mixer in each frame.
//
//     const VoiceHandle handle = CreateBufferedVoice(HashName("door"), true, false, 0);
//     if (SoundVoice *voice = GetSoundVoice(handle))
//     {
//         voice->mPositioned = true;
//         voice->mOutputMode = VoiceOutputMode::Panned;
//         voice->SetVoicePosition(position);
//         voice->SetVoiceRange(5, 30);
//         voice->Play();
//     }
//     ...
//     ReleaseVoice(handle); // also when it has ended
//
// Keep the handle, not the pointer: the end of a level takes all voices along.

#include "audio/space/voice_gains.h"
#include "core/containers/dynamic_array.h"

namespace Kovra
{
struct WaveFormat;

/// One that was released names no voice, not even a later one.
using VoiceHandle = i32;
inline constexpr VoiceHandle kNoVoice = -1;

class SoundVoice : public VoiceSpace
{
public:
    /// On the mixer's thread, or on the one that destroys the voice. Must not wait.
    using BufferEndHook = void (*)(void *context);

    /// A stream that is still being opened starts as soon as it can, and counts as playing until then.
    void Play();
    /// It keeps its place.
    void Stop();
    /// Also while paused or suspended.
    bool IsPlaying() const;
    /// A stream that is still being opened.
    bool IsNotLive() const;

    /// Holds it where it is, until Resume.
    void Suspend();
    void Resume();

    /// Linear.
    void SetVoiceVolume(f32 volume) { mVolume = volume; }
    f32 GetVolume() const { return mVolume; }
    /// 1 as recorded. With time scale and doppler at most 2; near 0 the voice is paused.
    void SetVoicePitch(f32 pitch) { mPitch = pitch; }
    f32 GetPitch() const { return mPitch; }
    void SetFollowsTimeScale(bool follows) { mFollowsTimeScale = follows; }
    /// 0 to 1: how much of it goes through the environment's effects.
    void SetEnvironmentSend(f32 level) { mEnvironmentSend = level; }
    void SetReverbSend(f32 level) { mReverbSend = level; }

    // These do nothing while it plays.
    void SetDistanceFilterEnabled(bool enabled);
    void SetDopplerEnabled(bool enabled);
    void SetOcclusionEnabled(bool enabled);
    void SetRearLevel(bool onRearSpeakers);

    /// It ducks all other sound. Before Play.
    bool mKeyRouted = false;

private:
    f32 mVolume = 1;
    f32 mPitch = 1;
    f32 mEnvironmentSend = 0;
    f32 mReverbSend = 0;
    bool mFollowsTimeScale = true;
};

// All give kNoVoice when they fail. `useFilter`: distance, walls and being behind may dull it. `music`: it can fade in
// and out, and has no other effects. `chainKey`: the name of its effect chain, or 0.

/// Of a wave in memory.
[[nodiscard]] VoiceHandle CreateBufferedVoice(NameHash sample, bool useFilter, bool music, NameHash chainKey);

/// Of a streamed source, which is opened meanwhile. One that can't be opened ends at once then.
[[nodiscard]] VoiceHandle CreateStreamedVoice(NameHash source, bool useFilter, bool music, f32 startSeconds,
                                              NameHash chainKey);

/// Null for a handle that names none.
SoundVoice *GetSoundVoice(VoiceHandle handle);

/// The owner is done with it. Music with its fade enabled fades out first. kNoVoice is fine.
void ReleaseVoice(VoiceHandle handle);

/// Destroys them all, and waits for what reads their streams.
void ReleaseAllVoices();

u32 GetVoiceCount();
}
