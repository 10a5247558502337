#pragma once

#include "core/types.h"

namespace Kovra
{
/// All serialised data passes through a Stream. Values are little-endian.
///
/// A result below the size asked for means: end of data, or no room. Nothing is transferred then. Readers of records
/// use the functions of primitives.h, which also remember such a failure. A stream belongs to one thread at a time.
///
/// A stream keeps the bytes that come next in a window, so that small reads cost no virtual call.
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

    /// The next word, which a following Read still returns. 0 when fewer than 4 bytes are left.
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

    /// Replaces bytes that were written before. Leaves the position where it is.
    virtual u32 WriteAt(u32 size, const void *source, u32 position);

    /// The data file behind the stream, -1 for none.
    virtual i32 GetFileHandle() const { return -1; }

    virtual u32 GetPosition() const = 0;

    /// Bytes up to the end of the data. Never more than really exist.
    virtual u32 GetBytesLeft() const = 0;

    /// Bytes that the current reader may take: up to the end of its chunk, or of the data.
    u32 GetReadableBytes() const;

    /// Marks the record that is being read as unusable. Stays until the next chunk; the first reason is kept.
    /// `reason` is not copied. The functions of primitives.h then give only zeros.
    void Fail(const char *reason)
    {
        if (!mFailure)
        {
            mFailure = reason;
        }
    }
    bool HasFailed() const { return mFailure != nullptr; }
    const char *GetFailure() const { return mFailure; }

    /// Where the stream stands in a list of chunks. Kept by the functions of resources/chunks/chunk_file.h.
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
    u8 mRecordDepth = 0; // kept by RecordScope

protected:
    // What a kind of stream does for a size that isn't 0 to the window's end. The window is empty to begin with; one
    // that is never set leaves everything to these.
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
