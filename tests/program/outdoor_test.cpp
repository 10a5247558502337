// Effects that make the land look alive: glows, shafts of light, grass, and air that changes on the way.

#include "data/fort/fort_plan.h"
#include "render/environment/weather.h"
#include "render/screen/fog.h"
#include "resources/data_names.h"
#include "tests/program/look.h"

#include <cstdio>
#include <ctime>

namespace Kovra
{
static const FortView kMeadow = {"meadow", At(4, -47, 1.6f), At(16, -53, 0)};

TEST(OutdoorInTheFort, AirChangesOnTheWay)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    const auto stayAt = [&game](const char *view)
    {
        LookAlong(*FindFortView(view));
        game.Wait(5);
    };
    stayAt("courtyard");
    EXPECT_EQ(gCurrentFog.mRange.mEnd, gLevelFog.mRange.mEnd);
    ASSERT_TRUE(GetCurrentWeather());
    EXPECT_EQ(GetCurrentWeather()->mIntensity, 1);
    LookAlong(*FindFortView("hall"));
    game.Wait(0.7f, GameDriver::kFrameTime);
    const f32 onTheWay = gCurrentFog.mRange.mEnd;
    stayAt("hall");
    EXPECT_LT(gCurrentFog.mRange.mEnd, onTheWay);
    EXPECT_LT(onTheWay, gLevelFog.mRange.mEnd);
    EXPECT_LT(FogAmountAt(1000), gLevelFog.mMaxDensity);
    EXPECT_EQ(GetCurrentWeather()->mIntensity, 0);
    for (f32 height = 1.6f; height > -1.7f; height -= 0.2f) // down the stairs to the cellar
    {
        LookAlong({"stairs", At(-11.5f, 10, height), At(-11.5f, 12, height)});
        game.Wait(0.1f, 0.1f);
        EXPECT_LT(gCurrentFog.mRange.mEnd, 46) << height;
        EXPECT_EQ(GetCurrentWeather()->mIntensity, 0) << height;
    }
    stayAt("courtyard");
    EXPECT_EQ(gCurrentFog.mRange.mEnd, gLevelFog.mRange.mEnd);
    EXPECT_EQ(GetCurrentWeather()->mIntensity, 1);
}

/// Prints the cost of each effect on all processors, for a picture of 640 x 360.
TEST(OutdoorInTheFort, DISABLED_Costs)
{
    GameDriver game;
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    const auto measure = [&game]
    {
        constexpr i32 kFrames = 40;
        game.Wait(0.2f, 0.05f);
        const std::clock_t start = std::clock();
        game.Wait(kFrames * 0.01f, 0.01f);
        return static_cast<f64>(std::clock() - start) * 1000 / CLOCKS_PER_SEC / kFrames;
    };
    for (const FortView &view : {kMeadow, *FindFortView("hall"), *FindFortView("courtyard")})
    {
        LookAlong(view);
        for (const f32 distance : {1.0f, 3.0f})
        {
            gGraphicsOptions.mLodMultiplier = distance;
            std::printf("%s, draw distance %g: all %.2f ms", view.mName, f64(distance), measure());
            for (const char *feature : {"Coronas", "LightShafts", "Carpet", "Weather"})
            {
                game.Run(std::string("Render.Enable.") + feature + " 0");
                std::printf(", without %s %.2f", feature, measure());
                game.Run(std::string("Render.Enable.") + feature + " 1");
            }
            std::printf("\n");
        }
    }
}

/// Pictures to look at: each effect on and off.
TEST(OutdoorInTheFort, DISABLED_Looks)
{
    GameDriver game({.mWidth = 960, .mHeight = 540, .mShadowDetail = 3});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    gGraphicsOptions.mLodMultiplier = 3;
    std::vector<FortView> views(GetFortViews().begin(), GetFortViews().end());
    views.insert(views.begin(), kMeadow);
    for (const FortView &view : views)
    {
        LookAlong(view);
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
