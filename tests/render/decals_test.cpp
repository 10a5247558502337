#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "physics/collision/instance_meshes.h"
#include "physics/collision/static_world.h"
#include "render/decals/decal_clip.h"
#include "render/decals/decals.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

#include <gtest/gtest.h>

namespace Kovra
{
static f32 MeasureArea(const Vector3 (&triangle)[3], const DecalCorner *corners, u32 count)
{
    const auto getPlace = [&](const DecalCorner &corner)
    { return triangle[0] * corner.mShares[0] + triangle[1] * corner.mShares[1] + triangle[2] * corner.mShares[2]; };
    f32 area = 0;
    for (u32 i = 2; i < count; ++i)
    {
        const Vector3 first = getPlace(corners[0]);
        area += Length3(Cross3(getPlace(corners[i - 1]) - first, getPlace(corners[i]) - first)) / 2;
    }
    return area;
}

TEST(Decals, CoverWhatLiesInTheirBox)
{
    const DecalBox box = {{0, 0, 5}, Matrix3(), {0.5f, 0.25f, 0.1f}};
    struct Case
    {
        Vector3 mTriangle[3];
        f32 mArea;
    };
    const Case cases[] = {{{{-9, -9, 5}, {9, -9, 5}, {0, 9, 5}}, 0.5f},                         // all of it
                          {{{-0.1f, 0, 5}, {0.1f, 0, 5}, {0, 0.1f, 5}}, 0.01f},                 // small and whole
                          {{{0, -9, 5}, {9, -9, 5}, {0, 9, 5}}, 0.25f},                         // up to its edge
                          {{{-9, -9, 5.2f}, {9, -9, 5.2f}, {0, 9, 5.2f}}, 0},                   // too deep
                          {{{-9, -9, -4}, {9, -9, 14}, {0, 9, 5}}, 0.2f * 0.5f * 1.41421356f}}; // through it
    for (const Case &each : cases)
    {
        DecalCorner corners[kMaxDecalCorners];
        const u32 count = ClipToDecalBox(box, each.mTriangle, corners);
        EXPECT_NEAR(MeasureArea(each.mTriangle, corners, count), each.mArea, 0.0005f) << &each - cases;
        for (u32 i = 0; i < count; ++i)
        {
            EXPECT_TRUE(corners[i].mU > -0.0001f && corners[i].mU < 1.0001f);
            EXPECT_TRUE(corners[i].mV > -0.0001f && corners[i].mV < 1.0001f);
        }
    }
}

/// A floor, and marks that last for ten seconds.
class WorldDecals : public testing::Test
{
protected:
    void SetUp() override
    {
        InitFrameTimer();
        StartDecals();
        const StaticTriangleSource floor[] = {{{{{-50, 0, -50}, {50, 0, -50}, {50, 0, 50}}}},
                                              {{{{50, 0, 50}, {-50, 0, 50}, {-50, 0, -50}}}}};
        StaticWorld world;
        ASSERT_TRUE(BuildStaticWorld(world, floor));
        MemoryStream quads;
        WriteStaticCollisionQuads(world, quads);
        MemoryStream stream(quads.GetData());
        ASSERT_TRUE(ReadStaticCollisionQuads(stream));
        mUp = GetStaticTriangle(0).GetNormal();

        ChunkFileWriter file;
        const DecalTypeDesc type = {
            "holes", {.mFadeIn = 0, .mFadeOut = 2, .mLife = 8, .mSwaySpeed = {kPi, 0}, .mSwayAmount = {0.5f, 0.1f}}};
        const DecalPicture pictures[2];
        const DecalGroupDesc group = {"stone", "holes", pictures};
        WriteDecalChunk(file, {&type, 1}, {&group, 1});
        MemoryStream chunks(file.Finish());
        ASSERT_TRUE(ReadChunks(chunks, "decals"));
    }

    void TearDown() override
    {
        ShutdownDecals();
        FreeStaticCollisionQuads();
    }

    bool Place(const Vector3 &position, const Vector3 &normal)
    {
        DecalPlacement place = {.mPosition = position, .mNormal = normal, .mDirection = normal * -1.0f};
        return PickDecal(HashName("stone"), place.mDecal) && PlaceWorldDecal(place);
    }

    Vector3 mUp;
};

TEST_F(WorldDecals, StayForTheirTimeAndMakeRoom)
{
    Decal decal;
    EXPECT_FALSE(PickDecal(HashName("unknown"), decal));
    ASSERT_TRUE(PickDecal(HashName("stone"), decal));
    EXPECT_NEAR(GetSway(decal.mType, 0.5f).x, 0.5f, 0.0001f);
    EXPECT_NEAR(GetSway(decal.mType, 1).x, 0, 0.0001f);
    EXPECT_EQ(GetSway({.mSwayAmount = {1, 1}}, 1), Vector2()) << "it stands still";
    EXPECT_FALSE(Place({0, 3, 0}, mUp)); // nothing there
    EXPECT_FALSE(Place({0, 0, 0}, mUp * -1.0f));
    for (i32 i = 0; i < 700; ++i)
    {
        gFrameTimer.mScaledTime += 0.001f;
        ASSERT_TRUE(Place({f32(i % 40), 0, f32(i / 40)}, mUp));
    }
    EXPECT_EQ(GetWorldDecalCount(), 500u);
    gFrameTimer.mScaledTime += 9;
    UpdateDecals();
    EXPECT_EQ(GetWorldDecalCount(), 500u);
    gFrameTimer.mScaledTime += 2;
    UpdateDecals();
    EXPECT_EQ(GetWorldDecalCount(), 0u);
    ASSERT_TRUE(Place({0, 0, 0}, mUp));
    ClearDecals();
    EXPECT_EQ(GetWorldDecalCount(), 0u);
}

/// A stone with two copies in the level, one of them mirrored.
TEST_F(WorldDecals, StayOnWhatIsPlacedManyTimes)
{
    InstanceMeshCollision mesh;
    const Vector4 corners[] = {{-1, 0, -1, 0}, {1, 0, -1, 0}, {1, 0, 1, 0}, {-1, 0, 1, 0}};
    for (const Vector4 &corner : corners)
    {
        mesh.mVertices.GrowAndAppend(corner);
    }
    mesh.mQuads.GrowAndAppend({{0, 1, 2, 3}, 0});
    mesh.mFlags.GrowAndAppend(0);
    MeshInstance instances[2] = {};
    Bounds boxes[2];
    for (u32 i = 0; i < 2; ++i)
    {
        instances[i].mPosition = {f32(i) * 10, -5, 0};
        for (u32 axis = 0; axis < 3; ++axis)
        {
            instances[i].mRows[axis][axis] = FloatToHalf(i == 1 && axis == 0 ? -1.0f : 1.0f);
        }
        boxes[i].IncludePoint(instances[i].mPosition - Vector3{1, 1, 1});
        boxes[i].IncludePoint(instances[i].mPosition + Vector3{1, 1, 1});
    }
    WorldTree tree;
    ASSERT_TRUE(BuildWorldTree(tree, boxes));
    SetPlacedMeshes({&tree, instances, {&mesh, 1}});
    EXPECT_TRUE(Place({0.2f, -5, 0.2f}, mUp));
    EXPECT_TRUE(Place({10.2f, -5, 0.2f}, mUp));
    EXPECT_FALSE(Place({5, -5, 0}, mUp));
    SetPlacedMeshes({});
    EXPECT_FALSE(Place({0.2f, -5, 0.2f}, mUp));
}
}
