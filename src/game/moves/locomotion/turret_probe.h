#pragma once

namespace Kovra
{
class CharacterLocomotion;

/// A gun that nobody mans, and the way to it is free. Sets the action.
bool ProbeMountTurret(CharacterLocomotion &loco);
}
