// The callers' side of the output.
//
// Callers take turns under one lock that the sound thread never touches. They don't write to what it works with: they
// post a small function that does, and it runs those before its next pass. Three things don't go through that queue:
// - Buffers have a ring in each source, so that its state is right at once.
// - Destroying sets a flag and waits for the running pass only, not for the next.
// - What the sound thread may still point to is retired, and freed by a later caller once the queue has run past the
//   change that took it away.

#include "platform/audio/audio_output.h"

#include "core/containers/dynamic_array.h"
#include "core/threads/lock.h"
#include "platform/audio/drivers.h"
#include "platform/audio/mixer.h"
#include "platform/audio/mixer_effect.h"
#include "platform/audio/resampler.h"
#include "platform/system/clock.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
struct Retired
{
    u64 mPlace; // in the queue of changes
    AudioVoice *mVoice;
    EffectList mEffects;
};
}

static constexpr f32 kLargestGain = 1 << 24;

// Within these the filter is stable.
static constexpr f32 kLeastDamping = 0.05f;
static constexpr f32 kLargestDamping = 1.49f;

static ReentrantLock sCallersLock;
static u32 sHoldDepth;
static DynamicArray<Retired> sRetired; // oldest first
static AudioOutputKind sKind;
static AudioVoice *sDeviceBus; // null while the output is closed

// Changes

AudioHold::AudioHold()
{
    sCallersLock.Lock();
    ++sHoldDepth;
}

AudioHold::~AudioHold()
{
    if (--sHoldDepth == 0)
    {
        gMixerChanges.Publish();
    }
    sCallersLock.Unlock();
}

/// A hold that fills the whole queue is split here.
static void WaitForRoom()
{
    constexpr u32 kPauseMicroseconds = 200;
    while (!gMixerChanges.HasRoom())
    {
        gMixerChanges.Publish();
        if (sKind == AudioOutputKind::Memory)
        {
            TryRunChanges(); // there may be no other thread
        }
        SleepSystemThread(kPauseMicroseconds);
    }
}

/// Lets the sound thread call change(copy of the data).
template <class Change>
static void PostWithData(const void *data, u32 size, const Change &change)
{
    const AudioHold hold;
    WaitForRoom();
    gMixerChanges.Append(change, data, size);
}

template <class Change>
static void Post(const Change &change)
{
    PostWithData(nullptr, 0, [change](const void *) { change(); });
}

static void DeleteEffects(Span<MixerEffect *const> effects)
{
    for (MixerEffect *effect : effects)
    {
        delete effect;
    }
}

static void DeleteVoice(AudioVoice *voice)
{
    if (voice)
    {
        delete[] voice->mInput;
        delete voice;
    }
}

static void FreeRetired()
{
    const u64 placeRun = gMixerChanges.GetPlaceRun();
    u32 count = 0;
    for (; count < sRetired.GetCount() && sRetired[count].mPlace <= placeRun; ++count)
    {
        const Retired &retired = sRetired[count];
        DeleteEffects({retired.mEffects.mEffects, retired.mEffects.mCount});
        DeleteVoice(retired.mVoice);
    }
    sRetired.RemoveArrayElements(0, count);
}

/// Call it under the same hold as the change that removes them, and after that. If out of memory they are never freed.
static void Retire(AudioVoice *voice, const EffectList &effects)
{
    FreeRetired();
    sRetired.GrowAndAppend({gMixerChanges.GetPlaceWritten(), voice, effects});
}

// Voices

static AudioVoice *CreateVoice(u32 rank, const AudioFormat &format, AudioSourceEvents *events, bool hasFilter)
{
    if (format.mChannels == 0 || format.mChannels > kMostAudioChannels || format.mRate == 0 ||
        format.mRate > kHighestAudioSourceRate)
    {
        return nullptr;
    }
    AudioVoice *voice = new (std::nothrow) AudioVoice;
    if (!voice)
    {
        return nullptr;
    }
    voice->mRank = rank;
    voice->mFormat = format;
    voice->mEvents = events;
    voice->mHasFilter = hasFilter;
    if (!voice->IsSource() && !(voice->mInput = new (std::nothrow) SampleBlock[format.mChannels]()))
    {
        DeleteVoice(voice);
        return nullptr;
    }
    ReplaceSends(*voice, {&sDeviceBus, 1});
    Post([=] { LinkVoice(*voice); });
    return voice;
}

AudioVoice *CreateAudioBus(u32 channels, u32 stage, bool hasFilter)
{
    if (!sDeviceBus || stage > kLastAudioStage)
    {
        return nullptr;
    }
    return CreateVoice(AudioVoice::kFirstBusRank + stage, {kAudioRate, channels}, nullptr, hasFilter);
}

AudioVoice *CreateAudioSource(const AudioFormat &format, AudioSourceEvents *events, bool hasFilter)
{
    return sDeviceBus ? CreateVoice(AudioVoice::kSourceRank, format, events, hasFilter) : nullptr;
}

void DestroyAudioVoice(AudioVoice *voice)
{
    if (!voice || voice == sDeviceBus)
    {
        return;
    }
    voice->mIsDestroyed.Set(true);
    WaitForRunningPass();
    while (GetAudioSourceState(voice).mBuffersQueued != 0)
    {
        FinishBuffer(*voice);
    }

    const AudioHold hold;
    Post([=] { UnlinkVoice(*voice); });
    Retire(voice, voice->mLatestEffects);
}

u32 GetAudioVoiceChannels(const AudioVoice *voice)
{
    return voice ? voice->mFormat.mChannels : 0;
}

bool SetAudioSends(AudioVoice *voice, AudioVoice *const *buses, u32 count)
{
    const auto runsTooEarly = [=](const AudioVoice *bus) { return bus && bus->mRank <= voice->mRank; };
    if (!voice || count > kMostAudioSends || std::any_of(buses, buses + count, runsTooEarly))
    {
        return false;
    }
    const auto replace = [=](const void *copy) {
        ReplaceSends(*voice, {static_cast<AudioVoice *const *>(copy), count});
    };
    PostWithData(buses, count * sizeof(AudioVoice *), replace);
    return true;
}

void SetAudioVolume(AudioVoice *voice, f32 volume)
{
    if (voice && std::isfinite(volume))
    {
        Post([=] { voice->mVolume = std::clamp(volume, -kLargestGain, kLargestGain); });
    }
}

void SetAudioMatrix(AudioVoice *voice, AudioVoice *bus, const f32 *gains)
{
    const u32 count = GetAudioVoiceChannels(voice) * GetAudioVoiceChannels(bus);
    if (count == 0 || !std::all_of(gains, gains + count, [](f32 gain) { return std::isfinite(gain); }))
    {
        return;
    }
    const auto set = [=](const void *copy)
    {
        AudioSend *send = FindSend(*voice, bus);
        for (u32 i = 0; send && i < count; ++i)
        {
            send->mMatrix[i] = std::clamp(static_cast<const f32 *>(copy)[i], -kLargestGain, kLargestGain);
        }
    };
    PostWithData(gains, count * sizeof(f32), set);
}

void SetAudioFilter(AudioVoice *voice, f32 factor, f32 damping)
{
    if (voice && std::isfinite(factor) && std::isfinite(damping))
    {
        Post(
            [=]
            {
                voice->mFilter.mFactor = std::clamp(factor, 0.0f, 1.0f);
                voice->mFilter.mDamping = std::clamp(damping, kLeastDamping, kLargestDamping);
            });
    }
}

void SetAudioRatio(AudioVoice *source, f32 ratio)
{
    if (source && std::isfinite(ratio))
    {
        Post([=] { source->mRatio = std::clamp(ratio, kLeastAudioRatio, kLargestAudioRatio); });
    }
}

// Sources

void StartAudioSource(AudioVoice *source)
{
    if (source)
    {
        Post([=] { source->mIsStarted = true; });
    }
}

void StopAudioSource(AudioVoice *source)
{
    if (source)
    {
        Post([=] { source->mIsStarted = false; });
    }
}

bool SubmitAudioBuffer(AudioVoice *source, const AudioBuffer &buffer)
{
    if (!source || !source->IsSource() || !buffer.mData || buffer.mBytes < source->GetFrameBytes())
    {
        return false;
    }
    const ScopedLock lock(sCallersLock);
    if (GetAudioSourceState(source).mBuffersQueued == kMostAudioBuffers)
    {
        return false;
    }
    BufferQueue &queue = source->mQueue;
    const u32 number = queue.mSubmitted.load(std::memory_order_relaxed);
    queue[number] = buffer;
    queue[number].mBytes -= buffer.mBytes % source->GetFrameBytes();
    queue.mSubmitted.store(number + 1, std::memory_order_release);
    return true;
}

AudioSourceState GetAudioSourceState(const AudioVoice *source)
{
    if (!source)
    {
        return {};
    }
    // In this order, no more have finished than were submitted.
    const u32 finished = source->mQueue.mFinished.load(std::memory_order_acquire);
    const u32 submitted = source->mQueue.mSubmitted.load(std::memory_order_acquire);
    return {submitted - finished, source->mQueue.mSamplesPlayed.load(std::memory_order_relaxed)};
}

// Effects

bool SetAudioEffects(AudioVoice *voice, MixerEffect *const *effects, u32 count)
{
    const auto prepare = [=](MixerEffect *effect) { return effect && effect->Prepare(voice->mFormat.mChannels); };
    if (!voice || count > kMostAudioEffects || !std::all_of(effects, effects + count, prepare))
    {
        DeleteEffects({effects, count});
        return false;
    }
    EffectList list;
    std::copy_n(effects, count, list.mEffects);
    list.mCount = count;

    const AudioHold hold;
    Post(
        [=]
        {
            voice->mEffects = list;
            voice->mDisabledEffects = 0;
        });
    Retire(nullptr, std::exchange(voice->mLatestEffects, list));
    return true;
}

bool SetAudioEffectData(AudioVoice *voice, u32 index, const void *data, u32 size)
{
    const AudioHold hold;
    MixerEffect *effect =
        voice && index < voice->mLatestEffects.mCount ? voice->mLatestEffects.mEffects[index] : nullptr;
    if (!effect || size != effect->GetDataSize() || size > MixerEffect::kLargestData)
    {
        return false;
    }
    PostWithData(data, size, [=](const void *copy) { effect->SetData(copy); });
    return true;
}

void EnableAudioEffect(AudioVoice *voice, u32 index, bool isOn)
{
    if (voice && index < kMostAudioEffects)
    {
        Post([=] { voice->mDisabledEffects = (voice->mDisabledEffects & ~(1u << index)) | u32(!isOn) << index; });
    }
}

// The output

/// Returns 0 if that number of channels isn't supported.
static u32 GetSpeakerMask(u32 channels)
{
    return channels == 2 ? 0x3 : channels == 6 ? 0x3F : channels == 8 ? 0x63F : 0;
}

bool OpenAudioOutput(AudioOutputKind kind, AudioOutputInfo &outInfo, u32 channels)
{
    if (sDeviceBus)
    {
        return false;
    }
    const bool hasCard = kind == AudioOutputKind::Card;
    if (hasCard)
    {
        channels = OpenCard();
    }
    sKind = kind;
    if (GetSpeakerMask(channels))
    {
        sDeviceBus = CreateVoice(AudioVoice::kDeviceRank, {kAudioRate, channels}, nullptr, false);
    }
    if (!sDeviceBus || (kind != AudioOutputKind::Memory && !StartSilentOutput(hasCard)))
    {
        CloseAudioOutput();
        return false;
    }
    if (hasCard)
    {
        StartCard();
    }
    outInfo = {channels, GetSpeakerMask(channels)};
    return true;
}

void CloseAudioOutput()
{
    CloseCard();
    StopSilentOutput();
    sDeviceBus = nullptr;
    for (TryRunChanges(); GetFirstVoice(); TryRunChanges())
    {
        DestroyAudioVoice(GetFirstVoice());
    }
    FreeRetired();
    sRetired.ClearBuffer();
}

void RenderAudio(u32 passes, f32 *outSamples)
{
    if (!sDeviceBus || sKind != AudioOutputKind::Memory)
    {
        return;
    }
    const size_t passSamples = kAudioPassFrames * sDeviceBus->mFormat.mChannels;
    for (u32 pass = 0; pass < passes; ++pass)
    {
        while (!TryMixPass(outSamples ? outSamples + pass * passSamples : nullptr))
        {
            WaitForRunningPass();
        }
    }
}

AudioVoice *GetAudioDeviceBus()
{
    return sDeviceBus;
}
}
