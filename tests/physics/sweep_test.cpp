/*
 * Checks the sweeps and overlap tests of the collision code against the slow distance of
 * shape_distance.h, against each other, and on a few scenes worked out by hand. The tests of the
 * static world first build triangles and load them with LoadTestWorld; only then may they sweep or
 * fill a cache. A sweep's answer is checked by placing the shape at points along its way and
 * measuring there. The random tests also count their hits, so that they fail if hardly anything
 * ever touched.
 */
#include "physics/collision/sweep.h"

#include "physics/collision/clearance.h"
#include "physics/collision/convex.h"
#include "physics/collision/segments.h"
#include "physics/collision/triangle_cache.h"
#include "shape_distance.h"
#include "test_world.h"

namespace Kovra
{
// Has to hold each world used with a cache here. A soup reaches at most 12 + 3 = 15 from the
// origin, the floor 10 along x and z.
static const Bounds kEverything{{-100, 100}, {-100, 100}, {-100, 100}};

/// Triangles here and there, each seen from both sides.
static Triangles MakeSoup(RandomState &random, u32 count)
{
    Triangles triangles;
    for (u32 i = 0; i < count; ++i)
    {
        const StaticTriangle triangle = MakeRandomTriangle(random, 12, RandomFloatInRange(random, 0.3f, 3));
        const Vector3(&corners)[3] = triangle.mCorners;
        triangles.push_back({triangle, 1, 0});
        // Swapping two corners reverses the winding, so this one faces the other way. The two
        // sides stay next to each other in the list, which the flags in
        // RoomForABoxIsWhereNoTriangleIs rely on.
        triangles.push_back({{{corners[0], corners[2], corners[1]}}, 1, 0});
    }
    return triangles;
}

// The offset moves the shapes, not the triangles. Without triangles the result stays at 1e300, as
// good as free.
static f64 GetWorldDistance(const Triangles &triangles, const std::vector<TestShape> &shapes, const Vector3 &offset)
{
    f64 least = 1e300;
    for (const StaticTriangleSource &triangle : triangles)
    {
        for (const TestShape &shape : shapes)
        {
            least = std::min(least, GetShapeDistance(shape, TestShape::FromTriangle(triangle), offset));
        }
    }
    return least;
}

static std::vector<TestShape> MakeTestShapes(BodyShapeKind kind, const OrientedBox &box)
{
    if (kind == BodyShapeKind::Box)
    {
        return {TestShape::FromBody(kind, box)};
    }
    // A capsule is measured as the spheres that stand for it, so space between them counts as
    // free.
    const SphereSet spheres = SphereSetFromShape(kind, box);
    std::vector<TestShape> shapes;
    for (u32 i = 0; i < spheres.mCount; ++i)
    {
        // The axes can stay empty: FromBody sets the half extents of a sphere to zero, and
        // NearestOfBox then adds nothing along any axis.
        shapes.push_back(TestShape::FromBody(
            BodyShapeKind::Sphere, {{spheres.mRadius, spheres.mRadius, spheres.mRadius}, spheres.mCentres[i], {}}));
    }
    return shapes;
}

// Up to its end a sweep is free, and a little further it is not.
TEST(Sweep, StaticWorldStopsShapesWhereALoopOverAllTrianglesDoes)
{
    RandomState random;
    const Triangles triangles = MakeSoup(random, 60);
    LoadTestWorld(triangles);
    u32 hits = 0, total = 0;
    // Counts the sweeps made, not the tries. Tries that start too near a triangle still advance i,
    // so the three kinds keep taking turns.
    for (u32 i = 0; total < 900; ++i)
    {
        SweepQuery query;
        query.mShapeKind = BodyShapeKind(i % 3);
        // A reach of 0 puts the box at the origin, so mStart alone says where the sweep begins.
        // The copy in box gets that start added, as the distance functions know nothing of
        // queries.
        query.mShape = MakeRandomBox(random, 0);
        query.mStart = RandomUnitVector(random) * RandomFloatInRange(random, 0, 14);
        query.mDelta = RandomUnitVector(random) * RandomFloatInRange(random, 1, 20);
        OrientedBox box = query.mShape;
        box.mCentre += query.mStart;
        const std::vector<TestShape> shapes = MakeTestShapes(query.mShapeKind, box);
        if (GetWorldDistance(triangles, shapes, {}) < 0.01)
        {
            continue;
        }
        ++total;
        const f32 length = Length3(query.mDelta);
        const Vector3 direction = query.mDelta / length;
        // The hit goes in with the longest distance allowed. It must come out shorter exactly when
        // something was hit.
        SweepHit hit{length, {}};
        const bool isHit = SweepStaticWorld(query, hit);
        hits += isHit;
        ASSERT_EQ(isHit, hit.mDistance < length);
        for (u32 k = 1; k <= 6; ++k)
        {
            // Looks at six places up to the end: for a hit at 3 these are 0.5, 1 and so on to 3.
            // Spheres may reach 2e-3 into a triangle.
            ASSERT_GT(GetWorldDistance(triangles, shapes, direction * (hit.mDistance * f32(k) / 6)), -2e-3) << i;
        }
        if (isHit)
        {
            ASSERT_LT(Dot3(hit.mNormal, direction), 0);
            // Goes on against the normal and not along the way, since a grazing sweep would hardly
            // get closer to the surface in its own direction.
            const Vector3 further = direction * hit.mDistance - 0.01f * hit.mNormal;
            ASSERT_LT(GetWorldDistance(triangles, shapes, further), 1e-3) << i;
        }
    }
    EXPECT_GT(hits, 200u);
}

TEST(Sweep, CacheStopsSpheresWhereTheWorldDoes)
{
    RandomState random;
    LoadTestWorld(MakeSoup(random, 100));
    TriangleCache cache;
    // The cache is filled from the loaded world, so this has to follow LoadTestWorld.
    ASSERT_TRUE(RefreshTriangleCache(cache, kEverything, 0));
    for (u32 i = 0; i < 2000; ++i)
    {
        SweepQuery query;
        query.mShapeKind = i % 2 ? BodyShapeKind::Sphere : BodyShapeKind::Capsule;
        // Here the box's own centre places the shape, and mStart keeps its default. Starts that
        // already overlap are not left out, so both sweeps must agree on them too.
        query.mShape = MakeRandomBox(random, 10);
        query.mDelta = RandomUnitVector(random) * 5;
        SweepHit hit{5, {}};
        const bool isHit = SweepStaticWorld(query, hit);
        TriangleTouch touches[4];
        u32 count;
        const SphereSet spheres = SphereSetFromShape(query.mShapeKind, query.mShape);
        const f32 distance = SweepSpheresAgainstCache(spheres, query.mDelta / 5, 5, cache, touches, count);
        ASSERT_EQ(isHit, count > 0);
        // The sweep through the cache stops a skin's width earlier, but never before 0. Without a
        // hit it goes the whole 5.
        ASSERT_NEAR(distance, isHit ? std::max(hit.mDistance - kSweepSkin, 0.0f) : 5, 1e-4f) << i;
    }
}

// Moves a ball of radius 0.5 and returns how far it gets. The cache is new each time, so calls do
// not affect each other.
static f32 MoveBall(const Vector3 &from, const Vector3 &motion, TriangleTouch (&touches)[3], u32 &outCount)
{
    TriangleCache cache;
    RefreshTriangleCache(cache, kEverything, 0);
    const SphereSet ball{1, 0.5f, {from}};
    return SweepSpheresAgainstCache(ball, Normalised(motion), Length3(motion), cache, touches, outCount);
}

TEST(Sweep, BallsGoRoundOuterEdgesOnly)
{
    // A floor of many squares with a block on it.
    Triangles triangles;
    AddFloor(triangles, {-10, 0, -10}, 20, 1);
    AddBox(triangles, {{2, 4}, {-1, 1}, {-3, 3}});
    LoadTestWorld(triangles);
    TriangleTouch touches[3];
    u32 count;
    // Down onto a seam of the floor: as flat as anywhere.
    EXPECT_NEAR(MoveBall({-3, -1.5f, 0}, {0.3f, 3, 0}, touches, count), 1.005f - kSweepSkin, 1e-3f);
    // Up is -y. The centre has 1 to fall, from -1.5 to -0.5, and the slanted way is 3.015 long for
    // a fall of 3, hence the 1.005 above. A normal that leaned here would let seams deflect a ball
    // on flat ground.
    EXPECT_EQ(touches[0].mNormal.y, -1);
    // Along the floor, touching it.
    EXPECT_EQ(MoveBall({-5, -0.5f, 0.25f}, {4, 0, 0}, touches, count), 4);
    // Against the block's upper edge: the ball may roll over it. Both sides of the edge count as touched.
    EXPECT_NEAR(MoveBall({0, -1.3f, 0.25f}, {4, 0, 0}, touches, count), 1.6f - kSweepSkin, 1e-3f);
    // The centre passes 0.3 above the edge at x = 2, y = -1. With radius 0.5 they meet 0.4 before
    // it, at x = 1.6, and the normal is (-0.4, -0.3) / 0.5.
    EXPECT_NEAR(touches[0].mNormal.x, -0.8f, 1e-3f);
    EXPECT_NEAR(touches[0].mNormal.y, -0.6f, 1e-3f);
    EXPECT_EQ(count, 2u);
    EXPECT_NE(touches[0].mTriangle, touches[1].mTriangle);
    // From within the skin there is no way on, and from inside a little none either, but out there is.
    EXPECT_EQ(MoveBall({1.497f, -0.6f, 0}, {1, 0, 0}, touches, count), 0);
    // The centre is 0.4 from the side at x = 2, so the ball is 0.1 inside. At height -0.6 it stays
    // 0.1 above the floor, which thus plays no part.
    EXPECT_EQ(MoveBall({1.6f, -0.6f, 0}, {1, 0, 0}, touches, count), 0);
    EXPECT_EQ(MoveBall({1.6f, -0.6f, 0}, {-1, 0, 0}, touches, count), 1);
    EXPECT_EQ(count, 0u);
}

TEST(Sweep, BoxesMeetBoxesAndTriangles)
{
    RandomState random;
    u32 touches = 0;
    for (u32 i = 0; i < 4000; ++i)
    {
        const OrientedBox box = MakeRandomBox(random, 3), other = MakeRandomBox(random, 1);
        const StaticTriangle triangle = MakeRandomTriangle(random, 1, 1.5f);
        const bool isBox = i % 2;
        const Vector3 motion = RandomUnitVector(random) * 4;
        const TestShape a = TestShape::FromBody(BodyShapeKind::Box, box);
        const TestShape b = isBox ? TestShape::FromBody(BodyShapeKind::Box, other) : TestShape::FromTriangle(triangle);
        const f64 distance = GetShapeDistance(a, b);
        const bool overlaps = isBox ? IntersectOrientedBoxes(box, other) : BoxOverlapsTriangle(box, triangle);
        // An overlap is allowed up to 0.01 because the measured distance comes down to 0 from
        // above.
        ASSERT_TRUE(overlaps ? distance < 0.01 : distance > 0) << i << " " << distance;

        BoxTouch touch;
        u32 hint = 0;
        // Both calls share touch and hint. The second one starts with the fraction that the first
        // one found and may only report something earlier.
        const auto sweep = [&]
        {
            return isBox ? SweepBoxAgainstBox(box, other, motion, touch)
                         : SweepBoxAgainstTriangle(box, motion, triangle, TriangleSides::Both, hint, touch);
        };
        const bool isTouch = sweep();
        touches += isTouch;
        // The test of all convex things knows nothing of axes.
        SweepContact contact;
        const SupportProxy proxy =
            ProxyFromShape(BodyShapeKind::Box, box.mHalfExtents, box.mAxes, box.mCentre, box.mCentre + motion);
        ASSERT_EQ(isTouch, SweepProxies(proxy, isBox ? ProxyFromBox(other) : ProxyFromTriangle(triangle), contact));
        ASSERT_NEAR(touch.mFraction, contact.mFraction, 1e-3f) << i;
        // Samples the way before the touch but not the touch itself: for a fraction of 0.6 that is
        // 0, 0.1 and so on to 0.5 of the motion. A fraction of 0 means that there is no free way
        // to look at.
        for (u32 k = 0; k < 6 && touch.mFraction > 0; ++k)
        {
            ASSERT_GT(GetShapeDistance(a, b, touch.mFraction * f32(k) / 6 * motion), 0) << i;
        }
        if (isTouch)
        {
            ASSERT_EQ(touch.mFraction == 0, overlaps);
            ASSERT_FALSE(sweep()); // not before itself
        }
        else
        {
            ASSERT_FALSE(sweep()); // also when it begins with another axis
        }
    }
    EXPECT_GT(touches, 1000u);
}

TEST(Sweep, BoxesLeaveTrianglesTheShortestWay)
{
    // The triangle faces up, towards -y, and the boxes' footprint from 2 to 4 lies wholly within
    // it. A box with half height 1 at -0.9 reaches 0.1 below it; at -1.1 it ends 0.1 above.
    const StaticTriangle floor{{{0, 0, 0}, {10, 0, 0}, {0, 0, 10}}};
    BoxTriangleOverlap out;
    ASSERT_TRUE(BoxTriangleContact({{1, 1, 1}, {3, -0.9f, 3}, {}}, floor, out));
    EXPECT_NEAR(out.mDepth, 0.1f, 1e-5f);
    EXPECT_EQ(out.mNormal.y, -1);
    EXPECT_FALSE(BoxTriangleContact({{1, 1, 1}, {3, 0.9f, 3}, {}}, floor, out)); // behind it
    EXPECT_FALSE(BoxTriangleContact({{1, 1, 1}, {3, -1.1f, 3}, {}}, floor, out));

    RandomState random;
    u32 contacts = 0;
    for (u32 i = 0; i < 3000; ++i)
    {
        const OrientedBox box = MakeRandomBox(random, 2);
        const StaticTriangle triangle = MakeRandomTriangle(random, 1, 1.5f);
        // No contact may also mean that the box's centre is behind the triangle, so this answer
        // cannot be checked by distance.
        if (!BoxTriangleContact(box, triangle, out))
        {
            continue;
        }
        ++contacts;
        const TestShape a = TestShape::FromBody(BodyShapeKind::Box, box), b = TestShape::FromTriangle(triangle);
        // Moved out by slightly more than the depth the box must be free, and by 0.01 less it must
        // still touch. Together they bound the depth from both sides.
        ASSERT_GT(GetShapeDistance(a, b, out.mNormal * (out.mDepth + 1e-3f)), 0);
        ASSERT_LT(GetShapeDistance(a, b, out.mNormal * (out.mDepth - 1e-2f)), 2e-3);
    }
    EXPECT_GT(contacts, 500u);
}

TEST(Sweep, RoomForABoxIsWhereNoTriangleIs)
{
    RandomState random;
    Triangles triangles = MakeSoup(random, 80);
    for (u32 i = 0; i < triangles.size(); ++i)
    {
        // Dividing by 2 gives both sides of a triangle the same flags: 0 and 1 get 0x10, 2 and 3
        // get 4, 4 and 5 get none, and so on. The world must be loaded after this.
        triangles[i].mFlags = i / 2 % 3 == 0 ? 0x10 : i / 2 % 3 == 1 ? 4 : 0;
    }
    LoadTestWorld(triangles);
    u32 clear = 0;
    for (u32 i = 0; i < 1500; ++i)
    {
        const OrientedBox box = MakeRandomBox(random, 12);
        f64 toAny = 1e300, toMarked = 1e300;
        for (const StaticTriangleSource &triangle : triangles)
        {
            if (triangle.mFlags != 4) // bodies pass those
            {
                const f64 distance =
                    GetShapeDistance(TestShape::FromBody(BodyShapeKind::Box, box), TestShape::FromTriangle(triangle));
                toAny = std::min(toAny, distance);
                // Those with flag 4 are already left out, so any flag left here is 0x10.
                toMarked = triangle.mFlags ? std::min(toMarked, distance) : toMarked;
            }
        }
        const bool isClear = IsOrientedBoxClear(box);
        clear += isClear;
        ASSERT_TRUE(isClear ? toAny > 0 : toAny < 0.01) << i << " " << toAny;
        ASSERT_TRUE(IsOrientedBoxClear(box, {0x10}) ? toMarked > 0 : toMarked < 0.01) << i;
        // With a mask of 0 no triangle counts, so there is room everywhere.
        ASSERT_TRUE(IsOrientedBoxClear(box, {0}));
    }
    EXPECT_GT(clear, 300u);
    EXPECT_LT(clear, 1400u);
}
}
