#pragma once

// Private to this folder.

#include "core/maths/float4.h"
#include "platform/audio/audio_output.h"

namespace Kovra
{
/// One channel of one pass.
struct alignas(16) SampleBlock
{
    f32 mSamples[kAudioPassFrames];

    f32 &operator[](u32 frame) { return mSamples[frame]; }
    const f32 &operator[](u32 frame) const { return mSamples[frame]; }

    // Four frames; the first is a multiple of 4.
    Float4 Get4(u32 frame) const { return Load4(&mSamples[frame]); }
    void Set4(u32 frame, Float4 samples) { *reinterpret_cast<Float4 *>(&mSamples[frame]) = samples; }
};

/// Adds a block multiplied by a gain that changes linearly and reaches `toGain` in the last frame.
void AddBlock(const SampleBlock &input, f32 fromGain, f32 toGain, SampleBlock &sum);

/// Both clamp the samples to kLoudestSample.
void InterleaveBlocks(const SampleBlock *blocks, u32 channels, f32 *outSamples);
void DeinterleaveBlocks(const f32 *samples, u32 channels, SampleBlock *outBlocks);
}
