/*
 * Keeps sets of effect layers under the hashes of their names, and reads, writes, blends and draws
 * them. StartScreenEffectSets registers the chunk readers, so it must run before data files with
 * these chunks are read. One reader fills the store with sets, the other fills a list of
 * replacements. FindScreenEffectSet joins the two: it first exchanges the name according to the
 * chosen variant, then looks in the store. Loading threads and the main thread share the
 * replacement list, which is why it has a lock.
 */
#include "render/screen/layers/effect_sets.h"

#include "core/maths/scalar.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "core/threads/lock.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/stores/load_set_store.h"

namespace Kovra
{
namespace
{
struct Replacement
{
    u32 mVariant;
    u32 mSource;
    u32 mTarget;
};
}

static LoadSetStore<ScreenEffectSet> sSets(64);
// It must be reentrant: ReadReplacementChunk holds it while it calls FindReplacement, which takes
// it again.
static ReentrantLock sLock; // guards the replacements
static DynamicArray<Replacement> sReplacements;
static u32 sVariant = 0;

void ScreenEffectSet::ClearLayers()
{
    for (ScreenEffectLayer *layer : mLayers)
    {
        delete layer;
    }
    mLayers.ClearBuffer();
}

// Files

void ReadScreenEffectSet(ScreenEffectSet &set, Stream &stream, u32 version)
{
    // Type, version, size and mask, four bytes each: a layer without fields.
    constexpr u32 kSmallestLayer = 16;
    set.ClearLayers();
    set.mName = ReadStreamU32(stream);
    ReadStreamString(stream, nullptr, 0); // the name itself
    set.mPriority = version >= 2 ? ReadStreamI32(stream) : 5;
    set.mIsExclusive = version >= 3 ? ReadStreamBool(stream) : true;
    for (u32 side = 0; side < 4; ++side)
    {
        // Records before version 4 cover the whole picture: sides 0 and 1 become 0, sides 2 and 3
        // become 1.
        set.mRectangle[side] = version >= 4 ? ReadStreamF32(stream) : side < 2 ? 0.0f : 1.0f;
    }
    for (u32 left = ReadStreamCount(stream, kSmallestLayer); left > 0 && !stream.HasFailed(); --left)
    {
        ScreenEffectLayer *layer = CreateScreenEffectLayer(ReadStreamU32(stream));
        if (!layer)
        {
            // Moves the stream to the next layer, so that one unknown kind doesn't cost the rest
            // of the set.
            SkipLayerRecord(stream);
            continue;
        }
        layer->Load(stream);
        // The set owns a layer only once it is in the list. The record has been read by then, so
        // the next one still starts in the right place.
        if (!set.mLayers.GrowAndAppend(layer))
        {
            delete layer;
        }
    }
}

static bool ReadSetChunk(const ChunkHeader &header, Stream &stream)
{
    auto *set = new (std::nothrow) ScreenEffectSet;
    if (!set)
    {
        return false;
    }
    ReadScreenEffectSet(*set, stream, header.mVersion);
    // Comes before the check, so that a failure here also discards the set.
    AlignStreamRead(stream);
    if (stream.HasFailed())
    {
        delete set;
        return false;
    }
    return sSets.InsertStoreEntry(set->mName, set) != nullptr;
}

void WriteScreenEffectSet(Stream &stream, const char *name, const ScreenEffectSet &set)
{
    // The hash comes from the name passed in, not from set.mName. The order of these writes must
    // match what ReadScreenEffectSet expects for kScreenEffectVersion.
    WriteStreamU32(stream, HashName(name));
    WriteStreamString(stream, name);
    WriteStreamI32(stream, set.mPriority);
    WriteStreamBool(stream, set.mIsExclusive);
    for (const f32 side : set.mRectangle)
    {
        WriteStreamF32(stream, side);
    }
    WriteStreamU32(stream, set.mLayers.GetCount());
    for (ScreenEffectLayer *layer : set.mLayers)
    {
        layer->Write(stream);
    }
}

void WriteScreenEffectSetChunk(ChunkFileWriter &file, const char *name, ScreenEffectSet &set)
{
    BeginChunk(file, ChunkCode("FSX2"), kScreenEffectVersion, 0);
    WriteScreenEffectSet(file, name, set);
    EndChunk(file);
}

// Replacements: a list for each variant of pairs, whose first set gives its place to the second.

static u32 FindReplacement(u32 variant, u32 name)
{
    const ScopedLock lock(sLock);
    for (const Replacement &replacement : sReplacements)
    {
        if (replacement.mVariant == variant && replacement.mSource == name)
        {
            return replacement.mTarget;
        }
    }
    // 0 stands for no replacement, so it can't serve as the name of a target.
    return 0;
}

static bool ReadReplacementChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion != 0)
    {
        return SkipChunk(stream);
    }
    for (u32 groups = ReadStreamCount(stream, 8); groups > 0 && !stream.HasFailed(); --groups)
    {
        const u32 variant = ReadStreamU32(stream);
        for (u32 pairs = ReadStreamCount(stream, 8); pairs > 0; --pairs)
        {
            const u32 source = ReadStreamU32(stream);
            const u32 target = ReadStreamU32(stream);
            // The lock spans both the search and the append, so that two threads can't add the
            // same source twice.
            const ScopedLock lock(sLock);
            // The first pair for a source wins: after 5 to 9 in variant 1, a later 5 to 12 in that
            // variant is ignored.
            if (source != 0 && FindReplacement(variant, source) == 0)
            {
                sReplacements.GrowAndAppend({variant, source, target});
            }
        }
    }
    return !stream.HasFailed();
}

void SetScreenEffectVariant(u32 variant)
{
    sVariant = variant;
}

// The store

void StartScreenEffectSets()
{
    SetChunkReader(ChunkCode("FSX2"), ReadSetChunk);
    SetChunkReader(ChunkCode("AFSO"), ReadReplacementChunk);
}

void ClearScreenEffectSets()
{
    sSets.ClearStore();
    const ScopedLock lock(sLock);
    sReplacements.ClearBuffer();
    sVariant = 0;
}

ScreenEffectSet *FindScreenEffectSet(u32 name)
{
    // Names are exchanged once, not in a chain: with 5 to 9 and 9 to 12, asking for 5 gives set 9.
    // If the target isn't loaded, the set first asked for is not tried instead.
    const u32 replacement = sVariant != 0 ? FindReplacement(sVariant, name) : 0;
    return sSets.FindStoreEntry(replacement != 0 ? replacement : name);
}

// Using sets

static ScreenEffectLayer *FindLayer(const ScreenEffectSet &set, EffectLayerType type)
{
    for (ScreenEffectLayer *layer : set.mLayers)
    {
        if (layer->GetTypeId() == type)
        {
            return layer;
        }
    }
    return nullptr;
}

void BlendScreenEffectSets(const ScreenEffectSet &from, const ScreenEffectSet &to, ScreenEffectSet &into, f32 t)
{
    for (u32 side = 0; side < 4; ++side)
    {
        into.mRectangle[side] = BlendValue(from.mRectangle[side], to.mRectangle[side], t);
    }
    for (ScreenEffectLayer *layer : into.mLayers)
    {
        // The first layer of the kind is taken from each side, so two layers of one kind in `into`
        // get the same sources. A kind that either side lacks keeps the values it has in `into`.
        ScreenEffectLayer *start = FindLayer(from, layer->GetTypeId());
        ScreenEffectLayer *end = FindLayer(to, layer->GetTypeId());
        if (start && end)
        {
            layer->Blend(*start, *end, t);
        }
    }
}

void DrawScreenEffectSet(ScreenEffectSet &set, f32 weight)
{
    for (ScreenEffectLayer *layer : set.mLayers)
    {
        if (layer->IsDrawn())
        {
            layer->Draw(weight);
        }
    }
}
}
