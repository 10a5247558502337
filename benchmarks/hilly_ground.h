/*
 * Builds the triangles of a test landscape and loads them as the static world for collision.
 * MakeHillyGround lays a grid of uneven cells and sets boxes on it, both by way of AddQuad.
 * LoadGround writes a finished world to memory and reads it back through the level format.
 */
#pragma once

// A hilly square kilometre with boxes on it: 100,000 triangles.

#include "core/maths/random.h"
#include "core/streams/memory_stream.h"
#include "physics/collision/static_world.h"

#include <vector>

namespace Kovra
{
inline constexpr u32 kGroundCells = 200; // along each side
inline constexpr f32 kGroundCellSize = 5;
inline constexpr f32 kGroundSize = kGroundCells * kGroundCellSize;
// The grid gives 200 * 200 * 2 = 80,000 triangles and the boxes 1666 * 6 * 2 = 19,992, together
// 99,992.
inline constexpr u32 kGroundBoxes = 1666;

// The height depends on nothing but the corner's coordinates, so cells that share a corner agree
// on it and the ground has no gaps.
inline f32 GetHeight(u32 x, u32 z)
{
    RandomState random{x * 7919 + 1, z * 104729 + 1};
    StepRandom(random);
    return RandomFloatInRange(random, -3, 3);
}

inline void AddQuad(std::vector<StaticTriangleSource> &triangles, const Vector3 (&corners)[4])
{
    // Both triangles share the diagonal from corner 0 to corner 2 and go round in the same
    // direction, so the corners must be given in order around the quad.
    triangles.push_back({{{corners[0], corners[1], corners[2]}}, 1, 0});
    triangles.push_back({{{corners[2], corners[3], corners[0]}}, 1, 0});
}

// The random state decides only the boxes; the hills are the same for any state.
inline std::vector<StaticTriangleSource> MakeHillyGround(RandomState &random)
{
    std::vector<StaticTriangleSource> triangles;
    for (u32 x = 0; x < kGroundCells; ++x)
    {
        for (u32 z = 0; z < kGroundCells; ++z)
        {
            Vector3 corners[4];
            for (u32 i = 0; i < 4; ++i)
            {
                // Goes round the cell: (x, z), (x + 1, z), (x + 1, z + 1), (x, z + 1).
                const u32 cornerX = x + (i == 1 || i == 2), cornerZ = z + (i >= 2);
                corners[i] = {
                    f32(cornerX) * kGroundCellSize, GetHeight(cornerX, cornerZ), f32(cornerZ) * kGroundCellSize};
            }
            AddQuad(triangles, corners);
        }
    }
    // The bits of a corner number choose the far side in x (1), y (2) and z (4). Corner 5 is far
    // in x and z but not in y, and the face 0, 2, 6, 4 is the side at the near x.
    constexpr u8 kFaces[6][4] = {{0, 1, 3, 2}, {4, 6, 7, 5}, {0, 4, 5, 1}, {2, 3, 7, 6}, {0, 2, 6, 4}, {1, 5, 7, 3}};
    for (u32 box = 0; box < kGroundBoxes; ++box)
    {
        const f32 side = kGroundSize;
        const Vector3 place{RandomFloatInRange(random, 0, side), 0, RandomFloatInRange(random, 0, side)};
        // The y size is negative, so a box reaches from height 0 to between -2 and -20. Braces
        // evaluate from left to right, which fixes the order of the random numbers.
        const Vector3 size{
            RandomFloatInRange(random, 1, 12), -RandomFloatInRange(random, 2, 20), RandomFloatInRange(random, 1, 12)};
        for (const u8(&face)[4] : kFaces)
        {
            Vector3 corners[4];
            for (u32 i = 0; i < 4; ++i)
            {
                corners[i] =
                    place + Vector3{face[i] & 1 ? size.x : 0, face[i] & 2 ? size.y : 0, face[i] & 4 ? size.z : 0};
            }
            AddQuad(triangles, corners);
        }
    }
    return triangles;
}

/// Makes this the level's static world. Returns false if it can't be read.
inline bool LoadGround(const StaticWorld &world)
{
    MemoryStream stream;
    WriteStaticCollisionQuads(world, stream);
    MemoryStream input(stream.GetData());
    return ReadStaticCollisionQuads(input);
}
}
