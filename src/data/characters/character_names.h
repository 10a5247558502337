#pragma once

#include "core/text/name_hash.h"

namespace Kovra
{
/// Blueprints of the people in the game.
namespace CharacterName
{
inline constexpr NameHash kSoldier = HashName("Soldier"); // whom the player plays
}
}
