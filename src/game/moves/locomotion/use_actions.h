#pragma once

namespace Kovra
{
class CharacterLocomotion;

/// What the player could do with whom or what is next to him: kill from behind, man a gun, search a body, carry it off,
/// let go of it. His key for it does so. Once a frame; true when it was pressed and something begins.
bool UpdateUseAction(CharacterLocomotion &loco);
}
