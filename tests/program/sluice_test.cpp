// The place for two teams: what it looks like, and whether both halves are worth the same.

#include "data/sluice/sluice_plan.h"
#include "tests/program/look.h"

#include <cstring>

namespace Kovra
{
static constexpr char kSluiceLevel[] = "Sluice/Sluice_LVL01";

/// "east_" before a name: the same of the other half.
static constexpr FortView kSluiceViews[] = {
    {"start", At(-23.8f, 5.6f, 1.7f), At(-19, -4, 1.4f)},
    {"flag", At(-14.6f, 3, 1.7f), At(-17, -3, 1)},
    {"forecourt", At(-12.6f, 2.1f, 1.7f), At(0, -1, 1.4f)},
    {"north_yard", At(-20, 8.2f, 1.7f), At(-8, 11, 1.5f)},
    {"south_yard", At(-22, -12.6f, 1.7f), At(-8, -8, 1.5f)},
    {"canal", At(-3, -6, -1.3f), At(1, 10, -0.6f)},
    {"platform", At(-14.6f, -5.4f, 5.7f), At(0, 2, 2)},
    {"dam", At(-4, 15.3f, 5.7f), At(9, 2, 1)},
    {"wall_walk", At(-20, 16.6f, 5.7f), At(2, 13, 4)},
    {"tower_stairs", At(-27.4f, 12.2f, 1.7f), At(-23, 17, 3.5f)},
    {"tower", At(-22, 12, 9.7f), At(2, 0, 2)},
    {"outside", At(-7, 42, 3), At(2, 10, 3)},
    {"above", At(-30, -46, 30), At(0, 0, 0)},
    {"map", At(0, -1, 70), At(0, 0, 0)},
};

/// For people: build/pictures/sluice_*.png. VIEWS=canal,dam takes only those.
TEST(Sluice, DISABLED_Looks)
{
    GameDriver game({.mWidth = 960, .mHeight = 540, .mShadowDetail = 3, .mHasEffects = true, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartFlight(kSluiceLevel));
    gGraphicsOptions.mLodMultiplier = 3;
    const char *wanted = std::getenv("VIEWS");
    for (const FortView &view : kSluiceViews)
    {
        for (const bool isEastern : {false, true})
        {
            const std::string name = std::string(isEastern ? "east_" : "") + view.mName;
            if (wanted ? !std::strstr((std::string(",") + wanted + ",").c_str(), ("," + name + ",").c_str())
                       : isEastern)
            {
                continue;
            }
            isEastern ? LookAt(Turned(view.mEye), Turned(view.mTarget)) : LookAt(view.mEye, view.mTarget);
            game.Wait(1, 0.25f);
            Look(game, "sluice_" + name);
        }
    }
    EXPECT_EQ(game.TakeOutput(), "");
}
}
