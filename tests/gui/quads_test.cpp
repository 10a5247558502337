#include "gui/draw2d/overlay_quad.h"

#include "core/console/input_line.h"
#include "core/console/panel.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/messages/message_ids.h"
#include "gui/draw2d/console_panel.h"
#include "gui/draw2d/screen_bars.h"
#include "gui/draw2d/screen_trail.h"
#include "gui/draw2d/teleport_fade.h"
#include "render/core/view.h"
#include "resources/textures/tiles.h"
#include "tests/gui/text_fixture.h"

namespace Kovra
{
namespace
{
class Quads : public TextTest
{
protected:
    void SetUp() override { StartWithPicture(640, 360); }
};
}

TEST_F(Quads, StandWhereTheyArePut)
{
    OverlayQuad quad;
    SetOverlayQuadRotated(quad, 10, 20, 4, 2, kPi / 2);
    EXPECT_NEAR(quad.mX[0], 11, 1e-5f); // the upper left corner has gone to the upper right
    EXPECT_NEAR(quad.mY[0], 18, 1e-5f);
    EXPECT_NEAR(quad.mX[1], 11, 1e-5f);
    EXPECT_NEAR(quad.mY[1], 22, 1e-5f);

    static constexpr struct
    {
        f32 mX;
        f32 mY;
        bool mIsOnScreen;
    } kPlaces[] = {{640, 0, true}, {0, 360, true}, {641, 0, false}, {0, 361, false}, {-11, 0, false}, {-10, -10, true}};
    for (const auto &place : kPlaces)
    {
        SetOverlayQuadRect(quad, place.mX, place.mY, 10, 10);
        EXPECT_EQ(IsOverlayQuadOnScreen(quad), place.mIsOnScreen) << place.mX << ", " << place.mY;
    }
}

TEST_F(Quads, TilesShowTheirPartOfTheTexture)
{
    const Picture picture = DrawFrame(
        []
        {
            constexpr NameHash kTile = HashName("button_pad_a");
            EXPECT_EQ(GetTileSize(kTile), Vector2(32, 32));
            EXPECT_TRUE(DrawTileAt(kTile, {0, 0}, 0xFFFFFFFF));
            EXPECT_TRUE(DrawTileInRect(kTile, {{100, 0}, {164, 64}}, 0xFFFFFFFF));
            EXPECT_TRUE(DrawTileRegion(kTile, {{0, 0.5f}, {1, 1}}, {200, 0}, {64, 32}, 0xFFFFFFFF));
            EXPECT_FALSE(DrawTileAt(HashName("nothing"), {0, 0}, 0xFFFFFFFF));
            EXPECT_FALSE(DrawTileAt(0, {0, 0}, 0xFFFFFFFF));
        });
    EXPECT_EQ(picture.At(0, 0), 0x1C1E20FFu) << "a disc has no corners";
    EXPECT_EQ(picture.At(132, 10), picture.At(132, 11)) << "inside of the disc";
    EXPECT_NE(picture.At(132, 10), 0x1C1E20FFu);
    for (u32 y = 0; y < 32; ++y)
    {
        EXPECT_NEAR(picture.At(232, y) >> 24, picture.At(132, 32 + y) >> 24, 2) << y;
    }
}

TEST_F(Quads, BarsLeaveThePictureItsShape)
{
    Picture picture = DrawFrame(
        []
        {
            FillScreen(0xFFFFFFFF);
            DrawAspectBars(); // 16:9 has none
            SetLetterboxAspect(2);
            DrawLetterbox();
        });
    SetLetterboxAspect(16.0f / 9);
    EXPECT_EQ(picture.At(320, 19), 0x000000FFu);
    EXPECT_EQ(picture.At(320, 21), 0xFFFFFFFFu);
    EXPECT_EQ(picture.At(320, 338), 0xFFFFFFFFu);
    EXPECT_EQ(picture.At(320, 341), 0x000000FFu);
    EXPECT_EQ(picture.At(1, 180), 0xFFFFFFFFu);
}

TEST_F(Quads, PlayersAreMovedWhileTheScreenIsCovered)
{
    static std::vector<u32> sReached;
    sReached.clear();
    ResetScreenFade();
    SetFadePlacer([](u32 destination, const Vector3 &, const Quaternion &) { sReached.push_back(destination); });
    gFrameTimer.mFrameTime = 0.25f;

    EXPECT_TRUE(StartTeleportFade({.mDestinations = 3, .mSecondFadeTime = 0.5f, .mColour = 0x112233}));
    EXPECT_FALSE(StartTeleportFade({})) << "one goes on";
    static constexpr u32 kAlphas[] = {0, 0x80, 0xFF, 0xFF, 0xFF, 0x80, 0, 0};
    for (u32 frame = 0; frame < std::size(kAlphas); ++frame)
    {
        UpdateScreenFade();
        EXPECT_EQ(GetTeleportColour(), kAlphas[frame] << 24 | 0x112233) << frame;
        EXPECT_EQ(sReached.size(), frame < 3 ? 0u : 2u) << frame;
    }

    EXPECT_TRUE(StartTeleportFade({.mDestinations = 1, .mSecondFadeTime = 1})) << "without a colour: at once";
    UpdateScreenFade();
    EXPECT_EQ(sReached, (std::vector<u32>{0, 1, 0}));
    const Picture picture = DrawFrame(DrawScreenFadePass);
    EXPECT_EQ(picture.At(320, 180), 0x1C1E20FFu);
    SetFadePlacer(nullptr);
    ResetScreenFade();
}

TEST_F(Quads, TrailsFadeWithTheirPoints)
{
    gFrameTimer.mScaledTime = 10;
    ScreenTrail trail;
    for (u32 i = 0; i < ScreenTrail::kMaxPoints + 2; ++i)
    {
        trail.PushTrailPoint({100, 100, 1, 1, 10.5f});
    }
    EXPECT_EQ(trail.mCount, ScreenTrail::kMaxPoints);
    trail.PushTrailPoint({300, 100, 1, 1, 11});
    trail.PushTrailPoint({400, 100, 1, 0, 11});
    trail.PushTrailPoint({500, 100, 1, 0, 11});
    const Picture picture = DrawFrame(
        [&trail]
        {
            FillScreen(0xFF000000);
            DrawScreenTrail(trail, kNoTexture);
        });
    EXPECT_GT(picture.At(290, 100) >> 24, 200u);
    EXPECT_EQ(picture.At(450, 100), 0x000000FFu) << "out of sight";
    gFrameTimer.mScaledTime = 20;
    const Picture later = DrawFrame([&trail] { DrawScreenTrail(trail, kNoTexture); });
    EXPECT_EQ(later.At(290, 100), 0x1C1E20FFu);
}

TEST_F(Quads, TrailsFollowWhatMoves)
{
    SetUpMainView();
    RenderView view = GetCurrentView();
    view.SetPosition({});
    view.SetViewRotation({});
    view.UpdateViewPlanes();
    SetCurrentView(view);
    gFrameTimer.mScaledTime = 10;
    ScreenTrail trail;
    UpdateGlowTrail(trail, {0, 0, 5});
    ASSERT_EQ(trail.mCount, 1u);
    EXPECT_NEAR(trail.GetPoint(0).mX, GetPictureSize().mWidth / 2, 0.1f);
    EXPECT_EQ(trail.GetPoint(0).mVisibility, 1);
    for (const Vector3 &hidden : {Vector3{0, 0, 300}, {100, 0, 5}, {1, 0, -5}})
    {
        const u32 before = trail.mCount;
        for (u32 i = 0; i < 3; ++i) // it stands there
        {
            gFrameTimer.mScaledTime += 1;
            UpdateGlowTrail(trail, hidden);
        }
        EXPECT_LE(trail.mCount, before + 1);
        EXPECT_EQ(trail.GetPoint(trail.mCount - 1).mExpiry, gFrameTimer.mScaledTime + trail.mLifetime);
    }
    EXPECT_EQ(trail.GetPoint(trail.mCount - 1).mVisibility, 0);
}

TEST_F(Quads, ConsoleOpensOverEverything)
{
    StartConsolePanel();
    ConsolePanel &panel = GetConsolePanel();
    panel.mFontScale = 0.6f;
    for (u32 line = 0; line < 30; ++line)
    {
        ConsolePrint(u"Line %d of what the program has to say", line);
    }
    {
        const ConsolePermissionScope typed(kConsoleInputLine);
        RegisterCommand(u"CornerOfThePicture", [] { return true; });
    }
    for (const char16_t c : {u'C', u'o', u'r', u'n', u'\t'}) // Tab completes it
    {
        FeedConsoleKey(c);
    }
    EXPECT_EQ(DrawFrame(DrawConsolePass).At(10, 10), 0x1C1E20FFu) << "closed";

    panel.mHeight = 300;
    panel.mIsCursorShown = true;
    const Picture picture = DrawFrame([] { RunPassList(); });
    ShowPicture(picture, "console");
    EXPECT_NE(picture.At(630, 299), 0x1C1E20FFu);
    const auto countLight = [&picture](u32 top, u32 bottom)
    {
        u32 count = 0;
        for (u32 i = top * 640; i < bottom * 640; ++i)
        {
            count += picture.mBytes[i * 4 + 2] > 200;
        }
        return count;
    };
    EXPECT_GT(countLight(274, 298), 150u) << "what is typed and completed";
    EXPECT_EQ(countLight(251, 273), 0u) << "an empty line";
    EXPECT_GT(countLight(226, 250), 100u) << "the newest line";
    panel.mHeight = 0;
    ClearConsoleInputLine();
    SetConsoleLineMeasure(nullptr);
}
}
