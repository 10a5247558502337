// The player's character in the fort: he spawns, is hurt, dies and respawns.

#include "animation/character/animation_controller.h"
#include "data/fort/fort_plan.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/game_statistics.h"
#include "game/characters/player_info.h"
#include "game/characters/players.h"
#include "game/weapons/firearm.h"
#include "game/weapons/shot_score.h"
#include "render/core/view.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

namespace Kovra
{
static Actor *FindSoldier()
{
    return FindActor(FindLocalCharacter());
}

static u32 CountPlayersCharacters()
{
    u32 count = 0;
    for (const Actor *actor : GetActors())
    {
        count += actor->mPlayer != kNoEntity;
    }
    return count;
}

TEST(SoldierInTheFort, DiesAndComesBackWithTheCheckpointAndTheRestart)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    Actor *soldier = FindSoldier();
    ASSERT_TRUE(soldier && FindLocalPlayerActor());
    player.Wait(1);
    EXPECT_LT(Length3(soldier->GetPosition() - kFortStart), 0.2f);
    EXPECT_EQ(soldier->GetHealth(), 100);
    EXPECT_TRUE(FindLocalPlayerActor()->IsControlledByPlayer());

    const auto hurt = [&player](f32 amount)
    {
        SendDamageEvent(MakeDamageEvent(HashName("Base"), FindLocalCharacter(), amount));
        player.Frame();
        return FindSoldier() ? FindSoldier()->GetHealth() : -1;
    };
    EXPECT_EQ(hurt(30), 70);
    ASSERT_TRUE(player.ReachCheckpoint());
    NoteShot(1, 1, 200);
    EXPECT_EQ(hurt(200), 0);
    player.Wait(1);
    EXPECT_FALSE(FindLocalPlayerActor()->IsAlive());

    ASSERT_TRUE(player.Run("Dravik2.Checkpoint.Load"));
    ASSERT_TRUE(player.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && player.ReachPlay());
    ASSERT_TRUE(FindSoldier() && FindLocalPlayerActor());
    EXPECT_NEAR(FindSoldier()->GetHealth(), 70, 1);
    const u32(&counters)[GameStatistics::kCounterCount] = GetGameStats().mCounters;
    EXPECT_EQ(counters[u32(Statistic::BestShot)], 200u) << "a record stays";
    EXPECT_EQ(counters[u32(Statistic::Score)], 0u) << "what it was worth doesn't";
    EXPECT_EQ(CountPlayersCharacters(), 1u);

    ASSERT_TRUE(RestartFromCheckpoint(false));
    ASSERT_TRUE(player.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && player.ReachPlay());
    ASSERT_TRUE(FindSoldier() && FindLocalPlayerActor());
    EXPECT_EQ(FindSoldier()->GetHealth(), 100);
    EXPECT_EQ(CountPlayersCharacters(), 1u);
    EXPECT_EQ(hurt(30), 100) << "he has time to look round";
    player.Wait(3);
    EXPECT_EQ(hurt(30), 70);
    EXPECT_TRUE(player.WaitUntil([] { return FindSoldier()->GetHealth() == 100; })) << "he heals when left alone";
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(SoldierInTheFort, ShootsTheCaptainAndTakesHisPistol)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    ActorClient *soldier = FindLocalPlayerActor();
    ASSERT_TRUE(soldier);
    player.Wait(1);
    const RenderView view = GetCurrentView();
    const Vector3 ahead = view.mOrientation.GetForward();
    Vector3 place = view.mPosition + ahead * (Dot3(soldier->GetPosition() - view.mPosition, ahead) + 2.6f);
    place.y = soldier->GetPosition().y;
    auto *enemy = new Actor(kNoEntity);
    enemy->mBlueprintName = HashName("Captain");
    enemy->mBlueprintCategory = kActorCategory;
    ApplyObjectBlueprint(*enemy);
    enemy->SetTransform(place, MatrixFromDirection(-ahead), false);
    enemy->ReapplyState();
    enemy->ReplicateState(kNoEntity, true);
    player.Wait(0.5f);
    player.MoveMouse(0, 60); // at his chest
    player.Click();
    player.Wait(0.5f);
    const f32 whole = enemy->GetMaximumHealth();
    EXPECT_LT(enemy->GetHealth(), whole);
    EXPECT_EQ(enemy->GetLastAttacker(), soldier->GetId());

    // The captain is too big to react to each hit, but reacts when he has lost a fifth of his health.
    const CharacterAnimationController &captain = *enemy->FindClient()->GetAnimationController();
    player.Wait(1.5f);
    for (const f32 amount : {20.0f, 160.0f})
    {
        enemy->FindClient()->SetHealth(whole);
        DamageEvent shot = MakeDamageEvent(HashName("Base"), enemy->GetId(), amount, soldier->GetId());
        shot.mDirection = ahead;
        SendDamageEvent(shot);
        EXPECT_EQ(captain.IsFlinching(), enemy->GetHealth() <= 0.8f * whole) << enemy->GetHealth();
    }

    // Enemies are worth less once others have been called.
    enemy->SetAiPaused(true);
    const auto getWorth = [&]
    {
        player.Wait(1.5f);
        ShotScore score(static_cast<const Firearm &>(*soldier->GetCurrentWeapon()), 1, true);
        score.NotePoint({}, BulletPathSegment::Kind::Start, {});
        score.NoteHit(MakeDamageEvent(HashName("Base"), enemy->GetId(), 2 * whole, soldier->GetId()), nullptr);
        return score.GetScore();
    };
    const f32 worth = getWorth();
    SendEntityMessage(*enemy, CreateEntityMessage(MessageId::LowerKillFactor), ToAllMachines);
    EXPECT_GT(getWorth(), 0);
    EXPECT_LT(getWorth(), worth);

    // Guests hear late what their bullets have done, and may fire at others meanwhile.
    Actor &other = AddEnemy("Drudge", place + ahead * 2);
    other.SetAiPaused(true);
    player.Wait(1.5f);
    ShotScore burst(static_cast<const Firearm &>(*soldier->GetCurrentWeapon()), 1, true);
    burst.NotePoint({}, BulletPathSegment::Kind::Start, {});
    std::string kills;
    for (const Actor *victim : {enemy, &other, enemy, &other, enemy})
    {
        const f32 before = burst.GetScore();
        burst.NoteHit(MakeDamageEvent(HashName("Base"), victim->GetId(), 0.6f * whole, soldier->GetId()), nullptr);
        kills += burst.GetScore() > before ? '1' : '0';
        player.Wait(0.3f);
    }
    EXPECT_EQ(kills, "01100");

    // Hits on a body don't count against the enemy that rises again.
    player.Wait(1.5f);
    for (const f32 health : {0.0f, whole})
    {
        other.FindClient()->SetHealth(health);
        const f32 before = burst.GetScore();
        burst.NoteHit(MakeDamageEvent(HashName("Base"), other.GetId(), 2 * whole, soldier->GetId()), nullptr);
        EXPECT_EQ(burst.GetScore() > before, health > 0);
    }

    player.PressKey('2');
    EXPECT_TRUE(player.WaitUntil([soldier] { return soldier->GetCurrentWeapon()->GetId() == HashName("pistol"); }));
    EXPECT_EQ(player.TakeOutput(), "");
}
}
