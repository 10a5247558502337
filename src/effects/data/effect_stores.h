#pragma once

// What data files say about effects, by the hash of their names. They go with their load sets, so every effect that
// runs must have ended before one is unloaded.
//
// Threads as for any LoadSetStore.

#include "core/types.h"

namespace Kovra
{
struct EffectTemplate;
struct EmitterTemplate;
struct ParticleTemplate;
struct TrailTemplate;

// Null when there is none.
const EffectTemplate *FindEffectTemplate(NameHash name);
const EmitterTemplate *FindEmitterTemplate(NameHash name);
const ParticleTemplate *FindParticleTemplate(NameHash name);
const TrailTemplate *FindTrailTemplate(NameHash name);

/// Start-up: enters the chunk readers.
void StartEffectStores();
/// Shut-down, after all effects.
void ClearEffectStores();
}
