#pragma once

// Sound output: sources play 16-bit samples into buses, buses feed later buses, and the last ones feed the device.
//
//     AudioVoice *source = CreateAudioSource({44100, 1}, nullptr, false);
//     SubmitAudioBuffer(source, {samples, bytes});
//     StartAudioSource(source);
//
// Sound is mixed in passes of 10 ms on the sound thread. The order inside a voice is: resampling, filter, effects,
// volume, matrices. The sound thread takes no locks and allocates nothing. Changes reach it through a queue and apply
// from the next pass on, in the order in which they were made; gains and filters glide to their new values during that
// pass.
//
// May be called on any thread except the sound thread, unless a function says otherwise. Null voices are ignored or
// refused.

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kAudioRate = 48000;     // frames per second, of every bus
inline constexpr u32 kAudioPassFrames = 480; // frames of every pass
inline constexpr u32 kMostAudioChannels = 8;
inline constexpr u32 kLastAudioStage = 11;
inline constexpr u32 kMostAudioSends = 16;   // of one voice
inline constexpr u32 kMostAudioEffects = 16; // of one voice
inline constexpr u32 kMostAudioBuffers = 64; // queued on one source
inline constexpr u32 kHighestAudioSourceRate = 200000;
inline constexpr f32 kLeastAudioRatio = 1.0f / 1024;
inline constexpr f32 kLargestAudioRatio = 2;

/// A source or a bus.
struct AudioVoice;
class MixerEffect;

// The output

enum class AudioOutputKind
{
    Card,   // without one, or while it is stalled, behaves like Silent; a card that is plugged in later is used
    Silent, // mixes in real time and drops the result, so that sounds end when they should
    Memory, // mixes only in RenderAudio
};

struct AudioOutputInfo
{
    u32 mChannels = 2;      // 2, 6 or 8
    u32 mSpeakerMask = 0x3; // 0x3, 0x3F or 0x63F
};

/// Main thread. Returns false if an output is already open. `channels` is for the kinds without a card.
[[nodiscard]] bool OpenAudioOutput(AudioOutputKind kind, AudioOutputInfo &outInfo, u32 channels = 2);

/// Main thread, once no other thread uses the output. Destroys the remaining voices.
void CloseAudioOutput();

/// Mixes on the caller's thread; has no effect unless the output is of the kind Memory. `outSamples` receives `passes`
/// x kAudioPassFrames x channels interleaved samples in -1 to 1, or is null.
void RenderAudio(u32 passes, f32 *outSamples);

/// Returns the bus that the device plays. It runs last and belongs to the output. New voices send to it.
AudioVoice *GetAudioDeviceBus();

// Voices

struct AudioFormat
{
    u32 mRate = kAudioRate; // frames per second
    u32 mChannels = 1;
};

/// Called on the sound thread, in the middle of a pass: return quickly, don't wait, and call no function of this file
/// except GetAudioSourceState.
class AudioSourceEvents
{
public:
    virtual void OnBufferStart(void *context) = 0;

    /// Called once for every accepted buffer. Its samples are no longer read.
    virtual void OnBufferEnd(void *context) = 0;

protected:
    ~AudioSourceEvents() = default;
};

/// Buses run in ascending order of their stages, after all sources. Returns null on failure.
[[nodiscard]] AudioVoice *CreateAudioBus(u32 channels, u32 stage, bool hasFilter);

/// Creates a stopped source. `events` may be null. Returns null on failure.
[[nodiscard]] AudioVoice *CreateAudioSource(const AudioFormat &format, AudioSourceEvents *events, bool hasFilter);

/// Waits for a running pass to end, then reports the end of all buffers still queued, on the caller's thread. After
/// that, nothing that belongs to the voice is used: samples, events, data of its effects. Also removes the sends to it.
void DestroyAudioVoice(AudioVoice *voice);

u32 GetAudioVoiceChannels(const AudioVoice *voice);

/// Replaces the buses to which the voice sends; null entries are skipped. A bus that was there before keeps its matrix.
/// For a new one, channels are mapped one to one; mono goes to the first two channels, and a mono bus gets the mean.
/// Returns false and changes nothing if one of them is no bus or doesn't run after the voice.
bool SetAudioSends(AudioVoice *voice, AudioVoice *const *buses, u32 count);

// The next four functions ignore values that aren't finite.

void SetAudioVolume(AudioVoice *voice, f32 volume);

/// gains[bus channel x channels of the voice + voice channel]. Ignored unless the voice sends to that bus.
void SetAudioMatrix(AudioVoice *voice, AudioVoice *bus, const f32 *gains);

/// Sets the low-pass of a voice that was created with one. `factor` is 2 sin(pi x cut-off / kAudioRate), up to 1;
/// `damping` is 1 / Q. Both are 1 at first, which lets everything pass.
void SetAudioFilter(AudioVoice *voice, f32 factor, f32 damping);

/// Sets speed and pitch, clamped to kLeastAudioRatio and kLargestAudioRatio.
void SetAudioRatio(AudioVoice *source, f32 ratio);

// Sources

struct AudioBuffer
{
    const void *mData = nullptr; // interleaved 16-bit samples; the caller keeps them valid until OnBufferEnd
    u32 mBytes = 0;
    bool mLoops = false; // endlessly, over the whole buffer
    void *mContext = nullptr;
};

struct AudioSourceState
{
    u32 mBuffersQueued = 0; // including the one that is playing; counts a buffer as soon as it is submitted
    u64 mSamplesPlayed = 0; // frames at the source's own rate, since it was created
};

/// The first pass uses the current gains at once, without a glide.
void StartAudioSource(AudioVoice *source);

/// The source keeps its buffers and its position in them.
void StopAudioSource(AudioVoice *source);

/// Returns false if the source's queue is full or the buffer holds no whole frame.
bool SubmitAudioBuffer(AudioVoice *source, const AudioBuffer &buffer);

/// Any thread, including the sound thread.
AudioSourceState GetAudioSourceState(const AudioVoice *source);

// Effects

/// Replaces the voice's effects, all enabled; a count of 0 removes them. The effects must be created with `new`. The
/// output takes ownership of them even if the function changes nothing and returns false (a null effect, too many, out
/// of memory).
bool SetAudioEffects(AudioVoice *voice, MixerEffect *const *effects, u32 count);

/// Copies the data. Returns false if there is no such effect or its data has another size.
bool SetAudioEffectData(AudioVoice *voice, u32 index, const void *data, u32 size);

void EnableAudioEffect(AudioVoice *voice, u32 index, bool isOn);

/// All changes made during the scope reach the same pass, for example to start the layers of a piece of music together.
/// The mixer continues meanwhile, but calls of other threads wait: keep it short. May be nested.
class AudioHold
{
public:
    AudioHold();
    ~AudioHold();
    AudioHold(const AudioHold &) = delete;
    AudioHold &operator=(const AudioHold &) = delete;
};

// The reverb

/// A room in terms of I3DL2. Levels are in hundredths of a decibel, -10000 being silence; times in seconds.
struct ReverbSettings
{
    i32 mRoom = -10000;
    i32 mRoomHF = 0;            // at the reference frequency, relative to mRoom
    f32 mRoomRolloffFactor = 0; // unused: a sound's distance is part of its send
    f32 mDecayTime = 1;         // until the tail is 60 dB down
    f32 mDecayHFRatio = 0.5f;
    i32 mReflections = -10000;
    f32 mReflectionsDelay = 0.02f;
    i32 mReverb = -10000;
    f32 mReverbDelay = 0.04f; // after the first reflection
    f32 mDiffusion = 100;     // per cent
    f32 mDensity = 100;       // per cent
    f32 mHFReference = 5000;  // Hz

    bool operator==(const ReverbSettings &) const = default;
};

/// Creates an effect for a mono voice that returns only the room's response. Its data is a ReverbSettings. Returns null
/// if out of memory.
[[nodiscard]] MixerEffect *CreateReverb();
}
