#pragma once

// Named lists of effects. A sound names one for its voice, a mixer state one for the environment. Thread-safe.

#include "audio/effects/effect_parameters.h"
#include "core/containers/dynamic_array.h"
#include "core/containers/dynamic_string.h"

namespace Kovra
{
class ChunkFileWriter;
class MixerEffect;
struct AudioVoice;

struct EffectChain
{
    DynamicString mName;
    DynamicArray<EffectParameters> mBlocks;
};

/// Registers the reader of "ADSP" chunks.
void StartEffectChains();

/// Call it when audio shuts down. Voices keep the effects that they have.
void ClearEffectChains();

/// Stores a copy of the first kMostAudioEffects blocks and warns on the console if there are more. The first chain of a
/// name stays. Returns false if out of memory.
bool StoreEffectChain(NameHash name, const EffectChain &chain);

/// Returns null if there is none. The pointer stays valid, and the chain unchanged, until ClearEffectChains.
const EffectChain *FindEffectChain(NameHash name);

/// Creates an effect for SetAudioEffects. Returns null for an unknown type.
[[nodiscard]] MixerEffect *CreateAudioEffect(EffectType type);

/// Gives a source or bus new effects, one for each block. The name 0 removes all effects. An unknown name changes
/// nothing.
void ApplyEffectChain(NameHash name, AudioVoice *voice);

void WriteEffectChainChunk(ChunkFileWriter &file, Span<const EffectChain> chains);
}
