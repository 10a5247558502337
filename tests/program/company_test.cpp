// The player's actions with others and with objects, played in the fort. Takes pictures: build/pictures/.

#include "ai/characters/character_controller.h"
#include "ai/control/ai_host.h"
#include "data/fort/fort_plan.h"
#include "data/level/shapes.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/places/start_point.h"
#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint.h"
#include "flow/level_states.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_spawn.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/player/player_object.h"
#include "game/objects/explosion.h"
#include "game/objects/pickup.h"
#include "game/objects/turret.h"
#include "game/weapons/firearm.h"
#include "physics/collision/ray_cast.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "render/core/view.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <set>
#include <vector>

namespace Kovra
{
namespace
{
constexpr f32 kStep = 1.0f / 30;
constexpr EntityId kFriend = 1001;

class Company : public testing::Test
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(mGame.StartLevel(Names::kFortLevel));
        mGame.Wait(1.5f); // he doesn't listen at first
    }
    void TearDown() override { ResetGameSettings(); }

    static ActorClient &GetPlayer() { return *FindLocalPlayerActor(); }

    /// Removes everybody else except one guard.
    EntityId KeepOneGuard()
    {
        std::vector<Actor *> others;
        EntityId guard = kNoEntity;
        for (Actor *actor : GetActors())
        {
            const bool isGuard =
                actor->GetCurrentWeapon() && actor->GetCurrentWeapon()->GetId() == HashName("old_rifle");
            if (actor->mPlayer == kNoEntity && guard == kNoEntity && isGuard)
            {
                guard = actor->GetId();
            }
            else if (actor->mPlayer == kNoEntity)
            {
                others.push_back(actor);
            }
        }
        for (Actor *actor : others)
        {
            DestroyEntityAndNotify(*actor);
        }
        return guard;
    }

    void Put(ActorClient &character, const Vector3 &place, const Vector3 &direction)
    {
        gLogicHooks.mPlaceObject(character.GetId(), place, MatrixFromDirection(direction));
        character.SetLookDirection(direction);
        if (ThirdPersonCamera *camera = character.GetCharacterCamera())
        {
            camera->SetCameraLookDirection(direction);
        }
    }

    void Play(f32 seconds) { mGame.Wait(seconds, kStep); }

    /// Takes a picture from the side, unless the camera would turn him. Only these frames are drawn, because the others
    /// are faster.
    void Show(const char *picture)
    {
        ThirdPersonCamera &camera = *GetPlayer().GetCharacterCamera();
        const Vector3 look = camera.mLookDirection;
        if (GetPlayer().IsInMove())
        {
            camera.SetCameraLookDirection(Normalised(GetPlayer().GetOrientation().GetRight() + kWorldDown * 0.25f));
        }
        ShowWorldPasses(true);
        mGame.Frame(0.001f);
        mGame.Frame(0.001f);
        mGame.TakePicture(picture);
        ShowWorldPasses(false);
        camera.SetCameraLookDirection(look);
    }

    /// One key does everything that he can do with somebody or something.
    void Use()
    {
        FeedKey('E', true);
        mGame.Frame(kStep);
        FeedKey('E', false);
        mGame.Frame(kStep);
    }

    /// From now on two players are in the game.
    void BringFriend()
    {
        gGameSettings.mIsCampaign = false;
        StartPoint start(kNoEntity);
        start.mBlueprintName = FindActor(GetPlayer().GetId())->mBlueprintName;
        start.mPosition = At(4, -8.3f, 0);
        ASSERT_TRUE(CreatePlayerCharacter(kFriend, start, start.mPosition));
        Put(GetPlayer(), At(4, -7, 0), GetDirection(Heading::South));
        Put(GetFriend(), At(4, -8.3f, 0), GetDirection(Heading::North));
        mGame.Wait(3.5f); // who has just come can't be hurt
    }

    static ActorClient &GetFriend() { return *FindActorClient(FindPlayerCharacter(kFriend)); }

    static void Strike(const ActorClient &whom)
    {
        SendDamageEvent(MakeDamageEvent(HashName("Bullet"), whom.GetId(), 1000));
    }

    bool IsOffered(MoveKind action)
    {
        return mGame.WaitUntil([&] { return GetPlayer().GetLocomotion()->mUseCandidate == action; }, kStep);
    }

    bool HasWeapon()
    {
        return mGame.WaitUntil(
            []
            {
                const Item *weapon = GetPlayer().GetCurrentWeapon();
                return weapon && weapon->GetState() == ItemState::Ready && !GetPlayer().IsInMove();
            },
            kStep);
    }

    GameDriver mGame{{.mWidth = 480, .mHeight = 270, .mDrawsWorld = false}};
};
}

TEST_F(Company, KillsAGuardFromBehindAndCarriesHimOff)
{
    const EntityId guard = KeepOneGuard();
    ASSERT_NE(guard, kNoEntity);
    const Vector3 south = GetDirection(Heading::South);
    Put(*FindActorClient(guard), At(4, -8, 0), south);
    Put(GetPlayer(), At(4, -7, 0), south);
    ASSERT_TRUE(IsOffered(MoveKind::StealthKill));
    Use();
    ASSERT_EQ(GetPlayer().GetCurrentMoveKind(), MoveKind::StealthKill);
    ASSERT_EQ(FindActorClient(guard)->GetCurrentMoveKind(), MoveKind::StealthKill);
    Play(0.45f);
    Show("company_1_kill");
    Play(1.9f);
    ASSERT_FALSE(FindActorClient(guard)->IsAlive());
    EXPECT_TRUE(FindActorClient(guard)->IsRagdoll());
    EXPECT_TRUE(HasWeapon());

    ASSERT_TRUE(IsOffered(MoveKind::SearchCorpse));
    Use();
    Play(0.8f);
    Show("company_2_search");
    ASSERT_TRUE(HasWeapon());
    EXPECT_TRUE(FindActorClient(guard)->mIsSearched);

    ASSERT_TRUE(IsOffered(MoveKind::GrabBody));
    Use();
    ASSERT_EQ(GetPlayer().GetCurrentMoveKind(), MoveKind::GrabBody);
    Play(0.7f);
    Show("company_3_grab");
    Play(2);
    ASSERT_TRUE(GetPlayer().mCarriesBody);
    const Vector3 start = GetPlayer().GetPosition();
    mGame.HoldKey('S', 1.5f);
    Show("company_4_carry");
    EXPECT_GT(Length3(GetPlayer().GetPosition() - start), 1);
    EXPECT_LT(Length3(GetPlayer().GetPosition() - FindActorClient(guard)->GetPosition()), 0.01f);

    ASSERT_TRUE(IsOffered(MoveKind::DropBody));
    Use();
    Play(0.6f);
    Show("company_4_drop");
    ASSERT_TRUE(HasWeapon());
    EXPECT_FALSE(GetPlayer().mCarriesBody);
    EXPECT_EQ(GetPlayer().mPartner, kNoEntity);
    EXPECT_EQ(FindActorClient(guard)->mCarrier, kNoEntity);
    EXPECT_TRUE(FindActorClient(guard)->IsRagdoll());
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(Company, CarriesOffWhoLiesBesideAWall)
{
    KeepOneGuard();
    for (const Heading heading : {Heading::East, Heading::West})
    {
        const Vector3 way = GetDirection(heading), middle = At(0, -8, 1);
        RayHit wall;
        ASSERT_TRUE(RayTestStaticWorld({.mStart = middle, .mDirection = way, .mLength = 50}, wall));
        const EntityId id = AddEnemy("Rifleman", FindGroundBelow(middle + way * (wall.mDistance - 0.35f))).GetId();
        Play(0.2f);
        Strike(*FindActorClient(id));
        Play(3);
        ActorClient *body = FindActorClient(id);
        ASSERT_TRUE(body && body->IsRagdoll());
        body->mIsSearched = true;
        Put(GetPlayer(), FindGroundBelow(body->GetPosition() + kWorldUp * 0.5f - way * 1.3f), way);
        Play(0.5f);
        EXPECT_EQ(GetPlayer().GetLocomotion()->mUseCandidate, MoveKind::GrabBody) << u32(heading);
    }
    SpawnPickup({.mBlueprint = HashName("shotgun"), .mPosition = GetPlayer().GetPosition(), .mFalls = false});
    Play(0.1f);
    ASSERT_TRUE(FindThingInReach(GetPlayer()));
    mGame.FeedPad(kPadX, 1);
    Play(0.6f);
    mGame.FeedPad(kPadX, 0);
    EXPECT_FALSE(FindThingInReach(GetPlayer()));
    EXPECT_FALSE(GetPlayer().IsInMove()) << "the button has taken the shotgun, not the body, too";
}

/// Of two enemies, weapons or bodies side by side, the key serves the one that he looks at. His own body may face
/// aside.
TEST_F(Company, UsesWhatThePlayerLooksAt)
{
    KeepOneGuard();
    EmptyTheFort(mGame);
    const Vector3 place = At(4, -7, 0);
    const auto getWay = [](f32 degrees) { return GetLevelDirection(kPi + degrees * kDegree); };
    const auto look = [&](f32 degrees)
    {
        Put(GetPlayer(), place, getWay(degrees + 55));
        Play(0.2f);
        GetPlayer().GetCharacterCamera()->SetCameraLookDirection(getWay(degrees));
        Play(0.3f);
    };
    constexpr f32 kSides[] = {-18, 18}; // degrees
    EntityId enemies[2], weapons[2];
    for (u32 i = 0; i < 2; ++i)
    {
        const Vector3 way = getWay(kSides[i]);
        Actor &enemy = AddEnemy("Rifleman", place + way * 1.2f);
        enemies[i] = enemy.GetId();
        SendEntityMessage(enemy, CreateEntityMessage(MessageId::PauseAi, EntityFlagPayload{0, 1}));
        Put(*FindActorClient(enemies[i]), enemy.GetPosition(), getWay(0));
        weapons[i] =
            SpawnPickup({.mBlueprint = HashName("shotgun"), .mPosition = place + way * 0.8f, .mFalls = false})->GetId();
    }
    for (const u32 i : {1, 0})
    {
        look(kSides[i]);
        EXPECT_EQ(FindThingInReach(GetPlayer())->GetId(), weapons[i]);
        Use();
        EXPECT_EQ(FindActorClient(enemies[i])->GetCurrentMoveKind(), MoveKind::StealthKill);
        Play(2.5f);
        EXPECT_TRUE(HasWeapon());
    }
    EmptyTheFort(mGame);
    BringFriend();
    Strike(GetFriend());
    mGame.Wait(2);
    look(20); // a little past him
    EXPECT_EQ(GetPlayer().mReviveCandidate, GetFriend().GetId());
}

TEST_F(Company, MarksAGuardThroughTheBinoculars)
{
    const EntityId guard = KeepOneGuard();
    ASSERT_NE(guard, kNoEntity);
    Put(*FindActorClient(guard), At(0, -34, 0), GetDirection(Heading::South));
    Put(GetPlayer(), At(0, -8, 0), GetDirection(Heading::South));
    const auto look = [&](f32 seconds)
    {
        for (; seconds > 0; seconds -= kStep)
        {
            ThirdPersonCamera &camera = *GetPlayer().GetCharacterCamera();
            const Vector3 chest = FindActorClient(guard)->GetPosition() + kWorldUp * 1.2f;
            camera.SetCameraLookDirection(Normalised(chest - camera.mPosition));
            mGame.Frame(kStep);
        }
    };
    const auto press = [&]
    {
        FeedMouseButton(0, true);
        look(0.2f);
        FeedMouseButton(0, false);
        look(0.2f);
    };
    FeedKey('B', true);
    look(kStep);
    FeedKey('B', false);
    look(2.5f);
    ASSERT_EQ(GetPlayer().GetPlayerController()->mViewMode, ViewMode::Binoculars);
    const TaggingObject &tagging = GetLocalPlayer()->mTagging;
    ASSERT_EQ(tagging.GetLookTarget(), guard);
    press();
    ASSERT_NE(FindTagMarker(guard), nullptr);
    look(0.5f);
    Show("company_6_binoculars");
    press();
    EXPECT_EQ(FindTagMarker(guard), nullptr);
    press();
    FeedKey('B', true);
    look(kStep);
    FeedKey('B', false);
    ASSERT_TRUE(HasWeapon());
    look(1);
    EXPECT_EQ(GetPlayer().GetPlayerController()->mViewMode, ViewMode::Normal);
    EXPECT_EQ(GetPlayer().GetCurrentWeapon()->GetId(), HashName("rifle"));
    EXPECT_NE(FindTagMarker(guard), nullptr);
    Show("company_7_marked");
    KillCharacter(guard);
    Play(1);
    EXPECT_EQ(GetTagMarkers().mCount, 0u);
    EXPECT_EQ(mGame.TakeOutput(), "");
}

/// Returns to the last checkpoint, or to the start.
static bool GoBack(GameDriver &game, const char *line)
{
    return game.Run(line) && game.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && game.ReachPlay();
}

TEST_F(Company, CheckpointAndRestartWhileSomebodyIsCarried)
{
    const EntityId guard = KeepOneGuard();
    ASSERT_NE(guard, kNoEntity);
    const Vector3 south = GetDirection(Heading::South);
    Put(*FindActorClient(guard), At(4, -8, 0), south);
    Put(GetPlayer(), At(4, -7, 0), south);
    ASSERT_TRUE(IsOffered(MoveKind::StealthKill));
    Use();
    Play(2.5f);
    ASSERT_TRUE(HasWeapon() && IsOffered(MoveKind::SearchCorpse));
    Use();
    Play(0.8f);
    ASSERT_TRUE(HasWeapon() && IsOffered(MoveKind::GrabBody));
    Use();
    Play(2.7f);
    ASSERT_TRUE(GetPlayer().mCarriesBody);
    ASSERT_TRUE(mGame.ReachCheckpoint());
    const auto isFree = [&]
    {
        mGame.Wait(1.5f);
        const ActorClient *body = FindActorClient(guard);
        EXPECT_EQ(GetPlayer().mCarriesBody, body && body->mCarrier == GetPlayer().GetId());
        if (GetPlayer().mCarriesBody)
        {
            EXPECT_TRUE(IsOffered(MoveKind::DropBody));
            Use();
            Play(1.5f);
        }
        EXPECT_TRUE(HasWeapon());
        EXPECT_FALSE(GetPlayer().mCarriesBody);
        const Vector3 before = GetPlayer().GetPosition();
        mGame.HoldKey('S', 1);
        EXPECT_GT(Length3(GetPlayer().GetPosition() - before), 0.8f);
    };
    ASSERT_TRUE(GoBack(mGame, "Dravik2.Checkpoint.Load"));
    isFree();
    ASSERT_TRUE(GoBack(mGame, "Core.Restart"));
    isFree();
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(Company, WhoDiesOnTheWayToTheGunLeavesItToOthers)
{
    KeepOneGuard();
    ASSERT_TRUE(mGame.ReachCheckpoint());
    for (const f32 time : {0.2f, 1.0f, 1.9f})
    {
        SCOPED_TRACE(time);
        Put(GetPlayer(), kFortGunner + GetDirection(Heading::North) * 0.8f, GetDirection(Heading::South));
        ASSERT_TRUE(IsOffered(MoveKind::Mount));
        Use();
        Play(time);
        SendDamageEvent(MakeDamageEvent(HashName("Bullet"), GetPlayer().GetId(), 1000));
        Play(1);
        EXPECT_FALSE(FindLocalPlayerActor() && GetPlayer().IsAlive());
        for (const TurretClient *turret : GetTurretClients())
        {
            EXPECT_EQ(turret->GetOperator(), kNoEntity);
        }
        ASSERT_TRUE(GoBack(mGame, "Dravik2.Checkpoint.Load"));
        mGame.Wait(1.5f);
        EXPECT_EQ(GetPlayer().mTurret, kNoEntity);
        EXPECT_TRUE(HasWeapon());
    }
    EXPECT_EQ(mGame.TakeOutput(), "");
}

/// Everybody at once, some of them out of the world, with a pause and a checkpoint while they fall.
TEST_F(Company, ABlastKillsAllAtOnce)
{
    std::vector<EntityId> people;
    for (const Actor *actor : GetActors())
    {
        if (actor->mPlayer == kNoEntity)
        {
            people.push_back(actor->GetId());
        }
    }
    ASSERT_GT(people.size(), 5u);
    for (u32 i = 0; i < people.size(); ++i)
    {
        const f32 aside = 0.8f * f32(i);
        Put(*FindActorClient(people[i]), i & 1 ? At(-3 + aside, -8, 0) : At(400 + aside, 400, 5), {0, 0, 1});
    }
    Play(0.1f);
    for (const Vector3 &place : {At(0, -9, 0.2f), At(402, 399, 5), At(1e6f, -1e6f, 0), At(0, 0, 1e9f)})
    {
        ApplyExplosion({.mDamageType = kBlastDamage,
                        .mDamage = 1000,
                        .mImpulse = 500,
                        .mInnerRadius = 20,
                        .mOuterRadius = 25,
                        .mStopsAtWalls = 0,
                        .mPosition = place});
    }
    GetPlayer().SetHealth(100);
    Play(0.3f);
    const auto areDead = [&]
    {
        for (const EntityId id : people)
        {
            const ActorClient *client = FindActorClient(id);
            const Vector3 place = client ? client->GetPosition() : Vector3();
            EXPECT_TRUE(std::isfinite(place.x + place.y + place.z));
            EXPECT_FALSE(client && client->IsAlive());
        }
    };
    areDead();
    FeedKey(kKeyEscape, true);
    mGame.Frame();
    FeedKey(kKeyEscape, false);
    mGame.Wait(3, 0.1f);
    FeedKey(kKeyEscape, true);
    mGame.Frame();
    FeedKey(kKeyEscape, false);
    mGame.Wait(0.5f);
    ASSERT_TRUE(mGame.ReachCheckpoint());
    Play(2);
    ASSERT_TRUE(GoBack(mGame, "Dravik2.Checkpoint.Load"));
    Play(3);
    areDead();
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(Company, MansTheGunOverTheGate)
{
    const EntityId guard = KeepOneGuard();
    ASSERT_NE(guard, kNoEntity);
    Put(*FindActorClient(guard), At(0, -30, 0), GetDirection(Heading::North));
    Put(GetPlayer(), kFortGunner + GetDirection(Heading::North) * 0.8f, GetDirection(Heading::South));
    ASSERT_TRUE(IsOffered(MoveKind::Mount));
    const EntityId shotgun =
        SpawnPickup({.mBlueprint = HashName("shotgun"), .mPosition = GetPlayer().GetPosition(), .mFalls = false})
            ->GetId();
    Play(0.1f);
    Use();
    Play(1.9f);
    EXPECT_FALSE(GetPickups().FindClassInstance(shotgun)->IsTaken()) << "one key does one thing";
    ASSERT_NE(GetPlayer().mTurret, kNoEntity);
    const TurretClient *turret = FindTurretClient(GetPlayer().mTurret);
    EXPECT_EQ(turret->GetOperator(), GetPlayer().GetId());
    const auto *gun = static_cast<const Firearm *>(turret->GetCurrentWeapon());
    ASSERT_TRUE(gun);
    const u32 rounds = gun->GetClipRounds();
    EXPECT_EQ(rounds, 100u);
    EXPECT_TRUE(turret->CanPointAt(At(0, -30, 0)));
    EXPECT_TRUE(turret->CanPointAt(At(-9, -27, 3))) << "he has room to go round with it";
    EXPECT_FALSE(turret->CanPointAt(kFortWell)) << "behind him";

    // Aims at the guard on the bridge, who comes nearer.
    const auto aim = [&]
    {
        ThirdPersonCamera &camera = *GetPlayer().GetCharacterCamera();
        const ActorClient *client = FindActorClient(guard);
        if (client && client->GetHealth() > 0)
        {
            camera.SetCameraLookDirection(Normalised(client->GetPosition() + kWorldUp * 1.2f - camera.mPosition));
        }
    };
    aim();
    Play(0.3f);
    FeedMouseButton(0, true);
    for (i32 i = 0; i < 16; ++i)
    {
        aim();
        Play(0.1f);
        if (i == 6)
        {
            Show("company_5_gun");
        }
    }
    FeedMouseButton(0, false);
    Play(0.3f);
    EXPECT_LT(gun->GetClipRounds(), rounds - 8);
    EXPECT_LT(FindActorClient(guard) ? FindActorClient(guard)->GetHealth() : 0, 60);

    // The gun turns more slowly than his hands, and no farther than its mount allows.
    const Vector3 before = GetPlayer().GetAimDirection();
    mGame.MoveMouse(3000, 0);
    EXPECT_GT(Dot3(GetPlayer().GetAimDirection(), before), 0.97f);
    for (i32 i = 0; i < 20; ++i)
    {
        mGame.MoveMouse(200, 0);
        if (i == 8)
        {
            Look(mGame, "company_5_gun_turns");
        }
    }
    Play(0.8f);
    EXPECT_LT(Dot3(GetPlayer().GetAimDirection(), before), 0.9f);
    const Vector3 way = GetPlayer().GetAimDirection();
    EXPECT_GT(Dot3(Normalised({way.x, 0, way.z}), GetDirection(Heading::South)), 0.6f);

    ASSERT_TRUE(IsOffered(MoveKind::Dismount));
    Use();
    ASSERT_TRUE(HasWeapon());
    EXPECT_EQ(GetPlayer().mTurret, kNoEntity);
    EXPECT_EQ(turret->GetOperator(), kNoEntity);
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(Company, MountedGunsFallSilentWithTheirGunner)
{
    KeepOneGuard();
    Put(GetPlayer(), kFortGunner + GetDirection(Heading::North) * 0.8f, GetDirection(Heading::South));
    Use();
    Play(1.9f);
    const TurretClient *turret = FindTurretClient(GetPlayer().mTurret);
    ASSERT_TRUE(turret);
    const auto *gun = static_cast<const Firearm *>(turret->GetCurrentWeapon());
    FeedMouseButton(0, true);
    Play(0.6f);
    ASSERT_LT(gun->GetClipRounds(), 98u);
    SendDamageEvent(MakeDamageEvent(HashName("Bullet"), GetPlayer().GetId(), 5000));
    Play(0.3f);
    EXPECT_EQ(turret->GetOperator(), kNoEntity);
    const u32 rounds = gun->GetClipRounds();
    Play(1);
    EXPECT_EQ(gun->GetClipRounds(), rounds);
    EXPECT_EQ(gun->GetState(), ItemState::Ready);
    FeedMouseButton(0, false);
}

// The scope is lowered for everything that needs both hands, and can be raised again afterwards.
TEST_F(Company, AimsOnlyWithFreeHands)
{
    const EntityId guard = KeepOneGuard();
    ASSERT_NE(guard, kNoEntity);
    const auto getMode = [] { return GetPlayer().GetPlayerController()->mViewMode; };
    const auto openScope = [&]
    {
        for (u32 i = 0; i < 3 && getMode() != ViewMode::Scope; ++i)
        {
            mGame.Click(2);
            Play(0.7f);
        }
        return getMode() == ViewMode::Scope;
    };
    const auto isOutside = [&] // he sees himself from behind
    { return getMode() != ViewMode::Scope && GetPlayer().GetCharacterCamera()->mFieldOfView > 0.6f; };

    Put(GetPlayer(), {8.2f, 0, 2.2f}, {0, 0, 1});
    Play(0.5f);
    ASSERT_TRUE(openScope());
    mGame.PressKey(kKeySpace);
    if (GetPlayer().GetCurrentMoveKind() == MoveKind::Vault)
    {
        Play(0.5f);
        EXPECT_TRUE(isOutside());
    }
    ASSERT_TRUE(HasWeapon());

    KillCharacter(guard);
    Put(GetPlayer(), At(4, -7, 0), GetDirection(Heading::South));
    Put(*FindActorClient(guard), At(4, -8, 0), GetDirection(Heading::South));
    Play(2.5f);
    const Vector3 body = FindActorClient(guard)->GetPosition();
    Put(GetPlayer(), body + Vector3{0, 0, 0.9f}, GetDirection(Heading::South));
    ASSERT_TRUE(IsOffered(MoveKind::SearchCorpse));
    Use();
    ASSERT_TRUE(HasWeapon());
    ASSERT_TRUE(openScope());
    ASSERT_TRUE(IsOffered(MoveKind::GrabBody));
    Use();
    Play(2.7f);
    ASSERT_TRUE(GetPlayer().mCarriesBody);
    EXPECT_TRUE(isOutside());
    mGame.Click(2);
    FeedMouseButton(1, true);
    Play(1);
    EXPECT_TRUE(isOutside());
    EXPECT_EQ(getMode(), ViewMode::Normal);
    FeedMouseButton(1, false);
    ASSERT_TRUE(IsOffered(MoveKind::DropBody));
    Use();
    ASSERT_TRUE(HasWeapon());
    ASSERT_TRUE(openScope());

    Put(GetPlayer(), kFortGunner + GetDirection(Heading::North) * 0.8f, GetDirection(Heading::South));
    ASSERT_TRUE(IsOffered(MoveKind::Mount));
    Use();
    Play(1.9f);
    ASSERT_NE(GetPlayer().mTurret, kNoEntity);
    EXPECT_TRUE(isOutside());
    mGame.Click(2);
    mGame.PressKey('B');
    Play(0.7f);
    EXPECT_EQ(getMode(), ViewMode::Aim);
    ASSERT_TRUE(IsOffered(MoveKind::Dismount));
    Use();
    ASSERT_TRUE(HasWeapon());

    ASSERT_TRUE(openScope());
    KillCharacter(GetPlayer().GetId());
    Play(1);
    EXPECT_GT(GetCurrentView().mVertical.mTangent, 0.3f) << "the dead don't look through scopes";
    EXPECT_EQ(mGame.TakeOutput(), "");
}

namespace
{
/// All moves that can be requested with absurd values.
constexpr const char *kMoves[] = {"Dravik2_Move_Vault",
                                  "Dravik2_Move_MantleOn",
                                  "Dravik2_Move_Fall",
                                  "Dravik2_Move_Jump",
                                  "Dravik2_Move_Prone_EdgeTurn",
                                  "Dravik2_Move_MeleeAttack",
                                  "Dravik2_Move_MeleeAttackRangeClose",
                                  "Dravik2_Move_ToProne",
                                  "Dravik2_Move_ToCrouch",
                                  "Dravik2_Move_ToStand",
                                  "Dravik2_Move_GrabBody",
                                  "Dravik2_Move_PickupBody",
                                  "Dravik2_Move_DropBody",
                                  "Dravik2_Move_Grabbed",
                                  "Dravik2_Move_Pickedup",
                                  "Dravik2_Move_Carried",
                                  "Dravik2_Move_Dropped",
                                  "Dravik2_Move_StealthKill",
                                  "Dravik2_Move_StealthKilled",
                                  "Dravik2_Move_Suicide",
                                  "Dravik2_Move_Mount",
                                  "Dravik2_Move_Dismount",
                                  "Dravik2_Move_Turret_Turn",
                                  "Dravik2_Move_SearchCorpse",
                                  "Dravik2_Move_UseCrate",
                                  "Dravik2_Move_ToIncapacitated",
                                  "Dravik2_Move_ResuscitationStart",
                                  "Dravik2_Move_ResuscitationEnd",
                                  "Dravik2_Move_ResurrectRecover",
                                  "Dravik2_Move_ShotReaction",
                                  "Dravik2_Move_LookAround",
                                  "Dravik2_Move_PointForward",
                                  "Dravik2_Move_GrenadeReaction",
                                  "Dravik2_Move_AITurn",
                                  "Kovra_Move_AnimTemplateAnim"};

/// A request with everything that a move might read, valid or not.
struct AnyRequest : MoveRequestPayload
{
    u32 mWords[25] = {};
};

class Nonsense
{
public:
    explicit Nonsense(u32 seed) : mState(seed) {}

    u32 Next(u32 count) { return (mState = mState * 1664525 + 1013904223, mState >> 8) % count; }

    /// Returns kNoEntity if nobody is left.
    EntityId FindAnybody()
    {
        std::vector<EntityId> all = {kNoEntity, 12345};
        for (const ActorClient *character : GetActorClients())
        {
            all.insert(all.end(), 3, character->GetId());
        }
        for (const TurretClient *turret : GetTurretClients())
        {
            all.insert(all.end(), 3, turret->GetId());
        }
        return all[Next(static_cast<u32>(all.size()))];
    }

    void Ask(EntityId whom)
    {
        constexpr NameHash kNames[] = {HashName("GrabBody0"),
                                       HashName("StealthKillInteraction"),
                                       HashName("StealthKill"),
                                       HashName("SearchCorpse"),
                                       HashName("undead.rise"),
                                       HashName("soldier_search"),
                                       0x8E398EB5,
                                       0xDC07AA3A,
                                       0x1661BDB9,
                                       0};
        AnyRequest request;
        request.mMove = HashName(kMoves[Next(std::size(kMoves))]);
        request.mFlags = Next(4) == 0 ? u16(MoveForced) : u16(0);
        for (u32 word = 0; word < std::size(request.mWords); ++word)
        {
            const bool isPlace = word < 9; // and directions
            const f32 number = static_cast<f32>(Next(200)) / 100 - 1;
            request.mWords[word] = isPlace ? std::bit_cast<u32>(number) : kNames[Next(std::size(kNames))];
        }
        if (const ActorClient *character = FindActorClient(whom))
        {
            __builtin_memcpy(request.mWords, &static_cast<const Vector3 &>(character->GetPosition()), 12);
        }
        request.mWords[11] = FindAnybody(); // where most moves look for their partner
        const u32 size = Next(3) == 0 ? Next(sizeof(request)) : static_cast<u32>(sizeof(request));
        PostMoveRequest(whom, request, std::max(size, u32(sizeof(MoveRequestPayload))));
    }

private:
    u32 mState;
};
}

TEST_F(Company, SticksTurnSlowerOverAnEnemy)
{
    ActorClient &guard = *FindActorClient(KeepOneGuard());
    const i32 pad = PlugInPad();
    const auto turn = [&](const Vector3 &guardPlace)
    {
        Put(GetPlayer(), {0, 0, -9}, {0, 0, 1});
        Play(0.5f);
        Put(guard, guardPlace, {0, 0, 1}); // he looks away
        mGame.Frame(kStep);
        const f32 before = GetPlayer().GetAimDirection().x;
        FeedPadValue(pad, kPadRightStickRight, 0.6f);
        Play(0.1f);
        FeedPadValue(pad, kPadRightStickRight, 0);
        mGame.Frame(kStep);
        return std::fabs(GetPlayer().GetAimDirection().x - before);
    };
    turn({12, 0, -2}); // from now on a pad is used
    const f32 free = turn({12, 0, -2});
    const f32 over = turn({0.3f, 0, -5});
    EXPECT_GT(free, 0.005f);
    EXPECT_LT(over, 0.9f * free);
    PullOutPad(pad);
}

/// Whatever was requested, and whoever has gone meanwhile: in the end nobody is held, and everybody has his weapon.
TEST_F(Company, NonsenseLeavesNobodyHeld)
{
    Nonsense nonsense(7);
    std::set<MoveKind> seen; // of moves, so that we know that something has happened
    for (u32 step = 0; step < 350; ++step)
    {
        const EntityId whom = nonsense.FindAnybody();
        Actor *actor = FindActor(whom);
        const bool isPlayer = actor && actor->mPlayer != kNoEntity;
        if (actor && !isPlayer && step % 70 == 69)
        {
            DestroyEntityAndNotify(*actor);
        }
        else if (actor && !isPlayer && step % 40 == 39)
        {
            KillCharacter(whom);
        }
        else if (step % 9 == 8)
        {
            RequestMoveEnd(whom);
        }
        else if (actor)
        {
            nonsense.Ask(whom);
        }
        if (isPlayer)
        {
            actor->SetHealth(100);
        }
        for (const ActorClient *character : GetActorClients())
        {
            seen.insert(character->GetCurrentMoveKind());
        }
        if (step % 3 == 0)
        {
            mGame.Frame(kStep);
        }
    }
    EXPECT_GT(seen.size(), 6u);
    // He lets go of what he holds on purpose.
    Play(3);
    LocomotionMoveRequest drop;
    drop.mMove = MoveId::kDropBody;
    drop.mAnimation = 0x8E398EB5;
    for (const NameHash last : {MoveId::kDropBody, MoveId::kDismount})
    {
        drop.mMove = last;
        for (const ActorClient *character : GetActorClients())
        {
            RequestMove(character->GetId(), drop);
        }
        Play(2);
    }
    for (const ActorClient *character : GetActorClients())
    {
        EXPECT_EQ(character->mCarrier, kNoEntity);
        EXPECT_EQ(character->mPartner, kNoEntity);
        EXPECT_EQ(character->mTurret, kNoEntity);
        EXPECT_FALSE(character->mCarriesBody);
        if (character->IsAlive() && !character->IsDowned() && !character->IsInMove())
        {
            // A guard at his post is held there by his own mind.
            CharacterAiController *mind = GetCharacterMind(*FindActor(character->GetId()));
            const bool isAtHisPost = mind && mind->GetHost().GetState() == kHeldHost;
            EXPECT_EQ(character->GetPhysicsComponent()->GetKind(),
                      isAtHisPost ? BodyKind::OwnerMoved : BodyKind::FrameMoved);
            EXPECT_FALSE(character->IsCurrentWeaponPutAway()) << character->GetId();
        }
    }
    for (const TurretClient *turret : GetTurretClients())
    {
        EXPECT_EQ(turret->GetOperator(), kNoEntity);
    }
}
TEST_F(Company, WhoGoesDownIsHelpedUp)
{
    KeepOneGuard();
    BringFriend();

    Strike(GetFriend());
    mGame.Wait(2.5f);
    EXPECT_EQ(std::tuple(GetFriend().GetPosture(), GetFriend().IsAlive()), std::tuple(Posture::Down, true));
    FeedKey('E', true);
    mGame.Wait(2);
    EXPECT_TRUE(GetPlayer().mIsReviving);
    Show("company_helps_up");
    EXPECT_TRUE(mGame.WaitUntil([&] { return GetFriend().IsStanding(); }));
    FeedKey('E', false);
    EXPECT_TRUE(HasWeapon());
    EXPECT_FALSE(GetPlayer().mIsReviving);
    EXPECT_GT(GetFriend().GetHealth(), 40);

    mGame.PressKey('B');
    const auto hasBinoculars = [] { return GetPlayer().GetCurrentWeapon()->GetId() == HashName("binoculars"); };
    EXPECT_TRUE(mGame.WaitUntil(hasBinoculars, kStep));
    Strike(GetPlayer());
    mGame.Wait(2.5f);
    EXPECT_EQ(GetPlayer().GetPosture(), Posture::Down);
    const WordPayload whom{GetPlayer().GetId()};
    SendEntityMessage(GetFriend(), CreateEntityMessage(MessageId::StartReviving, whom));
    mGame.Wait(2);
    EXPECT_EQ(GetPlayer().GetCurrentWeapon()->GetId(), HashName("pistol"));
    Show("company_is_down");
    EXPECT_TRUE(mGame.WaitUntil([] { return GetPlayer().IsStanding(); }));
    mGame.Wait(1);
    EXPECT_TRUE(HasWeapon());
    EXPECT_EQ(GetPlayer().GetCurrentWeapon()->GetId(), HashName("rifle"));
    const Vector3 before = GetPlayer().GetPosition();
    mGame.HoldKey('S', 1);
    EXPECT_GT(Length3(GetPlayer().GetPosition() - before), 1) << "he can walk again";

    Strike(GetPlayer());
    mGame.Wait(2);
    EXPECT_EQ(GetPlayer().GetPosture(), Posture::Down);
    EXPECT_TRUE(mGame.WaitUntil([] { return !GetPlayer().IsAlive(); })) << "nobody has helped him";
}

TEST_F(Company, WhoIsShotWhileHeKillsFromBehindGoesDown)
{
    const EntityId guard = KeepOneGuard();
    BringFriend();
    const Vector3 south = GetDirection(Heading::South);
    Put(GetFriend(), At(4, -3, 0), south);
    Put(*FindActorClient(guard), At(4, -8, 0), south);
    Put(GetPlayer(), At(4, -7, 0), south);
    ASSERT_TRUE(IsOffered(MoveKind::StealthKill));
    Use();
    Play(0.3f);
    ASSERT_EQ(GetPlayer().GetCurrentMoveKind(), MoveKind::StealthKill);
    Strike(GetPlayer());
    Play(4);
    EXPECT_TRUE(GetPlayer().IsDowned());
    EXPECT_EQ(GetPlayer().GetCurrentWeapon()->GetId(), HashName("pistol"));
    EXPECT_EQ(GetPlayer().GetCurrentWeapon()->GetState(), ItemState::Ready);
}

TEST_F(Company, WhoFallsOutOfTheWorldIsDead)
{
    KeepOneGuard();
    BringFriend();
    const EntityId id = GetFriend().GetId();
    Put(GetFriend(), {0, 1000, 0}, GetDirection(Heading::North));
    mGame.Wait(1);
    const ActorClient *fallen = FindActorClient(id);
    ASSERT_TRUE(fallen) << "his way back needs him";
    EXPECT_FALSE(fallen->IsAlive()) << "nobody can help him up there";
}

TEST_F(Company, HelpIsBrokenOff)
{
    KeepOneGuard();
    BringFriend();
    const auto help = [&]
    {
        FeedKey('E', true);
        mGame.Wait(1.5f);
        EXPECT_TRUE(GetPlayer().mIsReviving);
    };
    const auto isFree = [&]
    {
        mGame.Wait(1);
        EXPECT_FALSE(GetPlayer().mIsReviving);
        EXPECT_TRUE(HasWeapon());
    };
    Strike(GetFriend());
    mGame.Wait(2);
    help();
    FeedKey('E', false);
    isFree();
    EXPECT_TRUE(GetFriend().IsDowned());
    help();
    DestroyEntityAndNotify(*FindEntity(GetFriend().GetId()));
    isFree();
    FeedKey('E', false);

    BringFriend();
    Strike(GetFriend());
    mGame.Wait(2);
    help();
    Strike(GetPlayer());
    mGame.Wait(1);
    EXPECT_TRUE(GetPlayer().IsDowned());
    EXPECT_FALSE(GetPlayer().mIsReviving);
    EXPECT_EQ(GetFriend().mReviver, kNoEntity);
    FeedKey('E', false);
    EXPECT_TRUE(mGame.WaitUntil([] { return GetLevelState() == LevelState::Results; })) << "nobody is left to help";
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(Company, CheckpointWhileSomebodyIsHelpedUp)
{
    KeepOneGuard();
    ASSERT_NO_FATAL_FAILURE(BringFriend());
    Strike(GetFriend());
    mGame.Wait(2);
    FeedKey('E', true);
    mGame.Wait(3);
    ASSERT_TRUE(GetPlayer().mIsReviving);
    ASSERT_TRUE(SaveCheckpoint()); // the game itself waits until nobody is down
    FeedKey('E', false);
    RequestLevelRestart(true); // a wish would wait for the friend's answer
    ASSERT_TRUE(mGame.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame.ReachPlay());
    gGameSettings.mIsCampaign = false;
    mGame.Wait(1.5f);
    ASSERT_TRUE(FindActorClient(FindPlayerCharacter(kFriend)));
    ASSERT_TRUE(GetFriend().IsDowned());
    EXPECT_FALSE(GetPlayer().mIsReviving);
    EXPECT_TRUE(HasWeapon());
    FeedKey('E', true);
    EXPECT_TRUE(mGame.WaitUntil([] { return GetFriend().IsStanding(); }));
    FeedKey('E', false);
    EXPECT_TRUE(HasWeapon());
    EXPECT_EQ(mGame.TakeOutput(), "");
}
}
