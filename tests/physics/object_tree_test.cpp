/*
 * Checks ray casts and box searches over registered objects, the shapes that answer the rays, the
 * search for ground, and the cache of boxes that seldom move. Objects register themselves on
 * construction, and queries find them through a shared tree. That tree goes by the frame counter,
 * which tests advance after moving objects, or call NoteObjectsMoved within a frame. The main test
 * holds every cast against a loop over all objects; the others use places worked out by hand. The
 * y axis points down.
 */
#include "physics/collision/object_tree.h"

#include "core/time/frame_timer.h"
#include "physics/collision/collision_mesh.h"
#include "physics/collision/collision_shape.h"
#include "physics/collision/ray_cast.h"
#include "physics/collision/still_boxes.h"
#include "shape_distance.h"
#include "test_world.h"

#include <memory>

namespace Kovra
{
namespace
{
class TestObject final : public CollidableObject
{
public:
    TestObject(EntityId entity, const OrientedBox &box)
        : mEntity(entity), mBox(box), mShape({{-box.mHalfExtents.x, box.mHalfExtents.x},
                                              {-box.mHalfExtents.y, box.mHalfExtents.y},
                                              {-box.mHalfExtents.z, box.mHalfExtents.z}})
    {
        AddCollidableObject(this);
    }
    ~TestObject() { RemoveCollidableObject(this); }

    EntityId GetRayEntity() const override { return mEntity; }
    u16 GetRayKind() const override { return u16(mEntity % 3); }
    Bounds GetRayBounds() const override
    {
        // A cube around the bounding sphere holds the box however it is turned.
        const f32 radius = mShape.GetBoundingRadius(); // what a coarse ray may hit
        return GetOrientedBoxBounds({{radius, radius, radius}, mBox.mCentre, {}});
    }
    bool RayTest(const RayQuery &query, RayHit &hit) override
    {
        // Counted before the test, so that misses count too; the sum tells how well the tree
        // narrows down its candidates.
        ++mQuestions;
        if (!mShape.RayTest(query, StoreMatrix3Transposed(mBox.mAxes), mBox.mCentre, hit))
        {
            return false;
        }
        hit.mEntity = mEntity;
        return true;
    }

    EntityId mEntity;
    OrientedBox mBox;
    EntityCollisionShape mShape;
    u32 mQuestions = 0;
};

using Objects = std::vector<std::unique_ptr<TestObject>>;
}

// The slow answer that CastRay must match. One hit is handed from the world to each object in
// turn, so each has to beat the nearest so far. Looking at the first entry of a filter is enough,
// since the test below passes at most one.
static RayHit HitByLoop(const Objects &objects, const RayQuery &query, const RayFilter &filter)
{
    RayHit hit;
    RayTestStaticWorld(query, hit);
    for (const auto &object : objects)
    {
        const bool isExcluded = !filter.mExcludedKinds.IsEmpty() && filter.mExcludedKinds[0] == object->GetRayKind();
        const bool isOut = !filter.mExcludedEntities.IsEmpty() && filter.mExcludedEntities[0] == object->mEntity;
        if (object->mEntity != query.mIgnoredEntity && !isExcluded && !isOut)
        {
            object->RayTest(query, hit);
        }
    }
    return hit;
}

// Objects come, go and move while rays are cast.
TEST(ObjectTree, RaysAgreeWithALoopOverAllObjects)
{
    RandomState random;
    Triangles triangles;
    for (u32 i = 0; i < 100; ++i)
    {
        triangles.push_back({MakeRandomTriangle(random, 20, 2), 1, 0});
    }
    LoadTestWorld(triangles);
    Objects objects;
    u32 hits = 0, worldHits = 0, questions = 0, rays = 0;
    for (u32 frame = 0; frame < 300; ++frame)
    {
        // Objects have just been made or are about to move, and a new frame number lets the tree
        // take in their places.
        ++gFrameTimer.mFrameCounter;
        for (const auto &object : objects)
        {
            object->mBox.mCentre += RandomUnitVector(random);
        }
        for (u32 i = 0; i < 40; ++i)
        {
            // Frame 0 adds an object before its first ray, and objects are removed only while
            // there are more than 20. So the list is never empty where objects[0] and the modulo
            // by its size are used.
            if (i % 10 == 0 && (objects.size() < 60 || frame % 8 < 4) && frame % 3 == 0)
            {
                // i stays below 40, so no two objects get the same id.
                objects.push_back(std::make_unique<TestObject>(1000 + frame * 100 + i, MakeRandomBox(random, 20)));
            }
            else if (i % 10 == 5 && objects.size() > 20 && frame % 3 == 0)
            {
                objects.erase(objects.begin() + RandomIntInRange(random, 0, i32(objects.size()) - 1));
            }
            RayQuery query;
            query.mStart = RandomUnitVector(random) * RandomFloatInRange(random, 0, 25);
            query.mDirection = RandomUnitVector(random);
            query.mLength = 40;
            query.mIgnoredEntity = objects[i % objects.size()]->mEntity;
            query.mDetail = RayDetail(i % 3);
            const u16 kind = u16(i % 3);
            RayFilter filter;
            filter.mExcludedKinds = i % 4 == 1 ? Span<const u16>(&kind, 1) : Span<const u16>();
            // The bool serves as the length of the span: one entry for every fourth ray, none for
            // the others.
            filter.mExcludedEntities = {&objects[0]->mEntity, i % 4 == 2};
            const RayHit expected = HitByLoop(objects, query, filter);
            for (const auto &object : objects)
            {
                // The loop has asked every object as well, so the counts are cleared before the
                // cast that is to be measured.
                object->mQuestions = 0;
            }
            RayHit hit;
            ASSERT_EQ(CastRay(query, hit, filter), expected.HitSomething());
            ASSERT_EQ(hit.mDistance, expected.mDistance);
            ASSERT_TRUE(hit.mEntity == expected.mEntity || hit.mDistance == 0); // from inside several
            // In the loop's hit, mHitWorld may remain from a wall when an object in front of it
            // was found later. It counts only if no entity was hit.
            ASSERT_EQ(hit.mHitWorld, expected.mHitWorld && expected.mEntity == kNoEntity);
            hits += hit.mEntity != kNoEntity;
            worldHits += hit.mHitWorld;
            ++rays;
            for (const auto &object : objects)
            {
                questions += object->mQuestions;
            }
        }
    }
    EXPECT_GT(hits, 1000u);
    EXPECT_GT(worldHits, 500u);
    // That is 96000 questions for 12000 rays, where asking some 60 objects each time would take
    // about 720000.
    EXPECT_LT(questions, 8 * rays); // of some 60 objects
}

TEST(ObjectTree, RaysFindWhatMovedSinceTheFramesFirstOne)
{
    LoadTestWorld({});
    TestObject object(1000, {{0.2f, 0.2f, 0.2f}, {}, {}});
    const TestObject other(1001, {{0.2f, 0.2f, 0.2f}, {50, 0, 0}, {}});
    const auto isHitAt = [](f32 x)
    {
        RayQuery query;
        query.mStart = {x, 0, -5};
        RayHit hit;
        return CastRay(query, hit);
    };
    ++gFrameTimer.mFrameCounter;
    // The frame's first ray, after which the tree knows the places of this frame.
    EXPECT_TRUE(isHitAt(0));
    object.mBox.mCentre.x = 0.6f; // as far as somebody runs in a frame, and more
    // The box now reaches from 0.4 to 0.8, while its bounds at the first ray ended at about 0.35.
    // The ray must find it though nobody gave notice.
    EXPECT_TRUE(isHitAt(0.75f));
    object.mBox.mCentre.x = 20;
    // A jump this far within a frame has to be announced before the next ray.
    NoteObjectsMoved();
    EXPECT_TRUE(isHitAt(20));
}

TEST(ObjectTree, ShapesAnswerAsBoxSphereOrTriangles)
{
    // A pyramid's side inside its box.
    CollisionMesh mesh;
    ASSERT_TRUE(mesh.mQuads.ReserveArray(1) && mesh.mVertices.ReserveArray(3));
    // kNoCorner in place of the fourth corner makes the quad a triangle.
    mesh.mQuads.AppendToArray({{0, 1, 2, CollisionMesh::Quad::kNoCorner}});
    for (const Vector4 &corner : {Vector4{-1, 0, -1}, Vector4{1, 0, -1}, Vector4{0, -2, 1}})
    {
        mesh.mVertices.AppendToArray(corner);
        mesh.mBounds.IncludePoint(corner);
    }
    mesh.mDefaultFlags = 0x20;
    mesh.mDefaultSurface = 77;
    ASSERT_TRUE(BuildCollisionMeshTree(mesh));
    const EntityCollisionShape shape(mesh);
    const Matrix3 turned = MatrixFromEulerAngles({0, kPi / 2, 0}); // its forward axis looks along +x
    RayQuery query;
    query.mStart = {0, -0.5f, 0};
    query.mDirection = {1, 0, 0};
    const Vector3 position{10, 0, 0};
    // In the order of RayDetail: triangles, box, sphere. At y -0.5 the slope lies at z -0.5, which
    // the turn makes x 9.5. The box begins 1 before its centre, at 9. The sphere has radius
    // sqrt(3) around y -1, so the ray passes 0.5 off its centre.
    const f32 expected[] = {9.5f, 9, 10 - std::sqrt(3 - 0.25f)};
    for (u32 i = 0; i < 3; ++i)
    {
        query.mDetail = RayDetail(i);
        RayHit hit;
        ASSERT_TRUE(shape.RayTest(query, turned, position, hit));
        EXPECT_NEAR(hit.mDistance, expected[i], 1e-4f);
        EXPECT_EQ(hit.mSurface, 77u);
        EXPECT_LT(hit.mNormal.x, 0);
        // A hit that already holds a nearer distance must not be replaced, even by 0.01.
        RayHit nearer(expected[i] - 0.01f);
        EXPECT_FALSE(shape.RayTest(query, turned, position, nearer));
        query.mExcludeMask = 0x20;
        EXPECT_FALSE(shape.RayTest(query, turned, position, hit));
        // Shares no bit with the mesh's flags, 0x20, so the next detail is hit again.
        query.mExcludeMask = 8;
    }

    const EntityCollisionShape flat(Bounds{{-1, 1}, {0, 0}, {-1, 1}});
    // A box without height is given 0.001 of it, and half of that enters the radius. The ray below
    // starts in the middle of this thin layer.
    EXPECT_FLOAT_EQ(flat.GetBounds().y.mMax, 0.001f);
    EXPECT_FLOAT_EQ(flat.GetBoundingRadius(), std::sqrt(2 + 0.0005f * 0.0005f));
    RayHit inside;
    query.mStart = {0, 0.0005f, 0};
    query.mDetail = RayDetail::Boxes;
    EXPECT_TRUE(flat.RayTest(query, {}, {}, inside));
    EXPECT_TRUE(inside.mStartsInside && inside.mDistance == 0);
}

TEST(ObjectTree, GroundIsFoundALittleAboveAndWellBelow)
{
    Triangles triangles;
    AddFloor(triangles, {-5, 0, -5}, 2, 5);
    LoadTestWorld(triangles);
    // The floor is at y 0. From 2.3 above it is found, from 2.5 no longer, and then the point
    // comes back unchanged. A point slightly under the floor is lifted onto it: 0.05 deep still
    // works, 0.15 doesn't.
    EXPECT_NEAR(FindGroundBelow({1, -2.3f, 1}).y, 0, 1e-5f);
    EXPECT_EQ(FindGroundBelow({1, -2.5f, 1}).y, -2.5f);
    EXPECT_NEAR(FindGroundBelow({1, 0.05f, 1}).y, 0, 1e-5f);
    EXPECT_EQ(FindGroundBelow({1, 0.15f, 1}).y, 0.15f);

    // A ball of lead, thrown down: half a second to the floor, and half of its speed up again.
    Vector3 position{0, -1, 0}, velocity{1, 2, 0};
    EXPECT_TRUE(MovePointWithBounce(position, velocity, 0.5f, 1));
    EXPECT_EQ(velocity.y, -1);
    EXPECT_NEAR(position.x, 1, 0.02f);
    EXPECT_NEAR(position.y, -0.5f, 0.02f);
    EXPECT_FALSE(MovePointWithBounce(position, velocity, 0.5f, 1));
    // Rising at 1 for a whole second from -0.5, it touches nothing and keeps its speed.
    EXPECT_NEAR(position.y, -1.5f, 0.02f);
}

TEST(ObjectTree, TurnedBoxFindsOnlyWhatItMeets)
{
    const Vector3 half{0.5f, 0.5f, 0.5f};
    const TestObject nameless(kNoEntity, {half, {-5, 0, 0}, {}}), named(1000, {half, {5, 0, 0}, {}});
    const TestObject beside(1001, {half, {0, 4, 0}, {}});
    ++gFrameTimer.mFrameCounter;
    DynamicArray<CollidableObject *> found;
    CollectTreeLeaves(found, {{6, 1, 1}, {}, {}});
    EXPECT_EQ(found.GetCount(), 2u);
    // Both outer boxes are met, but one has no entity, so the owner must come from the other.
    EXPECT_EQ(FindTreeLeafOwner({{6, 1, 1}, {}, {}}), 1000u);

    const f32 root = std::sqrt(0.5f);
    // A long box along the diagonal of x and y. The objects lie about 3.5 and 2.8 off its axis,
    // too far for its half width of 0.5, so only a test against the turned box itself can rule
    // them out.
    const OrientedBox slanted{{9, 0.5f, 0.5f}, {}, {{{root, root, 0, 0}, {-root, root, 0, 0}, {0, 0, 1, 0}}}};
    CollectTreeLeaves(found, slanted); // its bounds hold all three
    EXPECT_EQ(found.GetCount(), 0u);
    EXPECT_EQ(FindTreeLeafOwner(slanted), kNoEntity);
}

TEST(StillBoxes, AreAskedAfterAChangeAndNowAndThen)
{
    constexpr u32 kCount = 320, kRunner = 5;
    gStillClass = 83;
    std::vector<f32> places(kCount);
    std::vector<u32> questions(kCount);
    StillBoxes boxes;
    const auto refresh = [&]
    {
        const auto ask = [&](u32 place)
        {
            ++questions[place];
            return Bounds{{places[place], places[place] + 1}, {0, 1}, {0, 1}};
        };
        // Place 5 is of another class than gStillClass and so is looked at on each refresh, while
        // the rest count as still.
        return boxes.Refresh(
            kCount, [](u32 place) { return u16(place == kRunner ? 4 : 83); }, ask);
    };
    EXPECT_TRUE(refresh());
    // Nothing has moved, so the refresh must report no change.
    EXPECT_FALSE(refresh());
    places[kRunner] = 3;
    EXPECT_TRUE(refresh());
    EXPECT_EQ(boxes.GetBoxes().mData[kRunner].x.mMin, 3);
    places[200] = 9;
    // Without this call the move of a still box could go unnoticed for a while, as the part below
    // shows.
    NoteStillObjectsMoved();
    EXPECT_TRUE(refresh());
    EXPECT_EQ(boxes.GetBoxes().mData[200].x.mMin, 9);

    // Nobody says that this one has moved.
    places[100] = 7;
    const u32 before = questions[100];
    for (u32 frame = 0; frame < 32; ++frame)
    {
        refresh();
    }
    EXPECT_EQ(boxes.GetBoxes().mData[100].x.mMin, 7);
    // Within 32 refreshes the move must be found, yet with two questions at most, so still boxes
    // are asked by turns and not each time.
    EXPECT_LE(questions[100], before + 2);
    // The class is global, so it is put back to 0 for whatever runs next.
    gStillClass = 0;
}
}
