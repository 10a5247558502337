#pragma once

// How characters get about: turns what they want to do into the motion of their bodies.

#include "game/characters/character_types.h"

namespace Kovra
{
struct Vector3;

/// Metres a second. The clips are made for these speeds.
f32 GetCharacterSpeed(Posture posture, SpeedClass speedClass);

/// Each frame, after the moves and before the step of physics: for all characters that are controlled here.
void MoveCharacterBodies();

/// Applies what may still stop a player. Returns false if it has changed the velocity.
bool ConstrainPlayerVelocity(Vector3 &velocity);
}
