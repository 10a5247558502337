// The sun's shadows, as the real program shows them. Pictures: build/pictures/shadows_*.png

#include "data/level/fort_plan.h"
#include "render/core/view_drivers.h"
#include "render/lights/light_tree.h"
#include "render/lights/render_light.h"
#include "resources/data_names.h"
#include "tests/support/game_driver.h"

namespace Kovra
{
static void LookAlong(const FortView &view)
{
    ApplyCamera({view.mEye, view.GetOrientation()});
}

static f64 GetDifference(const Picture &a, const Picture &b)
{
    f64 sum = 0;
    for (size_t i = 0; i < a.mBytes.size(); ++i)
    {
        sum += std::abs(int(a.mBytes[i]) - int(b.mBytes[i]));
    }
    return sum / f64(a.mBytes.size());
}

TEST(SunShadows, FallIntoTheFort)
{
    GameDriver game({.mWidth = 480, .mHeight = 270, .mValidate = true, .mShadowDetail = 3});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    for (const char *name : {"courtyard", "wall_walk", "above"})
    {
        LookAlong(*FindFortView(name));
        game.Frame();
        const Picture with = game.TakePicture(std::string("shadows_") + name);
        GetCurrentGlobalLight()->mShadow.mStrength = 0;
        game.Frame();
        EXPECT_GT(GetDifference(with, CaptureScreen()), 1) << name;
        GetCurrentGlobalLight()->mShadow.mStrength = 1;
    }
}
}
