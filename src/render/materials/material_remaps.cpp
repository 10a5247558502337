#include "render/materials/material_remaps.h"

#include "core/containers/hash_table.h"
#include "core/containers/tree_map.h"
#include "core/streams/primitives.h"
#include "core/threads/lock.h"
#include "render/materials/material_table.h"
#include "resources/chunks/chunk_file.h"

namespace Kovra
{
namespace
{
constexpr u32 kChunkType = ChunkCode("AMRO");
constexpr u32 kChunkVersion = 1;

struct MaterialRemapSet
{
    HashTable<NameHash> mReplacements{64};
    NameHash mFallback = 0;
};
}

static ReentrantLock sLock;
static TreeMap<MaterialRemapSet *> sSets;
static MaterialRemapSet *sCurrent = nullptr;

static MaterialRemapSet *FindMaterialRemapSet(u32 set)
{
    MaterialRemapSet *const *entry = sSets.FindTreeMapEntry(set);
    return entry ? *entry : nullptr;
}

static void SetCurrent(MaterialRemapSet *set)
{
    __atomic_store_n(&sCurrent, set, __ATOMIC_RELEASE);
    RaiseMaterialRevision();
}

bool SelectMaterialRemapSet(u32 set)
{
    const ScopedLock lock(sLock);
    SetCurrent(FindMaterialRemapSet(set));
    return sCurrent != nullptr;
}

void ClearMaterialRemapSet()
{
    SetCurrent(nullptr);
}

NameHash RemapMaterial(NameHash material)
{
    const MaterialRemapSet *current = __atomic_load_n(&sCurrent, __ATOMIC_ACQUIRE);
    if (!current)
    {
        return material;
    }
    const ScopedLock lock(sLock);
    const NameHash *replacement = current->mReplacements.FindHashEntry(material);
    return replacement ? *replacement : current->mFallback ? current->mFallback : material;
}

bool CreateMaterialRemapSet(u32 set, NameHash replacement)
{
    const ScopedLock lock(sLock);
    if (MaterialRemapSet *earlier = FindMaterialRemapSet(set))
    {
        earlier->mFallback = earlier->mFallback ? earlier->mFallback : replacement;
        return true;
    }
    auto *created = new MaterialRemapSet;
    created->mFallback = replacement;
    if (!sSets.InsertTreeMapEntry(set, created))
    {
        delete created;
        return false;
    }
    return true;
}

bool AddMaterialRemap(u32 set, const MaterialRemap &remap)
{
    const ScopedLock lock(sLock);
    MaterialRemapSet *found = FindMaterialRemapSet(set);
    return found && (found->mReplacements.InsertHashEntry(remap.mSource, remap.mReplacement) ||
                     found->mReplacements.FindHashEntry(remap.mSource));
}

void FreeMaterialRemapSets()
{
    ClearMaterialRemapSet();
    const ScopedLock lock(sLock);
    for (auto &entry : sSets)
    {
        delete entry.mValue;
    }
    sSets.ClearTreeMap();
}

bool ReadMaterialRemapChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > kChunkVersion)
    {
        return false;
    }
    for (u32 sets = ReadStreamCount(stream, 8); sets > 0; --sets)
    {
        const u32 set = ReadStreamU32(stream);
        const u32 count = ReadStreamCount(stream, sizeof(MaterialRemap));
        if (stream.HasFailed() || !CreateMaterialRemapSet(set))
        {
            return false;
        }
        for (u32 i = 0; i < count; ++i)
        {
            const NameHash source = ReadStreamU32(stream);
            AddMaterialRemap(set, {source, ReadStreamU32(stream)});
        }
    }
    return !stream.HasFailed();
}

void WriteMaterialRemapChunk(Stream &stream, u32 set, Span<const MaterialRemap> remaps)
{
    BeginChunk(stream, kChunkType, kChunkVersion, 0);
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, set);
    WriteStreamU32(stream, remaps.mCount);
    for (const MaterialRemap &remap : remaps)
    {
        WriteStreamU32(stream, remap.mSource);
        WriteStreamU32(stream, remap.mReplacement);
    }
    EndChunk(stream);
}
}
