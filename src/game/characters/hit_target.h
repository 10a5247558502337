#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// The enemy that a shot from here to there would meet first, as this machine's player sees enemies. kNoEntity: a wall
/// is in between, or it meets nobody who lives.
EntityId FindHitTarget(const Vector3 &from, const Vector3 &to, EntityId ignored);
}
