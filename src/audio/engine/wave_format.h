#pragma once

// RIFF wave files: what they may hold, and how it becomes the 16-bit samples that the mixer plays. Any thread.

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

/// A quarter of the size. One or two channels.
WaveFormat MakeAdpcmFormat(u32 channels, u32 sampleRate, u32 blockAlign = 512);

struct RiffWave
{
    WaveFormat mFormat;
    u32 mDataSize = 0; // bytes; they are all there
};

/// Walks the file at the stream's position. False when it is no wave file, is damaged, or has a format that we don't
/// know. Without `outData` the stream then stands at the first sample. With it they are read into a heap block, which
/// is the caller's, whatever the result; it must be null before.
[[nodiscard]] bool ReadRiffWave(Stream &stream, RiffWave &outWave, void **outData);

/// `samples`: frame after frame. They are encoded as the format says, PCM or ADPCM.
void WriteRiffWave(Stream &stream, const WaveFormat &format, Span<const i16> samples);

/// Null when DecodeWave can do it, else the reason in words. XMA2 and xWMA files are read but not played.
const char *FindWhyUnplayable(const WaveFormat &format);

// Of playable formats. A block is what can be decoded by itself: for PCM one frame.
u32 GetWaveBlockBytes(const WaveFormat &format);
u32 GetWaveBlockFrames(const WaveFormat &format);

/// In so many bytes from the start of a block.
u32 CountWaveFrames(const WaveFormat &format, u32 bytes);

/// Writes CountWaveFrames frames.
void DecodeWave(const WaveFormat &format, Span<const u8> data, i16 *outSamples);
}
