#pragma once

// The materials of a level, each with its textures.

#include "render/materials/material.h"
#include "render/world/world_mesh.h"

namespace Kovra
{
enum class Stuff : u8
{
    // Of the kinds of water, only Water can be used in a plan: a dark, solid surface. Characters sink through OpenWater
    // and Flood: lay them over solid ground, as AddCanalWater does in data/sluice/land.cpp.
    Masonry,
    DressedStone,
    Flagstones,
    Cobbles,
    Plaster,
    Timber,
    Planks,
    RoofTiles,
    Slates,
    Iron,
    Banner,
    BlueBanner,
    LitWindow,
    LampGlass,
    ColdLampGlass,
    Embers,
    Water,
    Earth,
    Grass,
    Rock,
    Bark,
    Bough,
    Spruce,
    Tuft,
    Ivy,
    Mist,
    Flood,
    OpenWater,
    Clouds,
    BottleGlass,
    None,
};

/// Baked light is stored in the vertices as 0 to 1, which means 0 to this value.
inline constexpr f32 kBrightestBakedLight = 2;

WorldSurface GetSurface(Stuff stuff);

/// Sorted like Stuff.
DynamicArray<MaterialRecord> GetStuffMaterials();
}
