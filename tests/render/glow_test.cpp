#include "render/glow/coronas.h"
#include "render/glow/light_shafts.h"

#include "render/core/view.h"

#include <gtest/gtest.h>

namespace Kovra
{
TEST(Glow, CoronasFadeWithAngleAndDistance)
{
    struct Row
    {
        const char *mCase;
        f32 mDistance;
        u32 mFlags;
        Vector3 mDirection;
        f32 mIntensity;
    };
    static constexpr Row kRows[] = {
        {"near", 20, 0, {}, 1},
        {"half gone", 67.5f, 0, {}, 0.5f},
        {"gone", 75, 0, {}, 0},
        {"stays", 500, Corona::StaysFarAway, {}, 1},
        {"faces us", 20, Corona::Directional, {0, 0, -1}, 1},
        {"from the side", 20, Corona::Directional, {1, 0, 0}, 0.25f},
        {"from behind", 20, Corona::Directional, {0, 0, 1}, 0.25f},
        {"at the eye", 0, 0, {}, 0},
        {"at the eye, but stays", 0, Corona::StaysNear, {}, 1},
        {"at the eye, facing nowhere", 0, Corona::Directional | Corona::StaysNear, {0, 0, 1}, 0},
    };
    RenderView view;
    for (const Row &row : kRows)
    {
        Corona corona;
        corona.mPosition = {0, 0, row.mDistance};
        corona.mDirection = row.mDirection;
        corona.mFlags = row.mFlags;
        corona.mSize = 1;
        EXPECT_NEAR(GetCoronaIntensity(corona, {}, view), row.mIntensity, 1e-5f) << row.mCase;
    }
}

TEST(Glow, CopiesOfCoronasHaveTheirOwnPlace)
{
    Corona *corona = AllocCoronaRecord();
    ASSERT_TRUE(corona);
    corona->mSize = 3;
    Corona *copy = CloneCoronaRecord(*corona);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->mSize, 3);
    EXPECT_NE(copy->mPoolIndex, corona->mPoolIndex);
    ReleaseObjectCorona(copy);
    ReleaseObjectCorona(corona);
    ReleaseObjectCorona(nullptr);
    FreeCoronas();
}

TEST(Glow, ShaftsFadeAtBothEndsOfTheirRange)
{
    LightShaftRecord shaft;
    shaft.mNearFadeStart = 8;
    shaft.mNearFadeLength = 4;
    static constexpr f32 kFades[][2] = {{3, 0}, {6, 0.5f}, {50, 1}, {155, 0.5f}, {160, 0}, {500, 0}};
    for (const auto &[distance, fade] : kFades)
    {
        EXPECT_FLOAT_EQ(GetLightShaftFade(shaft, distance), fade) << distance;
    }
    static constexpr f32 kDetails[][2] = {{39, 0}, {40, 1}, {80, 2}, {120, 3}, {5000, 3}};
    for (const auto &[distance, detail] : kDetails)
    {
        EXPECT_EQ(GetLightShaftDetail(shaft, distance), u32(detail)) << distance;
    }
    shaft.mPosition = {10, 0, 0};
    shaft.mOrientation = MatrixFromDirection({1, 0, 0});
    UpdateLightShaftBounds(shaft);
    EXPECT_NEAR(shaft.mWorldBounds.x.mMin, 10, 1e-4f);
    EXPECT_NEAR(shaft.mWorldBounds.x.mMax, 20, 1e-4f);
    EXPECT_NEAR(shaft.mWorldBounds.y.mMax, 3, 1e-4f); // its glow is wider than its cone
}
}
