#pragma once

namespace Kovra
{
class CharacterLocomotion;

/// Finds a gun that nobody mans, and that he can reach. Sets the action.
bool ProbeMountTurret(CharacterLocomotion &loco);
}
