/*
 * Maps the hash of a sound's name to the path, offset and size of a wave inside a larger file.
 * Reading a chunk registers its entries one by one, and a lookup later copies an entry out by its
 * hash. Threads share the table, so the functions that touch it take one lock and hand out copies,
 * never pointers into it. Writing lays out the list first and the waves behind it, in the form
 * that the reader expects of the current version.
 */
#include "audio/engine/streamed_sources.h"

#include "core/console/print.h"
#include "core/containers/hash_table.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "core/text/narrow_text.h"
#include "core/threads/lock.h"
#include "resources/chunks/chunk_file.h"
#include "resources/levels/file_paths.h"

namespace Kovra
{
namespace
{
// Version 0 has each wave behind its entry. Version 1 has offsets, and all waves behind the list. Version 2 may have
// them in a file beside this one.
constexpr u32 kVersion = 2;

// The table's key is a hash, which can't be turned back into text, so the name is kept for the
// console.
struct Entry
{
    StreamedSource mSource;
    char mName[64] = {};
    bool mIsReported = false;
};
}

static ReentrantLock sLock;
static HashTable<Entry> sSources(256);

bool FindStreamedSource(NameHash name, StreamedSource &outSource)
{
    const ScopedLock lock(sLock);
    const Entry *entry = sSources.FindHashEntry(name);
    if (entry)
    {
        outSource = entry->mSource;
    }
    return entry != nullptr;
}

bool AddStreamedSource(const char *name, const StreamedSource &source)
{
    // The flag starts out false again, so a source that replaces another can be reported anew.
    Entry entry = {source};
    CopyStringBounded(entry.mName, name, sizeof(entry.mName));
    const NameHash key = HashName(name);
    const ScopedLock lock(sLock);
    sSources.RemoveHashEntry(key);
    return sSources.InsertHashEntry(key, entry) != nullptr;
}

void ReportStreamedSource(NameHash name, const char *reason)
{
    Entry copy;
    {
        const ScopedLock lock(sLock);
        Entry *entry = sSources.FindHashEntry(name);
        if (!entry || std::exchange(entry->mIsReported, true))
        {
            return;
        }
        copy = *entry;
    }
    // Prints from the copy, after the lock is released, so a slow console doesn't hold up threads
    // that look for sources.
    ConsolePrint(u"Sound %S in %S can't be played: %S", copy.mName, copy.mSource.mPath, reason);
}

void ClearStreamedSources()
{
    const ScopedLock lock(sLock);
    sSources.DestroyHashTable();
}

bool ReadStreamedSourcesChunk(const ChunkHeader &header, Stream &stream)
{
    constexpr u32 kLeastEntrySize = 9;
    if (header.mVersion > kVersion)
    {
        return false;
    }
    const u32 count = ReadStreamCount(stream, kLeastEntrySize);
    const bool areBeside = header.mVersion >= 2 && ReadStreamBool(stream);
    StreamedSource source;
    if (!areBeside)
    {
        CopyStringBounded(source.mPath, GetChunkFileName(), sizeof(source.mPath));
    }
    else if (!ReplaceFileExtension(GetChunkFileName(), ".asr", source.mPath, sizeof(source.mPath)))
    {
        return false;
    }

    u32 bytesBehindList = 0;
    for (u32 index = 0; index < count; ++index)
    {
        char name[256];
        ReadStreamString(stream, name, sizeof(name));
        source.mLoops = ReadStreamBool(stream);
        source.mSize = ReadStreamU32(stream);
        if (header.mVersion == 0)
        {
            // In version 0 the wave starts right here, and skipping its bytes leads to the next
            // entry.
            source.mOffset = stream.GetPosition();
            SkipStreamBytes(stream, source.mSize);
        }
        else
        {
            source.mOffset = ReadStreamU32(stream);
            bytesBehindList += areBeside ? 0 : source.mSize;
        }
        // A failure halfway leaves the entries before it in the table.
        if (stream.HasFailed() || !AddStreamedSource(name, source))
        {
            return false;
        }
    }
    SkipStreamBytes(stream, bytesBehindList);
    return !stream.HasFailed();
}

static void WriteList(Stream &stream, Span<const StreamedWave> waves, u32 offset)
{
    WriteStreamU32(stream, waves.mCount);
    WriteStreamBool(stream, false);
    for (const StreamedWave &wave : waves)
    {
        CountingStream file;
        WriteRiffWave(file, wave.mFormat, wave.mSamples);
        WriteStreamString(stream, wave.mName);
        WriteStreamBool(stream, wave.mLoops);
        WriteStreamU32(stream, file.GetPosition());
        WriteStreamU32(stream, offset);
        offset += file.GetPosition();
    }
}

void WriteStreamedSourcesChunk(Stream &stream, Span<const StreamedWave> waves)
{
    BeginChunk(stream, ChunkCode("ASTS"), kVersion, 0);
    // A first pass with offset 0 measures the list, whose length doesn't depend on the offsets. If
    // the list starts at position 100 and takes 40 bytes, the first wave's offset is 140.
    CountingStream list;
    WriteList(list, waves, 0);
    WriteList(stream, waves, stream.GetPosition() + list.GetPosition());
    for (const StreamedWave &wave : waves)
    {
        WriteRiffWave(stream, wave.mFormat, wave.mSamples);
    }
    EndChunk(stream);
}
}
