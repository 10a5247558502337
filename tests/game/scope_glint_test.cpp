#include "game/weapons/scope_glint.h"

#include <gtest/gtest.h>

#include <cmath>

namespace Kovra
{
TEST(ScopeGlint, IsBrighterTheBetterHeAims)
{
    struct Case
    {
        f32 mDegrees, mBrightness;
    };
    constexpr Case kCases[] = {
        {0, 0.83f}, {4, 0.68f}, {5.01f, 0.6f}, {12.5f, 0.425f}, {19.9f, 0.25f}, {20.1f, 0}, {180, 0}};
    for (const Case &each : kCases)
    {
        EXPECT_NEAR(GetGlintBrightness(std::cos(each.mDegrees * 0.0174532924f)), each.mBrightness, 0.004f)
            << each.mDegrees;
    }
}
}
