#include "core/time/frame_timer.h"
#include "entity/messages/entity_message.h"
#include "game/cameras/bulletcam/bullet_cam_frequency.h"
#include "game/cameras/bulletcam/flight_model.h"
#include "game/cameras/bulletcam/path_segments.h"
#include "game/cameras/bulletcam/shot_messages.h"
#include "game/weapons/shot_score.h"

#include <cmath>
#include <gtest/gtest.h>

namespace Kovra
{
TEST(BulletCam, FliesThroughThePointsAndSwingsAroundThem)
{
    BulletPathSegment path[4];
    path[1].mPoint = {0, 0, 14}; // too near to matter
    path[2].mPoint = {0, 0, 40};
    path[3].mPoint = {0, 0, 50}; // the end always counts
    EXPECT_NEAR(SetFlight({path, 4}, 0, 3), 50, 0.1f);
    EXPECT_EQ(GetBulletPosition(-5), path[0].mPoint);
    EXPECT_NEAR(GetBulletPosition(25).z, 25, 0.1f);
    EXPECT_NEAR(GetBulletPosition(99).z, 50, 0.1f);

    SetStageWobble({.mFirstRadius = 2, .mLastRadius = 4, .mFirstAngle = kPi / 2, .mLastAngle = kPi / 2}, 50);
    for (const f32 distance : {0.0f, 25.0f, 49.9f})
    {
        EXPECT_NEAR(Length3(GetBulletPosition(distance, true) - GetBulletPosition(distance)), 2 + distance / 25, 0.02f);
    }
    EXPECT_EQ(SetFlight({path, 1}, 0, 0), 0);
}

TEST(BulletCam, EachOneMakesTheNextRarer)
{
    BulletCamFrequency frequency;
    frequency.Update(0);
    EXPECT_EQ(frequency.GetBulletCamScoreMultiplier(), 1);
    frequency.UpdateBulletCamFrequency(600);
    EXPECT_FLOAT_EQ(frequency.GetBulletCamScoreMultiplier(), 0.5f);
    frequency.Update(10);
    EXPECT_FLOAT_EQ(frequency.GetBulletCamScoreMultiplier(), 0.625f);
    frequency.Update(10);
    EXPECT_EQ(frequency.GetBulletCamScoreMultiplier(), 1);

    frequency.UpdateBulletCamFrequency(600);
    frequency.UpdateBulletCamFrequency(600);
    EXPECT_FLOAT_EQ(frequency.GetBulletCamScoreMultiplier(), 0.25f);
    frequency.Update(39);
    EXPECT_LT(frequency.GetBulletCamScoreMultiplier(), 1);
    frequency.Update(1);
    EXPECT_EQ(frequency.GetBulletCamScoreMultiplier(), 1);
}

TEST(BulletCam, FarHitsAreWorthMore)
{
    constexpr f32 kTable[][2] = {{0, 1}, {50, 1}, {75, 10.5f}, {125, 30}, {200, 100}, {900, 100}};
    for (const f32(&row)[2] : kTable)
    {
        EXPECT_FLOAT_EQ(GetDistanceScore(row[0]), row[1]) << row[0];
    }
}

TEST(BulletCam, MessagesWaitForTheirBullet)
{
    OpenMessagePool();
    constexpr i32 kHeld = 4, kOther = 5;
    for (u32 segment = 1; segment <= 3; ++segment)
    {
        QueueShotMessage(CreateEntityMessage(MessageId::Activate), 0.1f, segment, kHeld);
    }
    QueueShotMessage(CreateEntityMessage(MessageId::Activate), 0.1f, 1, kOther);
    gFrameTimer.mScaledFrameTime = 0.06f;
    TickShotMessages(kHeld);
    EXPECT_EQ(CountShotMessages(kOther), 1u);
    TickShotMessages(kHeld);
    EXPECT_EQ(CountShotMessages(kOther), 0u);
    EXPECT_EQ(CountShotMessages(kHeld), 3u);
    ReleaseShotMessages(2, kHeld);
    EXPECT_EQ(CountShotMessages(kHeld), 1u);
    RemoveShotMessages(MessageId::Activate, kHeld, 2);
    EXPECT_EQ(CountShotMessages(kHeld), 1u);
    TickShotMessages(kNoShot);
    EXPECT_EQ(CountShotMessages(kHeld), 0u);
    EXPECT_EQ(GetMessagesInUse(), 0u);
    gFrameTimer.mScaledFrameTime = 0;
    CloseMessagePool();
}
}
