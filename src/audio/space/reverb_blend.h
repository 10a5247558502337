#pragma once

// All sound shares one reverb, chosen by preset. A change cross-fades over two seconds of real time.

#include "platform/audio/audio_output.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

using ReverbPreset = ReverbSettings;

/// An unknown preset, or 0, means no reverb. May be called in every frame.
void SetReverb(NameHash preset, f32 volume);

/// Gets the current values, also in the middle of a cross-fade.
void GetCurrentReverb(ReverbPreset &outPreset, f32 &outVolume);

/// Once a frame, before the engine's update.
void AdvanceReverbBlend();

/// Ends the reverb at once, so that the next level doesn't begin with the old one.
void EndReverb();

/// Frees all presets and ends the reverb. A step of shut-down.
void ReleaseReverb();

/// Interpolates between two levels in millibels, on a logarithmic scale of their magnitude.
i32 BlendLevels(i32 from, i32 to, f32 t);
ReverbPreset BlendReverbPresets(const ReverbPreset &from, const ReverbPreset &to, f32 t);

struct NamedReverbPreset
{
    const char *mName;
    ReverbPreset mPreset; // its mReverbDelay isn't stored
};

/// Thread-safe. Presets belong to the current load set; the first of a name stays.
bool ReadReverbPresetChunk(const ChunkHeader &header, Stream &stream);
void WriteReverbPresetChunk(Stream &stream, Span<const NamedReverbPreset> presets);
}
