#pragma once

// Functions that the files of the effects share, besides effects.h.

#include "effects/effect_types.h"

namespace Kovra
{
class EffectInstance;

/// Returns all effects by ascending handles. Main thread.
Span<EffectInstance *const> GetEffects();
/// Returns null if the effect doesn't exist any more. Waits for a running update first, so the effect may be changed.
/// Main thread.
EffectInstance *FindEffect(EffectHandle handle);

/// Finishes the running update, including the effects that are updated within a pass.
void FinishEffectUpdate();
/// Makes the update forget all effects. Call it before deleting them.
void ForgetEffectUpdate();
}
