#include "platform/audio/mixer.h"

#include "platform/audio/low_pass.h"
#include "platform/audio/mixer_effect.h"
#include "platform/audio/resampler.h"
#include "platform/system/clock.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// Filters and echoes die away into denormal numbers, which are a hundred times slower. In this scope they are 0.
class FlushDenormals
{
#ifdef __SSE2__
public:
    FlushDenormals()
    {
        __builtin_ia32_ldmxcsr(mBefore | kFlushToZero | kDenormalsAreZero);
    }
    ~FlushDenormals()
    {
        __builtin_ia32_ldmxcsr(mBefore);
    }

private:
    static constexpr u32 kFlushToZero = 0x8000;
    static constexpr u32 kDenormalsAreZero = 0x40;
    u32 mBefore = __builtin_ia32_stmxcsr();
#endif
};

/// Sources that have been resampled and wait until there are enough to filter side by side.
struct FilterBatch
{
    SampleBlock mLanes[kFilterLanes];
    AudioVoice *mVoices[kFilterLanes];
    u32 mVoiceCount;
    u32 mLaneCount;
};
static_assert(kFilterLanes >= kMostAudioChannels);
}

constinit ChangeQueue gMixerChanges;

static std::atomic<u32> sTurn; // odd while a thread has the turn; counts up
static AudioVoice *sFirstVoice;
static FilterBatch sBatch;
static SampleBlock sUnfiltered[kMostAudioChannels];
static f32 sInterleaved[kAudioPassFrames * kMostAudioChannels];

// The graph

void LinkVoice(AudioVoice &voice)
{
    AudioVoice **link = &sFirstVoice;
    while (*link && (*link)->mRank <= voice.mRank)
    {
        link = &(*link)->mNext;
    }
    voice.mNext = *link;
    *link = &voice;
}

void UnlinkVoice(AudioVoice &voice)
{
    // Only voices that run earlier can send to it.
    AudioVoice **link = &sFirstVoice;
    for (; *link != &voice; link = &(*link)->mNext)
    {
        AudioVoice &earlier = **link;
        if (AudioSend *send = voice.IsSource() ? nullptr : FindSend(earlier, &voice))
        {
            *send = earlier.mSends[--earlier.mSendCount];
        }
    }
    *link = voice.mNext;
}

AudioVoice *GetFirstVoice()
{
    return sFirstVoice;
}

AudioSend *FindSend(AudioVoice &voice, const AudioVoice *bus)
{
    for (AudioSend &send : Span(voice.mSends, voice.mSendCount))
    {
        if (send.mBus == bus)
        {
            return &send;
        }
    }
    return nullptr;
}

static f32 GetDefaultGain(u32 input, u32 inputCount, u32 output, u32 outputCount)
{
    if (outputCount == 1)
    {
        return 1 / f32(inputCount);
    }
    return output == input || (inputCount == 1 && output == 1) ? 1 : 0;
}

static void AddSend(AudioVoice &voice, AudioVoice &bus)
{
    AudioSend &send = voice.mSends[voice.mSendCount++];
    send.mBus = &bus;
    const u32 inputCount = voice.mFormat.mChannels;
    const u32 outputCount = bus.mFormat.mChannels;
    for (u32 i = 0; i < inputCount * outputCount; ++i)
    {
        send.mMatrix[i] = GetDefaultGain(i % inputCount, inputCount, i / inputCount, outputCount);
        send.mHeardGains[i] = 0;
    }
}

void ReplaceSends(AudioVoice &voice, Span<AudioVoice *const> buses)
{
    const auto isDropped = [&](const AudioSend &send) { return !std::count(buses.begin(), buses.end(), send.mBus); };
    voice.mSendCount = u32(std::remove_if(voice.mSends, voice.mSends + voice.mSendCount, isDropped) - voice.mSends);
    for (AudioVoice *bus : buses)
    {
        if (bus && !FindSend(voice, bus))
        {
            AddSend(voice, *bus);
        }
    }
}

// A pass

static void RunEffects(AudioVoice &voice, SampleBlock *blocks)
{
    const u32 channels = voice.mFormat.mChannels;
    for (u32 i = 0; i < voice.mEffects.mCount; ++i)
    {
        if (!(voice.mDisabledEffects >> i & 1))
        {
            InterleaveBlocks(blocks, channels, sInterleaved);
            voice.mEffects.mEffects[i]->ProcessSamples(sInterleaved, channels);
            DeinterleaveBlocks(sInterleaved, channels, blocks);
        }
    }
}

static void AddToSends(AudioVoice &voice, const SampleBlock *blocks)
{
    const u32 inputCount = voice.mFormat.mChannels;
    for (AudioSend &send : Span(voice.mSends, voice.mSendCount))
    {
        u32 i = 0;
        for (SampleBlock &sum : Span(send.mBus->mInput, send.mBus->mFormat.mChannels))
        {
            for (u32 input = 0; input < inputCount; ++input, ++i)
            {
                const f32 gain = send.mMatrix[i] * voice.mVolume;
                AddBlock(blocks[input], voice.mWasHeard ? send.mHeardGains[i] : gain, gain, sum);
                send.mHeardGains[i] = gain;
            }
        }
    }
    voice.mWasHeard = true;
}

/// Runs all that comes after the filter.
static void FinishVoice(AudioVoice &voice, SampleBlock *blocks)
{
    RunEffects(voice, blocks);
    AddToSends(voice, blocks);
}

static void FinishBatch()
{
    const Span<AudioVoice *const> voices(sBatch.mVoices, sBatch.mVoiceCount);
    if (voices.IsEmpty())
    {
        return;
    }
    RunLowPasses(voices, sBatch.mLanes);
    SampleBlock *blocks = sBatch.mLanes;
    for (AudioVoice *voice : voices)
    {
        FinishVoice(*voice, blocks);
        blocks += voice->mFormat.mChannels;
    }
    sBatch.mVoiceCount = 0;
    sBatch.mLaneCount = 0;
}

/// Returns where the voice's channels go if it joins the batch next.
static SampleBlock *MakeRoomInBatch(const AudioVoice &voice)
{
    if (sBatch.mLaneCount + voice.mFormat.mChannels > kFilterLanes)
    {
        FinishBatch();
    }
    return sBatch.mLanes + sBatch.mLaneCount;
}

static void JoinBatch(AudioVoice &voice)
{
    sBatch.mVoices[sBatch.mVoiceCount++] = &voice;
    sBatch.mLaneCount += voice.mFormat.mChannels;
}

static void RunSource(AudioVoice &source)
{
    if (!source.mIsStarted || source.mIsDestroyed.IsSet() ||
        !ResampleSource(source, source.mHasFilter ? MakeRoomInBatch(source) : sUnfiltered))
    {
        source.mWasHeard = false;
    }
    else if (source.mHasFilter)
    {
        JoinBatch(source);
    }
    else
    {
        FinishVoice(source, sUnfiltered);
    }
}

static void RunBus(AudioVoice &bus)
{
    if (bus.mHasFilter)
    {
        std::copy_n(bus.mInput, bus.mFormat.mChannels, MakeRoomInBatch(bus));
        JoinBatch(bus);
        FinishBatch();
    }
    else
    {
        FinishVoice(bus, bus.mInput);
    }
}

static void WriteOutput(const AudioVoice &device, f32 *outSamples)
{
    InterleaveBlocks(device.mInput, device.mFormat.mChannels, outSamples);
    for (f32 &sample : Span(outSamples, kAudioPassFrames * device.mFormat.mChannels))
    {
        sample = std::clamp(sample * device.mVolume, -1.0f, 1.0f);
    }
}

static void MixPass(f32 *outSamples)
{
    [[maybe_unused]] const FlushDenormals flushDenormals;
    gMixerChanges.RunChanges();

    AudioVoice *voice = sFirstVoice;
    for (; voice && voice->IsSource(); voice = voice->mNext)
    {
        RunSource(*voice);
    }
    FinishBatch();

    for (; voice; voice = voice->mNext)
    {
        if (!voice->mIsDestroyed.IsSet())
        {
            RunBus(*voice);
        }
        if (voice->mRank == AudioVoice::kDeviceRank && outSamples)
        {
            WriteOutput(*voice, outSamples);
        }
        std::fill_n(voice->mInput, voice->mFormat.mChannels, SampleBlock{});
    }
}

// The turn. It is in one order with the voices' mIsDestroyed: either a pass sees the flag, or the thread that set it
// sees the pass.

static bool TryTakeTurn()
{
    u32 free = sTurn.load() & ~1u;
    return sTurn.compare_exchange_strong(free, free + 1);
}

static void EndTurn()
{
    ++sTurn;
}

bool TryMixPass(f32 *outSamples)
{
    if (!TryTakeTurn())
    {
        return false;
    }
    MixPass(outSamples);
    EndTurn();
    return true;
}

void TryRunChanges()
{
    if (TryTakeTurn())
    {
        gMixerChanges.RunChanges();
        EndTurn();
    }
}

void WaitForRunningPass()
{
    constexpr u32 kPauseMicroseconds = 20;
    const u32 turn = sTurn.load();
    while (turn & 1 && sTurn.load() == turn)
    {
        SleepSystemThread(kPauseMicroseconds);
    }
}
}
