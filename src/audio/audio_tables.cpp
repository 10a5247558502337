#include "audio/audio.h"
#include "audio/dialogue/dialogue.h"
#include "audio/dialogue/dialogue_data.h"
#include "audio/effects/effect_chains.h"
#include "audio/engine/streamed_sources.h"
#include "audio/engine/wave_samples.h"
#include "audio/mixer/mixer_data.h"
#include "audio/music/music.h"
#include "audio/sounds/sound_chunks.h"
#include "audio/space/ambient_zones.h"
#include "audio/space/phonon_chunk.h"
#include "audio/space/reverb_blend.h"
#include "audio/space/reverb_zones.h"
#include "core/console/registry.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/resource_chunks.h"

namespace Kovra
{
void RegisterAudioReaders()
{
    SetResourceReader(ResourceKind::Sound, 0, ReadWaveResource);
    SetChunkReader(ChunkCode("ASTS"), ReadStreamedSourcesChunk);
    StartEffectChains();
    RegisterMixerReaders();
    RegisterSoundReaders();
    RegisterMusicReaders();
    RegisterDialogueReaders();
    RegisterDialogueStates();
    SetChunkReader(ChunkCode("SDPH"), ReadPhononChunk);
    RegisterAmbientZoneReaders();
    SetChunkReader(ChunkCode("RVBP"), ReadReverbPresetChunk);
    SetChunkReader(ChunkCode("RVBV"), ReadReverbZoneChunk);
}

void RegisterAudioCommands()
{
    const ConsolePermissionScope permission(kConsoleEveryone);
    RegisterCommand(
        u"Mute", MuteCommand, "Mute: mutes / unmutes all sound and music, independently of game options settings");
}
}
