// The whole game, played by a beginner: from the title to the end page, with real input only.

#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/objectives/objective_marker.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "game/characters/players.h"
#include "play/game_settings.h"
#include "tests/program/column_newcomer.h"
#include "tests/program/column_places.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/newcomer.h"

#include <cstdlib>

namespace Kovra
{
static f32 GetNumber(const char *name, f32 otherwise)
{
    const char *value = std::getenv(name);
    return value ? f32(std::atof(value)) : otherwise;
}

class NewcomerWith : public testing::TestWithParam<Device>
{
};

TEST_P(NewcomerWith, FindsOilAndLampByTheSigns)
{
    Player game({.mWidth = 320, .mHeight = 180, .mDrawsWorld = false}, GetParam());
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    const auto get = [](u32 id) { return GetObjectives().FindClassInstance(id); };
    for (const u32 objective : {GetInObjective, ClearYardObjective})
    {
        SendEntityMessage(*get(objective), CreateEntityMessage(MessageId::CompleteObjective), objective);
        game.Wait(0.1f);
    }
    gLogicHooks.mPlaceObject(FindLocalCharacter(), At(0, -12, 0), MatrixFromDirection(GetDirection(Heading::North)));
    FindActor(FindLocalCharacter())->SetActorOptionByte(true); // nobody can kill him: this is about the way
    Newcomer newcomer(game, {}, GetParam(), {{kFortTowerTop, {}}});
    newcomer.mIsTalkative = newcomer.mTakesRounds = false;
    while (newcomer.mTime < 120 && !get(HoldLampObjective)->IsTimerRunning() && newcomer.Step())
    {
    }
    EXPECT_TRUE(get(HoldLampObjective)->IsTimerRunning()) << newcomer.mLog;
    EXPECT_EQ(game.TakeOutput(), "");
}

INSTANTIATE_TEST_SUITE_P(Devices, NewcomerWith, testing::Values(Device::Mouse, Device::Pad),
                         [](const auto &test) { return test.param == Device::Mouse ? "Mouse" : "Pad"; });

namespace
{
struct Wishes
{
    u32 mSeed = u32(GetNumber("SEED", 1));
    Device mDevice = GetNumber("PAD", 0) != 0 ? Device::Pad : Device::Mouse;
    f32 mInterval = GetNumber("EVERY", 0), mLimit = GetNumber("LIMIT", 1500);
    const char *mDifficulty = std::getenv("DIFFICULTY") ? std::getenv("DIFFICULTY") : "medium";
};
}

static GameOptions MakeOptions(const Wishes &wishes)
{
    const i32 height = wishes.mInterval > 0 ? 540 : 180;
    return {.mWidth = height * 16 / 9, .mHeight = height, .mDrawsWorld = false, .mSeed = wishes.mSeed};
}

/// Plays until that objective is completed, from the last checkpoint whenever he dies. Prints his progress.
static void PlayOn(Player &game, Newcomer &newcomer, const Wishes &wishes, EntityId last)
{
    f32 nextPicture = 0;
    u32 pictures = 0, deaths = 0;
    while (newcomer.mTime < wishes.mLimit)
    {
        if (wishes.mInterval > 0 && newcomer.mTime >= nextPicture)
        {
            char name[64];
            std::snprintf(name, sizeof name, "newcomer_%03u", pictures++);
            nextPicture = newcomer.mTime + wishes.mInterval;
            Look(game, name);
        }
        const bool isOn = newcomer.Step();
        const Objective *objective = GetObjectives().FindClassInstance(last);
        if (objective && objective->mContent.mState == ObjectiveState::Completed)
        {
            std::printf("%5.0f s WON\n", double(newcomer.mTime));
            newcomer.BeginAgain();
            ASSERT_TRUE(game.Choose("MissionComplete.Leave"));
            EXPECT_TRUE(game.See(Names::kMainMenuPage));
            break;
        }
        if (!isOn)
        {
            std::printf("%5.0f s DIED by %s\n", double(newcomer.mTime), newcomer.mLastHit.c_str());
            if (++deaths > 8)
            {
                break;
            }
            newcomer.BeginAgain();
            game.Wait(5);
            Look(game, "newcomer_death");
            ASSERT_TRUE(game.Choose("GameOver.TryAgain"));
            game.Wait(1);
            ASSERT_TRUE(game.ReachPlay());
        }
    }
    std::printf("%s\n%u deaths\n%s\n", newcomer.Describe().c_str(), deaths, game.TakeOutput().c_str());
}

/// SEED and PAD=1 choose how he plays. EVERY=4 takes a picture every so many seconds.
TEST(Newcomer, DISABLED_PlaysTheGame)
{
    const Wishes wishes;
    Player game(MakeOptions(wishes), wishes.mDevice);
    ASSERT_TRUE(game.Choose("TitlePage.Start"));
    ASSERT_TRUE(game.BeginCampaign());
    ASSERT_TRUE(game.ReachPlay());
    Newcomer newcomer(game,
                      {.mSeed = wishes.mSeed},
                      wishes.mDevice,
                      {{At(14.2f, 14.2f, 17), {At(0, -45, 0), At(0, -80, -4), At(17, 17, 16)}}});
    PlayOn(game, newcomer, wishes, HoldLampObjective);
}

/// Moves him to the lorries as they arrive at the quarry.
static void SkipToQuarry(Player &game)
{
    ASSERT_TRUE(game.WaitUntil([] { return FindVehicle(kFirstConvoyLorryId + 2)->mSpeed > 1; }));
    BringLorries(ConvoyBay::Quarry, 20);
    const Objective &task = *GetObjectives().FindClassInstance(HoldQuarryObjective);
    ASSERT_TRUE(game.WaitUntil([&] { return task.mContent.mState == ObjectiveState::Ready; }));
    gLogicHooks.mPlaceObject(FindLocalCharacter(), FindConvoyPlace(ConvoyBay::Quarry, 0) + Vector3{3, -0.3f, 0}, {});
    const ObjectiveMarker &crank = *GetObjectiveMarkers().FindClassInstance(GetMarkerId(RaiseBarObjective));
    SendEntityMessage(crank, CreateEntityMessage(MessageId::Deactivate));
}

/// Plays the valley. FROM=quarry skips the part before; DIFFICULTY is easy, medium or hard.
TEST(Newcomer, DISABLED_PlaysTheColumn)
{
    const Wishes wishes;
    GameOptions options = MakeOptions(wishes);
    options.mHasScenes = true;
    Player game(options, wishes.mDevice);
    ASSERT_TRUE(game.ReachFrontEnd());
    SetDifficultyPreset(gGameSettings.mOptions, HashName(wishes.mDifficulty));
    ASSERT_TRUE(game.StartLevel("Column/Column_LVL02"));
    if (wishes.mInterval == 0)
    {
        game.Run("Render.Enable.Instances 0"); // nobody sees the woods, and they take time
    }
    if (std::getenv("FROM"))
    {
        SkipToQuarry(game);
    }
    ColumnNewcomer newcomer(game, {.mSeed = wishes.mSeed}, wishes.mDevice);
    PlayOn(game, newcomer, wishes, EscortObjective);
}
}
