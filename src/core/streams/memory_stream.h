#pragma once

#include "core/streams/stream.h"

namespace Kovra
{
/// Reads the caller's bytes, or writes into a growing buffer of its own, which it can also read.
class MemoryStream : public Stream
{
public:
    /// An empty stream for writing.
    MemoryStream() = default;
    /// A stream for reading. Doesn't copy the bytes: they must outlive it.
    MemoryStream(const void *data, u32 size);
    explicit MemoryStream(Span<const u8> data) : MemoryStream(data.mData, data.mCount) {}
    ~MemoryStream() override;

    u32 Write(u32 size, const void *source) override;
    u32 WriteAt(u32 size, const void *source, u32 position) override;
    u32 GetPosition() const override { return static_cast<u32>(mCursor - mData); }
    u32 GetBytesLeft() const override { return GetWindowLeft(); }

    /// Moves to any position in the data or to its end. Otherwise returns false and doesn't move.
    bool SetPosition(u32 position);

    /// Returns all data from the start, regardless of the position. Valid until the next write.
    Span<const u8> GetData() const { return {mData, static_cast<u32>(mWindowEnd - mData)}; }

    /// Clears the data and any failure, but keeps the memory.
    void Clear();

private:
    bool ReserveMore(u32 end);

    const u8 *mData = nullptr;
    u8 *mOwned = nullptr; // null if the data belongs to the caller
    u32 mCapacity = 0;
    bool mReadOnly = false;
};

/// Reads from the front of the caller's bytes. Its destructor leaves the unread rest in `rest`.
class CursorStream : public MemoryStream
{
public:
    explicit CursorStream(Span<const u8> &rest) : MemoryStream(rest), mRest(rest) {}
    ~CursorStream() override { mRest = {mCursor, GetBytesLeft()}; }

private:
    Span<const u8> &mRest;
};

/// Only counts the bytes written.
class CountingStream : public Stream
{
public:
    u32 Write(u32 size, const void *) override;
    u32 WriteAt(u32 size, const void *, u32) override { return size; }
    u32 GetPosition() const override { return mCount; }
    u32 GetBytesLeft() const override { return 0; }

private:
    u32 mCount = 0;
};

/// Returns an empty stream, to avoid an allocation for each short record, such as a message's payload. Main thread. It
/// is shared: finish using it before other code may need it.
MemoryStream &GetScratchStream();
}
