// What makes the land live: glows, shafts of light, grass, and air that changes on the way.

#include "data/level/fort_plan.h"
#include "render/core/view_drivers.h"
#include "resources/data_names.h"
#include "tests/support/game_driver.h"

namespace Kovra
{
static void GoTo(const FortView &view)
{
    ApplyCamera({view.mEye, view.GetOrientation()});
}

static const FortView kMeadow = {"meadow", At(4, -47, 1.6f), At(16, -53, 0)};

/// For people: each effect on and off.
TEST(OutdoorInTheFort, DISABLED_Looks)
{
    GameDriver game({.mWidth = 960, .mHeight = 540, .mShadowDetail = 3});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    gGraphicsOptions.mLodMultiplier = 3;
    std::vector<FortView> views(GetFortViews().begin(), GetFortViews().end());
    views.insert(views.begin(), kMeadow);
    for (const FortView &view : views)
    {
        GoTo(view);
        game.Wait(1, 0.25f);
        game.TakePicture(std::string("outdoor_") + view.mName);
        for (const char *feature : {"Coronas", "LightShafts", "Carpet"})
        {
            ASSERT_TRUE(game.Run(std::string("Render.Enable.") + feature + " 0"));
        }
        game.Frame();
        game.TakePicture(std::string("outdoor_") + view.mName + "_off");
        for (const char *feature : {"Coronas", "LightShafts", "Carpet"})
        {
            ASSERT_TRUE(game.Run(std::string("Render.Enable.") + feature + " 1"));
        }
    }
}
}
