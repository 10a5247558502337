/*
 * Cuts the faces of a level into tiles, bakes their light and writes geometry, light probes, lamp
 * layers and collision. WriteWorldMesh runs the steps: it sorts the tiles so that those of one
 * instance lie side by side, has their corners numbered as light points and lit, and turns them
 * into vertices, indices and instances. Points of tiles and of probes share one array, probes
 * last, and later steps find their light there by number. Tiles keep pointers to the mesh's
 * surfaces, so the mesh must not change meanwhile. Collision comes from the uncut faces instead.
 */
#include "render/world/world_mesh.h"

#include "core/maths/scalar.h"
#include "physics/collision/static_world.h"
#include "physics/collision/surface.h"
#include "render/materials/material.h"
#include "render/models/light_probes.h"
#include "render/world/lamp_layers.h"
#include "render/world/world_geometry.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <vector>

namespace Kovra
{
namespace
{
constexpr u32 kMostVertices = 65536; // that indices can tell apart
constexpr u32 kMostTiles = 256;      // along a side

/// A part of a face, which becomes two triangles.
struct Tile
{
    // In order round the tile, turning the same way as the corners of its face.
    WorldCorner mCorners[4];
    u32 mPoints[4]; // where their light is baked
    // Belongs to the face in the mesh, which must outlive the tile.
    const WorldSurface *mSurface;
    InstanceGroup mGroup;
    i32 mCell[3];

    /// Tiles with the same one are one instance. Instances follow each other in its order.
    auto GetInstance() const
    {
        // The group comes first, so that each group ends up as one run of instances. Surfaces are
        // compared by their materials, not by address: tiles of different faces can join one
        // instance. The result refers to members of the tile and is only good while that exists.
        return std::tie(mGroup, mSurface->mMaterial, mSurface->mSecondMaterial, mCell[2], mCell[0], mCell[1]);
    }
};

/// Numbers things that are the same in every byte, in the order in which they come.
template <class Thing>
class Numbering
{
public:
    // A new thing gets the count of those before it. Callers keep an array beside the numbering
    // and append to it when the number equals the array's size, so both must grow together.
    u32 GetNumber(const Thing &thing)
    {
        // Comparing bytes tells minus zero from zero, which is why Snap removes the former. Things
        // with padding would not compare reliably.
        Bytes bytes;
        std::memcpy(bytes.data(), &thing, sizeof(thing));
        return mNumbers.try_emplace(bytes, static_cast<u32>(mNumbers.size())).first->second;
    }

private:
    using Bytes = std::array<char, sizeof(Thing)>;
    struct Hash
    {
        size_t operator()(const Bytes &bytes) const
        {
            return std::hash<std::string_view>()({bytes.data(), bytes.size()});
        }
    };
    std::unordered_map<Bytes, u32, Hash> mNumbers;
};

/// Where a vertex takes its light from.
struct VertexLight
{
    // Index into the array that LightTiles returns.
    u32 mPoint;
    // Kept so that AddVertices can work out the packed colour again with less light.
    Vector3 mTint;
};

struct Geometry
{
    std::vector<WorldVertex> mVertices;
    std::vector<VertexLight> mLights; // of each vertex
    std::vector<u16> mIndices;
    std::vector<WorldInstance> mInstances;
};
}

/// Neighbours must have the same corners to the last bit, or there are cracks between them.
static f32 Snap(f32 value)
{
    // A power of two, so only the rounding loses anything. For example 0.1 becomes 410 / 4096 =
    // 0.10009766, whichever face it comes from.
    constexpr f32 kSteps = 4096;                       // to a metre
    return std::round(value * kSteps) / kSteps + 0.0f; // never minus zero
}

static Vector3 Snap(const Vector3 &place)
{
    return {Snap(place.x), Snap(place.y), Snap(place.z)};
}

Vector2 ProjectPicture(const Vector3 &place, const Vector3 &normal)
{
    // Uses the place in the world rather than in the face, so a texture runs on across neighbours
    // that face the same way.
    const PictureAxes axes(normal);
    return {Dot3(place, axes.mRight), Dot3(place, axes.mDown)};
}

/// Stretches the picture over the whole face.
static void FitPicture(WorldMesh::Face &face)
{
    Bounds box;
    for (const WorldCorner &corner : face.mCorners)
    {
        box.IncludePoint({corner.mUv.x, corner.mUv.y, 0});
    }
    for (WorldCorner &corner : face.mCorners)
    {
        // With u from 3 to 5 in the face, a corner at 4 gets 0.5.
        corner.mUv = {(corner.mUv.x - box.x.mMin) / (box.x.mMax - box.x.mMin),
                      (corner.mUv.y - box.y.mMin) / (box.y.mMax - box.y.mMin)};
        corner.mSecondUv = corner.mUv;
    }
}

void WorldMesh::AddFace(const Face &face)
{
    // Snapping comes before any cutting, so that faces with a common edge compute their cuts from
    // identical numbers.
    Face snapped = face;
    for (WorldCorner &corner : snapped.mCorners)
    {
        corner.mPlace = Snap(corner.mPlace);
    }
    mFaces.GrowAndAppend(snapped);
}

void WorldMesh::AddTouchFlags(u32 firstFace, u16 flags)
{
    // Note the number of faces before you add some, and pass it here to flag just those. Flags are
    // added to the ones a face already has.
    for (u32 face = firstFace; face < mFaces.GetCount(); ++face)
    {
        mFaces[face].mSurface.mTouchFlags |= flags;
    }
}

void WorldMesh::AddFace(const Vector3 (&places)[4], const WorldSurface &surface)
{
    // The product of the diagonals also works if the four corners don't lie in a plane. Their
    // order decides which side is the front: (0,0,0), (1,0,0), (1,0,1), (0,0,1) gives (0,-1,0),
    // which is up.
    const Vector3 normal = Normalised(Cross3(places[2] - places[0], places[3] - places[1]));
    // A texture size of 2 metres gives 0.5, so the picture repeats every 2 metres. Zero or less
    // asks for FitPicture, which then replaces these coordinates.
    const f32 scale = surface.mTextureSize > 0 ? 1 / surface.mTextureSize : 1;
    Face face = {.mSurface = surface};
    for (u32 corner = 0; corner < 4; ++corner)
    {
        const Vector2 uv = ProjectPicture(places[corner], normal) * scale;
        face.mCorners[corner] = {places[corner], normal, uv, uv, {1, 1, 1}, surface.mOpacity};
    }
    if (surface.mTextureSize <= 0)
    {
        FitPicture(face);
    }
    AddFace(face);
}

void WorldMesh::AddQuad(const Vector3 &corner, const Vector3 &side1, const Vector3 &side2, const WorldSurface &surface)
{
    // The face looks along the cross product of side1 and side2, so swapping the two turns it
    // over.
    AddFace({corner, corner + side1, corner + side1 + side2, corner + side2}, surface);
}

void WorldMesh::AddBox(const Vector3 &min, const Vector3 &max, const WorldSurface &surface)
{
    const Vector3 x = {max.x - min.x, 0, 0};
    const Vector3 y = {0, max.y - min.y, 0};
    const Vector3 z = {0, 0, max.z - min.z};
    // Up is -y, hence the smallest y. Opposite sides take their two vectors in swapped order, so
    // that all six look outwards. If max were below min on one axis, they would look inwards.
    AddQuad(min, x, z, surface); // its upper side
    AddQuad(min + y, z, x, surface);
    AddQuad(min + z, x, y, surface);
    AddQuad(min, y, x, surface);
    AddQuad(min, z, y, surface);
    AddQuad(min + x, y, z, surface);
}

// Tiles

/// Returns where a side is cut, from 0 to 1. Sides along an axis are cut at the world's grid, so that neighbours match.
static std::vector<f32> CutSide(f32 start, f32 length, f32 size)
{
    std::vector<f32> cuts = {0};
    const f32 first = std::floor(std::min(start, start + length) / size) + 1;
    const f32 last = std::max(start, start + length);
    // Each place is computed from its whole number instead of by adding up, so all faces get the
    // same one. Past kMostTiles grid lines the rest of the side stays in one piece.
    for (u32 i = 0; i < kMostTiles && (first + static_cast<f32>(i)) * size < last; ++i)
    {
        const f32 place = (first + static_cast<f32>(i)) * size;
        const f32 cut = (place - start) / length;
        // Leaves out cuts at the very ends, which would make slivers. This also catches a last
        // grid line that rounding has put just before the end.
        if (cut > 1e-4f && cut < 1 - 1e-4f)
        {
            cuts.push_back(cut);
        }
    }
    // A side that runs against its axis yields its cuts in falling order.
    std::sort(cuts.begin(), cuts.end());
    cuts.push_back(1);
    return cuts;
}

static std::vector<f32> CutSide(const Vector3 &corner, const Vector3 &side, f32 size)
{
    if (size == kUncut)
    {
        return {0, 1};
    }
    for (u32 axis = 0; axis < 3; ++axis)
    {
        // Only a side along this axis is as long as its own component.
        if (std::fabs(side[axis]) == Length3(side))
        {
            return CutSide(corner[axis], side[axis], size);
        }
    }
    const f32 length = Length3(side);
    // A slanted side has no grid to match, so it is cut into equal parts no longer than the size,
    // give or take a hundredth. 5 metres at size 2 make three parts; 4.01 metres still make two,
    // thanks to the 0.01.
    return CutSide(0, length, length / std::ceil(length / size - 0.01f));
}

static InstanceGroup FindGroup(NameHash hash, Span<const MaterialRecord> materials)
{
    // The group found here only serves to sort the tiles: WorldInstance has no field for it.
    for (const MaterialRecord &material : materials)
    {
        if (material.mHash == hash)
        {
            MaterialRecord loaded = material; // as it will be when its textures are there
            for (u32 texture = 0; texture < kMaterialTextures; ++texture)
            {
                // In the data builder only the keys say which textures a material has, so a key
                // counts as a loaded texture.
                loaded.mTextures[texture] = material.mTextureKeys[texture] ? 0 : -1;
            }
            return GetInstanceGroup(loaded);
        }
    }
    return InstanceGroup::Plain;
}

// Equal normals are passed on as they are, since normalising them again could change their last
// bits.
static WorldCorner MixCorners(const WorldCorner &a, const WorldCorner &b, f32 t)
{
    return {LerpVector3(a.mPlace, b.mPlace, t),
            a.mNormal == b.mNormal ? a.mNormal : Normalised(LerpVector3(a.mNormal, b.mNormal, t)),
            LerpVector2(a.mUv, b.mUv, t),
            LerpVector2(a.mSecondUv, b.mSecondUv, t),
            LerpVector3(a.mTint, b.mTint, t),
            BlendValue(a.mOpacity, b.mOpacity, t)};
}

static WorldCorner GetCornerWithin(const WorldMesh::Face &face, f32 along1, f32 along2)
{
    const WorldCorner(&corners)[4] = face.mCorners;
    // Corners 0 to 1 and 3 to 2 run along the first direction; the second leads from one of these
    // edges to the other.
    WorldCorner corner =
        MixCorners(MixCorners(corners[0], corners[1], along1), MixCorners(corners[3], corners[2], along1), along2);
    // Interpolation rounds differently in each face, so the result has to be snapped again.
    corner.mPlace = Snap(corner.mPlace);
    if (face.mSurface.mPaint)
    {
        // Runs for each corner of the tiles, after snapping. Detail that it paints is therefore no
        // finer than the tiles.
        face.mSurface.mPaint(corner);
    }
    return corner;
}

static Vector3 GetMiddle(const Tile &tile)
{
    return (tile.mCorners[0].mPlace + tile.mCorners[1].mPlace + tile.mCorners[2].mPlace + tile.mCorners[3].mPlace) / 4;
}

static void AddTiles(std::vector<Tile> &tiles, const WorldMesh::Face &face, InstanceGroup group,
                     const WorldMeshLight &light)
{
    // A surface's own size takes precedence over that of the level.
    const f32 tileSize = face.mSurface.mTileSize > 0 ? face.mSurface.mTileSize : light.mTileSize;
    const f32 cellSize = face.mSurface.mCellSize > 0 ? face.mSurface.mCellSize : light.mCellSize;
    const Vector3 first = face.mCorners[0].mPlace;
    // The two sides at corner 0 decide the cuts, and the opposite ones are divided in the same
    // shares.
    const std::vector<f32> cuts1 = CutSide(first, face.mCorners[1].mPlace - first, tileSize);
    const std::vector<f32> cuts2 = CutSide(first, face.mCorners[3].mPlace - first, tileSize);
    std::vector<WorldCorner> corners;
    for (const f32 cut1 : cuts1)
    {
        for (const f32 cut2 : cuts2)
        {
            corners.push_back(GetCornerWithin(face, cut1, cut2));
        }
    }
    // Corners are stored in rows, one for each cut of the first side. With three cuts each way,
    // tiles start at corners 0, 1, 3 and 4: the loop ends before the last row, and the test skips
    // the last corner of each row.
    const size_t row = cuts2.size();
    for (size_t i = 0; i + row < corners.size(); ++i)
    {
        if ((i + 1) % row != 0)
        {
            Tile tile = {
                {corners[i], corners[i + row], corners[i + row + 1], corners[i + 1]}, {}, &face.mSurface, group};
            for (u32 axis = 0; axis < 3; ++axis)
            {
                // The middle decides, so a tile belongs to one cell even if it reaches across a
                // border. Rounding down keeps the cells on both sides of zero apart.
                tile.mCell[axis] = static_cast<i32>(std::floor(GetMiddle(tile)[axis] / cellSize));
            }
            tiles.push_back(tile);
        }
    }
}

// Light

/// Corners in one place that face the same way share a point, so that light goes on from face to face.
static std::vector<WorldLightPoint> MakeLightPoints(std::vector<Tile> &tiles)
{
    std::vector<WorldLightPoint> points;
    std::vector<f32> tileCounts;
    Numbering<std::array<Vector3, 2>> numbering;
    for (Tile &tile : tiles)
    {
        for (u32 i = 0; i < 4; ++i)
        {
            const WorldCorner &corner = tile.mCorners[i];
            // Division by 64 makes the steps for normals coarser, 1/64 each, so slightly different
            // directions still share a point. The first corner to come sets the point's normal and
            // whether it has occlusion.
            tile.mPoints[i] = numbering.GetNumber({corner.mPlace, Snap(corner.mNormal / 64)});
            if (tile.mPoints[i] == points.size())
            {
                points.push_back({corner.mPlace, corner.mNormal, {}, tile.mSurface->mHasOcclusion});
                tileCounts.push_back(0);
            }
            Vector3 &inwards = points[tile.mPoints[i]].mInwards;
            // Keeps a running mean of the ways to the middles of the tiles. The first has weight
            // 1, the second 1/2: 4 and then 2 give 3. Amid a flat surface they cancel out; at its
            // rim they lead inwards.
            inwards = LerpVector3(inwards, GetMiddle(tile) - corner.mPlace, 1 / ++tileCounts[tile.mPoints[i]]);
        }
    }
    return points;
}

/// Returns the points of the tiles, followed by those of the probes.
static std::vector<WorldLightPoint> LightTiles(std::vector<Tile> &tiles, const std::vector<WorldLightPoint> &probes,
                                               const WorldMeshLight &light, std::vector<LampShares> &outShares)
{
    // The baker indexes this by lamp, so lamps that cannot go out have an entry too, which stays
    // empty.
    outShares.resize(light.mLamps.mCount);
    std::vector<WorldLightPoint> points = MakeLightPoints(tiles);
    // Probes have to come last, or the numbers in the tiles would no longer fit.
    points.insert(points.end(), probes.begin(), probes.end());
    std::vector<WorldLightTile> shading;
    for (const Tile &tile : tiles)
    {
        const WorldSurface &surface = *tile.mSurface;
        // Other tiles receive light but neither block nor reflect it.
        if (surface.mIsTouched || surface.mCastsShadow)
        {
            const u32(&corners)[4] = tile.mPoints;
            shading.push_back(
                {{corners[0], corners[1], corners[2], corners[3]}, surface.mBounce, surface.mIsDoubleSided});
        }
    }
    // Writes mLight and mIsBuried into the points.
    BakeWorldLight(points, shading, light, outShares.data());
    return points;
}

// Light probes: six points in one place, which look along the axes.

/// Returns places for light probes, at chest height above the floors.
static std::vector<Vector3> FindProbePlaces(const std::vector<Tile> &tiles, f32 spacing)
{
    constexpr f32 kHeight = 1.1f;
    constexpr f32 kStorey = 2;
    constexpr f32 kSteepest = -0.7f;
    std::vector<Vector3> places;
    Numbering<std::array<i32, 3>> cells;
    for (const Tile &tile : tiles)
    {
        const Vector3 middle = GetMiddle(tile);
        // Up is -y: a normal above -0.7 belongs to a wall, a ceiling or a slope steeper than about
        // 45 degrees.
        if (!tile.mSurface->mIsTouched || !tile.mSurface->mHasOcclusion || tile.mCorners[0].mNormal.y > kSteepest)
        {
            continue;
        }
        // The first suitable tile in each cell places its probe. The spacing is thus approximate,
        // and floors at least a storey apart get probes of their own.
        const auto getCell = [](f32 value, f32 size) { return static_cast<i32>(std::floor(value / size)); };
        const u32 cell =
            cells.GetNumber({getCell(middle.x, spacing), getCell(middle.y, kStorey), getCell(middle.z, spacing)});
        if (cell == places.size())
        {
            places.push_back(middle + kWorldUp * kHeight);
        }
    }
    return places;
}

// MakeProbe relies on this order: for each axis the positive way, then the negative one.
static constexpr Vector3 kProbeWays[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};

static std::vector<WorldLightPoint> MakeProbePoints(const std::vector<Vector3> &places)
{
    std::vector<WorldLightPoint> points;
    for (const Vector3 &place : places)
    {
        for (const Vector3 &way : kProbeWays)
        {
            // mInwards stays zero, so the baker doesn't try a second start for a buried point. No
            // tile has these points as corners, so smoothing passes them by.
            points.push_back({.mPlace = place, .mNormal = way, .mHasOcclusion = true});
        }
    }
    return points;
}

/// Reduces a strong light from one side. It would otherwise leave a negative value on the other side, by another amount
/// for each colour, and tint the light there.
static void LimitContrast(f32 (&light)[4], f32 darkest)
{
    // The darkest direction of the probe has the constant minus this length.
    const f32 contrast = Length3({light[1], light[2], light[3]});
    const f32 excess = contrast - (light[0] - darkest);
    if (excess > 0)
    {
        // Half of the excess is taken from the contrast and half is added to the constant. With
        // constant 1, contrast 1.2 and darkest 0.2 the excess is 0.4: they become 1.2 and 1, whose
        // difference is 0.2 again.
        const f32 scale = 1 - excess / 2 / contrast;
        light[0] += excess / 2;
        for (u32 axis = 1; axis < 4; ++axis)
        {
            light[axis] *= scale;
        }
    }
}

/// Stores the mean as constant, and half the difference between the two sides for each axis.
static LightProbe MakeProbe(const WorldLightPoint *points, f32 scale)
{
    LightProbe probe = {.mPosition = points[0].mPlace};
    for (u32 colour = 0; colour < 3; ++colour)
    {
        f32(&light)[4] = probe.mLight[colour];
        f32 darkest = 1e9f;
        for (u32 axis = 0; axis < 3; ++axis)
        {
            const f32 ahead = points[axis * 2].mLight[colour] * scale;
            const f32 behind = points[axis * 2 + 1].mLight[colour] * scale;
            // Three pairs, each divided by 6, add up to the mean of the six.
            light[0] += (ahead + behind) / 6;
            light[axis + 1] = (ahead - behind) / 2;
            darkest = std::min({darkest, ahead, behind});
        }
        LimitContrast(light, darkest);
    }
    return probe;
}

static bool WriteProbes(Stream &file, Span<const WorldLightPoint> points, f32 scale, LightProbeSet &outProbes)
{
    constexpr u32 kWays = sizeof(kProbeWays) / sizeof(Vector3);
    std::vector<LightProbe> probes;
    for (u32 first = 0; first < points.mCount; first += kWays)
    {
        const WorldLightPoint *six = &points[first];
        // One buried point is enough to drop a probe, as it then stands in a solid.
        if (std::none_of(six, six + kWays, [](const WorldLightPoint &point) { return point.mIsBuried; }))
        {
            probes.push_back(MakeProbe(six, scale));
        }
    }
    if (probes.empty())
    {
        // A level without probes is no failure; it just gets no chunk.
        return true;
    }
    // The caller needs this set for the lamps, whose changes refer to probes by their index in it.
    outProbes = MakeLightProbeTree(probes);
    WriteLightProbeChunk(file, outProbes);
    return !outProbes.IsEmpty();
}

// Vertices and instances

static void PackDirection(i16 (&out)[4], const Vector3 &direction)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        // Components must lie between -1 and 1 to fit.
        out[axis] = static_cast<i16>(std::lround(direction[axis] * 32767));
    }
    out[3] = 0;
}

static u32 PackColour(const Vector3 &colour, f32 alpha)
{
    u32 packed = 0;
    // Alpha goes in first and is shifted to the top, red ends in the low byte: (1, 0.5, 0) with
    // alpha 1 gives 0xff0080ff. Light above 1 is cut off.
    for (const f32 channel : {alpha, colour.z, colour.y, colour.x})
    {
        packed = packed << 8 | static_cast<u32>(std::lround(std::clamp(channel, 0.0f, 1.0f) * 255));
    }
    return packed;
}

/// Returns the directions in which u and v grow.
static std::array<Vector3, 2> FindTangents(const Tile &tile)
{
    const WorldCorner(&corners)[4] = tile.mCorners;
    const Vector3 way1 = corners[2].mPlace - corners[0].mPlace;
    const Vector3 way2 = corners[3].mPlace - corners[1].mPlace;
    const Vector2 uv1 = corners[2].mUv - corners[0].mUv;
    const Vector2 uv2 = corners[3].mUv - corners[1].mUv;
    // The diagonals and their picture coordinates form two equations for the tangents. As the
    // results are normalised, only the sign of the determinant matters; it is negative where the
    // picture is mirrored.
    const f32 side = uv1.x * uv2.y < uv2.x * uv1.y ? -1 : 1;
    return {Normalised((way1 * uv2.y - way2 * uv1.y) * side), Normalised((way2 * uv1.x - way1 * uv2.x) * side)};
}

static WorldVertex MakeVertex(const Tile &tile, const WorldCorner &corner, const Vector3 &light)
{
    const auto [tangent, binormal] = FindTangents(tile);
    WorldVertex vertex = {.mPosition = corner.mPlace,
                          .mColour = PackColour(MultiplyColours(light, corner.mTint), corner.mOpacity),
                          .mUv = {corner.mUv.x, corner.mUv.y, corner.mSecondUv.x, corner.mSecondUv.y}};
    PackDirection(vertex.mNormal, corner.mNormal);
    // Interpolated or painted normals may lean, so the part along the normal is removed.
    PackDirection(vertex.mTangent, Normalised(tangent - corner.mNormal * Dot3(tangent, corner.mNormal)));
    PackDirection(vertex.mBinormal, binormal);
    return vertex;
}

/// Adds the tiles to the last instance. They share equal vertices.
static void AddTiles(Geometry &geometry, Span<const Tile> tiles, const std::vector<WorldLightPoint> &points)
{
    WorldInstance &instance = geometry.mInstances.back();
    const size_t first = geometry.mVertices.size();
    // Starts anew for each instance, so instances never share vertices.
    Numbering<std::array<Vector3, 3>> numbering;
    for (const Tile &tile : tiles)
    {
        size_t vertices[4];
        for (u32 i = 0; i < 4; ++i)
        {
            const WorldCorner &corner = tile.mCorners[i];
            const Vector3 picture = Snap({corner.mUv.x, corner.mUv.y, corner.mOpacity});
            // The number of the light point covers place and normal. Tangents are not compared: a
            // shared vertex keeps those of the first tile that made it.
            const Vector3 rest = {
                Snap(corner.mSecondUv.x), Snap(corner.mSecondUv.y), static_cast<f32>(tile.mPoints[i])};
            vertices[i] = first + numbering.GetNumber({picture, rest, Snap(corner.mTint / 16)});
            if (vertices[i] == geometry.mVertices.size())
            {
                geometry.mVertices.push_back(MakeVertex(tile, corner, points[tile.mPoints[i]].mLight));
                // Must grow along with mVertices, as AddVertices looks up both with one index.
                geometry.mLights.push_back({tile.mPoints[i], corner.mTint});
                instance.mBox.IncludePoint(corner.mPlace);
            }
        }
        for (const u32 corner : {0, 1, 2, 0, 2, 3})
        {
            // AddInstance has chosen the base vertex so that this fits into 16 bits.
            geometry.mIndices.push_back(static_cast<u16>(vertices[corner] - static_cast<size_t>(instance.mBaseVertex)));
        }
        instance.mIndexCount += 6;
    }
}

/// Neighbours share their first vertex as long as indices reach, so that they can be drawn in one go.
static void AddInstance(Geometry &geometry, const Tile &tile, u32 vertices)
{
    // The parameter vertices is an upper limit, four for each tile, because sharing is only known
    // later. With base 0 and 60000 vertices so far, 8000 more would go past 65536, so the instance
    // starts a new base at 60000.
    const auto count = static_cast<u32>(geometry.mVertices.size());
    const u32 base = geometry.mInstances.empty() ? 0 : static_cast<u32>(geometry.mInstances.back().mBaseVertex);
    const bool isInReach = count + vertices - base <= kMostVertices;
    geometry.mInstances.push_back({.mBaseVertex = static_cast<i32>(isInReach ? base : count),
                                   .mFirstIndex = static_cast<u32>(geometry.mIndices.size()),
                                   .mMaterial = tile.mSurface->mMaterial,
                                   .mSecondMaterial = tile.mSurface->mSecondMaterial});
}

static Geometry MakeGeometry(const std::vector<Tile> &tiles, const std::vector<WorldLightPoint> &points)
{
    Geometry geometry;
    for (size_t first = 0; first < tiles.size();)
    {
        size_t end = first;
        // Relies on the sorted order. The limit of 16384 tiles means at most 65536 vertices, so an
        // instance with a new base always fits; longer runs become several instances.
        while (end < tiles.size() && end - first < kMostVertices / 4 &&
               tiles[end].GetInstance() == tiles[first].GetInstance())
        {
            ++end;
        }
        AddInstance(geometry, tiles[first], static_cast<u32>(end - first) * 4);
        AddTiles(geometry, {&tiles[first], static_cast<u32>(end - first)}, points);
        first = end;
    }
    return geometry;
}

// Lamps that can go out

/// lights: the light of each point while the lamps before this one are dark. This keeps rounding errors from adding up.
static void AddVertices(LampLayer &layer, const Geometry &geometry, const std::vector<Vector3> &lights,
                        const std::vector<Vector3> &shares)
{
    for (u32 vertex = 0; vertex < geometry.mVertices.size(); ++vertex)
    {
        const auto &[point, tint] = geometry.mLights[vertex];
        if (shares[point] == Vector3())
        {
            continue;
        }
        // Both colours are rounded before they are subtracted, as in the vertices. Take 10.6 of
        // 255, of which two lamps give 5.3 each: the bytes go from 11 to 5 to 0, so the changes 6
        // and 5 leave nothing. Rounding each share by itself would leave 1.
        const u32 lit = PackColour(MultiplyColours(lights[point], tint), 0);
        const u32 dark = PackColour(MultiplyColours(lights[point] - shares[point], tint), 0);
        LampVertex change{vertex, {}};
        for (u32 channel = 0; channel < 3; ++channel)
        {
            const u32 before = lit >> channel * 8 & 255, after = dark >> channel * 8 & 255;
            // The minimum keeps the difference from wrapping round below zero. A channel that
            // stays above full brightness without the lamp changes by 0.
            change.mLight[channel] = static_cast<u8>(before - std::min(before, after));
        }
        if (change.mLight[0] + change.mLight[1] + change.mLight[2] != 0)
        {
            layer.mVertices.GrowAndAppend(change);
        }
    }
}

static void AddProbe(LampLayer &layer, u32 index, const LightProbe &lit, const LightProbe &dark)
{
    LampProbe change{.mProbe = index};
    for (u32 colour = 0; colour < 3; ++colour)
    {
        for (u32 part = 0; part < 4; ++part)
        {
            change.mLight[colour][part] = lit.mLight[colour][part] - dark.mLight[colour][part];
        }
    }
    layer.mProbes.GrowAndAppend(change);
}

static void AddProbes(LampLayer &layer, const LightProbeSet &probes, Span<const WorldLightPoint> points,
                      const Vector3 *shares, f32 scale)
{
    constexpr u32 kWays = sizeof(kProbeWays) / sizeof(Vector3);
    constexpr f32 kSamePlace = 1e-3f;
    for (u32 first = 0; first < points.mCount; first += kWays)
    {
        if (std::all_of(
                shares + first, shares + first + kWays, [](const Vector3 &share) { return share == Vector3(); }))
        {
            continue;
        }
        // Takes this lamp away from the full light, whereas AddVertices starts from what the lamps
        // before it have left.
        WorldLightPoint six[kWays];
        for (u32 way = 0; way < kWays; ++way)
        {
            six[way] = points[first + way];
            six[way].mLight -= shares[first + way];
        }
        const LightProbe dark = MakeProbe(six, scale);
        for (u32 probe = 1; probe < probes.GetCount(); ++probe)
        {
            // Probes are matched by place, since buried ones are missing from the set and its
            // order need not be that of the points. Those without a match add nothing.
            if (Length3(probes[probe].mPosition - dark.mPosition) < kSamePlace)
            {
                AddProbe(layer, probe, probes[probe], dark);
            }
        }
    }
}

static void WriteLamps(Stream &file, const Geometry &geometry, const std::vector<WorldLightPoint> &points,
                       u32 firstProbePoint, const LightProbeSet &probes, const std::vector<LampShares> &lampShares,
                       const WorldMeshLight &light)
{
    std::vector<LampLayer> layers;
    std::vector<Vector3> lights;
    for (const WorldLightPoint &point : points)
    {
        lights.push_back(point.mLight);
    }
    for (u32 lamp = 0; lamp < light.mLamps.mCount; ++lamp)
    {
        if (!light.mLamps[lamp].mCanGoOut)
        {
            continue;
        }
        // Spreads the sparse list over all points; those not in it keep zero.
        std::vector<Vector3> shares(points.size());
        for (const LampShare &share : lampShares[lamp])
        {
            shares[share.mPoint] = share.mLight;
        }
        LampLayer &layer = layers.emplace_back();
        layer.mPlace = light.mLamps[lamp].mPlace;
        AddVertices(layer, geometry, lights, shares);
        // Only after AddVertices, which needs the light with this lamp still on. The next lamp
        // then starts from here.
        for (const LampShare &share : lampShares[lamp])
        {
            lights[share.mPoint] -= share.mLight;
        }
        AddProbes(layer,
                  probes,
                  {points.data() + firstProbePoint, static_cast<u32>(points.size()) - firstProbePoint},
                  shares.data() + firstProbePoint,
                  light.mProbeScale);
    }
    if (!layers.empty())
    {
        WriteLampLayers(file, layers);
    }
}

bool WriteWorldCollision(Stream &file, const WorldMesh &mesh)
{
    std::vector<StaticTriangleSource> triangles;
    for (const auto &[corners, surface] : mesh.GetFaces())
    {
        // A double-sided surface needs no flag from the caller.
        const u16 flags = surface.mTouchFlags | (surface.mIsDoubleSided ? SurfaceDoubleSided : 0);
        // Splits a face along the same diagonal as the drawn tiles, from corner 0 to 2. Surfaces
        // that cannot be touched add no triangles.
        for (u32 i = 1; i < 3 && surface.mIsTouched; ++i)
        {
            triangles.push_back(
                {{{corners[0].mPlace, corners[i].mPlace, corners[i + 1].mPlace}}, surface.mMaterial, flags});
        }
    }
    StaticWorld world;
    if (!BuildStaticWorld(world, triangles))
    {
        return false;
    }
    WriteStaticWorldChunk(world, file);
    return true;
}

bool WriteWorldMesh(Stream &file, const WorldMesh &mesh, Span<const MaterialRecord> materials,
                    const WorldMeshLight &light)
{
    std::vector<Tile> tiles;
    for (const WorldMesh::Face &face : mesh.GetFaces())
    {
        // Unseen faces get no tiles, so they don't block light either, but they can still collide.
        if (face.mSurface.mIsSeen)
        {
            AddTiles(tiles, face, FindGroup(face.mSurface.mMaterial, materials), light);
        }
    }
    // Stable, so tiles of one instance keep the order of their faces and the same mesh gives the
    // same data.
    std::stable_sort(
        tiles.begin(), tiles.end(), [](const Tile &a, const Tile &b) { return a.GetInstance() < b.GetInstance(); });
    const std::vector<WorldLightPoint> probes = light.mProbeSpacing > 0
                                                    ? MakeProbePoints(FindProbePlaces(tiles, light.mProbeSpacing))
                                                    : std::vector<WorldLightPoint>();
    std::vector<LampShares> lampShares;
    const std::vector<WorldLightPoint> points = LightTiles(tiles, probes, light, lampShares);
    const Geometry geometry = MakeGeometry(tiles, points);
    WriteWorldGeometry(file, {geometry.mVertices, geometry.mIndices, geometry.mInstances});
    const u32 firstProbePoint = static_cast<u32>(points.size() - probes.size());
    LightProbeSet written;
    // Has to precede WriteLamps, which looks up the probes in the finished set.
    const bool isWritten = WriteProbes(
        file, {points.data() + firstProbePoint, static_cast<u32>(probes.size())}, light.mProbeScale, written);
    WriteLamps(file, geometry, points, firstProbePoint, written, lampShares, light);
    // The set is moved away, so this must come after its last use.
    if (light.mOutProbes)
    {
        *light.mOutProbes = std::move(written);
    }
    // If the probes have failed, no collision is written. The geometry is in the stream by then,
    // so a caller must discard the output on false.
    return isWritten && WriteWorldCollision(file, mesh);
}
}
