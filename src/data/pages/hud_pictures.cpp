#include "core/maths/scalar.h"
#include "data/data_set.h"
#include "data/pages/hud_look.h"
#include "data/textures/noise.h"
#include "frontend/match/page_names.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"
#include "resources/textures/tiles.h"

#include <cmath>

namespace Kovra
{
/// A white shape with a dark rim. `outside`: distance from the shape's edge in texels.
static Vector4 PaintSign(f32 outside, f32 rim, f32 strength = 1)
{
    const f32 inside = SmoothStep(0.6f, -0.6f, outside);
    const f32 dark = 0.7f * SmoothStep(rim, 0, outside);
    const f32 alpha = std::fmax(inside, dark) * strength;
    return {inside, inside, inside, std::fmax(alpha, 0.0001f)};
}

template <class Paint>
static void WriteSign(DataSet &data, const char *name, u32 width, u32 height, Paint &&paint)
{
    Painting painting(width, height);
    painting.Cover([&](f32 u, f32 v) { return paint(u * static_cast<f32>(width), v * static_cast<f32>(height)); });
    painting.Write(data.File(Names::kMenuTexturesFile), name);
}

static f32 GetBox(f32 x, f32 y, f32 halfWidth, f32 halfHeight)
{
    const f32 across = std::fabs(x) - halfWidth;
    const f32 along = std::fabs(y) - halfHeight;
    return std::hypot(std::fmax(across, 0.0f), std::fmax(along, 0.0f)) + std::fmin(std::fmax(across, along), 0.0f);
}

/// Two circles over a point, 64 texels wide.
static f32 GetHeart(f32 x, f32 y)
{
    x = std::fabs(x - 32);
    y -= 25;
    const f32 circle = std::hypot(x - 11, y) - 12;
    const f32 tip = y > 0 ? (x + y * 0.86f - 27.5f) * 0.72f : 100;
    return std::fmin(circle, std::fmax(tip, -y));
}

/// 64 texels wide.
static f32 GetSkull(f32 x, f32 y)
{
    x = std::fabs(x - 32);
    const f32 bone = std::fmin(std::hypot(x, y - 26) - 18, GetBox(x, y - 44, 9, 8));
    const f32 holes = std::fmin(std::hypot(x - 7.5f, y - 28) - 5.2f, std::hypot(x, y - 38) - 2.6f);
    return std::fmax(bone, -holes);
}

/// A crescent at the top of a circle, thinner towards both ends. Angles in radians.
static Vector4 PaintArc(f32 x, f32 y, f32 size, f32 radius, f32 halfAngle, f32 thickness)
{
    const f32 angle = std::fabs(std::atan2(x - size / 2, size / 2 - y)) / halfAngle;
    const f32 half = thickness / 2 * std::sqrt(ClampToUnit(1 - angle * angle));
    const f32 distance = std::fabs(std::hypot(x - size / 2, y - size / 2) - radius) - half;
    return PaintSign(angle < 1 ? distance : 100, 4, SmoothStep(1, 0.7f, angle));
}

/// A diamond with a hole and a dot in it. 64 texels wide.
static f32 GetPlaceSign(f32 x, f32 y)
{
    const f32 middle = (std::fabs(x - 32) + std::fabs(y - 32)) * 0.7071f;
    return std::fmin(std::fabs(middle - 14) - 3, middle - 4.5f);
}

/// Two bars that meet at the top.
static f32 GetChevron(f32 x, f32 y)
{
    const f32 across = std::fabs(x - 32);
    const f32 bar = std::fabs(y - 20 - across * 0.8f) * 0.78f - 3.5f;
    return std::fmax(bar, across - 19);
}

/// Waves from a point at the left. 64 texels wide.
static f32 GetSound(f32 x, f32 y)
{
    const f32 distance = std::hypot(x - 12, y - 32);
    const f32 aside = std::fabs(std::atan2(y - 32, x - 12));
    f32 nearest = distance - 6;
    for (const f32 radius : {17.0f, 29.0f, 41.0f})
    {
        nearest = std::fmin(nearest, std::fmax(std::fabs(distance - radius) - 2.6f, (aside - 0.75f) * distance));
    }
    return nearest;
}

/// Two cartridges side by side, each with a gap below its bullet. 64 texels wide.
static f32 GetRounds(f32 x, f32 y)
{
    const f32 across = std::fabs(std::fabs(x - 32) - 13);
    const f32 bullet = std::fmax(std::hypot(across + 8, y - 26) - 17, y - 26);
    return std::fmin(GetBox(across, y - 44, 9, 13), bullet);
}

/// An arrow head with a notch.
static f32 GetPlayerSign(f32 x, f32 y)
{
    const f32 across = std::fabs(x - 32);
    return std::fmax((across * 2 - (y - 8)) * 0.45f, (y - 42 - across * 0.7f) * 0.8f);
}

/// The view through a round opening. radius: distance from the middle; the edge is at 1.
static Vector4 PaintOpening(f32 radius)
{
    constexpr f32 kHole = 0.982f;
    const f32 ring = SmoothStep(0.0035f, 0.0015f, std::fabs(radius - kHole - 0.004f));
    const f32 shade = 0.85f * SmoothStep(0.62f, 1.02f, radius) * SmoothStep(0.62f, 1.02f, radius);
    const f32 dark = std::fmax(shade, SmoothStep(kHole - 0.002f, kHole, radius));
    const Vector4 brass = MakePaint(0x7A5C33);
    return {brass.x * ring, brass.y * ring, brass.z * ring, std::fmax(dark, 0.0001f)};
}

static Vector4 PaintScope(f32 x, f32 y)
{
    constexpr f32 kHalf = 512;
    return PaintOpening(std::hypot(x - kHalf, y - kHalf) / kHalf);
}

/// Two round openings side by side that merge where they meet.
static Vector4 PaintBinoculars(f32 x, f32 y)
{
    constexpr f32 kRadius = 320, kAside = 190;
    return PaintOpening(std::hypot(std::fabs(x - 512) - kAside, y - kRadius) / kRadius);
}

/// A filled triangle on its tip. 48 texels wide.
static f32 GetMark(f32 x, f32 y)
{
    return std::fmax((std::fabs(x - 24) * 1.7f + y - 42) * 0.5f, 10 - y);
}

/// Drops of all sizes, most of them near the borders. u, v: 0 to 1.
static Vector4 PaintSplatter(f32 u, f32 v)
{
    f32 cover = 0;
    for (const i32 cells : {5, 9, 19})
    {
        const i32 across = cells * 16 / 9;
        const NoiseCell cell = FindNoiseCell({u, v}, across, cells, 610 + static_cast<u32>(cells));
        const f32 x = u - cell.mFromCentre.x / static_cast<f32>(across);
        const f32 y = v - cell.mFromCentre.y / static_cast<f32>(cells);
        const f32 border = SmoothStep(0.3f, 1.1f, std::hypot(2 * x - 1, 2 * y - 1));
        const f32 radius = std::fmax(0.42f * cell.mKind * border, 0.001f);
        const f32 ragged = 1 + 0.35f * TilingNoise({u, v}, cells * 6, cells * 4, 2, 620);
        const f32 distance = std::hypot(cell.mFromCentre.x, cell.mFromCentre.y) * ragged;
        cover = std::fmax(cover, SmoothStep(radius, radius * 0.75f, distance + 0.02f));
    }
    return {0.09f, 0.004f, 0.004f, std::fmax(0.85f * cover, 0.0001f)};
}

void AddHUDPictures(DataSet &data)
{
    using namespace HUDLook;
    WriteSign(data, kTick, 16, 48, [](f32 x, f32 y) { return PaintSign(GetBox(x - 8, y - 24, 3, 19), 4); });
    WriteSign(data, kTickAcross, 48, 16, [](f32 x, f32 y) { return PaintSign(GetBox(x - 24, y - 8, 19, 3), 4); });
    WriteSign(data, kDot, 32, 32, [](f32 x, f32 y) { return PaintSign(std::hypot(x - 16, y - 16) - 8, 6); });
    WriteSign(data,
              kRing,
              32,
              32,
              [](f32 x, f32 y) { return PaintSign(std::fabs(std::hypot(x - 16, y - 16) - 9) - 1.6f, 4); });
    WriteSign(data, kHeart, 64, 64, [](f32 x, f32 y) { return PaintSign(GetHeart(x, y), 5); });
    // Marks deaths without a killer in the kill feed. As wide as the weapons' pictures there.
    constexpr char kDeath[] = "\\HUD\\death.dds";
    const TextureTileData tile = {MatchNames::kDeathTile, 0, 0, 192, 64};
    WriteSign(data, kDeath, 192, 64, [](f32 x, f32 y) { return PaintSign(GetSkull(x - 64, y), 5); });
    WriteTextureTileChunk(data.File(Names::kMenuTexturesFile), kDeath, 192, 64, {&tile, 1});
    WriteSign(data, kPlaceSign, 64, 64, [](f32 x, f32 y) { return PaintSign(GetPlaceSign(x, y), 5); });
    WriteSign(data, kPlaceArrow, 64, 64, [](f32 x, f32 y) { return PaintSign(GetChevron(x, y), 5); });
    WriteSign(data, kPlayerSign, 64, 64, [](f32 x, f32 y) { return PaintSign(GetPlayerSign(x, y), 5); });
    WriteSign(data, kSound, 64, 64, [](f32 x, f32 y) { return PaintSign(GetSound(x, y), 5); });
    WriteSign(data, kRounds, 64, 64, [](f32 x, f32 y) { return PaintSign(GetRounds(x, y), 5); });
    WriteSign(data, kHitArc, 512, 512, [](f32 x, f32 y) { return PaintArc(x, y, 512, 236, 0.42f, 20); });
    WriteSign(data, kEyeArc, 512, 512, [](f32 x, f32 y) { return PaintArc(x, y, 512, 236, 0.2f, 8); });
    WriteSign(data, kMark, 48, 48, [](f32 x, f32 y) { return PaintSign(GetMark(x, y), 5); });
    WriteSign(data, kScope, 1024, 1024, PaintScope);
    WriteSign(data, kBinoculars, 1024, 640, PaintBinoculars);
    WriteSign(data, kSplatter, 512, 288, [](f32 x, f32 y) { return PaintSplatter(x / 512, y / 288); });
    WriteSign(data,
              kGround,
              128,
              32,
              [](f32 x, f32 y)
              {
                  const f32 alpha = SmoothStep(64, 30, std::fabs(x - 64)) * SmoothStep(16, 4, std::fabs(y - 16));
                  return Vector4{1, 1, 1, std::fmax(alpha, 0.0001f)};
              });
    WriteSign(data,
              kVignette,
              256,
              144,
              [](f32 x, f32 y)
              {
                  const f32 edge = std::hypot((x - 128) / 128, (y - 72) / 72);
                  return Vector4{1, 1, 1, std::fmax(SmoothStep(0.75f, 1.45f, edge), 0.0001f)};
              });
}
}
