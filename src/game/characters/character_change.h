#pragma once

#include "core/text/name_hash.h"

namespace Kovra
{
class Actor;

/// Of the blueprint of who is changed, or only thinks otherwise, when something hits him that doesn't hurt him.
inline constexpr NameHash kChangedTree = 0xFBA58E24;

/// Host: another character takes its place, with its second gun and its squad. tree: what that one has in mind; 0: what
/// its blueprint says. False when the blueprint makes no character; then nothing changes.
bool ReplaceObjectByBlueprint(Actor &character, NameHash blueprint, NameHash tree);
}
