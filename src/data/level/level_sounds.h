#pragma once

#include "audio/sounds/sound_events.h"
#include "audio/space/phonon_chunk.h"
#include "audio/space/reverb_blend.h"
#include "data/level/plan.h"
#include "data/sounds/synthesis.h"

#include <vector>

namespace Kovra
{
/// Returns a constant sound source. range: metres.
PhononData MakePhonon(const char *event, const Vector3 &place, f32 range);
/// Returns the sounds of the braziers among the lamps.
std::vector<PhononData> MakeFirePhonons(Span<const PlanLamp> lamps);

/// Writes the event of a sound that repeats with pauses.
void WriteRepeatedSound(Stream &file, const char *name, const std::vector<Signal> &takes, f32 range, f32 volume,
                        const SoundRange &pause);

/// A room that sounds different from outside.
struct SoundRoom
{
    Bounds mInside;
    const NamedReverbPreset *mReverb = nullptr; // null: as outside
    const char *mAir = nullptr;                 // streamed; null: as outside
    f32 mFade = 0.9f;                           // metres over which the air's sound changes
};
/// Writes the background sound and the echo, for outside and for all rooms.
void WriteSoundRooms(Stream &file, const char *air, const NamedReverbPreset &open, Span<const SoundRoom> rooms);

/// Trigger starts the phonon, Deactivate stops it.
void WriteSwitchedSound(Stream &file, EntityId id, u32 phonon);

/// Writes a breeze, fires and an outdoor echo. Called by WriteLevel. WriteSoundRooms may replace breeze and echo later.
void WriteLevelSounds(Stream &file, const LevelPlan &plan);
}
