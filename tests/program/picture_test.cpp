// Anti-aliasing, ambient occlusion, bloom and the layers over the picture, as the real program shows them. Pictures:
// build/pictures/picture_*.png

#include "core/text/name_hash.h"
#include "data/level/fort_plan.h"
#include "render/core/view_drivers.h"
#include "render/screen/layers/effect_stacks.h"
#include "resources/data_names.h"
#include "tests/program/fort_people.h"
#include "tests/support/game_driver.h"

namespace Kovra
{
static void LookAlong(const FortView &view)
{
    ApplyCamera({view.mEye, view.GetOrientation()});
}

/// The share of pixels that differ by more than `least` of 255.
static f64 GetChange(const Picture &a, const Picture &b, int least)
{
    u32 changed = 0;
    for (size_t pixel = 0; pixel < a.mBytes.size(); pixel += 4)
    {
        changed += std::abs(int(a.mBytes[pixel]) - int(b.mBytes[pixel])) > least ||
                   std::abs(int(a.mBytes[pixel + 1]) - int(b.mBytes[pixel + 1])) > least;
    }
    return f64(changed) / f64(a.mWidth * a.mHeight);
}

/// Jumps of brightness from pixel to pixel: what steps of edges are made of.
static f64 CountJumps(const Picture &picture)
{
    constexpr int kJump = 40;
    u32 jumps = 0;
    for (u32 y = 0; y < picture.mHeight; ++y)
    {
        for (u32 x = 1; x < picture.mWidth; ++x)
        {
            const u8 *pixel = &picture.mBytes[(y * picture.mWidth + x) * 4];
            jumps += std::abs(int(pixel[1]) - int(pixel[-3])) > kJump;
        }
    }
    return jumps;
}

TEST(PictureOptions, ShowInTheFort)
{
    GameDriver game({.mWidth = 640, .mHeight = 360, .mValidate = kValidation, .mShadowDetail = 1, .mHasEffects = true});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    EmptyTheFort(game);
    gViewTuning.mAdaptationRate = 0;
    const auto show = [&game](const char *option, const char *name)
    {
        EXPECT_TRUE(game.Run(option)) << option;
        game.Frame();
        return game.TakePicture(name);
    };
    LookAlong(*FindFortView("bridge"));
    show("Render.GraphicsOptions.AADetail 0", "picture_edges_0");
    const Picture rough = show("Render.GraphicsOptions.AADetail 0", "picture_edges_0");
    const Picture low = show("Render.GraphicsOptions.AADetail 1", "picture_edges_1");
    const Picture medium = show("Render.GraphicsOptions.AADetail 2", "picture_edges_2");
    const Picture high = show("Render.GraphicsOptions.AADetail 3", "picture_edges_3");
    EXPECT_LT(CountJumps(low), 0.95 * CountJumps(rough));
    EXPECT_LT(CountJumps(medium), CountJumps(low));
    EXPECT_LE(CountJumps(high), CountJumps(medium));
    if (IsFeatureLevel11())
    {
        EXPECT_LT(CountJumps(show("Render.GraphicsOptions.UseComputeShaders 1", "picture_edges_4")),
                  0.95 * CountJumps(rough));
        show("Render.RMLAA_DX11.!Mode 1", "picture_edges_5");
        show("Render.RMLAA_DX11.!Mode 1", "picture_edges_6");
        show("Render.RMLAA_DX11.!Mode 0", "picture_edges_6b");
        show("Render.RMLAA_DX11.!Mode 0", "picture_edges_6b");
    }

    for (const char *view : {"hall", "courtyard"})
    {
        LookAlong(*FindFortView(view));
        const std::string name = std::string("picture_") + view;
        const Picture with = show("Render.GraphicsOptions.UseSSAO 1", (name + "_occlusion").c_str());
        const Picture without = show("Render.GraphicsOptions.UseSSAO 0", (name + "_plain").c_str());
        EXPECT_GT(GetChange(with, without, 4), 0.02) << view;
        const Picture dull = show("Render.Enable.HDRbloom 0", (name + "_no_bloom").c_str());
        EXPECT_GT(GetChange(without, dull, 2), 0.001) << view;
        show("Render.Enable.HDRbloom 1", (name + "_plain").c_str());
    }
}

TEST(PictureOptions, SwitchInAnyOrder)
{
    static constexpr struct
    {
        const char *mName;
        u32 mValues; // from 0 on
        u32 mLast;   // what it is set to in the end
    } kOptions[] = {{"GraphicsOptions.AADetail", 4, 2},
                    {"GraphicsOptions.UseSSAO", 2, 1},
                    {"GraphicsOptions.UseMotionBlur", 2, 1},
                    {"GraphicsOptions.UseComputeShaders", 2, 0},
                    {"GraphicsOptions.UseParallaxMapping", 2, 1},
                    {"GraphicsOptions.ShadowDetail", 4, 1},
                    {"GraphicsOptions.ShadowFiltering", 5, 0},
                    {"GraphicsOptions.MaxAnisotropy", 17, 4},
                    {"GraphicsOptions.SuperSampling", 3, 0},
                    {"GraphicsOptions.LODMultiplier", 5, 2},
                    {"GraphicsOptions.SyncToGPU", 2, 0},
                    {"Enable.HDRbloom", 2, 1},
                    {"Enable.SSAO", 2, 1},
                    {"Enable.RMLAA", 2, 1},
                    {"Enable.FSFX", 2, 1},
                    {"Enable.Fog", 2, 1},
                    {"Enable.Shadows", 2, 1},
                    {"Enable.CSM", 2, 1}};
    constexpr u32 kCount = sizeof(kOptions) / sizeof(kOptions[0]);
    GameDriver game({.mWidth = 160, .mHeight = 90, .mValidate = kValidation, .mHasEffects = true});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    EmptyTheFort(game);
    gViewTuning.mAdaptationRate = 0;
    LookAlong(*FindFortView("tower")); // no fire, whose flames never look the same
    const auto set = [&game](u32 option, u32 value)
    {
        const std::string line = std::string("Render.") + kOptions[option].mName + " " + std::to_string(value);
        EXPECT_TRUE(game.Run(line)) << line;
    };
    const auto finish = [&]
    {
        for (u32 option = 0; option < kCount; ++option)
        {
            set(option, kOptions[option].mLast);
        }
        game.Wait(3 * GameDriver::kFrameTime, GameDriver::kFrameTime);
        return CaptureScreen();
    };
    finish();
    const Picture before = finish();
    const u32 objects = GraphicsDevice::GetLiveObjectCount();
    RandomState random;
    for (u32 step = 0; step < 100; ++step)
    {
        const u32 option = static_cast<u32>(RandomIntInRange(random, 0, kCount - 1));
        set(option, static_cast<u32>(RandomIntInRange(random, 0, static_cast<i32>(kOptions[option].mValues) - 1)));
        game.Frame();
    }
    const Picture after = finish();
    EXPECT_LT(GetChange(before, after, 12), 0.03) << "clouds move";
    EXPECT_LE(GraphicsDevice::GetLiveObjectCount(), objects + 20) << "targets that were never needed before";
    game.TakeOutput(); // options answer
}
}
