#pragma once

// All resources are stored as chunk files: the 8 bytes "Kovra   ", chunks, and a final word of 0. A chunk is its type
// in four letters, its size with the header, a version, a fourth word whose meaning depends on the type, further header
// words for some types, and the body.
//
// The owner of a chunk type writes its reader and its writer side by side, and registers the reader in its start-up
// function. Chunks without a reader are skipped.

#include "core/streams/stream.h"

namespace Kovra
{
constexpr u32 ChunkCode(const char (&text)[5])
{
    return u32(u8(text[0])) | u32(u8(text[1])) << 8 | u32(u8(text[2])) << 16 | u32(u8(text[3])) << 24;
}

/// The words before a chunk's body. Their number is listed in the chunk type's row.
struct ChunkHeader
{
    u32 mType = 0;
    u32 mSize = 0; // with the header
    u32 mVersion = 0;
    u32 mFourth = 0;
    u32 mMore[12] = {};
};

/// Returns false if the chunk is damaged; a fault is then reported. For a chunk that isn't needed, because its content
/// is already loaded or belongs to another language, return SkipChunk. Loader thread, unless the row says otherwise.
using ChunkReader = bool (*)(const ChunkHeader &header, Stream &stream);

struct ChunkType
{
    u32 mType;
    u8 mHeaderSize;
    bool mOnMainThread = false;    // the body is kept, and read when the main thread serves the loader
    ChunkReader mReader = nullptr; // null: skipped
};

/// Skips the rest of the chunk without reporting a fault. Returns true, for the reader to return.
bool SkipChunk(Stream &stream);

/// Start-up only. Null removes the reader. Returns false if the type isn't in the table or has another reader.
bool SetChunkReader(u32 type, ChunkReader reader);
/// Sets the reader for a chunk of saved games and checkpoints.
bool SetStateChunkReader(u32 type, ChunkReader reader);

/// Reads the magic and all chunks. Returns true if it was a chunk file, even if the load was cancelled midway. Any
/// thread; several may load at the same time.
bool ReadChunks(Stream &stream, const char *fileName);

/// Opens a data file and reads its chunks. Also returns false if the file can't be opened, or if this thread is already
/// reading it, since files may name others to load.
bool LoadChunkFile(const char *path);
/// outDigest: receives the 16-byte MD5 digest of the data read.
bool LoadChunkFileWithDigest(const char *path, u8 *outDigest);

/// Whether the calling thread is reading this file, directly or through another file that it named.
bool IsReadingChunkFile(const char *path);

/// Returns the path of the file whose chunk the calling thread is reading, as it was opened; "" if there is none. Also
/// correct on the main thread for chunks that were handed to it.
const char *GetChunkFileName();

/// Read one chunk and pass it to its reader. Return false at the end of the list, and for a state chunk of unknown
/// type.
bool DispatchChunk(Stream &stream);
bool DispatchStateChunk(Stream &stream);

/// Reads and checks the magic of data in memory, whose last three bytes are ignored.
bool CheckStreamHeader(Stream &stream);

// For code that iterates over chunks itself. Call them in this order for each chunk.
bool ReadChunkType(Stream &stream, ChunkHeader &header);
bool ReadChunkHeader(Stream &stream, ChunkHeader &header, u32 headerSize);
/// Returns false if the chunk was read beyond its end or extends beyond the end of the data: no further chunk can be
/// read.
bool SkipToChunkEnd(Stream &stream);

/// Chunks don't nest. Write additional header words first after this call.
void BeginChunk(Stream &stream, u32 type, u32 version, u32 fourth);
/// Pads the chunk to a multiple of 4 bytes, so that the next one is aligned, and fills in the size.
void EndChunk(Stream &stream);

/// Hooks of the loader. Set at start-up; all null if there is no loader.
struct ChunkLoaderHooks
{
    /// Called between two chunks, on the thread that reads them. Returns true to cancel the load.
    bool (*mShouldStop)();

    /// Hands a chunk to the main thread, which calls `read` in the order of the calls, or `drop` if the load is
    /// cancelled. Returns false, and calls neither, if the chunk must be read at once on this thread.
    bool (*mHandToMainThread)(void (*read)(void *chunk), void (*drop)(void *chunk), void *chunk);
};
void SetChunkLoaderHooks(const ChunkLoaderHooks &hooks);

/// A fault found by strict reading: a chunk that was rejected, read past its end or only partly read, that has no row,
/// or that doesn't fit into its file. The loader prints faults on the console.
struct ChunkFault
{
    const char *mFile;
    u32 mType;
    u32 mOffset; // of the chunk in its file
    const char *mReason;
    u32 mUnread; // bytes
};
/// Called under a lock, from any thread that reads chunks. Null removes the observer.
using ChunkFaultObserver = void (*)(const ChunkFault &fault);
void SetChunkFaultObserver(ChunkFaultObserver observer);
/// For readers that copy a record out of their chunk: checks that the copy was read to its end, as the dispatcher does
/// for chunks. `what` names the record.
void CheckRecordEnd(Stream &record, const char *what);
}
