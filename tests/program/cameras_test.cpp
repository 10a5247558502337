// Other things that the player's camera shows: shakes, view points, his friends.

#include "core/text/name_hash.h"
#include "entity/classes/logic/logic_hooks.h"
#include "game/cameras/places/camera_volume.h"
#include "game/cameras/places/view_point.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/cameras/view_driver.h"
#include "game/characters/actor_client.h"
#include "game/moves/player/player_object.h"
#include "physics/collision/ray_cast.h"
#include "render/core/view.h"
#include "scenes/films/fullscreen_movie.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

#include <cmath>

namespace Kovra
{
namespace
{
constexpr NameHash kBlast = HashName("Explosion");

/// Returns the angle in radians between the picture and the camera's direction.
f32 GetTurn()
{
    const Matrix3 &camera = FindLocalPlayerActor()->GetCharacterCamera()->mOrientation;
    const Matrix3 &view = GetCurrentView().mOrientation;
    return Length3(view.GetForward() - camera.GetForward()) + Length3(view.GetDown() - camera.GetDown());
}

f32 FindLargestTurn(GameDriver &game, f32 seconds)
{
    f32 largest = 0;
    for (; seconds > 0; seconds -= GameDriver::kFrameTime)
    {
        game.Frame();
        largest = std::max(largest, GetTurn());
    }
    return largest;
}

/// Returns true if he himself is behind the crosshair.
bool HidesHisAim(const ActorClient &character)
{
    const ThirdPersonCamera &camera = *character.GetCharacterCamera();
    RayHit hit;
    CastRay({.mStart = camera.mPosition, .mDirection = camera.mOrientation.GetForward(), .mLength = 3}, hit);
    return hit.HitSomething() && hit.mEntity == character.GetId();
}
}

TEST(CameraShakes, FadeStopInAPauseAndReachThePad)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    player.SetPad(kPadLeftTrigger, 0);
    player.PressPad(kPadLeftStick);
    player.Wait(1);
    EXPECT_LT(GetTurn(), 1e-5f);
    const Vector3 place = FindLocalPlayerActor()->GetPosition();
    EXPECT_EQ(StartCameraShakeAt(kBlast, place + Vector3{0, 0, 200}), kNoShake);
    EXPECT_EQ(StartCameraShakeAt(1, place), kNoShake);

    ASSERT_NE(StartCameraShakeAt(kBlast, place + Vector3{3, 0, 0}), kNoShake);
    const f32 near = FindLargestTurn(player, 0.3f);
    EXPECT_GT(near, 0.01f);
    EXPECT_GT(GetFedPadMotors().mLow, 10000);
    ASSERT_TRUE(PlayFullscreenMovie({.mName = "Films\\Fort_LVL01.ogv"}));
    player.Wait(0.5f);
    EXPECT_EQ(GetFedPadMotors().mLow, 0) << "a film covers the picture";
    FinishFullscreenMovie();
    player.Frame();
    EXPECT_GT(GetFedPadMotors().mLow, 5000);
    player.Pause();
    ASSERT_TRUE(player.See(Names::kPausePage));
    EXPECT_EQ(CountCameraShakes(), 1u);
    EXPECT_EQ(GetFedPadMotors().mLow, 0);
    player.Wait(2);
    EXPECT_EQ(CountCameraShakes(), 1u) << "time stands still for it";
    player.Pause();
    player.Wait(1.5f);
    EXPECT_EQ(CountCameraShakes(), 0u);
    EXPECT_LT(GetTurn(), 1e-5f);
    EXPECT_EQ(GetFedPadMotors().mLow, 0);

    // Less from far away.
    ASSERT_NE(StartCameraShakeAt(kBlast, place + Vector3{25, 0, 0}), kNoShake);
    EXPECT_LT(FindLargestTurn(player, 0.3f), near * 0.5f);
    player.Wait(1.5f);

    // The player's own shot. The console's shakes are those of the first player.
    player.Wait(0.1f, GameDriver::kFrameTime);
    player.Click();
    EXPECT_GT(FindLargestTurn(player, 0.2f), 0.001f);
    ASSERT_TRUE(player.Run("Camera.Shake.Start Explosion"));
    EXPECT_GE(CountCameraShakes(), 1u);
    ASSERT_TRUE(player.Run("Camera.Shake.Stop"));
    player.Wait(1);
    EXPECT_EQ(CountCameraShakes(), 0u);
}

TEST(PlayerCameras, ShowTheLevelToWhoHasNoCharacter)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    GetLocalPlayer()->SetControlledEntity(kNoEntity);
    player.Wait(0.2f);
    const auto findShown = []
    {
        for (const ViewPointClient *point : GetViewPoints())
        {
            if (Length3(point->mPosition - GetCurrentView().mPosition) < 0.01f)
            {
                return point->GetId();
            }
        }
        return kNoEntity;
    };
    EXPECT_NE(findShown(), kNoEntity);
}

TEST(PlayerCameras, StandWhereTheLevelWantsThem)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    const Vector3 place = FindLocalPlayerActor()->GetPosition();
    auto &volume = *new CameraVolumeClient(90000);
    volume.mRegion.mVolume.AddShape(new VolumeSphere(place, 3));
    CameraSettings &settings = volume.mRegion.mSettings;
    settings.mMode = CameraSettings::Mode::Path;
    for (u32 i = 0; i < CameraSettings::kPathPoints; ++i)
    {
        settings.mPath[i] = place + Vector3{static_cast<f32>(i) * 2 - 5, -4, 6};
    }
    player.Wait(0.2f);
    EXPECT_LT(Length3(GetCurrentView().mPosition - (place + Vector3{0, -4, 6})), 0.1f);
    EXPECT_TRUE(GetCurrentView().CanSee(place));
    volume.SetEntityEnabled(false);
    player.Wait(0.2f);
    EXPECT_GT(Length3(GetCurrentView().mPosition - (place + Vector3{0, -4, 6})), 1);
}

TEST(PlayerCameras, FollowAFriend)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    const ActorClient *own = FindLocalPlayerActor();
    EntityId friends[2];
    for (EntityId &id : friends)
    {
        id = AddEnemy("Soldier", own->GetPosition() + Vector3{id == friends[0] ? 4.0f : 8.0f, 0, 0}).GetId();
    }
    player.Wait(0.2f);
    for (const EntityId id : friends)
    {
        FindActorClient(id)->mFlags.mIsPlayers = true;
    }
    const auto isNear = [](EntityId id)
    { return Length3(FindActorClient(id)->GetPosition() - GetCurrentView().mPosition) < 3.9f; };
    GetLocalPlayer()->mCamera.StartSpectating();
    player.Wait(0.5f);
    EXPECT_TRUE(isNear(friends[0]));
    player.PressKey('F');
    player.Wait(0.5f);
    EXPECT_TRUE(isNear(friends[1]));
    player.PressKey('F');
    player.Wait(0.5f);
    EXPECT_TRUE(isNear(friends[0]));
}

TEST(PlayerCameras, StayWhereTheyAreWithNobodyToFollow)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    const Vector3 before = GetCurrentView().mPosition;
    GetLocalPlayer()->mCamera.StartSpectating();
    for (const u32 key : {u32('F'), u32('F'), u32('W')})
    {
        player.PressKey(key);
        player.Wait(0.3f);
        const RenderView &view = GetCurrentView();
        EXPECT_LT(Length3(view.mPosition - before), 5) << view.mPosition.x << ' ' << view.mPosition.y;
        EXPECT_GT(view.mVertical.mTangent, 0.1f);
    }
}

TEST(PlayerCameras, MagnifyAKillerWhoIsFarOff)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    const ActorClient &own = *FindLocalPlayerActor();
    const EntityId killer = AddEnemy("Soldier", own.GetPosition() + Vector3{9, 0, 0}).GetId();
    player.Wait(0.3f);
    const f32 before = GetCurrentView().mVertical.mAngle;
    GetLocalPlayer()->mCamera.TakeOverCharacterCamera(*own.GetCharacterCamera(), killer);
    player.Wait(3.5f); // the first two seconds show his own body
    EXPECT_LT(GetCurrentView().mVertical.mAngle, before * 0.7f);
    EXPECT_TRUE(GetCurrentView().CanSee(FindActorClient(killer)->GetPosition() + kWorldUp));
}

TEST(PlayerCameras, LookFromBehindOthersAndCanBeHeld)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    const ActorClient &own = *FindLocalPlayerActor();
    const EntityId other = AddEnemy("Soldier", own.GetPosition() + Vector3{9, 0, 0}).GetId();
    player.Wait(0.3f);
    const auto isNear = [](EntityId id)
    { return Length3(FindActorClient(id)->GetPosition() - GetCurrentView().mPosition) < 4; };
    EXPECT_TRUE(SetRemoteCamera(other, false));
    player.Wait(1.5f);
    EXPECT_TRUE(isNear(other));
    EXPECT_FALSE(SetRemoteCamera(kNoEntity, false));
    player.Wait(1.5f);
    EXPECT_TRUE(isNear(own.GetId()));

    ASSERT_TRUE(player.Run("Player.FixCam 1"));
    const Vector3 place = GetCurrentView().mPosition;
    gLogicHooks.mPlaceObject(own.GetId(), own.GetPosition() + Vector3{0, 0, 2}, {});
    player.Wait(0.5f);
    EXPECT_EQ(GetCurrentView().mPosition, place);
    ASSERT_TRUE(player.Run("Player.FixCam 0"));
    player.Wait(0.5f);
    EXPECT_GT(Length3(GetCurrentView().mPosition - place), 1);
}

TEST(PlayerCameras, ChangeWithoutAJumpAlsoHalfway)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    ThirdPersonCamera camera(FindLocalPlayerActor()->GetId());
    f32 largest = 0;
    const auto step = [&](u32 frames)
    {
        for (; frames > 0; --frames)
        {
            const f32 before = camera.mFieldOfView;
            player.Frame();
            camera.UpdateThirdPersonCamera();
            largest = std::max(largest, std::fabs(camera.mFieldOfView - before));
        }
    };
    step(3);
    for (const CameraState state :
         {CameraState::Aim, CameraState::Scope, CameraState::Follow, CameraState::Scope, CameraState::Aim})
    {
        camera.SetCameraState(state, true);
        step(4); // of eleven
    }
    step(20);
    EXPECT_LT(largest, 0.1f);
    EXPECT_FALSE(camera.mIsInTransition);
}

/// The view rises and sinks evenly with the player, also while he raises or lowers the weapon or its scope.
TEST(PlayerCameras, DontLeapWhenHeStandsUpMeanwhile)
{
    struct Case
    {
        const char *mName;
        bool mHasScope; // when he begins
        u32 mButton;
        bool mIsPressed;
        f32 mDelay; // seconds until he stands up or crouches
    };
    constexpr Case kCases[] = {{"lets go of the scope, then stands up", true, 1, false, 0.02f},
                               {"lets go of the scope while he crouches", true, 1, false, 0},
                               {"lowers the weapon", false, 1, false, 0.12f},
                               {"raises the scope", false, 2, true, 0.1f}};
    constexpr f32 kMost = 0.1f; // metres in a frame
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    player.PressKey('C');
    const ActorClient &own = *FindLocalPlayerActor();
    for (const Case &test : kCases)
    {
        FeedMouseButton(1, true);
        player.Wait(1, GameDriver::kFrameTime);
        if (test.mHasScope)
        {
            player.Click(2);
            player.Wait(0.6f, GameDriver::kFrameTime);
        }
        EXPECT_EQ(own.GetCharacterCamera()->mState, test.mHasScope ? CameraState::Scope : CameraState::Aim);
        const bool isCrouched = own.IsCrouched();
        FeedMouseButton(test.mButton, test.mIsPressed);
        f32 height = GetCurrentView().mPosition.y, largest = 0;
        for (f32 time = 0; time < 1; time += GameDriver::kFrameTime)
        {
            FeedKey('C', time >= test.mDelay && time < test.mDelay + 0.05f);
            player.Frame();
            largest = std::max(largest, std::fabs(GetCurrentView().mPosition.y - height));
            height = GetCurrentView().mPosition.y;
        }
        EXPECT_LT(largest, kMost) << test.mName;
        EXPECT_NE(own.IsCrouched(), isCrouched) << test.mName;
        FeedMouseButton(test.mButton, false);
        FeedMouseButton(1, false);
        player.Wait(0.5f);
    }
}

/// Players who look up and turn round see no leap when the bridge's rails, or a wall right beside them, get in the
/// camera's way: it comes closer in time.
TEST(PlayerCameras, PassRailsWithoutALeap)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    const ActorClient &own = *FindLocalPlayerActor();
    const auto look = [&](f32 yaw) {
        own.GetCharacterCamera()->SetCameraLookDirection(Normalised(Vector3{std::sin(yaw), -0.3f, std::cos(yaw)}));
    };
    f32 largest = 0;
    for (const Vector3 &place : {At(0.7f, -32, 0.1f), At(0.7f, -26, 0.1f), At(3.1f, -13.3f, 0.1f)})
    {
        gLogicHooks.mPlaceObject(own.GetId(), place, {});
        look(0);
        player.Wait(1);
        for (f32 yaw = 0; yaw < 2 * kPi; yaw += 0.03f)
        {
            const Vector3 before = GetCurrentView().mPosition;
            look(yaw);
            player.Frame();
            largest = std::max(largest, Length3(GetCurrentView().mPosition - before));
        }
    }
    EXPECT_LT(largest, 0.2f);
}

/// Players who run through an arch or a door, close to its side, see no leap: the camera comes closer before the wall
/// is between them, also if they look aside on the way.
TEST(PlayerCameras, FollowThroughDoorsWithoutALeap)
{
    struct Way
    {
        Vector3 mStart, mEnd;
        f32 mTurnRate = 0; // radians a second
    };
    constexpr Way kWays[] = {{At(-1.8f, 14, -3.2f), At(-7, 14, -3.2f)},
                             {At(16.4f, 15.5f, 5), At(16.4f, 10, 5)},
                             {At(16.4f, 14.3f, 5), At(16.4f, 10, 5), -2}};
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    const ActorClient &own = *FindLocalPlayerActor();
    ThirdPersonCamera &camera = *own.GetCharacterCamera();
    for (const Way &test : kWays)
    {
        const Vector3 way = Normalised(test.mEnd - test.mStart);
        gLogicHooks.mPlaceObject(own.GetId(), test.mStart, MatrixFromDirection(way));
        camera.SetCameraLookDirection(way);
        player.Wait(1);
        FeedKey('W', true);
        f32 largest = 0;
        for (f32 time = 0; time < 3 && Dot3(test.mEnd - own.GetPosition(), way) > 0; time += 1.0f / 60)
        {
            const Vector3 before = camera.mPosition - own.GetPosition();
            const f32 turn = time > 0.4f ? test.mTurnRate / 60 : 0;
            camera.SetCameraLookDirection(ToWorld(MatrixFromEulerAngles({0, turn, 0}), camera.mLookDirection));
            player.Frame(1.0f / 60);
            largest = std::max(largest, Length3(camera.mPosition - own.GetPosition() - before));
        }
        FeedKey('W', false);
        EXPECT_LT(largest, 0.3f) << test.mStart.x << ' ' << test.mTurnRate;
    }
}

/// Players who aim with a wall behind their right shoulder look past their head, not at it.
TEST(PlayerCameras, LookPastTheHeadWhileHeAimsBesideAWall)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    const ActorClient &own = *FindLocalPlayerActor();
    ThirdPersonCamera &camera = *own.GetCharacterCamera();
    gLogicHooks.mPlaceObject(own.GetId(), At(-2.5f, 5.5f, 0), {}); // before the hall
    FeedMouseButton(1, true);
    for (f32 yaw = 0.9f * kPi; yaw < 1.32f * kPi; yaw += 0.02f)
    {
        camera.SetCameraLookDirection({std::sin(yaw), 0, std::cos(yaw)});
        player.Wait(yaw < 0.91f * kPi ? 1 : GameDriver::kFrameTime, GameDriver::kFrameTime);
        EXPECT_EQ(camera.mState, CameraState::Aim);
        EXPECT_FALSE(HidesHisAim(own)) << yaw;
    }
    FeedMouseButton(1, false);
}

/// Players who aim along a wall that touches their shoulder look over their head, not at it.
TEST(PlayerCameras, LookOverTheHeadWhileHeAimsAlongAWall)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    const ActorClient &own = *FindLocalPlayerActor();
    ThirdPersonCamera &camera = *own.GetCharacterCamera();
    for (const bool crouches : {false, true})
    {
        gLogicHooks.mPlaceObject(own.GetId(), At(-2.5f, 5.69f, 0), {}); // before the hall
        if (crouches)
        {
            player.PressKey('C');
        }
        FeedMouseButton(1, true);
        for (f32 yaw = 1.4f * kPi; yaw < 1.7f * kPi; yaw += 0.02f)
        {
            camera.SetCameraLookDirection({std::sin(yaw), 0, std::cos(yaw)});
            player.Wait(yaw < 1.41f * kPi ? 1 : GameDriver::kFrameTime, GameDriver::kFrameTime);
            EXPECT_FALSE(HidesHisAim(own)) << yaw << (crouches ? " crouching" : "");
        }
        FeedMouseButton(1, false);
        player.Wait(0.5f);
    }
}

/// Players who crouch before a wall see it through the scope, not what is behind it.
TEST(PlayerCameras, LookAtTheWallThatTouchesTheScope)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    const ActorClient &own = *FindLocalPlayerActor();
    gLogicHooks.mPlaceObject(own.GetId(), At(-2.5f, 5.69f, 0), {}); // before the hall
    own.GetCharacterCamera()->SetCameraLookDirection({0, 0, 1});
    player.PressKey('C');
    player.Wait(1);
    player.Click(2);
    player.Wait(1);
    EXPECT_EQ(own.GetCharacterCamera()->mState, CameraState::Scope);
    const RenderView &view = GetCurrentView();
    RayHit wall;
    RayTestStaticWorld({.mStart = view.mPosition, .mDirection = view.mOrientation.GetForward(), .mLength = 1}, wall);
    EXPECT_TRUE(wall.HitSomething());
    EXPECT_GT(wall.mDistance, view.mNear);
}

/// The view neither leaps ahead nor up when players begin to aim along a wall, nor when they stop. This also goes for
/// those who aim over their left shoulder, away from the wall.
TEST(PlayerCameras, DontLeapWhenHeAimsAlongAWall)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    const ActorClient &own = *FindLocalPlayerActor();
    ThirdPersonCamera &camera = *own.GetCharacterCamera();
    gLogicHooks.mPlaceObject(own.GetId(), At(-2.5f, 5.69f, 0), {}); // before the hall
    camera.SetCameraLookDirection({-1, 0, 0});
    for (const bool isLeft : {false, true})
    {
        camera.mMirrorsShoulder = isLeft;
        player.Wait(1, GameDriver::kFrameTime);
        f32 largest = 0; // metres in a frame
        for (const bool isAiming : {true, false})
        {
            FeedMouseButton(1, isAiming);
            for (f32 time = 0; time < 0.5f; time += GameDriver::kFrameTime)
            {
                const Vector3 before = camera.mPosition;
                player.Frame();
                largest = std::max(largest, Length3(camera.mPosition - before));
            }
            EXPECT_EQ(camera.mState == CameraState::Aim, isAiming);
        }
        EXPECT_LT(largest, isLeft ? 0.2f : 0.13f);
    }
}
}
