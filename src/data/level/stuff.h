#pragma once

// What the level is made of: each kind of stuff is a material with its textures.

#include "render/materials/material.h"
#include "render/world/world_mesh.h"

namespace Kovra
{
enum class Stuff : u8
{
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
