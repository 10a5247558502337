#pragma once

// A voice plays one wave. It keeps volume, pitch, position and send levels, and passes them to the mixer in each frame.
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
//     ReleaseVoice(handle); // even if it has ended
//
// Keep the handle, not the pointer: the end of a level destroys all voices.

#include "audio/space/voice_gains.h"
#include "core/containers/dynamic_array.h"
#include "core/threads/flag.h"
#include "platform/audio/audio_output.h"

namespace Kovra
{
class VoiceStream;
struct WaveFormat;
struct WaveSample;
struct StreamLoop;

/// A released handle is never used again.
using VoiceHandle = i32;
inline constexpr VoiceHandle kNoVoice = -1;

class SoundVoice final : public VoiceSpace, private AudioSourceEvents
{
public:
    /// Called on the sound thread, or on the one that destroys the voice. Must neither block nor call a voice.
    using BufferEndHook = void (*)(void *context);

    SoundVoice() = default;
    ~SoundVoice();
    SoundVoice(const SoundVoice &) = delete;
    SoundVoice &operator=(const SoundVoice &) = delete;

    /// A stream that is still being opened starts as soon as it can, and counts as playing until then.
    void Play();
    /// Keeps its position in the wave.
    void Stop();
    /// Stays true while paused or suspended.
    bool IsPlaying() const;
    /// Returns true while its stream is being opened.
    bool IsNotLive() const { return mIsOpening; }
    /// For streams: the position in the wave that is being mixed. 0 for other voices, and while the stream is being
    /// opened.
    f32 GetPositionSeconds() const;

    /// Halts playback until Resume.
    void Suspend();
    void Resume();
    bool IsSuspended() const { return mIsSuspended; }
    /// True while its pitch or time scale is near 0.
    bool IsPaused() const { return mIsPaused; }
    bool IsHeld() const { return mIsPaused || mIsSuspended; }

    /// Linear.
    void SetVoiceVolume(f32 volume) { mVolume = volume; }
    f32 GetVolume() const { return mVolume; }
    /// 1 as recorded. With time scale and doppler at most 2; near 0 the voice is paused.
    void SetVoicePitch(f32 pitch) { mPitch = pitch; }
    f32 GetPitch() const { return mPitch; }
    void SetFollowsTimeScale(bool follows) { mFollowsTimeScale = follows; }
    /// How much of the voice goes through the environment's effects, 0 to 1.
    void SetEnvironmentSend(f32 level) { mEnvironmentSend = level; }
    void SetReverbSend(f32 level) { mReverbSend = level; }

    // These do nothing while the voice plays.
    void SetDistanceFilterEnabled(bool enabled);
    void SetDopplerEnabled(bool enabled);
    void SetOcclusionEnabled(bool enabled);
    void SetRearLevel(bool onRearSpeakers);

    /// The voice ducks all other sound. Set it before Play.
    bool mKeyRouted = false;

    /// Music only. The first pass with it begins a short fade-in, and ReleaseVoice fades out. To only fade out, enable
    /// and release under one AudioHold.
    void EnableFadeEffect() { SetFadeEnabled(true); }

    /// Routes the voice only to these voices, made by CreateSubmixVoiceRecord; its own position and sends are ignored.
    /// Returns false and changes nothing if any of them is another kind of voice.
    bool SetOutputVoices(Span<const VoiceHandle> outputs);
    void ClearOutputVoices();

    /// Queues another wave of the same format behind what a buffered voice plays.
    bool SubmitSampleBuffer(NameHash sample);

    /// For voices of CreateFormatVoice. The caller keeps the samples valid until the hook gets their context.
    bool SubmitBuffer(const void *data, u32 bytes, void *context);
    /// Set it before the first buffer.
    void SetBufferEndHook(BufferEndHook hook) { mBufferEndHook = hook; }

private:
    friend class VoicePool;

    /// The values last sent to the mixer. Only changes are sent.
    struct SentValues
    {
        struct Sends
        {
            f32 mGains[kSpeakerSlotCount] = {-1};
            f32 mEnvironment = 0;
            f32 mReverb = 0;
            bool operator==(const Sends &) const = default;
        };
        f32 mVolume = -1;
        f32 mRatio = -1;
        f32 mFilterFactor = -1;
        Sends mSends;
    };

    bool CreateSource(const WaveFormat &format, AudioSourceEvents *events);
    bool SubmitWave(WaveSample &wave);
    void FinishOpening();
    void SetFadeEnabled(bool enabled);
    bool BeginFadeOut();
    bool IsFadeOutDone() const;

    bool ApplyRouting();
    void ApplyRunning();
    void Update(bool isNewFrame);
    void UpdateRatio();
    void UpdateFilter();
    void UpdateSends();

    void OnBufferStart(void *) override {}
    void OnBufferEnd(void *context) override;

    VoiceHandle mHandle = kNoVoice;
    AudioVoice *mVoice = nullptr; // a source or a bus. Null while a stream is opened, and when that has failed.
    u32 mChannels = 1;
    NameHash mChainKey = 0;
    bool mIsSubmix = false;
    bool mUsesFilter = false;
    bool mIsMusic = false;

    // Where the samples come from.
    WaveSample *mWave = nullptr;
    DynamicArray<WaveSample *> mFurtherWaves;
    VoiceStream *mStream = nullptr;
    BufferEndHook mBufferEndHook = nullptr;

    f32 mVolume = 1;
    f32 mPitch = 1;
    f32 mEnvironmentSend = 0;
    f32 mReverbSend = 0;
    bool mFollowsTimeScale = true;
    DynamicArray<VoiceHandle> mOutputs;
    SentValues mSent;

    // The source runs exactly while the voice is started and not held.
    bool mIsOpening = false;
    bool mIsStarted = false;
    bool mIsPaused = false;
    bool mIsSuspended = false;
    bool mIsRunning = false;

    bool mIsFadeEnabled = false;
    bool mIsFadingOut = false; // already released by its owner
    Flag mFadeOutDone;         // set by the sound thread
};

// All return kNoVoice if they fail. `useFilter`: distance, walls and a position behind the listener may muffle it.
// `music`: it can fade in and out, and has no other effects. `chainKey`: the name of its effect chain, or 0.

/// Plays a wave in memory.
[[nodiscard]] VoiceHandle CreateBufferedVoice(NameHash sample, bool useFilter, bool music, NameHash chainKey);

/// Plays a streamed source, which is opened in the background. If that fails, the voice ends. Fails while 16 others are
/// being opened.
[[nodiscard]] VoiceHandle CreateStreamedVoice(NameHash source, bool useFilter, bool music, f32 startSeconds,
                                              NameHash chainKey);

/// Plays a layer of music, which loops seamlessly.
[[nodiscard]] VoiceHandle CreateMusicVoice(NameHash source, f32 startSeconds, const StreamLoop &loop);

/// Plays what the caller submits, in 16-bit PCM.
[[nodiscard]] VoiceHandle CreateFormatVoice(const WaveFormat &format, bool useFilter, bool music, NameHash chainKey);

/// Plays what other voices send to it, in mono and from its own position. It needs no Play.
[[nodiscard]] VoiceHandle CreateSubmixVoiceRecord(bool useFilter, NameHash chainKey);

/// A loudspeaker in the world, through which a film is heard.
struct WorldSpeaker
{
    Vector3 mPosition;
    f32 mMinDistance = 0;
    f32 mMaxDistance = 0;
};

/// Creates a voice for each speaker and sends `voice` to them. The caller releases these voices, also after a failure.
bool FanOutToSpeakers(VoiceHandle voice, Span<const WorldSpeaker> speakers, DynamicArray<VoiceHandle> &outSpeakers);

/// Returns null for an invalid handle.
SoundVoice *GetSoundVoice(VoiceHandle handle);

/// Destroys the voice. Music with its fade enabled fades out first. kNoVoice is fine.
void ReleaseVoice(VoiceHandle handle);

/// Fades all voices to silence within the next two passes of the mixer, so that they can be destroyed without a click.
void HushAllVoices();

/// Destroys all voices, and waits for the threads that read their streams.
void ReleaseAllVoices();

/// Includes released voices that are still fading out.
u32 GetVoiceCount();

/// Called by UpdateAudioEngine.
void UpdateVoices(bool isNewFrame);
}
