#pragma once

// Everything that is heard.
//
//     sounds/    what game code asks for: an event by name, at a place or without one
//     mixer/     categories with their volumes, and the states that change them
//     space/     listeners; what distance, direction and walls do to a sound; what a level places: phonons,
//                ambient zones, reverb zones
//     dialogue/  who says what, with subtitles
//     music/     tracks whose layers follow the game by cues
//     engine/    waves, the voices that play them, and the buses that lead to the device
//     effects/   what voices and buses can do to their samples
//
// The samples are mixed below all this, in platform/audio, on a thread of their own. Without an engine ("-nosound")
// every call is still fine: it does nothing and says that it failed.

#include "core/types.h"

namespace Kovra
{
enum class AudioOutputKind;

/// What UpdateAudio steps beside listeners and voices.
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

/// A step of start-up, before any file is loaded. Plays on the sound card; where there is none, sounds still take
/// their time.
void InitAudio();

/// For who drives the program from outside: what InitAudio opens in place of the card.
void ChooseAudioOutput(AudioOutputKind output);

/// InitAudio on an output of the caller's choice. `channels`: of one without a card.
void InitAudioOn(AudioOutputKind output, u32 channels = 2);

/// At least once a frame. Further calls in the same frame serve the streams and what their flags add; nothing moves on
/// in time twice.
void UpdateAudio(u32 flags);

/// The task of a running level.
void UpdateAllAudio();

/// Ends all that sounds. Before the level's data goes.
void UnloadLevelAudio();

/// A step of shut-down.
void ShutdownAudio();

/// Part of InitAudio: enters the chunk readers. Tools that only read files call nothing else.
void RegisterAudioReaders();

/// Part of InitAudio, but not of InitAudioOn, which needs no console.
void RegisterAudioCommands();
}
