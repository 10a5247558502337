#pragma once

// All sound has one reverb, named by a preset. It goes over to another one in two seconds of real time.

#include "platform/audio/audio_output.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

using ReverbPreset = ReverbSettings;

/// An unknown preset, or 0, is no reverb. May be called in every frame.
void SetReverb(NameHash preset, f32 volume);

/// As it is heard at this moment of the change.
void GetCurrentReverb(ReverbPreset &outPreset, f32 &outVolume);

/// Once a frame, before the engine's update.
void AdvanceReverbBlend();

/// At once. The next level doesn't begin with the sound of the last one.
void EndReverb();

/// Forgets all presets, and what is heard. A step of shut-down.
void ReleaseReverb();

/// Between two levels in millibels, evenly on a logarithmic scale of their size.
i32 BlendLevels(i32 from, i32 to, f32 t);
ReverbPreset BlendReverbPresets(const ReverbPreset &from, const ReverbPreset &to, f32 t);

struct NamedReverbPreset
{
    const char *mName;
    ReverbPreset mPreset; // its mReverbDelay isn't stored
};

/// Any thread. Presets belong to the current load set; the first of a name stays.
bool ReadReverbPresetChunk(const ChunkHeader &header, Stream &stream);
void WriteReverbPresetChunk(Stream &stream, Span<const NamedReverbPreset> presets);
}
