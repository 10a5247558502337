#pragma once

// The parts of a voice. Private to this folder.

#include "core/threads/flag.h"
#include "platform/audio/sample_block.h"

#include <atomic>

namespace Kovra
{
struct AudioSend
{
    AudioVoice *mBus = nullptr;
    f32 mMatrix[kMostAudioChannels * kMostAudioChannels];
    f32 mHeardGains[kMostAudioChannels * kMostAudioChannels]; // matrix times volume at the end of the last pass
};

struct LowPass
{
    f32 mFactor = 1;
    f32 mHeardFactor = 1; // at the end of the last pass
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
    std::atomic<u32> mSubmitted = 0; // both are totals that are never reset
    std::atomic<u32> mFinished = 0;
    std::atomic<u64> mSamplesPlayed = 0;

    // The sound thread's position in the first buffer.
    u32 mFrame = 0;
    u32 mFraction = 0; // of a frame, in 1 / 2^32
    bool mIsStartReported = false;

    AudioBuffer &operator[](u32 number) { return mBuffers[number % kMostAudioBuffers]; }
};

struct AudioVoice
{
    // Voices run in ascending order of rank.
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
    SampleBlock *mInput = nullptr; // of a bus: the sum of all sends to it, a block for each channel. Owned

    /// Bypasses the queue of changes: passes that start later don't run the voice.
    Flag mIsDestroyed;

    // Used by the sound thread; callers change them through the queue.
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

    /// Used by callers under their lock: the state of mEffects after the queue has run. Owned.
    EffectList mLatestEffects;

    BufferQueue mQueue;
};
}
