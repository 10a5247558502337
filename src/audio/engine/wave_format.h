#pragma once

// Reads and writes RIFF wave files, and decodes them to the 16-bit samples that the mixer plays. Thread-safe.

#include "core/types.h"

namespace Kovra
{
class Stream;

enum class WaveTag : u16
{
    None = 0,
    Pcm = 1,
    Adpcm = 2,
    Wma2 = 0x161,
    Wma3 = 0x162,
    Xma2 = 0x166,
    Extensible = 0xFFFE, // PCM with a speaker mask
};

/// The "fmt " chunk, as in the file.
struct WaveFormat
{
    WaveTag mTag = WaveTag::None;
    u16 mChannels = 0;
    u32 mSampleRate = 0;
    u32 mBytesPerSecond = 0;
    u16 mBlockAlign = 0; // bytes of a frame, or of a block of ADPCM
    u16 mBitsPerSample = 0;
    u16 mExtraSize = 0;
    u16 mExtra[17] = {}; // depends on the tag
};
static_assert(sizeof(WaveFormat) == 52);

WaveFormat MakePcmFormat(u32 channels, u32 sampleRate);

/// A quarter of the size of PCM. For one or two channels.
WaveFormat MakeAdpcmFormat(u32 channels, u32 sampleRate, u32 blockAlign = 512);

struct RiffWave
{
    WaveFormat mFormat;
    u32 mDataSize = 0; // bytes, all present in the file
};

/// Parses the file at the stream's position. Returns false if it is no wave file, is damaged, or has an unknown format.
/// Without `outData`, leaves the stream at the first sample. With it, reads the samples into a heap block, which the
/// caller frees whatever the result; `*outData` must be null before.
[[nodiscard]] bool ReadRiffWave(Stream &stream, RiffWave &outWave, void **outData);

/// Encodes interleaved samples as the format says, PCM or ADPCM.
void WriteRiffWave(Stream &stream, const WaveFormat &format, Span<const i16> samples);

/// Returns null if DecodeWave supports the format, else the reason in words. XMA2 and xWMA files are read but not
/// played.
const char *FindWhyUnplayable(const WaveFormat &format);

// For playable formats. A block is the smallest part that can be decoded by itself: for PCM one frame.
u32 GetWaveBlockBytes(const WaveFormat &format);
u32 GetWaveBlockFrames(const WaveFormat &format);

/// The number of frames in so many bytes from the start of a block.
u32 CountWaveFrames(const WaveFormat &format, u32 bytes);

/// Writes CountWaveFrames frames.
void DecodeWave(const WaveFormat &format, Span<const u8> data, i16 *outSamples);
}
