#pragma once

// What of the effects a picture shows, by the pass that draws it.

#include "core/maths/vector.h"
#include "effects/effect_types.h"
#include "render/core/states.h"

namespace Kovra
{
class ElementInstance;

/// Of the particles that bend the scene behind them. They are drawn after all others of their bucket.
inline constexpr BlendMode kRefractingBlend = BlendMode(11);

/// Any thread. What finds no room isn't drawn.
void AddToDrawBucket(EffectBucket bucket, ElementInstance &element, u32 elementIndex);

/// From back to front; of two at the same place the one with the lower index comes first. isAhead: before all that is
/// farther away.
u64 ComputeSortKey(const Vector3 &position, BlendMode blend, bool isAhead, u32 elementIndex);

/// Main thread, within a pass, while no update runs.
void DrawBucketElements(EffectBucket bucket);
void ClearDrawBuckets();
}
