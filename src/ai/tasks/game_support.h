#pragma once

// What several tasks of characters ask of the game.

#include "core/maths/vector.h"

namespace Kovra
{
class Actor;
class AiController;

/// Null when it has gone, and for a mind that isn't a character's.
Actor *GetControlledActor(const AiController &controller);
/// Where somebody aims at it. False when it has gone.
bool GetTargetPoint(EntityId target, Vector3 &outPoint);
/// Somebody of its own team stands between its weapon and the target.
bool IsAllyInView(const AiController &controller, EntityId target);
}
