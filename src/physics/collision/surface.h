#pragma once

#include "core/types.h"

namespace Kovra
{
/// Surfaces have 16 flags: their own and those of their material.
enum SurfaceFlag : u16
{
    SurfaceDoubleSided = 1,    // rays hit it from both sides
    SurfaceNoClimbing = 0x400, // nobody climbs or vaults it
    SurfaceNoLying = 0x2000,   // nobody lies down on it
    SurfaceNoCover = 0x4000,
};

/// Returns the flags of a material. Set by the owner of the materials; without it all are 0. Called on any thread.
using SurfaceFlagsLookup = u16 (*)(NameHash material);
void SetSurfaceFlagsLookup(SurfaceFlagsLookup lookup);

u16 GetSurfaceFlags(NameHash material);

/// Changes if bodies pass through other surfaces than before, or if the level's surfaces are replaced: data that was
/// gathered from them is out of date then. Any thread.
u32 GetSurfaceRevision();
void RaiseSurfaceRevision();
}
