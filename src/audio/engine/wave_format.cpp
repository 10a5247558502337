/*
 * Reads and writes RIFF wave files and converts between 16-bit samples and ADPCM. Reading takes in
 * the format and then loads the samples or stops in front of them. FindWhyUnplayable has to accept
 * a format before its frames are counted or decoded, because that code divides by the format's
 * fields and uses them as indices. Encoder and decoder advance the same AdpcmChannel, so both go
 * through the same predictions and step sizes. Some formats without a decoder are still recognised
 * when read, so that a reason can be given.
 */
#include "audio/engine/wave_format.h"

#include "core/memory/aligned.h"
#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <vector>

namespace Kovra
{
namespace
{
constexpr u32 kPlainFormatSize = 16;
constexpr u32 kMostChannels = 8;
constexpr u32 kHighestSampleRate = 200'000;

// Places in WaveFormat::mExtra.
constexpr u32 kAdpcmBlockFrames = 0;
constexpr u32 kAdpcmPredictorCount = 1;
constexpr u32 kAdpcmPredictors = 2;
constexpr u32 kSpeakerMask = 1; // two words
constexpr u32 kSubFormat = 3;   // eight words

// A block of ADPCM begins, for each channel, with the number of a predictor, the step size and two whole samples. Each
// further sample is half a byte: by how many steps it differs from what the predictor makes of the two before it.
constexpr u32 kAdpcmHeaderBytes = 7;
// Weights of the last sample and the one before it, in 256ths. {256, 0} repeats the last sample,
// and {512, -256} continues a straight line: after 90 and 100 it predicts 110.
constexpr i16 kUsualPredictors[7][2] = {{256, 0}, {512, -256}, {0, 0}, {192, 64}, {240, 0}, {460, -208}, {392, -232}};
// Keeps the step size above 0, as the encoder divides by it.
constexpr i32 kLeastStep = 16;

struct AdpcmChannel
{
    // Weights from a file can be any 16-bit numbers, and the sum of two such products may not fit
    // 32 bits, hence the i64.
    i32 Predict() const { return static_cast<i32>((i64{mLast} * mWeights[0] + i64{mBeforeLast} * mWeights[1]) >> 8); }

    /// `steps`: -8 to 7.
    i16 Advance(i32 steps)
    {
        // Factors in 256ths, by the low four bits of `steps`, so -8 to -1 are found at 8 to 15.
        // Small steps shrink the step size to about 0.9 of it, and -8 triples it.
        static constexpr i32 kGrowth[16] = {
            230, 230, 230, 230, 307, 409, 512, 614, 768, 614, 512, 409, 307, 230, 230, 230};
        // The largest step size whose product with the largest factor, 768, still fits an i32.
        constexpr i32 kLargestStep = INT32_MAX / 768; // only damaged data gets there
        const i32 sample = std::clamp(Predict() + steps * mStep, -32768, 32767);
        mBeforeLast = mLast;
        mLast = sample;
        // From a step size of 16, `steps` = 7 moves the sample by 112 from the prediction, and the
        // next step size is 16 * 614 >> 8 = 38.
        mStep = std::clamp(mStep * kGrowth[steps & 15] >> 8, kLeastStep, kLargestStep);
        return static_cast<i16>(sample);
    }

    i32 mWeights[2];
    i32 mStep;
    i32 mLast;
    i32 mBeforeLast;
};
}

WaveFormat MakePcmFormat(u32 channels, u32 sampleRate)
{
    return {WaveTag::Pcm, u16(channels), sampleRate, sampleRate * channels * 2, u16(channels * 2), 16};
}

static u32 CountAdpcmFrames(u32 channels, u32 blockBytes)
{
    const u32 header = kAdpcmHeaderBytes * channels;
    // The two whole samples in the header are frames too. A mono block of 256 bytes has 2 + 249 *
    // 2 = 500 frames, and so has a stereo block of 512. Less than a header holds none.
    return blockBytes < header ? 0 : 2 + (blockBytes - header) * 2 / channels;
}

WaveFormat MakeAdpcmFormat(u32 channels, u32 sampleRate, u32 blockAlign)
{
    // `blockAlign` must have room for the header, 7 bytes for each channel; otherwise this is 0,
    // and the next line divides by it.
    const u32 frames = CountAdpcmFrames(channels, blockAlign);
    WaveFormat format = {WaveTag::Adpcm, u16(channels), sampleRate, sampleRate * blockAlign / frames, u16(blockAlign)};
    format.mBitsPerSample = 4;
    // The two counts take 4 bytes and the seven pairs 28, which makes 32.
    format.mExtraSize = 4 + sizeof(kUsualPredictors);
    format.mExtra[kAdpcmBlockFrames] = u16(frames);
    format.mExtra[kAdpcmPredictorCount] = u16(std::size(kUsualPredictors));
    std::memcpy(&format.mExtra[kAdpcmPredictors], kUsualPredictors, sizeof(kUsualPredictors));
    return format;
}

static bool IsKnownFormat(const WaveFormat &format, u32 size)
{
    static constexpr u16 kPcmSubFormat[8] = {1, 0, 0, 0x10, 0x80, 0xAA00, 0x3800, 0x719B};
    constexpr u16 kStereo = 0x3, kFivePointOne = 0x3F;
    const u16 *extra = format.mExtra;
    switch (format.mTag)
    {
    case WaveTag::Pcm:
        return format.mBitsPerSample == 16;
    case WaveTag::Adpcm:
        // 16 plain bytes, the extra size in 2, two counts in 4, and 4 for each predictor: 50 with
        // seven of them. As ReadWaveFormat limits the size to that of WaveFormat, the stated
        // predictors all lie inside mExtra.
        return size == 22 + 4u * extra[kAdpcmPredictorCount];
    case WaveTag::Wma2:
    case WaveTag::Wma3:
        return true;
    case WaveTag::Xma2:
        return size == sizeof(WaveFormat);
    case WaveTag::Extensible:
        return format.mBitsPerSample == 16 && extra[kSpeakerMask + 1] == 0 &&
               (extra[kSpeakerMask] == kStereo || extra[kSpeakerMask] == kFivePointOne) &&
               std::memcmp(&extra[kSubFormat], kPcmSubFormat, sizeof(kPcmSubFormat)) == 0;
    default:
        return false;
    }
}

static bool ReadWaveFormat(Stream &stream, u32 size, WaveFormat &outFormat)
{
    // A part may be shorter than the struct; what it leaves out, such as the extra size in a plain
    // PCM format of 16 bytes, stays 0.
    outFormat = {};
    return size <= sizeof(WaveFormat) && ReadStreamBytes(stream, size, &outFormat) && IsKnownFormat(outFormat, size);
}

static bool ReadWaveData(Stream &stream, u32 size, void *&outData)
{
    // Whatever the pointer holds on entry is freed, so it must be null or come from AllocHeap. If
    // a second data part turns up before the format, it replaces the first. After a failed read
    // the buffer stays with the caller.
    FreeHeap(outData);
    outData = size > 0 ? AllocHeap(size) : nullptr;
    return size == 0 || (outData && ReadStreamBytes(stream, size, outData));
}

bool ReadRiffWave(Stream &stream, RiffWave &outWave, void **outData)
{
    outWave = {};
    const u32 start = stream.GetPosition();
    const u32 tag = ReadStreamU32(stream);
    // The stated size doesn't count the tag and itself, hence the 8. The sum is 64 bits wide, as a
    // damaged size could wrap around in 32.
    const u64 end = u64{start} + 8 + ReadStreamU32(stream);
    const u32 form = ReadStreamU32(stream);
    if (tag != ChunkCode("RIFF") || (form != ChunkCode("WAVE") && form != ChunkCode("XWMA")))
    {
        return false;
    }

    // Parts of an odd size have no byte of padding behind them. Who has format and samples needs nothing else.
    bool hasFormat = false, hasData = false;
    while (!(hasFormat && hasData) && stream.GetPosition() < end)
    {
        const u32 id = ReadStreamU32(stream);
        const u32 size = ReadStreamCount(stream, 1);
        if (stream.HasFailed() || id == ChunkCode("XMA2"))
        {
            return false;
        }
        if (id == ChunkCode("fmt "))
        {
            hasFormat = ReadWaveFormat(stream, size, outWave.mFormat);
            if (!hasFormat)
            {
                return false;
            }
        }
        else if (id == ChunkCode("data"))
        {
            outWave.mDataSize = size;
            // Without `outData` the loop ends with the stream at the first sample, so the caller
            // can read on from there. The format must then come before the data. With `outData`
            // either order works.
            hasData = outData ? ReadWaveData(stream, size, *outData) : hasFormat;
            if (!hasData)
            {
                return false;
            }
        }
        else
        {
            SkipStreamBytes(stream, size);
        }
    }
    return hasFormat && hasData;
}

const char *FindWhyUnplayable(const WaveFormat &format)
{
    if (format.mTag == WaveTag::Xma2)
    {
        return "there is no decoder for XMA2";
    }
    if (format.mTag == WaveTag::Wma2 || format.mTag == WaveTag::Wma3)
    {
        return "there is no decoder for xWMA";
    }
    const bool isAdpcm = format.mTag == WaveTag::Adpcm;
    if (!isAdpcm && format.mBitsPerSample != 16)
    {
        return "its samples don't have 16 bits";
    }
    // ADPCM stops at two channels because DecodeAdpcmBlock has two states. Zero channels must be
    // turned away before the ADPCM check below, which divides by the number.
    if (format.mChannels == 0 || format.mChannels > (isAdpcm ? 2 : kMostChannels))
    {
        return "wrong number of channels";
    }
    if (format.mSampleRate == 0 || format.mSampleRate > kHighestSampleRate)
    {
        return "wrong sample rate";
    }
    // The decoder subtracts 1 from the number of predictors and 2 from the frames, both unsigned,
    // so smaller values would wrap around.
    if (isAdpcm && (format.mExtra[kAdpcmPredictorCount] == 0 || GetWaveBlockFrames(format) < 2))
    {
        return "wrong layout of its ADPCM blocks";
    }
    return nullptr;
}

u32 GetWaveBlockBytes(const WaveFormat &format)
{
    return format.mTag == WaveTag::Adpcm ? format.mBlockAlign : format.mChannels * 2u;
}

u32 GetWaveBlockFrames(const WaveFormat &format)
{
    return format.mTag == WaveTag::Adpcm
               ? std::min<u32>(format.mExtra[kAdpcmBlockFrames], CountAdpcmFrames(format.mChannels, format.mBlockAlign))
               : 1;
}

u32 CountWaveFrames(const WaveFormat &format, u32 bytes)
{
    const u32 blockBytes = GetWaveBlockBytes(format);
    const u32 blockFrames = GetWaveBlockFrames(format);
    // The last ADPCM block may be short. With mono blocks of 256 bytes and 500 frames, 600 bytes
    // are two blocks and 88 bytes: 1000 + 2 + 81 * 2 = 1164 frames. In PCM an incomplete frame at
    // the end is dropped.
    const u32 rest = format.mTag == WaveTag::Adpcm ? CountAdpcmFrames(format.mChannels, bytes % blockBytes) : 0;
    return bytes / blockBytes * blockFrames + std::min(rest, blockFrames);
}

static i16 LoadSample(const u8 *bytes)
{
    // Puts the little-endian bytes together one by one, so the address may be odd.
    return static_cast<i16>(bytes[0] | bytes[1] << 8);
}

static void DecodeAdpcmBlock(const WaveFormat &format, const u8 *block, u32 frames, i16 *out)
{
    const u32 channels = format.mChannels;
    AdpcmChannel states[2];
    for (u32 channel = 0; channel < channels; ++channel)
    {
        // A predictor number beyond the table, as in damaged data, becomes the last one.
        const u32 predictor = std::min<u32>(block[channel], format.mExtra[kAdpcmPredictorCount] - 1u);
        const u16 *weights = &format.mExtra[kAdpcmPredictors + 2 * predictor];
        // The words are grouped by kind, then by channel. In stereo the predictors are bytes 0 and
        // 1, the step sizes begin at 2, the last samples at 6 and those before them at 10. The
        // right channel thus reads at 4, 8 and 12.
        const u8 *words = block + channels + 2 * channel;
        states[channel] = {{i16(weights[0]), i16(weights[1])},
                           LoadSample(words),
                           LoadSample(words + 2 * channels),
                           LoadSample(words + 4 * channels)};
        // The header has the later sample first, but the older one is frame 0.
        out[channel] = i16(states[channel].mBeforeLast);
        out[channels + channel] = i16(states[channel].mLast);
    }

    // The high half of a byte comes first; with two channels it is the left one.
    const u8 *bytes = block + kAdpcmHeaderBytes * channels;
    out += 2 * channels;
    for (u32 index = 0; index < (frames - 2) * channels; ++index)
    {
        // Moves the wanted half to the top of an i8, so that shifting back extends its sign. 0x9C
        // gives -7 at an even index, and at an odd one 0xC0 >> 4 = -4.
        const i32 steps = i8(bytes[index / 2] << (index & 1) * 4) >> 4;
        out[index] = states[index & (channels - 1)].Advance(steps);
    }
}

void DecodeWave(const WaveFormat &format, Span<const u8> data, i16 *outSamples)
{
    const u32 frames = CountWaveFrames(format, data.mCount);
    if (format.mTag != WaveTag::Adpcm)
    {
        // Copies whole frames; `outSamples` needs room for all that CountWaveFrames returns, times
        // the channels.
        std::copy_n(data.mData, frames * GetWaveBlockBytes(format), reinterpret_cast<u8 *>(outSamples));
        return;
    }
    const u32 blockFrames = GetWaveBlockFrames(format);
    for (u32 done = 0; done < frames; done += blockFrames)
    {
        // Blocks lie mBlockAlign bytes apart, even if the format states fewer frames than fit into
        // one.
        const u8 *block = data.mData + done / blockFrames * format.mBlockAlign;
        DecodeAdpcmBlock(format, block, std::min(blockFrames, frames - done), outSamples + done * format.mChannels);
    }
}

namespace
{
/// One channel of a block as one of the predictors makes it.
struct EncodedChannel
{
    u8 mPredictor = 0;
    AdpcmChannel mStart; // before the third frame
    std::vector<u8> mSteps;
    // Starts out infinite, so the first predictor tried is accepted.
    f64 mError = HUGE_VAL; // the sum of its squares
};
}

/// Gives up where it isn't better than the other any more. `sampleAt`: by the frame.
template <class SampleAt>
static EncodedChannel EncodeChannel(u8 predictor, u32 frames, const EncodedChannel &other, SampleAt &&sampleAt)
{
    EncodedChannel result = {.mPredictor = predictor, .mError = 0};
    AdpcmChannel state = {
        {kUsualPredictors[predictor][0], kUsualPredictors[predictor][1]}, 0, sampleAt(1), sampleAt(0)};
    // A quarter of the first miss, so a miss of 400 starts with a step size of 100 and needs 4
    // steps. The upper limit keeps it within the signed word in the header.
    state.mStep = std::clamp(std::abs(sampleAt(2) - state.Predict()) / 4, kLeastStep, 32767);
    result.mStart = state;
    for (u32 frame = 2; frame < frames && result.mError < other.mError; ++frame)
    {
        const i32 error = sampleAt(frame) - state.Predict();
        // Adds half a step away from zero, because the division cuts off: with a step size of 16,
        // an error of 40 gives 48 / 16 = 3, and -40 gives -3. The clamp keeps it within four bits.
        const i32 steps = std::clamp((error + (error < 0 ? -state.mStep : state.mStep) / 2) / state.mStep, -8, 7);
        // Advances the state just as the decoder will, so the next prediction starts from the
        // decoded sample and the errors don't build up unnoticed.
        const f64 missed = sampleAt(frame) - state.Advance(steps);
        result.mError += missed * missed;
        result.mSteps.push_back(steps & 15);
    }
    return result;
}

/// Encodes each channel with the predictor that gives the smallest error.
static void WriteAdpcmBlock(Stream &stream, u32 channels, Span<const i16> samples, u32 frames)
{
    EncodedChannel best[2];
    for (u32 channel = 0; channel < channels; ++channel)
    {
        const auto sampleAt = [&](u32 frame) -> i32
        {
            const u32 index = frame * channels + channel;
            // Beyond the end there is silence. A block of a single frame needs this too, as its
            // header still has two samples.
            return index < samples.mCount ? samples[index] : 0;
        };
        for (u8 predictor = 0; predictor < std::size(kUsualPredictors); ++predictor)
        {
            EncodedChannel encoded = EncodeChannel(predictor, frames, best[channel], sampleAt);
            // An attempt that was given up has at least the error of the best one, so its
            // incomplete steps are never kept.
            if (encoded.mError < best[channel].mError)
            {
                best[channel] = std::move(encoded);
            }
        }
        WriteStreamU8(stream, best[channel].mPredictor);
    }
    // The order has to match the offsets at which DecodeAdpcmBlock reads these words.
    for (i32 AdpcmChannel::*word : {&AdpcmChannel::mStep, &AdpcmChannel::mLast, &AdpcmChannel::mBeforeLast})
    {
        for (u32 channel = 0; channel < channels; ++channel)
        {
            WriteStreamU16(stream, u16(best[channel].mStart.*word));
        }
    }
    const auto stepAt = [&](u32 index) -> u32
    {
        const std::vector<u8> &steps = best[index % channels].mSteps;
        // Fills the second half of the last byte in mono. Five frames have three steps in two
        // bytes, which the decoder counts as six frames.
        return index / channels < steps.size() ? steps[index / channels] : 0;
    };
    // `frames` is unsigned, so the subtraction must not run with fewer than two.
    for (u32 index = 0; frames > 2 && index < (frames - 2) * channels; index += 2)
    {
        WriteStreamU8(stream, u8(stepAt(index) << 4 | stepAt(index + 1)));
    }
}

/// Makes the last block only as long as necessary.
static void WriteAdpcm(Stream &stream, const WaveFormat &format, Span<const i16> samples)
{
    const u32 blockSamples = GetWaveBlockFrames(format) * format.mChannels;
    for (u32 done = 0; done < samples.mCount; done += blockSamples)
    {
        const u32 count = std::min(blockSamples, samples.mCount - done);
        WriteAdpcmBlock(stream, format.mChannels, {samples.mData + done, count}, count / format.mChannels);
    }
}

/// Enters what has been written since `start` into the word before it.
static void EnterSize(Stream &stream, u32 start)
{
    const u32 size = stream.GetPosition() - start;
    if (stream.WriteAt(4, &size, start - 4) != 4)
    {
        stream.Fail("a wave's size can't be entered");
    }
}

static u32 BeginRiffPart(Stream &stream, u32 id)
{
    // Returns the position behind a size of 0, which EnterSize later replaces once the part's
    // content is written.
    WriteStreamU32(stream, id);
    WriteStreamU32(stream, 0);
    return stream.GetPosition();
}

void WriteRiffWave(Stream &stream, const WaveFormat &format, Span<const i16> samples)
{
    const u32 file = BeginRiffPart(stream, ChunkCode("RIFF"));
    WriteStreamU32(stream, ChunkCode("WAVE"));

    const u32 formatPart = BeginRiffPart(stream, ChunkCode("fmt "));
    // Plain PCM leaves out the extra size. ADPCM from MakeAdpcmFormat takes 16 + 2 + 32 = 50
    // bytes, the size that IsKnownFormat demands for seven predictors.
    const u32 formatSize = format.mTag == WaveTag::Pcm ? kPlainFormatSize : kPlainFormatSize + 2 + format.mExtraSize;
    WriteStreamBytes(stream, std::min<u32>(formatSize, sizeof(format)), &format);
    EnterSize(stream, formatPart);

    const u32 data = BeginRiffPart(stream, ChunkCode("data"));
    if (format.mTag == WaveTag::Adpcm)
    {
        WriteAdpcm(stream, format, samples);
    }
    else
    {
        WriteStreamBytes(stream, samples.mCount * 2, samples.mData);
    }
    EnterSize(stream, data);
    // Comes last, since it covers all parts. Two mono PCM samples give 4 + 24 + 12 = 40, in a file
    // of 48 bytes.
    EnterSize(stream, file);
}
}
