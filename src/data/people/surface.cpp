/*
 * Turns a list of cross-sections into a smooth surface that can be sampled for places and normals.
 * The constructor measures the distance along the rings once, and FindRing and FindRows work from
 * those knots. Find calls GetPlace, which calls FindRing and then lets mShape move the result. At
 * least two rings are needed before sampling, because FindRing reads the gap between two knots.
 */
#include "data/people/surface.h"

#include "core/maths/scalar.h"

#include <cmath>

namespace Kovra
{
// FindRing reads a Ring as a flat run of f32, so its members must consist of f32 alone. Numbers 3
// to 8 there are mSide and mFront.
constexpr u32 kRingNumbers = sizeof(Ring) / sizeof(f32);

Ring LevelRing(f32 height, f32 width, f32 front, f32 back, f32 forward, f32 power)
{
    return {.mCentre = {0, -height, forward * 0.01f},
            .mWidth = width * 0.01f,
            .mFrontDepth = front * 0.01f,
            .mBackDepth = back * 0.01f,
            .mPower = power};
}

std::vector<Ring> LimbRings(const Vector3 &from, const Vector3 &to, std::initializer_list<f32> centimetres,
                            const Vector3 &side)
{
    const Vector3 along = Normalised(to - from);
    // Takes away the part of `side` that runs along the limb. If the two were parallel, nothing
    // would be left to normalise.
    const Vector3 across = Normalised(side - along * Dot3(side, along));
    std::vector<Ring> rings;
    for (const f32 radius : centimetres)
    {
        // Five radii give shares 0, 0.25, 0.5, 0.75 and 1. With a single radius the divisor would
        // be 0.
        const f32 share = static_cast<f32>(rings.size()) / static_cast<f32>(centimetres.size() - 1);
        const f32 metres = radius * 0.01f;
        rings.push_back({LerpVector3(from, to, share), across, Cross3(along, across), metres, metres, metres});
    }
    return rings;
}

Surface::Surface(std::vector<Ring> rings, f32 from, f32 to)
    : mRings(std::move(rings)), mFrom(from * kPi / 180), mTurn((to - from) * kPi / 180)
{
    mKnots.push_back(0);
    for (size_t i = 1; i < mRings.size(); ++i)
    {
        // A change of width counts as length too, so rings that share a centre still get their
        // stretch of v. The minimum of 2 mm below keeps the gaps above zero, because FindRing
        // divides by them.
        const f32 step = Length3(mRings[i].mCentre - mRings[i - 1].mCentre) +
                         0.7f * std::fabs(mRings[i].mWidth - mRings[i - 1].mWidth);
        mKnots.push_back(mKnots.back() + std::max(step, 0.002f));
    }
    const Ring &first = mRings.front();
    // For level rings this is true when the last one lies below the first. Find then flips the
    // normal.
    mRunsDown = Dot3(Cross3(first.mFront, mRings.back().mCentre - first.mCentre), first.mSide) < 0;
}

bool Surface::IsClosed() const
{
    return mTurn > 2 * kPi - 0.01f;
}

f32 Surface::GetGirth() const
{
    f32 girth = 0;
    for (const Ring &ring : mRings)
    {
        girth = std::max(girth, (2 * ring.mWidth + ring.mFrontDepth + ring.mBackDepth) * 0.25f * mTurn);
    }
    return girth;
}

/// Interpolates the rings' values with cubic curves.
Ring Surface::FindRing(f32 v) const
{
    const f32 at = ClampToUnit(v) * mKnots.back();
    size_t next = 1;
    while (next + 1 < mKnots.size() && mKnots[next] < at)
    {
        ++next;
    }
    const f32 length = mKnots[next] - mKnots[next - 1];
    const f32 t = (at - mKnots[next - 1]) / length;
    const f32 t2 = t * t;
    const f32 t3 = t2 * t;
    const auto numbers = [&](size_t ring) { return reinterpret_cast<const f32 *>(&mRings[ring]); };
    const auto slope = [&](size_t ring, u32 number)
    {
        const size_t before = ring == 0 ? 0 : ring - 1;
        const size_t after = std::min(ring + 1, mRings.size() - 1);
        return (numbers(after)[number] - numbers(before)[number]) / (mKnots[after] - mKnots[before]);
    };
    Ring ring;
    auto *out = reinterpret_cast<f32 *>(&ring);
    for (u32 i = 0; i < kRingNumbers; ++i)
    {
        const f32 from = numbers(next - 1)[i];
        const f32 to = numbers(next)[i];
        // A cubic Hermite curve. Slopes are per metre, hence the factor `length`. Directions that
        // agree at both ends are held constant, because slopes from farther rings would bend them
        // in between.
        out[i] = from == to && i >= 3 && i < 9
                     ? from
                     : (2 * t3 - 3 * t2 + 1) * from + (t3 - 2 * t2 + t) * length * slope(next - 1, i) +
                           (3 * t2 - 2 * t3) * to + (t3 - t2) * length * slope(next, i);
    }
    return ring;
}

std::vector<f32> Surface::FindRows(u32 count) const
{
    const f32 length = mKnots.back();
    const auto gaps = static_cast<u32>(mKnots.size() - 1);
    std::vector<f32> rows;
    if (count <= gaps)
    {
        for (u32 i = 0; i <= count; ++i)
        {
            // With fewer rows than gaps some rings are skipped, but both ends stay: 7 gaps and 3
            // rows give knots 0, 2, 5 and 7. `count` must not be 0.
            rows.push_back(mKnots[(i * gaps + count / 2) / count] / length);
        }
        return rows;
    }
    std::vector<u32> cuts(gaps, 1);
    // Each further cut goes to the gap with the longest pieces: gaps of 0.3 and 0.1 m with a count
    // of 4 end up with 3 pieces and 1.
    for (u32 left = count - gaps; left > 0; --left)
    {
        u32 longest = 0;
        const auto size = [&](u32 gap) { return (mKnots[gap + 1] - mKnots[gap]) / static_cast<f32>(cuts[gap]); };
        for (u32 gap = 1; gap < gaps; ++gap)
        {
            longest = size(gap) > size(longest) ? gap : longest;
        }
        ++cuts[longest];
    }
    for (u32 gap = 0; gap < gaps; ++gap)
    {
        for (u32 cut = 0; cut < cuts[gap]; ++cut)
        {
            const f32 share = static_cast<f32>(cut) / static_cast<f32>(cuts[gap]);
            rows.push_back(BlendValue(mKnots[gap], mKnots[gap + 1], share) / length);
        }
    }
    rows.push_back(1);
    return rows;
}

static f32 RaiseKeepingSign(f32 value, f32 power)
{
    // std::pow gives NaN for a negative value with a fractional exponent, so the sign is put back
    // afterwards. An mPower of 5 means an exponent of 0.4: at 45 degrees 0.71 becomes 0.87, nearer
    // the corner of a box.
    return power == 1 ? value : std::copysign(std::pow(std::fabs(value), power), value);
}

Vector3 Surface::GetPlace(f32 u, f32 v) const
{
    const Ring ring = FindRing(v);
    const f32 angle = mFrom + u * mTurn;
    const f32 across = RaiseKeepingSign(std::cos(angle), 2 / ring.mPower);
    const f32 ahead = RaiseKeepingSign(std::sin(angle), 2 / ring.mPower);
    const Vector3 way =
        ring.mSide * (ring.mWidth * across) + ring.mFront * ((ahead > 0 ? ring.mFrontDepth : ring.mBackDepth) * ahead);
    Vector3 place = ring.mCentre + way;
    if (mShape)
    {
        mShape(u, v, Normalised(way), place);
    }
    return place;
}

SurfacePoint Surface::Find(f32 u, f32 v) const
{
    constexpr f32 kStep = 0.004f;
    // At the very ends a ring can shrink to a point.
    const f32 inside = ClampValue(v, 2 * kStep, 1 - 2 * kStep);
    const bool isClosed = IsClosed();
    // A closed surface may step past 0 or 1 because the angle wraps, so mShape can receive such a
    // u. An open one stops at its edge.
    const f32 left = isClosed ? u - kStep : std::max(u - kStep, 0.0f);
    const f32 right = isClosed ? u + kStep : std::min(u + kStep, 1.0f);
    const Vector3 round = GetPlace(right, inside) - GetPlace(left, inside);
    const Vector3 along = GetPlace(u, inside + kStep) - GetPlace(u, inside - kStep);
    const Vector3 normal = Normalised(Cross3(round, along));
    return {GetPlace(u, v), mRunsDown != mIsInsideOut ? -normal : normal};
}
}
