#include "render/world/world_light.h"

#include "core/containers/dynamic_array.h"
#include "core/threads/parallel_for.h"
#include "physics/collision/quad_ray.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numeric>
#include <vector>

// Each point sends rays over its half of the sky once and keeps the tiles that they hit. Bounces then only add up the
// light of those tiles. Solids may overlap: a point inside one sees the backs of tiles, and takes its light from its
// neighbours outside, or its darkness would leak out between them.
//
// All of this but one limit adds up, and where that has taken light away it took the same part of each. So the share of
// a single lamp follows from its own light, sent the same ways again.

namespace Kovra
{
namespace
{
constexpr u32 kNoTile = ~0u;
constexpr u32 kPointsInBatch = 256;
constexpr u32 kLampRays = 3;
constexpr f32 kLampRadius = 0.2f;      // metres
constexpr f32 kLampCore = 1.5f;        // metres at which a lamp's light has fallen to a half
constexpr f32 kBrightestBounce = 0.6f; // few rays find a small bright spot, which would come out as speckles

using Lights = std::vector<Vector3>; // for each point

/// The points and tiles that a pass is about.
struct Region
{
    std::vector<u32> mPoints, mTiles;
};

class LightBaker
{
public:
    LightBaker(Span<WorldLightPoint> points, Span<const WorldLightTile> tiles, const WorldMeshLight &light);
    void Bake();
    void FindShares(const BakedLamp &lamp, LampShares &outShares) const;

private:
    struct Corners
    {
        Vector4 mPlaces[4];
    };

    void BuildTree();
    u32 FindTile(const Vector3 &start, const Vector3 &way, f32 reach, bool &outIsBack) const;
    bool IsOpen(const Vector3 &start, const Vector3 &way, f32 reach) const;
    f32 LookAround(u32 index, const Vector3 &start);
    Vector3 GetSunlight(const Vector3 &start, const Vector3 &normal, bool onlyBounced) const;
    Vector3 GetLamplight(const BakedLamp &lamp, const Vector3 &start, const Vector3 &normal) const;
    void LightPoint(u32 index);
    void LimitBounce(const Lights &lights, std::vector<f32> &outParts) const;
    Lights Bounce(const Lights &lights, const Region &region, const std::vector<f32> &parts) const;
    void Smooth(Lights &lights, const Region &region, bool onlyBuried) const;

    Span<WorldLightPoint> mPoints;
    Span<const WorldLightTile> mTiles;
    const WorldMeshLight &mLight;

    WorldTree mTree;
    std::vector<u32> mOrder;       // the tile of each item of the tree
    std::vector<Corners> mCorners; // of each item
    std::vector<Vector3> mRays;    // over a surface whose normal is z

    // One entry for each point.
    Lights mSky;
    Lights mDirect;
    Lights mOnlyBounced; // direct light that only counts for what it lights in turn
    std::vector<u8> mIsBuried;
    std::vector<u32> mSeenTiles;  // one for each ray
    std::vector<Vector3> mStarts; // of its rays

    Region mAll;
    std::vector<std::vector<f32>> mBouncedParts; // of each bounce: how much of its light a tile passes on
};
}

PictureAxes::PictureAxes(const Vector3 &normal)
{
    if (std::fabs(normal.y) < 0.99f)
    {
        mRight = Normalised(Cross3(kWorldDown, -normal));
    }
    mDown = Cross3(-normal, mRight);
}

/// Spreads the rays evenly over a disc and projects them up to the hemisphere, so that they are denser where they count
/// more.
static Vector3 SpreadRay(u32 ray, u32 count)
{
    constexpr f32 kGoldenAngle = 2.3999632f;
    const f32 share = (static_cast<f32>(ray) + 0.5f) / static_cast<f32>(count);
    const f32 radius = std::sqrt(share);
    const f32 angle = static_cast<f32>(ray) * kGoldenAngle;
    return {radius * std::cos(angle), radius * std::sin(angle), std::sqrt(1 - share)};
}

LightBaker::LightBaker(Span<WorldLightPoint> points, Span<const WorldLightTile> tiles, const WorldMeshLight &light)
    : mPoints(points), mTiles(tiles), mLight(light), mSky(points.mCount), mDirect(points.mCount),
      mOnlyBounced(points.mCount), mIsBuried(points.mCount), mSeenTiles(size_t(points.mCount) * light.mRays, kNoTile),
      mStarts(points.mCount), mAll{std::vector<u32>(points.mCount), std::vector<u32>(tiles.mCount)},
      mBouncedParts(light.mBounces, std::vector<f32>(tiles.mCount))
{
    std::iota(mAll.mPoints.begin(), mAll.mPoints.end(), 0u);
    std::iota(mAll.mTiles.begin(), mAll.mTiles.end(), 0u);
    for (u32 ray = 0; ray < light.mRays; ++ray)
    {
        mRays.push_back(SpreadRay(ray, light.mRays));
    }
    if (light.mRays + light.mSuns.mCount + light.mLamps.mCount != 0)
    {
        BuildTree();
    }
}

void LightBaker::BuildTree()
{
    std::vector<Bounds> boxes(mTiles.mCount);
    for (u32 tile = 0; tile < mTiles.mCount; ++tile)
    {
        for (const u32 point : mTiles[tile].mPoints)
        {
            boxes[tile].IncludePoint(mPoints[point].mPlace);
        }
    }
    mOrder.resize(mTiles.mCount);
    if (!BuildWorldTree(mTree, {boxes.data(), mTiles.mCount}, mOrder.data()))
    {
        return; // nothing takes light away
    }
    for (const u32 tile : mOrder)
    {
        Corners &corners = mCorners.emplace_back();
        for (u32 corner = 0; corner < 4; ++corner)
        {
            const Vector3 &place = mPoints[mTiles[tile].mPoints[corner]].mPlace;
            corners.mPlaces[corner] = {place.x, place.y, place.z, 0};
        }
    }
}

u32 LightBaker::FindTile(const Vector3 &start, const Vector3 &way, f32 reach, bool &outIsBack) const
{
    const auto hitTile = [&](const QuadRay &ray, u32 item, f32 limit, QuadRayHit &hit)
    {
        const Vector4(&places)[4] = mCorners[item].mPlaces;
        const bool isHit = HitQuad(ray, places[0], places[1], places[2], places[3], limit, hit);
        outIsBack = isHit ? !hit.mIsFront[hit.GetNearest()] : outIsBack;
        return isHit;
    };
    const u32 triangle = FindNearestTriangle(mTree, start, way, reach, hitTile);
    return triangle == RayHit::kNoTriangle ? kNoTile : mOrder[triangle / 2];
}

bool LightBaker::IsOpen(const Vector3 &start, const Vector3 &way, f32 reach) const
{
    const QuadRay ray = MakeQuadRay(start, way);
    bool isOpen = true;
    const auto test = [&](u32 item)
    {
        const Vector4(&places)[4] = mCorners[item].mPlaces;
        QuadRayHit hit;
        if (isOpen && HitQuad(ray, places[0], places[1], places[2], places[3], reach, hit))
        {
            isOpen = false;
            reach = -1; // nothing else needs to be looked at
        }
    };
    RayWalkWorldTree(mTree, RaySetup4(start, way), reach, test);
    return isOpen;
}

/// Returns the share of the sky that is open.
f32 LightBaker::LookAround(u32 index, const Vector3 &start)
{
    const Vector3 &normal = mPoints[index].mNormal;
    const PictureAxes axes(normal);
    u32 *seen = &mSeenTiles[size_t(index) * mLight.mRays];
    u32 open = 0;
    u32 backs = 0;
    for (const Vector3 &ray : mRays)
    {
        bool isBack = false;
        const u32 tile =
            FindTile(start, axes.mRight * ray.x + axes.mDown * ray.y + normal * ray.z, mLight.mReach, isBack);
        open += tile == kNoTile;
        backs += isBack && !mTiles[tile].mIsThin;
        *seen++ = isBack ? kNoTile : tile;
    }
    mIsBuried[index] = 3 * backs > mLight.mRays;
    return static_cast<f32>(open) / static_cast<f32>(mLight.mRays);
}

/// Adds up the suns whose mOnlyBounced matches.
Vector3 LightBaker::GetSunlight(const Vector3 &start, const Vector3 &normal, bool onlyBounced) const
{
    constexpr f32 kFar = 1e5f;
    Vector3 light;
    for (const BakedSun &sun : mLight.mSuns)
    {
        const PictureAxes axes(sun.mDirection);
        const u32 rays = sun.mOnlyBounced == onlyBounced ? sun.mRays : 0;
        for (u32 ray = 0; ray < rays; ++ray)
        {
            const Vector3 aside = SpreadRay(ray, sun.mRays) * sun.mRadius;
            const Vector3 way = Normalised(axes.mRight * aside.x + axes.mDown * aside.y - sun.mDirection);
            if (Dot3(way, normal) > 0 && IsOpen(start, way, kFar))
            {
                light += sun.mColour * (Dot3(way, normal) / static_cast<f32>(sun.mRays));
            }
        }
    }
    return light;
}

Vector3 LightBaker::GetLamplight(const BakedLamp &lamp, const Vector3 &start, const Vector3 &normal) const
{
    Vector3 way = lamp.mPlace - start;
    const f32 distance = NormaliseVector3(way);
    if (distance >= lamp.mRange || Dot3(way, normal) <= 0)
    {
        return {};
    }
    const f32 far = distance / lamp.mRange;
    const f32 near = distance / kLampCore;
    const f32 strength = std::sqrt(Dot3(way, normal)) * (1 - far * far) / (1 + near * near);
    const PictureAxes axes(way);
    Vector3 light;
    for (u32 ray = 0; ray < kLampRays; ++ray)
    {
        const Vector3 aside = SpreadRay(ray, kLampRays) * kLampRadius;
        if (IsOpen(start, lamp.mPlace + axes.mRight * aside.x + axes.mDown * aside.y - start, 1))
        {
            light += lamp.mColour * (strength / kLampRays);
        }
    }
    return light;
}

void LightBaker::LightPoint(u32 index)
{
    const WorldLightPoint &point = mPoints[index];
    // A little away from the surface and from its rim, where others begin.
    const Vector3 above = point.mPlace + point.mNormal * 0.01f;
    const Vector3 inwards = point.mInwards - point.mNormal * Dot3(point.mInwards, point.mNormal);
    Vector3 start = above + Normalised(inwards) * 0.02f;
    f32 openness = point.mHasOcclusion && mLight.mRays != 0 ? LookAround(index, start) : 1;
    if (mIsBuried[index] && Length3(inwards) > 0.02f)
    {
        // A rail whose ends are stuck in posts has no neighbour outside.
        start = above + inwards * 0.6f;
        openness = LookAround(index, start);
    }
    mStarts[index] = start;
    mSky[index] = LerpVector3(mLight.mGround, mLight.mSky, 0.5f - 0.5f * point.mNormal.y) * openness;
    if (mIsBuried[index])
    {
        return;
    }
    mDirect[index] = GetSunlight(start, point.mNormal, false);
    for (const BakedLamp &lamp : mLight.mLamps)
    {
        mDirect[index] += GetLamplight(lamp, start, point.mNormal);
    }
    mOnlyBounced[index] = GetSunlight(start, point.mNormal, true);
}

static Vector3 GetTileLight(const WorldLightTile &tile, const Lights &lights)
{
    Vector3 light;
    for (const u32 point : tile.mPoints)
    {
        light += lights[point] / 4;
    }
    return light;
}

void LightBaker::LimitBounce(const Lights &lights, std::vector<f32> &outParts) const
{
    for (u32 tile = 0; tile < mTiles.mCount; ++tile)
    {
        outParts[tile] = kBrightestBounce / std::max(Length3(GetTileLight(mTiles[tile], lights)), kBrightestBounce);
    }
}

Lights LightBaker::Bounce(const Lights &lights, const Region &region, const std::vector<f32> &parts) const
{
    Lights given(mTiles.mCount);
    for (const u32 tile : region.mTiles)
    {
        const Vector3 light = GetTileLight(mTiles[tile], lights) * parts[tile];
        given[tile] = MultiplyColours(light, mTiles[tile].mBounce) / static_cast<f32>(mLight.mRays);
    }
    Lights taken(mPoints.mCount);
    for (const u32 point : region.mPoints)
    {
        const u32 *seen = &mSeenTiles[size_t(point) * mLight.mRays];
        for (const u32 *end = seen + mLight.mRays; seen != end; ++seen)
        {
            taken[point] += *seen == kNoTile ? Vector3() : given[*seen];
        }
    }
    return taken;
}

/// Sets each point to the mean of its tiles' corners, without the buried ones.
void LightBaker::Smooth(Lights &lights, const Region &region, bool onlyBuried) const
{
    Lights sums(mPoints.mCount);
    std::vector<f32> counts(mPoints.mCount);
    for (const u32 index : region.mTiles)
    {
        const WorldLightTile &tile = mTiles[index];
        Vector3 sum;
        f32 count = 0;
        for (const u32 point : tile.mPoints)
        {
            sum += mIsBuried[point] ? Vector3() : lights[point];
            count += mIsBuried[point] ? 0 : 1;
        }
        for (const u32 point : tile.mPoints)
        {
            sums[point] += sum;
            counts[point] += count;
        }
    }
    for (const u32 point : region.mPoints)
    {
        if (counts[point] > 0 && (mIsBuried[point] || !onlyBuried))
        {
            lights[point] = sums[point] / counts[point];
        }
    }
}

void LightBaker::Bake()
{
    ParallelFor(mPoints.mCount, kPointsInBatch, [this](u32 index) { LightPoint(index); });

    for (u32 pass = 0; pass < mLight.mSmoothing; ++pass)
    {
        Smooth(mSky, mAll, false);
    }
    Lights lights(mPoints.mCount);
    for (u32 bounce = 0; bounce <= mLight.mBounces; ++bounce)
    {
        if (bounce > 0)
        {
            LimitBounce(lights, mBouncedParts[bounce - 1]);
            lights = Bounce(lights, mAll, mBouncedParts[bounce - 1]);
            Smooth(lights, mAll, false);
            Smooth(lights, mAll, false);
        }
        for (u32 point = 0; point < mPoints.mCount; ++point)
        {
            lights[point] += mSky[point] + mDirect[point];
            lights[point] += bounce < mLight.mBounces ? mOnlyBounced[point] : Vector3();
        }
        Smooth(lights, mAll, true);
    }
    for (u32 point = 0; point < mPoints.mCount; ++point)
    {
        mPoints[point].mLight = lights[point] + mLight.mLeast;
        mPoints[point].mIsBuried = mIsBuried[point] != 0;
    }
}

/// Works like Bake, but with this lamp only. Leaves out points that are too far away to be worth storing.
void LightBaker::FindShares(const BakedLamp &lamp, LampShares &outShares) const
{
    constexpr f32 kBeyondRange = 6; // metres
    constexpr f32 kLeastShare = 0.1f / 255;
    const auto isNear = [&](u32 point)
    { return Length3(mPoints[point].mPlace - lamp.mPlace) < lamp.mRange + kBeyondRange; };
    Region near;
    std::copy_if(mAll.mPoints.begin(), mAll.mPoints.end(), std::back_inserter(near.mPoints), isNear);
    std::copy_if(mAll.mTiles.begin(),
                 mAll.mTiles.end(),
                 std::back_inserter(near.mTiles),
                 [&](u32 tile) { return isNear(mTiles[tile].mPoints[0]); });
    Lights direct(mPoints.mCount);
    for (const u32 point : near.mPoints)
    {
        direct[point] = mIsBuried[point] ? Vector3() : GetLamplight(lamp, mStarts[point], mPoints[point].mNormal);
    }
    Lights lights(mPoints.mCount);
    for (u32 bounce = 0; bounce <= mLight.mBounces; ++bounce)
    {
        if (bounce > 0)
        {
            lights = Bounce(lights, near, mBouncedParts[bounce - 1]);
            Smooth(lights, near, false);
            Smooth(lights, near, false);
        }
        for (const u32 point : near.mPoints)
        {
            lights[point] += direct[point];
        }
        Smooth(lights, near, true);
    }
    for (const u32 point : near.mPoints)
    {
        if (std::max({lights[point].x, lights[point].y, lights[point].z}) > kLeastShare)
        {
            outShares.GrowAndAppend({point, lights[point]});
        }
    }
}

void BakeWorldLight(Span<WorldLightPoint> points, Span<const WorldLightTile> tiles, const WorldMeshLight &light,
                    LampShares *outShares)
{
    LightBaker baker(points, tiles, light);
    baker.Bake();
    const auto findShares = [&](u32 lamp)
    {
        if (light.mLamps[lamp].mCanGoOut)
        {
            baker.FindShares(light.mLamps[lamp], outShares[lamp]);
        }
    };
    ParallelFor(outShares ? light.mLamps.mCount : 0, 1, findShares);
}
}
