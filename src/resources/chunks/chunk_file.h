#pragma once

#include "core/streams/stream.h"

namespace Kovra
{
constexpr u32 ChunkCode(const char (&text)[5])
{
    return u32(u8(text[0])) | u32(u8(text[1])) << 8 | u32(u8(text[2])) << 16 | u32(u8(text[3])) << 24;
}

/// The words in front of a chunk's body; how many there are stands in the chunk type's row.
struct ChunkHeader
{
    u32 mType = 0;
    u32 mSize = 0; // with the header
    u32 mVersion = 0;
    u32 mFourth = 0;
    u32 mMore[12] = {};
};

/// False: the chunk was refused. What it left unread is skipped. Loader thread, unless the row says otherwise.
using ChunkReader = bool (*)(const ChunkHeader &header, Stream &stream);

struct ChunkType
{
    u32 mType;
    u8 mHeaderSize;
    bool mOnMainThread;  // the body is kept and read when the main thread serves the loader
    ChunkReader mReader; // entered by the owner at start-up; null: skipped
};

/// False when the type isn't in the table or already has a reader.
bool SetChunkReader(u32 type, ChunkReader reader);

/// Strict reading: sees every chunk that was refused, read past its end or left half read.
struct ChunkFault
{
    const char *mFile;
    u32 mType;
    u32 mOffset;
    const char *mReason;
    u32 mUnread;
};
using ChunkFaultObserver = void (*)(const ChunkFault &fault);
void SetChunkFaultObserver(ChunkFaultObserver observer);
/// For readers that copy a record out of their chunk: checks the copy as the dispatcher checks the chunk.
void CheckRecordEnd(Stream &record, const char *what);

/// Reads all chunks after the magic. True: it was a chunk file. A load that breaks off in the middle is still true.
bool ReadChunks(Stream &stream, const char *fileName);
bool LoadChunkFile(const char *path);

bool ReadChunkType(Stream &stream, ChunkHeader &header);
bool ReadChunkHeader(Stream &stream, ChunkHeader &header, u32 headerSize);
bool SkipToChunkEnd(Stream &stream);

/// Chunks don't nest. Further header words are the first ones written after it.
void BeginChunk(Stream &stream, u32 type, u32 version, u32 fourth);
/// Fills up to a multiple of 4, so that the next chunk is aligned, and enters the size.
void EndChunk(Stream &stream);
}
