// An obstacle course for the soldier's moves, at three frame rates. Every stage begins at its own place and must end at
// a stored one.

#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/player/body_turn_limits.h"
#include "game/weapons/item.h"
#include "tests/program/soldier.h"

#include <utility>

namespace Kovra
{
namespace
{
constexpr Vector3 kNorth = {0, 0, 1}, kSouth = {0, 0, -1}, kWest = {-1, 0, 0}, kEast = {1, 0, 0};

void RunAndSprint(Soldier &soldier)
{
    // Walking with Alt comes first and sprinting last, so the speed class is read while W and
    // Shift have just been held. The final empty hold lets him stop before his place is measured.
    soldier.Hold({'W', kKeyLeftAlt}, 4);
    soldier.Hold({'W'}, 4);
    soldier.Hold({'W', kKeyLeftShift}, 7);
    EXPECT_EQ(soldier.Get().GetSpeedClass(), SpeedClass::Sprint);
    soldier.Hold({}, 4);
}

// C and X both toggle, so a stage that lowers him must raise him again: the same soldier goes on
// to the next stage. He faces south here, so W takes z from -46 to about -47.49 and D, his right,
// takes x from 0 to about -2.59.
void Crouch(Soldier &soldier)
{
    soldier.Tap('C');
    soldier.Hold({'W'}, 6);
    EXPECT_TRUE(soldier.Get().IsCrouched());
    soldier.Tap('C');
    soldier.Hold({'D'}, 4);
    EXPECT_TRUE(soldier.Get().IsStanding());
    soldier.Hold({}, 2);
}

void Crawl(Soldier &soldier)
{
    soldier.Tap('X');
    soldier.Hold({}, 6);
    EXPECT_TRUE(soldier.Get().IsProne());
    soldier.Hold({'W'}, 9);
    soldier.Tap('X');
    soldier.Hold({}, 7);
    EXPECT_TRUE(soldier.Get().IsStanding());
}

// Space picks the move by what stands before him. Here he ends at his starting height, on the
// crate 1.18 higher, and in the climb 2.1 higher. The kind is read straight after the tap, while
// the move is still under way.
void Vault(Soldier &soldier)
{
    soldier.Tap(kKeySpace);
    EXPECT_EQ(soldier.Get().GetCurrentMoveKind(), MoveKind::Vault);
    soldier.Hold({}, 9);
}

void ClimbOnTheCrate(Soldier &soldier)
{
    soldier.Tap(kKeySpace);
    EXPECT_EQ(soldier.Get().GetCurrentMoveKind(), MoveKind::Mantle);
    soldier.Hold({}, 10);
}

void HideRoundTheCorner(Soldier &soldier)
{
    soldier.Tap('Q');
    soldier.Hold({}, 5);
    EXPECT_TRUE(soldier.Get().HasStance());
    soldier.Hold({'D'}, 14);
    // Asked again after the sidestep, because sliding along must not take him out of the stance.
    EXPECT_TRUE(soldier.Get().HasStance());
    soldier.Hold({}, 3);
}

void Climb(Soldier &soldier)
{
    soldier.Tap(kKeySpace);
    EXPECT_EQ(soldier.Get().GetCurrentMoveKind(), MoveKind::ClimbUp);
    soldier.Hold({}, 14);
}

void Drop(Soldier &soldier)
{
    soldier.Hold({'W'}, 5);
    soldier.Hold({}, 8);
    EXPECT_FALSE(soldier.Get().IsAirborne());
}

void ManTheGun(Soldier &soldier)
{
    soldier.Hold({}, 1);
    soldier.Tap('E');
    soldier.Hold({}, 10);
    // Both checks are needed, since the end place alone would not show that he ever took the gun.
    EXPECT_NE(soldier.Get().mTurret, kNoEntity);
    soldier.Tap('E');
    soldier.Hold({}, 10);
    EXPECT_EQ(soldier.Get().mTurret, kNoEntity);
}

struct Stage
{
    const char *mName;
    Vector3 mPlace, mDirection;
    void (*mPlay)(Soldier &soldier);
    Vector3 mEnd;
};

// Negative y is up: the climb goes from 2.1 to 0. Each end place is what the stage's keys and hold
// times lead to, so changing either means storing a new one.
constexpr Stage kStages[] = {
    {"run", {0, 0, -46}, kSouth, RunAndSprint, {0, 1.14f, -58.52f}},
    {"crouch", {0, 0, -46}, kSouth, Crouch, {-2.587f, 0.045f, -47.489f}},
    {"crawl", {0, 0, -9}, kNorth, Crawl, {0, 0, -8.251f}},
    {"vault", {8.2f, 0, 2.2f}, kNorth, Vault, {8.2f, 0, 4.15f}},
    {"crate", {0.8f, 0, 4.2f}, kNorth, ClimbOnTheCrate, {0.8f, -1.18f, 5.32f}},
    {"corner", {-7.5f, 0, -5.4f}, kSouth, HideRoundTheCorner, {-9.1f, 0, -5.94f}},
    {"climb", {-0.7f, 2.1f, 8.3f}, kWest, Climb, {-1.843f, 0, 8.3f}},
    {"drop", {-2.4f, 0, 8.3f}, kEast, Drop, {-1.161f, 0.06f, 8.3f}},
    {"gun", kFortGunner + Vector3{0, 0, 0.8f}, kSouth, ManTheGun, {0, -5, -15.05f}},
};

void PlayCourse(f32 frameRate)
{
    Soldier soldier(frameRate);
    for (const Stage &stage : kStages)
    {
        soldier.Put(stage.mPlace, stage.mDirection);
        stage.mPlay(soldier);
        // A move still playing would make the measured place depend on the moment, so each stage
        // must hold long enough to finish its own.
        EXPECT_FALSE(soldier.Get().IsInMove()) << stage.mName;
        const Vector3 end = soldier.GetPlace();
        // All frame rates share one stored end, so two of them may differ by less than 0.2. A
        // vault ending at z 4.2 passes, being 0.05 off, while 4.3 fails.
        EXPECT_LT(Length3(end - stage.mEnd), 0.1f) << stage.mName << " " << end.x << " " << end.y << " " << end.z;
    }
    // Read once after the last stage, so any text the game put out on the way fails the course.
    EXPECT_EQ(soldier.mGame.TakeOutput(), "");
}

TEST(Course, ChangesWeaponsInEveryPosture)
{
    Soldier soldier(60);
    const auto change = [&](const char *posture)
    {
        // Ending on the rifle means the next posture again begins with a real change to the
        // pistol.
        for (const auto &[key, weapon] : {std::pair{'2', "pistol"}, std::pair{'1', "rifle"}})
        {
            soldier.Tap(key);
            soldier.Hold({}, 9);
            const Item *held = soldier.Get().GetCurrentWeapon();
            EXPECT_EQ(held->GetId(), HashName(weapon)) << posture;
            EXPECT_EQ(held->GetState(), ItemState::Ready) << posture << " " << weapon;
        }
    };
    change("standing");
    soldier.Tap('C');
    soldier.Hold({}, 5);
    change("crouched");
    soldier.Tap('X');
    soldier.Hold({}, 7);
    // An assertion that stops the test, as the changes after it would otherwise be tried in the
    // wrong posture.
    ASSERT_TRUE(soldier.Get().IsProne());
    change("lying");
    soldier.Put({-5.5f, 0, -1.6f}, kNorth);
    // He was lying when he was put here, so X stands him up before Q takes the wall.
    soldier.Tap('X');
    soldier.Hold({}, 7);
    soldier.Tap('Q');
    soldier.Hold({}, 6);
    ASSERT_TRUE(soldier.Get().HasStance());
    change("behind a wall");
}

/// His rifle must not go into the wall, whether he lies down there or turns to it.
TEST(Course, LiesWhereThereIsRoom)
{
    Soldier soldier(60);
    soldier.Put({8.2f, 0, 2.4f}, kNorth);
    const auto isClear = [&]
    {
        // Cached anew for each check, because he has moved or turned since the last one.
        soldier.Get().GetLocomotion()->CacheLocomotionState();
        return IsProneBodyClear(*soldier.Get().GetLocomotion(), soldier.Get().GetFacing());
    };
    soldier.Tap('X');
    soldier.Hold({}, 8);
    ASSERT_TRUE(soldier.Get().IsProne());
    EXPECT_TRUE(isClear()) << soldier.GetPlace().z;
    // He began at z 2.4 facing north, so lying down must have shifted him back by more than 0.05.
    EXPECT_LT(soldier.GetPlace().z, 2.35f);
    for (i32 turn = 0; turn < 24; ++turn) // once round
    {
        soldier.Turn(125, 0);
        // While a move is adjusting him he may briefly not be clear, but once it is over he must
        // be.
        EXPECT_TRUE(isClear() || soldier.Get().IsInMove()) << turn;
    }
    soldier.Hold({}, 6);
    // After the full round he must face roughly north again, within 60 degrees for a level facing
    // of length one.
    EXPECT_GT(soldier.Get().GetFacing().z, 0.5f);
}

TEST(Course, PlaysAt30FramesASecond)
{
    PlayCourse(30);
}

TEST(Course, PlaysAt60FramesASecond)
{
    PlayCourse(60);
}

TEST(Course, PlaysAt144FramesASecond)
{
    PlayCourse(144);
}
}
}
