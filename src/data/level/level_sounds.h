#pragma once

#include "audio/space/phonon_chunk.h"
#include "data/level/plan.h"

#include <vector>

namespace Kovra
{
/// Something that is heard all the time, up to so many metres away.
PhononData MakePhonon(const char *event, const Vector3 &place, f32 range);
/// The braziers among the lamps.
std::vector<PhononData> MakeFirePhonons(Span<const PlanLamp> lamps);

/// Trigger plays the phonon, and Deactivate ends it.
void WriteSwitchedSound(Stream &file, EntityId id, u32 phonon);

/// A breeze, fires, and the echo of the open. For levels that have no sounds of their own: each of these chunks is
/// there once.
void WriteLevelSounds(Stream &file, const LevelPlan &plan);
}
