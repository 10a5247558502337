#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
class ActorClient;

inline constexpr f32 kAimAssistRadius = 0.75f; // metres round the middle of a body

/// Finds the nearest enemy whom the line of sight passes closely: the player's shots and his pad are drawn to him.
/// Returns null if there is none.
const ActorClient *FindAimAssistTarget(const Vector3 &origin, const Vector3 &forward, f32 reach,
                                       const ActorClient &shooter);
}
