// Scenes that friends see together.

#include "data/fort/closing.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "flow/restarts.h"
#include "frontend/hud/hud_state.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/player_spawn.h"
#include "game/characters/players.h"
#include "gui/core/message_box.h"
#include "gui/core/open_pages.h"
#include "play/level_state.h"
#include "scenes/cutscene.h"
#include "scenes/cutscene_controller.h"
#include "scenes/films/fullscreen_movie.h"
#include "tests/together/party.h"

#include <cstring>

namespace Kovra
{
static f32 GetSceneTime(Party &party, u32 machine)
{
    return party[machine].Ask(
        [](GameDriver &)
        {
            const CutsceneObject *scene = FindCutscene(HashName("Opening"));
            return scene && scene->IsPlaying() ? scene->GetTime() : -1;
        });
}

static u32 CountPlayers()
{
    u32 count = 0;
    for (const ActorClient *person : GetActorClients())
    {
        count += person->GetPlayerId() != kNoEntity;
    }
    return count;
}

/// Counts the players' own figures, not the actors of the scene.
static u32 CountPlayersInPicture(GameDriver &)
{
    u32 count = 0;
    for (const ActorClient *person : GetActorClients())
    {
        count += person->GetPlayerId() != kNoEntity && !person->IsHidden();
    }
    return count;
}

TEST(TogetherInScenes, SeeTheSameMoment)
{
    constexpr f32 kClose = 0.25f; // seconds: the line takes some, and its messages may be lost once
    Party party(2, {.mDelay = 0.05f, .mLoss = 0.02f}, {.mDrawsWorld = false, .mHasScenes = true});
    ASSERT_TRUE(party.Begin(Names::kFortLevel));
    ASSERT_TRUE(party.WaitUntil([&] { return GetSceneTime(party, 0) > 0 && GetSceneTime(party, 1) > 0; }));
    party.Wait(1);
    EXPECT_NEAR(GetSceneTime(party, 1), GetSceneTime(party, 0), kClose);
    EXPECT_EQ(party[0].Ask(CountPlayersInPicture), 0u) << "the guest's has come after the scene has begun";
    EXPECT_EQ(party[1].Ask(CountPlayersInPicture), 0u);

    // A player whose machine has stood still for a moment catches up.
    party.Frame(1.5f);
    party.Wait(0.2f);
    EXPECT_NEAR(GetSceneTime(party, 1), GetSceneTime(party, 0), kClose);

    // A player who joins in the middle of a scene is told its position.
    party[1].Do([](GameDriver &) { StopAllCutscenes(); });
    party[0].Do(
        [](GameDriver &)
        {
            for (BaseEntity *entity : WalkEntities())
            {
                if (entity->IsKindOf(CutsceneController::kClass))
                {
                    entity->ReplicateState(GetPlayers()[1], true);
                }
            }
        });
    party.Wait(0.5f);
    EXPECT_NEAR(GetSceneTime(party, 1), GetSceneTime(party, 0), kClose);

    // Either player ends it for both.
    party[1].Do([](GameDriver &game) { game.PressKey(kKeySpace); });
    party.Wait(0.5f);
    EXPECT_EQ(GetSceneTime(party, 0), -1);
    EXPECT_EQ(GetSceneTime(party, 1), -1);

    // A film for everybody. Nobody is kicked because of it, and either player ends it for both.
    party[0].Do(
        [](GameDriver &)
        {
            FilmPayload film;
            std::strcpy(film.mName, "Films\\Fort_LVL01.ogv");
            EntityMessage *message = CreateEntityMessage(MessageId::PlayFullScreenFilm, film);
            message->mReliable = true;
            SendEntityMessage(*FindLocalPlayerActor(), message, ToAllMachines);
        });
    const auto isFilmPlaying = [](GameDriver &) { return IsFullscreenMoviePlaying(); };
    EXPECT_TRUE(party.WaitUntil([&] { return party[0].Ask(isFilmPlaying) && party[1].Ask(isFilmPlaying); }));
    for (u32 i = 0; i < 60; ++i)
    {
        party.Frame(0.1f); // nothing moves but the film
    }
    EXPECT_TRUE(party[0].Ask(isFilmPlaying) && party[1].Ask(isFilmPlaying));
    party[1].Do([](GameDriver &game) { game.PressKey(kKeySpace); });
    party.Wait(0.5f);
    EXPECT_FALSE(party[0].Ask(isFilmPlaying) || party[1].Ask(isFilmPlaying));
    for (u32 i = 0; i < 2; ++i)
    {
        EXPECT_EQ(party[i].Ask([](GameDriver &) { return CountPlayers(); }), 2u);
        EXPECT_EQ(party[i].TakeOutput(), "");
    }

    // A player wants to restart in the middle of a scene, and the other agrees. The scene isn't played again for
    // players who have seen it.
    for (u32 i = 0; i < 2; ++i)
    {
        party[i].Do([](GameDriver &) { FindCutscene(HashName("Opening"))->Start(true); });
    }
    party.Wait(1);
    party[1].Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Core.Restart")); });
    const auto isAsked = [](GameDriver &)
    { return GetFirstMessageBox() && GetFirstMessageBox()->mTextKey == HashName(kRestartWish); };
    ASSERT_TRUE(party.WaitUntil([&] { return party[0].Ask(isAsked); }));
    EXPECT_GT(GetSceneTime(party, 0), 0) << "it goes on meanwhile";
    party.Wait(1.1f);
    party[0].Do([](GameDriver &) { GetFirstMessageBox()->OnAccept(), CloseAllMessageBoxes(); });
    const auto isPlaying = [](GameDriver &)
    { return GetLevelState() == LevelState::Play && FindLocalCharacter() != kNoEntity && !HasCutsceneView(); };
    ASSERT_TRUE(party.WaitUntil([&] { return !party[0].Ask(isPlaying) && GetSceneTime(party, 0) < 0; }));
    ASSERT_TRUE(party.WaitUntil([&] { return party[0].Ask(isPlaying) && party[1].Ask(isPlaying); }));
    party.Wait(0.5f);
    EXPECT_EQ(party[1].Ask([](GameDriver &) { return CountPlayers(); }), 2u);

    // When a player leaves in the middle of a scene, the other still sees all of it.
    party[0].Do([](GameDriver &) { FindCutscene(HashName("Opening"))->Start(true); });
    party[1].Kill();
    party[0].Do(
        [](GameDriver &game)
        {
            game.Wait(2);
            EXPECT_TRUE(HasCutsceneView());
            game.PressKey(kKeySpace);
            game.Wait(0.5f);
            EXPECT_FALSE(HasCutsceneView());
            EXPECT_FALSE(FindActorClient(FindLocalCharacter())->IsHidden());
        });
}

/// When the column arrives, one player is down and the other has just died. They have won all the same.
TEST(TogetherInScenes, TheLastOneIsSeenToItsEnd)
{
    Party party(2, {.mDelay = 0.05f}, {.mDrawsWorld = false, .mHasScenes = true});
    ASSERT_TRUE(party.Begin(Names::kFortLevel));
    const auto seesScene = [](GameDriver &) { return HasCutsceneView(); };
    ASSERT_TRUE(party.WaitUntil([&] { return party[0].Ask(seesScene) && party[1].Ask(seesScene); }));
    party.Wait(1.5f);
    party[0].Do([](GameDriver &game) { game.PressKey(kKeySpace); });
    party.Wait(0.5f);
    party[0].Do(
        [](GameDriver &)
        {
            SendDamageEvent(MakeDamageEvent(HashName("Bullet"), FindLocalCharacter(), 1000));
            FindActor(FindPlayerCharacter(GetPlayers()[1]))->Kill();
        });
    party.Wait(0.3f);
    party[0].Do(
        [](GameDriver &)
        {
            Actor &wounded = *FindActor(FindLocalCharacter());
            EXPECT_EQ(wounded.GetPosture(), Posture::Down);
            wounded.mDowned.mDownTimer = 3;
            EventLinkSet links;
            AddClosing(links);
            FireLinkSet(links, kNoEntity);
        });
    party[1].Do([](GameDriver &) { FeedKey('W', true); }); // who wants to come back sees it first
    party.Wait(8);
    EXPECT_TRUE(party[0].Ask([](GameDriver &) { return FindLocalPlayerActor()->IsAlive(); }));
    for (u32 i = 0; i < 2; ++i)
    {
        EXPECT_TRUE(party[i].Ask(seesScene));
        EXPECT_EQ(party[i].Ask(CountPlayersInPicture), 0u);
        EXPECT_FALSE(party[i].Ask([](GameDriver &) { return gHUD.mIsEnabled; }));
    }
    // The victory is safe for both, the one who leaves and the one who stays. The pause of the first ends with him.
    party[0].Do([](GameDriver &game) { game.PressKey(kKeyEscape); });
    ASSERT_TRUE(party.WaitUntil([&] { return party[1].Ask([](GameDriver &) { return IsGamePaused(); }); }));
    party[0].Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Core.OnQuitPressed")); });
    party.Wait(0.2f);
    const auto isAskedForHimself = [](GameDriver &)
    { return GetFirstMessageBox() && GetFirstMessageBox()->mTextKey == HashName("Question.LeaveGame"); };
    EXPECT_TRUE(party[0].Ask(isAskedForHimself)) << "the other one goes on";
    party[0].Kill();
    const auto readsIt = [](GameDriver &) { return IsMenuPageListedOpen(HashName(Names::kMissionCompletePage)); };
    EXPECT_TRUE(party.WaitUntil([&] { return party[1].Ask(readsIt); }));
}

/// Started by hand. A third machine makes no difference.
TEST(TogetherInScenes, DISABLED_ThreeSeeTheSameAndOneEndsItForAll)
{
    Party party(3, {.mDelay = 0.05f, .mLoss = 0.02f}, {.mDrawsWorld = false, .mHasScenes = true});
    ASSERT_TRUE(party.Begin(Names::kFortLevel));
    const auto isSeenByAll = [&]
    { return GetSceneTime(party, 0) > 0 && GetSceneTime(party, 1) > 0 && GetSceneTime(party, 2) > 0; };
    ASSERT_TRUE(party.WaitUntil(isSeenByAll));
    party.Wait(1);
    for (const u32 guest : {1u, 2u})
    {
        EXPECT_NEAR(GetSceneTime(party, guest), GetSceneTime(party, 0), 0.4f); // its clock may still be off, too
    }
    party[2].Do([](GameDriver &game) { game.PressKey(kKeySpace); });
    party.Wait(0.5f);
    for (u32 i = 0; i < 3; ++i)
    {
        EXPECT_EQ(GetSceneTime(party, i), -1);
        EXPECT_FALSE(party[i].Ask([](GameDriver &) { return FindLocalPlayerActor()->IsHidden(); }));
        EXPECT_EQ(party[i].Ask([](GameDriver &) { return CountPlayers(); }), 3u);
        EXPECT_EQ(party[i].TakeOutput(), "");
    }
}
}
