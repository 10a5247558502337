#pragma once

#include "core/streams/stream.h"

namespace Kovra
{
/// Reads data that arrives in pieces: from a file, a decoder. Small reads come from a buffer, large ones bypass it.
/// Derived classes override the three functions at the end.
class BufferedStream : public Stream
{
public:
    u32 GetPosition() const override { return mFetched - GetWindowLeft(); }
    u32 GetBytesLeft() const override { return mIsBroken ? 0 : GetWindowLeft() + GetSourceLeft(); }

protected:
    static constexpr u32 kUsualBuffer = 32 * 1024;

    /// The derived class owns the buffer.
    explicit BufferedStream(Span<u8> buffer) : mBuffer(buffer) {}

    /// Reads the source's next bytes. A result below `size` means that it is damaged: all later reads fail.
    virtual u32 Fetch(u32 size, void *destination) = 0;

    /// Skips the source's next bytes. By default it reads them.
    virtual bool SkipSource(u32 size);

    /// Returns the number of bytes that Fetch hasn't returned yet.
    virtual u32 GetSourceLeft() const = 0;

    u32 ReadMore(u32 size, void *destination) override;
    u32 SkipMore(u32 size) override;
    u32 PeekMore() override;

private:
    bool FillBuffer();
    bool FetchAll(u32 size, void *destination);

    u32 mFetched = 0; // position of the window's end
    bool mIsBroken = false;
    Span<u8> mBuffer;
};
}
