#pragma once

// What the level is made of: each kind of stuff is a material with its textures.

#include "render/materials/material.h"
#include "render/world/world_mesh.h"

namespace Kovra
{
enum class Stuff : u8
{
    // Of all kinds of water, only Water can be a piece of a plan: a dark, solid surface. OpenWater and Flood are surfaces
    // that let through whoever steps on them: lay them over solid ground, as AddCanalWater does in data/sluice/land.cpp.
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
    None,
};

/// Vertices hold light from 0 to 1, which stands for 0 to this.
inline constexpr f32 kBrightestBakedLight = 2;

WorldSurface GetSurface(Stuff stuff);

/// In the order of Stuff.
DynamicArray<MaterialRecord> GetStuffMaterials();
}
