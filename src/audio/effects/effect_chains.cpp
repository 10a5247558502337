#include "audio/effects/effect_chains.h"

#include "audio/effects/dynamics.h"
#include "audio/effects/equalisers.h"
#include "audio/effects/modulation.h"
#include "core/console/print.h"
#include "core/containers/tree_map.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "core/threads/lock.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

namespace Kovra
{
static constexpr u32 kChunkType = ChunkCode("ADSP");
static constexpr u32 kChunkVersion = 1;

// The least that they take in a file, in bytes.
static constexpr u32 kLeastChainSize = 8;
static constexpr u32 kLeastBlockSize = 8;

static ReentrantLock sLock;
static TreeMap<EffectChain> sChains;

void ClearEffectChains()
{
    const ScopedLock lock(sLock);
    sChains.ClearTreeMap();
}

bool StoreEffectChain(NameHash name, const EffectChain &chain)
{
    EffectChain copy;
    if (!copy.mName.AssignText(chain.mName.GetText()) || !copy.mBlocks.CopyArray(chain.mBlocks))
    {
        return false;
    }
    if (copy.mBlocks.GetCount() > kMostAudioEffects)
    {
        ConsolePrint(u"Effect chain %S: only its first %d effects are used", copy.mName.GetText(), kMostAudioEffects);
        copy.mBlocks.TruncateArray(kMostAudioEffects);
    }
    const ScopedLock lock(sLock);
    return sChains.FindTreeMapEntry(name) || sChains.InsertTreeMapEntry(name, std::move(copy));
}

const EffectChain *FindEffectChain(NameHash name)
{
    const ScopedLock lock(sLock);
    return sChains.FindTreeMapEntry(name);
}

MixerEffect *CreateAudioEffect(EffectType type)
{
    switch (type)
    {
    case EffectType::ThreeBandEq:
        return new (std::nothrow) ThreeBandEq;
    case EffectType::NoiseModulator:
        return new (std::nothrow) NoiseModulator;
    case EffectType::Flanger:
        return new (std::nothrow) Flanger;
    case EffectType::Chorus:
        return new (std::nothrow) Chorus;
    case EffectType::DuckingCompressor:
        return new (std::nothrow) DuckingCompressor;
    case EffectType::MonoReverb:
        return new (std::nothrow) MonoReverb;
    case EffectType::ParametricEq:
        return new (std::nothrow) ParametricEq;
    case EffectType::Limiter:
        return new (std::nothrow) Limiter;
    }
    return nullptr;
}

void ApplyEffectChain(NameHash name, AudioVoice *voice)
{
    if (name == 0)
    {
        SetAudioEffects(voice, nullptr, 0);
        return;
    }
    const EffectChain *chain = FindEffectChain(name);
    if (!voice || !chain)
    {
        return;
    }
    // The effects get their data while they are still ours, so that no pass hears the defaults.
    MixerEffect *effects[kMostAudioEffects] = {};
    for (u32 i = 0; i < chain->mBlocks.GetCount(); ++i)
    {
        effects[i] = CreateAudioEffect(chain->mBlocks[i].TypeId());
        if (effects[i])
        {
            effects[i]->SetData(chain->mBlocks[i].Data());
        }
    }
    SetAudioEffects(voice, effects, chain->mBlocks.GetCount());
}

static void TransferFields(RecordFields &fields, const EffectChain &chain)
{
    fields(chain.mName);
    fields.List(chain.mBlocks,
                [&](const EffectParameters &block)
                {
                    const EffectType type = fields.Value(fields.IsReading() ? EffectType() : block.TypeId());
                    if (fields.IsReading() && !CreateEffectParameters(type, fields.Edit(block)))
                    {
                        return fields.Fail("an effect of an unknown type");
                    }
                    fields(block);
                });
}

/// The chains before a damaged one are kept.
static bool ReadEffectChainChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion != kChunkVersion)
    {
        return false;
    }
    const u32 count = ReadStreamCount(stream, kLeastChainSize);
    for (u32 i = 0; i < count; ++i)
    {
        EffectChain chain;
        ReadRecord(stream, chain);
        if (stream.HasFailed() || !StoreEffectChain(HashName(chain.mName.GetText()), chain))
        {
            return false;
        }
    }
    return !stream.HasFailed();
}

void WriteEffectChainChunk(ChunkFileWriter &file, Span<const EffectChain> chains)
{
    BeginChunk(file, kChunkType, kChunkVersion, 0);
    WriteStreamU32(file, chains.mCount);
    for (const EffectChain &chain : chains)
    {
        WriteRecord(file, chain);
    }
    EndChunk(file);
}

void StartEffectChains()
{
    SetChunkReader(kChunkType, ReadEffectChainChunk);
}
}
