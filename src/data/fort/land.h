#pragma once

// The land around the fort, out to the horizon: the hill, the ravine, a valley full of mist, mountains, woods, clouds.

#include "render/models/light_probes.h"
#include "render/world/ground_cover.h"
#include "render/world/world_mesh.h"

#include <vector>

namespace Kovra
{
/// Of grass.
struct Tuft
{
    Vector3 mFoot;
    f32 mSize; // metres
    f32 mTurn; // radians
};

/// sunset: the level direction in which the sun goes down. Mountains leave it free, and clouds glow there.
void AddLand(WorldMesh &mesh, const Vector3 &sunset, std::vector<Tuft> &tufts, GroundCover &cover);

/// Thousands of copies of one, which bend. The probes tell in which light each stands.
[[nodiscard]] bool WriteTufts(Stream &file, const std::vector<Tuft> &tufts, const LightProbeSet &probes);

/// The middle of the road that leads up to the bridge, so far north.
Vector3 FindRoad(f32 north);

void WriteMeadow(Stream &file, GroundCover &cover);
}
