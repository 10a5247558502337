/*
 * Fills a WorldMesh with a ground quad and a square grid of blocks, 41 * 41 * 4 towers * 3 boxes =
 * 20,172 boxes. The boxes refer to their materials by number, so the records from
 * MakeCityMaterials must be numbered in the same way as in AddCityBlock. Each function starts its
 * own random sequence from fixed numbers, so the city comes out the same in each run and whichever
 * is called first.
 */
#pragma once

// A city of towers in 200 colours, a kilometre wide: 20,000 instances of the static world.

#include "core/maths/random.h"
#include "render/materials/material.h"
#include "render/world/world_mesh.h"

namespace Kovra
{
inline constexpr i32 kCityBlocks = 41; // in each direction
inline constexpr f32 kCityBlockSize = 24;
// 41 * 24 / 2 = 492, so the city reaches from -492 to 492 in x and z.
inline constexpr f32 kCityHalfSize = kCityBlocks * kCityBlockSize / 2;
inline constexpr u32 kCityColours = 200;

/// One city block in each cell, and no costly light computation.
inline constexpr WorldMeshLight kCityLight = {.mRays = 0, .mTileSize = 250, .mCellSize = kCityBlockSize};

inline void MakeCityMaterials(MaterialRecord (&materials)[kCityColours])
{
    RandomState random = {5, 1};
    for (u32 colour = 0; colour < kCityColours; ++colour)
    {
        materials[colour] = MaterialRecord();
        // Number 0 gives way to the default material here and in AddCityBlock; change both
        // together.
        materials[colour].mHash = colour ? colour : kDefaultMaterial;
        materials[colour].mAlbedoModifier = {RandomFloatInRange(random, 0.2f, 0.9f),
                                             RandomFloatInRange(random, 0.2f, 0.9f),
                                             RandomFloatInRange(random, 0.2f, 0.9f)};
    }
}

/// Adds four towers of three parts each, with different colours in each tower.
inline void AddCityBlock(WorldMesh &mesh, const Vector3 &corner, u32 colour, RandomState &random)
{
    for (u32 tower = 0; tower < 4; ++tower)
    {
        // Towers stand at 3 to 11 and 13 to 21 of the 24 units, which leaves streets 6 wide
        // between blocks.
        const f32 x = corner.x + (tower & 1 ? 13.0f : 3.0f);
        const f32 z = corner.z + (tower & 2 ? 13.0f : 3.0f);
        f32 top = 0;
        f32 width = 8;
        for (u32 part = 0; part < 3; ++part)
        {
            const f32 bottom = top;
            // Height grows towards negative y, so top is the smaller corner of the box.
            top -= RandomFloatInRange(random, 1, 9);
            // The twelve parts of a block get successive numbers that wrap round: from 195 they
            // run to 199, then from 0 to 6.
            const u32 place = (colour + tower * 3 + part) % kCityColours;
            mesh.AddBox({x, top, z}, {x + width, bottom, z + width}, {.mMaterial = place ? place : kDefaultMaterial});
            // Parts are at least 8, 5 and 2 wide. The draw after the last part changes no box, but
            // the later random numbers depend on it.
            width -= RandomFloatInRange(random, 0, 3);
        }
    }
}

inline void AddCity(WorldMesh &mesh)
{
    RandomState random = {5, 2};
    mesh.AddQuad({-kCityHalfSize, 0, -kCityHalfSize}, {2 * kCityHalfSize, 0, 0}, {0, 0, 2 * kCityHalfSize}, {});
    for (i32 block = 0; block < kCityBlocks * kCityBlocks; ++block)
    {
        // Block 42 is column 1 of row 1, with its corner at -468, -468.
        const Vector3 corner = {static_cast<f32>(block % kCityBlocks) * kCityBlockSize - kCityHalfSize,
                                0,
                                static_cast<f32>(block / kCityBlocks) * kCityBlockSize - kCityHalfSize};
        AddCityBlock(mesh, corner, StepRandom(random) >> 8, random);
    }
}
}
