#pragma once

// Things with a body: crates, pickups, vehicles, characters. Each has an entity half on the host (physical_object.h,
// game_physical_object.h), which decides, and a client half on every machine (model_client_object.h,
// physical_object_client.h), which is seen and found by rays. Damage reaches the first by a message, and the second
// shows it. built_classes.inc lists all classes.

#include "core/types.h"

namespace Kovra
{
/// Start-up: lets volumes, probes and the game's rules ask about objects.
void StartPhysicalObjects();
/// Task of each frame, after the physics step: those whose bodies move are updated until they lie still.
void WakeMovedObjects();
}
