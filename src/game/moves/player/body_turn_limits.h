#pragma once

namespace Kovra
{
class CharacterLocomotion;
struct Vector3;

// Who lies needs room for all of his body.

/// Whether he can lie with his head that way.
bool IsProneBodyClear(const CharacterLocomotion &loco, const Vector3 &forward);
/// Takes the look back to where it was when the body can't follow it.
void LimitAimToBodyTurn(CharacterLocomotion &loco, Vector3 &direction);
/// Clears what of a move is blocked. stick: x to the right, z ahead, against where he looks.
void ProneMoveProbe(CharacterLocomotion &loco, Vector3 &stick);
}
