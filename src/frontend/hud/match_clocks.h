#pragma once

// What a match counts down to besides its end. mode_notices.cpp writes these, on each machine; the HUD's pages read
// them.

#include "core/types.h"

namespace Kovra
{
struct MatchClocks
{
    f32 mNewZones = 0;        // seconds until other zones count, in domination; 0: the same ones do to its end
    f32 mTotalDomination = 0; // seconds until whoever holds all of them has won
};
extern MatchClocks gMatchClocks;

void RegisterMatchClocks();
}
