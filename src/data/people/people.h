#pragma once

// The characters of the game. Each is a figure; AddPeople writes their models, materials and clips.

#include "data/people/figure.h"

namespace Kovra
{
/// Variant 0 is the player's, the next three are his comrades, and the last two are for team matches.
Figure MakeSoldier();
constexpr u32 kTeamColours[] = {0x6e332b, 0x34486e}; // red and blue
constexpr u32 kFirstTeamVariant = 4, kSoldierVariants = 6;

/// The undead. Each kind can be recognised from afar by its shape and colour, and its variants all differ.
Figure MakeDrudge();
Figure MakeClimber();
Figure MakeFuse();
Figure MakeRifleman(); ///< With a helmet that can be shot off.
Figure MakeMarksman();
constexpr u32 kDrudgeVariants = 8, kClimberVariants = 3, kFuseVariants = 2, kRiflemanVariants = 3,
              kMarksmanVariants = 2;

/// Locator for a load across the shoulders.
constexpr char kYokeLocator[] = "Yoke";

/// Locator for the hat on a head.
constexpr char kHatLocator[] = "Hat";
constexpr Vector3 kHatMiddle = {0, -0.17f, 0};

/// The bones inside the undead, visible where a body is cut open.
Figure MakeBones();

/// Two heads taller than the others, in quilted cloth and rusty plate.
Figure MakeHeavy();
}
