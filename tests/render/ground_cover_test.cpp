#include "render/world/ground_cover.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

namespace Kovra
{
/// Returns ranges of one triangle each, with these numbers of plants.
static GroundCoverPatch MakePatch(std::initializer_list<u32> counts)
{
    GroundCoverPatch patch;
    for (const Vector3 &corner : {Vector3{0, 0, 0}, Vector3{4, 0, 0}, Vector3{0, 0, 4}})
    {
        patch.mPoints.GrowAndAppend({1, kWorldUp, corner});
    }
    patch.mStyles.GrowAndAppend({});
    GroundCoverMix mix = {};
    patch.mMixes.GrowAndAppend(mix);
    for (const u32 count : counts)
    {
        patch.mRanges.GrowAndAppend({.mFirstTriangle = patch.mTriangles.GetCount(), .mTriangleCount = 1});
        patch.mTriangles.GrowAndAppend({.mCount = count, .mSeed = 7, .mPoints = {0, 1, 2}});
    }
    EXPECT_TRUE(patch.mMade.ReserveArray(patch.mRanges.GetCount()));
    return patch;
}

TEST(GroundCover, GrowsTheSamePlantsEachTime)
{
    const GroundCoverPatch patch = MakePatch({5});
    std::vector<GroundCoverVertex> first(20), second(20);
    ASSERT_EQ(GenerateCoverRange(patch, patch.mRanges[0], first.data()), 20u);
    ASSERT_EQ(GenerateCoverRange(patch, patch.mRanges[0], second.data()), 20u);
    EXPECT_EQ(std::memcmp(first.data(), second.data(), 20 * sizeof(GroundCoverVertex)), 0);
    for (u32 i = 0; i < 20; ++i)
    {
        const GroundCoverVertex &vertex = first[i];
        EXPECT_EQ(vertex.mCorner, i % 4);
        EXPECT_EQ(vertex.mSwing, 7 + i / 4);
        EXPECT_GE(vertex.mFoot.x, -1e-5f);
        EXPECT_GE(vertex.mFoot.z, -1e-5f);
        EXPECT_LE(vertex.mFoot.x + vertex.mFoot.z, 4 + 1e-4f);
    }
}

TEST(GroundCover, TakesRoomOfWhatIsNoLongerSeen)
{
    constexpr u32 kHalf = kGroundCoverVertices / 8; // plants
    GroundCoverPatch patch = MakePatch({kHalf, kHalf / 2, kHalf / 2, kHalf / 4, 0, 3 * kHalf});
    EXPECT_TRUE(AllocateCoverRange(patch, 0, 1));
    EXPECT_TRUE(AllocateCoverRange(patch, 1, 5));
    EXPECT_TRUE(AllocateCoverRange(patch, 2, 5));
    EXPECT_FALSE(AllocateCoverRange(patch, 4, 5)); // nothing stands there
    EXPECT_FALSE(AllocateCoverRange(patch, 5, 5)); // more than there can be
    EXPECT_TRUE(AllocateCoverRange(patch, 3, 5));  // the first one has to go
    EXPECT_EQ(patch.mRanges[0].mVertexCount, 0u);
    EXPECT_EQ(patch.mRanges[3].mFirstVertex, 0u);
    EXPECT_FALSE(AllocateCoverRange(patch, 0, 5)); // all others may still be in a picture
    EXPECT_TRUE(AllocateCoverRange(patch, 0, 5 + kGroundCoverWait));
}
}
