#pragma once

// Static worlds for tests.

#include "core/streams/memory_stream.h"
#include "physics/collision/static_world.h"

#include <gtest/gtest.h>

#include <vector>

namespace Kovra
{
using Triangles = std::vector<StaticTriangleSource>;

/// Makes the triangles the level's static world.
inline void LoadTestWorld(const Triangles &triangles)
{
    StaticWorld world;
    ASSERT_TRUE(BuildStaticWorld(world, triangles));
    MemoryStream stream;
    WriteStaticCollisionQuads(world, stream);
    MemoryStream input(stream.GetData());
    ASSERT_TRUE(ReadStaticCollisionQuads(input));
}

/// Adds two triangles. Corners run counter-clockwise as seen from the solid's outside.
inline void AddRectangle(Triangles &triangles, const Vector3 (&corners)[4], NameHash surface = 1, u16 flags = 0)
{
    triangles.push_back({{{corners[0], corners[1], corners[2]}}, surface, flags});
    triangles.push_back({{{corners[2], corners[3], corners[0]}}, surface, flags});
}

/// Adds a horizontal floor of square cells. It is solid below.
inline void AddFloor(Triangles &triangles, const Vector3 &corner, u32 cells, f32 cellSize)
{
    for (u32 i = 0; i < cells * cells; ++i)
    {
        const Vector3 from = corner + Vector3{f32(i % cells), 0, f32(i / cells)} * cellSize;
        AddRectangle(triangles,
                     {from,
                      from + Vector3{cellSize, 0, 0},
                      from + Vector3{cellSize, 0, cellSize},
                      from + Vector3{0, 0, cellSize}});
    }
}

/// Adds all six sides, solid inside.
inline void AddBox(Triangles &triangles, const Bounds &box)
{
    constexpr u8 kFaces[6][4] = {{2, 3, 1, 0}, {5, 7, 6, 4}, {1, 5, 4, 0}, {6, 7, 3, 2}, {4, 6, 2, 0}, {3, 7, 5, 1}};
    for (const u8(&face)[4] : kFaces)
    {
        Vector3 corners[4];
        for (u32 i = 0; i < 4; ++i)
        {
            corners[i] = {face[i] & 1 ? box.x.mMax : box.x.mMin,
                          face[i] & 2 ? box.y.mMax : box.y.mMin,
                          face[i] & 4 ? box.z.mMax : box.z.mMin};
        }
        AddRectangle(triangles, corners);
    }
}
}
