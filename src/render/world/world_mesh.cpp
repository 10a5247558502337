#include "render/world/world_mesh.h"

#include "physics/collision/static_world.h"
#include "physics/collision/surface.h"
#include "render/materials/material.h"
#include "render/world/world_geometry.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <vector>

namespace Kovra
{
namespace
{
constexpr u32 kMostVertices = 65536; // that indices can tell apart
constexpr u32 kMostTiles = 256;      // along a side

/// A part of a quad, which becomes two triangles.
struct Tile
{
    Vector3 mCorners[4];
    Vector3 mLight[4];
    const WorldMesh::Quad *mQuad;
    InstanceGroup mGroup;
    i32 mCell[3];

    /// Tiles with the same one are one instance. Instances follow each other in its order.
    auto GetInstance() const
    {
        const WorldSurface &surface = mQuad->mSurface;
        return std::tie(mGroup, surface.mMaterial, surface.mSecondMaterial, mCell[2], mCell[0], mCell[1]);
    }
};

/// The axes of a quad's pictures, which stand upright on walls.
struct PictureAxes
{
    explicit PictureAxes(const Vector3 &normal) : mNormal(normal), mRight{1, 0, 0}
    {
        if (std::fabs(normal.y) < 0.99f)
        {
            mRight = Normalised(Cross3(kWorldDown, -normal));
        }
        mDown = Cross3(-normal, mRight);
    }

    Vector3 mNormal;
    Vector3 mRight;
    Vector3 mDown;
};

/// What takes light away, and the rays that find it.
struct LightBaker
{
    LightBaker(const WorldMesh &mesh, const WorldMeshLight &light);
    Vector3 GetLight(const Vector3 &place, const PictureAxes &axes) const;
    f32 GetOpenness(const Vector3 &place, const PictureAxes &axes) const;

    const WorldMeshLight &mLight;
    std::vector<const WorldMesh::Quad *> mQuads;
    WorldTree mTree;
    std::vector<Vector3> mRays; // over a surface whose normal is z
};

struct Geometry
{
    std::vector<WorldVertex> mVertices;
    std::vector<u16> mIndices;
    std::vector<WorldInstance> mInstances;
};
}

/// Neighbours must have the same corners to the last bit, or there are cracks between them.
static Vector3 Snap(const Vector3 &place)
{
    constexpr f32 kSteps = 4096; // to a metre
    return {std::round(place.x * kSteps) / kSteps,
            std::round(place.y * kSteps) / kSteps,
            std::round(place.z * kSteps) / kSteps};
}

void WorldMesh::AddQuad(const Vector3 &corner, const Vector3 &side1, const Vector3 &side2, const WorldSurface &surface)
{
    const Vector3 first = Snap(corner);
    mQuads.GrowAndAppend({first, Snap(corner + side1) - first, Snap(corner + side2) - first, surface});
}

void WorldMesh::AddBox(const Vector3 &min, const Vector3 &max, const WorldSurface &surface)
{
    const Vector3 x = {max.x - min.x, 0, 0};
    const Vector3 y = {0, max.y - min.y, 0};
    const Vector3 z = {0, 0, max.z - min.z};
    AddQuad(min, x, z, surface); // its upper side
    AddQuad(min + y, z, x, surface);
    AddQuad(min + z, x, y, surface);
    AddQuad(min, y, x, surface);
    AddQuad(min, z, y, surface);
    AddQuad(min + x, y, z, surface);
}

static Vector3 GetPlace(const WorldMesh::Quad &quad, f32 along1, f32 along2)
{
    return quad.mCorner + quad.mSide1 * along1 + quad.mSide2 * along2;
}

static Vector3 GetNormal(const WorldMesh::Quad &quad)
{
    return Normalised(Cross3(quad.mSide1, quad.mSide2));
}

// Light

LightBaker::LightBaker(const WorldMesh &mesh, const WorldMeshLight &light) : mLight(light)
{
    std::vector<Bounds> boxes;
    for (const WorldMesh::Quad &quad : mesh.GetQuads())
    {
        if (quad.mSurface.mIsSeen && quad.mSurface.mIsTouched)
        {
            Bounds box;
            for (const Vector3 &corner :
                 {quad.mCorner, GetPlace(quad, 1, 0), GetPlace(quad, 0, 1), GetPlace(quad, 1, 1)})
            {
                box.IncludePoint(corner);
            }
            mQuads.push_back(&quad);
            boxes.push_back(box);
        }
    }
    if (!BuildWorldTree(mTree, {boxes.data(), static_cast<u32>(boxes.size())}))
    {
        return; // nothing takes light away
    }
    constexpr f32 kGoldenAngle = 2.3999632f;
    for (u32 ray = 0; ray < light.mRays; ++ray)
    {
        // Evenly over a disc, then up to the sphere: more of them where they count more.
        const f32 share = (static_cast<f32>(ray) + 0.5f) / static_cast<f32>(light.mRays);
        const f32 radius = std::sqrt(share);
        const f32 angle = static_cast<f32>(ray) * kGoldenAngle;
        mRays.push_back({radius * std::cos(angle), radius * std::sin(angle), std::sqrt(1 - share)});
    }
}

static bool MeetsQuad(const WorldMesh::Quad &quad, const Vector3 &start, const Vector3 &ray, f32 reach)
{
    const Vector3 normal = Cross3(quad.mSide1, quad.mSide2);
    const f32 distance = Dot3(quad.mCorner - start, normal) / Dot3(ray, normal);
    const Vector3 place = start + ray * distance - quad.mCorner;
    const f32 square = Dot3(normal, normal);
    const f32 along1 = Dot3(Cross3(place, quad.mSide2), normal) / square;
    const f32 along2 = Dot3(Cross3(quad.mSide1, place), normal) / square;
    return distance >= 0 && distance <= reach && along1 >= 0 && along1 <= 1 && along2 >= 0 && along2 <= 1;
}

f32 LightBaker::GetOpenness(const Vector3 &place, const PictureAxes &axes) const
{
    u32 open = 0;
    for (const Vector3 &ray : mRays)
    {
        const Vector3 way = axes.mRight * ray.x + axes.mDown * ray.y + axes.mNormal * ray.z;
        f32 limit = mLight.mReach;
        const auto test = [&](u32 quad)
        { limit = limit >= 0 && MeetsQuad(*mQuads[quad], place, way, limit) ? -1 : limit; };
        RayWalkWorldTree(mTree, RaySetup4(place, way), limit, test);
        open += limit >= 0 ? 1 : 0;
    }
    return mRays.empty() ? 1 : static_cast<f32>(open) / static_cast<f32>(mRays.size());
}

Vector3 LightBaker::GetLight(const Vector3 &place, const PictureAxes &axes) const
{
    const f32 sky = 0.5f - 0.5f * axes.mNormal.y;
    return (mLight.mSky * sky + mLight.mGround * (1 - sky)) * GetOpenness(place, axes);
}

// Tiles

/// Where a side is cut, from 0 to 1: at the world's own grid where it runs along an axis, so that neighbours are cut at
/// the same places.
static std::vector<f32> CutSide(f32 start, f32 length, f32 size)
{
    std::vector<f32> cuts = {0};
    const f32 first = std::floor(std::min(start, start + length) / size) + 1;
    for (u32 i = 0; i < kMostTiles; ++i)
    {
        const f32 place = (first + static_cast<f32>(i)) * size;
        const f32 cut = (place - start) / length;
        if (cut > 1e-4f && cut < 1 - 1e-4f)
        {
            cuts.push_back(cut);
        }
    }
    std::sort(cuts.begin(), cuts.end());
    cuts.push_back(1);
    return cuts;
}

static std::vector<f32> CutSide(const Vector3 &corner, const Vector3 &side, f32 size)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        if (std::fabs(side[axis]) == Length3(side))
        {
            return CutSide(corner[axis], side[axis], size);
        }
    }
    const f32 length = Length3(side);
    return CutSide(0, length, length / std::ceil(length / size));
}

static InstanceGroup FindGroup(NameHash hash, Span<const MaterialRecord> materials)
{
    for (const MaterialRecord &material : materials)
    {
        if (material.mHash == hash)
        {
            MaterialRecord loaded = material; // as it will be when its textures are there
            for (u32 texture = 0; texture < kMaterialTextures; ++texture)
            {
                loaded.mTextures[texture] = material.mTextureKeys[texture] ? 0 : -1;
            }
            return GetInstanceGroup(loaded);
        }
    }
    return InstanceGroup::Plain;
}

static Tile MakeTile(const WorldMesh::Quad &quad, const f32 (&cuts1)[2], const f32 (&cuts2)[2], const LightBaker &baker)
{
    static constexpr u32 kOrder[4][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    const PictureAxes axes(GetNormal(quad));
    const Vector3 middle = GetPlace(quad, (cuts1[0] + cuts1[1]) / 2, (cuts2[0] + cuts2[1]) / 2);
    Tile tile = {.mQuad = &quad};
    for (u32 corner = 0; corner < 4; ++corner)
    {
        const Vector3 place = Snap(GetPlace(quad, cuts1[kOrder[corner][0]], cuts2[kOrder[corner][1]]));
        // A little away from the surface and from the tile's rim, where others begin.
        const Vector3 above = place + Normalised(middle - place) * 0.02f + axes.mNormal * 0.005f;
        tile.mCorners[corner] = place;
        tile.mLight[corner] = baker.GetLight(above, axes);
    }
    for (u32 axis = 0; axis < 3; ++axis)
    {
        tile.mCell[axis] = static_cast<i32>(std::floor(middle[axis] / baker.mLight.mCellSize));
    }
    return tile;
}

static void AddTiles(std::vector<Tile> &tiles, const WorldMesh::Quad &quad, InstanceGroup group,
                     const LightBaker &baker)
{
    const std::vector<f32> cuts1 = CutSide(quad.mCorner, quad.mSide1, baker.mLight.mTileSize);
    const std::vector<f32> cuts2 = CutSide(quad.mCorner, quad.mSide2, baker.mLight.mTileSize);
    for (size_t i = 1; i < cuts1.size(); ++i)
    {
        for (size_t j = 1; j < cuts2.size(); ++j)
        {
            tiles.push_back(MakeTile(quad, {cuts1[i - 1], cuts1[i]}, {cuts2[j - 1], cuts2[j]}, baker));
            tiles.back().mGroup = group;
        }
    }
}

// Vertices and instances

static void PackDirection(i16 (&out)[4], const Vector3 &direction)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        out[axis] = static_cast<i16>(std::lround(direction[axis] * 32767));
    }
    out[3] = 0;
}

static u32 PackColour(const Vector3 &colour, f32 alpha)
{
    u32 packed = 0;
    for (const f32 channel : {alpha, colour.z, colour.y, colour.x})
    {
        packed = packed << 8 | static_cast<u32>(std::lround(std::clamp(channel, 0.0f, 1.0f) * 255));
    }
    return packed;
}

static Vector2 FindUv(const WorldMesh::Quad &quad, const PictureAxes &axes, const Vector3 &place)
{
    const f32 size = quad.mSurface.mTextureSize;
    if (size > 0)
    {
        return {Dot3(place, axes.mRight) / size, Dot3(place, axes.mDown) / size};
    }
    Vector2 min = {1e30f, 1e30f};
    Vector2 max = {-1e30f, -1e30f};
    for (const Vector3 &corner : {quad.mCorner, GetPlace(quad, 1, 0), GetPlace(quad, 0, 1), GetPlace(quad, 1, 1)})
    {
        const Vector2 uv = {Dot3(corner, axes.mRight), Dot3(corner, axes.mDown)};
        min = {std::min(min.x, uv.x), std::min(min.y, uv.y)};
        max = {std::max(max.x, uv.x), std::max(max.y, uv.y)};
    }
    return {(Dot3(place, axes.mRight) - min.x) / (max.x - min.x), (Dot3(place, axes.mDown) - min.y) / (max.y - min.y)};
}

static void AddTile(Geometry &geometry, const Tile &tile)
{
    WorldInstance &instance = geometry.mInstances.back();
    const PictureAxes axes(GetNormal(*tile.mQuad));
    const auto first = static_cast<u32>(geometry.mVertices.size()) - static_cast<u32>(instance.mBaseVertex);
    for (u32 corner = 0; corner < 4; ++corner)
    {
        WorldVertex vertex = {.mPosition = tile.mCorners[corner],
                              .mColour = PackColour(tile.mLight[corner], tile.mQuad->mSurface.mOpacity)};
        PackDirection(vertex.mNormal, axes.mNormal);
        PackDirection(vertex.mTangent, axes.mRight);
        PackDirection(vertex.mBinormal, axes.mDown);
        const Vector2 uv = FindUv(*tile.mQuad, axes, vertex.mPosition);
        vertex.mUv[0] = vertex.mUv[2] = uv.x;
        vertex.mUv[1] = vertex.mUv[3] = uv.y;
        geometry.mVertices.push_back(vertex);
        instance.mBox.IncludePoint(vertex.mPosition);
    }
    for (const u32 corner : {0, 1, 2, 0, 2, 3})
    {
        geometry.mIndices.push_back(static_cast<u16>(first + corner));
    }
    instance.mIndexCount += 6;
}

/// Neighbours share their first vertex as long as indices reach, so that they can be drawn in one go.
static void AddInstance(Geometry &geometry, const Tile &tile, u32 vertices)
{
    const auto count = static_cast<u32>(geometry.mVertices.size());
    const u32 base = geometry.mInstances.empty() ? 0 : static_cast<u32>(geometry.mInstances.back().mBaseVertex);
    const bool isInReach = count + vertices - base <= kMostVertices;
    geometry.mInstances.push_back({.mBaseVertex = static_cast<i32>(isInReach ? base : count),
                                   .mFirstIndex = static_cast<u32>(geometry.mIndices.size()),
                                   .mMaterial = tile.mQuad->mSurface.mMaterial,
                                   .mSecondMaterial = tile.mQuad->mSurface.mSecondMaterial});
}

static Geometry MakeGeometry(const std::vector<Tile> &tiles)
{
    Geometry geometry;
    for (size_t first = 0; first < tiles.size();)
    {
        size_t end = first;
        while (end < tiles.size() && end - first < kMostVertices / 4 &&
               tiles[end].GetInstance() == tiles[first].GetInstance())
        {
            ++end;
        }
        AddInstance(geometry, tiles[first], static_cast<u32>(end - first) * 4);
        for (; first < end; ++first)
        {
            AddTile(geometry, tiles[first]);
        }
    }
    return geometry;
}

static bool WriteCollision(Stream &file, const WorldMesh &mesh)
{
    std::vector<StaticTriangleSource> triangles;
    for (const WorldMesh::Quad &quad : mesh.GetQuads())
    {
        if (quad.mSurface.mIsTouched)
        {
            const u16 flags = quad.mSurface.mIsDoubleSided ? SurfaceDoubleSided : 0;
            const Vector3 last = Snap(GetPlace(quad, 1, 1));
            const Vector3 second = quad.mCorner + quad.mSide1;
            triangles.push_back({{{quad.mCorner, second, last}}, quad.mSurface.mMaterial, flags});
            triangles.push_back({{{quad.mCorner, last, quad.mCorner + quad.mSide2}}, quad.mSurface.mMaterial, flags});
        }
    }
    StaticWorld world;
    if (!BuildStaticWorld(world, {triangles.data(), static_cast<u32>(triangles.size())}))
    {
        return false;
    }
    WriteStaticWorldChunk(world, file);
    return true;
}

bool WriteWorldMesh(Stream &file, const WorldMesh &mesh, Span<const MaterialRecord> materials,
                    const WorldMeshLight &light)
{
    const LightBaker baker(mesh, light);
    std::vector<Tile> tiles;
    for (const WorldMesh::Quad &quad : mesh.GetQuads())
    {
        if (quad.mSurface.mIsSeen)
        {
            AddTiles(tiles, quad, FindGroup(quad.mSurface.mMaterial, materials), baker);
        }
    }
    std::stable_sort(
        tiles.begin(), tiles.end(), [](const Tile &a, const Tile &b) { return a.GetInstance() < b.GetInstance(); });
    const Geometry geometry = MakeGeometry(tiles);
    WriteWorldGeometry(file,
                       {{geometry.mVertices.data(), static_cast<u32>(geometry.mVertices.size())},
                        {geometry.mIndices.data(), static_cast<u32>(geometry.mIndices.size())},
                        {geometry.mInstances.data(), static_cast<u32>(geometry.mInstances.size())}});
    return WriteCollision(file, mesh);
}
}
