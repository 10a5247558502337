#pragma once

// What things sound and look like when they collide: by these names the collision's effects are found.

#include "core/types.h"

namespace Kovra
{
/// Blueprint of the effects that its collisions have, else its material. 0 for an unknown thing.
NameHash GetCollisionEffectName(EntityId entity);
/// What its surface is made of. 0 for an unknown thing.
NameHash GetSurfaceMaterialName(EntityId entity);

enum class CollisionName : u8
{
    Effect,
    Material,
};
/// For things that aren't physical objects, such as the level's containers and pieces that broke off. Entered by their
/// owner at start-up; null: not built yet. 0 when it doesn't know the thing or that has no such name.
extern NameHash (*gFindCollisionName)(EntityId entity, CollisionName which);
}
