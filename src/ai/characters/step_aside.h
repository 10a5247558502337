#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
class Actor;

/// Finds where a character steps out of the way of a vehicle, whatever he was doing: early if he sees it, at the last
/// moment if he only hears it. Returns false if none comes or if there is no room.
/// heading: where he is going. outWay: level; zero if he has to wait until it has passed.
bool FindWayAside(const Actor &actor, const Vector3 &look, const Vector3 &heading, Vector3 &outWay);
}
