#pragma once

// What a match counts down to besides its end. Its rules write these, on each machine; the HUD's pages read them.

#include "core/types.h"

namespace Kovra
{
struct MatchClocks
{
    f32 mNewZones = 0;        // seconds until other zones count, in domination
    f32 mTotalDomination = 0; // seconds until whoever holds all of them has won
};
extern MatchClocks gMatchClocks;

void RegisterMatchClocks();
}
