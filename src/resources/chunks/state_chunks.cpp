#include "resources/chunks/state_chunks.h"

#include "core/startup/enter_function.h"
#include "resources/chunks/buffer_streams.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_types.h"

namespace Kovra
{
namespace
{
struct StateSection
{
    u32 mType;
    StateChunkWriter mWriter = nullptr; // null: its owner has nothing to save
};
}

// In the order in which they are written. chunk_types.cpp has the readers, which take them in any.
static StateSection sSections[] = {
    {ChunkCode("cpnf")}, // which level it is; first, because it can be read alone
    {ChunkCode("SMGM")}, // messages on their way
    {ChunkCode("ENTI")}, // all entities
    {ChunkCode("DYMG")}, // music
    {ChunkCode("SBIG")}, // ambient zones
    {ChunkCode("DLIG")}, // dialogue
    {ChunkCode("SMXG")}, // mixer
    {ChunkCode("ATIG")}, // point registry
    {ChunkCode("inpt")}, // player controller
    {ChunkCode("rwrd")}, // achievements
    {ChunkCode("FSXG")}, // full-screen effects
};

bool SetStateChunkWriter(u32 type, StateChunkWriter writer)
{
    StateChunkWriter *place = nullptr;
    for (StateSection &section : sSections)
    {
        if (section.mType == type)
        {
            place = &section.mWriter;
        }
    }
    return EnterFunction(place, writer);
}

bool WriteState(BufferStream &buffer)
{
    bool isWritten = buffer.Reset(true);
    for (const StateSection &section : sSections)
    {
        if (section.mWriter)
        {
            SinkWriteStream stream(&buffer);
            section.mWriter(stream);
            isWritten &= !stream.HasFailed();
        }
    }
    return isWritten && buffer.Finish();
}

/// The list ended as it was written, not because the data did.
static bool IsAtLastChunk(const Stream &stream)
{
    return stream.mChunk.mState == Stream::ChunkState::AtEnd && stream.GetPosition() != stream.mChunk.mStart;
}

static const ChunkType *FindStateChunkType(u32 type)
{
    for (const ChunkType &row : GetStateChunkTypes())
    {
        if (row.mType == type)
        {
            return &row;
        }
    }
    return nullptr;
}

bool IsStateWhole(BufferStream &buffer)
{
    BufferReadStream stream(buffer);
    if (!CheckStreamHeader(stream))
    {
        return false;
    }
    ChunkHeader header;
    while (ReadChunkType(stream, header))
    {
        const ChunkType *type = FindStateChunkType(header.mType);
        if (!type || !ReadChunkHeader(stream, header, type->mHeaderSize) || !SkipToChunkEnd(stream))
        {
            return false;
        }
    }
    return IsAtLastChunk(stream);
}

bool ReadState(BufferStream &buffer)
{
    BufferReadStream stream(buffer);
    if (!CheckStreamHeader(stream))
    {
        return false;
    }
    while (DispatchStateChunk(stream))
    {
    }
    return IsAtLastChunk(stream);
}

bool ReadFirstStateChunk(BufferStream &buffer, u32 type)
{
    BufferReadStream stream(buffer);
    return CheckStreamHeader(stream) && stream.PeekWord() == type && DispatchStateChunk(stream);
}
}
