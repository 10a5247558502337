// Shadows of sun and lamps, as the real program shows them. Pictures: build/pictures/shadows_*.png

#include "data/fort/fort_plan.h"
#include "render/core/view_drivers.h"
#include "render/lights/light_tree.h"
#include "render/lights/render_light.h"
#include "resources/data_names.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"

namespace Kovra
{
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
    GameDriver game({.mWidth = 480, .mHeight = 270, .mValidate = kValidation, .mShadowDetail = 3});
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

/// Returns the share of pixels that differ clearly.
static f64 GetChangedShare(const Picture &a, const Picture &b)
{
    constexpr int kPlain = 24; // of 255
    u32 changed = 0;
    for (size_t pixel = 0; pixel < a.mBytes.size(); pixel += 4)
    {
        changed += std::abs(int(a.mBytes[pixel]) - int(b.mBytes[pixel])) > kPlain;
    }
    return f64(changed) / f64(a.mWidth * a.mHeight);
}

TEST(SunShadows, StayWhereTheyAreWhereverTheCameraHasBeen)
{
    GameDriver game({.mWidth = 480, .mHeight = 270, .mShadowDetail = 2});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    EmptyTheFort(game);
    gViewTuning.mAdaptationRate = 0;
    const FortView &view = *FindFortView("wall_walk");
    LookAlong(view);
    game.Frame();
    const Picture before = CaptureScreen();
    for (const f32 step : {1.0f, 0.31f, 0.17f, 0.0f})
    {
        const Vector3 eye = view.mEye + Vector3{step, 0, -step};
        ApplyCamera({eye, MatrixFromDirection(Normalised(view.mTarget - eye + Vector3{9 * step, 0, 0}))});
        game.Frame();
    }
    EXPECT_LT(GetChangedShare(before, CaptureScreen()), 0.01);
}

TEST(LampShadows, FallFromWhoeverStandsBeforeThem)
{
    GameDriver game({.mWidth = 480, .mHeight = 270, .mValidate = kValidation, .mShadowDetail = 3});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    gViewTuning.mAdaptationRate = 0;
    for (const char *name : {"hall", "cellar", "tower_stairs"})
    {
        LookAlong(*FindFortView(name));
        game.Frame();
        const Picture with = game.TakePicture(std::string("lamp_shadows_") + name);
        ASSERT_TRUE(game.Run("Render.Enable.Shadows 0"));
        game.Frame();
        EXPECT_GT(GetChangedShare(with, CaptureScreen()), 0.005) << name;
        ASSERT_TRUE(game.Run("Render.Enable.Shadows 1"));
    }
}

/// Shadows that appeared or disappeared within a frame would change the floor at once.
TEST(LampShadows, ComeAndGoSlowlyOnAWalk)
{
    GameDriver game({.mWidth = 240, .mHeight = 135, .mShadowDetail = 1});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    EmptyTheFort(game);
    gViewTuning.mAdaptationRate = 0;
    const Vector3 foot = At(-7.6f, 10.2f, 0);
    f64 last = 0;
    for (f32 way = 0; way < 1; way += 0.01f)
    {
        const Vector3 eye = At(-0.4f - 5.6f * way, 7.4f + 2.2f * way, 1.7f);
        ApplyCamera({eye, MatrixFromDirection(Normalised(foot - eye))});
        game.Frame();
        const Picture picture = CaptureScreen();
        f64 sum = 0;
        for (size_t i = 0; i < picture.mBytes.size(); ++i)
        {
            sum += i % 4 < 3 ? picture.mBytes[i] : 0;
        }
        const f64 brightness = sum / f64(picture.mWidth * picture.mHeight * 3);
        if (way > 0)
        {
            EXPECT_NEAR(brightness, last, 1.5) << "after " << way * 6 << " m";
        }
        last = brightness;
    }
}
}
