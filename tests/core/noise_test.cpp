/*
 * Checks the noise functions against themselves: the slopes they report must match slopes measured
 * from nearby values, and the value range must be plausible. A rotation shaken by noise must leave
 * the orientation alone until it is switched on. Both tests build the noise tables first.
 */
#include "core/maths/noise.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace Kovra
{
TEST(Noise, IsSmoothAndItsSlopesAreRight)
{
    InitNoiseTables();
    constexpr f32 kStep = 0.005f;
    f32 most = 0;
    for (f32 x = -19.9f; x < 20; x += 0.37f)
    {
        const f32 y = 0.7f * x + 3;
        f32 slope;
        const f32 value = Noise1(x, &slope);
        EXPECT_NEAR(slope, (Noise1(x + kStep) - Noise1(x - kStep)) / (2 * kStep), 0.03f) << x;
        Vector2 slopes;
        Noise2(x, y, &slopes);
        EXPECT_NEAR(slopes.x, (Noise2(x + kStep, y) - Noise2(x - kStep, y)) / (2 * kStep), 0.03f) << x;
        EXPECT_NEAR(slopes.y, (Noise2(x, y + kStep) - Noise2(x, y - kStep)) / (2 * kStep), 0.03f) << x;
        // The shifts are multiples of 16, so equal values show that the three-dimensional noise
        // repeats without a seam.
        EXPECT_NEAR(Noise3({x, y, x}), Noise3({x + 16, y - 16, x + 32}), 0.005f) << x;
        most = std::max(most, std::abs(value));
    }
    EXPECT_GT(most, 0.2f);
    EXPECT_LT(most, 1);
}

TEST(Noise, ShakesOnlyWhenItIsOn)
{
    InitNoiseTables();
    Matrix3 orientation;
    NoiseRotation noise = {.mFrequency = 3, .mAngles = {0.1f, 0.1f, 0.1f}};
    f32 phase = 0;
    NoiseRotate(noise, 0.4f, 1, phase, orientation);
    EXPECT_TRUE(Matrix3x3NearlyEqual(orientation, {}, 1e-6f));
    noise.mIsOn = true;
    NoiseRotate(noise, 0.4f, 1, phase, orientation);
    EXPECT_FALSE(Matrix3x3NearlyEqual(orientation, {}, 1e-3f));
    // The turn stays moderate with 0.1 on each angle.
    EXPECT_TRUE(Matrix3x3NearlyEqual(orientation, {}, 0.3f));
}
}
