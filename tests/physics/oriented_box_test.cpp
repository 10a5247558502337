#include "physics/collision/oriented_box.h"

#include "physics/collision/collision_shape.h"
#include "shape_distance.h"

#include <gtest/gtest.h>

#include <vector>

namespace Kovra
{
static bool IsInside(const OrientedBox &box, const Vector3 &point, f32 slack)
{
    const Vector3 local = ToLocal(box.mAxes, point - box.mCentre);
    return std::fabs(local.x) <= box.mHalfExtents.x + slack && std::fabs(local.y) <= box.mHalfExtents.y + slack &&
           std::fabs(local.z) <= box.mHalfExtents.z + slack;
}

TEST(OrientedBox, BoxesAndSpheresOverlapWhereTheirDistanceIsNone)
{
    RandomState random;
    u32 overlaps = 0;
    for (u32 i = 0; i < 5000; ++i)
    {
        const OrientedBox a = MakeRandomBox(random, 2.5f), b = MakeRandomBox(random, 1);
        const TestShape boxA = TestShape::FromBody(BodyShapeKind::Box, a);
        const bool isOverlap = IntersectOrientedBoxes(a, b);
        overlaps += isOverlap;
        ASSERT_EQ(isOverlap, IntersectOrientedBoxes(b, a));
        const f64 distance = GetShapeDistance(boxA, TestShape::FromBody(BodyShapeKind::Box, b));
        ASSERT_TRUE(isOverlap ? distance < 0.01 : distance > 0) << distance;
        ASSERT_EQ(OverlapsOrientedBoxSphere(a, b.mCentre, 0.7f),
                  GetShapeDistance(boxA, TestShape::FromBody(BodyShapeKind::Sphere, {{0.7f, 0, 0}, b.mCentre, {}})) <=
                      0);
        const Bounds bounds = GetOrientedBoxBounds(a);
        for (u32 corner = 0; corner < kBoxCorners; ++corner)
        {
            const Vector3 point = a.mCentre + ToWorld(a.mAxes, GetBoxCorner(a.mHalfExtents, corner));
            ASSERT_LT(Length3(BoundsSeparation(bounds, point)), 1e-5f);
        }
    }
    EXPECT_GT(overlaps, 1000u);
    EXPECT_LT(overlaps, 4500u);
    EXPECT_TRUE(IntersectOrientedBoxes({{1, 1, 1}, {}, {}}, {{1, 1, 1}, {2, 0, 0}, {}})); // they touch

    // The centre turns with the axes, and the thing's place is added.
    const AxisRows turned{{{0, 1, 0, 0}, {-1, 0, 0, 0}, {0, 0, 1, 0}}};
    const OrientedBox box = MakeOrientedBox({{0, 2}, {0, 4}, {0, 6}}, turned, {10, 0, 0});
    EXPECT_TRUE(box.mHalfExtents == Vector3({1, 2, 3}));
    EXPECT_TRUE(box.mCentre == Vector3({8, 1, 3}));
}

TEST(OrientedBox, RaysMeetTheSideTheyCross)
{
    RandomState random;
    u32 hits = 0, insides = 0;
    for (u32 i = 0; i < 20000; ++i)
    {
        const OrientedBox box = MakeRandomBox(random, 1);
        const Vector3 origin = RandomUnitVector(random) * RandomFloatInRange(random, 0, 4);
        const Vector3 direction = RandomUnitVector(random) * RandomFloatInRange(random, 0.5f, 2);
        RayBoxHit hit;
        const bool isHit = IntersectRayOrientedBox(origin, direction, box, hit);
        hits += isHit;
        if (!isHit)
        {
            for (f32 t = 0; t < 12; t += 0.3f)
            {
                ASSERT_FALSE(IsInside(box, origin + t * direction, -1e-3f)) << i;
            }
            continue;
        }
        insides += hit.mStartsInside;
        ASSERT_EQ(hit.mStartsInside, IsInside(box, origin, 0));
        ASSERT_LT(Length3(hit.mPoint - (origin + hit.mDistance * direction)), 1e-4f);
        ASSERT_TRUE(IsInside(box, hit.mPoint, 1e-4f));
        ASSERT_FALSE(IsInside(box, hit.mPoint, -1e-4f));
        ASSERT_LT(Dot3(hit.mNormal, direction), 0);
        // Inside up to there, or not yet.
        const Vector3 before = origin + 0.5f * hit.mDistance * direction;
        ASSERT_TRUE(hit.mStartsInside ? IsInside(box, before, 1e-4f) : !IsInside(box, before, -1e-4f));
    }
    EXPECT_GT(hits, 4000u);
    EXPECT_GT(insides, 1000u);

    const Bounds bounds{{-1, 1}, {-1, 1}, {-1, 1}};
    RayBoxHit hit;
    EXPECT_TRUE(IntersectRayWithBox({}, {0, 2, 0}, bounds, hit));
    EXPECT_TRUE(hit.mDistance == 0.5f && hit.mNormal.y == -1);
    EXPECT_TRUE(IntersectRayBox({}, {0, 2, 0}, bounds, hit));
    EXPECT_TRUE(hit.mDistance == 0 && hit.mNormal.y == -2 && hit.mStartsInside);
    EXPECT_FALSE(IntersectRayBox({0, 1.1f, 0}, {1, 0, 0}, bounds, hit)); // along a side, outside
    EXPECT_TRUE(IntersectRayBox({-3, 1, 1}, {1, 0, 0}, bounds, hit));    // along an edge
    EXPECT_TRUE(IntersectRayBox({-2, -2, -2}, {1, 1, 1}, bounds, hit));  // through a corner
}

TEST(OrientedBox, RaysMeetSpheres)
{
    const struct
    {
        Vector3 mOrigin;
        SphereExit mExit;
        f32 mDistance; // -1: a miss
    } kRays[] = {{{-5, 0, 0}, SphereExit::No, 2},
                 {{-5, 0, 0}, SphereExit::Yes, 2},
                 {{0.5f, 0, 0}, SphereExit::No, 0},
                 {{0, 0, 0}, SphereExit::Yes, 0.5f},
                 {{3, 0, 0}, SphereExit::Yes, -1},
                 {{-5, 1.1f, 0}, SphereExit::No, -1},
                 {{-1000, 0.99f, 0}, SphereExit::No, 499.9295f}};
    for (const auto &ray : kRays)
    {
        f32 distance = -1;
        EXPECT_EQ(IntersectRaySphere(ray.mOrigin, {2, 0, 0}, {}, 1, distance, ray.mExit), ray.mDistance >= 0);
        EXPECT_NEAR(distance, ray.mDistance, 1e-3f);
    }
}

TEST(OrientedBox, MovesIntoWhatLiesAhead)
{
    const OrientedBox lift{{2, 0.1f, 2}, {0, 0, 0}, {}}, rider{{0.3f, 0.9f, 0.3f}, {0, -0.95f, 0}, {}};
    const Vector3 position{0, 0.1f, 0};
    EXPECT_TRUE(DoesBoxMoveInto(lift, position, {0, -0.1f, 0}, rider));
    EXPECT_FALSE(DoesBoxMoveInto(lift, position, {0, 0.1f, 0}, rider));
    EXPECT_TRUE(DoesBoxMoveInto(lift, position, {}, rider));
    EXPECT_FALSE(DoesBoxMoveInto(lift, position, {0, -0.1f, 0}, {{0.3f, 0.9f, 0.3f}, {0, -2, 0}, {}}));
    // A rider that lies on its side: its own axes count.
    const OrientedBox lying{{0.3f, 0.9f, 0.3f}, {0, -0.35f, 0}, {{{0, 1, 0, 0}, {-1, 0, 0, 0}, {0, 0, 1, 0}}}};
    EXPECT_TRUE(DoesBoxMoveInto(lift, position, {0, -0.1f, 0}, lying));
}

TEST(OrientedBox, OverlappingBoxesTellHowFarTheirCentresAreApart)
{
    const OrientedBox box{{3, 1, 2}, {1, 0, 0}, {}};
    CentreSeparation found;
    EXPECT_FALSE(BoxesOverlapWithSeparation(box, {{1, 0.5f, 1}, {1, 2, 0}, {}}, found));
    ASSERT_TRUE(BoxesOverlapWithSeparation(box, {{1, 0.5f, 1}, {1, 0, -2}, {}}, found));
    EXPECT_EQ(found.mDirection, Vector3(0, 0, -1));
    EXPECT_EQ(found.mDistance, 2);
    EXPECT_EQ(found.mReach, 1.5f);
    ASSERT_TRUE(BoxesOverlapWithSeparation(box, box, found));
    EXPECT_EQ(found.mDirection, Vector3());
}

TEST(OrientedBox, RayKeepsTheNearestSphereThatItEnters)
{
    const struct
    {
        f32 mCentre;
        bool mIsHit;
        f32 mNearest;
    } spheres[] = {{-5, false, 10}, {0.5f, false, 10}, {9, true, 4}, {11, false, 4}, {3, true, 1}};
    f32 distance = 10;
    for (const auto &[centre, isHit, nearest] : spheres)
    {
        EXPECT_EQ(RayHitsSphere({}, {2, 0, 0}, {centre, 0, 0}, 1, distance), isHit) << centre;
        EXPECT_FLOAT_EQ(distance, nearest);
    }
}
}
