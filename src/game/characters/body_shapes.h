#pragma once

#include "game/characters/character_types.h"

namespace Kovra
{
class EntityCollisionShape;
class PhysicsComponent;
enum class BodyKind : u32;

/// What a character's body is in this posture: a capsule that stands on the place of its owner.
const EntityCollisionShape &GetBodyShape(Posture posture);
/// Null without memory.
[[nodiscard]] PhysicsComponent *CreateCharacterBody(BodyKind kind, Posture posture);
/// Metres from the ground to the eyes.
f32 GetEyeHeight(Posture posture);
}
