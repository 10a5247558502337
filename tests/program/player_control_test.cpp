// The player's character when two things coincide: a key with two meanings, a pause in slow motion, a checkpoint while
// the level controls his view.

#include "core/time/frame_timer.h"
#include "data/fort/fort_plan.h"
#include "data/people/body_plan.h"
#include "entity/messages/message_router.h"
#include "frontend/screens/pause_menu.h"
#include "game/characters/player_spawn.h"
#include "game/moves/framework/move_requests.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/player/player_object.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/turret.h"
#include "game/weapons/firearm.h"
#include "render/models/model_instance.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/player.h"
#include "tests/program/soldier.h"

#include <cmath>

namespace Kovra
{
static const Vector3 kNorth = {0, 0, 1};
static const Vector3 kBeforeWall = {-5.5f, 0, -1.6f}; // low enough to hide behind

static Vector3 GetEyes(const ActorClient &person)
{
    ModelPlace head;
    EXPECT_TRUE(person.GetModel()->GetBoneModelSpaceTransform(kHead, head, true));
    return head.mPosition;
}

TEST(PlayerControl, HeLiesOnThingsOfTheLevelToo)
{
    Soldier soldier(60);
    soldier.Put({0, 0, -35}, kNorth); // the span of the bridge that can fall
    soldier.Tap('X');
    soldier.Hold({}, 8);
    EXPECT_TRUE(soldier.Get().IsProne());
    EXPECT_NEAR(soldier.GetPlace().y, 0, 0.1f);
}

TEST(PlayerControl, HidesWhereSomethingCanBeUsed)
{
    Soldier soldier(60);
    soldier.Put(kBeforeWall, kNorth);
    GetLocalPlayer()->mController.mInteractionOfferFrame = gFrameTimer.mFrameCounter;
    soldier.Tap('Q');
    soldier.Hold({}, 6);
    EXPECT_TRUE(soldier.Get().HasStance());
}

TEST(PlayerControl, GetsUpToHide)
{
    Soldier soldier(60);
    soldier.Put(kBeforeWall, kNorth);
    soldier.Tap('X');
    soldier.Hold({}, 10);
    ASSERT_TRUE(soldier.Get().IsProne());
    soldier.Tap('Q');
    soldier.Hold({}, 14);
    EXPECT_TRUE(soldier.Get().IsCrouched() && soldier.Get().HasStance());
}

TEST(PlayerControl, KeepsHisWeaponWhileHeCrouches)
{
    Soldier soldier(60);
    const PlayerController &controller = *soldier.Get().GetPlayerController();
    FeedMouseButton(1, true);
    soldier.Hold({}, 4);
    ASSERT_EQ(controller.mViewMode, ViewMode::Aim);
    const u32 rounds = soldier.Get().GetCurrentWeapon()->GetUnits();
    soldier.Tap('C');
    ASSERT_TRUE(soldier.Get().IsInMove());
    EXPECT_EQ(controller.mViewMode, ViewMode::Aim);
    soldier.mGame.Click();
    soldier.Frames(2);
    EXPECT_TRUE(soldier.Get().IsInMove());
    EXPECT_EQ(soldier.Get().GetCurrentWeapon()->GetUnits(), rounds - 1);
    FeedMouseButton(1, false);
}

TEST(PlayerControl, HoldsHisBreathWhileHeWalksInTheScope)
{
    Soldier soldier(60);
    const PlayerController &controller = *soldier.Get().GetPlayerController();
    soldier.mGame.Click(2);
    soldier.Hold({}, 4);
    ASSERT_EQ(controller.mViewMode, ViewMode::Scope);
    soldier.Hold({'W', kKeyLeftShift}, 6);
    EXPECT_EQ(controller.mViewMode, ViewMode::Scope);
    KillCharacter(soldier.Get().GetId());
    soldier.mGame.Wait(0.5f);
    EXPECT_FALSE(controller.mIsScopeToggled) << "or it would be up when he comes back";
}

TEST(PlayerControl, SprintsOutOfCoverWithAPad)
{
    Soldier soldier(60);
    soldier.Put(kBeforeWall, kNorth);
    soldier.Tap('Q');
    soldier.Hold({}, 8);
    ASSERT_TRUE(soldier.Get().HasStance());
    soldier.Get().GetCharacterCamera()->SetCameraLookDirection(-kNorth);
    soldier.mGame.SetPad(kPadLeftStickUp, 1);
    soldier.mGame.PressPad(kPadLeftStick);
    soldier.Frames(20);
    EXPECT_FALSE(soldier.Get().HasStance());
}

TEST(PlayerControl, StopsWhereAMoveHasPutHim)
{
    Soldier soldier(60);
    const Vector3 goal = soldier.GetPlace() + kNorth * 4;
    PositionedMoveRequest request;
    request.mMove = MoveId::kPositioned;
    request.mPosition = goal;
    request.mPositionPath = u32(PathKind::Straight);
    request.mOrientation = MatrixFromDirection(kNorth);
    request.mDuration = 0.4f;
    ASSERT_TRUE(RequestMove(soldier.Get().GetId(), request));
    soldier.Hold({}, 8);
    EXPECT_FALSE(soldier.Get().IsInMove());
    EXPECT_LT(Length3(soldier.GetPlace() - goal), 0.2f) << "a frame's way at most";
}

TEST(PlayerControl, StepsRoundWhereHeStands)
{
    Soldier soldier(60, true);
    const auto getHeading = [&]
    {
        const Vector3 facing = soldier.Get().GetPhysicsComponent()->GetPhysicsBodyOrientation().GetForward();
        return std::atan2(facing.x, facing.z);
    };
    soldier.Get().GetCharacterCamera()->SetCameraLookDirection({1, 0, 0});
    soldier.Frames(24); // 0.4 s
    EXPECT_GT(getHeading(), 0.2f);
    EXPECT_LT(getHeading(), 1.3f) << "it takes two steps";
    Look(soldier.mGame, "steps_round");
    soldier.Frames(50);
    EXPECT_NEAR(getHeading(), kPi / 2, 0.1f);
    soldier.Get().GetCharacterCamera()->SetCameraLookDirection({0.5f, 0, 0.87f}); // 60 degrees aside
    soldier.Frames(54);
    EXPECT_NEAR(getHeading(), kPi / 2, 0.1f) << "he waits a second";
    soldier.Frames(80);
    EXPECT_NEAR(getHeading(), kPi / 4, 0.1f) << "by half a step";
    soldier.Get().GetCharacterCamera()->SetCameraLookDirection({1, 0, 0});
    soldier.Hold({'W'}, 1);
    EXPECT_GT(soldier.Get().GetVelocity().x, 1) << "he goes at once";
}

TEST(PlayerControl, VaultsAsLowAsHeIs)
{
    Soldier soldier(60, true);
    soldier.Put({8.2f, 0, 2.2f}, kNorth);
    soldier.Tap('C');
    soldier.Hold({}, 6);
    const f32 low = GetEyes(soldier.Get()).y;
    soldier.Tap(kKeySpace);
    ASSERT_EQ(soldier.Get().GetCurrentMoveKind(), MoveKind::Vault);
    EXPECT_NEAR(GetEyes(soldier.Get()).y, low, 0.3f) << "he doesn't begin standing";
    Look(soldier.mGame, "vaults_low");
    soldier.Frames(70);
    EXPECT_GT(soldier.GetPlace().z, 3.9f);
    EXPECT_TRUE(soldier.Get().IsCrouched());
}

TEST(PlayerControl, SlowMotionGoesOnAfterAPause)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    SetGameSpeed(0.5f);
    player.Pause();
    player.Wait(1);
    ASSERT_TRUE(IsGamePaused());
    EXPECT_EQ(gFrameTimer.mTimeScale, 0);
    player.GoBack();
    player.Wait(1);
    EXPECT_EQ(gFrameTimer.mTimeScale, 0.5f);
    SetGameSpeed(1);
}

/// The level has blocked a key, and makes him look at a gun.
TEST(PlayerControl, CheckpointsKnowWhatTheLevelHasTakenAway)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    player.Wait(1.5f);
    PlayerController &before = GetLocalPlayer()->mController;
    const EntityId gun = (*GetTurretClients().begin())->GetId();
    before.SetControlActionDisabled(u32(PlayerAction::Crouch), true);
    before.SetLookAtTarget(gun, 0.1f);
    ASSERT_TRUE(player.Run("Dravik2.Checkpoint.Save"));
    player.Wait(2);
    before.SetControlActionDisabled(u32(PlayerAction::Crouch), false);
    before.SetLookAtTarget(kNoEntity, 0);
    ASSERT_TRUE(player.Run("Dravik2.Checkpoint.Load"));
    ASSERT_TRUE(player.WaitUntil([] { return GetLevelState() == LevelState::Restore; }));
    ASSERT_TRUE(player.ReachPlay());
    player.Wait(1.5f);
    const PlayerController &after = GetLocalPlayer()->mController;
    EXPECT_TRUE(after.IsActionBlocked(PlayerAction::Crouch));
    EXPECT_FALSE(after.IsActionBlocked(PlayerAction::Prone));
    EXPECT_EQ(after.mLookAtTarget, gun);
}

/// From some distance on, clips no longer move fingers and toes.
TEST(PlayerControl, PeopleFarAwayAreWhole)
{
    Player player({.mWidth = 640, .mHeight = 360, .mDrawsWorld = false});
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    ASSERT_TRUE(player.Run("Player.FlyCam 1"));
    const Vector3 place = {0, 0, -9};
    const EntityId id = AddEnemy("Rifleman", place).GetId();
    for (const f32 distance : {5.0f, 17.0f, 40.0f})
    {
        LookAt(place + Vector3{distance, -1.5f, 0}, place + kWorldUp);
        player.Wait(0.5f, 1.0f / 60);
        ModelInstance &model = *FindActorClient(id)->GetModel();
        const auto getPlace = [&](const char *locator)
        {
            ModelPlace found;
            EXPECT_TRUE(model.FindModelLocator(HashName(locator), found, true));
            return found.mPosition;
        };
        const f32 apart = Length3(getPlace("LeftHand") - getPlace("RightHand"));
        EXPECT_TRUE(distance > 25 || apart < 0.33f) << apart << " m at " << distance;
        Look(player, "far_" + std::to_string(i32(distance)));
    }
    SendDamageEvent(MakeDamageEvent(HashName("Bullet"), id, 1000));
    player.Wait(3, 1.0f / 30);
    ModelInstance &model = *FindActorClient(id)->GetModel();
    ASSERT_TRUE(FindActorClient(id)->IsRagdoll());
    const Pose &pose = model.GetAnimationTree().GetPose();
    for (u32 bone = 0; bone < pose.GetBoneCount(); ++bone)
    {
        EXPECT_LT(Length3(pose.mBones[bone].mPosition - pose.mBones[0].mPosition), 2.5f) << "bone " << bone;
    }
    Look(player, "far_dead");
}

namespace
{
/// The share of the screen, 0 to 1, that shows the player's own figure, and things closer than an arm's length.
struct Sight
{
    f32 mOfHimself = 0, mOfWalls = 0;
};
}

static Sight LookAround(EntityId person)
{
    constexpr u32 kColumns = 32, kRows = 18;
    const RenderView &view = GetCurrentView();
    Sight sight;
    for (u32 i = 0; i < kColumns * kRows; ++i)
    {
        const f32 right = (2 * (f32(i % kColumns) + 0.5f) / kColumns - 1) * view.mHorizontal.mTangent;
        const f32 down = (2 * (f32(i / kColumns) + 0.5f) / kRows - 1) * view.mVertical.mTangent;
        RayQuery query;
        query.mStart = view.mPosition;
        query.mDirection = Normalised(ToWorld(view.mOrientation, {right, down, 1}));
        query.mLength = 100;
        RayHit hit;
        CastRay(query, hit);
        const bool isHit = hit.HitSomething();
        sight.mOfHimself += f32(isHit && hit.mEntity == person) / (kColumns * kRows);
        sight.mOfWalls += f32(isHit && hit.mEntity != person && hit.mDistance < 0.6f) / (kColumns * kRows);
    }
    return sight;
}

TEST(PlayerControl, SeesMoreThanHisBackInNarrowPlaces)
{
    Soldier soldier(30, true);
    constexpr Vector3 kPlaces[] = {At(-9.5f, 9, -3.2f), At(-5.6f, 9.2f, -3.2f), At(-8.9f, 11.2f, -3.2f)};
    u32 index = 0;
    for (const Vector3 &place : kPlaces)
    {
        for (const Vector3 &way : {Vector3{0, 0, 1}, Vector3{1, 0, 0}, Vector3{0, 0, -1}, Vector3{-1, 0, 0}})
        {
            soldier.Put(place, way);
            soldier.Hold({'S', 'D'}, 9); // into the corner
            soldier.Frames(10);
            const Sight sight = LookAround(soldier.Get().GetId());
            EXPECT_LT(sight.mOfHimself, 0.25f) << index;
            EXPECT_LT(sight.mOfWalls, 0.6f) << index;
            Look(soldier.mGame, "narrow_" + std::to_string(index++));
        }
    }
}
}
