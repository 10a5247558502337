#pragma once

// Skies by time of day, for the data builder. Dusk with haze and a low sun, and fog that ends in it:
//
//     const SkySettings sky = MakeSky({.mSunHeight = 0.07f, .mHaze = 0.8f});
//     WriteSkyChunk(file, sky);
//     WriteFogChunk(file, MakeHazeFog(sky, 40, 600));
//
// The level's sunlight comes along sky.mSuns[0].mDirection.

#include "render/screen/fog.h"
#include "render/sky/sky.h"

namespace Kovra
{
struct SkyMood
{
    f32 mSunHeading = 0;   // radians: 0 is +z, positive turns right
    f32 mSunHeight = 0.1f; // radians above the horizon: 0 at sunset, below 0 at dusk and by night
    f32 mHaze = 0.5f;      // 0 clear, 1 thick
};
SkySettings MakeSky(const SkyMood &mood);

/// Hides what is farther than `end` metres in the colour of the horizon.
FogSettings MakeHazeFog(const SkySettings &sky, f32 start, f32 end);
}
