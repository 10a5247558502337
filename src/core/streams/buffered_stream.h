#pragma once

#include "core/streams/stream.h"

namespace Kovra
{
/// Reads what comes in pieces from elsewhere: a file, a decoder. Small reads come out of a buffer, large ones go past
/// it. A kind of source overrides the three functions at the end.
class BufferedStream : public Stream
{
public:
    u32 GetPosition() const override { return mFetched - GetWindowLeft(); }
    u32 GetBytesLeft() const override { return mIsBroken ? 0 : GetWindowLeft() + GetSourceLeft(); }

protected:
    static constexpr u32 kUsualBuffer = 32 * 1024;

    /// The buffer belongs to the derived class.
    explicit BufferedStream(Span<u8> buffer) : mBuffer(buffer) {}

    /// The source's next bytes. Fewer than `size` mean that it is damaged: nothing can be read any more.
    virtual u32 Fetch(u32 size, void *destination) = 0;

    /// Leaves out the source's next bytes. Reads them, unless overridden.
    virtual bool SkipSource(u32 size);

    /// How many bytes Fetch still has to give.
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
