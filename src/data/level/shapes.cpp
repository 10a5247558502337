#include "data/level/shapes.h"

#include "data/textures/noise.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
Vector3 GetLevelDirection(f32 angle)
{
    return {std::sin(angle), 0, std::cos(angle)};
}

/// Makes a face without texture coordinates.
static WorldMesh::Face MakeFace(const Vector3 (&places)[4], const Vector3 &outwards, const WorldSurface &surface)
{
    const Vector3 normal = Normalised(Cross3(places[2] - places[0], places[3] - places[1]));
    const bool isTurned = Dot3(normal, outwards) < 0;
    WorldMesh::Face face = {.mSurface = surface};
    for (u32 corner = 0; corner < 4; ++corner)
    {
        face.mCorners[corner] = {places[isTurned ? corner ^ 1 : corner], isTurned ? -normal : normal};
    }
    return face;
}

void AddFacing(WorldMesh &mesh, const Vector3 (&places)[4], const Vector3 &outwards, const WorldSurface &surface)
{
    const WorldMesh::Face face = MakeFace(places, outwards, surface);
    const WorldCorner(&corners)[4] = face.mCorners;
    mesh.AddFace({corners[0].mPlace, corners[1].mPlace, corners[2].mPlace, corners[3].mPlace}, surface);
}

/// grain: direction of v on the sides; zero for upright textures.
static void AddPrism(WorldMesh &mesh, const Vector3 (&outline)[4], const Vector3 &depth, const Vector3 &grain,
                     const WorldSurface &surface)
{
    constexpr f32 kTileSize = 1.5f; // something so narrow shows little detail of the light
    const Vector3 centre = (outline[0] + outline[1] + outline[2] + outline[3]) / 4 + depth / 2;
    const f32 kind = Scatter(static_cast<i32>(50 * (centre.x + 9 * centre.y)), static_cast<i32>(50 * centre.z));
    const auto add = [&](const Vector3(&places)[4], bool isSide)
    {
        WorldMesh::Face face = MakeFace(places, (places[0] + places[2]) / 2 - centre, surface);
        face.mSurface.mTileSize =
            Length3(places[2] - places[0]) < kTileSize ? kUncut : std::max(surface.mTileSize, kTileSize);
        for (WorldCorner &corner : face.mCorners)
        {
            const Vector2 uv =
                isSide && grain != Vector3()
                    ? Vector2{Dot3(corner.mPlace, Cross3(grain, corner.mNormal)), Dot3(corner.mPlace, grain)}
                    : ProjectPicture(corner.mPlace, corner.mNormal);
            corner.mUv = uv * (1 / surface.mTextureSize) + Vector2{7 * kind, 13 * kind};
            corner.mTint = Vector3{1, 1, 1} * (0.78f + 0.36f * kind);
        }
        mesh.AddFace(face);
    };
    add(outline, false);
    add({outline[0] + depth, outline[1] + depth, outline[2] + depth, outline[3] + depth}, false);
    for (u32 i = 0; i < 4; ++i)
    {
        const Vector3 &from = outline[i];
        const Vector3 &to = outline[(i + 1) % 4];
        if (from != to)
        {
            add({from, to, to + depth, from + depth}, true);
        }
    }
}

void AddPrism(WorldMesh &mesh, const Vector3 (&outline)[4], const Vector3 &depth, const WorldSurface &surface)
{
    AddPrism(mesh, outline, depth, {}, surface);
}

void AddStone(WorldMesh &mesh, const Vector3 &centre, const Vector3 &half, const Matrix3 &turn,
              const WorldSurface &surface)
{
    const Vector3 along = ToWorld(turn, {half.x, 0, 0});
    const Vector3 side = ToWorld(turn, {0, 0, half.z}), down = ToWorld(turn, {0, half.y, 0});
    AddPrism(mesh,
             {centre - along - side - down,
              centre - along + side - down,
              centre - along + side + down,
              centre - along - side + down},
             along * 2,
             surface);
}

void AddBeam(WorldMesh &mesh, const Vector3 &from, const Vector3 &to, f32 width, f32 height,
             const WorldSurface &surface)
{

    const Vector3 along = Normalised(to - from);
    const PictureAxes axes(along);
    const Vector3 right = axes.mRight * (width / 2);
    const Vector3 down = axes.mDown * (height / 2);

    AddPrism(mesh,
             {from - right - down, from + right - down, from + right + down, from - right + down},
             to - from,
             along,
             surface);
}

void AddLathe(WorldMesh &mesh, const Vector3 &foot, Span<const LatheRing> rings, u32 sides, const WorldSurface &surface)
{
    f32 v = foot.y - rings[0].mHeight;
    for (u32 band = 1; band < rings.mCount; ++band)
    {
        const LatheRing &low = rings[band - 1];
        const LatheRing &high = rings[band];
        const f32 length = std::hypot(high.mRadius - low.mRadius, high.mHeight - low.mHeight);
        const f32 pictures = std::max(std::round(kPi * (low.mRadius + high.mRadius) / surface.mTextureSize), 1.0f);
        const auto makeCorner = [&](const LatheRing &ring, u32 side, f32 down) -> WorldCorner
        {
            const Vector3 out = GetLevelDirection(-2 * kPi * static_cast<f32>(side % sides) / static_cast<f32>(sides));
            return {foot + out * ring.mRadius + kWorldUp * ring.mHeight,
                    (out * (high.mHeight - low.mHeight) + kWorldUp * (low.mRadius - high.mRadius)) / length,
                    {pictures * static_cast<f32>(side) / static_cast<f32>(sides), down / surface.mTextureSize}};
        };
        for (u32 side = 0; side < sides; ++side)
        {
            mesh.AddFace({{makeCorner(low, side, v),
                           makeCorner(low, side + 1, v),
                           makeCorner(high, side + 1, v - length),
                           makeCorner(high, side, v - length)},
                          surface});
        }
        v -= length;
    }
}

void AddCard(WorldMesh &mesh, const Vector3 &foot, const Vector3 &halfWidth, const Vector3 &rise, const Vector3 &normal,
             const WorldSurface &surface, f32 shade, f32 roundness)
{
    constexpr f32 kShadeAtFoot = 0.6f;
    constexpr f32 kRim = 0.01f; // fraction of the texture where the opposite edge would bleed in
    const Vector3 tint = {shade, shade, shade};
    const Vector3 aside = Normalised(halfWidth) * roundness;
    const Vector3 left = Normalised(normal - aside), right = Normalised(normal + aside);
    WorldMesh::Face face = {{{foot - halfWidth, left, {0, 1 - kRim}, {}, tint * kShadeAtFoot},
                             {foot + halfWidth, right, {1, 1 - kRim}, {}, tint * kShadeAtFoot},
                             {foot + halfWidth + rise, right, {1, 3 * kRim}, {}, tint},
                             {foot - halfWidth + rise, left, {0, 3 * kRim}, {}, tint}},
                            surface};
    mesh.AddFace(face);
    std::swap(face.mCorners[1], face.mCorners[3]);
    mesh.AddFace(face);
}
}
