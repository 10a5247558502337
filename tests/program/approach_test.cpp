// From the road into the yard, played by somebody who wants to stay unnoticed: crouched, from behind, and with the
// quiet pistol.

#include "ai/characters/character_controller.h"
#include "core/maths/random.h"
#include "data/fort/enemies.h"
#include "data/fort/fort_plan.h"
#include "data/fort/patrols.h"
#include "entity/core/class_instance_table.h"
#include "flow/checkpoint.h"
#include "flow/level_states.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/reference_points.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/weapons/item.h"
#include "tests/program/fighter.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr f32 kFrame = 1.0f / 30;    // seconds
constexpr EntityId kSleepers = 2300; // spawns those round the well

using Kind = bool (*)(const Actor &);
bool IsPacer(const Actor &actor)
{
    return actor.mGuidanceNode == kBridgePatrol;
}
bool IsGuard(const Actor &actor)
{
    return actor.mSquad == kGuardSquad;
}
bool IsSleeper(const Actor &actor)
{
    return actor.mSpawner == kSleepers;
}

/// Counts those around the well.
i32 CountSleepers(Kind isMeant)
{
    i32 count = 0;
    for (const Actor *actor : GetActors())
    {
        count += IsSleeper(*actor) && isMeant(*actor);
    }
    return count;
}
bool HasFallen(const Actor &actor)
{
    return actor.GetHealth() <= 0;
}
bool IsAlarmed(const Actor &actor)
{
    return !HasFallen(actor) && GetCharacterMind(actor)->HasThreat();
}

ActorClient &GetPlayer()
{
    return *FindLocalPlayerActor();
}

/// Returns null if all of them are dead.
const Actor *FindNearest(Kind isMeant)
{
    const Actor *nearest = nullptr;
    const auto getDistance = [](const Actor *actor)
    { return Length3(actor->GetPosition() - GetPlayer().GetPosition()); };
    for (const Actor *actor : GetActors())
    {
        if (actor->GetHealth() > 0 && isMeant(*actor) && (!nearest || getDistance(actor) < getDistance(nearest)))
        {
            nearest = actor;
        }
    }
    return nearest;
}

class Approach : public testing::Test
{
protected:
    void SetUp() override { ASSERT_TRUE(mGame.StartLevel(Names::kFortLevel)); }

    static bool IsAlive() { return FindLocalPlayerActor() && GetPlayer().GetHealth() > 0; }

    void Wait(f32 seconds)
    {
        for (; seconds > 0 && IsAlive(); seconds -= kFrame)
        {
            mGame.Frame(kFrame);
        }
    }

    void Press(u32 key)
    {
        FeedKey(key, true);
        Wait(2 * kFrame);
        FeedKey(key, false);
        Wait(0.4f);
    }

    /// Until he arrives, or `stop` returns true.
    template <class Stop>
    void Creep(const Vector3 &goal, Stop &&stop)
    {
        constexpr f32 kLongest = 30, kPlansEvery = 1.5f; // seconds
        std::vector<Vector3> way;
        f32 planned = -kPlansEvery;
        const auto isAt = [](const Vector3 &place, f32 radius)
        {
            const Vector3 left = place - GetPlayer().GetPosition();
            return std::hypot(left.x, left.z) < radius;
        };
        for (f32 time = 0; time < kLongest && IsAlive() && !isAt(goal, 0.6f) && !stop(); time += kFrame)
        {
            if (time >= planned + kPlansEvery)
            {
                way = FindWay(GetPlayer().GetPosition(), goal);
                planned = time;
            }
            while (!way.empty() && isAt(way[0], 0.4f))
            {
                way.erase(way.begin());
            }
            const Vector3 next = (way.empty() ? goal : way[0]) - GetPlayer().GetPosition();
            GetPlayer().GetCharacterCamera()->SetCameraLookDirection(Normalised({next.x, 0, next.z}));
            FeedKey('W', true);
            Wait(kFrame);
        }
        FeedKey('W', false);
    }
    void Creep(const Vector3 &goal)
    {
        Creep(goal, [] { return false; });
    }

    /// Shoots at the heads of all enemies of a kind, one after the other, slowly and with a human error.
    void ShootAll(Kind isMeant, f32 seconds)
    {
        constexpr f32 kError = 0.006f, kAims = 0.9f; // radians, seconds
        FeedMouseButton(1, true);
        for (; seconds > 0 && IsAlive() && FindNearest(isMeant); seconds -= kAims)
        {
            const EntityId target = FindNearest(isMeant)->GetId();
            const auto draw = [] { return kError * (2 * RandomUnitFloat() - 1); };
            const Vector3 error = {draw(), draw(), draw()};
            for (f32 time = 0; time < kAims && IsAlive() && FindActor(target); time += kFrame)
            {
                Vector3 eyes;
                GetEntityLocatorTransform(target, BoneName::kEyes, &eyes, nullptr);
                ThirdPersonCamera &camera = *GetPlayer().GetCharacterCamera();
                camera.SetCameraLookDirection(Normalised(Normalised(eyes - camera.mPosition) + error));
                Wait(kFrame);
            }
            FeedMouseButton(0, true);
            Wait(2 * kFrame);
            FeedMouseButton(0, false);
            Wait(2 * kFrame);
        }
        FeedMouseButton(1, false);
    }

    Player mGame{kQuick};
};
}

TEST_F(Approach, CanBeQuiet)
{
    const auto waitForPacer = [&](f32 south, f32 north)
    {
        const auto isThere = [&]
        { return FindNearest(IsPacer)->GetPosition().z > south && FindNearest(IsPacer)->GetPosition().z < north; };
        return mGame.WaitUntil(isThere);
    };
    // After a checkpoint the guard continues his round, and doesn't notice the player who waits at the start.
    ASSERT_TRUE(waitForPacer(-32, -30));
    ASSERT_TRUE(mGame.ReachCheckpoint() && RestartFromCheckpoint(true));
    ASSERT_TRUE(mGame.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame.ReachPlay());
    Press('C');
    ASSERT_TRUE(waitForPacer(-40, -36));
    Creep(At(11, -44.2f, 0));
    Creep(At(5.5f, -42.3f, 0));
    ASSERT_TRUE(waitForPacer(-35.5f, -30));
    const auto isOffered = [] { return GetPlayer().GetLocomotion()->mUseCandidate == MoveKind::StealthKill; };
    Creep(At(0, -24.2f, 0), isOffered);
    ASSERT_TRUE(isOffered());
    Press('E');
    Wait(2.6f);
    EXPECT_EQ(FindNearest(IsPacer), nullptr);

    // Nobody in the yard hears the pistol, neither from the bridge nor from its far corner.
    Press('2');
    Wait(1);
    ShootAll([](const Actor &actor) { return IsGuard(actor) && actor.GetPosition().z < -16; }, 20);
    EXPECT_EQ(CountSleepers(IsAlarmed), 0);
    ShootAll(IsGuard, 40); // the one from the gun room comes and looks
    ASSERT_EQ(FindNearest(IsGuard), nullptr);
    Creep(At(-1, -12.5f, 0));
    Creep(At(-11, -11, 0));

    // But they look up when one of them falls beside them. The first to fall may stand apart: a bullet that missed a
    // guard can have killed one before, and woken the others.
    for (u32 shot = 0; shot < 40 && CountSleepers(IsAlarmed) < 2 && FindNearest(IsSleeper); ++shot)
    {
        ShootAll(IsSleeper, 0.1f); // a single time
        Wait(1);
    }
    EXPECT_GE(CountSleepers(IsAlarmed), 2);
    ShootAll(IsSleeper, 60);
    EXPECT_EQ(FindNearest(IsSleeper), nullptr);
    EXPECT_TRUE(IsAlive());
    EXPECT_EQ(mGame.TakeOutput(), "");
}
}
