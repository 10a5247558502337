#pragma once

// The people of the game. Each is a figure; AddPeople writes their models, materials and clips.

#include "data/people/figure.h"

namespace Kovra
{
/// Variant 0 is the player's; the others are his comrades.
Figure MakeSoldier();
constexpr u32 kSoldierVariants = 4;

/// Variants 6 and 7 are riflemen, with helmets. Their models "..._bare" have none, and "undead_helmet" is one alone.
Figure MakeUndead();
constexpr u32 kUndeadVariants = 8;

/// Where a hat sits on a head.
constexpr char kHatLocator[] = "Hat";
constexpr Vector3 kHatMiddle = {0, -0.17f, 0};

/// What is inside the dead, where a body is cut open.
Figure MakeBones();

/// Two heads taller than the others, in quilt and rusty plate.
Figure MakeHeavy();
}
