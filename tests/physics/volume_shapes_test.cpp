/*
 * Tests boxes, spheres and cylinders as volumes, and the sets that hold them, by asking one
 * question in two ways. Random shapes from MakeRandomShapes are compared with moved copies, with
 * grids of points and with short steps along a ray; sets are compared with their own bytes after a
 * round trip and with sets that have no tree. The random helpers draw from one shared generator,
 * so tests that call SeedRandom do so before they make shapes. Shapes handed to a set as raw
 * pointers are not freed here, while loose ones are held through Own.
 */
#include "physics/collision/volume_shapes.h"

#include "core/maths/random.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

namespace Kovra
{
// Takes over a raw pointer from new or Clone, so that the shape is freed when the test leaves its
// scope.
static std::unique_ptr<VolumeShape> Own(VolumeShape *shape)
{
    return std::unique_ptr<VolumeShape>(shape);
}

static Vector3 RandomPoint(f32 reach)
{
    return {RandomFloatInRange(-reach, reach), RandomFloatInRange(-reach, reach), RandomFloatInRange(-reach, reach)};
}

static Quaternion RandomRotation()
{
    // The angle is in radians, so this reaches almost half a turn either way.
    return QuaternionFromAxisAngle(RandomUnitVector(), RandomFloatInRange(-3, 3));
}

/// One of each kind somewhere near the origin, turned any way.
static std::vector<std::unique_ptr<VolumeShape>> MakeRandomShapes()
{
    std::vector<std::unique_ptr<VolumeShape>> shapes;
    shapes.push_back(Own(new VolumeBox(Bounds{{-1, 1}, {-0.5f, 2}, {-2, 0.3f}})));
    shapes.push_back(Own(new VolumeSphere({}, 1.3f)));
    shapes.push_back(Own(new VolumeCylinder({}, 0.7f, 2)));
    // Each shape is turned about the origin before it is moved, so one that starts off centre also
    // ends up in a different place.
    for (const auto &shape : shapes)
    {
        shape->Transform(RandomRotation(), RandomPoint(2));
    }
    return shapes;
}

TEST(VolumeShapes, ReachAsFarAsTheyShould)
{
    const VolumeBox box;
    const VolumeSphere sphere;
    const VolumeCylinder cylinder;
    // The default box reaches 1.5 from the origin; the default cylinder has radius 1 and runs from
    // its base at y = 0 to y = -1. Points on the surface count as inside for the box and the
    // cylinder, but not for the sphere. The two distances differ for cylinders: at y = -4 the flat
    // end is 3 away, but the round end reaches 1 further, so the gap is 2.
    const struct
    {
        const VolumeShape &mShape;
        Vector3 mPoint;
        bool mIsInside;
        f32 mDistance; // to the surface
        f32 mGap;      // 0 inside
    } cases[] = {
        {box, {1.5f, 0, 0}, true, 0, 0},
        {box, {1.50001f, 0, 0}, false, 0.00001f, 0.00001f},
        {box, {}, true, 1.5f, 0},
        {box, {3, 0, 0}, false, 1.5f, 1.5f},
        {sphere, {1, 0, 0}, false, 0, 0},
        {sphere, {0.99f, 0, 0}, true, 0.01f, 0},
        {sphere, {0, 3, 0}, false, 2, 2},
        {cylinder, {0, 0.01f, 0}, false, 0.01f, 0}, // below its base, but within the round end
        {cylinder, {0, -1, 0.5f}, true, 0, 0},
        {cylinder, {0.9f, -0.5f, 0}, true, 0.1f, 0},
        {cylinder, {0, -0.2f, 0}, true, 0.2f, 0},
        {cylinder, {0, -4, 0}, false, 3, 2},
    };
    for (const auto &test : cases)
    {
        const u32 index = static_cast<u32>(&test - cases);
        EXPECT_EQ(test.mShape.Contains(test.mPoint), test.mIsInside) << index;
        EXPECT_NEAR(test.mShape.DistanceTo(test.mPoint), test.mDistance, 1e-6) << index;
        // The call lowers this best distance so far to the gap, so the start value only has to be
        // larger than the gaps in the table.
        f32 distance = 50;
        EXPECT_TRUE(test.mShape.UpdateNearestDistance(test.mPoint, distance)) << index;
        EXPECT_NEAR(distance, test.mGap, 1e-6) << index;
        // Half the gap is nearer than the shape can offer, so the second call must decline. A gap
        // of 0 stays 0 when halved, and a shape that holds the point still accepts.
        distance /= 2;
        EXPECT_EQ(test.mShape.UpdateNearestDistance(test.mPoint, distance), test.mGap == 0) << index;
    }
}

TEST(VolumeShapes, Shrink)
{
    VolumeBox box;
    // The lower side moves from -1.5 to 0.5, and the upper one would pass it at -0.5. Both end at
    // 0.5, so the box becomes flat instead of inside out.
    box.Shrink(2);
    EXPECT_TRUE(box.GetBoxBounds().x.mMin == 0.5f && box.GetBoxBounds().x.mMax == 0.5f);
    VolumeCylinder cylinder;
    // The height loses 0.125 at each end, which leaves -0.125 to -0.875, and the radius ends at
    // 0.5. The points below lie just within and just beyond these limits.
    cylinder.Shrink(0.25f);
    EXPECT_EQ(cylinder.GetPosition().y, -0.125f);
    EXPECT_TRUE(cylinder.Contains({0.49f, -0.87f, 0}));
    EXPECT_FALSE(cylinder.Contains({0.51f, -0.5f, 0}) || cylinder.Contains({0, -0.88f, 0}));
}

// However a shape is moved, points that move along stay inside or outside.
TEST(VolumeShapes, MoveWithWhatIsInThem)
{
    SeedRandom(1);
    for (u32 round = 0; round < 200; ++round)
    {
        for (const auto &shape : MakeRandomShapes())
        {
            // The original stays where it is, as the reference for the copy.
            const auto moved = Own(shape->Clone());
            const Quaternion turn = RandomRotation();
            const Vector3 offset = RandomPoint(5), pivot = RandomPoint(5);
            moved->Transform(turn, offset);
            moved->RotateAbout(pivot, MatrixFromQuaternion(turn));
            moved->Translate(offset);
            for (u32 i = 0; i < 20; ++i)
            {
                const Vector3 point = RandomPoint(3);
                const Vector3 there = offset + RotateVector3ByQuaternion(turn, point);
                // Repeats the three calls above on the point: turn and shift, turn about the
                // pivot, shift again. The order has to match, because turns and shifts don't
                // commute.
                const Vector3 movedPoint = offset + pivot + RotateVector3ByQuaternion(turn, there - pivot);
                // Rounding can carry a point across the surface when it lies this close, so only
                // its distance is compared.
                if (shape->DistanceTo(point) > 1e-4f)
                {
                    EXPECT_EQ(shape->Contains(point), moved->Contains(movedPoint));
                }
                EXPECT_NEAR(shape->DistanceTo(point), moved->DistanceTo(movedPoint), 1e-4);
            }
        }
    }
}

TEST(VolumeShapes, TurnAsFarAsManySmallTurnsAndHoldNothingThatIsNoPlace)
{
    constexpr u32 kTurns = 2000;
    for (const auto &shape : MakeRandomShapes())
    {
        shape->SetPosition({10, 0, 0});
        for (u32 i = 0; i < kTurns; ++i)
        {
            // 2000 turns of a 2000th of a right angle about y take (10, 0, 0) to (0, 0, -10). The
            // error of each turn adds to the next, and the sum has to stay below 0.01.
            shape->Transform(QuaternionFromAxisAngle({0, 1, 0}, kPi / 2 / kTurns), {});
        }
        EXPECT_LT(Length3(shape->GetPosition() - Vector3{0, 0, -10}), 0.01f);
        // Comparisons with NaN are false, so a test written as "not outside" would take this point
        // for one inside.
        EXPECT_FALSE(shape->Contains({0, NAN, 0}));
        f32 distance = 1;
        EXPECT_FALSE(shape->UpdateNearestDistance({0, NAN, 0}, distance));
    }
}

/// Returns whether one of many points of the box is in the shape. Cylinders have round ends here, so `within` allows
/// for them.
static bool HasPointInside(const VolumeShape &shape, const OrientedBox &box, f32 within)
{
    constexpr i32 kSteps = 8;
    // One counter stands for three digits in base 9, one for each axis, and each digit from 0 to 8
    // becomes a factor from -1 to 1. For i = 100 the digits are 1, 2 and 1, which gives -0.75,
    // -0.5 and -0.75 of the half extents.
    for (i32 i = 0; i < (kSteps + 1) * (kSteps + 1) * (kSteps + 1); ++i)
    {
        const Vector3 local{box.mHalfExtents.x * f32(i % (kSteps + 1) * 2 - kSteps) / kSteps,
                            box.mHalfExtents.y * f32(i / (kSteps + 1) % (kSteps + 1) * 2 - kSteps) / kSteps,
                            box.mHalfExtents.z * f32(i / (kSteps + 1) / (kSteps + 1) * 2 - kSteps) / kSteps};
        // Set anew for each point, because the call may change it.
        f32 distance = within;
        if (shape.UpdateNearestDistance(box.mCentre + ToWorld(box.mAxes, local), distance))
        {
            return true;
        }
    }
    return false;
}

TEST(VolumeShapes, OverlapBoxesThatHavePointsInThem)
{
    SeedRandom(2);
    u32 overlaps = 0;
    for (u32 round = 0; round < 300; ++round)
    {
        for (const auto &shape : MakeRandomShapes())
        {
            const bool isUpright = round % 2 != 0;
            // A box without rotation equals its own bounds, which lets both overlap queries be
            // compared below.
            const Quaternion rotation = isUpright ? Quaternion() : RandomRotation();
            const Vector3 half{0.3f, 0.8f, 0.5f}, centre = RandomPoint(3);
            const OrientedBox box{half, centre, QuaternionToRows(rotation)};
            const bool doesOverlap = shape->OverlapsOrientedBox(box);
            overlaps += doesOverlap;
            // The points are a fifth apart at most.
            EXPECT_LE(HasPointInside(*shape, box, 1e-5f), doesOverlap) << u32(shape->GetKind());
            // EXPECT_LE on two bools reads as "if the first, then the second". Together the two
            // checks say that a point inside means an overlap, and that an overlap means a point
            // at most 0.2 away.
            EXPECT_LE(doesOverlap, HasPointInside(*shape, box, 0.2f)) << u32(shape->GetKind());
            const Bounds bounds{{centre.x - half.x, centre.x + half.x},
                                {centre.y - half.y, centre.y + half.y},
                                {centre.z - half.z, centre.z + half.z}};
            if (isUpright)
            {
                EXPECT_EQ(shape->OverlapsBounds(bounds), doesOverlap);
            }
            if (shape->GetKind() != VolumeKind::Cylinder) // whose round ends reach further
            {
                EXPECT_LE(shape->OverlapsBounds(bounds), shape->GetBounds().Overlaps(bounds));
            }
        }
    }
    // Of 900 queries a fair share must go each way, or the checks above would pass without testing
    // much.
    EXPECT_GT(overlaps, 100u);
    EXPECT_LT(overlaps, 800u);
}

TEST(VolumeShapes, AreHitByRays)
{
    SeedRandom(3);
    u32 hits = 0;
    for (u32 round = 0; round < 1000; ++round)
    {
        for (const auto &shape : MakeRandomShapes())
        {
            // The direction has length 2, and distances along the ray count in its lengths. A hit
            // at 1.5 is thus 3 units away.
            const Vector3 origin = RandomPoint(6), direction = Normalised(RandomPoint(3) - origin) * 2;
            VolumeRayHit hit;
            const bool isHit = shape->IntersectRay(origin, direction, hit);
            // Walk along the ray for comparison.
            f32 entry = 0;
            while (entry < 10 && !shape->Contains(origin + entry * direction))
            {
                entry += 0.01f;
            }
            // Only one way is checked, as a ray may cut a corner between two steps of the walk and
            // be a hit that the walk missed.
            EXPECT_LE(entry < 10, isHit);
            if (entry >= 10)
            {
                continue;
            }
            ++hits;
            EXPECT_LE(hit.mDistance, entry + 1e-4f);
            // The walk stops at the first step inside, so it may be up to one step of 0.01 too
            // far; the rest is for rounding.
            EXPECT_GE(hit.mDistance, entry - 0.011f);
            EXPECT_EQ(hit.mStartsInside, shape->Contains(origin));
            EXPECT_LT(Dot3(hit.mNormal, direction), 1e-4f);
            if (!hit.mStartsInside)
            {
                EXPECT_LT(shape->DistanceTo(hit.mPoint), 1e-4f);
                // A small step along the normal must leave the shape, so the normal points
                // outwards.
                EXPECT_FALSE(shape->Contains(hit.mPoint + 0.001f * hit.mNormal));
            }
        }
    }
    EXPECT_GT(hits, 200u);
    VolumeRayHit hit;
    // A ray without a direction hits nothing, and neither does one that runs parallel to the box's
    // sides and beside it.
    EXPECT_FALSE(VolumeBox().IntersectRay({5, 0, 0}, {}, hit));
    EXPECT_FALSE(VolumeBox().IntersectRay({0, 0, 5}, {1, 0, 0}, hit));
}

static std::vector<u8> WriteSet(const VolumeShapeSet &set)
{
    MemoryStream stream;
    WriteRecord(stream, set);
    return {stream.GetData().begin(), stream.GetData().end()};
}

TEST(VolumeShapeSets, ComeBackFromAStream)
{
    VolumeShapeSet set;
    EXPECT_FALSE(set.ContainsPoint({}));
    // An empty set answers with a huge distance rather than an error, so callers that look for the
    // smallest need no special case.
    EXPECT_EQ(set.GetDistance({}), 1e30f);
    EXPECT_FALSE(set.AddShape(nullptr));
    set.AddShape(new VolumeBox);
    set.AddShape(new VolumeSphere({10, 0, 0}, 2));
    set.AddShape(new VolumeCylinder({0, 0, 10}, 1, 4));
    set.Transform(QuaternionFromAxisAngle({0, 1, 0}, 0.3f), {1, 2, 3});
    std::vector<u8> written = WriteSet(set);
    // The third word of the stream is the number of shapes, and byte 8 is its lowest byte. It goes
    // from 3 to 4 to make room for the empty entry, which must survive reading and writing.
    written[8] = 4;
    written.insert(written.end(), 4, 0); // a shape that isn't there
    const u32 size = static_cast<u32>(written.size());
    MemoryStream stream(written.data(), size);
    VolumeShapeSet read;
    ReadRecord(stream, read);
    EXPECT_FALSE(stream.HasFailed());
    EXPECT_EQ(WriteSet(read), written);
    // Whatever the length at which the stream breaks off, reading has to report it. The same set
    // is read into each time, so it still holds shapes from before.
    for (u32 cut = 0; cut < size; ++cut)
    {
        const std::vector<u8> part(written.begin(), written.begin() + cut);
        MemoryStream cutStream(part.data(), cut);
        ReadRecord(cutStream, read);
        EXPECT_TRUE(cutStream.HasFailed()) << cut;
    }
}

TEST(VolumeShapeSets, AnswerForTheirNearestShape)
{
    VolumeShapeSet set;
    set.AddShape(new VolumeSphere({0, 0, 0}, 2));
    set.AddShape(new VolumeSphere({1, 0, 0}, 2));
    // The spheres' surfaces are 3 and 2 away, and the nearer counts. In the next line the point is
    // 1 deep in one sphere and 2 in the other, and the deeper wins: a set's distance is negative
    // inside.
    EXPECT_FLOAT_EQ(set.GetDistance({5, 0, 0}), 2);
    EXPECT_FLOAT_EQ(set.GetDistance({1, 0, 0}), -2);
    VolumeRayHit hit;
    // Both spheres lie on the ray. The first surface is at x = 3, so 9 - 3 = 6.
    ASSERT_TRUE(set.IntersectRay({9, 0, 0}, {-1, 0, 0}, hit));
    EXPECT_FLOAT_EQ(hit.mDistance, 6);
    EXPECT_EQ(set.GetBounds().x.mMax, 3);
    set.Translate({0, 0, 50});
    EXPECT_TRUE(set.OverlapsBounds({{0, 1}, {0, 1}, {51.9f, 60}}));
    // The spheres now reach z = 52. This box begins at 51.9 and the next one at 52.1.
    EXPECT_TRUE(set.OverlapsOrientedBox({{1, 1, 1}, {0, 0, 52.9f}, {}}));
    EXPECT_FALSE(set.OverlapsOrientedBox({{1, 1, 1}, {0, 0, 53.1f}, {}}));
}

// Five spheres in a row, in the order of a tree's leaves, with the tree over them.
static void WriteSetWithTree(Stream &stream, u32 innerCount)
{
    // The last of these words is the number of shapes that follow.
    for (const u32 word : {1u, 1u, 5u})
    {
        WriteStreamU32(stream, word);
    }
    for (const f32 place : {20.0f, 30.0f, 40.0f, 0.0f, 10.0f})
    {
        WriteStreamU32(stream, static_cast<u32>(VolumeKind::Sphere));
        WriteRecord(stream, VolumeSphere({place, 0, 0}, 1));
    }
    // A tree with two branches at each node has one inner node fewer than leaves, so five spheres
    // need 4. Another count makes the stream invalid.
    WriteStreamU32(stream, innerCount);
    // The bounds of the whole row: centres from 0 to 40 and a radius of 1 give -1 to 41 along x.
    for (const f32 end : {-1.0f, 41.0f, -1.0f, 1.0f, -1.0f, 1.0f})
    {
        WriteStreamF32(stream, end);
    }
    // How much of its length the row loses at one end, in 127ths, for each node's halves.
    const i8 nodes[4][6] = {
        {-60, 0, 0, 90, 0, 0}, {-58, 0, 0, 114, 0, 0}, {-103, 0, 0, 106, 0, 0}, {-105, 0, 0, 105, 0, 0}};
    WriteStreamBytes(stream, sizeof(nodes), nodes);
}

TEST(VolumeShapeSets, TreesFindTheSameShapes)
{
    MemoryStream stream;
    WriteSetWithTree(stream, 4);
    const std::vector<u8> written(stream.GetData().begin(), stream.GetData().end());
    stream.SetPosition(0);
    VolumeShapeSet set;
    ReadRecord(stream, set);
    ASSERT_FALSE(stream.HasFailed());
    EXPECT_EQ(WriteSet(set), written);
    for (f32 x = -3; x < 43; x += 0.25f)
    {
        // The distance to the nearest multiple of 10, where the centres are. At x = 10.75 it is
        // 0.75, which is inside; at 11 it is exactly 1, which is not.
        const f32 fromNearest = std::fabs(x - 10 * std::round(x / 10));
        EXPECT_EQ(set.ContainsPoint({x, 0, 0}), fromNearest < 1) << x;
    }
    EXPECT_FALSE(set.ContainsPoint({0, 2, 0}));
    // The tree's bounds have to move along with the spheres, or the search would turn away before
    // it reached them.
    set.Translate({0, 5, 0});
    EXPECT_TRUE(set.ContainsPoint({10, 5, 0}));

    MemoryStream damaged;
    // All the bytes of the four nodes are still written, so it is the count that makes reading
    // fail and not a stream that is too short.
    WriteSetWithTree(damaged, 3);
    damaged.SetPosition(0);
    ReadRecord(damaged, set);
    EXPECT_TRUE(damaged.HasFailed());
}

TEST(VolumeShapeSets, LargeSetsGetATree)
{
    RandomState random;
    for (const u32 count : {1u, 2u, 3u, 7u, 200u})
    {
        // The set without a tree gives the expected answers, and the same spheres go into both.
        VolumeShapeSet plain, sorted;
        for (u32 i = 0; i < count; ++i)
        {
            // Flat rows and piles as well: sides of boxes without a length can't move.
            const Vector3 centre{RandomFloatInRange(random, 0, 40),
                                 i % 2 ? 0 : RandomFloatInRange(random, 0, 3),
                                 count == 7 ? 0 : RandomFloatInRange(random, 0, 40)};
            // Every fifth sphere has no size, so the tree must also cope with leaves that are mere
            // points.
            const f32 radius = i % 5 ? RandomFloatInRange(random, 0, 2) : 0;
            plain.AddShape(new VolumeSphere(centre, radius));
            sorted.AddShape(new VolumeSphere(centre, radius));
        }
        ASSERT_TRUE(sorted.BuildTree());
        const std::vector<u8> written = WriteSet(sorted);
        MemoryStream stream(written.data(), static_cast<u32>(written.size()));
        VolumeShapeSet read;
        ReadRecord(stream, read);
        ASSERT_FALSE(stream.HasFailed());
        for (u32 i = 0; i < 5000; ++i)
        {
            const Vector3 corner{RandomFloatInRange(random, -1, 41),
                                 RandomFloatInRange(random, -1, 4),
                                 RandomFloatInRange(random, -1, 41)};
            const Bounds box{{corner.x, corner.x + 1}, {corner.y, corner.y + 1}, {corner.z, corner.z + 1}};
            // The set that was read answers here and the one that built its tree answers below, so
            // both must agree with the plain set.
            ASSERT_EQ(read.OverlapsBounds(box), plain.OverlapsBounds(box));
            ASSERT_EQ(sorted.ContainsPoint(corner), plain.ContainsPoint(corner));
        }
    }
    EXPECT_FALSE(VolumeShapeSet().BuildTree());
}
}
