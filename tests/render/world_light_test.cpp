/*
 * Bakes light onto a small yard of points and tiles, and checks shadows, range, bounced colour,
 * lamp shares and leaks by reading floor points. A Yard is built first, sheet by sheet, and then
 * baked; the light ends up in its points. The floor's points come first in the array, which is
 * what lets GetLight turn metres into an index. Up is -y.
 */
#include "render/world/world_light.h"

#include "core/containers/dynamic_array.h"
#include "core/threads/task_system.h"

#include <vector>

#include <gtest/gtest.h>

namespace Kovra
{
namespace
{
/// A floor of 24 x 24 m round the origin, with a point at every metre, and sheets that stand on it or over it.
class Yard
{
public:
    // The floor has to be the first sheet, as GetLight counts from point 0. Its sides give the
    // normal (0, -1, 0), which is up.
    Yard() { AddSheet({-12, 0, -12}, {24, 0, 0}, {0, 0, 24}, kSide - 1); }

    /// Adds a sheet that faces side1 x side2.
    void AddSheet(const Vector3 &corner, const Vector3 &side1, const Vector3 &side2, u32 tiles = 1)
    {
        const Vector3 normal = Normalised(Cross3(side1, side2));
        const auto first = static_cast<u32>(mPoints.size());
        const u32 row = tiles + 1;
        for (u32 i = 0; i < row * row; ++i)
        {
            // Points run along side2 first and then step along side1, with tiles + 1 of them each
            // way.
            const Vector3 place = corner + (side1 * f32(i / row) + side2 * f32(i % row)) / f32(tiles);
            // The third value leads from the point towards the sheet's middle, shorter the more
            // points there are. At the floor's corner it is (12, 0, 12) / 625, about 2 cm each
            // way.
            mPoints.push_back({place, normal, (corner + (side1 + side2) / 2 - place) / f32(row * row), true});
            // The last row and the last column start no tile: the floor's 25 x 25 points make 24 x
            // 24 tiles.
            if (i / row < tiles && i % row < tiles)
            {
                const u32 point = first + i;
                mTiles.push_back({{point, point + row, point + row + 1, point + 1}, {0.5f, 0, 0}, false});
            }
        }
    }

    /// Adds a wall at x = 0.5, 4 m high, with both sides.
    void AddWall()
    {
        // The order of the sides makes this sheet face -x, towards the lamp, and the next one face
        // +x.
        AddSheet({0.4f, -4, -6}, {0, 0, 12}, {0, 4, 0}, 4);
        AddSheet({0.6f, -4, -6}, {0, 4, 0}, {0, 0, 12}, 4);
    }

    void Bake(const WorldMeshLight &light, LampShares *outShares = nullptr)
    {
        BakeWorldLight(mPoints, mTiles, light, outShares);
    }

    void TakeAway(const LampShares &shares)
    {
        for (const LampShare &share : shares)
        {
            mPoints[share.mPoint].mLight -= share.mLight;
        }
    }

    // Takes whole metres from -12 to 12, unchecked. The origin is point 12 * 25 + 12 = 312.
    Vector3 GetLight(i32 x, i32 z) const { return mPoints[u32(x + 12) * kSide + u32(z + 12)].mLight; }

private:
    static constexpr u32 kSide = 25;

    std::vector<WorldLightPoint> mPoints;
    std::vector<WorldLightTile> mTiles;
};

// It hangs 2 m above the floor at x = -2 and reaches 9 m. The floor at x = -11 is sqrt(81 + 4) =
// 9.2 m away, just too far.
constexpr BakedLamp kLamp[] = {{{-2, -2, 0}, {1, 1, 1}, 9}};
}

TEST(WorldLight, SunsAndLampsCastShadows)
{
    Yard yard;
    yard.AddWall();
    yard.Bake({.mSky = {}, .mGround = {}, .mLamps = kLamp});
    EXPECT_GT(yard.GetLight(-2, 0).x, 2 * yard.GetLight(-6, 0).x);
    EXPECT_GT(yard.GetLight(-6, 0).x, 0);
    EXPECT_EQ(yard.GetLight(2, 0).x, 0) << "behind the wall";
    EXPECT_EQ(yard.GetLight(-11, 0).x, 0) << "out of range";

    const BakedSun sun[] = {{{1, 1, 1}, Normalised({1, 1, 0})}};
    yard.Bake({.mSky = {}, .mGround = {}, .mSuns = sun});
    // The sun falls at 45 degrees towards +x, so flat ground gets cos 45 = 0.707. The wall's 4 m
    // throw a shadow to about x = 4.6: 6 is lit and 3 is dark.
    EXPECT_NEAR(yard.GetLight(6, 0).x, 0.707f, 0.02f);
    EXPECT_EQ(yard.GetLight(3, 0).x, 0);
}

TEST(WorldLight, OfASunThatThePictureDrawsOnlyWhatWallsPassOnIsBaked)
{
    Yard yard;
    yard.AddWall();
    const BakedSun sun[] = {{.mColour = {1, 1, 1}, .mDirection = Normalised({1, 1, 0}), .mOnlyBounced = true}};
    yard.Bake({.mSky = {}, .mGround = {}, .mBounces = 1, .mSuns = sun});
    // The sun lights this place directly, but that part is left out of the bake, and a single
    // bounce has no lit wall to come from here.
    EXPECT_EQ(yard.GetLight(6, 0).x, 0) << "in the sun, behind the wall";
    EXPECT_GT(yard.GetLight(-1, 0).x, 0.01f) << "beside its bright side";
    EXPECT_LT(yard.GetLight(-1, 0).x, 0.5f);
}

TEST(WorldLight, AWallPassesOnItsOwnColourWhateverTheNumberOfWorkers)
{
    Yard yard;
    yard.AddWall();
    const WorldMeshLight light = {.mSky = {}, .mGround = {}, .mBounces = 1, .mLamps = kLamp};
    yard.Bake(light);
    const Vector3 alone = yard.GetLight(-1, 0);
    // The lamp is white and the tiles pass on red alone, so red above green is light that has
    // bounced.
    EXPECT_GT(alone.x, alone.y * 1.02f);

    InitTaskSystem();
    yard.Bake(light);
    ShutdownTaskSystem();
    // The comparison is exact: sharing the work among threads must not change even the last bit.
    EXPECT_EQ(yard.GetLight(-1, 0), alone);
}

TEST(WorldLight, ALampThatGoesOutLeavesWhatTheOthersGive)
{
    // Only the first lamp is marked with true, so only its share is recorded and shares[1] stays
    // empty.
    const BakedLamp lamps[] = {{{-2, -2, 0}, {0.2f, 0.2f, 0.2f}, 9, true}, {{-5, -1, 3}, {0.2f, 0.1f, 0}, 9}};
    WorldMeshLight light = {.mBounces = 2, .mLamps = lamps};
    Yard yard, without;
    yard.AddWall();
    without.AddWall();
    LampShares shares[2];
    yard.Bake(light, shares);
    EXPECT_TRUE(shares[1].IsEmpty());
    const Vector3 before = yard.GetLight(-2, 0);
    yard.TakeAway(shares[0]);
    light.mLamps = {lamps + 1, 1};
    without.Bake(light);
    for (i32 x = -12; x <= 12; x += 2)
    {
        EXPECT_LT(Length3(yard.GetLight(x, 0) - without.GetLight(x, 0)), 0.002f) << x;
    }
    // Guards against a share that is nearly nothing, which the loop above might let through.
    EXPECT_GT(before.x, yard.GetLight(-2, 0).x + 0.05f);
}

TEST(WorldLight, DarknessDoesNotLeakFromUnderASolid)
{
    Yard yard;
    // It covers the floor's point at the origin but none of its neighbours, 1 m away. That hidden
    // point has to be as bright as they are, or its darkness would show on the floor round the
    // slab.
    yard.AddSheet({-0.4f, -0.05f, -0.4f}, {0.8f, 0, 0}, {0, 0, 0.8f}); // the top of a slab
    yard.Bake({});
    EXPECT_NEAR(yard.GetLight(0, 0).z, yard.GetLight(1, 0).z, 0.02f);
    EXPECT_GT(yard.GetLight(0, 0).z, 0.5f);
}
}
