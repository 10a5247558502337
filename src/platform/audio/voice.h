#pragma once

// What a voice is made of. Private to this folder.

#include "core/threads/flag.h"
#include "platform/audio/sample_block.h"

#include <atomic>

namespace Kovra
{
struct AudioSend
{
    AudioVoice *mBus = nullptr;
    f32 mMatrix[kMostAudioChannels * kMostAudioChannels];
    f32 mHeardGains[kMostAudioChannels * kMostAudioChannels]; // matrix times volume, as the last pass ended
};

struct LowPass
{
    f32 mFactor = 1;
    f32 mHeardFactor = 1; // as the last pass ended
    f32 mDamping = 1;
    f32 mLow[kMostAudioChannels] = {}; // the two integrators of each channel
    f32 mBand[kMostAudioChannels] = {};
};

struct EffectList
{
    MixerEffect *mEffects[kMostAudioEffects] = {};
    u32 mCount = 0;
};

/// The buffers of a source: a ring that callers fill, one at a time, and the sound thread empties.
struct BufferQueue
{
    AudioBuffer mBuffers[kMostAudioBuffers];
    std::atomic<u32> mSubmitted = 0; // both count on for ever
    std::atomic<u32> mFinished = 0;
    std::atomic<u64> mSamplesPlayed = 0;

    // The sound thread's place in the first buffer.
    u32 mFrame = 0;
    u32 mFraction = 0; // of a frame, in 1 / 2^32
    bool mIsStartReported = false;

    AudioBuffer &operator[](u32 number) { return mBuffers[number % kMostAudioBuffers]; }
};

struct AudioVoice
{
    // Voices run by rising rank.
    static constexpr u32 kSourceRank = 0;
    static constexpr u32 kFirstBusRank = 1;
    static constexpr u32 kDeviceRank = kFirstBusRank + kLastAudioStage + 1;

    bool IsSource() const { return mRank == kSourceRank; }
    u32 GetFrameBytes() const { return mFormat.mChannels * u32(sizeof(i16)); }

    // Fixed at creation.
    u32 mRank = kSourceRank;
    AudioFormat mFormat;
    bool mHasFilter = false;
    AudioSourceEvents *mEvents = nullptr;
    SampleBlock *mInput = nullptr; // of a bus: the sum of what is sent to it, a block for each channel. Owned

    /// Set ahead of the queue of changes: no pass that begins afterwards runs the voice.
    Flag mIsDestroyed;

    // The sound thread's; callers change them through the queue.
    AudioVoice *mNext = nullptr;
    bool mIsStarted = false;
    bool mWasHeard = false; // in the last pass; only then do gains glide
    f32 mVolume = 1;
    f32 mRatio = 1;
    LowPass mFilter;
    EffectList mEffects;
    u32 mDisabledEffects = 0; // a bit for each
    u32 mSendCount = 0;
    AudioSend mSends[kMostAudioSends];

    /// The callers', under their lock: what mEffects will be once the queue has run. Owned.
    EffectList mLatestEffects;

    BufferQueue mQueue;
};
}
