#pragma once

// Samples, events, aliases and the default limit in files. An event finds only children that were read before it, so
// the order is: waves, samples, inner events, outer events. Only the first definition of a name counts; later chunks
// are refused.
//
//     WriteWaveResource(file, "door.wav", format, samples, false);
//     WriteSoundSampleChunk(file, "door1", {.mWave = HashName("door.wav")});
//     const SoundChild children[] = {{HashName("door1")}};
//     WriteSoundEventChunk(file, {.mName = "Door", .mCategory = "Effects", .mChildren = children});
//
// The readers are thread-safe.

#include "audio/sounds/sound_events.h"

namespace Kovra
{
struct ChunkHeader;

struct SoundChild
{
    NameHash mName = 0;
    bool mIsEvent = false; // else a sample
};

struct SoundEventData
{
    const char *mName = "";
    const char *mCategory = "master"; // means none
    Span<const SoundChild> mChildren;
    SoundEventSettings mSettings;
    const FadeCurve *mDistanceTable = nullptr;
};

/// Registers the four readers.
void RegisterSoundReaders();

bool ReadSoundSampleChunk(const ChunkHeader &header, Stream &stream);
void WriteSoundSampleChunk(Stream &stream, const char *name, const SoundSampleSettings &sample);

bool ReadSoundEventChunk(const ChunkHeader &header, Stream &stream);
void WriteSoundEventChunk(Stream &stream, const SoundEventData &event);

bool ReadSoundEventAliasChunk(const ChunkHeader &header, Stream &stream);
void WriteSoundEventAliasChunk(Stream &stream, const char *alias, NameHash target);

bool ReadDefaultSoundLimitChunk(const ChunkHeader &header, Stream &stream);
void WriteDefaultSoundLimitChunk(Stream &stream, u32 limit);

/// Skips the optional block for the sound designers' tools in events, phonons and ambient zones. It is a single 0 if
/// there is none.
void SkipSoundToolData(RecordFields &fields);
}
