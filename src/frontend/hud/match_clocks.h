#pragma once

// Countdowns of a match besides its end. mode_notices.cpp sets them, on each machine. The HUD's pages read them, and
// the player's controls wait for mTurnPause.

#include "core/types.h"

namespace Kovra
{
struct MatchClocks
{
    f32 mNewZones = 0;        // seconds until other zones count, in domination; 0: the present ones count to the end
    f32 mTotalDomination = 0; // seconds until the team that holds all zones has won
    f32 mTurnPause = 0;       // seconds until the next turn begins, in attack and defend
};
extern MatchClocks gMatchClocks;

void RegisterMatchClocks();
}
