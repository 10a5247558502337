/*
 * Takes a voice from the creation of its source through routing to the values it sends to the
 * mixer. The samples come from waves in memory, from a stream or from the caller; with a stream
 * the source is created later, in FinishOpening, and until then Play only leaves a note. Play sets
 * the routing, passes on the current values and starts the source. From then on Update compares
 * each value with mSent and sends what has changed. Starting and stopping go through ApplyRunning,
 * which weighs the wish to play against pause and suspension.
 */
#include "audio/engine/sound_voice.h"

#include "audio/effects/dynamics.h"
#include "audio/effects/effect_chains.h"
#include "audio/engine/audio_engine.h"
#include "audio/engine/voice_stream.h"
#include "audio/engine/wave_samples.h"
#include "audio/space/occlusion.h"
#include "core/time/frame_timer.h"

#include <algorithm>
#include <iterator>
#include <new>

namespace Kovra
{
static constexpr u32 kFadeEffect = 0; // its place on a voice of music
static constexpr u32 kMatrixSize = kMostBusChannels * kMostAudioChannels;

SoundVoice::~SoundVoice()
{
    ReleaseVoiceStream(mStream);
    DestroyAudioVoice(mVoice);
    // The mixer may read the samples for as long as the voice exists, so the waves lose this user
    // only after it is destroyed.
    RemoveWaveUser(mWave);
    for (WaveSample *wave : mFurtherWaves)
    {
        RemoveWaveUser(wave);
    }
}

// Samples

bool SoundVoice::CreateSource(const WaveFormat &format, AudioSourceEvents *events)
{
    mVoice = CreateAudioSource({format.mSampleRate, format.mChannels}, events, mUsesFilter);
    if (!mVoice)
    {
        return false;
    }
    // The matrices in UpdateSends are laid out by this count, so it must match the source.
    mChannels = format.mChannels;
    if (mIsMusic)
    {
        MixerEffect *fade = new (std::nothrow) FadeEffect;
        SetAudioEffects(mVoice, &fade, 1);
        // EnableFadeEffect may have been called while the stream was still being opened, so the
        // remembered choice is applied now that the effect exists.
        SetFadeEnabled(mIsFadeEnabled);
    }
    else if (mChainKey != 0)
    {
        ApplyEffectChain(mChainKey, mVoice);
    }
    return true;
}

/// Plays the wave, which counts the voice among its users from then on.
bool SoundVoice::SubmitWave(WaveSample &wave)
{
    // The size is in bytes and a sample takes two: 1000 samples make 2000 bytes.
    if (!SubmitAudioBuffer(mVoice, {wave.mSamples.mData, wave.mSamples.mCount * 2, wave.mLoops}))
    {
        return false;
    }
    AddWaveUser(wave);
    return true;
}

bool SoundVoice::SubmitSampleBuffer(NameHash sample)
{
    WaveSample *wave = FindWaveSample(sample);
    // Everything that can refuse the wave comes before the submit, including making room in
    // mFurtherWaves. A wave that the mixer plays must end up in that list, or the destructor would
    // not remove this user from it.
    return wave && wave->IsReady() && mWave && wave->mFormat.mChannels == mChannels && mFurtherWaves.GrowArray() &&
           SubmitWave(*wave) && mFurtherWaves.AppendToArray(wave);
}

bool SoundVoice::SubmitBuffer(const void *data, u32 bytes, void *context)
{
    return !mStream && !mIsSubmix && SubmitAudioBuffer(mVoice, {data, bytes, false, context});
}

void SoundVoice::OnBufferEnd(void *context)
{
    if (mBufferEndHook)
    {
        mBufferEndHook(context);
    }
}

// Does nothing while the stream is still being opened, so it can be called again until there is a
// result. If the stream or the source fails, mVoice stays null and the stream is released here,
// with mStream cleared so that the destructor doesn't release it again.
void SoundVoice::FinishOpening()
{
    const VoiceStream::State state = mStream->GetState();
    if (state == VoiceStream::State::Opening)
    {
        return;
    }
    // Must be cleared before Play below, which would otherwise only set mIsStarted and return.
    mIsOpening = false;
    if (state == VoiceStream::State::Open && CreateSource(mStream->GetFormat(), mStream))
    {
        mStream->Attach(mVoice);
    }
    else
    {
        ReleaseVoiceStream(std::exchange(mStream, nullptr));
    }
    if (mIsStarted)
    {
        Play();
    }
}

f32 SoundVoice::GetPositionSeconds() const
{
    return mStream && mVoice ? mStream->GetPositionSeconds(GetAudioSourceState(mVoice).mSamplesPlayed) : 0;
}

// Starting and stopping

void SoundVoice::Play()
{
    if (mIsOpening)
    {
        mIsStarted = true;
        return;
    }
    // The hold spans all steps because Update already starts the source, in UpdateRatio, before
    // the filter and the sends are passed on.
    const AudioHold hold;
    // Update returns early unless this is set. If the routing fails it becomes false, and
    // ApplyRunning below stops a source that was running.
    mIsStarted = ApplyRouting();
    Update(false);
    ApplyRunning();
}

void SoundVoice::Stop()
{
    mIsStarted = false;
    ApplyRunning();
}

void SoundVoice::Suspend()
{
    mIsSuspended = true;
    ApplyRunning();
}

void SoundVoice::Resume()
{
    mIsSuspended = false;
    ApplyRunning();
}

// Pause and suspension are separate, so Resume doesn't start a voice that is still paused by its
// ratio. A submix is a bus and has nothing to start. mIsRunning limits the calls to real changes.
void SoundVoice::ApplyRunning()
{
    const bool shouldRun = mIsStarted && !IsHeld() && mVoice && !mIsSubmix;
    if (shouldRun != mIsRunning)
    {
        mIsRunning = shouldRun;
        (shouldRun ? StartAudioSource : StopAudioSource)(mVoice);
    }
}

bool SoundVoice::IsPlaying() const
{
    if (!mIsStarted || mIsOpening)
    {
        return mIsStarted;
    }
    // mIsStarted stays set when the samples run out, so the end shows only in the stream or the
    // queue. A voice fed by SubmitBuffer counts as playing again once it gets another buffer.
    return mStream ? !mStream->HasEnded() : !mIsSubmix && GetAudioSourceState(mVoice).mBuffersQueued > 0;
}

void SoundVoice::SetDistanceFilterEnabled(bool enabled)
{
    mDistanceFilterEnabled = IsPlaying() ? mDistanceFilterEnabled : enabled;
}

void SoundVoice::SetDopplerEnabled(bool enabled)
{
    mDopplerEnabled = IsPlaying() ? mDopplerEnabled : enabled;
}

void SoundVoice::SetOcclusionEnabled(bool enabled)
{
    mOcclusionEnabled = IsPlaying() ? mOcclusionEnabled : enabled;
}

void SoundVoice::SetRearLevel(bool onRearSpeakers)
{
    mRearLevel = IsPlaying() ? mRearLevel : f32(onRearSpeakers);
}

// The fade of music

void SoundVoice::SetFadeEnabled(bool enabled)
{
    mIsFadeEnabled = enabled;
    if (mIsMusic)
    {
        EnableAudioEffect(mVoice, kFadeEffect, enabled);
    }
}

/// Returns false if there is nothing to fade out.
bool SoundVoice::BeginFadeOut()
{
    // The flag is a member of this voice, so the voice must outlive the fade. The source has to be
    // running, or the effect would not be processed and the flag would never be set.
    const FadeParameters fadeOut = {.mFadeIn = false, .mDoneFlag = &mFadeOutDone};
    mIsFadingOut = mIsMusic && mIsFadeEnabled && mIsRunning && IsPlaying() &&
                   SetAudioEffectData(mVoice, kFadeEffect, &fadeOut, sizeof(fadeOut));
    return mIsFadingOut;
}

/// Also returns true if the voice was paused meanwhile, because it is silent then.
bool SoundVoice::IsFadeOutDone() const
{
    return mFadeOutDone.IsSet() || !mIsRunning || !IsPlaying();
}

// Where it goes

bool SoundVoice::SetOutputVoices(Span<const VoiceHandle> outputs)
{
    // Collected in a local list first, so a bad handle leaves mOutputs as it was.
    DynamicArray<VoiceHandle> handles;
    for (const VoiceHandle handle : outputs)
    {
        const SoundVoice *output = GetSoundVoice(handle);
        if (!output || !output->mIsSubmix || !handles.GrowAndAppend(handle))
        {
            return false;
        }
    }
    // ApplyRouting relies on this limit, as its array has room for kMostAudioSends buses.
    if (mIsSubmix || handles.GetCount() > kMostAudioSends)
    {
        return false;
    }
    mOutputs = std::move(handles);
    // Without a source there is nothing to route yet; Play does it once the stream is open.
    return mIsOpening || ApplyRouting();
}

void SoundVoice::ClearOutputVoices()
{
    mOutputs.ClearBuffer();
    if (mIsStarted && !mIsOpening)
    {
        Play();
    }
}

bool SoundVoice::ApplyRouting()
{
    // Forgets the last sends, whose first gain then is -1, so that UpdateSends sees a change and
    // passes matrices for the new targets.
    mSent.mSends = {};
    if (!mOutputs.IsEmpty())
    {
        AudioVoice *buses[kMostAudioSends];
        for (u32 index = 0; index < mOutputs.GetCount(); ++index)
        {
            // Looked up again each time, because an output may have been released since; its
            // handle then gives null instead of a stale pointer.
            const SoundVoice *output = GetSoundVoice(mOutputs[index]);
            buses[index] = output ? output->mVoice : nullptr;
        }
        return SetAudioSends(mVoice, buses, mOutputs.GetCount());
    }
    const AudioEngine &engine = *GetAudioEngine();
    // UpdateSends reads mKeyRouted again and addresses the buses chosen here, so the flag must not
    // change in between.
    AudioVoice *const buses[] = {mKeyRouted ? engine.mKeyBus : engine.mDuckedBus,
                                 mKeyRouted ? nullptr : engine.mEnvironmentInputBus,
                                 engine.mReverbBus[0],
                                 engine.mReverbBus[1]};
    return SetAudioSends(mVoice, buses, std::size(buses));
}

// Each frame

template <class Value>
static bool TakeIfChanged(Value &sent, const Value &value)
{
    // Stores the new value in any case and tells whether it differs from the old one.
    return std::exchange(sent, value) != value;
}

void SoundVoice::Update(bool isNewFrame)
{
    // Play passes false, because no time has passed. A stopped voice still goes through this part,
    // so its state is current when it starts.
    if (isNewFrame)
    {
        UpdateVoiceDoppler(*this);
        BlendVoiceOcclusion(*this);
    }
    if (!mIsStarted || !mVoice)
    {
        return;
    }
    ComputeVoiceOutputMatrix(*this, mChannels);
    TestVoiceOcclusion(*this);

    constexpr f32 kLoudest = 16777216;
    if (TakeIfChanged(mSent.mVolume, mVolume))
    {
        // mSent keeps the volume before clamping, so one that stays beyond the limit is still sent
        // only once.
        SetAudioVolume(mVoice, std::clamp(mVolume, -kLoudest, kLoudest));
    }
    if (!mIsSubmix)
    {
        UpdateRatio();
    }
    UpdateFilter();
    if (mOutputs.IsEmpty())
    {
        UpdateSends();
    }
}

void SoundVoice::UpdateRatio()
{
    // A paused game stops the voices that ignore the time scale too. Otherwise a pitch of 1.5 at
    // half speed, without doppler, gives a ratio of 0.75.
    const f32 timeScale = gFrameTimer.mPaused ? 0 : mFollowsTimeScale ? gFrameTimer.mTimeScale : 1;
    const f32 ratio = mPitch * timeScale * mDopplerFactor;
    mIsPaused = timeScale == 0 || ratio < kLeastAudioRatio;
    if (!mIsPaused && TakeIfChanged(mSent.mRatio, ratio))
    {
        SetAudioRatio(mVoice, ratio);
    }
    ApplyRunning();
}

void SoundVoice::UpdateFilter()
{
    if (!mUsesFilter || !mPositioned || mOutputMode != VoiceOutputMode::Panned)
    {
        return;
    }
    const VoiceFilter filter = ComputeVoiceFilter(*this);
    if (TakeIfChanged(mSent.mFilterFactor, filter.mFactor))
    {
        SetAudioFilter(mVoice, filter.mFactor, filter.mDamping);
    }
}

/// Mono is heard on all speakers, stereo on those of its side, 5.1 on the matching ones. Other waves are silent.
static bool IsHeardOnSlot(u32 channel, u32 channels, u32 slot)
{
    constexpr u32 kBackLeft = 4;
    // Channel 1 of a stereo wave goes to slots 1 and 5, channel 3 of a 5.1 wave only to slot 3.
    return channels == 1 || (channels == 2 && slot == kBackLeft + channel) ||
           ((channels == 2 || channels == 6) && slot == channel);
}

static void SendToSpeakers(AudioVoice *voice, u32 channels, AudioVoice *bus, const f32 *gains, f32 level)
{
    f32 matrix[kMatrixSize];
    for (u32 slot = 0; slot < GetAudioEngine()->mChannelCount; ++slot)
    {
        for (u32 channel = 0; channel < channels; ++channel)
        {
            // Rows are slots and columns are channels, packed without gaps: for a stereo wave,
            // channel 1 on slot 5 is entry 11. A stereo bus gets just the rows of slots 0 and 1.
            matrix[slot * channels + channel] = IsHeardOnSlot(channel, channels, slot) ? gains[slot] * level : 0;
        }
    }
    SetAudioMatrix(voice, bus, matrix);
}

// The reverb buses are mono, so the matrix is a single row with the same level for each channel of
// the wave.
static void SendToReverb(AudioVoice *voice, AudioVoice *bus, f32 level)
{
    f32 matrix[kMostAudioChannels];
    std::fill_n(matrix, kMostAudioChannels, level);
    SetAudioMatrix(voice, bus, matrix);
}

void SoundVoice::UpdateSends()
{
    SentValues::Sends sends = {.mEnvironment = mEnvironmentSend, .mReverb = mReverbSend * mZoneLevel * mShapeGain};
    std::copy_n(mOutputGains, kSpeakerSlotCount, sends.mGains);
    // The values are compared as a whole, so a change in one of them sends all matrices again.
    if (!TakeIfChanged(mSent.mSends, sends))
    {
        return;
    }
    const AudioEngine &engine = *GetAudioEngine();
    // All of the direct sound goes to the key bus here; the environment send then only divides the
    // reverb.
    if (mKeyRouted)
    {
        SendToSpeakers(mVoice, mChannels, engine.mKeyBus, mOutputGains, 1);
    }
    else
    {
        // The two shares add up to the full level. With an environment send of 0.25, a quarter
        // goes through the environment and 0.75 straight to the ducked bus; a reverb level of 0.4
        // splits into 0.1 and 0.3 below.
        SendToSpeakers(mVoice, mChannels, engine.mEnvironmentInputBus, mOutputGains, mEnvironmentSend);
        SendToSpeakers(mVoice, mChannels, engine.mDuckedBus, mOutputGains, 1 - mEnvironmentSend);
    }
    SendToReverb(mVoice, engine.mReverbBus[0], sends.mReverb * mEnvironmentSend);
    SendToReverb(mVoice, engine.mReverbBus[1], sends.mReverb * (1 - mEnvironmentSend));
}
}
