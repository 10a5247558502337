// A state-variable filter, of which only the low output is used. For each sample x:
//
//     low += factor * band
//     band += factor * (x - low - damping * band)
//
// The factor glides like a gain: a filter that opens at once would click.

#include "platform/audio/low_pass.h"

namespace Kovra
{
namespace
{
/// The filters of four channels.
struct LowPass4
{
    /// The second line contains the first, so that neither waits for the other.
    Float4 Step(Float4 input)
    {
        const Float4 low = mLow + mFactor * mBand;
        mBand = mFactor * (input - mLow) + mBandKept * mBand;
        mLow = low;
        return low;
    }

    /// Call it before every four frames.
    void Glide()
    {
        mFactor += mFactorStep;
        mBandKept = 1 - mFactor * (mFactor + mDamping);
    }

    Float4 mFactor = {};
    Float4 mFactorStep = {};
    Float4 mDamping = {};
    Float4 mBandKept = {};
    Float4 mLow = {};
    Float4 mBand = {};
};
}

static inline void Transpose(Float4 &a, Float4 &b, Float4 &c, Float4 &d)
{
    const Float4 abFront = __builtin_shufflevector(a, b, 0, 4, 1, 5);
    const Float4 abBack = __builtin_shufflevector(a, b, 2, 6, 3, 7);
    const Float4 cdFront = __builtin_shufflevector(c, d, 0, 4, 1, 5);
    const Float4 cdBack = __builtin_shufflevector(c, d, 2, 6, 3, 7);
    a = __builtin_shufflevector(abFront, cdFront, 0, 1, 4, 5);
    b = __builtin_shufflevector(abFront, cdFront, 2, 3, 6, 7);
    c = __builtin_shufflevector(abBack, cdBack, 0, 1, 4, 5);
    d = __builtin_shufflevector(abBack, cdBack, 2, 3, 6, 7);
}

/// Filters four frames of four channels.
[[gnu::always_inline]] static inline void FilterSquare(LowPass4 &filter, SampleBlock *lanes, u32 frame)
{
    Float4 a = lanes[0].Get4(frame);
    Float4 b = lanes[1].Get4(frame);
    Float4 c = lanes[2].Get4(frame);
    Float4 d = lanes[3].Get4(frame);
    Transpose(a, b, c, d);
    filter.Glide();
    a = filter.Step(a);
    b = filter.Step(b);
    c = filter.Step(c);
    d = filter.Step(d);
    Transpose(a, b, c, d);
    lanes[0].Set4(frame, a);
    lanes[1].Set4(frame, b);
    lanes[2].Set4(frame, c);
    lanes[3].Set4(frame, d);
}

static void FilterLanes(LowPass4 (&filters)[2], SampleBlock *lanes)
{
    // Copies, which can stay in registers.
    LowPass4 front = filters[0];
    LowPass4 back = filters[1];
    for (u32 frame = 0; frame < kAudioPassFrames; frame += 4)
    {
        FilterSquare(front, lanes, frame);
        FilterSquare(back, lanes + 4, frame);
    }
    filters[0] = front;
    filters[1] = back;
}

/// Calls visit(voice, channel, filters of the lane, index among those).
template <class Visitor>
static void VisitLanes(Span<AudioVoice *const> voices, LowPass4 (&filters)[2], Visitor visit)
{
    u32 lane = 0;
    for (AudioVoice *voice : voices)
    {
        for (u32 channel = 0; channel < voice->mFormat.mChannels; ++channel, ++lane)
        {
            visit(*voice, channel, filters[lane / 4], lane % 4);
        }
    }
}

static void LoadLane(const AudioVoice &voice, u32 channel, LowPass4 &four, u32 place)
{
    const LowPass &filter = voice.mFilter;
    four.mFactor[place] = voice.mWasHeard ? filter.mHeardFactor : filter.mFactor;
    four.mFactorStep[place] = (filter.mFactor - four.mFactor[place]) / (kAudioPassFrames / 4);
    four.mDamping[place] = filter.mDamping;

    // A filter that has overflowed restarts.
    const bool isSound = __builtin_isfinite(filter.mLow[channel] + filter.mBand[channel]);
    four.mLow[place] = isSound ? filter.mLow[channel] : 0;
    four.mBand[place] = isSound ? filter.mBand[channel] : 0;
}

static void StoreLane(AudioVoice &voice, u32 channel, const LowPass4 &four, u32 place)
{
    LowPass &filter = voice.mFilter;
    filter.mHeardFactor = filter.mFactor;
    filter.mLow[channel] = four.mLow[place];
    filter.mBand[channel] = four.mBand[place];
}

void RunLowPasses(Span<AudioVoice *const> voices, SampleBlock *lanes)
{
    LowPass4 filters[2];
    VisitLanes(voices, filters, LoadLane);
    FilterLanes(filters, lanes);
    VisitLanes(voices, filters, StoreLane);
}
}
