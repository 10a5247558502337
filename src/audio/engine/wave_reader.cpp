#include "audio/engine/wave_reader.h"

#include "core/memory/aligned.h"
#include "core/streams/stream.h"

#include <algorithm>

namespace Kovra
{
WaveReader::~WaveReader()
{
    FreeHeap(mBlock);
}

const char *WaveReader::OpenStreamedSound(const StreamedSource &source)
{
    mStream = mFile.Open(source.mPath);
    if (!mStream)
    {
        return "the file can't be opened";
    }
    if (!mFile.Seek(source.mOffset) || !ReadRiffWave(*mStream, mWave, nullptr))
    {
        return "it is no wave that we can read";
    }
    const WaveFormat &format = mWave.mFormat;
    if (const char *reason = FindWhyUnplayable(format))
    {
        return reason;
    }
    mDataStart = mStream->GetPosition();
    mFrameCount = CountWaveFrames(format, mWave.mDataSize);
    mLoopEnd = source.mLoops ? mFrameCount : 0;
    if (mFrameCount == 0)
    {
        return "it has no samples";
    }
    if (format.mTag == WaveTag::Adpcm)
    {
        mBlock = static_cast<i16 *>(
            AllocHeap(GetWaveBlockFrames(format) * format.mChannels * sizeof(i16) + GetWaveBlockBytes(format)));
        return mBlock ? nullptr : "there is no memory";
    }
    return nullptr;
}

void WaveReader::SetLoop(const StreamLoop &loop)
{
    const auto findFrame = [this](f32 seconds)
    { return static_cast<u32>(std::clamp<f64>(f64{seconds} * GetFormat().mSampleRate + 0.5, 0, mFrameCount)); };
    const u32 start = findFrame(loop.mStart), end = findFrame(loop.mEnd);
    if (start < end)
    {
        mLoopStart = start;
        mLoopEnd = end;
    }
}

u32 WaveReader::WrapFrame(u64 frame) const
{
    if (mLoopEnd == 0)
    {
        return static_cast<u32>(std::min<u64>(frame, mFrameCount));
    }
    return static_cast<u32>(frame < mLoopEnd ? frame : mLoopStart + (frame - mLoopEnd) % (mLoopEnd - mLoopStart));
}

void WaveReader::SeekStreamedSound(u64 frame)
{
    mFrame = WrapFrame(frame);
}

bool WaveReader::ReadBytes(u32 start, u32 size, void *destination)
{
    mHasFailed = !mFile.Seek(mDataStart + start) || mStream->Read(size, destination) != size;
    return !mHasFailed;
}

/// Reads PCM up to the end of the wave or of its loop, and ADPCM up to the end of the block.
u32 WaveReader::ReadPiece(i16 *outSamples, u32 frames)
{
    const WaveFormat &format = mWave.mFormat;
    const u32 blockBytes = GetWaveBlockBytes(format);
    frames = std::min(frames, (mLoopEnd != 0 ? mLoopEnd : mFrameCount) - mFrame);
    if (!mBlock)
    {
        return ReadBytes(mFrame * blockBytes, frames * blockBytes, outSamples) ? frames : 0;
    }

    const u32 blockFrames = GetWaveBlockFrames(format);
    const u32 index = mFrame / blockFrames;
    if (index != mBlockIndex)
    {
        u8 *bytes = reinterpret_cast<u8 *>(mBlock + blockFrames * format.mChannels);
        const u32 size = std::min(blockBytes, mWave.mDataSize - index * blockBytes);
        if (!ReadBytes(index * blockBytes, size, bytes))
        {
            return 0;
        }
        DecodeWave(format, {bytes, size}, mBlock);
        mBlockIndex = index;
    }
    const u32 first = mFrame % blockFrames;
    frames = std::min(frames, blockFrames - first);
    std::copy_n(mBlock + first * format.mChannels, frames * format.mChannels, outSamples);
    return frames;
}

u32 WaveReader::ReadFrames(i16 *outSamples, u32 frames)
{
    u32 done = 0;
    while (done < frames && mFrame < mFrameCount && !mHasFailed)
    {
        const u32 piece = ReadPiece(outSamples + done * GetFormat().mChannels, frames - done);
        done += piece;
        mFrame = WrapFrame(u64{mFrame} + piece);
    }
    return done;
}
}
