#include "data/level/forest_floor.h"

#include "data/level/plan.h"
#include "data/level/shapes.h"
#include "data/textures/noise.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <vector>

namespace Kovra
{
/// Returns a surface of moss over something bare. The corners tell the share of moss, and have texture coordinates for
/// both.
static WorldSurface GetMossy(Stuff bare)
{
    WorldSurface surface = GetSurface(Stuff::Grass);
    surface.mSecondMaterial = GetSurface(bare).mMaterial;
    surface.mBounce = GetSurface(bare).mBounce;
    surface.mTileSize = kUncut;
    return surface;
}

// Boulders

namespace
{
/// A ball with dents, and a few flat faces where pieces have broken off.
class Boulder
{
public:
    Boulder(const Vector3 &foot, f32 size, i32 seed);

    Vector3 GetPlace(const Vector3 &out) const;
    WorldCorner GetCorner(const Vector3 &out) const;

private:
    static constexpr u32 kBreaks = 10;

    Vector3 mFoot, mHalf;
    Matrix3 mTurn;
    Vector3 mBreaks[kBreaks]; // directions of the flat faces
    f32 mDepths[kBreaks];     // their distances from the middle
    f32 mSeed;
};
}

Boulder::Boulder(const Vector3 &foot, f32 size, i32 seed)
    : mHalf(Vector3{0.5f, 0.34f + 0.12f * Scatter(seed, 0, 60), 0.38f + 0.12f * Scatter(seed, 1, 60)} * size),
      mTurn(MatrixFromDirection(GetLevelDirection(2 * kPi * Scatter(seed, 2, 60)))), mSeed(static_cast<f32>(seed))
{
    mFoot = foot + kWorldUp * (0.55f * mHalf.y);
    for (u32 i = 0; i < kBreaks; ++i)
    {
        const i32 number = static_cast<i32>(i);
        const f32 height = 1.6f * Scatter(seed, 3 + number, 61) - 0.5f;
        mBreaks[i] = Normalised(GetLevelDirection(2 * kPi * Scatter(seed, 3 + number, 62)) + kWorldUp * height);
        mDepths[i] = 0.58f + 0.27f * Scatter(seed, 3 + number, 63);
    }
}

Vector3 Boulder::GetPlace(const Vector3 &out) const
{
    f32 radius = 1 + 0.16f * LandNoise(out.x + 3 * mSeed, out.z + 2 * out.y, 0.9f, 2, 64);
    for (u32 i = 0; i < kBreaks; ++i)
    {
        // The edges are worn and round.
        const f32 facing = Dot3(out, mBreaks[i]), flat = mDepths[i] / std::max(facing, 0.01f);
        const f32 share = SmoothStep(0.93f, 1.1f, radius / flat);
        radius = BlendValue(radius, std::min(radius, flat), share);
    }
    radius += 0.02f * LandNoise(4 * out.x + mSeed, 4 * (out.z - out.y), 0.7f, 2, 65);
    return mFoot + ToWorld(mTurn, {out.x * radius * mHalf.x, out.y * radius * mHalf.y, out.z * radius * mHalf.z});
}

WorldCorner Boulder::GetCorner(const Vector3 &out) const
{
    constexpr f32 kAside = 0.1f;
    const PictureAxes axes(out);
    const Vector3 right =
        GetPlace(Normalised(out + axes.mRight * kAside)) - GetPlace(Normalised(out - axes.mRight * kAside));
    const Vector3 down =
        GetPlace(Normalised(out + axes.mDown * kAside)) - GetPlace(Normalised(out - axes.mDown * kAside));
    const Vector3 place = GetPlace(out), across = Normalised(Cross3(right, down));
    const Vector3 normal = Dot3(across, ToWorld(mTurn, out)) < 0 ? -across : across;
    const f32 patches = LandNoise(place.x, place.z + place.y, 0.8f, 3, 66);
    const f32 shade = 1.05f + 0.35f * patches - 0.3f * SmoothStep(0.3f, -0.2f, (mFoot.y - place.y) / mHalf.y);
    return {place,
            normal,
            Vector2{place.x, place.z} * 0.5f,
            {},
            Vector3{shade, shade, shade},
            SmoothStep(0.45f, 0.95f, -normal.y + 0.6f * patches)};
}

/// Projects the texture along the axis that the face points to most.
static void ProjectRock(WorldMesh::Face &face)
{
    constexpr f32 kPicture = 3; // metres; finer than on mountains
    const Vector3 normal = face.mCorners[0].mNormal + face.mCorners[2].mNormal;
    const Vector3 ways[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    const Vector3 &facing =
        *std::ranges::max_element(ways, {}, [&normal](const Vector3 &way) { return std::fabs(Dot3(way, normal)); });
    for (WorldCorner &corner : face.mCorners)
    {
        corner.mSecondUv = ProjectPicture(corner.mPlace, facing) * (1 / kPicture);
    }
}

void AddBoulder(WorldMesh &mesh, const Vector3 &foot, f32 size, i32 seed)
{
    const i32 parts = size > 2.2f ? 4 : size > 0.9f ? 3 : 2; // of each side of a cube, which is inflated to a ball
    const Boulder boulder(foot, size, seed);
    for (u32 side = 0; side < 6; ++side)
    {
        const Vector3 ways[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
        const Vector3 out = ways[side % 3] * (side < 3 ? 1.0f : -1.0f);
        const Vector3 right = ways[(side + 1) % 3], up = Cross3(out, right);
        if (out.y > 0)
        {
            continue; // it lies on this side
        }
        const auto getCorner = [&](i32 x, i32 y)
        {
            const auto getPart = [parts](i32 step)
            { return std::tan(kPi / 4 * (2 * static_cast<f32>(step) / static_cast<f32>(parts) - 1)); };
            return boulder.GetCorner(Normalised(out + right * getPart(x) + up * getPart(y)));
        };
        for (i32 x = 0; x < parts; ++x)
        {
            for (i32 y = 0; y < parts; ++y)
            {
                WorldMesh::Face face = {
                    {getCorner(x, y), getCorner(x + 1, y), getCorner(x + 1, y + 1), getCorner(x, y + 1)},
                    GetMossy(Stuff::Rock)};
                ProjectRock(face);
                mesh.AddFace(face);
            }
        }
    }
}

// Wood

namespace
{
struct Ring
{
    Vector3 mCentre;
    f32 mRadius;
    f32 mRoots = 0; // how far they spread, as a fraction of the radius
};
}

/// Connects the rings. The last one ends in cut wood, and so does the first if isFootSeen.
static void AddTrunk(WorldMesh &mesh, Span<const Ring> rings, f32 moss, bool isFootSeen)
{
    constexpr u32 kSides = 8;
    const PictureAxes axes(Normalised(rings[rings.mCount - 1].mCentre - rings[0].mCentre));
    const f32 bark = 1 / GetSurface(Stuff::Bark).mTextureSize;
    const auto getOut = [&](u32 side)
    {
        const f32 angle = 2 * kPi * static_cast<f32>(side % kSides) / kSides;
        return axes.mRight * std::cos(angle) + axes.mDown * std::sin(angle);
    };
    const auto getPlace = [&](const Ring &ring, u32 side)
    {
        const f32 root = ring.mRoots * (side % 3 == 0 ? 1.0f : 0.2f);
        return ring.mCentre + getOut(side) * (ring.mRadius * (1 + root));
    };
    const auto getCorner = [&](const Ring &ring, u32 side) -> WorldCorner
    {
        const Vector3 out = getOut(side), place = getPlace(ring, side);
        const f32 along = Length3(ring.mCentre - rings[0].mCentre);
        const f32 patches = LandNoise(place.x, place.z + place.y, 0.9f, 3, 67), shade = 0.85f + 0.3f * patches;
        return {place,
                out,
                Vector2{place.x, place.z} * 0.5f,
                {std::round(2 * kPi * rings[0].mRadius * bark + 1) * static_cast<f32>(side) / kSides, along * bark},
                Vector3{shade, shade, shade},
                moss * SmoothStep(0.1f, 0.9f, -out.y + 0.7f * patches)};
    };
    for (u32 ring = 1; ring < rings.mCount; ++ring)
    {
        for (u32 side = 0; side < kSides; ++side)
        {
            mesh.AddFace({{getCorner(rings[ring - 1], side),
                           getCorner(rings[ring], side),
                           getCorner(rings[ring], side + 1),
                           getCorner(rings[ring - 1], side + 1)},
                          GetMossy(Stuff::Bark)});
        }
    }
    const auto addCut = [&](const Ring &ring, const Vector3 &outwards)
    {
        WorldSurface wood = GetSurface(Stuff::Planks);
        wood.mTileSize = kUncut;
        wood.mPaint = [](WorldCorner &corner) { corner.mTint = {1.5f, 1.35f, 1.1f}; };
        for (u32 side = 0; side < kSides; ++side)
        {
            const Vector3 next = getPlace(ring, side + 1);
            AddFacing(mesh, {ring.mCentre, getPlace(ring, side), next, next}, outwards, wood);
        }
    };
    const Vector3 along = rings[rings.mCount - 1].mCentre - rings[0].mCentre;
    addCut(rings[rings.mCount - 1], along);
    if (isFootSeen)
    {
        addCut(rings[0], -along);
    }
}

void AddStump(WorldMesh &mesh, const Vector3 &foot, f32 radius, i32 seed)
{
    const f32 height = 0.35f + 0.4f * Scatter(seed, 0, 68);
    const Vector3 lean = GetLevelDirection(2 * kPi * Scatter(seed, 1, 68)) * 0.04f;
    const Ring rings[] = {{foot + kWorldDown * 0.25f, 1.5f * radius, 0.9f},
                          {foot + kWorldUp * 0.06f, 1.2f * radius, 0.45f},
                          {foot + kWorldUp * 0.25f + lean, radius, 0.1f},
                          {foot + kWorldUp * height + lean, 0.95f * radius}};
    AddTrunk(mesh, rings, 1, false);
}

void AddLog(WorldMesh &mesh, const Log &log)
{
    constexpr u32 kParts = 4;
    constexpr f32 kTaper = 0.35f;
    const Vector3 along = log.mThin - log.mThick;
    const Vector3 aside = Normalised(Cross3(along, kWorldUp)) * (0.012f * Length3(along)); // no tree is quite straight
    std::vector<Ring> rings;
    for (u32 part = 0; part <= kParts; ++part)
    {
        const f32 share = static_cast<f32>(part) / kParts;
        rings.push_back(
            {log.mThick + along * share + aside * std::sin(kPi * share), log.mRadius * (1 - kTaper * share)});
    }
    AddTrunk(mesh, {rings.data(), static_cast<u32>(rings.size())}, log.mMoss, true);
}
}
