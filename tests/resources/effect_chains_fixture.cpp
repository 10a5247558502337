/*
 * Writes one chain with a parameter block for each effect type and later finds it by the hash of
 * its name. Each block that was read back then drives an effect over a few samples.
 */
#include "audio/effects/effect_chains.h"
#include "core/text/name_hash.h"
#include "platform/audio/audio_output.h"
#include "platform/audio/mixer_effect.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteEveryEffect(ChunkFileWriter &file)
{
    EffectChain chain;
    chain.mName.AssignText("All");
    EffectParameters block;
    // Types have to count up from 0 without gaps, as the first one that gives no parameters ends
    // the loop.
    for (u32 type = 0; CreateEffectParameters(EffectType(type), block); ++type)
    {
        chain.mBlocks.GrowAndAppend(block);
    }
    WriteEffectChainChunk(file, {&chain, 1});
}

/// All values that were accepted must be safe to play.
static void PlayAndClear()
{
    // A damaged file may leave no chain, and then only the clearing remains.
    if (const EffectChain *chain = FindEffectChain(HashName("All")))
    {
        for (const EffectParameters &block : chain->mBlocks)
        {
            f32 samples[kAudioPassFrames] = {1, -1};
            MixerEffect *effect = CreateAudioEffect(block.TypeId());
            effect->SetData(block.Data());
            effect->ProcessSamples(samples, 1);
            delete effect;
        }
    }
    ClearEffectChains();
}

ReaderFixture Fixture_EffectChains()
{
    return {StartEffectChains, WriteEveryEffect, PlayAndClear};
}
}
