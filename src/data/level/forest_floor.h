#pragma once

// Objects on the floor of woods: rounded boulders, stumps and logs with moss on top. All have collision.

#include "render/world/world_mesh.h"

namespace Kovra
{
/// The boulder stands on `foot`, slightly sunk in. size: width in metres. The same seed gives the same boulder.
void AddBoulder(WorldMesh &mesh, const Vector3 &foot, f32 size, i32 seed);

void AddStump(WorldMesh &mesh, const Vector3 &foot, f32 radius, i32 seed);

struct Log
{
    Vector3 mThick, mThin; // the middles of its two ends
    f32 mRadius;           // at the thick end
    f32 mMoss = 0;         // 0 to 1
};
void AddLog(WorldMesh &mesh, const Log &log);
}
