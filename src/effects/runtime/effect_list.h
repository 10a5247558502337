#pragma once

// What the files of the effects know about each other, beside effects.h.

#include "effects/effect_types.h"

namespace Kovra
{
class EffectInstance;

/// By ascending handles. Main thread.
Span<EffectInstance *const> GetEffects();
/// Null for what doesn't live. Waits for a running update first, so the effect may be changed. Main thread.
EffectInstance *FindEffect(EffectHandle handle);

/// Also those that wait for a pass.
void FinishEffectUpdate();
/// Before all effects are deleted: no update holds them any more.
void ForgetEffectUpdate();
}
