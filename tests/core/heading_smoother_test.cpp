/*
 * Checks how a direction is turned towards another at a limited speed. AimHeadingSmoother is given
 * a speed and Aim a duration; Update moves on in time, and EvaluateAt looks at one moment of the
 * turn.
 */
#include "core/maths/heading_smoother.h"

#include "core/maths/matrix.h"

#include <gtest/gtest.h>

#include <cmath>

namespace Kovra
{
static constexpr Vector3 kAhead{0, 0, 1}, kRight{1, 0, 0};

TEST(HeadingSmoother, TurnsAtTheSpeedHoweverOftenItIsAimed)
{
    constexpr f32 kSpeed = 1, kStep = 0.05f; // radians a second, seconds
    HeadingSmoother smoother(kAhead);
    for (u32 step = 0; step < 10; ++step)
    {
        AimHeadingSmoother(smoother, kRight, kSpeed);
        smoother.Update(kStep);
    }
    // Half a second at 1 radian a second. Aiming afresh before each step must not slow the turn.
    EXPECT_NEAR(std::acos(smoother.GetOutput().z), 0.5f, 0.01f);
    EXPECT_NEAR(Length3(smoother.GetOutput()), 1, 1e-4f);
    smoother.Update(10);
    EXPECT_EQ(smoother.GetOutput(), kRight);
}

TEST(HeadingSmoother, LimitedTurnsGoTheShortWay)
{
    const auto at = [](f32 heading, f32 pitch) -> Vector3 {
        return {std::sin(heading) * std::cos(pitch), std::sin(pitch), std::cos(heading) * std::cos(pitch)};
    };
    const Vector3 from = at(3, 0), across = LimitDirectionTurn(from, at(-3, 1), 0.2f);
    // The headings 3 and -3 are just 0.28 apart across the half turn, so the heading rises to 3.2;
    // the pitch gets 0.2 of the 1 it wants.
    EXPECT_LT(Length3(across - at(3.2f, 0.2f)), 1e-4f);
    EXPECT_LT(Length3(LimitDirectionTurn(from, at(3.1f, -0.1f), 0.2f) - at(3.1f, -0.1f)), 1e-4f);
}

TEST(HeadingSmoother, EasesAlongTheArc)
{
    for (const Easing easing : {Easing::Linear, Easing::SlowEnds})
    {
        HeadingSmoother smoother(kAhead);
        smoother.mEasing = easing;
        smoother.Aim(kRight, 1);
        const Vector3 half = smoother.EvaluateAt(0.5f);
        EXPECT_NEAR(half.x, std::sqrt(0.5f), 1e-4f);
        EXPECT_NEAR(half.z, std::sqrt(0.5f), 1e-4f);
    }
    HeadingSmoother slow(kAhead);
    slow.mEasing = Easing::SlowStart;
    slow.Aim(kRight, 1);
    // Half the time gives a quarter of the way: 0.5 * 0.5 * pi / 2 is pi / 8.
    EXPECT_NEAR(slow.EvaluateAt(0.5f).x, std::sin(kPi / 8), 1e-4f);
}

TEST(HeadingSmoother, PointsThereAtOnceWithoutASpeed)
{
    HeadingSmoother smoother(kAhead);
    AimHeadingSmoother(smoother, kRight, 0);
    EXPECT_EQ(smoother.GetOutput(), kRight);
    AimHeadingSmoother(smoother, kRight, 2); // nothing is left to turn
    EXPECT_EQ(smoother.Update(0.1f), kRight);
}
}
