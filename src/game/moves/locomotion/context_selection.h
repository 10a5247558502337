#pragma once

namespace Kovra
{
class CharacterLocomotion;

/// What the surroundings offer, in the locomotion's action. The player's key for it starts it. Once a frame, for
/// characters that may do something.
void UpdateContextAction(CharacterLocomotion &loco);
}
