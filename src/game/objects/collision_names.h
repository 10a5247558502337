#pragma once

#include "core/types.h"

namespace Kovra
{
/// Returns the blueprint of an object's collision effects, such as sounds: its own, or that of its material. Returns 0
/// for unknown objects.
NameHash GetCollisionEffectName(EntityId entity);
}
