#pragma once

// The visible parts of effects, by the pass that draws them.

#include "core/maths/vector.h"
#include "effects/effect_types.h"
#include "render/core/states.h"

namespace Kovra
{
class ElementInstance;

/// Blend mode of particles that refract the scene behind them. They are drawn after all others of their bucket.
inline constexpr BlendMode kRefractingBlend = BlendMode(11);

/// Thread-safe. Drops the element if the bucket is full.
void AddToDrawBucket(EffectBucket bucket, ElementInstance &element, u32 elementIndex);

/// Returns a key for drawing from back to front. At the same place, the lower index comes first. isAhead: drawn before
/// all ordinary particles, even those farther away.
u64 ComputeSortKey(const Vector3 &position, BlendMode blend, bool isAhead, u32 elementIndex);

/// Main thread, within a pass, while no update runs.
void DrawBucketElements(EffectBucket bucket);
void ClearDrawBuckets();
}
