#include "core/console/run.h"
#include "core/streams/primitives.h"
#include "core/threads/task_system.h"
#include "render/core/view.h"
#include "render/world/occlusion.h"
#include "render/world/visibility.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

#include <gtest/gtest.h>

namespace Kovra
{
namespace
{
/// A wall 10 m ahead, 8 m wide and 6 m high.
class OcclusionTest : public testing::Test
{
protected:
    void SetUp() override
    {
        InitConsole();
        InitVisibility();
        StartOcclusion();
        SetUpMainView();
        SetViewVerticalFov(1);
    }

    void TearDown() override
    {
        StopOcclusion();
        ShutdownConsole();
    }

    static void Load(ChunkFileWriter &file)
    {
        MemoryStream stream(file.Finish());
        ASSERT_TRUE(ReadChunks(stream, "occluders"));
        UpdateOcclusionBuffer();
    }

    static void LoadWall(Span<const u16> indices)
    {
        const Vector3 corners[] = {{-4, -3, 10}, {-4, 3, 10}, {4, 3, 10}, {4, -3, 10}};
        ChunkFileWriter file;
        WriteOccluderChunk(file, {corners, indices});
        Load(file);
    }

    static bool IsSeen(const Vector3 &c, f32 r = 0.5f, bool exact = true)
    {
        return IsBoxVisible({{c.x - r, c.x + r}, {c.y - r, c.y + r}, {c.z - r, c.z + r}}, false, exact);
    }
};

constexpr u16 kWall[] = {0, 1, 2, 3};
constexpr u16 kWallFromBehind[] = {3, 2, 1, 0};
constexpr u16 kHalfWall[] = {0, 1, 2, Occluders::kNoCorner}; // below the line from its upper left to its lower right

TEST_F(OcclusionTest, WallsHideWhatIsBehindThem)
{
    EXPECT_TRUE(IsSeen({0, 0, 20})) << "without occluders";
    LoadWall(kWall);
    EXPECT_FALSE(IsSeen({0, 0, 20}));
    EXPECT_FALSE(IsSeen({0, 0, 20}, 3)) << "a large one";
    EXPECT_TRUE(IsSeen({0, 0, 5}));
    EXPECT_TRUE(IsSeen({0, 0, 10})) << "in the wall";
    EXPECT_TRUE(IsSeen({8, 0, 20})) << "it looks out at the side";
    EXPECT_TRUE(IsSeen({20, 0, 20}));
    EXPECT_TRUE(IsSeen({0, 0, 0})) << "around the camera";
    SetViewPosition({0, 0, 9.5f}); // the wall goes on beyond the picture
    UpdateOcclusionBuffer();
    EXPECT_FALSE(IsSeen({0, 0, 20}));
    SetViewPosition({0, 0, 12});
    UpdateOcclusionBuffer();
    EXPECT_TRUE(IsSeen({0, 0, 20}));
}

TEST_F(OcclusionTest, OnlyTheFrontHidesAndThreeCornersAreATriangle)
{
    LoadWall(kWallFromBehind);
    EXPECT_TRUE(IsSeen({0, 0, 20}));
    LoadWall(kHalfWall);
    EXPECT_FALSE(IsSeen({-4, 3, 20}));
    EXPECT_TRUE(IsSeen({4, -3, 20}));
}

TEST_F(OcclusionTest, OlderAndDamagedFiles)
{
    ChunkFileWriter file;
    BeginChunk(file, ChunkCode("OCMH"), 0, 0);
    WriteStreamU32(file, 4);
    WriteStreamU32(file, 6);
    for (const f32 value : {-4, -3, 10, -4, 3, 10, 4, 3, 10, 4, -3, 10})
    {
        WriteStreamF32(file, value);
    }
    for (const u32 index : {0, 1, 2, 2, 3, 0})
    {
        WriteStreamU32(file, index);
    }
    EndChunk(file);
    Load(file);
    EXPECT_FALSE(IsSeen({0, 0, 20}));
    constexpr u16 kOutside[] = {0, 1, 2, 9};
    LoadWall(kOutside); // refused: the others stay
    EXPECT_FALSE(IsSeen({0, 0, 20}));
}
}
}
