#pragma once

#include "core/streams/stream.h"

namespace Kovra
{
/// Reads a caller's bytes, or writes into a buffer of its own that grows, and reads that again.
class MemoryStream : public Stream
{
public:
    /// Empty, for writing.
    MemoryStream() = default;
    /// For reading. The bytes stay the caller's and must live as long as the stream.
    MemoryStream(const void *data, u32 size);
    explicit MemoryStream(Span<const u8> data) : MemoryStream(data.mData, data.mCount) {}
    ~MemoryStream() override;

    u32 Write(u32 size, const void *source) override;
    u32 WriteAt(u32 size, const void *source, u32 position) override;
    u32 GetPosition() const override { return static_cast<u32>(mCursor - mData); }
    u32 GetBytesLeft() const override { return GetWindowLeft(); }

    /// Goes to any place in the data, its end included. Otherwise the position stays, and the result is false.
    bool SetPosition(u32 position);

    /// Everything from the start on, wherever the position is. Valid until the next write.
    Span<const u8> GetData() const { return {mData, static_cast<u32>(mWindowEnd - mData)}; }

    /// Drops what was written and a failure, and keeps the memory.
    void Clear();

private:
    bool ReserveMore(u32 end);

    const u8 *mData = nullptr;
    u8 *mOwned = nullptr; // null while the data is the caller's
    u32 mCapacity = 0;
    bool mReadOnly = false;
};

/// Reads from the front of a caller's bytes. When it goes, the caller has what it left.
class CursorStream : public MemoryStream
{
public:
    explicit CursorStream(Span<const u8> &rest) : MemoryStream(rest), mRest(rest) {}
    ~CursorStream() override { mRest = {mCursor, GetBytesLeft()}; }

private:
    Span<const u8> &mRest;
};

/// Only counts what is written.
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

/// An empty stream that saves taking memory for each short record, such as a message's payload. Main thread. Whoever
/// gets it must be done with it before anybody else may want it.
MemoryStream &GetScratchStream();
}
