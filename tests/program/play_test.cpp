// A new player's way through the whole game. Takes pictures: build/pictures/.

#include "core/console/panel.h"
#include "core/input/devices.h"
#include "core/time/frame_timer.h"
#include "data/fort/closing.h"
#include "entity/messages/event_links.h"
#include "frontend/screens/pause_menu.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/loadout.h"
#include "game/characters/players.h"
#include "game/weapons/item.h"
#include "gui/core/message_box.h"
#include "play/game_settings.h"
#include "render/core/display.h"
#include "render/core/view.h"
#include "scenes/cutscene_registry.h"
#include "tests/program/player.h"

namespace Kovra
{
static constexpr char kYes[] = "MessageBox.Yes";

/// Pixels that differ clearly from their left neighbour. A plain colour, a gradient or a sky alone have next to none.
static u32 CountEdgePixels(const Picture &picture)
{
    constexpr i32 kStep = 12; // of green
    const auto green = [&](u32 x, u32 y) { return static_cast<i32>(picture.At(x, y) >> 16 & 255); };
    u32 count = 0;
    for (u32 y = 0; y < picture.mHeight; ++y)
    {
        for (u32 x = 1; x < picture.mWidth; ++x)
        {
            count += std::abs(green(x, y) - green(x - 1, y)) > kStep;
        }
    }
    return count;
}

// The least of these pixels that a stage must show.
static constexpr u32 kOfAPage = 1000;
static constexpr u32 kOfTheLevel = 8000;

/// Expects a visible picture, and no console output on the way.
static Picture CheckStage(GameDriver &game, const std::string &name, u32 leastEdges = kOfAPage)
{
    const Picture picture = game.TakePicture(name);
    EXPECT_GT(CountEdgePixels(picture), leastEdges) << name << " is empty";
    EXPECT_EQ(game.TakeOutput(), "") << "before " << name;
    return picture;
}

/// Chooses other weapons while the level loads: a shotgun, and a satchel in place of a grenade.
static void ChooseOtherWeapons(Player &player)
{
    ASSERT_TRUE(player.WaitUntil(IsWaitingForPlayer));
    EXPECT_EQ(GetLoadoutWeapon(LoadoutPlace::Second, 0), 0u) << "he hasn't found any";
    NoteFoundWeapon(HashName("submachine_gun"));
    NoteFoundWeapon(HashName("shotgun"));
    player.PressKey(kKeyF1);
    ASSERT_TRUE(player.See(Names::kLoadoutPage));
    const auto change = [&player](const char *line, u32 key)
    {
        for (u32 step = 0; step < 10 && Player::GetFocus() != line; ++step)
        {
            player.PressKey(kKeyDown);
        }
        ASSERT_EQ(Player::GetFocus(), line);
        player.PressKey(key);
    };
    change("Weapons.Second", kKeyRight);
    change("Weapons.Second", kKeyRight);
    player.Wait(0.3f);
    CheckStage(player, "12_weapons");
    change("Weapons.satchel", kKeyRight);
    EXPECT_EQ(GetOwnLoadout().mThings[0].mCount, 3) << "there is no room";
    change("Weapons.grenade", kKeyLeft);
    change("Weapons.satchel", kKeyRight);
    player.Wait(0.3f);
    CheckStage(player, "12_things");
    const Loadout chosen = GetOwnLoadout();
    player.Run("Frontend.AMP.Loadout.CancelLoadout");
    player.GoBack();
    ASSERT_TRUE(player.See(Names::kLevelLoadingPage));
    EXPECT_EQ(GetOwnLoadout(), GetDefaultLoadout()) << "he wants none of it";
    ChooseLoadout(chosen);
    player.Wait(0.3f);
    CheckStage(player, "12_briefing");
}

TEST(Play, FromTheLogoToTheEnd)
{
    Player player({.mWidth = 960, .mHeight = 540, .mValidate = kValidation});
    ASSERT_TRUE(player.See(Names::kLogoPage));
    CheckStage(player, "01_logo");
    ASSERT_TRUE(player.See(Names::kLegalPage));
    CheckStage(player, "02_legal");
    ASSERT_TRUE(player.See(Names::kTitlePage));
    CheckStage(player, "03_title");
    player.PressKey(kKeyReturn);
    ASSERT_TRUE(player.See(Names::kMainMenuPage));
    CheckStage(player, "04_main_menu");
    ASSERT_TRUE(player.Choose("MainMenuPage.Play") && player.See(Names::kCampaignPage));
    CheckStage(player, "04_campaign");
    ASSERT_TRUE(player.Choose("Campaign.New") && player.See(Names::kStartDifficultyPage));
    CheckStage(player, "04_difficulty");
    ASSERT_TRUE(player.Choose("StartDifficulty.easy"));
    ASSERT_TRUE(player.WaitUntil([] { return IsMenuPageOpen(HashName(Names::kLevelLoadingPage)); }));
    player.Wait(0.3f);
    CheckStage(player, "05_loading");
    ASSERT_TRUE(player.WaitUntil(IsWaitingForPlayer));
    player.PressKey(kKeyReturn);
    EXPECT_FALSE(IsMenuPageOpen(HashName(Names::kLoadoutPage))) << "the key only starts the level";
    ASSERT_TRUE(player.ReachPlay());
    const Picture start = CheckStage(player, "06_level", kOfTheLevel);

    const Vector3 startPlace = GetCurrentView().mPosition;
    const f32 startYaw = GetCurrentView().mYaw;
    player.HoldKey('W', 0.4f);
    player.MoveMouse(200, 0);
    EXPECT_NEAR(Length3(GetCurrentView().mPosition - startPlace), 2, 0.6);
    EXPECT_NE(GetCurrentView().mYaw, startYaw);
    EXPECT_NE(CheckStage(player, "07_flying", kOfTheLevel).mBytes, start.mBytes);

    player.PressKey(kKeyBackQuote);
    player.Wait(0.6f, 0.2f);
    player.Type("Load.Progress");
    player.PressKey(kKeyReturn);
    EXPECT_EQ(player.TakeOutput(), "> Load.Progress\nLoad.Progress: 1.000000\n");
    CheckStage(player, "08_console");
    player.PressKey(kKeyBackQuote);
    player.Wait(0.6f, 0.2f);
    EXPECT_FALSE(IsConsoleOpen());

    player.Pause();
    ASSERT_TRUE(player.See(Names::kPausePage));
    CheckStage(player, "09_pause");
    ASSERT_TRUE(player.Choose("Pause.Leave"));
    ASSERT_TRUE(player.See(Names::kMessageBoxPage));
    CheckStage(player, "10_question");
    ASSERT_TRUE(player.Choose(kYes));
    ASSERT_TRUE(player.See(Names::kMainMenuPage));
    CheckStage(player, "11_main_menu_again");

    ASSERT_TRUE(player.BeginCampaign());
    ChooseOtherWeapons(player);
    ASSERT_TRUE(player.ReachPlay());
    CheckStage(player, "12_level_again", kOfTheLevel);
    const ItemHolder &items = FindActor(FindLocalCharacter())->mItems;
    EXPECT_TRUE(items.FindItem(kWeaponGroup, HashName("shotgun")) && items.FindItem(kWeaponGroup, HashName("rifle")));
    EXPECT_EQ(items.FindItem(kItemGroup, HashName("grenade"))->GetUnits(), 2u);
    EXPECT_EQ(items.FindItem(kItemGroup, HashName("satchel"))->GetUnits(), 1u);
    gGameSettings.mOptions.mSubMachineGuns = gGameSettings.mOptions.mExplosives = false;
    EXPECT_EQ(GetOwnLoadout().mWeapons[2], 0u) << "as long as the rules forbid it";
    EXPECT_EQ(GetOwnLoadout().mThings[3].mItem, 0u);
    player.Run("Frontend.AMP.Loadout.OnInit 0");
    player.Run("Frontend.AMP.Loadout.OnDeInit 0");
    gGameSettings.mOptions.mSubMachineGuns = gGameSettings.mOptions.mExplosives = true;
    EXPECT_EQ(GetOwnLoadout().mWeapons[2], HashName("shotgun")) << "the page has left him his choice";
    EXPECT_EQ(GetOwnLoadout().mThings[3].mItem, HashName("satchel"));
    EXPECT_EQ(GetCurrentView().mPosition, startPlace);
    player.Pause();
    ASSERT_TRUE(player.Choose("Pause.Quit") && player.See(Names::kMessageBoxPage));
    EXPECT_EQ(GetFirstMessageBox()->mTextKey, HashName("Question.QuitLevel"));
    ASSERT_TRUE(player.Choose(kYes));
    EXPECT_FALSE(player.Frame());
    player.Stop();
    EXPECT_EQ(player.TakeOutput(), "");
}

static bool IsTimePassing(GameDriver &game)
{
    const f32 before = gFrameTimer.mScaledTime;
    game.Frame();
    return gFrameTimer.mScaledTime > before;
}

static bool IsPlayingAgain(GameDriver &game)
{
    return game.ReachPlay() && game.WaitUntil([] { return GetCurrentMenuPageName() == 0; }) && IsTimePassing(game);
}

class PlayWith : public testing::TestWithParam<Device>
{
};

TEST_P(PlayWith, EveryButtonDoesWhatItSays)
{
    Player player(kQuick, GetParam());
    // The mouse uses the window's size, whatever the resolution of the picture.
    EXPECT_TRUE(SetSupersamplingScale(GetParam() == Device::Mouse ? 1.5f : 1));
    ASSERT_TRUE(player.Choose("TitlePage.Start"));
    ASSERT_TRUE(player.Choose("MainMenuPage.Quit"));
    ASSERT_TRUE(player.Choose("MessageBox.No"));
    ASSERT_TRUE(player.Choose("MainMenuPage.Play") && player.Choose("Campaign.New"));
    EXPECT_TRUE(player.See(Names::kStartDifficultyPage) && Player::GetFocus() == "StartDifficulty.medium");
    ASSERT_TRUE(player.Choose("StartDifficulty.hard"));
    EXPECT_EQ(gGameSettings.mOptions.mAiDifficulty, HashName("hard"));
    ASSERT_TRUE(player.ReachPlay());

    player.Pause();
    EXPECT_FALSE(IsTimePassing(player));
    ASSERT_TRUE(player.Choose("Pause.Resume"));
    EXPECT_TRUE(IsPlayingAgain(player));

    // Going back answers a question with no, and then ends the pause.
    player.Pause();
    ASSERT_TRUE(player.Choose("Pause.Leave"));
    ASSERT_TRUE(player.See(Names::kMessageBoxPage));
    player.GoBack();
    ASSERT_TRUE(player.See(Names::kPausePage));
    EXPECT_EQ(Player::GetFocus(), "Pause.Leave");
    EXPECT_FALSE(IsTimePassing(player));
    player.GoBack();
    EXPECT_TRUE(IsPlayingAgain(player));

    // So does a click on the hint at the page's edge.
    if (GetParam() == Device::Mouse)
    {
        player.Pause();
        ASSERT_TRUE(player.Choose("Pause.Footer.3"));
        EXPECT_TRUE(IsPlayingAgain(player));
    }

    // The key that pauses the game also resumes it.
    player.Pause();
    ASSERT_TRUE(player.See(Names::kPausePage));
    player.Pause();
    EXPECT_TRUE(IsPlayingAgain(player));

    player.Pause();
    ASSERT_TRUE(player.Choose("Pause.Restart"));
    ASSERT_TRUE(player.Choose(kYes));
    EXPECT_TRUE(player.WaitUntil([] { return GetLevelState() == LevelState::Restore; }));
    EXPECT_TRUE(IsPlayingAgain(player));

    player.Pause();
    ASSERT_TRUE(player.Choose("Pause.Leave"));
    ASSERT_TRUE(player.Choose(kYes));
    ASSERT_TRUE(player.Choose("MainMenuPage.Quit"));
    EXPECT_TRUE(IsTimePassing(player));
    ASSERT_TRUE(player.Choose(kYes));
    EXPECT_FALSE(player.Frame());
    EXPECT_EQ(player.TakeOutput(), "");
}

static std::string NameDevice(const testing::TestParamInfo<Device> &test)
{
    return test.param == Device::Keyboard ? "Keyboard" : test.param == Device::Mouse ? "Mouse" : "Pad";
}

INSTANTIATE_TEST_SUITE_P(Devices, PlayWith, testing::Values(Device::Keyboard, Device::Mouse, Device::Pad), NameDevice);

/// Returns how far the camera has flown during hold(): right, down and ahead, in metres.
template <class Hold>
static Vector3 MeasureFlight(Hold &&hold)
{
    const RenderView before = GetCurrentView();
    hold();
    return ToLocal(before.mOrientation, GetCurrentView().mPosition - before.mPosition);
}

// The keys and buttons that README.md describes.
TEST(Flying, KeysAndPadDoWhatIsPromised)
{
    Player player(kQuick, Device::Pad);
    ASSERT_TRUE(player.StartFlight(Names::kFortLevel));
    player.Frame(); // the long frames of waiting are over
    constexpr struct
    {
        u32 mKey;
        u32 mPad;
        Vector3 mWay;
    } kMoves[] = {{'W', kPadLeftStickUp, {0, 0, 1}},
                  {'S', kPadLeftStickDown, {0, 0, -1}},
                  {'A', kPadLeftStickLeft, {-1, 0, 0}},
                  {'D', kPadLeftStickRight, {1, 0, 0}},
                  {kKeyUp, kPadY, {0, -1, 0}},
                  {kKeyDown, kPadA, {0, 1, 0}}};
    const auto holdKey = [&](u32 key)
    {
        FeedKey(key, true);
        player.Wait(0.2f, Player::kFrameTime);
        FeedKey(key, false);
        player.Frame();
    };
    const auto holdPad = [&](u32 code)
    {
        player.SetPad(code, 1);
        player.Wait(0.2f, Player::kFrameTime);
        player.SetPad(code, 0);
    };
    for (const auto &move : kMoves)
    {
        EXPECT_LT(Length3(MeasureFlight([&] { holdKey(move.mKey); }) - move.mWay), 0.3f) << move.mKey;
        EXPECT_LT(Length3(MeasureFlight([&] { holdPad(move.mPad); }) - move.mWay), 0.3f) << move.mPad;
    }
    for (const auto &[code, metres] : {std::pair{kPadRightShoulder, 4.0f}, {kPadLeftTrigger, 0.1f}})
    {
        player.SetPad(code, 1);
        EXPECT_NEAR(MeasureFlight([&] { holdPad(kPadLeftStickUp); }).z / metres, 1, 0.3f) << code;
        player.SetPad(code, 0);
    }

    // Neither what is typed nor the button that closes a page moves the camera.
    const RenderView before = GetCurrentView();
    player.PressKey(kKeyBackQuote);
    player.HoldKey('W', 0.3f);
    player.HoldKey(kKeyLeft, 0.3f);
    player.MoveMouse(50, 50);
    player.PressKey(kKeyBackQuote);
    player.Wait(0.6f);
    for (const u32 button : {kPadA, kPadB})
    {
        player.Pause();
        ASSERT_TRUE(player.See(Names::kPausePage));
        player.SetPad(button, 1);
        EXPECT_TRUE(IsPlayingAgain(player));
        player.SetPad(button, 0);
    }
    EXPECT_EQ(GetCurrentView().mPosition, before.mPosition);
    EXPECT_NEAR(GetCurrentView().mYaw, before.mYaw, 1e-4);
    EXPECT_NEAR(GetCurrentView().mRoll, 0, 1e-4);

    holdPad(kPadRightStickRight);
    EXPECT_NEAR(GetCurrentView().mYaw - before.mYaw, 0.4f, 0.1f);
    holdPad(kPadB);
    EXPECT_GT(std::fabs(GetCurrentView().mRoll), 0.3f);
    player.PressPad(kPadRightStick);
    EXPECT_NEAR(GetCurrentView().mRoll, 0, 1e-4);
}

TEST(Pause, ComesOnlyWhenItIsMeant)
{
    Player player(kQuick);
    ASSERT_TRUE(player.ReachFrontEnd());
    FeedFocus(false); // he does something else while it loads
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Wait(2);
    EXPECT_TRUE(IsPauseMenuShown(true));
    FeedFocus(true);
    player.HoldKey(kKeyEscape, 1);
    EXPECT_FALSE(IsGamePaused());

    // A key that is held acts only once, for opening and for closing.
    player.HoldKey(kKeyEscape, 2);
    EXPECT_TRUE(IsPauseMenuShown(true));
    player.HoldKey(kKeyEscape, 2);
    EXPECT_FALSE(IsPauseMenuShown());
    EXPECT_FALSE(IsGamePaused());

    // The game pauses when another window has the keys, or the pad is gone.
    FeedFocus(false);
    player.Wait(0.5f);
    EXPECT_TRUE(IsGamePaused());
    FeedFocus(true);
    player.HoldKey(kKeyEscape, 1);
    const i32 pad = PlugInPad();
    player.Wait(0.2f);
    FeedPadValue(pad, kPadRightStickLeft, 1);
    player.Wait(0.2f);
    EXPECT_FALSE(IsGamePaused());
    PullOutPad(pad);
    player.Wait(0.5f);
    EXPECT_TRUE(IsGamePaused());
    EXPECT_FALSE(IsPadInUse()) << "the menu speaks of its buttons";
    player.HoldKey(kKeyEscape, 1);
    EXPECT_FALSE(IsGamePaused());

    // Keys that go to the console reach neither the game nor the page.
    player.PressKey(kKeyBackQuote);
    player.PressKey(kKeyEscape);
    EXPECT_FALSE(IsGamePaused());
    CloseConsole(true);

    FeedMinimised(true);
    player.Wait(0.3f);
    FeedMinimised(false);
    ASSERT_TRUE(player.See(Names::kPausePage));
    player.PressKey(kKeyBackQuote);
    player.PressKey(kKeyReturn);
    player.Wait(0.5f);
    EXPECT_TRUE(IsGamePaused());
    CloseConsole(true);

    // Questions don't pile up, and close with the level.
    ASSERT_TRUE(player.Run("Core.OnRestartPressed") && player.Run("Core.OnQuitPressed"));
    ASSERT_TRUE(player.Choose("MessageBox.No"));
    EXPECT_FALSE(GetFirstMessageBox());
    ASSERT_TRUE(player.Run("Core.OnRestartPressed") && player.Run("Core.Quit") && player.ReachFrontEnd());
    EXPECT_FALSE(GetFirstMessageBox());
    EXPECT_TRUE(IsTimePassing(player));
}

/// The mission is won, so there is nothing to restart before the results.
TEST(Pause, OffersTheResultsInTheLastScene)
{
    Player player({.mWidth = 320, .mHeight = 240, .mDrawsWorld = false, .mHasScenes = true});
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EventLinkSet closing;
    AddClosing(closing);
    FireLinkSet(closing, kNoEntity);
    ASSERT_TRUE(player.WaitUntil([] { return IsLevelComplete() && IsCutscenePlaying(); }, GameDriver::kFrameTime));
    player.Wait(1);
    player.Pause();
    ASSERT_TRUE(player.See(Names::kPausePage));
    player.PressKey(kKeyDown);
    EXPECT_EQ(Player::GetFocus(), "Pause.Results");
    // The victory is kept, so the questions don't warn of lost progress.
    for (const auto &[button, question] :
         {std::pair("Pause.Leave", "Question.LeaveGame"), std::pair("Pause.Quit", Names::kQuitQuestion)})
    {
        ASSERT_TRUE(player.Choose(button) && player.See(Names::kMessageBoxPage));
        EXPECT_EQ(GetFirstMessageBox()->mTextKey, HashName(question));
        ASSERT_TRUE(player.Choose("MessageBox.No"));
    }
    ASSERT_TRUE(player.Choose("Pause.Results"));
    EXPECT_TRUE(player.See(Names::kMissionCompletePage));
}
}
