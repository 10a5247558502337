#pragma once

namespace Kovra
{
class ActorClient;
class CharacterLocomotion;
class TurretClient;
struct Vector3;

// Who lies needs room for all of his body, and who mans a gun for his way round it.

/// Whether he can lie with his head that way.
bool IsProneBodyClear(const CharacterLocomotion &loco, const Vector3 &forward);
/// The same, with ground below his feet and hands. When he could if he lay a little farther on or back, that becomes
/// the action, and the answer is no.
bool TestProneTurn(CharacterLocomotion &loco, const Vector3 &forward);
/// Whether the gunner can walk to where he stands for another aim.
bool TestTurretTurnClear(const ActorClient &gunner, const TurretClient &turret, const Vector3 &aim);

/// Takes the look back to where it was when the body can't follow it.
void LimitAimToBodyTurn(CharacterLocomotion &loco, Vector3 &direction);
/// Clears what of a move is blocked. stick: x to the right, z ahead, against where he looks.
void ProneMoveProbe(CharacterLocomotion &loco, Vector3 &stick);
}
