// Linear interpolation. A pass first looks at all frames that it needs as one piece, then moves on by those that it has
// used up. So the inner loop knows nothing of buffers, and the seam of a loop or of two buffers is like any other
// place.

#include "platform/audio/resampler.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
using Int4 = i32 __attribute__((vector_size(16)));
using Word4 = u32 __attribute__((vector_size(16)));

// Places and steps are frames with a fraction of so many bits.
static constexpr u32 kFractionBits = 32;

static constexpr u32 kMostFramesOfPass =
    u32(kAudioPassFrames * kLargestAudioRatio) * kHighestAudioSourceRate / kAudioRate + 3;

/// Holds the frames of a pass that don't lie in one buffer.
static u8 sJoinedFrames[kMostFramesOfPass * kMostAudioChannels * sizeof(i16)];

/// Returns the next `count` frames, from the buffers before number `end`.
static const u8 *PeekFrames(AudioVoice &source, u32 end, u32 count)
{
    BufferQueue &queue = source.mQueue;
    const u32 frameBytes = source.GetFrameBytes();
    const u32 size = count * frameBytes;
    u32 number = queue.mFinished.load(std::memory_order_relaxed);
    u32 offset = queue.mFrame * frameBytes;
    if (queue[number].mBytes - offset >= size)
    {
        return static_cast<const u8 *>(queue[number].mData) + offset;
    }

    u32 joined = 0;
    while (joined < size && number != end)
    {
        const AudioBuffer &buffer = queue[number];
        const u32 piece = std::min(buffer.mBytes - offset, size - joined);
        std::memcpy(sJoinedFrames + joined, static_cast<const u8 *>(buffer.mData) + offset, piece);
        joined += piece;
        offset = 0;
        number += buffer.mLoops ? 0 : 1;
    }
    std::memset(sJoinedFrames + joined, 0, size - joined);
    return sJoinedFrames;
}

void FinishBuffer(AudioVoice &source)
{
    BufferQueue &queue = source.mQueue;
    const u32 number = queue.mFinished.load(std::memory_order_relaxed);
    void *context = queue[number].mContext; // the next line gives the buffer's place away
    queue.mFinished.store(number + 1, std::memory_order_release);
    queue.mFrame = 0;
    queue.mIsStartReported = false;
    if (source.mEvents)
    {
        source.mEvents->OnBufferEnd(context);
    }
}

static void ConsumeFrames(AudioVoice &source, u32 end, u32 count)
{
    BufferQueue &queue = source.mQueue;
    for (u32 number = queue.mFinished.load(std::memory_order_relaxed); number != end; ++number)
    {
        const AudioBuffer &buffer = queue[number];
        if (!queue.mIsStartReported && source.mEvents)
        {
            source.mEvents->OnBufferStart(buffer.mContext);
        }
        queue.mIsStartReported = true;

        const u32 length = buffer.mBytes / source.GetFrameBytes();
        const u32 used = buffer.mLoops ? count : std::min(count, length - queue.mFrame);
        queue.mSamplesPlayed.fetch_add(used, std::memory_order_relaxed);
        queue.mFrame += used;
        count -= used;
        if (buffer.mLoops || queue.mFrame < length)
        {
            queue.mFrame %= length;
            return;
        }
        FinishBuffer(source);
    }
    queue.mFraction = 0; // what is submitted next begins with its first sample
}

/// Returns a sample in the low half, and that of the next frame in the high half.
template <bool kIsMono>
static u32 LoadNeighbours(const u8 *samples, u32 frameBytes, u64 place)
{
    if constexpr (kIsMono)
    {
        u32 pair;
        std::memcpy(&pair, samples + (place >> kFractionBits) * sizeof(i16), sizeof(pair));
        return pair;
    }
    const u8 *frame = samples + (place >> kFractionBits) * frameBytes;
    u16 first;
    u16 second;
    std::memcpy(&first, frame, sizeof(first));
    std::memcpy(&second, frame + frameBytes, sizeof(second));
    return first | u32(second) << 16;
}

template <bool kIsMono>
static void Interpolate(const u8 *samples, u32 frameBytes, u64 place, u64 step, SampleBlock &out)
{
    // Fractions overflow when the frame changes, so they need no masking.
    Word4 fractions = u32(place) + Word4{0, 1, 2, 3} * u32(step);
    for (u32 frame = 0; frame < kAudioPassFrames; frame += 4)
    {
        const Word4 pairs = {LoadNeighbours<kIsMono>(samples, frameBytes, place),
                             LoadNeighbours<kIsMono>(samples, frameBytes, place + step),
                             LoadNeighbours<kIsMono>(samples, frameBytes, place + 2 * step),
                             LoadNeighbours<kIsMono>(samples, frameBytes, place + 3 * step)};
        const Float4 first = __builtin_convertvector(Int4(pairs << 16) >> 16, Float4);
        const Float4 second = __builtin_convertvector(Int4(pairs) >> 16, Float4);
        const Float4 weight = __builtin_convertvector(Int4(fractions >> 8), Float4) * 0x1p-24f;
        out.Set4(frame, (first + (second - first) * weight) * 0x1p-15f);
        place += 4 * step;
        fractions += u32(4 * step);
    }
}

bool ResampleSource(AudioVoice &source, SampleBlock *outChannels)
{
    BufferQueue &queue = source.mQueue;
    const u32 end = queue.mSubmitted.load(std::memory_order_acquire);
    if (end == queue.mFinished.load(std::memory_order_relaxed))
    {
        return false;
    }

    // Rounded up, so that a second at any rate uses up all its frames.
    const f64 exactStep = f64(source.mRatio) * source.mFormat.mRate / kAudioRate * f64(1ull << kFractionBits);
    const u64 step = u64(__builtin_ceil(exactStep));
    const u64 start = queue.mFraction;
    const u64 last = start + (kAudioPassFrames - 1) * step;
    const u8 *frames = PeekFrames(source, end, u32(last >> kFractionBits) + 2);
    const auto interpolate = source.mFormat.mChannels == 1 ? Interpolate<true> : Interpolate<false>;
    for (u32 channel = 0; channel < source.mFormat.mChannels; ++channel)
    {
        interpolate(frames + channel * sizeof(i16), source.GetFrameBytes(), start, step, outChannels[channel]);
    }

    queue.mFraction = u32(last + step);
    ConsumeFrames(source, end, u32((last + step) >> kFractionBits));
    return true;
}
}
