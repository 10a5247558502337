#pragma once

#include "core/types.h"

namespace Kovra
{
/// All serialised data passes through a Stream. Values are little-endian.
/// A result below the size asked for means: end of data, or no room. Nothing is transferred then.
class Stream
{
public:
    virtual ~Stream() = default;

    virtual u32 Read(u32 size, void *destination) = 0;
    virtual u32 Skip(u32 size) = 0;
    /// Leaves the position where it is.
    virtual u32 WriteAt(u32 size, const void *source, u32 position) = 0;
    virtual u32 Write(u32 size, const void *source) = 0;
    /// The next word, which a following Read still returns.
    virtual u32 PeekWord() = 0;
    virtual i32 GetFileHandle() const { return -1; }
    virtual u32 GetPosition() const = 0;
    /// Bytes up to the end of the data. Never more than really exist.
    virtual u32 GetBytesLeft() const = 0;

    /// Bytes that the current reader may take: up to the end of its chunk, or of the data.
    u32 GetReadableBytes() const
    {
        const u32 left = GetBytesLeft();
        const u32 position = GetPosition();
        if (mChunk.mState != ChunkState::InBody)
            return left;
        const u32 inChunk = mChunk.mEnd > position ? mChunk.mEnd - position : 0;
        return inChunk < left ? inChunk : left;
    }

    /// Marks the record that is being read as unusable. Stays until the next chunk; the first reason is kept.
    void Fail(const char *reason)
    {
        if (!mFailure)
            mFailure = reason;
    }
    bool HasFailed() const { return mFailure != nullptr; }
    const char *GetFailure() const { return mFailure; }

    struct ChunkState
    {
        enum State : i32
        {
            Broken = -1,
            Between,
            AtEnd,
            TypeRead,
            InBody,
            Writing
        };
        State mState = Between;
        u32 mType = 0;
        u32 mEnd = ~0u;
        u32 mStart = 0;
    };
    ChunkState mChunk; // kept by the functions of resources/chunks/chunk_file.h
    const char *mFailure = nullptr;
    u8 mRecordDepth = 0; // kept by RecordScope
};
}
