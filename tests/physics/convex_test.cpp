#include "physics/collision/convex.h"

#include "shape_distance.h"

#include <gtest/gtest.h>

namespace Kovra
{
namespace
{
/// The same shape twice: for the code under test and for the simple method.
struct Thing
{
    SupportProxy mProxy;
    TestShape mShape;
};
}

static Thing MakeThing(RandomState &random, u32 kind, const Vector3 &motion)
{
    if (kind == 3)
    {
        const StaticTriangle triangle = MakeRandomTriangle(random, 2, 1.5f);
        return {ProxyFromTriangle(triangle), TestShape::FromTriangle(triangle)};
    }
    const OrientedBox box = MakeRandomBox(random, 2);
    const BodyShapeKind shape = BodyShapeKind(kind);
    return {ProxyFromShape(shape, box.mHalfExtents, box.mAxes, box.mCentre, box.mCentre + motion),
            TestShape::FromBody(shape, box)};
}

/// Tries many directions, and then more around the best one.
static f32 FindShortestWayOut(RandomState &random, const SupportProxy &a, const SupportProxy &b)
{
    f32 least = 1e30f, spread = 0.1f;
    Vector3 best;
    for (u32 i = 0; i < 800; ++i)
    {
        const bool isNear = i > 400;
        const Vector3 way = Normalised(isNear ? best + RandomUnitVector(random) * spread : RandomUnitVector(random));
        const f32 depth = Dot3(GetSupportPoint(b, -way) - GetSupportPoint(a, way), way);
        best = depth < least ? way : best;
        spread *= isNear && depth >= least ? 0.97f : 1;
        least = std::min(least, depth);
    }
    return least;
}

TEST(Convex, OverlapsAgreeWithDistances)
{
    RandomState random;
    u32 overlaps = 0, shallow = 0;
    for (u32 i = 0; i < 6000; ++i)
    {
        const Thing a = MakeThing(random, i % 3, {}), b = MakeThing(random, i / 3 % 4, {});
        const f64 distance = GetShapeDistance(a.mShape, b.mShape);
        Penetration out;
        const bool isOverlap = ComputePenetration(a.mProxy, b.mProxy, out);
        ASSERT_EQ(isOverlap, IntersectProxies(a.mProxy, b.mProxy)) << i;
        if (distance > 1e-3)
        {
            ASSERT_FALSE(isOverlap) << i << " " << distance;
        }
        if (!isOverlap)
        {
            ASSERT_GT(distance, -1e-3) << i;
            continue;
        }
        ++overlaps;
        ASSERT_NEAR(Length3(out.mNormal), 1, 1e-4f);
        ASSERT_GT(GetShapeDistance(a.mShape, b.mShape, out.mNormal * (out.mDepth + 2e-3f)), 0) << i;
        // For shallow overlaps it finds the shortest way out.
        if (const f32 shortest = FindShortestWayOut(random, a.mProxy, b.mProxy); shortest < 0.1f)
        {
            ++shallow;
            EXPECT_LT(out.mDepth, 1.05f * shortest + 1e-3f) << i;
        }
    }
    EXPECT_GT(shallow, 200u);
    EXPECT_GT(overlaps, 2000u);
    EXPECT_LT(overlaps, 5000u);
}

TEST(Convex, FindsTheShortestWayOut)
{
    // A box that lies a little deep in a larger one, not above its middle.
    const SupportProxy ground = ProxyFromBox({{10, 1, 10}, {0, 1, 0}, {}});
    for (const f32 x : {0.0f, 3.0f, -8.0f})
    {
        const SupportProxy box = ProxyFromBox({{0.5f, 0.5f, 0.5f}, {x, -0.49f, x / 2}, {}});
        Penetration out;
        ASSERT_TRUE(ComputePenetration(box, ground, out));
        EXPECT_NEAR(out.mDepth, 0.01f, 1e-4f);
        EXPECT_NEAR(out.mNormal.y, -1, 1e-4f);
    }
    // Two spheres, one at the other's centre.
    const SupportProxy sphere = ProxyFromShape(BodyShapeKind::Sphere, {1, 1, 1}, {}, {}, {});
    Penetration out;
    ASSERT_TRUE(ComputePenetration(sphere, sphere, out));
    EXPECT_NEAR(out.mDepth, 2, 0.01f);
    // If two ways out are equally short, it keeps to the one that it took before.
    const SupportProxy cube = ProxyFromBox(MakeUniformOrientedBox(1));
    for (const Vector3 &last : {Vector3{1, 0, 0}, Vector3{0, 0, -1}})
    {
        const SupportProxy near = ProxyFromBox({{1, 1, 1}, last * 0.01f, {}});
        ASSERT_TRUE(ComputePenetration(near, cube, out, last));
        EXPECT_NEAR(Dot3(out.mNormal, last), 1, 1e-4f);
        EXPECT_NEAR(out.mDepth, 1.99f, 1e-3f);
    }
}

TEST(Convex, SweepsStopAtTheFirstTouch)
{
    RandomState random;
    u32 touches = 0;
    for (u32 i = 0; i < 9000; ++i)
    {
        const Vector3 motionA = RandomUnitVector(random) * RandomFloatInRange(random, 0, 6);
        const Vector3 motionB = i % 2 || i / 3 % 4 == 3 ? Vector3() : RandomUnitVector(random);
        const Thing a = MakeThing(random, i % 3, motionA), b = MakeThing(random, i / 3 % 4, motionB);
        const Vector3 motion = motionA - motionB;
        SweepContact touch;
        const bool isTouch = SweepProxies(a.mProxy, b.mProxy, touch);
        touches += isTouch;
        const f32 end = isTouch ? touch.mFraction : 1;
        for (u32 k = 0; k < 8 && end > 0; ++k)
        {
            const f32 before = end * f32(k) / 8;
            ASSERT_GT(GetShapeDistance(a.mShape, b.mShape, before * motion), -2e-3) << i << " " << isTouch;
        }
        if (isTouch)
        {
            // The slow way needs an overlap to see a touch of nearly parallel edges.
            ASSERT_LT(GetShapeDistance(a.mShape, b.mShape, end * motion - 1e-2f * touch.mNormal), 1e-4) << i;
            ASSERT_TRUE(end == 0 || Dot3(touch.mNormal, motion) < 0) << i;
        }
    }
    EXPECT_GT(touches, 4000u);
}

TEST(Convex, ShapesReachAsFarAsTheSpheresAroundThem)
{
    const SupportProxy box = ProxyFromBox({{1, 2, 2}, {}, {}});
    for (const auto &[kind, reach] :
         {std::pair{BodyShapeKind::Sphere, 9.01f}, {BodyShapeKind::Capsule, 9.01f}, {BodyShapeKind::Box, 10.01f}})
    {
        for (const f32 gap : {-0.005f, 0.005f})
        {
            const Vector3 centre{0, 0, reach + gap};
            CentreSeparation found;
            EXPECT_EQ(ShapesWithinReach(box, ProxyFromShape(kind, {2, 6, 3}, {}, centre, centre), found), gap < 0);
            EXPECT_NEAR(found.mDirection.z, 1, 1e-6f);
        }
    }
}
}
