#pragma once

#include "core/streams/stream.h"

namespace Kovra
{
/// Reads a caller's bytes, or writes into a buffer of its own that grows.
class MemoryStream : public Stream
{
public:
    MemoryStream();
    MemoryStream(const void *data, u32 size);
    explicit MemoryStream(Span<const u8> data) : MemoryStream(data.mData, data.mCount) {}
    ~MemoryStream() override;

    u32 Read(u32 size, void *destination) override;
    u32 Skip(u32 size) override;
    u32 WriteAt(u32 size, const void *source, u32 position) override;
    u32 Write(u32 size, const void *source) override;
    u32 PeekWord() override;
    u32 GetPosition() const override { return mPosition; }
    u32 GetBytesLeft() const override { return mSize - mPosition; }

    Span<const u8> GetData() const { return {mData, mSize}; }

private:
    const u8 *mData = nullptr;
    u8 *mOwned = nullptr; // null while the data is the caller's
    u32 mSize = 0;
    u32 mCapacity = 0;
    u32 mPosition = 0;
};
}
