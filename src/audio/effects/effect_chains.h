#pragma once

// Named lists of effects. A sound names one for its voice, a mixer state one for the environment. Any thread.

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

/// Enters the reader of "ADSP" chunks.
void StartEffectChains();

/// When audio shuts down. Voices keep the effects that they have.
void ClearEffectChains();

/// Stores a copy, of the first kMostAudioEffects blocks: the console is told of more. A name that is taken keeps its
/// chain. False when there is no memory.
bool StoreEffectChain(NameHash name, const EffectChain &chain);

/// Null for none. A chain stays as and where it is until ClearEffectChains.
const EffectChain *FindEffectChain(NameHash name);

/// For SetAudioEffects. Null for a type that doesn't exist.
[[nodiscard]] MixerEffect *CreateAudioEffect(EffectType type);

/// Gives a source or bus new effects, one for each block. The name 0 takes its effects away. An unknown name changes
/// nothing.
void ApplyEffectChain(NameHash name, AudioVoice *voice);

void WriteEffectChainChunk(ChunkFileWriter &file, Span<const EffectChain> chains);
}
