#pragma once

// Objects with a body: crates, pickups, vehicles, characters. Each has an entity half on the host (physical_object.h,
// game_physical_object.h), which makes the decisions, and a client half on every machine (model_client_object.h,
// physical_object_client.h), which is drawn and hit by rays. Damage messages go to the entity half; the client half
// shows the hits. built_classes.inc lists all classes.

#include "core/types.h"

namespace Kovra
{
/// Start-up: lets volumes, probes and the game's rules query objects.
void StartPhysicalObjects();
/// Frame task, after the physics step: updates objects with moving bodies until they are at rest.
void WakeMovedObjects();
}
