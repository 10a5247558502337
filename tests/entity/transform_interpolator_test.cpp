#include "entity/core/transform_interpolator.h"

#include "core/time/frame_timer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
/// A guest's lorry stops for a moment when a message is lost. Then it must catch up evenly, or its riders shake.
TEST(TransformInterpolator, CatchesUpEvenlyAfterALostSample)
{
    constexpr f32 kFrame = 1.0f / 30, kSpeed = 11; // seconds, metres a second
    constexpr i32 kFramesBetween = 3, kLost = 20;
    const f32 clock = gFrameTimer.mGameClock;
    TransformInterpolator lorry;
    f32 place = 0, step = 0, largestChange = 0;
    for (i32 frame = 0; frame < 150; ++frame)
    {
        gFrameTimer.mGameClock = static_cast<f32>(frame) * kFrame;
        if (frame % kFramesBetween == 0 && frame / kFramesBetween != kLost)
        {
            lorry.AddSample({0, 0, kSpeed * gFrameTimer.mGameClock}, {}, gFrameTimer.mGameClock);
        }
        Vector3 position, velocity;
        Quaternion rotation;
        ASSERT_TRUE(lorry.GetShownTransform(position, rotation, velocity));
        const f32 change = std::fabs(position.z - place - step);
        largestChange = frame > (kLost + 2) * kFramesBetween ? std::max(largestChange, change) : 0;
        step = position.z - place;
        place = position.z;
    }
    gFrameTimer.mGameClock = clock;
    EXPECT_GT(place, kSpeed * 4.5f);
    EXPECT_LT(largestChange, 0.12f); // metres from one frame to the next
}

/// Its riders would slide on its bed otherwise.
TEST(TransformInterpolator, VehiclesDriveOnEvenlyWhileMessagesAreMissing)
{
    constexpr f32 kFrame = 1.0f / 30, kSpeed = 11; // seconds, metres a second
    constexpr i32 kFramesBetween = 3, kLost = 20, kBreakBegins = 40, kBreakEnds = 45;
    const f32 clock = gFrameTimer.mGameClock, scaled = gFrameTimer.mScaledTime;
    TransformInterpolator lorry;
    f32 place = 0, shortest = kSpeed, longest = 0;
    for (i32 frame = 0; frame < 210; ++frame)
    {
        gFrameTimer.mGameClock = gFrameTimer.mScaledTime = static_cast<f32>(frame) * kFrame;
        const i32 sample = frame / kFramesBetween;
        if (frame % kFramesBetween == 0 && sample != kLost && (sample < kBreakBegins || sample >= kBreakEnds))
        {
            lorry.AddSample({0, 0, kSpeed * gFrameTimer.mGameClock}, {}, gFrameTimer.mGameClock);
            lorry.DriveOn(kSpeed);
        }
        Vector3 position, velocity;
        Quaternion rotation;
        ASSERT_TRUE(lorry.GetShownTransform(position, rotation, velocity));
        const f32 step = position.z - std::exchange(place, position.z);
        shortest = frame > 30 ? std::min(shortest, step) : shortest;
        longest = frame > 30 ? std::max(longest, step) : longest;
    }
    gFrameTimer.mGameClock += 10; // a pause
    Vector3 position, velocity;
    Quaternion rotation;
    ASSERT_TRUE(lorry.GetShownTransform(position, rotation, velocity));
    EXPECT_LT(position.z - place, 0.5f) << "it stands in a pause";
    gFrameTimer.mGameClock = clock;
    gFrameTimer.mScaledTime = scaled;
    EXPECT_GT(shortest, 0.8f * kSpeed * kFrame);
    EXPECT_LT(longest, 1.2f * kSpeed * kFrame);
}

/// A lorry is in a bend, or brakes, while messages are missing. What was shown wrong is corrected without a jolt.
TEST(TransformInterpolator, VehiclesTurnAndStopEvenlyAfterABreak)
{
    constexpr f32 kFrame = 1.0f / 30, kTurnSpeed = 0.3f,
                  kBrakes = 3; // seconds, radians a second, metres a second squared
    constexpr i32 kFramesBetween = 3, kBreakBegins = 60, kBreakEnds = 75;
    const f32 clock = gFrameTimer.mGameClock, scaled = gFrameTimer.mScaledTime;
    TransformInterpolator lorry;
    Vector3 ahead{0, 0, 1};
    f32 place = 0, furthestBack = 0, widestTurn = 0;
    for (i32 frame = 0; frame < 150; ++frame)
    {
        const f32 now = gFrameTimer.mGameClock = gFrameTimer.mScaledTime = static_cast<f32>(frame) * kFrame;
        if (frame % kFramesBetween == 0 && (frame < kBreakBegins || frame >= kBreakEnds))
        {
            const f32 speed = std::max(kBrakes * (2.6f - now), 0.0f);
            const f32 left = speed * speed / (2 * kBrakes); // metres until it stands
            const f32 turn = kTurnSpeed * std::min(now, 2.3f);
            lorry.AddSample({0, 0, 20 - left}, QuaternionFromAxisAngle({0, 1, 0}, turn), now);
            lorry.DriveOn(speed, true);
        }
        Vector3 position, velocity;
        Quaternion rotation;
        ASSERT_TRUE(lorry.GetShownTransform(position, rotation, velocity));
        const Vector3 before = std::exchange(ahead, RotateVector3ByQuaternion(rotation, {0, 0, 1}));
        const f32 step = position.z - std::exchange(place, position.z);
        furthestBack = frame > 0 ? std::min(furthestBack, step) : 0;
        widestTurn = std::max(widestTurn, Length3(ahead - before));
    }
    gFrameTimer.mGameClock = clock;
    gFrameTimer.mScaledTime = scaled;
    EXPECT_NEAR(place, 20, 0.01f);
    EXPECT_NEAR(std::atan2(ahead.x, ahead.z), kTurnSpeed * 2.3f, 0.01f);
    EXPECT_GT(furthestBack, -0.1f); // metres from one frame to the next
    EXPECT_LT(widestTurn, 2 * kTurnSpeed * kFrame);
}
}
