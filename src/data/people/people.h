#pragma once

// The people of the game. Each is a figure; AddPeople writes their models, materials and clips.

#include "data/people/figure.h"

namespace Kovra
{
/// Variant 0 is the player's, the next three are his comrades, and the last two play in teams against each other.
Figure MakeSoldier();
constexpr u32 kTeamColours[] = {0x6e332b, 0x34486e}; // red and blue
constexpr u32 kFirstTeamVariant = 4, kSoldierVariants = 6;

/// The dead. Each kind is told from afar by its form and its colour, and no two variants of it are alike.
Figure MakeDrudge();
Figure MakeClimber();
Figure MakeFuse();
Figure MakeRifleman(); ///< With a helmet that can be shot off.
Figure MakeMarksman();
constexpr u32 kDrudgeVariants = 8, kClimberVariants = 3, kFuseVariants = 2, kRiflemanVariants = 3,
              kMarksmanVariants = 2;

/// What lies across somebody's shoulders.
constexpr char kYokeLocator[] = "Yoke";

/// Where a hat sits on a head.
constexpr char kHatLocator[] = "Hat";
constexpr Vector3 kHatMiddle = {0, -0.17f, 0};

/// What is inside the dead, where a body is cut open.
Figure MakeBones();

/// Two heads taller than the others, in quilt and rusty plate.
Figure MakeHeavy();
}
