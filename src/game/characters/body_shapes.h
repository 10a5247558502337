#pragma once

#include "game/characters/character_types.h"

namespace Kovra
{
class EntityCollisionShape;
class PhysicsComponent;
enum class BodyKind : u32;

/// Returns the shape of a character's body: a capsule that stands on its owner's position.
const EntityCollisionShape &GetBodyShape(Posture posture);
/// Returns null if out of memory.
[[nodiscard]] PhysicsComponent *CreateCharacterBody(BodyKind kind, Posture posture);
/// Metres from the ground to the eyes.
f32 GetEyeHeight(Posture posture);
}
