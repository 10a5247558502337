// Opens, closes and interrupts everything that can be shown over the level, at random. Afterwards the player must see
// the right things.

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/map_view.h"
#include "frontend/hud/objective_panel.h"
#include "frontend/hud/prompts.h"
#include "frontend/screens/pause_menu.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "tests/program/page_checks.h"
#include "tests/program/player.h"

#include <string>

namespace Kovra
{
namespace
{
bool IsOpen(const char *page)
{
    return IsMenuPageListedOpen(HashName(page));
}

const char *Confuse(Player &game, u32 what)
{
    const auto feed = [](u32 key, const char *name)
    {
        static bool sIsDown[256];
        sIsDown[key] = !sIsDown[key];
        FeedKey(key, sIsDown[key]);
        return name;
    };
    switch (what)
    {
    case 0:
    case 1:
        return feed(kKeyTab, "map");
    case 2:
        game.Pause();
        return "pause";
    case 3:
        game.Click(2);
        return "scope";
    case 4:
        game.PressKey('B');
        return "binoculars";
    case 5:
        game.PressKey('2');
        return "weapon";
    case 6:
        game.Run("Player.Die");
        return "death";
    case 7:
        game.Run("Core.Restart");
        return "restart";
    case 8:
        game.Run("Dravik2.Checkpoint.Load");
        return "checkpoint";
    case 9:
        GetObjectivePanel().ShowAll();
        return "objectives";
    case 10:
        GetHUDPrompts().AddPrompt({.mId = PromptId{35}, .mList = HUDPrompt::List::Information, .mText = u"!"});
        return "message";
    case 11:
        FeedPlace({100, 100, 1000, 500});
        return "window";
    case 12:
        FeedMinimised(true);
        game.Wait(0.2f);
        FeedMinimised(false);
        return "minimised";
    case 13:
        game.Run("Dravik2.Cheat.SkipLevel");
        return "end";
    default:
        return "nothing";
    }
}

/// Returns to the level as a player would.
void Settle(Player &game)
{
    FeedKey(kKeyTab, false);
    for (u32 i = 0; i < 20; ++i)
    {
        game.Wait(1);
        if (GetLevelState() != LevelState::Play && GetLevelState() != LevelState::Results)
        {
            continue;
        }
        if (IsOpen(Names::kGameOverPage) || IsOpen(Names::kMissionCompletePage))
        {
            game.Run("Core.Restart");
        }
        else if (IsPauseMenuShown())
        {
            game.GoBack();
        }
        else if (IsOpen(Names::kScopePage))
        {
            game.Click(2);
        }
        else if (IsOpen(Names::kBinocularsPage))
        {
            game.PressKey('B');
        }
        else if (FindLocalPlayerActor() && FindLocalPlayerActor()->IsAlive() && gHUD.mGlobalAlpha == 1)
        {
            return;
        }
    }
}

void PlayConfused(u32 seed, u32 rounds)
{
    Player game({.mWidth = 320, .mHeight = 180, .mDrawsWorld = false, .mSeed = seed});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    RandomState random(seed);
    for (u32 round = 0; round < rounds && !testing::Test::HasFailure(); ++round)
    {
        std::string what;
        for (u32 count = 0; count < 5; ++count)
        {
            what += std::string(Confuse(game, u32(RandomIntInRange(random, 0, 13)))) + ", ";
            game.Wait(0.1f * f32(RandomIntInRange(random, 0, 12)), 0.05f);
            EXPECT_TRUE(IsPauseMenuShown(true) == false || gFrameTimer.mTimeScale == 0) << what;
        }
        SCOPED_TRACE(what);
        Settle(game);
        game.Wait(0.5f);
        ASSERT_TRUE(game.IsRunning());
        EXPECT_EQ(GetLevelState(), LevelState::Play);
        EXPECT_EQ(gFrameTimer.mTimeScale, 1);
        EXPECT_EQ(GetCurrentMenuPageName(), 0u);
        EXPECT_TRUE(IsOpen(Names::kHUDPage) && gHUD.mIsEnabled);
        EXPECT_FALSE(IsOpen(Names::kScopePage) || IsOpen(Names::kBinocularsPage) || IsPauseMenuShown());
        EXPECT_FALSE(GetMapView() || gHUD.mIsMapOpen);
        EXPECT_FALSE(gHUD.mIsInScope || gHUD.mUsesBinoculars);
        EXPECT_EQ(gHUD.mDeathFade, 0);
        CheckTexts(*FindMenuPage(HashName(Names::kHUDPage)), false);
    }
    game.TakeOutput();
}
}

TEST(HUDConfusion, EndsWhereItBegan)
{
    PlayConfused(1, 3);
}

TEST(HUDConfusion, DISABLED_ForLong)
{
    for (u32 seed = 2; seed < 8; ++seed)
    {
        PlayConfused(seed, 15);
    }
}
}
