#pragma once

// All resources are stored as chunk files: the 8 bytes "Kovra   ", chunks, and a final word of 0. A chunk is its type
// in four letters, its size with the header, a version, a fourth word whose meaning depends on the type, further header
// words for some types, and the body.
//
// The owner of a chunk type writes its reader and its writer side by side, and enters the reader in its start-up
// function. What nobody reads is skipped.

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

/// False: the chunk is damaged, and a fault is reported. For one that isn't wanted here, because what it brings is
/// there already or is another language's, return SkipChunk. Loader thread, unless the row says otherwise.
using ChunkReader = bool (*)(const ChunkHeader &header, Stream &stream);

struct ChunkType
{
    u32 mType;
    u8 mHeaderSize;
    bool mOnMainThread = false;    // the body is kept and read when the main thread serves the loader
    ChunkReader mReader = nullptr; // null: skipped
};

/// Leaves the rest of the chunk unread, which is no fault. True, for the reader to return.
bool SkipChunk(Stream &stream);

/// Start-up only. Null takes the reader out again. False when the type isn't in the table or has another reader.
bool SetChunkReader(u32 type, ChunkReader reader);
/// The same for the chunks of saved games and checkpoints.
bool SetStateChunkReader(u32 type, ChunkReader reader);

/// Reads all chunks after the magic. True: it was a chunk file. A load that breaks off in the middle is still true.
/// Any thread; several may load at the same time.
bool ReadChunks(Stream &stream, const char *fileName);

/// The same for a file, through the file layer. False also when it can't be opened, or when this thread is already
/// reading it: files may name others to load.
bool LoadChunkFile(const char *path);
/// outDigest: 16 bytes, the MD5 digest of what was read.
bool LoadChunkFileWithDigest(const char *path, u8 *outDigest);

/// Whether the calling thread is in the middle of this file: the one that it reads, or one that named that.
bool IsReadingChunkFile(const char *path);

/// The file whose chunk the calling thread is reading, as it was opened; "" for none. Also right on the main thread for
/// chunks that were handed to it.
const char *GetChunkFileName();

/// Read one chunk and hand it to its reader. False at the end of the list, and for a state chunk that nobody knows.
bool DispatchChunk(Stream &stream);
bool DispatchStateChunk(Stream &stream);

/// The magic of data in memory, whose last three bytes don't count.
bool CheckStreamHeader(Stream &stream);

// For those who walk through chunks themselves, in this order for each chunk.
bool ReadChunkType(Stream &stream, ChunkHeader &header);
bool ReadChunkHeader(Stream &stream, ChunkHeader &header, u32 headerSize);
/// False when the chunk was read beyond its end or goes on behind the end of the data: no further chunk can be read.
bool SkipToChunkEnd(Stream &stream);

/// Chunks don't nest. Further header words are the first ones written after it.
void BeginChunk(Stream &stream, u32 type, u32 version, u32 fourth);
/// Fills up to a multiple of 4, so that the next chunk is aligned, and enters the size.
void EndChunk(Stream &stream);

/// What the loader adds. Set at start-up, all null without it.
struct ChunkLoaderHooks
{
    /// Asked between two chunks, on the thread that reads them: true ends the load.
    bool (*mShouldStop)();

    /// Takes a chunk to the main thread: calls `read` there in the order of the calls, or `drop` when the load is
    /// abandoned. False, and neither is called: it is read at once, on this thread.
    bool (*mHandToMainThread)(void (*read)(void *chunk), void (*drop)(void *chunk), void *chunk);
};
void SetChunkLoaderHooks(const ChunkLoaderHooks &hooks);

/// Strict reading: sees every chunk that was refused, read past its end or left half read, has no row, or doesn't fit
/// into its file. The loader prints them on the console.
struct ChunkFault
{
    const char *mFile;
    u32 mType;
    u32 mOffset; // of the chunk in its file
    const char *mReason;
    u32 mUnread; // bytes
};
/// Called under a lock, from any thread that reads chunks. Null: none.
using ChunkFaultObserver = void (*)(const ChunkFault &fault);
void SetChunkFaultObserver(ChunkFaultObserver observer);
/// For readers that copy a record out of their chunk: checks the copy as the dispatcher checks the chunk. `what` names
/// the record.
void CheckRecordEnd(Stream &record, const char *what);
}
