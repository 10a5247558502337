// The dead come for the lamp.

#include "ai/characters/character_controller.h"
#include "audio/sounds/sound_events.h"
#include "core/console/registry.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/objectives/objective.h"
#include "entity/classes/objectives/objective_marker.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint.h"
#include "frontend/hud/objective_panel.h"
#include "game/characters/players.h"
#include "game/spawners/spawn_controller.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/page_checks.h"
#include "tests/program/player.h"

#include <algorithm>
#include <cstdlib>
#include <set>
#include <utility>

namespace Kovra
{
static Objective &GetHold()
{
    return *GetObjectives().FindClassInstance(HoldLampObjective);
}

/// Plays the mission until the lamp is lit, without anybody in the fort.
static void LightTheLamp(GameDriver &game)
{
    game.Wait(1);
    EmptyTheFort(game);
    for (const u32 objective : {GetInObjective, ClearYardObjective, FindOilObjective, CarryOilObjective})
    {
        SendEntityMessage(GetHold(), CreateEntityMessage(MessageId::CompleteObjective), objective);
        game.Wait(0.3f);
    }
    game.Wait(1);
}

static void SetRate(f32 rate)
{
    SendEntityMessage(
        GetHold(), CreateEntityMessage(MessageId::SetObjectiveRate, FloatPayload{rate}), HoldLampObjective);
}

/// Counts the places that the HUD points at.
static u32 CountSigns()
{
    std::set<std::pair<f32, f32>> places;
    for (const ObjectiveClient *objective : GetObjectiveList())
    {
        for (const EntityId id : objective->GetContent().mMarkers)
        {
            const ObjectiveMarkerClient *marker = GetObjectiveMarkerClients().FindClassInstance(id);
            if (objective->GetContent().mState == ObjectiveState::Ready && marker && marker->IsActive() &&
                (!marker->mHasVolume || objective->GetChosenMarker() == id))
            {
                places.insert({marker->GetPosition().x, marker->GetPosition().z});
            }
        }
    }
    return static_cast<u32>(places.size());
}

static Actor *FindAttacker()
{
    for (Actor *actor : GetActors())
    {
        if (actor->mPlayer == kNoEntity && actor->GetHealth() > 0)
        {
            return actor;
        }
    }
    return nullptr;
}

TEST(Assault, NobodyLooksForWhoWaitsAtTheStart)
{
    GameDriver game({.mWidth = 320, .mHeight = 240, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    const Actor &player = *FindActor(FindLocalCharacter());
    for (u32 second = 0; second < 15; ++second)
    {
        game.Wait(1);
        ASSERT_EQ(player.GetHealth(), player.GetMaximumHealth()) << second;
    }
}

TEST(Assault, ComesThoughTheGarrisonStillSleeps)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    gLogicHooks.mPlaceObject(FindLocalCharacter(), kFortTowerTop, {});
    game.Wait(1);
    EXPECT_GE(CountLivingEnemies(), 12u) << "as many as may fight at once";
    GoIntoSiege(game, 16);
    EXPECT_TRUE(game.WaitUntil([] { return HasAnybodyComeFrom(2800); }));
    EXPECT_EQ(GetObjectives().FindClassInstance(HoldGateObjective)->mContent.mState, ObjectiveState::NotReady)
        << "guards who only stand there don't raise the gate";
}

TEST(Assault, GoesOutAndIsLitAgain)
{
    Player game(kWithPictures);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    LightTheLamp(game);
    ASSERT_TRUE(GetHold().IsTimerRunning());
    gLogicHooks.mPlaceObject(FindLocalCharacter(), kFortTowerTop, {});
    SetRate(5);
    ASSERT_TRUE(game.WaitUntil(FindAttacker));

    // An enemy has reached the lamp, and stays there whatever his target is.
    const Objective &relight = *GetObjectives().FindClassInstance(FirstRelightObjective);
    const EntityId intruder = FindAttacker()->GetId();
    const ObjectiveMarker &lamp = *GetObjectiveMarkers().FindClassInstance(GetMarkerId(HoldLampObjective));
    EXPECT_FALSE(lamp.IsActive());
    bool isPointedAt = false;
    const auto isOut = [&]
    {
        isPointedAt |= lamp.IsActive();
        gLogicHooks.mPlaceObject(intruder, At(14.2f, 17.4f, 17), {});
        return relight.mContent.mState == ObjectiveState::Ready;
    };
    ASSERT_TRUE(game.WaitUntil(isOut));
    EXPECT_TRUE(isPointedAt) << "whoever is elsewhere is warned";
    const f32 left = GetHold().GetTimeLeft();
    SendEntityMessage(GetHold(), CreateEntityMessage(MessageId::KillSpawned), FindAttacker()->mSpawner);
    game.Wait(1);
    EXPECT_EQ(GetHold().GetTimeLeft(), left) << "the clock stands";
    Look(game, "mission_lamp_out");
    GetObjectivePanel().Clear();
    GetObjectivePanel().Add(*GetObjectiveClients().FindClassInstance(TunnelAttackObjective), ObjectivePanel::Line::New);
    ASSERT_TRUE(game.WaitUntil([] { return GetObjectivePanel().IsLineShown(1); }));
    Look(game, "mission_lamp_out_and_tunnel");
    CheckTexts(*FindMenuPage(HashName(Names::kHUDPage))); // it takes two rows
    EXPECT_TRUE(FindSoundEvent(HashName("Fort.LampOut"))->mWasPlayed);
    FeedKey('E', true);
    game.Wait(2);
    FeedKey('E', false);
    EXPECT_EQ(relight.mContent.mState, ObjectiveState::Completed);
    EXPECT_LT(GetHold().GetTimeLeft(), left);

    SetRate(40);
    gAreCutscenesSkipped = false;
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    u32 most = 0, mostSigns = 0; // at the same time
    const auto isOver = [&]
    {
        mostSigns = std::max(mostSigns, CountSigns());
        most = std::max(most, CountLivingEnemies());
        return GetHold().mContent.mState == ObjectiveState::Completed;
    };
    EXPECT_TRUE(game.WaitUntil(isOver));
    EXPECT_LE(most, 12u + 3u) << "and whom the captain calls";
    EXPECT_LE(mostSigns, 4u) << "that nobody has shut anything";
    game.Wait(0.5f);
    EXPECT_FALSE(FindAttacker());
    EXPECT_TRUE(IsCutscenePlaying());
    FindActor(FindLocalCharacter())->Kill(); // who has won can't lose any more
    EXPECT_TRUE(game.See(Names::kMissionCompletePage));
    Look(game, "mission_won");
    ASSERT_TRUE(game.Run("Core.Quit"));
    EXPECT_TRUE(game.See(Names::kMainMenuPage));
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Assault, NobodyIsSavedWhoIsAboutToDie)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    ASSERT_TRUE(game.WaitUntil(HasCheckpoint)) << "that of the beginning";
    const auto isSaved = [first = &GetCheckpointBuffer()] { return &GetCheckpointBuffer() != first; };
    EventLinkSet lost;
    lost.AddLink(MessageId::EndGame, ToGameSystem, EndGamePayload{.mKind = 0}, 3);
    FireLinkSet(lost, kNoEntity);
    RequestCheckpointSave();
    game.Wait(1);
    EXPECT_FALSE(isSaved()) << "he would lose again each time";
    ClearDelayedLinks();

    Actor &player = *FindActor(FindLocalCharacter());
    player.SetHealth(20);
    game.Wait(1);
    EXPECT_FALSE(isSaved());
    player.SetHealth(100);
    const EntityId drudge = AddEnemy("Drudge", player.GetPosition() + Vector3{2, 0, 0}).GetId();
    game.Wait(0.3f);
    EXPECT_FALSE(isSaved());
    DestroyEntityAndNotify(*FindActor(drudge));
    player.SetHealth(100);
    game.Wait(0.5f);
    EXPECT_TRUE(isSaved()) << "as soon as he is safe";
}

/// Players on the tower are seldom left alone, but mustn't be caught in a fight that they can't win.
TEST(Assault, OneAttackerOnTheStairsDoesntPreventACheckpoint)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    ASSERT_TRUE(game.WaitUntil(HasCheckpoint)) << "that of the beginning";
    gLogicHooks.mPlaceObject(FindLocalCharacter(), kFortTowerTop, {});
    game.Wait(1);
    EmptyTheFort(game);
    game.Wait(1); // a checkpoint of the beginning may still be due
    const auto addAttacker = [&game](const Vector3 &place)
    {
        Actor &attacker = AddEnemy("Drudge", place);
        static_cast<CharacterAiController &>(*attacker.GetAi()).SetAwareness(Awareness::Fighting);
        attacker.SetAiPaused(true);
        game.Wait(0.5f);
    };
    const auto isSaved = [&game]
    {
        const auto *last = &GetCheckpointBuffer();
        RequestCheckpointSave();
        game.Wait(1);
        return &GetCheckpointBuffer() != last;
    };
    addAttacker(At(17.3f, 14.7f, 9));
    EXPECT_TRUE(isSaved());
    for (const f32 x : {-1.0f, 0.0f, 1.0f, 2.0f})
    {
        addAttacker(At(x, -46, 0)); // beyond the bridge
    }
    EXPECT_TRUE(isSaved()) << "they are far away";
    for (const f32 x : {-9.0f, -7.0f, -5.0f, -3.0f})
    {
        addAttacker(At(x, -2, 0)); // in the yard
    }
    EXPECT_FALSE(isSaved()) << "too many are left";
}

TEST(Assault, KegsAreCarriedToTheLamp)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    LightTheLamp(game); // from far away
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    const EntityId carrier = AddEnemy("Fuse.Attacker", At(0, -12, 0)).GetId();
    Vector3 last;
    const auto isGone = [&]
    {
        const Actor *actor = FindActor(carrier);
        last = actor ? actor->GetPosition() : last;
        return !actor || actor->GetHealth() <= 0;
    };
    EXPECT_TRUE(game.WaitUntil(isGone));
    EXPECT_LT(Length3(last - kFortLamp), 4);
    EXPECT_EQ(GetObjectives().FindClassInstance(FirstRelightObjective)->mContent.mState, ObjectiveState::Ready);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Assault, WhoSeesNobodyComesAndLooks)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    const EntityId player = FindLocalCharacter();
    FindActor(player)->SetActorOptionByte(true);
    gLogicHooks.mPlaceObject(player, At(-9, -2, 0), {}); // in the yard
    game.Wait(0.5f);
    const auto add = [](const char *blueprint, const Vector3 &place) -> CharacterAiController &
    {
        auto &mind = static_cast<CharacterAiController &>(*AddEnemy(blueprint, place).GetAi());
        mind.SetAwareness(Awareness::Fighting);
        return mind;
    };
    CharacterAiController &drudge = add("Drudge.Attacker", At(14.5f, 16.5f, 17)); // at the lamp
    CharacterAiController &marksman = add("Marksman.Attacker", At(7, -46, 0));
    EXPECT_TRUE(game.WaitUntil([&] { return drudge.IsTargetKnown(player, 1); }));
    EXPECT_TRUE(game.WaitUntil([&] { return marksman.IsTargetKnown(player, 1); }));
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Assault, GoesOnAfterDeath)
{
    GameDriver game({.mWidth = 320, .mHeight = 240, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    LightTheLamp(game);
    game.Wait(2);
    EmptyTheFort(game);
    gLogicHooks.mPlaceObject(FindLocalCharacter(), At(-11, 7.5f, 3.4f), {});
    SetRate(5);
    ASSERT_TRUE(game.WaitUntil([] { return GetHold().GetTimeLeft() < 195; }));
    ASSERT_TRUE(FindAttacker());
    FindActor(FindLocalCharacter())->Kill();
    game.Wait(5);
    ASSERT_TRUE(game.Run("Dravik2.Checkpoint.Load"));
    game.Wait(1);
    ASSERT_TRUE(game.ReachPlay());
    EXPECT_GT(FindActor(FindLocalCharacter())->GetHealth(), 0);
    const f32 left = GetHold().GetTimeLeft();
    EXPECT_GT(left, 200) << "from before the attack";
    game.Wait(1);
    EXPECT_LT(GetHold().GetTimeLeft(), left);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Assault, LastAttackIsNotRepeatedWhole)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    gLogicHooks.mPlaceObject(FindLocalCharacter(), kFortTowerTop, {});
    GoIntoSiege(game, 188);
    EmptyTheFort(game);
    game.Wait(1); // saves the checkpoint before it
    SetRate(20);
    ASSERT_TRUE(game.WaitUntil([] { return GetHold().GetTimeLeft() < 79; }));
    SetRate(1);
    EmptyTheFort(game);
    ASSERT_TRUE(game.WaitUntil([] { return GetHold().GetTimeLeft() < 74; }));
    FindActor(FindLocalCharacter())->Kill();
    game.Wait(5);
    ASSERT_TRUE(game.Run("Dravik2.Checkpoint.Load"));
    game.Wait(1);
    ASSERT_TRUE(game.ReachPlay());
    EXPECT_LT(GetHold().GetTimeLeft(), 80);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Assault, DISABLED_Trial)
{
    GameDriver game({.mWidth = 320, .mHeight = 240, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    LightTheLamp(game);
    const char *post = std::getenv("POST");
    Vector3 place = kFortTowerTop;
    if (post)
    {
        f32 x, z, height;
        std::sscanf(post, "%f,%f,%f", &x, &z, &height);
        place = At(x, z, height);
    }
    gLogicHooks.mPlaceObject(FindLocalCharacter(), place, {});
    for (u32 step = 0; step < 80 && GetLevelState() == LevelState::Play; ++step)
    {
        FindActor(FindLocalCharacter())->SetActorOptionByte(!std::getenv("MORTAL"));
        game.Wait(5);
        std::printf("%3.0f s, player %.0f at %.0f %.0f %.0f:",
                    double(360 - GetHold().GetTimeLeft()),
                    double(FindActor(FindLocalCharacter())->GetHealth()),
                    double(FindActor(FindLocalCharacter())->GetPosition().x),
                    double(FindActor(FindLocalCharacter())->GetPosition().z),
                    double(-FindActor(FindLocalCharacter())->GetPosition().y));
        for (Actor *actor : GetActors())
        {
            if (actor->mPlayer == kNoEntity && actor->GetHealth() > 0)
            {
                const Vector3 &at = actor->GetPosition();
                std::printf(
                    " %d(%.0f %.0f %.0f)", int(actor->mSpawner - 2800), double(at.x), double(at.z), double(-at.y));
            }
        }
        std::printf("\n%s", game.TakeOutput().c_str());
        std::fflush(stdout);
    }
}
}
