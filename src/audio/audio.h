#pragma once

// All sound of the game.
//
//     sounds/    sound events that game code plays by name, with or without a position
//     mixer/     categories with their volumes, and the states that change them
//     space/     listeners; the effects of distance, direction and walls; objects of the level: phonons, ambient
//                zones, reverb zones
//     dialogue/  spoken lines, with subtitles
//     music/     tracks whose layers follow the game's cues
//     engine/    waves, the voices that play them, and the buses that lead to the device
//     effects/   audio effects for voices and buses
//
// The samples are mixed below all this, in platform/audio, on a thread of their own. Without an engine ("-nosound") all
// calls are safe: they do nothing and report failure.

#include "core/types.h"

namespace Kovra
{
enum class AudioOutputKind;

/// The parts that UpdateAudio updates besides listeners and voices.
enum AudioUpdateFlags : u32
{
    kUpdateSounds = 0x01,
    kUpdateDialogue = 0x02,
    kUpdatePhonons = 0x04,
    kUpdateMusic = 0x08,
    kUpdateAmbientZones = 0x10,
    kUpdateReverbZones = 0x20,
    kUpdateOcclusion = 0x40, // voices may cast rays into the level
    kUpdateMixer = 0x80,
    kUpdateAllAudio = 0xFFFF,
};

/// A step of start-up, before any file is loaded. Plays on the sound card; without one, sounds still take their time
/// but are silent.
void InitAudio();

/// Selects the output that InitAudio opens instead of the sound card. For programs that drive the game.
void ChooseAudioOutput(AudioOutputKind output);

/// Like InitAudio, on the given output. `channels`: of an output without a sound card.
void InitAudioOn(AudioOutputKind output, u32 channels = 2);

/// Call it at least once a frame. Further calls in the same frame refill the streams and update what their flags add,
/// but don't advance time again.
void UpdateAudio(u32 flags);

/// Updates everything. Runs as a task of the level.
void UpdateAllAudio();

/// Stops all sound. Call it before the level's data is freed.
void UnloadLevelAudio();

/// A step of shut-down.
void ShutdownAudio();

/// Registers the chunk readers. InitAudio calls it; tools that only read files need nothing else.
void RegisterAudioReaders();

/// Registers the console commands. InitAudio calls it, InitAudioOn doesn't.
void RegisterAudioCommands();
}
