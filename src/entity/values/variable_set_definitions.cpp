#include "core/containers/hash_table.h"
#include "core/streams/primitives.h"
#include "core/threads/lock.h"
#include "entity/values/variable_set.h"
#include "resources/chunks/chunk_file.h"

namespace Kovra
{
static ReentrantLock sLock; // files are read on the loader's thread
static constinit HashTable<VariableSet *> sDefinitions(64);

void InitVariableSets()
{
    SetChunkReader(ChunkCode("AXBB"), ReadVariableSetsChunk);
}

VariableSet *CreateVariableSet(NameHash id)
{
    ScopedLock lock(sLock);
    VariableSet *const *definition = sDefinitions.FindHashEntry(id);
    VariableSet *copy = definition ? new (std::nothrow) VariableSet : nullptr;
    if (copy && !copy->CopyVariableSet(**definition))
    {
        delete copy;
        copy = nullptr;
    }
    return copy;
}

void ClearVariableSetDefinitions()
{
    ScopedLock lock(sLock);
    sDefinitions.DeleteHashTableValues();
}

static void ReadVariableSetDefinition(Stream &stream)
{
    auto *set = new (std::nothrow) VariableSet;
    if (!set)
    {
        stream.Fail("no memory for a set of variables");
        return;
    }
    bool isKept = set->LoadVariableSet(stream);
    if (isKept)
    {
        ScopedLock lock(sLock);
        isKept = sDefinitions.InsertHashEntry(set->mId, set) != nullptr;
    }
    if (!isKept)
    {
        delete set;
    }
}

// Bit of the chunk's fourth word: the body has a version of its own.
static constexpr u32 kHasFormVersion = 1;

bool ReadVariableSetsChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion != 0 || ((header.mFourth & kHasFormVersion) && ReadStreamU32(stream) != 0))
    {
        return false;
    }
    const i32 count = ReadStreamI32(stream);
    for (i32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        ReadVariableSetDefinition(stream);
    }
    return !stream.HasFailed();
}

void WriteVariableSetsChunk(Stream &stream, Span<const VariableSet *const> sets)
{
    BeginChunk(stream, ChunkCode("AXBB"), 0, 0);
    WriteStreamU32(stream, sets.mCount);
    for (const VariableSet *set : sets)
    {
        set->SaveVariableSet(stream);
    }
    EndChunk(stream);
}
}
