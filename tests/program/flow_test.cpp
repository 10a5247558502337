// Checkpoints, restarts and early ends in the real program, with the fort.

#include "core/console/registry.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint.h"
#include "game/characters/players.h"
#include "physics/physics_component.h"
#include "render/lights/render_light.h"
#include "render/world/world_geometry.h"
#include "resources/chunks/buffer_streams.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

namespace Kovra
{
static u32 CountBurningLights()
{
    u32 count = 0;
    for (const auto [index, light] : GetRenderLightPool())
    {
        count += light.Has(RenderLight::Enabled) && !IsLightDark(light);
    }
    return count;
}

static auto CountWhatLives()
{
    return std::tuple(GetEntityCount(),
                      GetClientObjectCount(),
                      GetMessagesInUse(),
                      CountBurningLights(),
                      GetWorldInstances().mInstances.GetCount(),
                      GetMenuPages().mCount);
}

static void PutOutALamp(GameDriver &game)
{
    const u32 before = CountBurningLights();
    for (BaseEntity *entity : WalkEntities())
    {
        if (entity->GetClassId() == DynamicLight::kClass && entity->IsActive())
        {
            entity->SetEntityEnabled(false);
            break;
        }
    }
    game.Wait(0.5f);
    EXPECT_EQ(CountBurningLights(), before - 1);
}

/// Expects a crate that is dropped beside the player to come to rest there.
static void CheckTheGround(GameDriver &game)
{
    static const EntityCollisionShape kShape(Bounds{{-0.25f, 0.25f}, {-0.25f, 0.25f}, {-0.25f, 0.25f}});
    PhysicsComponent *crate = CreatePhysicsComponent(BodyKind::Free);
    crate->SetPhysicsComponentShapeFromBox(&kShape);
    crate->SetPhysicsBodyPosition(kFortStart + Vector3{1.2f, -1.5f, 0});
    crate->WakeComponentBody();
    game.Wait(2, 0.05f);
    EXPECT_NEAR(crate->GetPhysicsBodyPosition().y, kFortStart.y - 0.25f, 0.2f);
    DestroyPhysicsBody(crate);
}

static bool GoBack(GameDriver &game, const char *line)
{
    return game.Run(line) && game.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && game.ReachPlay();
}

TEST(FlowInTheFort, CheckpointAndRestartBringBackWhatWas)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    const auto atStart = CountWhatLives();
    ASSERT_EQ(CountBurningLights(), GetFortLamps().mCount + 1); // and the sun

    PutOutALamp(player);
    ASSERT_TRUE(player.ReachCheckpoint());
    const auto atCheckpoint = CountWhatLives();
    for (u32 round = 0; round < 2; ++round)
    {
        PutOutALamp(player);
        ASSERT_TRUE(GoBack(player, "Dravik2.Checkpoint.Load"));
        EXPECT_EQ(CountWhatLives(), atCheckpoint);
        CheckTheGround(player);
    }

    player.Pause();
    ASSERT_TRUE(player.Choose("Pause.Restart") && player.Choose("MessageBox.Yes"));
    ASSERT_TRUE(player.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && player.ReachPlay());
    EXPECT_EQ(CountWhatLives(), atStart);
    EXPECT_FALSE(HasCheckpoint());
    CheckTheGround(player);
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(FlowInTheFort, CheckpointWaitsForTheEndOfThePause)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Pause();
    ASSERT_TRUE(player.See(Names::kPausePage) && player.Run("Dravik2.Checkpoint.Save"));
    player.Wait(0.5f);
    EXPECT_FALSE(HasCheckpoint());
    ASSERT_TRUE(player.Choose("Pause.Resume"));
    EXPECT_TRUE(player.WaitUntil(HasCheckpoint));
}

TEST(FlowInTheFort, CheckpointWaitsUntilHeHasLanded)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    ASSERT_TRUE(player.WaitUntil(HasCheckpoint)) << "after the opening";
    GetCheckpointBuffer().Reset(false);
    constexpr f32 kDrop = 4; // metres
    gLogicHooks.mPlaceObject(FindLocalCharacter(), kFortStart + kWorldUp * kDrop, {});
    player.Wait(0.5f, 0.05f);
    ASSERT_TRUE(player.Run("Dravik2.Checkpoint.Save"));
    player.Wait(0.2f, 0.05f);
    EXPECT_FALSE(HasCheckpoint()) << "he would fall again and again";
    EXPECT_TRUE(player.WaitUntil(HasCheckpoint));
}

TEST(FlowInTheFort, OnlyALevelThatIsPlayedRestarts)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.ReachFrontEnd() && game.Run(kStartFort));
    const auto insistUntilPlay = [&game]
    {
        const auto isPlayed = [&game]
        {
            EXPECT_NE(GetLevelState(), LevelState::End);
            return GetLevelState() == LevelState::Play || !game.Run("Core.Restart") || HasFailure();
        };
        return game.WaitUntil(isPlayed) && GetLevelState() == LevelState::Play;
    };
    ASSERT_TRUE(insistUntilPlay());
    ASSERT_TRUE(game.Run("Core.Restart") && game.Frame());
    EXPECT_EQ(GetLevelState(), LevelState::CloseMenus);
    EXPECT_TRUE(insistUntilPlay());
    EXPECT_EQ(game.TakeOutput(), "");
}

/// Goes from the front end to the first frame of the state.
static bool EnterFort(GameDriver &game, LevelState state)
{
    if (!game.ReachFrontEnd() || !game.Run(kStartFort))
    {
        return false;
    }
    const char *line = state == LevelState::Results ? "Dravik2.Cheat.SkipLevel" : "Core.Restart";
    return (state < LevelState::Play || (game.ReachPlay() && game.Run(line))) &&
           game.WaitUntil([state] { return GetLevelState() == state; });
}

TEST(FlowInTheFort, IsLeftWhileItLoadsRestartsOrEnds)
{
    Player player(kQuick);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.See(Names::kMainMenuPage));
    const auto inTheMenus = CountWhatLives();
    for (const LevelState state : {LevelState::Load, LevelState::CloseMenus, LevelState::Restore, LevelState::Results})
    {
        SCOPED_TRACE(static_cast<i32>(state));
        ASSERT_TRUE(EnterFort(player, state) && player.Run("Core.Quit"));
        ASSERT_TRUE(player.See(Names::kMainMenuPage));
        EXPECT_EQ(CountWhatLives(), inTheMenus);
        EXPECT_FALSE(IsScreenFadeActive());
        EXPECT_EQ(player.TakeOutput(), "");
    }

    // Leaves when a part of the level is loaded, and again before the menus are.
    ASSERT_TRUE(EnterFort(player, LevelState::Load));
    const f32 *progress = FindConsoleVariable(u"Load.Progress")->mStorage.mFloat;
    ASSERT_TRUE(player.WaitUntil([progress] { return *progress > 0.3f; }) && player.Run("Core.Quit"));
    player.Frame();
    ASSERT_TRUE(player.Run(kStartFort) && player.ReachPlay());
    EXPECT_EQ(CountBurningLights(), GetFortLamps().mCount + 1); // and the sun
    CheckTheGround(player);
    EXPECT_EQ(player.TakeOutput(), "");
}

static void CloseTheWindow(GameDriver &game)
{
    FeedClose();
    game.Frame();
    EXPECT_FALSE(game.Frame());
    EXPECT_EQ(CountWhatLives(), std::tuple(0u, 0u, 0u, 0u, 0u, GetMenuPages().mCount));
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(FlowInTheFort, ProgramEndsInTheMiddleOfEveryLoad)
{
    // Start-up has three: common files, the game's, the front end's.
    for (u32 loads = 1; loads <= 3; ++loads)
    {
        SCOPED_TRACE(loads);
        GameDriver game(kQuick);
        for (u32 load = 0; load < loads; ++load)
        {
            // A quick loader may be done within one frame.
            ASSERT_TRUE(game.WaitUntil([] { return !IsLoading(); }));
            ASSERT_TRUE(game.WaitUntil([] { return IsLoading() || GetFeSubState() != FeStart; }));
        }
        CloseTheWindow(game);
    }
    for (const LevelState state : {LevelState::Load, LevelState::Restore})
    {
        GameDriver game(kQuick);
        ASSERT_TRUE(EnterFort(game, state));
        CloseTheWindow(game);
    }
    GameDriver game(kQuick);
    ASSERT_TRUE(EnterFort(game, LevelState::Load) && game.Run("Core.Quit") && game.Frame());
    CloseTheWindow(game);
}
}
