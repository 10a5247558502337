/*
 * Walks a stream chunk by chunk, passes each body to the reader registered for its type, and
 * writes the frame around new chunks. ReadChunks checks the magic, then calls DispatchChunk until
 * the list ends, breaks or is cancelled. The stream's mChunk carries the state from type to header
 * to body to end, and once it is Broken the later steps fail. The thread's sPlace names the chunk
 * in fault reports and is restored after nested reading. Hooks and reader tables have no lock, so
 * they must be set before any thread loads.
 */
#include "resources/chunks/chunk_file.h"

#include "core/memory/aligned.h"
#include "core/startup/enter_function.h"
#include "core/streams/buffered_stream.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "core/threads/lock.h"
#include "resources/chunks/chunk_types.h"

#include <atomic>
#include <cstring>
#include <new>

namespace Kovra
{
namespace
{
constexpr u32 kShortHeaderSize = 16;
constexpr char kHalfRead[] = "left half read";
constexpr u32 kPaddingAtEnd = 3; // bytes that a reader may leave, because records are filled up to whole words

/// Where the calling thread is reading.
struct ChunkPlace
{
    const char *mFile = "";
    u32 mType = 0;
    u32 mOffset = 0;
};

/// The files that a thread is reading, the innermost first.
struct OpenFile
{
    NameHash mPath;
    const OpenFile *mOuter;
};

/// A chunk on its way to the main thread. Its bytes and its file's name stand behind it in the same heap block.
struct HandedChunk
{
    ChunkHeader mHeader;
    ChunkPlace mPlace;
    ChunkReader mReader;
    const u8 *mBytes;
    u32 mSize;
    u32 mBodyOffset;
};

/// Gives a reader only the body of its chunk. Whatever it reads, the next chunk can still be found.
class ChunkBodyStream final : public BufferedStream
{
public:
    // The reader gets a copy of mChunk, so whatever it does to that state, SkipToChunkEnd still
    // knows the end from the file's own.
    explicit ChunkBodyStream(Stream &file) : BufferedStream(mBytes), mFile(file) { mChunk = file.mChunk; }

    i32 GetFileHandle() const override { return mFile.GetFileHandle(); }
    // The file is ahead by what is still in the window: with 2048 bytes fetched from position 0
    // and 2000 of them left, the reader is at 48.
    u32 GetPosition() const override { return mFile.GetPosition() - GetWindowLeft(); }

protected:
    u32 Fetch(u32 size, void *destination) override { return mFile.Read(size, destination); }
    bool SkipSource(u32 size) override { return mFile.Skip(size) == size; }
    u32 GetSourceLeft() const override { return mFile.GetReadableBytes(); }

private:
    Stream &mFile;
    u8 mBytes[2048]; // files have their own, and are read within each other
};
}

static thread_local ChunkPlace sPlace;
static thread_local const OpenFile *sOpenFiles;
static ChunkLoaderHooks sHooks;
static std::atomic<ChunkFaultObserver> sFaultObserver;
static ReentrantLock sFaultLock;

void SetChunkLoaderHooks(const ChunkLoaderHooks &hooks)
{
    sHooks = hooks;
}

void SetChunkFaultObserver(ChunkFaultObserver observer)
{
    // Waits for a running call, so that no other thread is still in the old observer when this
    // returns.
    ScopedLock lock(sFaultLock);
    sFaultObserver = observer;
}

const char *GetChunkFileName()
{
    return sPlace.mFile;
}

bool IsReadingChunkFile(const char *path)
{
    const NameHash name = HashName(path);
    const OpenFile *file = sOpenFiles;
    while (file && file->mPath != name)
    {
        file = file->mOuter;
    }
    return file != nullptr;
}

static void ReportFault(const char *reason, u32 unread)
{
    if (!sFaultObserver.load(std::memory_order_relaxed))
    {
        return;
    }
    ScopedLock lock(sFaultLock);
    // Read again under the lock, because the observer may have been removed since the first look,
    // which only spares the lock when there is none.
    if (const ChunkFaultObserver observer = sFaultObserver)
    {
        observer({sPlace.mFile, sPlace.mType, sPlace.mOffset, reason, unread});
    }
}

static ChunkType *FindChunkType(Span<ChunkType> types, u32 type)
{
    for (ChunkType &row : types)
    {
        if (row.mType == type)
        {
            return &row;
        }
    }
    return nullptr;
}

static bool SetReader(Span<ChunkType> types, u32 type, ChunkReader reader)
{
    ChunkType *row = FindChunkType(types, type);
    return EnterFunction(row ? &row->mReader : nullptr, reader);
}

bool SetChunkReader(u32 type, ChunkReader reader)
{
    return SetReader(GetChunkTypes(), type, reader);
}

bool SetStateChunkReader(u32 type, ChunkReader reader)
{
    return SetReader(GetStateChunkTypes(), type, reader);
}

bool ReadChunkType(Stream &stream, ChunkHeader &header)
{
    if (stream.mChunk.mState == Stream::ChunkState::Broken)
    {
        return false;
    }
    stream.mFailure = nullptr;
    stream.mRecordDepth = 0;
    stream.mChunk.mStart = stream.GetPosition();
    if (stream.Read(4, &header.mType) != 4)
    {
        // With fewer than 4 bytes left the list counts as ended, just as at a type of 0.
        header.mType = 0;
        if (stream.GetBytesLeft() >= 4) // there is more, but it can't be had
        {
            stream.mChunk.mState = Stream::ChunkState::Broken;
            ReportFault("the rest can't be read", stream.GetBytesLeft());
            return false;
        }
    }
    stream.mChunk.mType = header.mType;
    stream.mChunk.mState = header.mType ? Stream::ChunkState::TypeRead : Stream::ChunkState::AtEnd;
    return header.mType != 0;
}

bool ReadChunkHeader(Stream &stream, ChunkHeader &header, u32 headerSize)
{
    Stream::ChunkState &chunk = stream.mChunk;
    if (chunk.mState == Stream::ChunkState::Broken)
    {
        return false;
    }
    // The type is already in the header, so a headerSize of 20 reads 16 more bytes. mSize must
    // cover the header, and mEnd must not wrap.
    if (headerSize > sizeof(ChunkHeader) ||
        stream.Read(headerSize - 4, reinterpret_cast<u8 *>(&header) + 4) != headerSize - 4 ||
        header.mSize < headerSize || header.mSize > ~0u - chunk.mStart)
    {
        chunk.mState = Stream::ChunkState::Broken;
        return false;
    }
    chunk.mEnd = chunk.mStart + header.mSize;
    chunk.mState = Stream::ChunkState::InBody;
    return true;
}

bool SkipChunk(Stream &stream)
{
    // Leaves nothing unread, so ReportReading finds no fault in a chunk that was skipped on
    // purpose.
    stream.Skip(stream.GetReadableBytes());
    return true;
}

bool SkipToChunkEnd(Stream &stream)
{
    Stream::ChunkState &chunk = stream.mChunk;
    if (chunk.mState == Stream::ChunkState::Broken)
    {
        return false;
    }
    const u32 position = stream.GetPosition();
    // A chunk at 8 with a size of 40 ends at 48: from 30 this skips 18 bytes, but at 50 the
    // reading has gone too far and the list is broken.
    const bool isAtEnd = chunk.mEnd == position ||
                         (chunk.mEnd > position && stream.Skip(chunk.mEnd - position) == chunk.mEnd - position);
    chunk.mState = isAtEnd ? Stream::ChunkState::Between : Stream::ChunkState::Broken;
    return isAtEnd;
}

static void ReportReading(bool isAccepted, const Stream &stream)
{
    const u32 unread = stream.GetReadableBytes();
    // One fault at most, the stream's failure first, since a reader may refuse the chunk because
    // of it. In an accepted chunk 3 unread bytes pass, 4 are reported.
    if (stream.HasFailed())
    {
        ReportFault(stream.GetFailure(), unread);
    }
    else if (!isAccepted)
    {
        ReportFault("refused", unread);
    }
    else if (unread > kPaddingAtEnd)
    {
        ReportFault(kHalfRead, unread);
    }
}

void CheckRecordEnd(Stream &record, const char *what)
{
    if (record.HasFailed() || record.GetReadableBytes() > kPaddingAtEnd)
    {
        // On the stack, so an observer that keeps the reason must copy it.
        char reason[128];
        FormatString(reason, sizeof(reason), "%s: %s", what, record.HasFailed() ? record.GetFailure() : kHalfRead);
        ReportFault(reason, record.GetReadableBytes());
    }
}

static void ReadHandedChunk(void *item)
{
    HandedChunk *chunk = static_cast<HandedChunk *>(item);
    // The thread may be inside a chunk already, as when HandToMainThread calls this directly.
    const ChunkPlace outerPlace = sPlace;
    sPlace = chunk->mPlace;
    MemoryStream stream(chunk->mBytes, chunk->mSize);
    stream.SetPosition(chunk->mBodyOffset);
    ReportReading(chunk->mReader(chunk->mHeader, stream), stream);
    // Must come before the block is freed, because sPlace.mFile points into it.
    sPlace = outerPlace;
    FreeHeap(chunk);
}

/// Returns false if the chunk has to be read here. The stream is then still at the start of its body.
static bool HandToMainThread(const ChunkType &row, const ChunkHeader &header, Stream &stream)
{
    if (!row.mOnMainThread || !sHooks.mHandToMainThread)
    {
        return false;
    }
    // Some records align to the position in the file, so the body's offset keeps its last two bits.
    const u32 bodyOffset = stream.GetPosition() & 3;
    const u32 size = stream.GetReadableBytes();
    const size_t nameSize = std::strlen(sPlace.mFile) + 1;
    // In one block: the HandedChunk, 0 to 3 unused bytes, the body and the name. A body at file
    // position 42 gets an offset of 2. If there is no memory, nothing has been read yet, so the
    // chunk can still be read here.
    u8 *block = static_cast<u8 *>(AllocHeap(sizeof(HandedChunk) + bodyOffset + size + nameSize));
    if (!block)
    {
        return false;
    }
    u8 *bytes = block + sizeof(HandedChunk);
    if (size > 0 && stream.Read(size, bytes + bodyOffset) != size)
    {
        FreeHeap(block);
        ReportFault("can't be read", size);
        return true;
    }
    u8 *name = bytes + bodyOffset + size;
    // Copied, because the caller's string may be gone when the main thread gets to the chunk.
    std::memcpy(name, sPlace.mFile, nameSize);
    HandedChunk *chunk = new (block) HandedChunk{header, sPlace, row.mReader, bytes, bodyOffset + size, bodyOffset};
    chunk->mPlace.mFile = reinterpret_cast<const char *>(name);
    // FreeHeap is enough to drop a chunk, since nothing in it owns other memory. If the hook
    // refuses, the stream's bytes are already used up, so the copy is read instead.
    if (!sHooks.mHandToMainThread(ReadHandedChunk, FreeHeap, chunk))
    {
        ReadHandedChunk(chunk);
    }
    return true;
}

/// Behind the type: header, body, and on to the next chunk. A null row is skipped.
static void ReadRestOfChunk(const ChunkType *row, ChunkHeader &header, Stream &stream)
{
    const ChunkPlace outerPlace = sPlace;
    sPlace.mType = header.mType;
    sPlace.mOffset = stream.mChunk.mStart;
    // An unknown type has no listed header size, but the first 16 bytes include the chunk's size,
    // which is enough to get past it.
    if (ReadChunkHeader(stream, header, row ? row->mHeaderSize : kShortHeaderSize))
    {
        if (!row)
        {
            ReportFault("unknown type", stream.GetReadableBytes());
        }
        else if (row->mReader && !HandToMainThread(*row, header, stream))
        {
            ChunkBodyStream body(stream);
            ReportReading(row->mReader(header, body), body);
        }
    }
    // Also fails after a bad header. The state is then Broken, so the next ReadChunkType returns
    // false and ends the list.
    if (!SkipToChunkEnd(stream))
    {
        ReportFault("doesn't fit into its file", stream.GetBytesLeft());
    }
    sPlace = outerPlace;
}

bool DispatchChunk(Stream &stream)
{
    ChunkHeader header;
    if (!ReadChunkType(stream, header))
    {
        return false;
    }
    ReadRestOfChunk(FindChunkType(GetChunkTypes(), header.mType), header, stream);
    return true;
}

bool DispatchStateChunk(Stream &stream)
{
    ChunkHeader header;
    if (!ReadChunkType(stream, header))
    {
        return false;
    }
    const ChunkType *row = FindChunkType(GetStateChunkTypes(), header.mType);
    // Without a row the stream stays just behind the type in state TypeRead, from which ReadState
    // can tell that the list didn't reach its end.
    if (row)
    {
        ReadRestOfChunk(row, header, stream);
    }
    return row != nullptr;
}

static bool ReadMagic(Stream &stream, u32 significant)
{
    char magic[8];
    if (stream.Read(8, magic) != 8)
    {
        return false;
    }
    for (u32 i = 0; i < significant; ++i)
    {
        // Capitals count as small letters, so "KOVRA" passes as well as "Kovra".
        const char c = magic[i] >= 'A' && magic[i] <= 'Z' ? static_cast<char>(magic[i] - 'A' + 'a') : magic[i];
        if (c != "kovra   "[i])
        {
            return false;
        }
    }
    return true;
}

bool CheckStreamHeader(Stream &stream)
{
    return ReadMagic(stream, 5);
}

bool ReadChunks(Stream &stream, const char *fileName)
{
    if (!ReadMagic(stream, 8))
    {
        return false;
    }
    const ChunkPlace outerPlace = sPlace;
    sPlace = {fileName ? fileName : ""};
    const OpenFile file = {HashName(fileName), sOpenFiles};
    // The list points to a local variable, so it must be unlinked before returning. A reader that
    // loads another file puts that one in front.
    sOpenFiles = &file;
    while (!(sHooks.mShouldStop && sHooks.mShouldStop()) && DispatchChunk(stream))
    {
    }
    sOpenFiles = file.mOuter;
    sPlace = outerPlace;
    return true;
}

void BeginChunk(Stream &stream, u32 type, u32 version, u32 fourth)
{
    // mStart holds one chunk only: beginning a second loses the place where EndChunk enters the
    // first one's size.
    if (stream.mChunk.mState == Stream::ChunkState::Writing)
    {
        stream.Fail("a chunk begins inside another");
    }
    stream.mChunk.mState = Stream::ChunkState::Writing;
    stream.mChunk.mStart = stream.GetPosition();
    WriteStreamU32(stream, type);
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, version);
    WriteStreamU32(stream, fourth);
}

void EndChunk(Stream &stream)
{
    // Padding comes first so that the size includes it: a 16-byte header and 5 bytes of body give
    // 24, and a reader may leave the last 3 unread.
    AlignStreamWrite(stream);
    const u32 size = stream.GetPosition() - stream.mChunk.mStart;
    if (stream.WriteAt(4, &size, stream.mChunk.mStart + 4) != 4)
    {
        stream.Fail("a chunk's size can't be entered");
    }
    stream.mChunk.mState = Stream::ChunkState::Between;
}
}
