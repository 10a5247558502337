#include "data/vehicles/tracks.h"

#include "data/level/plan.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
void TrackStretch::Place(f32 link, f32 radius, Vector2 &outPlace, Vector2 &outWay) const
{
    const f32 share = link / static_cast<f32>(mLinks);
    if (mTurn == 0)
    {
        outPlace = mStart + mWay * share;
        outWay = mWay * (1 / std::hypot(mWay.x, mWay.y));
        return;
    }
    const f32 angle = mFrom - mTurn * share; // forwards over the top
    outPlace = mStart + Vector2{std::cos(angle), std::sin(angle)} * radius;
    outWay = {std::sin(angle), -std::cos(angle)};
}

std::vector<TrackStretch> LayTrack(const std::vector<TrackWheel> &wheels, f32 link)
{
    const size_t count = wheels.size();
    // For each straight stretch, the direction out of the belt, which is the same at both ends.
    std::vector<Vector2> outs;
    for (size_t i = 0; i < count; ++i)
    {
        const TrackWheel &a = wheels[i], &b = wheels[(i + 1) % count];
        const Vector2 way = b.mHub - a.mHub;
        const f32 length = std::hypot(way.x, way.y), lean = (a.mRadius - b.mRadius) / length;
        const Vector2 along = way * (1 / length), across = {-along.y, along.x};
        outs.push_back(along * lean + across * std::sqrt(1 - lean * lean));
    }
    const auto countLinks = [link](f32 length) { return std::max(1u, static_cast<u32>(std::lround(length / link))); };
    std::vector<TrackStretch> stretches;
    for (size_t i = 0; i < count; ++i)
    {
        const size_t next = (i + 1) % count;
        const Vector2 start = wheels[i].mHub + outs[i] * wheels[i].mRadius;
        const Vector2 way = wheels[next].mHub + outs[i] * wheels[next].mRadius - start;
        stretches.push_back({.mStart = start, .mWay = way, .mLinks = countLinks(std::hypot(way.x, way.y))});
        const f32 from = std::atan2(outs[i].y, outs[i].x), to = std::atan2(outs[next].y, outs[next].x);
        const f32 turn = std::fmod(from - to + 4 * kPi, 2 * kPi);
        constexpr f32 kStraight = 0.01f;
        if (turn < kStraight || turn > 2 * kPi - kStraight) // the belt passes the wheel without bending
        {
            continue;
        }
        stretches.push_back({.mStart = wheels[next].mHub,
                             .mWheel = static_cast<u32>(next),
                             .mFrom = from,
                             .mTurn = turn,
                             .mLinks = countLinks(turn * wheels[next].mRadius)});
    }
    return stretches;
}

static void AddBlock(PanelMesh &mesh, const Vector3 &middle, const Vector3 &x, const Vector3 &y, const Vector3 &z)
{
    const Vector3 axes[3] = {x, y, z};
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const Vector3 &u = axes[(axis + 1) % 3], &v = axes[(axis + 2) % 3];
        for (const f32 side : {-1.0f, 1.0f})
        {
            const Vector3 face = middle + axes[axis] * side;
            mesh.AddPanel({face - u - v, face + u - v, face + u + v, face - u + v}, axes[axis] * side);
        }
    }
}

void AddTrack(PanelMesh &mesh, const std::vector<TrackStretch> &stretches, const std::vector<TrackWheel> &wheels,
              f32 inside, f32 outside, f32 link, u8 firstBone)
{
    const Vector3 middle = {(inside + outside) / 2, 0, 0}, half = {(outside - inside) / 2, 0, 0};
    for (size_t i = 0; i < stretches.size(); ++i)
    {
        mesh.mBone = static_cast<u8>(firstBone + i);
        for (u32 number = 0; number < stretches[i].mLinks; ++number)
        {
            Vector2 place, way;
            stretches[i].Place(static_cast<f32>(number), wheels[stretches[i].mWheel].mRadius, place, way);
            const Vector3 at = middle + At(0, place.x, place.y), along = At(0, way.x, way.y);
            const Vector3 out = At(0, -way.y, way.x); // out of the belt
            mesh.mIsSmall = false;
            AddBlock(mesh, at, half, out * 0.025f, along * (0.47f * link));
            AddBlock(mesh, at + out * 0.038f, half * 0.97f, out * 0.018f, along * (0.13f * link));
            mesh.mIsSmall = true;
            AddBlock(mesh, at - out * 0.055f, {0.022f, 0, 0}, out * 0.035f, along * (0.2f * link));
        }
    }
    mesh.mIsSmall = false;
}
}
