// The bullet camera in the fort. A good shot starts one, and whatever happens meanwhile, the game continues afterwards
// as if there had been none.

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"
#include "frontend/hud/hud_effects.h"
#include "frontend/screens/level_pages.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/cameras/bulletcam/shot_messages.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/game_statistics.h"
#include "game/characters/player_spawn.h"
#include "game/characters/reference_points.h"
#include "game/moves/player/player_object.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "game/weapons/bullet_path.h"
#include "game/weapons/firearm.h"
#include "gui/gui.h"
#include "physics/physics_component.h"
#include "render/core/view.h"
#include "render/screen/layers/effect_stacks.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

#include <cmath>

namespace Kovra
{
namespace
{
constexpr Vector3 kStand{-20, 0, -16}; // the meadow is level for 29 metres along +z
constexpr Vector3 kFar = kStand + Vector3{0, 0, 27};

class Marksman : public Player
{
public:
    explicit Marksman(const GameOptions &options = kQuick) : Player(options) {}

    [[nodiscard]] bool Begin()
    {
        if (!StartLevel(Names::kFortLevel) || !FindLocalPlayerActor())
        {
            return false;
        }
        EmptyTheFort(*this);
        gLogicHooks.mPlaceObject(FindLocalPlayerActor()->GetId(), kStand, {});
        Wait(1);
        return true;
    }

    static Actor *Spawn(const Vector3 &place, const char *blueprint = "Drudge")
    {
        auto *enemy = new Actor(kNoEntity);
        enemy->mBlueprintName = HashName(blueprint);
        enemy->mBlueprintCategory = kActorCategory;
        ApplyObjectBlueprint(*enemy);
        enemy->GiveFirstItems();
        enemy->SetTransform(place, MatrixFromDirection(kStand - place), false);
        enemy->ReapplyState();
        enemy->ReplicateState(kNoEntity, true);
        return enemy;
    }

    static EntityId PlacePowder(const Vector3 &place)
    {
        auto &barrel = *new ContainerEntity(kNoEntity);
        barrel.SetContent(HashName("PowderBarrel.Object"), {1, {HashName("whole")}});
        barrel.SetPlace(place, {});
        barrel.ReapplyState();
        barrel.ReplicateState(kNoEntity, true);
        return barrel.GetId();
    }

    /// Shoots through the scope at the target's chest.
    void ShootAt(EntityId target)
    {
        ShootAt([target] { return FindActorClient(target)->GetPosition() + kWorldUp * 1.25f; });
    }

    template <class Place>
    void ShootAt(Place &&findPlace)
    {
        for (u32 i = 0; i < 3 && GetLocalPlayer()->mController.mViewMode != ViewMode::Scope; ++i)
        {
            Click(2);
            Wait(1);
        }
        for (u32 i = 0; i < 6; ++i)
        {
            ThirdPersonCamera &camera = *FindLocalPlayerActor()->GetCharacterCamera();
            camera.SetCameraLookDirection(Normalised(findPlace() - GetCurrentView().mPosition));
            Frame();
        }
        Click();
    }

    /// Starts the camera. Returns the enemy that the bullet flies to.
    EntityId StartWatching()
    {
        EXPECT_TRUE(Run("Player.Controls.BulletCams 1"));
        const EntityId enemy = Spawn(kFar)->GetId();
        Wait(0.5f);
        ShootAt(enemy);
        EXPECT_TRUE(IsBulletCamActive());
        Wait(0.2f, kFrameTime);
        return enemy;
    }

    /// Returns false if the player would see a fault in the picture.
    static bool IsViewSound()
    {
        const RenderView &view = GetCurrentView();
        bool isSound = std::isfinite(Length3(view.mPosition)) && Length3(view.mPosition) < 1e4f;
        for (u32 axis = 0; axis < 3; ++axis)
        {
            isSound = isSound && std::fabs(Length3(view.mOrientation.GetAxis(axis)) - 1) < 0.01f;
        }
        return isSound;
    }

    static void ExpectNoTrace()
    {
        EXPECT_FALSE(IsBulletCamActive());
        EXPECT_EQ(gFrameTimer.mTimeScale, 1);
        EXPECT_FALSE(IsMixerStateActive(kBulletCamMixerState));
        for (const ActorClient *character : GetActorClients())
        {
            EXPECT_FALSE(character->mFlags.mIsHeldByBulletCam);
        }
    }
};
}

TEST(BulletCamInTheFort, FollowsAScopedShotToAFarEnemy)
{
    Marksman player;
    ASSERT_TRUE(player.Begin());
    const EntityId enemy = Marksman::Spawn(kStand + Vector3{0, 0, 27})->GetId();
    player.Wait(0.3f);
    player.ShootAt(enemy);
    ASSERT_TRUE(IsBulletCamActive());
    EXPECT_LT(gFrameTimer.mTimeScale, 0.1f);
    EXPECT_GT(FindActorClient(enemy)->GetHealth(), 0) << "the bullet hasn't come yet";
    player.Frame();
    EXPECT_GT(GetScreenEffectSetWeight(HashName(kBulletPicture)), 0);
    f32 nearest = 1e30f;
    f32 seconds = 0;
    for (; IsBulletCamActive() && seconds < 15; seconds += GameDriver::kFrameTime)
    {
        player.Frame();
        ASSERT_TRUE(Marksman::IsViewSound()) << seconds;
        nearest = std::min(nearest, Length3(GetCurrentView().mPosition - (kStand + Vector3{0, -1, 27})));
    }
    EXPECT_GT(seconds, 3);
    EXPECT_LT(seconds, 9);
    EXPECT_LT(nearest, 4);
    constexpr f32 kBestShot = 1e4f;
    EXPECT_GT(GetLocalPlayer()->mBulletCamFrequency.GetLeastScore(), kBestShot) << "not another one at once";
    player.Wait(1);
    EXPECT_TRUE(IsMenuPageOpen(GetLevelPage(kPageScope)));
    EXPECT_FALSE(IsMenuPageOpen(GetLevelPage(kPageHUD))) << "its texts would lie over those of the scope";
    EXPECT_EQ(GetScreenEffectSetWeight(HashName(kBulletPicture)), 0);
    const ActorClient *victim = FindActorClient(enemy);
    EXPECT_TRUE(!victim || victim->GetHealth() <= 0);
    Marksman::ExpectNoTrace();
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(BulletCamInTheFort, FollowsAShotIntoPowder)
{
    Marksman player;
    ASSERT_TRUE(player.Begin());
    const EntityId barrel = Marksman::PlacePowder(kStand + Vector3{0, -0.5f, 26});
    player.Wait(1);
    player.ShootAt([&] { return FindContainerClient(barrel)->GetPosition(); });
    ASSERT_TRUE(IsBulletCamActive());
    const auto countHeld = [barrel]
    {
        u32 held = 0;
        FindContainerClient(barrel)->VisitBodies([&](const ModelObject &, const PhysicsComponent &body)
                                                 { held += body.IsPhysicsBodyInactive(); });
        return held;
    };
    EXPECT_GT(countHeld(), 0u) << "it stays where the bullet meets it";
    f32 shaken = 0;
    for (f32 seconds = 0; IsBulletCamActive() && seconds < 15; seconds += GameDriver::kFrameTime)
    {
        player.Frame();
        ASSERT_TRUE(Marksman::IsViewSound()) << seconds;
        shaken = std::max(
            shaken, Length3(GetCurrentView().mOrientation.GetForward() - GetBulletCam()->mOrientation.GetForward()));
    }
    EXPECT_GT(shaken, 0.001f) << "the blast shakes the picture";
    player.Wait(0.5f);
    u32 pieces = 0;
    FindContainerClient(barrel)->VisitBodies([&](const ModelObject &, const PhysicsComponent &) { ++pieces; });
    EXPECT_GT(pieces, 1u);
    EXPECT_EQ(countHeld(), 0u);
    Marksman::ExpectNoTrace();
}

TEST(BulletCamInTheFort, ShowsNobodyWhoWouldBeInsideAWallAndCountsTheKill)
{
    Marksman player;
    ASSERT_TRUE(player.Begin());
    ASSERT_TRUE(player.Run("Player.Controls.BulletCams 1"));
    constexpr u32 kCountsScopedKills = 0x1000000;
    ActorClient &shooter = *FindLocalPlayerActor();
    Actor &soldier = *FindActor(shooter.GetId());
    soldier.SetPhysicalObjectFlags(soldier.GetStateFlags() | kCountsScopedKills);
    const auto &rifle = static_cast<const Firearm &>(*shooter.GetCurrentWeapon());
    const auto getCounter = [](Statistic statistic) { return GetGameStats().mCounters[u32(statistic)]; };
    for (const bool sinks : {true, false})
    {
        Actor &enemy = *Marksman::Spawn(kFar);
        player.Wait(0.5f);
        ActorClient &victim = *enemy.FindClient();
        AddTag(enemy.GetId(), GetLocalPlayerEntityId(), false, true);
        victim.SetSpeedClass(SpeedClass::Sprint);
        const Vector3 velocity = sinks ? kWorldDown * 10.0f : Vector3();
        enemy.GetPhysicsComponent()->SetPhysicsComponentVelocities(velocity, {});
        const u32 running = getCounter(Statistic::RunningKills), marked = getCounter(Statistic::MarkedKills);
        const f32 points = GetGameStats().mDistancePoints;
        constexpr f32 kDistance = 26;
        const Vector3 head = GetCharacterUpperPoint(victim) + velocity * (kDistance / rifle.GetTuning().mBulletSpeed);
        GetLocalPlayer()->mController.mViewMode = ViewMode::Scope;
        FireShot(rifle, head - Vector3{0, 0, kDistance}, {0, 0, 1}, NextLocalShotSerial());
        GetLocalPlayer()->mController.mViewMode = ViewMode::Normal;
        EXPECT_EQ(IsBulletCamActive(), !sinks);
        EXPECT_EQ(getCounter(Statistic::RunningKills), running + 1);
        EXPECT_EQ(getCounter(Statistic::MarkedKills), marked + 1);
        EXPECT_GT(GetGameStats().mDistancePoints, points + kDistance);
        EXPECT_TRUE(shooter.GetStateFlags() & kCountsScopedKills);
        player.Wait(1);
    }
}

TEST(BulletCamInTheFort, FollowsAShotAtAGrenadeOnABelt)
{
    Marksman player;
    ASSERT_TRUE(player.Begin());
    ASSERT_TRUE(player.Run("Player.Controls.BulletCams 1"));
    const EntityId carrier = Marksman::Spawn(kFar, "Rifleman")->GetId();
    player.Wait(0.5f);
    Vector3 belt;
    ASSERT_TRUE(GetEntityLocatorTransform(carrier, HashName("Belt"), &belt, nullptr));
    const Vector3 way = FindActorClient(carrier)->GetFacing() * -1.0f;
    ActorClient &shooter = *FindLocalPlayerActor();
    GetLocalPlayer()->mController.mViewMode = ViewMode::Scope;
    FireShot(static_cast<const Firearm &>(*shooter.GetCurrentWeapon()), belt - way * 24, way, NextLocalShotSerial());
    GetLocalPlayer()->mController.mViewMode = ViewMode::Normal;
    ASSERT_TRUE(IsBulletCamActive());
    EXPECT_GT(FindActorClient(carrier)->GetHealth(), 0) << "the bullet hasn't come yet";
    for (f32 seconds = 0; IsBulletCamActive() && seconds < 15; seconds += GameDriver::kFrameTime)
    {
        player.Frame();
        ASSERT_TRUE(Marksman::IsViewSound()) << seconds;
    }
    player.Wait(1);
    const Actor *rest = FindActor(carrier);
    EXPECT_TRUE(!rest || rest->GetHealth() <= 0);
    Marksman::ExpectNoTrace();
}

/// Pictures of the camera, side by side in order of time.
TEST(BulletCamInTheFort, DISABLED_Looks)
{
    Marksman player({.mWidth = 480, .mHeight = 270});
    ASSERT_TRUE(player.Begin());
    ASSERT_TRUE(player.Run("Player.Controls.BulletCams 1"));
    const EntityId barrel = Marksman::PlacePowder(kStand + Vector3{0, -0.5f, 26});
    for (u32 row = 0; row < 3; ++row)
    {
        player.Wait(0.3f);
        SeedRandom((row * 2 + 1) * 7919 + 1);
        if (row == 0)
        {
            player.ShootAt([&] { return FindContainerClient(barrel)->GetPosition(); });
        }
        else
        {
            player.ShootAt(Marksman::Spawn(kStand + Vector3{row * 2.0f - 2, 0, 28.5f})->GetId());
        }
        ASSERT_TRUE(IsBulletCamActive());
        for (u32 i = 0; IsBulletCamActive() && i < 100; ++i)
        {
            player.Frame(0.1f);
            if (i % 5 == 0)
            {
                player.TakePicture("bullet_cam_" + std::to_string(row) + "_" + std::to_string(10 + i / 5));
            }
        }
        Marksman::ExpectNoTrace();
        player.Wait(3);
    }
}

// Whatever a bullet does, and whatever happens meanwhile.
TEST(BulletCamInTheFort, LeavesNoTraceOfAnyPath)
{
    Marksman player;
    ASSERT_TRUE(player.Begin());
    RandomState random{7, 7};
    const auto draw = [&random](f32 from, f32 to) { return RandomFloatInRange(random, from, to); };
    u32 shown = 0;
    for (u32 round = 0; round < 14; ++round)
    {
        SCOPED_TRACE(round);
        BulletPathSegment path[kMostBulletSegments] = {{.mPoint = kStand + Vector3{0, -1.5f, 0.5f}}};
        u32 count = 1;
        EntityId victims[3];
        const u32 victimCount = static_cast<u32>(RandomIntInRange(random, 1, 3));
        for (u32 i = 0; i < victimCount; ++i)
        {
            const Vector3 place = kStand + Vector3{draw(-4, 4), 0, 9 + 7.0f * static_cast<f32>(i)};
            victims[i] = Marksman::Spawn(place)->GetId();
            if (draw(0, 1) < 0.3f)
            {
                const Vector3 wall = place + Vector3{draw(-3, 3), draw(-1, 0), -2};
                path[count++] = {.mPoint = wall, .mKind = BulletPathSegment::Kind::Ricochet};
            }
            path[count++] = {.mPoint = place + Vector3{0, -1.2f, 0},
                             .mKind = BulletPathSegment::Kind::Entry,
                             .mIsTrigger = i == 0 || draw(0, 1) < 0.2f,
                             .mBone = RandomIntInRange(random, -1, 90),
                             .mTarget = victims[i],
                             .mTargetPosition = place};
            if (draw(0, 1) < 0.7f)
            {
                path[count++] = {.mPoint = place + Vector3{0, -1.2f, draw(0, 0.4f)},
                                 .mKind = BulletPathSegment::Kind::Exit,
                                 .mTarget = victims[i]};
            }
        }
        player.Wait(0.1f);
        const bool isKnown = draw(0, 1) < 0.9f;
        BulletCam &camera = *GetBulletCam();
        shown += camera.StartBulletCam({.mPath = {path, count},
                                        .mShooter = FindLocalPlayerActor()->GetId(),
                                        .mShot = static_cast<i32>(round),
                                        .mBlueprint = isKnown ? HashName("Rifle") : 1,
                                        .mScore = draw(0, 1000)});
        const i32 end = RandomIntInRange(random, 0, 5);
        const u32 moment = static_cast<u32>(RandomIntInRange(random, 1, 40));
        for (u32 frame = 0; IsBulletCamActive() && frame < 200; ++frame)
        {
            player.Frame(draw(0.01f, 0.2f));
            ASSERT_TRUE(Marksman::IsViewSound()) << frame;
            BaseEntity *victim = FindEntity(victims[0]);
            if (frame == moment && end == 0 && victim)
            {
                DestroyEntityAndNotify(*victim);
            }
            else if (frame == moment && end == 1)
            {
                player.PressKey(kKeySpace);
                EXPECT_FALSE(IsBulletCamActive());
            }
        }
        Marksman::ExpectNoTrace();
        EXPECT_EQ(CountShotMessages(static_cast<i32>(round)), 0u);
        EmptyTheFort(player);
    }
    EXPECT_GT(shown, 7u);
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(BulletCamInTheFort, LooksAtTheNextVictimAndAtNothingBetween)
{
    Marksman player;
    ASSERT_TRUE(player.Begin());
    const EntityId barrel = Marksman::PlacePowder(kStand + Vector3{12, 0, 0});
    u32 shownLater = 0;
    for (u32 round = 0; round < 12 && shownLater == 0; ++round)
    {
        BulletPathSegment path[kMostBulletSegments] = {{.mPoint = kStand + Vector3{0, -1.2f, 0.5f}}};
        u32 count = 1;
        const EntityId targets[] = {Marksman::Spawn(kStand + Vector3{0, 0, 9})->GetId(),
                                    barrel,
                                    Marksman::Spawn(kStand + Vector3{0, 0, 17})->GetId()};
        for (const EntityId &target : targets)
        {
            const Vector3 point = kStand + Vector3{0, -1.2f, 9 + 4.0f * static_cast<f32>(&target - targets)};
            path[count++] = {.mPoint = point,
                             .mKind = BulletPathSegment::Kind::Entry,
                             .mIsTrigger = target == targets[0],
                             .mTarget = target,
                             .mTargetPosition = point};
            path[count++] = {
                .mPoint = point + Vector3{0, 0, 0.3f}, .mKind = BulletPathSegment::Kind::Exit, .mTarget = target};
        }
        player.Wait(0.1f);
        BulletCam &camera = *GetBulletCam();
        camera.StartBulletCam({.mPath = {path, count},
                               .mShooter = FindLocalPlayerActor()->GetId(),
                               .mShot = static_cast<i32>(round),
                               .mBlueprint = HashName("Rifle"),
                               .mScore = 1000});
        for (u32 frame = 0; IsBulletCamActive() && frame < 400; ++frame)
        {
            player.Frame(0.05f);
            ASSERT_NE(camera.GetVictim(), barrel);
            shownLater += camera.GetVictim() == targets[2];
        }
        EmptyTheFort(player);
    }
    EXPECT_GT(shownLater, 0u);
}

TEST(BulletCamInTheFort, StandsStillInAPauseAndEndsWithTheLevel)
{
    Marksman player;
    ASSERT_TRUE(player.Begin());
    const EntityId enemy = Marksman::Spawn(kStand + Vector3{0, 0, 27})->GetId();
    player.Wait(0.3f);
    player.ShootAt(enemy);
    ASSERT_TRUE(IsBulletCamActive());
    player.Pause();
    ASSERT_TRUE(player.See(Names::kPausePage));
    const f32 left = GetBulletCam()->GetRemainingTime();
    player.Wait(2);
    EXPECT_EQ(GetBulletCam()->GetRemainingTime(), left);
    EXPECT_EQ(gFrameTimer.mTimeScale, 0);
    player.PressKey(kKeySpace);
    player.Wait(0.2f);
    EXPECT_TRUE(IsBulletCamActive()) << "keys are the menu's";
    if (!player.See(Names::kPausePage))
    {
        player.Pause();
        ASSERT_TRUE(player.See(Names::kPausePage));
    }
    player.Pause();
    player.Wait(0.5f);
    EXPECT_LT(GetBulletCam()->GetRemainingTime(), left);
    EXPECT_TRUE(IsBulletCamActive());
    ASSERT_TRUE(player.Run("Core.Restart"));
    ASSERT_TRUE(player.WaitUntil([] { return GetLevelState() != LevelState::Play; }) && player.ReachPlay());
    Marksman::ExpectNoTrace();
}

TEST(BulletCamInTheFort, GoesOnWhateverHappensMeanwhile)
{
    Marksman player;
    ASSERT_TRUE(player.Begin());
    const auto finish = [&]
    {
        for (u32 i = 0; IsBulletCamActive() && i < 300; ++i)
        {
            player.Frame(0.05f);
            ASSERT_TRUE(Marksman::IsViewSound()) << i;
        }
        player.Wait(0.3f);
        EXPECT_TRUE(Marksman::IsViewSound());
        Marksman::ExpectNoTrace();
        EmptyTheFort(player);
    };
    const EntityId first = player.StartWatching();
    KillCharacter(first); // somebody else was quicker
    finish();

    const EntityId second = player.StartWatching();
    const f32 left = GetBulletCam()->GetRemainingTime();
    const BulletPathSegment path[] = {
        {.mPoint = kStand},
        {.mPoint = kFar, .mKind = BulletPathSegment::Kind::Entry, .mIsTrigger = true, .mTarget = second}};
    EXPECT_FALSE(GetBulletCam()->StartBulletCam({.mPath = {path, 2},
                                                 .mShooter = FindLocalPlayerActor()->GetId(),
                                                 .mShot = 9,
                                                 .mBlueprint = HashName("Rifle")}));
    EXPECT_EQ(GetBulletCam()->GetRemainingTime(), left) << "there is one at a time";
    for (const u32 key : {u32('2'), u32('R'), u32('F'), u32('C'), u32('1')})
    {
        player.PressKey(key);
    }
    finish();
    player.StartWatching();
    FindLocalPlayerActor()->mItems.RemoveAll();
    finish();
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(BulletCamInTheFort, EndsWithTheCheckpointAndTheMission)
{
    Marksman player;
    ASSERT_TRUE(player.Begin() && player.ReachCheckpoint());
    player.StartWatching();
    ASSERT_TRUE(player.Run("Dravik2.Checkpoint.Load"));
    ASSERT_TRUE(player.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && player.ReachPlay());
    Marksman::ExpectNoTrace();
    EXPECT_TRUE(Marksman::IsViewSound());
    player.Wait(1);

    player.StartWatching();
    ASSERT_TRUE(player.ReachCheckpoint(0.05f));
    EXPECT_FALSE(IsBulletCamActive()) << "it would be saved with all that it holds";
    player.Wait(1);

    player.StartWatching();
    ASSERT_TRUE(player.Run("Player.Die"));
    player.Frame();
    EXPECT_TRUE(FindLocalPlayerActor()->IsAlive()) << "he is safe meanwhile";
    EntityMessage *end = CreateEntityMessage(MessageId::EndGame, EndGamePayload{.mKind = 1});
    end->mAddress = ToGameSystem;
    PostEntityMessage(end);
    ASSERT_TRUE(player.See(Names::kMissionCompletePage));
    EXPECT_FALSE(IsBulletCamActive());
    EXPECT_FALSE(IsMixerStateActive(kBulletCamMixerState));
    ASSERT_TRUE(player.Run("Core.Quit") && player.ReachFrontEnd());
    EXPECT_EQ(gFrameTimer.mTimeScale, 1);
    EXPECT_EQ(player.TakeOutput(), "");
}
}
