#include "core/maths/random.h"
#include "game/objects/physical_object.h"
#include "render/core/view.h"
#include "tests/program/look.h"
#include "tests/program/soldier.h"

namespace Kovra
{
namespace
{
/// Plays in the open: run, turn, sprint, crouch, aim, walk.
Vector3 PlayCourse(f32 frameRate)
{
    Soldier soldier(frameRate);
    soldier.Put({0, 0, -46}, {0, 0, -1});
    soldier.Hold({'W'}, 4);
    soldier.Turn(-300, 0);
    soldier.Hold({'W', kKeyLeftShift}, 9);
    soldier.Turn(400, 50);
    soldier.Hold({'W', 'D'}, 5);
    soldier.Tap('C');
    soldier.Hold({'W'}, 6);
    soldier.Tap('C');
    FeedMouseButton(1, true);
    soldier.Hold({'S'}, 6);
    soldier.Turn(600, -100);
    soldier.Hold({'W', 'A'}, 6);
    FeedMouseButton(1, false);
    soldier.Hold({kKeyLeftAlt, 'W'}, 6);
    soldier.Hold({}, 3);
    return soldier.GetPlace();
}

TEST(Soldier, EndsInTheSamePlaceAtAnyFrameRate)
{
    const Vector3 end = PlayCourse(60);
    for (const f32 frameRate : {30.0f, 144.0f, 600.0f})
    {
        const Vector3 other = PlayCourse(frameRate);
        EXPECT_LT(Length3(other - end), 0.1f) << frameRate << ": " << other.x << " " << other.y << " " << other.z
                                              << " for " << end.x << " " << end.y << " " << end.z;
    }
}

TEST(Soldier, TheViewRisesSmoothlyWhenHeStandsUpWhileLoweringHisWeapon)
{
    Soldier soldier(60); // checks the camera in every frame
    soldier.Put({0, 0, -46}, {0, 0, -1});
    soldier.Tap('C');
    FeedMouseButton(1, true);
    soldier.Hold({}, 6);
    FeedMouseButton(1, false);
    soldier.Hold({}, 1);
    soldier.Tap('C');
    soldier.Hold({}, 3);
}

TEST(Soldier, DoesWhatTheKeysSay)
{
    Soldier soldier(60);
    ActorClient &character = soldier.Get();
    const auto getSpeed = [&]
    {
        const Vector3 velocity = character.GetPhysicsComponent()->GetPhysicsBodyVelocity();
        return std::hypot(velocity.x, velocity.z);
    };
    // He must start in the next frame.
    const Vector3 start = soldier.GetPlace();
    FeedKey('W', true);
    soldier.Frames(2);
    EXPECT_GT(Length3(soldier.GetPlace() - start), 0.001f);
    soldier.Frames(20);
    EXPECT_EQ(character.GetSpeedClass(), SpeedClass::Medium);
    EXPECT_NEAR(getSpeed(), 4, 0.1f);
    FeedKey(kKeyLeftShift, true);
    soldier.Frames(15);
    EXPECT_EQ(character.GetSpeedClass(), SpeedClass::Sprint);
    EXPECT_NEAR(getSpeed(), 7, 0.2f);
    FeedKey(kKeyLeftShift, false);
    FeedKey('W', false);
    soldier.Frames(30);
    EXPECT_EQ(character.GetSpeedClass(), SpeedClass::Idle);
    EXPECT_LT(getSpeed(), 0.01f);

    soldier.Tap('C');
    soldier.Frames(60);
    EXPECT_TRUE(character.IsCrouched());
    FeedKey('S', true);
    soldier.Frames(30);
    EXPECT_NEAR(getSpeed(), 1.5f, 0.1f);
    FeedKey('S', false);
    soldier.Tap('C');
    soldier.Frames(60);
    EXPECT_TRUE(character.IsStanding());

    FeedMouseButton(1, true);
    soldier.Frames(30);
    EXPECT_EQ(character.GetPlayerController()->mViewMode, ViewMode::Aim);
    FeedMouseButton(1, false);
    soldier.Frames(30);
    EXPECT_EQ(character.GetPlayerController()->mViewMode, ViewMode::Normal);
    EXPECT_EQ(soldier.mGame.TakeOutput(), "");
}

/// Steers only by looking. Returns false if he gets stuck.
bool RunTo(Soldier &soldier, const Vector3 &place)
{
    constexpr f32 kNear = 0.4f;
    FeedKey('W', true);
    f32 left = 0;
    for (i32 frame = 0; frame < 900; ++frame)
    {
        const Vector3 now = soldier.GetPlace();
        const Vector3 way = {place.x - now.x, 0, place.z - now.z};
        left = Length3(way);
        if (left < kNear)
        {
            break;
        }
        soldier.Get().GetCharacterCamera()->SetCameraLookDirection(Normalised(way));
        soldier.Frames(1);
    }
    FeedKey('W', false);
    return left < kNear && std::fabs(soldier.GetPlace().y - place.y) < 0.7f;
}

/// Runs from the way's first place to its last, or back.
void RunAlong(Soldier &soldier, const FortWay &way, bool isBack)
{
    const u32 last = way.mPlaces.mCount - 1;
    const auto at = [&](u32 place) { return way.mPlaces[isBack ? last - place : place]; };
    soldier.Put(at(0), Normalised(at(1) - at(0)));
    for (u32 place = 1; place <= last; ++place)
    {
        ASSERT_TRUE(RunTo(soldier, at(place))) << way.mName << (isBack ? " back " : " ") << place;
    }
}

TEST(Soldier, RunsEveryWayOfTheFort)
{
    Soldier soldier(30);
    bool isBack = false;
    for (const FortWay &way : GetFortWays())
    {
        ASSERT_NO_FATAL_FAILURE(RunAlong(soldier, way, isBack));
        isBack = !isBack;
    }
}

// A long one, for changes to the fort or to how people move.
TEST(Soldier, DISABLED_RunsUpAndDownEveryWayOfTheFort)
{
    Soldier soldier(30);
    for (PhysicalObject *object : GetPhysicalObjects())
    {
        if (object->GetModelPart(0) == HashName("Gate")) // falls behind him, and would close the way back
        {
            DestroyEntityAndNotify(*object);
            break;
        }
    }
    for (const FortWay &way : GetFortWays())
    {
        ASSERT_NO_FATAL_FAILURE(RunAlong(soldier, way, false));
        ASSERT_NO_FATAL_FAILURE(RunAlong(soldier, way, true));
    }
}

TEST(Soldier, FallsAndLands)
{
    Soldier soldier(60);
    soldier.Put({0, -4, -9}, {0, 0, 1});
    soldier.Put({0, -4, -9}, {0, 0, 1});
    bool hasFallen = false;
    for (i32 frame = 0; frame < 90; ++frame)
    {
        soldier.Frames(1);
        hasFallen |= soldier.Get().GetCurrentMoveKind() == MoveKind::Fall;
    }
    EXPECT_TRUE(hasFallen);
    EXPECT_FALSE(soldier.Get().IsInMove());
    EXPECT_FALSE(soldier.Get().IsAirborne());
    EXPECT_EQ(soldier.Get().GetHealth(), soldier.Get().GetMaximumHealth());

    // A fall from higher up hurts, and from a tower it kills.
    const auto fall = [&](f32 height)
    {
        gLogicHooks.mPlaceObject(soldier.Get().GetId(), {0, -height, -9}, {});
        soldier.mGame.Wait(2, 1.0f / 60);
        return soldier.Get().GetHealth() / soldier.Get().GetMaximumHealth();
    };
    const f32 left = fall(9);
    EXPECT_GT(left, 0.4f);
    EXPECT_LT(left, 0.95f);
    EXPECT_LE(fall(14), 0);
}

// Requests also come from other machines: any move, with payloads of any length.
TEST(Soldier, WithstandsAnyRequest)
{
    Soldier soldier(30);
    constexpr const char *kMoves[] = {"Vault", "MantleOn", "Fall", "Impact", "ToProne", "ToCrouch", "ToStand", "None"};
    RandomState random(5);
    for (i32 round = 0; round < 150; ++round)
    {
        struct
        {
            LocomotionMoveRequest mHead;
            u32 mRest[20];
        } request = {};
        request.mHead.mMove = HashNameContinue(HashName("Dravik2_Move_"), kMoves[RandomIntInRange(random, 0, 7)]);
        request.mHead.mFlags = RandomIntInRange(random, 0, 3) == 0 ? MoveForced : 0;
        request.mHead.mPosition = soldier.GetPlace();
        request.mHead.mDirection = {0, 0, -1};
        request.mHead.mAnimation = RandomIntInRange(random, 0, 1) ? 0x49A25A81 : 0;
        request.mHead.mSecondAnimation = RandomIntInRange(random, 0, 1) ? HashName("VaultInteraction") : 7;
        const u32 size = RandomIntInRange(random, sizeof(MoveRequestPayload), sizeof(request));
        PostMoveRequest(soldier.Get().GetId(), request.mHead, size);
        soldier.mGame.Wait(0.2f, 1.0f / 30);
        if (round % 10 == 9)
        {
            EXPECT_TRUE(RequestMoveEnd(soldier.Get().GetId()));
            soldier.Put({0, 0, -9}, {0, 0, 1});
        }
    }
    soldier.mGame.Wait(3, 1.0f / 30);
    EXPECT_FALSE(soldier.Get().IsInMove());
    EXPECT_EQ(soldier.Get().GetPhysicsComponent()->GetKind(), BodyKind::FrameMoved);
    const Vector3 before = soldier.GetPlace();
    soldier.Hold({'W'}, 6);
    EXPECT_GT(Length3(soldier.GetPlace() - before), 0.3f);
}

TEST(Soldier, ComesBackAfterHisDeath)
{
    Soldier soldier(30);
    const EntityId before = soldier.Get().GetId();
    EXPECT_TRUE(soldier.mGame.Run("Player.Die"));
    soldier.mGame.Wait(1, 1.0f / 30);
    EXPECT_FALSE(soldier.Get().IsAlive());
    EXPECT_TRUE(soldier.mGame.Run("Player.RequestRespawn"));
    soldier.mGame.Wait(2, 1.0f / 30);
    EXPECT_TRUE(soldier.Get().IsAlive());
    EXPECT_NE(soldier.Get().GetId(), before);
    soldier.Put({0, 0, -9}, {0, 0, 1});
    soldier.Hold({'W'}, 3);
    EXPECT_GT(soldier.GetPlace().z, -8);
    EXPECT_LT(Length3(GetCurrentView().mPosition - soldier.GetPlace()), 3.5f);
}

TEST(Soldier, VaultsALowWall)
{
    Soldier soldier(60);
    soldier.Put({8.2f, 0, 2.2f}, {0, 0, 1});
    soldier.Tap(kKeySpace);
    EXPECT_EQ(soldier.Get().GetCurrentMoveKind(), MoveKind::Vault);
    soldier.Frames(70);
    EXPECT_EQ(soldier.Get().GetCurrentMoveKind(), MoveKind::Other);
    EXPECT_GT(soldier.GetPlace().z, 3.9f);
    EXPECT_NEAR(soldier.GetPlace().y, 0, 0.02f);
    // And he walks on.
    soldier.Hold({'W'}, 3);
    EXPECT_GT(soldier.GetPlace().z, 4.5f);
}

TEST(Soldier, IsSeenOverHisShoulder)
{
    Soldier soldier(30, true);
    Look(soldier.mGame, "soldier_stands");
    FeedMouseButton(1, true);
    soldier.Frames(15);
    Look(soldier.mGame, "soldier_aims_right");
    soldier.Tap('V');
    soldier.Frames(15);
    Look(soldier.mGame, "soldier_aims_left");
    soldier.Tap('V');
    FeedMouseButton(1, false);
    soldier.Tap('C');
    soldier.Frames(20);
    Look(soldier.mGame, "soldier_crouches");
    soldier.Tap('C');
    soldier.Hold({'W', kKeyLeftShift}, 8);
    Look(soldier.mGame, "soldier_sprints");
    soldier.Put({8.2f, 0, 2.2f}, {0, 0, 1});
    soldier.Tap(kKeySpace);
    soldier.Frames(8);
    Look(soldier.mGame, "soldier_vaults");
    soldier.Frames(30);
    soldier.Put({0.8f, 0, 4.2f}, {0, 0, 1});
    soldier.Tap(kKeySpace);
    soldier.Frames(10);
    Look(soldier.mGame, "soldier_mantles");
    soldier.Frames(30);
    soldier.Put({-2.4f, 0, 8.3f}, {1, 0, 0});
    soldier.Hold({'W'}, 3);
    Look(soldier.mGame, "soldier_drops");
    soldier.Hold({}, 5);
    // With the wall in his back the camera comes near.
    soldier.Put({-8, 0, -13}, {0, 0, 1});
    Look(soldier.mGame, "soldier_at_the_wall");
    soldier.Tap('X');
    soldier.Frames(40);
    Look(soldier.mGame, "soldier_lies_at_the_wall");
    soldier.Put({0, 0, -9}, {0, 0, 1});
    soldier.Frames(20);
    Look(soldier.mGame, "soldier_lies");
    FeedMouseButton(1, true);
    soldier.Frames(15);
    Look(soldier.mGame, "soldier_lies_and_aims");
    FeedMouseButton(1, false);
    soldier.Frames(15);
    soldier.Put({-8, 0, -13}, {0, 0, 1});
    EXPECT_TRUE(soldier.mGame.Run("Player.Die"));
    soldier.mGame.Wait(1.5f, 1.0f / 30);
    Look(soldier.mGame, "soldier_died");
}
}
}
