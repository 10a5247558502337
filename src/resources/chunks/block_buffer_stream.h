#pragma once

#include "resources/chunks/buffer_streams.h"

struct z_stream_s;

namespace Kovra
{
/// Compresses the data written to it in blocks of 16 KB. It can be read once it is finished. WriteAt only reaches the
/// last 16 KB or more, so the size of a longer chunk can't be filled in. The game doesn't use this class: it has
/// buffer_streams.h.
class BlockBufferStream : public BufferStream
{
public:
    enum class Packing
    {
        Zlib,
        Cmp, // our own coder: faster, larger output
    };

    /// Starts with the magic of a chunk file.
    explicit BlockBufferStream(Packing packing);
    ~BlockBufferStream() override;

    bool Write(const void *source, u32 size) override;
    bool WriteAt(const void *source, u32 size, u32 position) override;
    u32 Read(void *destination, u32 size) override;
    u32 Skip(u32 size) override;
    u32 GetReadSize() const override { return mReadSize; }
    u32 GetWrittenSize() const override { return mWrittenSize; }
    void Rewind() override;
    bool Reset(bool withMagic) override;
    bool Finish() override;

    u32 GetPackedSize() const { return mPacked.GetWrittenSize(); }

private:
    enum class State
    {
        Writing,
        Finished,
        Failed,
    };

    static constexpr u32 kBlockSize = 16 * 1024;
    static constexpr u32 kWindowSize = 2 * kBlockSize;

    void EndZlib();
    bool Pack(u32 size, bool isLast);
    bool PackCmp(Span<const u8> bytes);
    bool PackZlib(Span<const u8> bytes, bool isLast);
    void UnpackNext();

    State mState = State::Failed;
    Packing mPacking;
    GrowableBufferStream mPacked;
    z_stream_s *mZlib = nullptr; // compresses until finished, then decompresses
    u32 mPackedEnd = 0;          // written bytes before this position are compressed, the others are in the window
    u32 mWrittenSize = 0;
    u32 mReadSize = 0;
    u32 mNextBlock = 0;       // in mPacked
    Span<const u8> mUnpacked; // next bytes to read, in the window
    u8 mWindow[kWindowSize];  // written bytes, indexed by position modulo the window's size
};
}
