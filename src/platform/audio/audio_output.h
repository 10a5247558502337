#pragma once

// Sound output: sources play 16-bit samples into buses, buses into later buses, the last ones into the device.
//
//     AudioVoice *source = CreateAudioSource({44100, 1}, nullptr, false);
//     SubmitAudioBuffer(source, {samples, bytes});
//     StartAudioSource(source);
//
// Sound is mixed in passes of 10 ms on the sound thread. Inside a voice the order is: resampling, filter, effects,
// volume, matrices. The sound thread takes no lock and no memory. Changes reach it through a queue and hold from the
// next pass on, in the order in which they were made; gains and filters glide to their new values over that pass.
//
// Any thread but the sound thread, unless a function says otherwise. A null voice is ignored or refused.

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kAudioRate = 48000;     // frames a second, of every bus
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
    Card,   // while there is none, or it is stalled, time goes on as with Silent; a card that comes is heard
    Silent, // mixes by the clock and drops the result, so that sounds end when they should
    Memory, // mixes only in RenderAudio
};

struct AudioOutputInfo
{
    u32 mChannels = 2;      // 2, 6 or 8
    u32 mSpeakerMask = 0x3; // 0x3, 0x3F or 0x63F
};

/// Main thread. False when one is open already, or the system has no sound. `channels` is for the kinds without a card.
[[nodiscard]] bool OpenAudioOutput(AudioOutputKind kind, AudioOutputInfo &outInfo, u32 channels = 2);

/// Main thread, once no other thread uses the output. Destroys the voices that are left.
void CloseAudioOutput();

/// Mixes on the caller's thread; does nothing unless the output is of the kind Memory. `outSamples` takes `passes` x
/// kAudioPassFrames x channels interleaved samples in -1 to 1, or is null.
void RenderAudio(u32 passes, f32 *outSamples);

/// The bus that the device plays. It runs last and belongs to the output. New voices send to it.
AudioVoice *GetAudioDeviceBus();

// Voices

struct AudioFormat
{
    u32 mRate = kAudioRate; // frames a second
    u32 mChannels = 1;
};

/// Called on the sound thread, in the middle of a pass: be brief, wait for nothing, and call no function of this file
/// but GetAudioSourceState.
class AudioSourceEvents
{
public:
    virtual void OnBufferStart(void *context) = 0;

    /// Once for every buffer that was accepted. Its samples are no longer read.
    virtual void OnBufferEnd(void *context) = 0;

protected:
    ~AudioSourceEvents() = default;
};

/// Buses run by rising stage, after all sources. Null on failure.
[[nodiscard]] AudioVoice *CreateAudioBus(u32 channels, u32 stage, bool hasFilter);

/// A stopped source. `events` may be null. Null on failure.
[[nodiscard]] AudioVoice *CreateAudioSource(const AudioFormat &format, AudioSourceEvents *events, bool hasFilter);

/// Waits for the end of a pass that is running, then reports the end of the buffers still queued, on the caller's
/// thread. From then on nothing of the voice is touched: samples, events, what its effects point to. Sends to it end.
void DestroyAudioVoice(AudioVoice *voice);

u32 GetAudioVoiceChannels(const AudioVoice *voice);

/// Replaces the buses that the voice is heard in; null entries are left out. A bus that stays keeps its matrix. A new
/// one gets channel for channel; mono goes to the first two channels, and a mono bus takes the mean.
/// False, and nothing changes, when one of them is no bus or doesn't run after the voice.
bool SetAudioSends(AudioVoice *voice, AudioVoice *const *buses, u32 count);

// Values that aren't finite are ignored by the next four.

void SetAudioVolume(AudioVoice *voice, f32 volume);

/// gains[bus channel x channels of the voice + voice channel]. Ignored unless the voice sends to that bus.
void SetAudioMatrix(AudioVoice *voice, AudioVoice *bus, const f32 *gains);

/// The low-pass of a voice that was made with one. `factor` is 2 sin(pi x cut-off / kAudioRate), up to 1; `damping` is
/// 1 / Q. Both are 1 at first, which lets everything pass.
void SetAudioFilter(AudioVoice *voice, f32 factor, f32 damping);

/// Speed and pitch; held within kLeastAudioRatio and kLargestAudioRatio.
void SetAudioRatio(AudioVoice *source, f32 ratio);

// Sources

struct AudioBuffer
{
    const void *mData = nullptr; // interleaved 16-bit samples; they stay the caller's and must live until the end
    u32 mBytes = 0;
    bool mLoops = false; // for ever, over the whole buffer
    void *mContext = nullptr;
};

struct AudioSourceState
{
    u32 mBuffersQueued = 0; // with the one that is playing; counts a buffer as soon as it is submitted
    u64 mSamplesPlayed = 0; // frames of the source's own rate, since it was made
};

/// The first pass has the gains as they are set by then, without a glide.
void StartAudioSource(AudioVoice *source);

/// The source keeps its buffers and its place in them.
void StopAudioSource(AudioVoice *source);

/// False when the source's queue is full or the buffer holds no whole frame.
bool SubmitAudioBuffer(AudioVoice *source, const AudioBuffer &buffer);

/// Any thread.
AudioSourceState GetAudioSourceState(const AudioVoice *source);

// Effects

/// Replaces the voice's effects, all switched on; a count of 0 clears them. The effects were made with `new` and belong
/// to the output from here on, also when the result is false (a null effect, too many, no memory) and nothing changes.
bool SetAudioEffects(AudioVoice *voice, MixerEffect *const *effects, u32 count);

/// Copies the data. False when there is no such effect, or its data has another size.
bool SetAudioEffectData(AudioVoice *voice, u32 index, const void *data, u32 size);

void EnableAudioEffect(AudioVoice *voice, u32 index, bool isOn);

/// All changes made while it lives reach the same pass: the layers of a piece of music start together. The mixer goes
/// on meanwhile, but other threads' calls wait: keep it short. May be nested.
class AudioHold
{
public:
    AudioHold();
    ~AudioHold();
    AudioHold(const AudioHold &) = delete;
    AudioHold &operator=(const AudioHold &) = delete;
};

// The reverb

/// A room in the terms of I3DL2. Levels are in hundredths of a decibel, -10000 being silence; times in seconds.
struct ReverbSettings
{
    i32 mRoom = -10000;
    i32 mRoomHF = 0;            // at the reference frequency, relative to mRoom
    f32 mRoomRolloffFactor = 0; // not used: a sound's distance is part of its send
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

/// An effect for a mono voice that gives only the room's answer. Its data is a ReverbSettings. Null without memory.
[[nodiscard]] MixerEffect *CreateReverb();
}
