#pragma once

namespace Kovra
{
class CharacterLocomotion;

/// Finds what the player could do with a character or object next to him: kill from behind, man a gun, search a body,
/// carry it off, let go of it. The use key starts it. Once a frame. Returns true if the key was pressed and something
/// begins.
bool UpdateUseAction(CharacterLocomotion &loco);
}
