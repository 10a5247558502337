#pragma once

#include "core/text/name_hash.h"

namespace Kovra
{
class Actor;

/// Attribute of a character's blueprint: the tree that it gets when hit by a blast that changes it instead of hurting
/// it.
inline constexpr NameHash kChangedTree = 0xFBA58E24;

/// Host: replaces a character by a new one, which keeps its second gun and its squad. tree: the new one's behaviour
/// tree; 0 for that of its blueprint. Returns false, and changes nothing, if the blueprint makes no character.
bool ReplaceObjectByBlueprint(Actor &character, NameHash blueprint, NameHash tree);
}
