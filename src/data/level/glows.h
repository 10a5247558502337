#pragma once

// Light in the air: the glow around lamps, and the low sun in windows and doors.

#include "data/level/plan.h"

namespace Kovra
{
class Stream;
struct CoronaTemplate;
struct LightDefinition;

void WriteGlowPictures(Stream &file);

/// For an open fire.
void AddCorona(LightDefinition &light, f32 size);
/// A distant fire on a tower, whose flame is too small to be seen.
struct Beacon
{
    Vector3 mPlace;
    f32 mIntensity;
    f32 mRadius; // metres that it illuminates
    f32 mCorona; // metres
};
LightDefinition MakeBeaconLight(const Beacon &beacon);
/// For lamps that can break.
void FillCorona(CoronaTemplate &corona, const Vector3 &colour, f32 size);

/// Writes sunbeams in all openings that the sun reaches. The level's collision must be loaded. sunlight: its direction
/// of travel.
void WriteSunShafts(Stream &file, Span<const Piece> pieces, EntityId firstId, const Vector3 &sunlight);
}
