#pragma once

// The effect data of loaded files, by the hash of their names. It is removed with its load set, so every effect that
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

// Return null if there is none.
const EffectTemplate *FindEffectTemplate(NameHash name);
const EmitterTemplate *FindEmitterTemplate(NameHash name);
const ParticleTemplate *FindParticleTemplate(NameHash name);
const TrailTemplate *FindTrailTemplate(NameHash name);

/// Start-up: registers the chunk readers.
void StartEffectStores();
/// Shut-down, after all effects.
void ClearEffectStores();
}
