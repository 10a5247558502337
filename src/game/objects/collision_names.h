#pragma once

#include "core/types.h"

namespace Kovra
{
/// Blueprint of the effects that a thing's collisions have, such as their sound: its own, else that of its material. 0
/// for an unknown thing.
NameHash GetCollisionEffectName(EntityId entity);
}
