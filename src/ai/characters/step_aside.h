#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
class Actor;

/// Whoever sees a vehicle come at him gets out of its way, whatever he was about to do; who only hears it, at the last
/// moment. False: none comes, or there is no room.
/// heading: where he is going. outWay: level; zero: he waits until it has passed.
bool FindWayAside(const Actor &actor, const Vector3 &look, const Vector3 &heading, Vector3 &outWay);
}
