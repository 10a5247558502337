#include "platform/audio/sample_block.h"

#include "platform/audio/mixer_effect.h"

namespace Kovra
{
void AddBlock(const SampleBlock &input, f32 fromGain, f32 toGain, SampleBlock &sum)
{
    if (fromGain != toGain)
    {
        // Four chains of additions, so that none waits for the one before.
        const f32 step = (toGain - fromGain) / kAudioPassFrames;
        Float4 gains[4];
        for (u32 i = 0; i < 4; ++i)
        {
            gains[i] = fromGain + (Float4{1, 2, 3, 4} + f32(4 * i)) * step;
        }
        for (u32 frame = 0; frame < kAudioPassFrames; frame += 16)
        {
#pragma GCC unroll 4
            for (u32 i = 0; i < 4; ++i)
            {
                sum.Set4(frame + 4 * i, sum.Get4(frame + 4 * i) + input.Get4(frame + 4 * i) * gains[i]);
                gains[i] += 16 * step;
            }
        }
    }
    else if (toGain != 0)
    {
#pragma GCC unroll 4
        for (u32 frame = 0; frame < kAudioPassFrames; frame += 4)
        {
            sum.Set4(frame, sum.Get4(frame) + input.Get4(frame) * toGain);
        }
    }
}

/// Applies LimitSample to four samples.
static Float4 LimitSamples(Float4 samples)
{
    const Float4 numbers = samples == samples ? samples : Float4{};
    return Min4(Max4(numbers, Splat4(-kLoudestSample)), Splat4(kLoudestSample));
}

void InterleaveBlocks(const SampleBlock *blocks, u32 channels, f32 *outSamples)
{
    for (u32 channel = 0; channel < channels; ++channel)
    {
        for (u32 frame = 0; frame < kAudioPassFrames; frame += 4)
        {
            const Float4 samples = LimitSamples(blocks[channel].Get4(frame));
            f32 *first = outSamples + frame * channels + channel;
            first[0] = samples[0];
            first[channels] = samples[1];
            first[2 * channels] = samples[2];
            first[3 * channels] = samples[3];
        }
    }
}

void DeinterleaveBlocks(const f32 *samples, u32 channels, SampleBlock *outBlocks)
{
    for (u32 channel = 0; channel < channels; ++channel)
    {
        for (u32 frame = 0; frame < kAudioPassFrames; frame += 4)
        {
            const f32 *first = samples + frame * channels + channel;
            const Float4 four = {first[0], first[channels], first[2 * channels], first[3 * channels]};
            outBlocks[channel].Set4(frame, LimitSamples(four));
        }
    }
}
}
