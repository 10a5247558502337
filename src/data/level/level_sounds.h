#pragma once

#include "audio/sounds/sound_events.h"
#include "audio/space/phonon_chunk.h"
#include "audio/space/reverb_blend.h"
#include "data/level/plan.h"
#include "data/sounds/synthesis.h"

#include <vector>

namespace Kovra
{
/// Something that is heard all the time, up to so many metres away.
PhononData MakePhonon(const char *event, const Vector3 &place, f32 range);
/// The braziers among the lamps.
std::vector<PhononData> MakeFirePhonons(Span<const PlanLamp> lamps);

/// The event of something that is heard again and again, with pauses between.
void WriteRepeatedSound(Stream &file, const char *name, const std::vector<Signal> &takes, f32 range, f32 volume,
                        const SoundRange &pause);

/// Where it sounds unlike outside.
struct SoundRoom
{
    Bounds mInside;
    const NamedReverbPreset *mReverb = nullptr; // null: that of the open
    const char *mAir = nullptr;                 // streamed; null: that of the open
    f32 mFade = 0.9f;                           // metres in which the air changes
};
/// What is heard and how it echoes outside, and in all rooms.
void WriteSoundRooms(Stream &file, const char *air, const NamedReverbPreset &open, Span<const SoundRoom> rooms);

/// Trigger plays the phonon, and Deactivate ends it.
void WriteSwitchedSound(Stream &file, EntityId id, u32 phonon);

/// A breeze, fires, and the echo of the open. For levels that have no sounds of their own: each of these chunks is
/// there once.
void WriteLevelSounds(Stream &file, const LevelPlan &plan);
}
