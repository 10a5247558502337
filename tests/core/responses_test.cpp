/*
 * Checks how inputs become responses, along a curve or a straight line, and how clamping a curve
 * reshapes it.
 */
#include "core/maths/responses.h"

#include <gtest/gtest.h>

namespace Kovra
{
TEST(Responses, FollowTheirCurveOrAStraightLine)
{
    FloatCurve curve;
    InitCurveFromPoints(curve, 5, 10.0f, 20.0f, 0, 1);
    EXPECT_FLOAT_EQ(CurveResponse(&curve, 4, 1), 12.5f);
    EXPECT_FLOAT_EQ(CurveResponse(&curve, 4, 9), 20);
    EXPECT_EQ(CurveResponse(nullptr, 4, 1), 1);

    EXPECT_EQ(RampResponse({2, 6, 8}, 1), 0);
    // One quarter of the way from 2 to 6 gives a quarter of 8.
    EXPECT_EQ(RampResponse({2, 6, 8}, 3), 2);
    EXPECT_EQ(RampResponse({2, 2, 8}, 2), 8);
    EXPECT_FLOAT_EQ(RampResponse({2, 6, 8, true, &curve}, 3), 12.5f);
    EXPECT_EQ(RampResponse({2, 6, 8, true, &curve}, 7), 8);

    f32 weight = 0;
    EXPECT_FALSE(DistanceWeight(nullptr, 0, 0, weight));
    EXPECT_FALSE(DistanceWeight(&curve, 4, 5, weight));
    EXPECT_TRUE(DistanceWeight(nullptr, 4, 1, weight));
    // The weight falls with distance: 1 - 1 / 4.
    EXPECT_EQ(weight, 0.75f);
}

TEST(Responses, BoundsOfACurveMoveItsKeysAndSamples)
{
    FloatCurve curve;
    InitCurveFromPoints(curve, 3, 10.0f, 20.0f, 0, 1);
    SetCurveClamp(curve, FloatCurve::ClampAbove, 12, 14);
    // The samples 10, 15 and 20 are squeezed to 10, 12 and 14; cutting them off would give 10, 14,
    // 14.
    EXPECT_FLOAT_EQ(curve.mSamples[0], 10);
    EXPECT_FLOAT_EQ(curve.mSamples[1], 12);
    EXPECT_FLOAT_EQ(curve.mSamples[2], 14);
}
}
