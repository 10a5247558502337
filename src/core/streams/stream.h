#pragma once

#include "core/types.h"

namespace Kovra
{
/// All serialised data passes through a Stream. Values are little-endian.
///
/// A result below the requested size means end of data or no room. Nothing is transferred then. Readers of records use
/// the functions of primitives.h, which also record such a failure. A stream belongs to one thread at a time.
///
/// The next bytes are kept in a window, so that small reads need no virtual call.
class Stream
{
public:
    Stream() = default;
    virtual ~Stream() = default;
    Stream(const Stream &) = delete;
    Stream &operator=(const Stream &) = delete;

    u32 Read(u32 size, void *destination)
    {
        if (!IsInWindow(size))
        {
            return ReadMore(size, destination);
        }
        __builtin_memcpy(destination, mCursor, size);
        mCursor += size;
        return size;
    }

    u32 Skip(u32 size)
    {
        if (!IsInWindow(size))
        {
            return SkipMore(size);
        }
        mCursor += size;
        return size;
    }

    /// Returns the next word without consuming it, or 0 if fewer than 4 bytes are left.
    u32 PeekWord()
    {
        if (!IsInWindow(4))
        {
            return PeekMore();
        }
        u32 word;
        __builtin_memcpy(&word, mCursor, 4);
        return word;
    }

    virtual u32 Write(u32 size, const void *source);

    /// Replaces bytes that were written before. Doesn't change the position.
    virtual u32 WriteAt(u32 size, const void *source, u32 position);

    /// Returns the data file behind the stream, or -1.
    virtual i32 GetFileHandle() const { return -1; }

    virtual u32 GetPosition() const = 0;

    /// Returns the number of bytes up to the end of the data, never more than actually exist.
    virtual u32 GetBytesLeft() const = 0;

    /// Returns the number of bytes that the current reader may read: up to the end of its chunk, or of the data.
    u32 GetReadableBytes() const;

    /// Marks the record that is being read as unusable, until the next chunk. Keeps only the first reason, without
    /// copying it. The functions of primitives.h then return only zeros.
    void Fail(const char *reason)
    {
        if (!mFailure)
        {
            mFailure = reason;
        }
    }
    bool HasFailed() const { return mFailure != nullptr; }
    const char *GetFailure() const { return mFailure; }

    /// The stream's state in a list of chunks. Updated by the functions of resources/chunks/chunk_file.h.
    struct ChunkState
    {
        enum State : i32
        {
            Broken = -1, // the rest can't be read as chunks
            Between,
            AtEnd,
            TypeRead,
            InBody,
            Writing,
        };
        State mState = Between;
        u32 mType = 0;
        u32 mStart = 0; // positions in the stream
        u32 mEnd = ~0u;
    };
    ChunkState mChunk;
    const char *mFailure = nullptr;
    u8 mRecordDepth = 0; // updated by RecordScope

protected:
    // Called for sizes that are 0 or exceed the window. Without a window, which is empty at first, they handle all
    // calls.
    virtual u32 ReadMore(u32 size, void *destination);
    virtual u32 SkipMore(u32 size);
    virtual u32 PeekMore();

    u32 GetWindowLeft() const { return static_cast<u32>(mWindowEnd - mCursor); }

    const u8 *mCursor = nullptr;
    const u8 *mWindowEnd = nullptr;

private:
    bool IsInWindow(u32 size) const { return size - 1 < GetWindowLeft(); } // false for 0
};
}
