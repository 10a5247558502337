#include "audio/audio.h"
#include "audio/effects/effect_chains.h"
#include "audio/engine/streamed_sources.h"
#include "audio/engine/wave_samples.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/resource_chunks.h"

namespace Kovra
{
void RegisterAudioReaders()
{
    SetResourceReader(ResourceKind::Sound, 0, ReadWaveResource);
    SetChunkReader(ChunkCode("ASTS"), ReadStreamedSourcesChunk);
    StartEffectChains();
    // Not built yet: RegisterMixerReaders, RegisterSoundReaders.
}
}
