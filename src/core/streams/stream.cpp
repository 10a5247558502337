#include "core/streams/stream.h"

namespace Kovra
{
u32 Stream::Write(u32, const void *)
{
    return 0;
}

u32 Stream::WriteAt(u32, const void *, u32)
{
    return 0;
}

u32 Stream::ReadMore(u32, void *)
{
    return 0;
}

u32 Stream::SkipMore(u32)
{
    return 0;
}

u32 Stream::PeekMore()
{
    return 0;
}

u32 Stream::GetReadableBytes() const
{
    const u32 left = GetBytesLeft();
    if (mChunk.mState != ChunkState::InBody)
    {
        return left;
    }
    const u32 position = GetPosition();
    const u32 inChunk = mChunk.mEnd > position ? mChunk.mEnd - position : 0;
    return inChunk < left ? inChunk : left;
}
}
