// Shooters' other actions: throwing grenades, running from them, fighting from cover, changing position.

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/perception/perception_record.h"
#include "ai/perception/stimuli.h"
#include "ai/squads/squad.h"
#include "ai/tasks/game_support.h"
#include "core/maths/random.h"
#include "data/fort/fort_plan.h"
#include "effects/data/effect_stores.h"
#include "effects/runtime/effect_instance.h"
#include "effects/runtime/effect_list.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/nodes/node.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint.h"
#include "game/cameras/fly_camera.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/characters/player_spawn.h"
#include "game/characters/reference_points.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/framework/move_requests.h"
#include "game/objects/projectile.h"
#include "game/objects/sniper_point.h"
#include "game/objects/turret.h"
#include "game/spawners/spawn_controller.h"
#include "game/weapons/firearm.h"
#include "game/weapons/item.h"
#include "game/weapons/item_definition.h"
#include "physics/collision/ray_cast.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/player.h"

namespace Kovra
{
namespace
{
class Tactics : public testing::Test
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(mGame.StartLevel(Names::kFortLevel));
        EmptyTheFort(mGame);
        SeedRandom(5);
        mGame.Wait(1);
        GetActor().mDowned.mIsInvulnerable = true; // he only watches
    }

    static Actor &GetActor() { return *FindActor(FindLocalPlayerActor()->GetId()); }
    static void PutPlayer(const Vector3 &place) { gLogicHooks.mPlaceObject(GetActor().GetId(), place, {}); }

    static CharacterAiController &GetMind(Actor &actor) { return *static_cast<CharacterAiController *>(actor.GetAi()); }

    void SaveAndRestart()
    {
        ASSERT_TRUE(SaveCheckpoint() && RestartFromCheckpoint(true)); // the game itself waits until no enemy is close
        ASSERT_TRUE(mGame.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame.ReachPlay());
        GetActor().mDowned.mIsInvulnerable = true;
    }

    static NameHash GetMove(const Actor &actor)
    {
        const ActorClient *client = actor.FindClient();
        const MoveManager *moves = client ? client->GetMoveManager() : nullptr;
        return moves && moves->GetCurrentMove() ? moves->GetCurrentMove()->GetId() : 0;
    }

    /// Adds a marksman who knows where the player is. The player is visible from the posts.
    Actor &AddMarksman()
    {
        PutPlayer(At(0.5f, -9.7f, 0)); // past where the gate falls behind him
        Actor &marksman = AddEnemy("Marksman", At(1, -46, 0));
        mGame.Wait(0.1f);
        GetCharacterBrain(marksman)->AcquireNearestTarget(true);
        return marksman;
    }

    static bool IsAtPost(Actor &marksman)
    {
        const SniperPoint *post = GetSniperPoints().FindClassInstance(GetMind(marksman).mMemory.mPendingSniperPoint);
        return post && Length3(post->mPosition - marksman.GetPosition()) < 1 && GetMind(marksman).mAim.mTakesItsTime;
    }

    static bool Shoots(const Actor &actor)
    {
        const Item *weapon = actor.GetCurrentWeapon();
        return weapon && weapon->GetState() == ItemState::Acting && weapon->GetActionCode() == u8(FireMode::Single);
    }

    /// Takes a picture from beside the enemy, on the player's side.
    void Show(const char *name, const Actor &enemy)
    {
        const Vector3 way = Normalised(GetActor().GetPosition() - enemy.GetPosition());
        const Vector3 middle = enemy.GetPosition() + kWorldUp * 0.9f;
        const Vector3 eye = middle + way * 2.5f + Cross3(way, kWorldUp) * 2.5f + kWorldUp * 1.2f;
        StartFlyCamera(eye, MatrixFromDirection(middle - eye));
        ShowWorldPasses(true);
        mGame.Frame();
        mGame.TakePicture(name);
        ShowWorldPasses(false);
        gIsFlyCameraOn = false;
    }

    static const GenericProjectile *FindGrenade()
    {
        for (const GenericProjectile *grenade : GetProjectiles())
        {
            if (grenade->IsLaunched())
            {
                return grenade;
            }
        }
        return nullptr;
    }

    /// Adds a grenade of the player's, which explodes after 4 seconds.
    static void AddGrenade(const Vector3 &place)
    {
        auto *grenade = new GenericProjectile(kNoEntity, GetActor().GetId());
        grenade->mBlueprintName = HashName("grenade");
        grenade->mBlueprintCategory = kItemCategory;
        ApplyObjectBlueprint(*grenade);
        grenade->ReapplyState();
        grenade->Launch(place, {}, {}, GetActor().GetId(), 1, 4);
    }

    static constexpr f32 kFrame = 1.0f / 30;
    Player mGame{{.mDrawsWorld = false}};
};
}

TEST_F(Tactics, WhoHidesGetsAGrenade)
{
    PutPlayer(At(-1, 2, 0));
    Actor &enemy = AddEnemy("Rifleman", At(-1, -4, 0));
    GetMind(enemy).mMemory.mCover[0].mEntity = enemy.GetId(); // so he looks for no cover
    ASSERT_TRUE(mGame.WaitUntil([&] { return GetMind(enemy).IsTargetKnown(GetActor().GetId(), 0); }));
    PutPlayer(At(-2, 10.4f, 0));
    ASSERT_TRUE(mGame.WaitUntil([] { return FindGrenade() != nullptr; }));
    EXPECT_EQ(FindGrenade()->GetOwnerId(), enemy.GetId());
    Show("rifleman_throws", enemy);
    const Vector3 way = GetActor().GetPosition() - enemy.GetPosition();
    EXPECT_GT(Dot3(FindGrenade()->GetVelocity(), way), 0);
    // Afterwards the enemy may look at the grenade: it lies there for a while, and doesn't kill an unhurt player.
    enemy.SetAiPaused(true);
    GetActor().mDowned.mIsInvulnerable = false;
    f32 lying = 0;
    const GenericProjectile *grenade = FindGrenade();
    for (f32 time = 0; grenade && time < 20; time += kFrame, mGame.Frame(kFrame), grenade = FindGrenade())
    {
        const bool lies = Length3(grenade->GetVelocity()) < 1;
        if (lies && lying == 0)
        {
            PutPlayer(grenade->GetPosition() + kWorldUp * 0.1f);
        }
        lying += lies ? kFrame : 0;
    }
    EXPECT_GT(lying, 1);
    EXPECT_FALSE(grenade);
    EXPECT_LT(GetActor().GetHealth(), 50);
    EXPECT_GT(GetActor().GetHealth(), 0);
    EXPECT_FALSE(GetActor().IsDown());
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(Tactics, WhoOnlyHeardHimHurries)
{
    PutPlayer(At(-2, 10.4f, 0));
    for (const char *kind : {"Drudge", "Climber", "Rifleman"})
    {
        Actor &enemy = AddEnemy(kind, At(-1, -12, 0));
        mGame.Wait(0.5f);
        PostWeaponStimulus(GetActor().GetId(), GetActor().GetPosition(), StimulusKind::kShot, 1);
        SpeedClass fastest = SpeedClass::Idle;
        for (f32 time = 0; time < 4 && !GetMind(enemy).IsTargetKnown(GetActor().GetId(), 0); time += 0.1f)
        {
            mGame.Wait(0.1f);
            fastest = std::max(fastest, enemy.mSpeedClass);
        }
        EXPECT_GE(fastest, SpeedClass::Medium) << kind;
        DestroyEntityAndNotify(enemy);
    }
}

TEST_F(Tactics, GoesRoundToHisSide)
{
    PutPlayer(At(-1, 2, 0));
    Actor &enemy = AddEnemy("Rifleman", At(1, -12, 0));
    GetMind(enemy).mMemory.mCover[0].mEntity = enemy.GetId(); // so he looks for no cover
    GetMind(enemy).mMemory.mDefaultMode.mValue = u32(SquadRole::Rear);
    const Vector3 first = Normalised(enemy.GetPosition() - GetActor().GetPosition());
    ASSERT_TRUE(mGame.WaitUntil([&] { return GetMind(enemy).IsTargetKnown(GetActor().GetId(), 0); }, kFrame));
    f32 least = 1;
    for (f32 time = 0; time < 12; time += kFrame)
    {
        mGame.Frame(kFrame);
        least = std::min(least, Dot3(first, Normalised(enemy.GetPosition() - GetActor().GetPosition())));
    }
    EXPECT_GT(GetMind(enemy).mTacticalPath.mNodes.GetCount(), 1u);
    EXPECT_LT(least, 0.6f) << "he comes from another side";
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(Tactics, NoGrenadeFallsAmongFriends)
{
    constexpr u32 kThrowItem = 1012;
    PutPlayer(At(-1, 4, 0));
    Actor &enemy = AddEnemy("Rifleman", At(-1, -8, 0));
    ASSERT_TRUE(mGame.WaitUntil([&] { return GetMind(enemy).IsTargetKnown(GetActor().GetId(), 0); }));
    Actor &friendOfHis = AddEnemy("Drudge", At(1, 4, 0));
    GetMind(enemy).PushTask(kThrowItem, true);
    for (u32 step = 0; step < 30; ++step)
    {
        mGame.Frame(0.1f);
        ASSERT_FALSE(FindGrenade()) << step;
    }
    friendOfHis.Kill();
    GetMind(enemy).PushTask(kThrowItem, true);
    EXPECT_TRUE(mGame.WaitUntil([] { return FindGrenade() != nullptr; }));
}

TEST_F(Tactics, LeapsAwayFromGrenades)
{
    PutPlayer(At(-1, 4, 0));
    Actor &enemy = AddEnemy("Rifleman", At(-1, -8, 0));
    ASSERT_TRUE(mGame.WaitUntil([&] { return GetMind(enemy).IsTargetKnown(GetActor().GetId(), 0); }));
    AddGrenade(enemy.GetPosition() + At(0, 1.5f, 1));
    const Vector3 start = enemy.GetPosition();
    f32 farthest = 0;
    for (u32 frame = 0; frame < 150 && FindGrenade(); ++frame)
    {
        mGame.Frame(kFrame);
        farthest = std::max(farthest, Length3(enemy.GetPosition() - start));
        if (frame == 45)
        {
            Show("rifleman_leaps", enemy);
        }
    }
    EXPECT_GT(farthest, 2);
    EXPECT_GT(enemy.GetHealth(), 0);
    // And then he goes on.
    EXPECT_TRUE(mGame.WaitUntil([&] { return GetMind(enemy).GetCurrentTargetId() == GetActor().GetId(); }));
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(Tactics, LeapsFromNoWallAndTurnsToAGrenadeBehindHim)
{
    Actor &leaper = AddEnemy("Rifleman", At(1.6f, 17.9f, 5)), &ducker = AddEnemy("Rifleman", At(-1, -8, 0));
    mGame.Wait(4);
    const auto reacts = [](const Actor &enemy) { return GetMove(enemy) == MoveId::kGrenadeReaction; };
    const Vector3 start = leaper.GetPosition();
    AddGrenade(start + At(-2.6f, 0, 0.6f));
    ASSERT_TRUE(mGame.WaitUntil([&] { return reacts(leaper); }, kFrame));
    mGame.Wait(1.5f, kFrame);
    EXPECT_GT(Length3(leaper.GetPosition() - start), 2);
    EXPECT_NEAR(leaper.GetPosition().y, start.y, 0.2f) << "he stays on the wall walk";
    const Vector3 landed = leaper.GetOrientation().GetForward();
    ASSERT_TRUE(mGame.WaitUntil([] { return !FindGrenade(); }, kFrame));
    mGame.Wait(1, kFrame);
    EXPECT_GT(Dot3(leaper.GetOrientation().GetForward(), landed), 0.9f) << "he doesn't turn back to look round";

    const Vector3 ahead = ducker.GetOrientation().GetForward();
    const Vector3 way = Normalised(Cross3(ahead, kWorldUp) * 0.45f - ahead);
    AddGrenade(ducker.GetPosition() + way * 1.5f + kWorldUp * 0.6f);
    ASSERT_TRUE(mGame.WaitUntil([&] { return reacts(ducker) || !FindGrenade(); }, kFrame));
    mGame.Wait(0.7f, kFrame);
    EXPECT_TRUE(reacts(ducker));
    EXPECT_GT(GetMind(ducker).GetHostPosition(BoneName::kEyes).y - ducker.GetPosition().y, -1.2f) << "he has ducked";
    EXPECT_GT(Dot3(ducker.GetOrientation().GetForward(), way), 0.5f) << "he has turned to it";
}

TEST_F(Tactics, GunnersStayAtTheirGunsForAGrenade)
{
    PutPlayer(At(-1, 4, 0));
    Actor &enemy = AddEnemy("Rifleman", kFortGunner);
    mGame.Wait(0.5f);
    LocomotionMoveRequest mount;
    mount.mMove = MoveId::kMount;
    mount.mPartner = (*GetTurretClients().begin())->GetId();
    ASSERT_TRUE(RequestMove(enemy.GetId(), mount));
    ASSERT_TRUE(mGame.WaitUntil([&] { return enemy.mTurret == mount.mPartner && GetMove(enemy) == 0; }));
    AddGrenade(enemy.GetPosition() + At(0, 1.5f, 1));
    for (u32 frame = 0; frame < 60; ++frame)
    {
        mGame.Frame(kFrame);
        ASSERT_FALSE(IsGrenadeNear(GetMind(enemy)));
        ASSERT_NE(GetMove(enemy), MoveId::kGrenadeReaction);
    }
    EXPECT_EQ(enemy.mTurret, mount.mPartner);

    auto &gun = *static_cast<Firearm *>(FindTurretClient(mount.mPartner)->GetCurrentWeapon());
    gun.RequestWeaponAction(static_cast<u8>(FireMode::Automatic), 0);
    const u32 full = gun.GetClipRounds();
    mGame.Wait(0.5f, kFrame);
    ASSERT_LT(gun.GetClipRounds(), full);
    KillCharacter(enemy.GetId());
    mGame.Wait(0.1f, kFrame);
    const u32 left = gun.GetClipRounds();
    mGame.Wait(1, kFrame);
    EXPECT_EQ(gun.GetClipRounds(), left) << "nobody pulls its trigger any more";
}

/// Reloading takes longer than the fuse.
TEST_F(Tactics, DropsWhatHeDoesForAGrenade)
{
    constexpr u32 kReload = 1003;
    PutPlayer(At(-1, 4, 0));
    Actor &enemy = AddEnemy("Rifleman", At(-1, -8, 0));
    GetMind(enemy).mMemory.mCover[0].mEntity = enemy.GetId(); // so he looks for no cover
    const auto reloads = [&]
    {
        BehaviourTask *top = GetMind(enemy).GetTaskStackTop();
        const BehaviourTask *reload = top ? FindChildTaskOfType(*top, kReload, true) : nullptr;
        return reload && !reload->HasFlag(BehaviourTask::Done);
    };
    ASSERT_TRUE(mGame.WaitUntil([&] { return GetMind(enemy).IsTargetKnown(GetActor().GetId(), 0); }));
    for (const bool hasGrenade : {false, true})
    {
        enemy.GetCurrentWeapon()->SetUnits(0);
        ASSERT_TRUE(mGame.WaitUntil(reloads, kFrame));
        if (hasGrenade)
        {
            AddGrenade(enemy.GetPosition() + At(0, 1.5f, 1));
        }
        f32 time = 0;
        for (; time < 6 && reloads(); time += kFrame)
        {
            mGame.Frame(kFrame);
        }
        EXPECT_EQ(time < 0.8f, hasGrenade) << time;
    }
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(Tactics, FightsFromCover)
{
    PutPlayer(At(-1, 4, 0));
    Actor &enemy = AddEnemy("Rifleman", At(-5, -9, 0));
    u32 rises = 0, sits = 0, shots = 0;
    NameHash last = 0;
    for (u32 frame = 0; frame < 900 && !(sits >= 2 && rises >= 1 && shots >= 1); ++frame)
    {
        mGame.Frame(kFrame);
        const ActorClient *client = enemy.FindClient();
        const MoveManager *moves = client ? client->GetMoveManager() : nullptr;
        const NameHash move = moves && moves->GetCurrentMove() ? moves->GetCurrentMove()->GetId() : 0;
        sits += move != last && move == HashName("Dravik2_Move_AICover_In");
        rises += move != last && move == MoveId::kPositioned;
        const Item *weapon = enemy.GetCurrentWeapon();
        const bool shoots = weapon && weapon->GetState() == ItemState::Acting;
        if (shoots && shots == 0)
        {
            Show("rifleman_over_cover", enemy);
        }
        if (move != last && sits == 2)
        {
            Show("rifleman_in_cover", enemy);
        }
        shots += shoots;
        last = move;
    }
    EXPECT_GE(sits, 2u);
    EXPECT_GE(rises, 1u);
    EXPECT_GE(shots, 1u);
    const Node *cover = GetNodes().FindClassInstance(GetMind(enemy).mMemory.mCover[0].mEntity);
    ASSERT_TRUE(cover);
    EXPECT_LT(Length3(enemy.GetPosition() - cover->mPosition), 1.5f);
    // The wall is between them.
    RayQuery query{.mStart = cover->mPosition + kWorldUp * 0.6f};
    query.mDirection = GetActor().GetPosition() + kWorldUp - query.mStart;
    query.mLength = NormaliseVector3(query.mDirection);
    RayHit hit;
    EXPECT_TRUE(RayTestStaticWorld(query, hit));
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(Tactics, CaptainCallsTheDeadToHisSide)
{
    PutPlayer(At(-1, 4, 0));
    Actor &captain = AddEnemy("Captain", At(-1, -10, 0));
    const SpawnController &spawner = **GetSpawnControllers().begin();
    captain.mSpawner = spawner.GetId();
    const auto countDead = [&]
    {
        u32 count = 0;
        for (const Actor *actor : GetActors())
        {
            count += actor != &captain && actor->mPlayer == kNoEntity && actor->GetHealth() > 0;
        }
        return count;
    };
    ASSERT_TRUE(mGame.WaitUntil([&] { return countDead() > 0; }));
    const u32 called = countDead();
    EXPECT_GT(called, 1u);
    for (const Actor *actor : GetActors())
    {
        const bool isCalled = actor != &captain && actor->mPlayer == kNoEntity;
        EXPECT_TRUE(!isCalled || GetCharacterBrain(*actor)->FindAnyRecord(GetActor().GetId())) << "whom they come for";
    }
    mGame.Wait(0.5f);
    Show("captain_calls", captain);
    // The enemies go after the player, and no more spawn at first.
    const auto isHunted = [&]
    {
        bool isHunted = false;
        for (const Actor *actor : GetActors())
        {
            isHunted |= actor != &captain && actor->mPlayer == kNoEntity &&
                        Length3(actor->GetPosition() - captain.GetPosition()) > 5;
        }
        return isHunted;
    };
    EXPECT_TRUE(mGame.WaitUntil(isHunted));
    EXPECT_EQ(countDead(), called);
    // They die with him.
    SendEntityMessage(spawner, CreateEntityMessage(MessageId::KillSpawned), spawner.GetId());
    mGame.Wait(1);
    EXPECT_EQ(countDead(), 0u);
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(Tactics, WhoWasCalledGetsUpAfterACheckpoint)
{
    PutPlayer(At(-1, 4, 0));
    const EntityId captain = AddEnemy("Captain", At(-1, -10, 0)).GetId();
    const auto findCalled = [captain]() -> const Actor *
    {
        for (const Actor *actor : GetActors())
        {
            if (actor->GetId() != captain && actor->mPlayer == kNoEntity)
            {
                return actor;
            }
        }
        return nullptr;
    };
    ASSERT_TRUE(mGame.WaitUntil(findCalled));
    SaveAndRestart();
    ASSERT_TRUE(findCalled());
    const EntityId called = findCalled()->GetId();
    const Vector3 start = findCalled()->GetPosition();
    EXPECT_TRUE(mGame.WaitUntil([&] { return Length3(FindActor(called)->GetPosition() - start) > 2; }));
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(Tactics, MarksmenLeaveThePostAtWhichTheyWereHit)
{
    Actor &marksman = AddMarksman();
    CharacterAiController &mind = GetMind(marksman);
    const auto getPost = [&] { return GetSniperPoints().FindClassInstance(mind.mMemory.mPendingSniperPoint); };
    const auto isThere = [&]
    {
        mind.mAim.mShotsBeforeMove = 9;
        return IsAtPost(marksman);
    };
    ASSERT_TRUE(mGame.WaitUntil(isThere));
    const SniperPoint *post = getPost();
    for (u32 i = 0; i < 20; ++i)
    {
        mGame.Wait(0.1f);
        mind.mAim.mShotsBeforeMove = 9;
    }
    EXPECT_EQ(getPost(), post) << "nobody has noticed him";
    SendDamageEvent(MakeDamageEvent(HashName("Bullet"), marksman.GetId(), 5, GetActor().GetId()));
    EXPECT_TRUE(mGame.WaitUntil([&] { return isThere() && getPost() != post; }));

    // A marksman who lies at his post gets up before he leaves it.
    marksman.SetActorConditionState(Posture::Prone);
    PutPlayer(At(-9.5f, 9, -3.2f));
    const Vector3 place = marksman.GetPosition();
    EXPECT_TRUE(mGame.WaitUntil([&] { return Length3(marksman.GetPosition() - place) > 4; }));
    EXPECT_EQ(marksman.GetPosture(), Posture::Stand);
    EXPECT_EQ(mGame.TakeOutput(), "");
}

/// The marksman's scope flashes before he shoots.
TEST_F(Tactics, MarksmenGiveThemselvesAwayBeforeEachShot)
{
    Actor &marksman = AddMarksman();
    ASSERT_TRUE(mGame.WaitUntil([&] { return IsAtPost(marksman); }));
    const EffectTemplate *glint = FindEffectTemplate(HashName(Names::kGlintEffect));
    const auto flashes = [glint]
    {
        const auto &effects = GetEffects();
        return std::any_of(effects.begin(),
                           effects.end(),
                           [glint](const EffectInstance *effect) { return effect->GetTemplate() == glint; });
    };
    u32 shots = 0;
    f32 time = 0, lastFlash = -9;
    for (bool didShoot = false, didFlash = false; time < 40 && shots < 4; time += kFrame)
    {
        // The player looks there, like somebody who wonders who is shooting at him.
        FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(
            Normalised(marksman.GetPosition() - GetActor().GetPosition()));
        mGame.Frame(kFrame);
        const bool isFlashing = flashes();
        lastFlash = isFlashing && !didFlash ? time : lastFlash;
        didFlash = isFlashing;
        if (const bool shoots = Shoots(marksman); shoots != std::exchange(didShoot, shoots) && shoots)
        {
            ++shots;
            EXPECT_GT(time - lastFlash, 0.3f) << shots;
            EXPECT_LT(time - lastFlash, 1.2f) << shots;
        }
    }
    EXPECT_GE(shots, 4u);
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(Tactics, MarksmenGoOnAfterACheckpoint)
{
    const EntityId id = AddMarksman().GetId();
    const auto shoots = [id] { return Shoots(*FindActor(id)); };
    // A checkpoint on his way to the post.
    ASSERT_TRUE(mGame.WaitUntil([id] { return GetMind(*FindActor(id)).mMemory.mSniperPoints[1].mEntity != kNoEntity; },
                                kFrame));
    mGame.Wait(0.3f);
    SaveAndRestart();
    ASSERT_TRUE(FindActor(id));
    f32 time = 0;
    for (; time < 20 && !shoots(); time += kFrame)
    {
        mGame.Frame(kFrame);
    }
    EXPECT_LT(time, 20) << "he hasn't found his post again";
    ASSERT_TRUE(mGame.WaitUntil([id] { return IsAtPost(*FindActor(id)); }));
    // At the post he has adapted to the distance.
    GetMind(*FindActor(id)).mAim.mFirstShots = 1;
    const EntityId post = GetMind(*FindActor(id)).mMemory.mPendingSniperPoint;
    SaveAndRestart();
    ASSERT_TRUE(FindActor(id));
    mGame.Wait(0.3f);
    EXPECT_TRUE(IsAtPost(*FindActor(id)));
    EXPECT_EQ(GetMind(*FindActor(id)).mMemory.mPendingSniperPoint, post);
    ASSERT_TRUE(mGame.WaitUntil(shoots, kFrame));
    mGame.Wait(0.5f);
    EXPECT_EQ(GetMind(*FindActor(id)).mAim.mFirstShots, 0);
    EXPECT_EQ(mGame.TakeOutput(), "");
}

/// He repeats whatever he was about to do there.
TEST_F(Tactics, RiflemenKeepTheirCoverAfterACheckpoint)
{
    PutPlayer(At(-1, 4, 0));
    const EntityId id = AddEnemy("Rifleman", At(-5, -9, 0)).GetId();
    for (const NameHash move : {HashName("Dravik2_Move_AICover_Enter"), MoveId::kPositioned})
    {
        SCOPED_TRACE(move);
        ASSERT_TRUE(mGame.WaitUntil([&] { return GetMove(*FindActor(id)) == move; }, kFrame));
        const EntityId cover = GetMind(*FindActor(id)).mMemory.mCover[0].mEntity;
        SaveAndRestart();
        ASSERT_TRUE(FindActor(id));
        mGame.Wait(1.5f, kFrame);
        EXPECT_EQ(GetMind(*FindActor(id)).mMemory.mCover[0].mEntity, cover);
        const BehaviourTask *top = GetMind(*FindActor(id)).GetTaskStackTop();
        constexpr u32 kFightsBehind = 2000;
        const BehaviourTask *fight =
            top ? FindChildTaskOfType(const_cast<BehaviourTask &>(*top), kFightsBehind, true) : nullptr;
        EXPECT_TRUE(fight && fight->HasFlag(BehaviourTask::Running) && !fight->HasFlag(BehaviourTask::Done));
    }
    EXPECT_EQ(mGame.TakeOutput(), "");
}
}
