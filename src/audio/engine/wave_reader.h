#pragma once

#include "audio/engine/streamed_sources.h"
#include "resources/files/uncounted_file.h"

namespace Kovra
{
/// The part of a wave that is played again and again, in seconds. Nothing loops without an end.
struct StreamLoop
{
    f32 mStart = 0;
    f32 mEnd = 0; // or where the wave ends, if that is earlier
};

/// Reads a streamed source piece by piece as 16-bit samples. It belongs to one thread at a time.
class WaveReader
{
public:
    WaveReader() = default;
    ~WaveReader();
    WaveReader(const WaveReader &) = delete;
    WaveReader &operator=(const WaveReader &) = delete;

    /// Once. Null when it is open, else the reason in words.
    [[nodiscard]] const char *OpenStreamedSound(const StreamedSource &source);

    /// In place of the whole wave, if that loops at all. Before anything is read. Ignored when there is nothing in it.
    void SetLoop(const StreamLoop &loop);

    /// To that very frame, also inside a block of ADPCM. Beyond the end a wave that loops has begun again.
    void SeekStreamedSound(u64 frame);

    /// A wave that loops goes on from where its loop starts. Fewer than asked for: it has ended, or its file has
    /// failed.
    u32 ReadFrames(i16 *outSamples, u32 frames);

    bool HasFailed() const { return mHasFailed; }

    // These don't change once it is open.
    const WaveFormat &GetFormat() const { return mWave.mFormat; }
    /// Where in the wave playback stands after so many frames from its start.
    u32 WrapFrame(u64 frame) const;

private:
    u32 ReadPiece(i16 *outSamples, u32 frames);
    bool ReadBytes(u32 start, u32 size, void *destination);

    static constexpr u32 kNoBlock = ~0u;

    UncountedFile mFile;
    Stream *mStream = nullptr;
    RiffWave mWave;
    u32 mDataStart = 0; // in the file
    u32 mFrameCount = 0;
    u32 mLoopStart = 0;
    u32 mLoopEnd = 0; // 0: it doesn't loop
    bool mHasFailed = false;
    u32 mFrame = 0; // the next to be read

    // One block of ADPCM: its samples, and behind them its bytes.
    i16 *mBlock = nullptr;
    u32 mBlockIndex = kNoBlock;
};
}
