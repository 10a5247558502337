// Anti-aliasing, ambient occlusion, bloom and the layers over the picture, as the real program shows them. Pictures:
// build/pictures/picture_*.png

#include "core/maths/scalar.h"
#include "core/text/name_hash.h"
#include "core/window/main_window.h"
#include "data/fort/fort_plan.h"
#include "entity/messages/system_messages.h"
#include "frontend/hud/hud_effects.h"
#include "frontend/hud/hud_state.h"
#include "frontend/screens/pause_menu.h"
#include "game/characters/damage_event.h"
#include "render/screen/layers/effect_stacks.h"
#include "render/screen/layers/focus_layers.h"
#include "resources/data_names.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"

namespace Kovra
{
/// Stops time, so that two pictures differ only by their options: lamps flicker, clouds move, and the HUD fades.
static void StopTime()
{
    SetTimeScale(0);
    EnableRenderPass(kPassGuiDraw, false);
    gViewTuning.mAdaptationRate = 0;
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

/// The share of pixels that are bright in one picture and nearly black in the other.
static f64 GetBlackened(const Picture &bright, const Picture &dark)
{
    u32 blackened = 0;
    for (size_t pixel = 0; pixel < bright.mBytes.size(); pixel += 4)
    {
        blackened += bright.mBytes[pixel] > 60 && dark.mBytes[pixel] < bright.mBytes[pixel] / 4;
    }
    return f64(blackened) / f64(bright.mWidth * bright.mHeight);
}

/// Returns the number of large steps in brightness between neighbouring pixels, as at jagged edges.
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
    GameDriver game({.mWidth = 320, .mHeight = 180, .mValidate = kValidation, .mHasEffects = true});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    EmptyTheFort(game);
    StopTime();
    const auto show = [&game](const char *option, const std::string &name)
    {
        EXPECT_TRUE(game.Run(option)) << option;
        game.Frame();
        return game.TakePicture("picture_" + name);
    };
    LookAlong(*FindFortView("bridge"));
    game.Frame();
    const f64 rough = CountJumps(show("Render.GraphicsOptions.AADetail 0", "edges_0"));
    f64 before = 0.95 * rough;
    for (const char *detail : {"1", "2", "3"})
    {
        const f64 jumps = CountJumps(
            show((std::string("Render.GraphicsOptions.AADetail ") + detail).c_str(), "edges_" + std::string(detail)));
        EXPECT_LE(jumps, before) << detail;
        before = jumps;
    }
    if (IsFeatureLevel11())
    {
        EXPECT_LT(CountJumps(show("Render.GraphicsOptions.UseComputeShaders 1", "edges_4")), 0.95 * rough);
    }

    // Lamps shine, corners are dark, and the rest of the picture stays as it is.
    for (const char *view : {"hall", "courtyard"})
    {
        LookAlong(*FindFortView(view));
        const std::string name = view;
        game.Frame();
        const Picture all = show("Render.GraphicsOptions.UseSSAO 1", name + "_all");
        const Picture flat = show("Render.GraphicsOptions.UseSSAO 0", name + "_flat");
        EXPECT_GT(GetChange(all, flat, 8), 0.05) << view;
        const Picture dull = show("Render.Enable.HDRbloom 0", name + "_dull");
        EXPECT_GT(GetChange(flat, dull, 12), 0.02) << view;
        EXPECT_LT(GetChange(flat, dull, 80), 0.02) << view;
        EXPECT_TRUE(game.Run("Render.Enable.HDRbloom 1"));
    }

    // Even a corner keeps some light.
    LookAlong(*FindFortView("cellar"));
    game.Frame();
    const Picture flat = show("Render.GraphicsOptions.UseSSAO 0", "cellar_flat");
    EXPECT_LT(GetBlackened(flat, show("Render.GraphicsOptions.UseSSAO 1", "cellar_all")), 0.001);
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
                    {"GraphicsOptions.ShadowDetail", 3, 1},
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
    GameDriver game({.mWidth = 128, .mHeight = 72, .mValidate = kValidation, .mHasEffects = true});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    EmptyTheFort(game);
    StopTime();
    LookAlong(*FindFortView("tower"));
    const auto set = [&](u32 option, u32 value)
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
        for (u32 frame = 0; frame < 3; ++frame)
        {
            game.Frame();
        }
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
        if (step % 5 == 4)
        {
            game.Frame();
        }
    }
    const Picture after = finish();
    EXPECT_LT(GetChange(before, after, 1), 0.001) << "supersampling may leave single pixels rounded differently";
    EXPECT_LE(GraphicsDevice::GetLiveObjectCount(), objects + 20) << "targets that were never needed before";
    game.TakeOutput(); // options answer
}

static Picture CaptureEye(u32 eye)
{
    const RenderLockScope lock;
    Picture picture = CaptureScreen();
    EXPECT_TRUE(SwapChain::Capture(picture.mBytes.data(), static_cast<u32>(picture.mBytes.size()), eye));
    return picture;
}

TEST(Stereo, EachEyeSeesTheFortFromItsOwnSide)
{
    SwapChain::SimulateStereo(true);
    GameDriver game({.mWidth = 320, .mHeight = 180, .mValidate = kValidation});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    EmptyTheFort(game);
    StopTime();
    LookAlong(*FindFortView("hall"));
    gGraphicsOptions.mUseStereo = true;
    game.Frame();
    EXPECT_EQ(SwapChain::GetBackBuffer()->GetDesc().mLayers, 1u) << "only full screen";
    ToggleFullScreen();
    game.Frame();
    ASSERT_EQ(SwapChain::GetBackBuffer()->GetDesc().mLayers, 2u);
    const Picture left = CaptureEye(0);
    const Picture right = CaptureEye(1);
    ShowPicture(left, "stereo_left");
    ShowPicture(right, "stereo_right");
    EXPECT_GT(GetChange(left, right, 20), 0.02);
    gGraphicsOptions.mStereoStrength = 0;
    game.Frame();
    EXPECT_EQ(GetChange(CaptureEye(0), CaptureEye(1), 0), 0);
    ToggleFullScreen();
    game.Frame();
    EXPECT_EQ(SwapChain::GetBackBuffer()->GetDesc().mLayers, 1u);
    SwapChain::SimulateStereo(false);
}

/// Returns the blur through the scope, 0 to 1, as the shader calculates it.
static f32 GetFocusBlur(f32 depth)
{
    for (ScreenEffectLayer *layer : FindScreenEffectSet(HashName(kFocusPicture))->mLayers)
    {
        if (layer->GetTypeId() == EffectLayerType::DepthOfField)
        {
            const Vector4 &at = static_cast<DepthOfFieldLayer *>(layer)->mFocalDistances;
            return ClampToUnit(std::max((at.y - depth) / (at.y - at.x), (depth - at.z) / (at.w - at.z)));
        }
    }
    return 1;
}

static f32 GetWeight(const char *set)
{
    return GetScreenEffectSetWeight(HashName(set));
}

TEST(PictureInPlay, TellsWhatHeFeels)
{
    GameDriver game({.mWidth = 160, .mHeight = 90, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    game.Wait(1.5f);
    ActorClient &player = *FindLocalPlayerActor();
    Actor &actor = *FindActor(player.GetId());
    EXPECT_EQ(GetWeight(Names::kLowHealthPicture), 0);
    actor.SetHealth(player.GetMaximumHealth() * 0.1f);
    game.Wait(1);
    EXPECT_GT(GetWeight(Names::kLowHealthPicture), 0.5f);
    gHUD.mShowsLowHealth = false;
    game.Wait(1);
    EXPECT_LT(GetWeight(Names::kLowHealthPicture), 0.1f) << "a level may hide it";
    gHUD.mShowsLowHealth = true;
    actor.SetHealth(player.GetMaximumHealth());
    game.Wait(3);
    EXPECT_LT(GetWeight(Names::kLowHealthPicture), 0.01f);

    DamageRecord hit;
    hit.mTarget = player.GetId();
    hit.mAmount = 10;
    player.OnDamageEvent(hit, false);
    EXPECT_EQ(GetWeight(kHitPicture), 1);
    game.Wait(0.5f);
    EXPECT_EQ(GetWeight(kHitPicture), 0);

    const auto isInScope = [] { return GetWeight(kFocusPicture) == 1; };
    for (u32 click = 0; click < 3 && !isInScope(); ++click) // some weapons are aimed first
    {
        game.Click(2);
        game.Wait(1.5f);
    }
    EXPECT_TRUE(isInScope());
    for (const char *instrument : {kScopeFocus, kBinocularFocus})
    {
        FocusScreen(instrument, 205, 10);
        EXPECT_LT(GetFocusBlur(85), 0.1f) << "people before the tree that he looks at " << instrument;
        EXPECT_LT(GetFocusBlur(10), 0.1f);
        FocusScreen(instrument, 20, 10);
        EXPECT_LT(GetFocusBlur(110), 0.1f) << "and behind a wall " << instrument;
        EXPECT_GT(GetFocusBlur(600), 0.9f) << "not the hills";
    }
    for (u32 click = 0; click < 3 && isInScope(); ++click)
    {
        game.Click(2);
        game.Wait(1.5f);
    }
    EXPECT_EQ(GetWeight(kFocusPicture), 0);

    // A level starts its own sets by message.
    EffectSetPayload dark = {HashName(kDownedPicture), 1, 0};
    HandleEngineSystemMessage({.mId = MessageId::RunMenuAction, .mPayloadSize = sizeof(dark), .mPayload = &dark});
    game.Frame();
    EXPECT_EQ(GetWeight(kDownedPicture), 1);
}
}
