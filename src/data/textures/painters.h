#pragma once

// Painters of surfaces. Those in the first two groups tile seamlessly.

#include "data/textures/computed_texture.h"

namespace Kovra
{
// Built surfaces.
Texel PaintMasonry(const Vector2 &uv);
Texel PaintDressedStone(const Vector2 &uv);
Texel PaintFlagstones(const Vector2 &uv);
Texel PaintCobbles(const Vector2 &uv);
Texel PaintPlaster(const Vector2 &uv);
Texel PaintTimber(const Vector2 &uv); ///< The grain runs along v.
Texel PaintPlanks(const Vector2 &uv);
Texel PaintRoofTiles(const Vector2 &uv);
Texel PaintSlates(const Vector2 &uv);
Texel PaintIron(const Vector2 &uv);
Texel PaintLeadedGlass(const Vector2 &uv);
Texel PaintEmbers(const Vector2 &uv);

// Natural surfaces.
Texel PaintEarth(const Vector2 &uv);
Texel PaintGrass(const Vector2 &uv);
Texel PaintRock(const Vector2 &uv);
Texel PaintBark(const Vector2 &uv); ///< It grows along v.
Texel PaintMist(const Vector2 &uv);
Texel PaintClouds(const Vector2 &uv);
Texel PaintFlood(const Vector2 &uv); ///< Water with foam.
Texel PaintRipples(const Vector2 &uv);

// Single objects, cut out by alpha.
Texel PaintBanner(const Vector2 &uv);
Texel PaintBlueBanner(const Vector2 &uv);

Texel PaintBough(const Vector2 &uv); ///< Its tip is at v = 0.
Texel PaintTuft(const Vector2 &uv);
Texel PaintMeadow(const Vector2 &uv); ///< Grass in the left half, then grass in seed, then a flower.
Texel PaintIvy(const Vector2 &uv);
}
