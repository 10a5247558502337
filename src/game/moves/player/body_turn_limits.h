#pragma once

namespace Kovra
{
class ActorClient;
class CharacterLocomotion;
class TurretClient;
struct Vector3;

// A lying character needs room for all of his body, and a gunner for his path round the gun.

/// Returns true if he can lie with his head in that direction.
bool IsProneBodyClear(const CharacterLocomotion &loco, const Vector3 &forward);
/// Like IsProneBodyClear, but also needs ground below his feet and hands. If he could lie there a little farther on or
/// back, that becomes the action, and the result is false.
bool TestProneTurn(CharacterLocomotion &loco, const Vector3 &forward);
/// Returns true if the gunner can walk to where he stands for another aim.
bool TestTurretTurnClear(const ActorClient &gunner, const TurretClient &turret, const Vector3 &aim);

/// Takes the look back to where it was if the body can't follow it.
void LimitAimToBodyTurn(CharacterLocomotion &loco, Vector3 &direction);
/// Clears the blocked parts of a move. stick: x to the right, z ahead, relative to his look.
void ProneMoveProbe(CharacterLocomotion &loco, Vector3 &stick);
}
