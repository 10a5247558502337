#pragma once

#include "audio/engine/streamed_sources.h"
#include "resources/files/uncounted_file.h"

namespace Kovra
{
/// The part of a wave that loops, in seconds. If it is empty, the source says whether the whole wave loops.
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

    /// Returns null on success, else the reason in words. Call it only once.
    [[nodiscard]] const char *OpenStreamedSound(const StreamedSource &source);

    /// Loops this part, even if the source itself doesn't loop. Call it before anything is read. An empty part is
    /// ignored.
    void SetLoop(const StreamLoop &loop);

    /// Seeks to the exact frame, also inside a block of ADPCM. Positions beyond the end of a looping wave wrap around.
    void SeekStreamedSound(u64 frame);

    /// Returns the number of frames read: fewer than asked for if the wave has ended or its file has failed. A looping
    /// wave continues at the start of its loop.
    u32 ReadFrames(i16 *outSamples, u32 frames);

    bool HasFailed() const { return mHasFailed; }

    // These don't change once the source is open.
    const WaveFormat &GetFormat() const { return mWave.mFormat; }
    /// The position in the wave after playing so many frames from its start.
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
    u32 mFrame = 0; // next frame to read

    // One block of ADPCM: its samples, followed by its bytes.
    i16 *mBlock = nullptr;
    u32 mBlockIndex = kNoBlock;
};
}
