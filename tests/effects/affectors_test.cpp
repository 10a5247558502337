#include "core/time/frame_timer.h"
#include "effects/world/affectors.h"

#include <gtest/gtest.h>

namespace Kovra
{
TEST(Affectors, AddUpTheirWindsAndDriveTheClock)
{
    ResetAffectorPools();
    const i32 west = AllocateWindAffector(), north = AllocateWindAffector();
    SetWindVector(west, {2, 0, 0});
    SetWindVector(north, {0, 0, 3});
    SetWindRange(west, {{0, 4}, {0, 0}, {0, 0}});
    SetWindRange(north, {{-1, 0}, {0, 0}, {0, 5}});
    SumWinds();
    EXPECT_TRUE((GetAffectorState().mWind == Vector3{2, 0, 3}));
    EXPECT_EQ(GetAffectorState().mWindRange.x.mMin, -1);
    EXPECT_EQ(GetAffectorState().mWindRange.z.mMax, 5);
    FreeWindAffector(north);
    SumWinds();
    EXPECT_TRUE((GetAffectorState().mWind == Vector3{2, 0, 0}));

    gFrameTimer.mScaledFrameTime = 0.5f;
    UpdateAffectorStatistics();
    EXPECT_EQ(GetAffectorState().mClock, 0.5f);
    gGlobalAffectors.GetPoolItem(gGlobalAffectors.AcquirePoolIndex())->mRate = 3;
    UpdateAffectorStatistics();
    EXPECT_EQ(GetAffectorState().mClock, 2);

    for (const f32 x : {0.0f, 1.5f, 3.0f, 9.0f})
    {
        gSphereAffectors.GetPoolItem(gSphereAffectors.AcquirePoolIndex())->mCentre = {x, 0, 0};
    }
    const SphereAffector *found[2];
    const Bounds box = {{0.2f, 2.2f}, {0, 1}, {0, 1}};
    EXPECT_EQ(QuerySphereAffectors(box, found), 2u);
    const SphereAffector *all[8];
    EXPECT_EQ(QuerySphereAffectors(box, all), 3u);
    SetLevelWind({0, 0, 3});
    ResetAffectorPools();
    EXPECT_EQ(GetAffectorState().mWindRange.z.mMax, 0);
    SumWinds();
    EXPECT_TRUE(GetAffectorState().mWind == Vector3()) << "the next world has a wind of its own, or none";
}
}
