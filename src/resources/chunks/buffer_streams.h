#pragma once

// Memory buffers in which saved games and checkpoints are assembled. They are written from front to end, kept, and read
// again. Write chunks to a buffer through a SinkWriteStream and read them through a BufferReadStream.

#include "core/streams/buffered_stream.h"

namespace Kovra
{
class BufferStream
{
public:
    BufferStream() = default;
    virtual ~BufferStream() = default;
    BufferStream(const BufferStream &) = delete;
    BufferStream &operator=(const BufferStream &) = delete;

    /// Returns false, and writes nothing, if there is no room.
    virtual bool Write(const void *source, u32 size) = 0;
    /// Overwrites bytes that were already written. Returns false for any other range.
    virtual bool WriteAt(const void *source, u32 size, u32 position) = 0;
    /// Reads up to `size` bytes. Returns the number of bytes read.
    virtual u32 Read(void *destination, u32 size) = 0;
    virtual u32 Skip(u32 size) = 0;

    virtual u32 GetReadSize() const = 0;
    virtual u32 GetWrittenSize() const = 0;

    /// Starts reading from the beginning.
    virtual void Rewind() = 0;
    /// Discards the content and starts writing anew. withMagic: starts with the magic of a chunk file.
    virtual bool Reset(bool withMagic) = 0;
    /// Ends a list of chunks. Nothing may be written afterwards.
    virtual bool Finish() = 0;
};

/// A contiguous buffer of fixed size.
class FixedBufferStream : public BufferStream
{
public:
    /// Starts with the magic of a chunk file, if that fits.
    explicit FixedBufferStream(u32 capacity);
    ~FixedBufferStream() override;

    bool Write(const void *source, u32 size) override;
    bool WriteAt(const void *source, u32 size, u32 position) override;
    u32 Read(void *destination, u32 size) override;
    u32 Skip(u32 size) override;
    u32 GetReadSize() const override { return mReadSize; }
    u32 GetWrittenSize() const override { return mWrittenSize; }
    void Rewind() override { mReadSize = 0; }
    bool Reset(bool withMagic) override;
    bool Finish() override;

    /// Reserves `size` bytes, which count as written, for the caller to fill. Returns null if they don't fit.
    [[nodiscard]] u8 *Reserve(u32 size);

    u32 GetFreeSize() const { return mCapacity - mWrittenSize; }
    Span<const u8> GetData() const { return {mData, mWrittenSize}; }

protected:
    struct Empty
    {
    };
    explicit FixedBufferStream(Empty) {}

    /// Returns false, and leaves the buffer unchanged, if it can't hold that much.
    virtual bool MakeRoom(u32 capacity) { return capacity <= mCapacity; }

    u8 *mData = nullptr;
    u32 mCapacity = 0;
    u32 mWrittenSize = 0;
    u32 mReadSize = 0;
};

/// A contiguous buffer that grows when it is full.
class GrowableBufferStream : public FixedBufferStream
{
public:
    explicit GrowableBufferStream(u32 leastCapacity = 1) : FixedBufferStream(Empty()), mLeastCapacity(leastCapacity) {}

protected:
    bool MakeRoom(u32 capacity) override;

private:
    u32 mLeastCapacity;
};

/// Writes to a buffer, which must outlive the stream. If the buffer is null, all writes fail.
class SinkWriteStream : public Stream
{
public:
    explicit SinkWriteStream(BufferStream *sink) : mSink(sink) {}

    u32 Write(u32 size, const void *source) override;
    u32 WriteAt(u32 size, const void *source, u32 position) override;
    u32 GetPosition() const override { return mSink ? mSink->GetWrittenSize() : 0; }
    u32 GetBytesLeft() const override { return 0; }

private:
    BufferStream *mSink;
};

/// Reads a buffer from its beginning.
class BufferReadStream : public BufferedStream
{
public:
    explicit BufferReadStream(BufferStream &source) : BufferedStream(mBytes), mSource(source) { source.Rewind(); }

protected:
    u32 Fetch(u32 size, void *destination) override { return mSource.Read(destination, size); }
    bool SkipSource(u32 size) override { return mSource.Skip(size) == size; }
    u32 GetSourceLeft() const override { return mSource.GetWrittenSize() - mSource.GetReadSize(); }

private:
    BufferStream &mSource;
    u8 mBytes[kUsualBuffer];
};
}
