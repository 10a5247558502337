#pragma once

// What lies in woods: boulders, stumps and trunks, rounded and with moss on top. All of them can be touched.

#include "render/world/world_mesh.h"

namespace Kovra
{
/// It stands on its foot, a little sunk in. size: metres from side to side. The same seed gives the same boulder.
void AddBoulder(WorldMesh &mesh, const Vector3 &foot, f32 size, i32 seed);

void AddStump(WorldMesh &mesh, const Vector3 &foot, f32 radius, i32 seed);

struct Log
{
    Vector3 mThick, mThin; // the middle of its two ends
    f32 mRadius;           // of the thick one
    f32 mMoss = 0;         // 0 to 1
};
void AddLog(WorldMesh &mesh, const Log &log);
}
