#include "data/level/land.h"

#include "data/level/level_kit.h"
#include "data/level/shapes.h"
#include "data/level/spruce.h"
#include "data/textures/noise.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

// Ground, mist and clouds are webs of rings around the buildings, finer close to them. The innermost ring is a square
// within the walls.

namespace Kovra
{
namespace
{
// Metres from the middle.
constexpr f32 kNearRadius = 85; // land that players see from close by
constexpr f32 kOuterRadius = 1700;
constexpr f32 kFarCell = 400; // metres that an instance covers beyond that
constexpr i32 kFullDetail = 64;
constexpr f32 kWholeTrees = 70; // metres beyond which woods are only crossed cards

class Land
{
public:
    Land(WorldMesh &mesh, const LandShape &shape) : mMesh(mesh), mShape(shape), mSunset(GetSunset(shape.mLight)) {}

    void AddGround();
    void AddMist(const MistLayer &mist);
    void AddClouds();
    /// detail: number of boughs.
    void AddTree(const PlanTree &tree, i32 detail);
    void AddBough(const Vector3 &treeFoot, f32 height, const Bough &bough);
    void AddWoods();
    void AddTufts(std::vector<Tuft> &tufts);
    /// Adds tufts along the feet of ruined walls.
    void AddWeeds(std::vector<Tuft> &tufts) const;
    /// Adds short grass and flowers between the tufts.
    void AddMeadow(GroundCoverPatch &patch, const PlanBox &part);

private:
    Vector3 GetPlace(f32 x, f32 z) const { return At(x, z, mShape.mGetHeight(x, z)); }
    f32 GetDistance(const Vector3 &place) const;
    f32 GetRingSpacing(f32 radius) const;
    template <class MakeCorner, class AddFace>
    void WeaveWeb(u32 spokes, f32 from, f32 to, const MakeCorner &makeCorner, const AddFace &addFace) const;
    bool IsBuiltOn(const Vector3 &place) const;
    Vector3 GetNormal(const Vector3 &place, f32 step) const;
    u32 GetGrowth(const Vector3 &place) const;
    void AddMeadowRange(GroundCoverPatch &patch, f32 west, f32 south);

    WorldMesh &mMesh;
    const LandShape &mShape;
    Vector3 mSunset;
};
}

f32 Land::GetDistance(const Vector3 &place) const
{
    return std::hypot(place.x - mShape.mCentre.x, place.z - mShape.mCentre.z);
}

/// Returns the distance to the next ring, as a fraction of that between spokes.
f32 Land::GetRingSpacing(f32 radius) const
{
    const bool isCliff = radius > mShape.mCliffs.mMin && radius < mShape.mCliffs.mMax;
    return radius > kNearRadius ? 1.8f : isCliff ? 0.55f : 1;
}

/// Calls makeCorner(level place) for each crossing of a ring and a spoke, and addFace(face) for each quad between them.
template <class MakeCorner, class AddFace>
void Land::WeaveWeb(u32 spokes, f32 from, f32 to, const MakeCorner &makeCorner, const AddFace &addFace) const
{
    const f32 inner = mShape.mHalfWidth;
    const f32 step = 2 * kPi / static_cast<f32>(spokes);
    std::vector<WorldCorner> last;
    for (f32 radius = from; radius < to; radius *= 1 + step * GetRingSpacing(radius))
    {
        std::vector<WorldCorner> outer;
        for (u32 spoke = 0; spoke < spokes; ++spoke)
        {
            const f32 angle = step * static_cast<f32>(spoke);
            const Vector3 out = GetLevelDirection(angle + mShape.mSouthwards * std::sin(angle));
            const f32 square = 1 / std::max(std::fabs(out.x), std::fabs(out.z));
            outer.push_back(makeCorner(mShape.mCentre + out * (radius + inner * (square - 1) * inner / radius)));
        }
        for (u32 spoke = 0; spoke < last.size(); ++spoke)
        {
            const u32 next = (spoke + 1) % spokes;
            WorldMesh::Face face = {{last[spoke], last[next], outer[next], outer[spoke]}};
            addFace(face);
        }
        last = std::move(outer);
    }
}

f32 AddMountains(f32 height, f32 x, f32 z, const Vector3 &fromCentre, const LevelLight &light)
{
    const f32 distance = Length3(fromCentre);
    const f32 gap = SmoothStep(0.7f, 1, Dot3(Normalised(fromCentre), GetSunset(light)));
    const f32 crests = 1 - std::fabs(LandNoise(x, z, 520, 5, 13));
    height += SmoothStep(90, 260, distance) * 42 * (LandNoise(x, z, 150, 4, 14) + 0.3f);
    return height + SmoothStep(280, 1300, distance) * 290 * crests * crests * (1 - 0.85f * gap);
}

static Vector3 GetGroundNormal(const LandShape &shape, f32 x, f32 z, f32 step)
{
    const auto getPlace = [&](f32 east, f32 north) { return At(east, north, shape.mGetHeight(east, north)); };
    return Normalised(
        Cross3(getPlace(x + step, z) - getPlace(x - step, z), getPlace(x, z + step) - getPlace(x, z - step)));
}

Vector3 Land::GetNormal(const Vector3 &place, f32 step) const
{
    return GetGroundNormal(mShape, place.x, place.z, step);
}

WorldCorner MakeGroundCorner(const LandShape &shape, f32 x, f32 z, f32 step)
{
    const Vector3 normal = GetGroundNormal(shape, x, z, step);
    const f32 patches = LandNoise(x, z, 9, 3, 18) + LandNoise(x, z, 90, 3, 19);
    const f32 grass = SmoothStep(0.68f, 0.84f, -normal.y + 0.08f * patches);
    return {At(x, z, shape.mGetHeight(x, z)),
            normal,
            Vector2{x, z} * (1 / GetSurface(Stuff::Grass).mTextureSize),
            {},
            Vector3{1 + 0.45f * patches, 1 + 0.3f * patches, 1 + 0.15f * patches},
            grass * (1 - shape.mGetPath(x, z))};
}

void AddGroundFace(WorldMesh &mesh, const LandShape &shape, WorldMesh::Face &face, bool isFar)
{
    WorldCorner(&corners)[4] = face.mCorners;
    bool isPath = false;
    bool isAllGrass = true;
    // The corners of a cliff can lie on ledges and be level, so their normals don't tell.
    const Vector3 normal =
        Normalised(Cross3(corners[2].mPlace - corners[0].mPlace, corners[3].mPlace - corners[1].mPlace));
    for (const WorldCorner &corner : corners)
    {
        isPath |= shape.mGetPath(corner.mPlace.x, corner.mPlace.z) > 0;
        isAllGrass &= corner.mOpacity == 1;
    }
    const WorldSurface bare = GetSurface(isPath && normal.y < -0.8f ? Stuff::Earth : Stuff::Rock);
    const Vector3 facing = normal.y < -0.8f                            ? kWorldUp
                           : std::fabs(normal.x) > std::fabs(normal.z) ? Vector3{1, 0, 0}
                                                                       : Vector3{0, 0, 1};
    for (WorldCorner &corner : corners)
    {
        corner.mSecondUv = ProjectPicture(corner.mPlace, facing) * ((isFar ? 0.15f : 1) / bare.mTextureSize);
        if (normal.y >= -0.8f)
        {
            // Projected from above, as on level ground, the texture would be smeared down the slope.
            corner.mUv = ProjectPicture(corner.mPlace, facing) * (1 / GetSurface(Stuff::Grass).mTextureSize);
        }
    }
    face.mSurface = GetSurface(Stuff::Grass);
    face.mSurface.mSecondMaterial = isAllGrass ? 0 : bare.mMaterial;
    face.mSurface.mHasOcclusion = !isFar;
    face.mSurface.mTileSize = kUncut;
    face.mSurface.mCellSize = isFar ? kFarCell : 0;
    mesh.AddFace(face);
}

void Land::AddGround()
{
    WeaveWeb(
        192,
        mShape.mHalfWidth,
        kOuterRadius,
        [&](const Vector3 &level)
        {
            const f32 distance = GetDistance(level);
            return MakeGroundCorner(mShape, level.x, level.z, 0.011f * distance * GetRingSpacing(distance));
        },
        [&](WorldMesh::Face &face)
        { AddGroundFace(mMesh, mShape, face, GetDistance(face.mCorners[0].mPlace) > kNearRadius); });
}

void Land::AddMist(const MistLayer &mist)
{
    const auto [height, opacity, radius] = mist;
    WorldSurface surface = GetSurface(Stuff::Mist);
    surface.mCellSize = 2 * kOuterRadius;
    const auto makeCorner = [&](const Vector3 &level) -> WorldCorner
    {
        const f32 distance = GetDistance(level);
        const f32 depth = height - mShape.mGetHeight(level.x, level.z);
        const f32 size = surface.mTextureSize * std::sqrt(radius / 100);
        return {level + kWorldUp * height,
                kWorldUp,
                Vector2{level.x + 9 * height, level.z} * (1 / size),
                {},
                LerpVector3(mShape.mLight.mMist, mShape.mLight.mSunlitMist, SmoothStep(0, 400, Dot3(level, mSunset))),
                opacity * SmoothStep(0, 6 + 0.04f * distance, depth) * SmoothStep(radius, 0.5f * radius, distance)};
    };
    const auto addFace = [&](WorldMesh::Face &face)
    {
        face.mSurface = surface;
        if (std::any_of(
                face.mCorners, face.mCorners + 4, [](const WorldCorner &corner) { return corner.mOpacity > 0; }))
        {
            mMesh.AddFace(face);
        }
    };
    WeaveWeb(72, mShape.mHalfWidth, radius, makeCorner, addFace);
}

/// Clouds hang low, where the fog leaves them their colour, and are small to make up for it.
void Land::AddClouds()
{
    constexpr f32 kHeight = 150;
    constexpr f32 kRadius = 1100;
    WorldSurface surface = GetSurface(Stuff::Clouds);
    surface.mCellSize = 2 * kOuterRadius;
    const auto makeCorner = [&](const Vector3 &level) -> WorldCorner
    {
        const f32 distance = GetDistance(level);
        const f32 glow = SmoothStep(-500, 700, Dot3(level, mSunset));
        return {level + kWorldUp * kHeight,
                kWorldUp,
                Vector2{level.x, level.z} * (1 / surface.mTextureSize),
                {},
                LerpVector3(mShape.mLight.mClouds, mShape.mLight.mSunlitClouds, glow * glow),
                0.8f * SmoothStep(kRadius * 0.8f, kRadius * 0.4f, distance) * SmoothStep(30, 200, distance)};
    };
    const auto addFace = [&](WorldMesh::Face &face)
    {
        face.mSurface = surface;
        std::swap(face.mCorners[1], face.mCorners[3]); // seen from below
        mMesh.AddFace(face);
    };
    WeaveWeb(48, 30, kRadius, makeCorner, addFace);
}

static WorldSurface GetFoliage(Stuff stuff, f32 cellSize)
{
    WorldSurface surface = GetSurface(stuff);
    surface.mHasOcclusion = false;
    surface.mCellSize = cellSize;
    return surface;
}

void Land::AddBough(const Vector3 &treeFoot, f32 height, const Bough &bough)
{
    const Bough grown = {treeFoot + bough.mFoot * height,
                         bough.mWay * height,
                         {bough.mSides[0] * height, bough.mSides[1] * height},
                         bough.mNormal,
                         bough.mShade};
    for (u32 half = 0; half < 2; ++half)
    {
        BoughCorner shape[4];
        GetBoughHalf(grown, half, shape);
        WorldMesh::Face face = {{}, GetFoliage(Stuff::Bough, 0)};
        std::transform(shape,
                       shape + 4,
                       face.mCorners,
                       [](const BoughCorner &corner) -> WorldCorner
                       {
                           const Vector3 tint = {corner.mShade, corner.mShade, corner.mShade};
                           return {corner.mPlace, corner.mNormal, corner.mUv, {}, tint};
                       });
        mMesh.AddFace(face);
        std::swap(face.mCorners[1], face.mCorners[3]);
        mMesh.AddFace(face);
    }
}

void Land::AddTree(const PlanTree &tree, i32 detail)
{
    const Vector3 foot = GetPlace(tree.x, tree.z);
    const f32 girth = 0.02f * tree.mHeight;
    const LatheRing trunk[] = {{1.7f * girth, -1}, {girth, 0.6f}, {0.02f, 0.95f * tree.mHeight}};
    WorldSurface bark = GetSurface(Stuff::Bark);
    bark.mTileSize = 3;
    bark.mIsTouched = bark.mHasOcclusion = detail == kFullDetail;                   // players never get near the others
    bark.mPaint = [](WorldCorner &corner) { corner.mTint = corner.mTint * 0.55f; }; // in the shade of its boughs
    AddLathe(mMesh, foot, trunk, 7, bark);
    const auto seed = static_cast<u32>(std::lround(tree.x * 100 + tree.z));
    for (i32 number = 0; number < detail; ++number)
    {
        AddBough(foot, tree.mHeight, MakeBough(number, detail, tree.x, seed));
    }
}

void Land::AddWoods()
{
    constexpr i32 kTries = 6000;
    constexpr f32 kNearest = 30.5f; // metres from the buildings
    constexpr f32 kUnderMist = 6;   // metres; nobody would see them there
    for (i32 tree = 0; tree < kTries; ++tree)
    {
        const f32 share = Scatter(tree, 0, 20);
        const Vector3 level = mShape.mCentre + GetLevelDirection(2 * kPi * Scatter(tree, 1, 20)) *
                                                   (mShape.mHalfWidth + kNearest + 520 * share * std::sqrt(share));
        const Vector3 foot = GetPlace(level.x, level.z);
        const bool isInClearing = Length3(level - mShape.mClearing) < 34;
        const f32 lowest = mShape.mMists.mCount > 0 ? mShape.mMists[0].mHeight - kUnderMist : -1e9f;
        if (isInClearing || -foot.y < lowest || mShape.mGetPath(foot.x, foot.z) > 0 || GetNormal(foot, 1).y > -0.7f ||
            LandNoise(foot.x, foot.z, 60, 2, 21) < 0.5f * Scatter(tree, 2, 20) - 0.3f)
        {
            continue;
        }
        const f32 height = 8 + 8 * Scatter(tree, 3, 20);
        if (GetDistance(level) < kWholeTrees)
        {
            AddTree({foot.x, foot.z, height}, 3 * kFullDetail / 5);
            continue;
        }
        const Vector3 towards = Normalised(mShape.mCentre - level);
        for (const Vector3 &across : {towards, Cross3(kWorldDown, towards)})
        {
            AddCard(mMesh,
                    foot + kWorldDown * 0.6f,
                    across * (0.3f * height),
                    kWorldUp * height,
                    Normalised(kWorldUp + mSunset * 0.3f),
                    GetFoliage(Stuff::Spruce, kFarCell / 2),
                    0.7f + 0.5f * Scatter(tree, 4, 20),
                    1.2f);
        }
    }
}

static void AddTuft(std::vector<Tuft> &tufts, const Vector3 &foot, i32 number)
{
    tufts.push_back({foot + kWorldDown * 0.03f, 0.25f + 0.35f * Scatter(number, 2, 30), static_cast<f32>(number)});
}

bool Land::IsBuiltOn(const Vector3 &place) const
{
    const auto covers = [&](const Piece &piece)
    {
        const PlanBox &box = piece.mBox;
        return piece.mShape == Shape::Block && place.x > box.mWest && place.x < box.mEast && place.z > box.mSouth &&
               place.z < box.mNorth;
    };
    return std::any_of(mShape.mPieces.begin(), mShape.mPieces.end(), covers);
}

void Land::AddWeeds(std::vector<Tuft> &tufts) const
{
    constexpr i32 kTufts = 14; // for each wall
    i32 tuft = 0;
    for (const Piece &piece : mShape.mPieces)
    {
        const PlanBox &box = piece.mBox;
        for (const i32 end = tuft + kTufts; piece.mShape == Shape::Ruin && tuft < end; ++tuft)
        {
            const f32 margin =
                box.mSouth > mShape.mCentre.z - mShape.mHalfWidth ? 0.25f : 0; // walls outside stand at an edge
            AddTuft(tufts,
                    At(BlendValue(box.mWest - margin, box.mEast + margin, Scatter(tuft, 0, 32)),
                       BlendValue(box.mSouth - margin, box.mNorth + margin, Scatter(tuft, 1, 32)),
                       box.mBottom),
                    tuft);
        }
    }
}

void Land::AddTufts(std::vector<Tuft> &tufts)
{
    constexpr i32 kTries = 5200;
    for (i32 tuft = 0; tuft < kTries; ++tuft)
    {
        const PlanBox &box = mShape.mTufts;
        const f32 spread = (box.mEast - box.mWest) / (tuft % 2 ? 2 : 1); // denser in the middle
        const Vector3 foot = GetPlace(spread * (Scatter(tuft, 0, 30) - 0.5f) + (box.mWest + box.mEast) / 2,
                                      box.mNorth - (box.mNorth - box.mSouth) * Scatter(tuft, 1, 30));
        if (!IsBuiltOn(foot) && mShape.mGetPath(foot.x, foot.z) < 0.4f && GetNormal(foot, 0.7f).y < -0.93f &&
            LandNoise(foot.x, foot.z, 2.5f, 2, 31) > -0.15f)
        {
            AddTuft(tufts, foot, tuft);
        }
    }
}

namespace
{
constexpr f32 kMeadowCell = 2;   // metres
constexpr u32 kCellsInRange = 4; // in each direction
constexpr f32 kMostPlants = 11;  // per square metre
}

/// Returns the number of plants on half a cell.
u32 Land::GetGrowth(const Vector3 &place) const
{
    const f32 patches = 0.65f + 0.7f * LandNoise(place.x, place.z, 5, 2, 33);
    const f32 slope = SmoothStep(-0.82f, -0.95f, GetNormal(place, 0.7f).y);
    const f32 share = ClampToUnit(patches) * slope * (1 - mShape.mGetPath(place.x, place.z));
    return IsBuiltOn(place) ? 0 : static_cast<u32>(share * kMostPlants * kMeadowCell * kMeadowCell / 2);
}

/// Adds a range of cells, without bare ground.
void Land::AddMeadowRange(GroundCoverPatch &patch, f32 west, f32 south)
{
    constexpr f32 kTallest = 0.6f;
    constexpr u32 kRow = kCellsInRange + 1; // of points, which neighbouring cells share
    static constexpr u32 kCorners[2][3] = {{0, 1, kRow + 1}, {0, kRow + 1, kRow}};
    const u32 first = patch.mTriangles.GetCount(), firstPoint = patch.mPoints.GetCount();
    Vector3 places[kRow * kRow];
    Bounds box;
    for (u32 point = 0; point < kRow * kRow; ++point)
    {
        Vector3 &place = places[point];
        place = GetPlace(west + kMeadowCell * static_cast<f32>(point % kRow),
                         south + kMeadowCell * static_cast<f32>(point / kRow));
        patch.mPoints.GrowAndAppend({1, GetNormal(place, 0.7f), place + kWorldDown * 0.03f});
        box.IncludePoint(place + kWorldDown * 0.03f);
        box.IncludePoint(place + kWorldUp * kTallest);
    }
    for (u32 cell = 0; cell < kCellsInRange * kCellsInRange; ++cell)
    {
        const u32 corner = cell / kCellsInRange * kRow + cell % kCellsInRange;
        for (const auto &[a, b, c] : kCorners)
        {
            const Vector3 middle = (places[corner + a] + places[corner + b] + places[corner + c]) / 3;
            if (const u32 count = GetGrowth(middle))
            {
                const u32 origin = firstPoint + corner;
                patch.mTriangles.GrowAndAppend({.mCount = count,
                                                .mSeed = patch.mTriangles.GetCount(),
                                                .mPoints = {origin + a, origin + b, origin + c}});
            }
        }
    }
    const u32 count = patch.mTriangles.GetCount() - first;
    if (count == 0)
    {
        patch.mPoints.TruncateArray(firstPoint);
        return;
    }
    patch.mNodes.GrowAndAppend(
        {.mBox = box, .mRange = patch.mRanges.GetCount(), .mSibling = patch.mNodes.GetCount() + 1});
    patch.mRanges.GrowAndAppend({.mFirstTriangle = first, .mTriangleCount = count});
    patch.mBox.IncludeBounds(box);
}

/// Adds the nodes of one part. The caller fills in the first node when all parts are known.
void Land::AddMeadow(GroundCoverPatch &patch, const PlanBox &part)
{
    constexpr f32 kStep = kMeadowCell * static_cast<f32>(kCellsInRange);
    for (f32 x = part.mWest; x < part.mEast; x += kStep)
    {
        for (f32 z = part.mSouth; z < part.mNorth; z += kStep)
        {
            AddMeadowRange(patch, x, z);
        }
    }
}

void AddMeadow(WorldMesh &mesh, const LandShape &shape, Span<const PlanBox> parts, GroundCover &cover)
{
    GroundCoverPatch patch;
    patch.mBox = {};
    patch.mNodes.GrowAndAppend({});
    Land land(mesh, shape);
    for (const PlanBox &part : parts)
    {
        land.AddMeadow(patch, part);
    }
    patch.mNodes[patch.mNodes.GetCount() - 1].mSibling = GroundCoverNode::kNone;
    patch.mNodes[0] = {.mBox = patch.mBox, .mChild = 1};
    cover.mPatches.GrowAndAppend(std::move(patch));
}

void AddClouds(WorldMesh &mesh, const LandShape &shape)
{
    Land(mesh, shape).AddClouds();
}

void AddLand(WorldMesh &mesh, const LandShape &shape, std::vector<Tuft> &tufts, GroundCover &cover)
{
    Land land(mesh, shape);
    land.AddGround();
    for (const MistLayer &mist : shape.mMists)
    {
        land.AddMist(mist);
    }
    land.AddClouds();
    for (const PlanTree &tree : shape.mTrees)
    {
        land.AddTree(tree, kFullDetail);
    }
    land.AddWoods();
    land.AddTufts(tufts);
    land.AddWeeds(tufts);
    AddMeadow(mesh, shape, {&shape.mMeadow, 1}, cover);
}
}
