// The soldier of the game's data on the fort's meadow, moved by input. His feet stay where they stand, and his hands
// stay on his rifle.

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "animation/character/action_clips.h"
#include "animation/character/animation_controller.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/players.h"
#include "physics/collision/ray_cast.h"
#include "physics/physics_component.h"
#include "render/models/model_instance.h"
#include "tests/program/fighter.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"
#include "tests/program/step_meter.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <string>
#include <vector>

namespace Kovra
{
namespace
{
constexpr Vector3 kMeadow{-20, 0, -15};                                      // level for 29 metres along +z
constexpr Vector3 kBelowStairs = At(-14.7f, 4.5f, 0) + Vector3{0, 0, 0.14f}; // some steps end at a stair's edge

class SoldierSteps : public Player
{
public:
    SoldierSteps() : Player(kQuick) {}

    /// Moves with these keys held. Returns the longest distance that a foot slides while it stands.
    f32 Go(std::initializer_list<u32> keys, f32 seconds, f32 frameTime)
    {
        ActorClient &soldier = *FindLocalPlayerActor();
        for (const u32 key : keys)
        {
            FeedKey(key, true);
        }
        const Vector3 start = soldier.GetPosition();
        mSteps = {};
        for (f32 time = 0; time < seconds; time += frameTime)
        {
            Frame(frameTime);
            mSteps.Look(soldier);
        }
        for (const u32 key : keys)
        {
            FeedKey(key, false);
        }
        mWay = Length3(soldier.GetPosition() - start);
        return mSteps.GetWorst();
    }

    // Measured in the last call of Go.
    StepMeter mSteps;
    f32 mWay = 0; // metres
};
}

TEST(SoldierInTheFort, FeetDontSlide)
{
    SoldierSteps player;
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Wait(0.5f);
    ActorClient *soldier = FindLocalPlayerActor();
    ASSERT_TRUE(soldier && soldier->GetModel() && soldier->GetPhysicsComponent());
    for (const f32 rate : {60.0f, 30.0f})
    {
        SCOPED_TRACE(rate);
        const f32 dt = 1 / rate;
        const auto look = [&](const Vector3 &place, const Vector3 &direction)
        {
            gLogicHooks.mPlaceObject(soldier->GetId(), place, MatrixFromDirection(direction));
            soldier->GetCharacterCamera()->SetCameraLookDirection(direction);
            player.Go({}, 1, dt);
        };
        look(kMeadow, {0, 0, 1});
        EXPECT_LT(player.Go({}, 0.5f, dt), 0.01f);
        EXPECT_LT(player.Go({kKeyLeftAlt, 'W'}, 1, dt), 0.06f) << "start";
        EXPECT_LT(player.Go({kKeyLeftAlt, 'W'}, 2, dt), 0.01f) << "even walk";
        EXPECT_GT(player.mWay, 3);
        EXPECT_GT(player.mSteps.mStood, 30u);
        EXPECT_LT(player.Go({'W'}, 0.8f, dt), 0.06f) << "to a run";
        EXPECT_LT(player.Go({'W'}, 1.5f, dt), 0.01f) << "even run";
        EXPECT_GT(player.mWay, 5);
        EXPECT_LT(player.Go({}, 1, dt), 0.06f) << "stop";
        EXPECT_LT(player.Go({'S'}, 0.7f, dt), 0.06f) << "backwards";
        player.Go({}, 1, dt);

        look(kBelowStairs, {0, 0, -1});
        EXPECT_LT(player.Go({kKeyLeftAlt, 'W'}, 3, dt), 0.03f) << "upstairs";
        EXPECT_GT(player.mSteps.mStood, 30u);
        EXPECT_LT(soldier->GetPosition().y, -1);
        EXPECT_LT(player.Go({}, 1, dt), 0.06f) << "stop on the stairs";
    }
}

/// Prints how far each foot slides each time that it stands, for the player and all who attack him.
TEST(SoldierInTheFort, DISABLED_HowFarFeetSlide)
{
    constexpr f32 kFrame = 1.0f / 60;
    SoldierSteps player;
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    std::map<EntityId, StepMeter> patrols;
    for (u32 frame = 0; frame < 600; ++frame)
    {
        player.Frame(kFrame);
        for (const ActorClient *character : GetActorClients())
        {
            if (character->IsAlive() && character->GetModel())
            {
                patrols[character->GetId()].Look(*character);
            }
        }
    }
    for (const auto &[id, steps] : patrols)
    {
        steps.Print(GetEnemyName(*FindActor(id)).c_str(), "at first");
    }
    EmptyTheFort(player);

    struct Gait
    {
        const char *mName;
        std::initializer_list<u32> mKeys;
        u32 mFirst = 0; // a key that is pressed before
        bool mAims = false;
    };
    const Gait gaits[] = {{"walk", {kKeyLeftAlt, 'W'}},
                          {"run", {'W'}},
                          {"sprint", {kKeyLeftShift, 'W'}},
                          {"left", {'A'}},
                          {"right", {'D'}},
                          {"back", {'S'}},
                          {"ahead left", {'W', 'A'}},
                          {"back right", {'S', 'D'}},
                          {"aims, ahead", {'W'}, 0, true},
                          {"aims, left", {'A'}, 0, true},
                          {"aims, back", {'S'}, 0, true},
                          {"crouch", {'W'}, 'C'},
                          {"crouch left", {'A'}},
                          {"crouch back", {'S'}},
                          {"crouch, aims", {'W'}, 0, true}};
    for (const Gait &gait : gaits)
    {
        gLogicHooks.mPlaceObject(FindLocalCharacter(), kMeadow + Vector3{0, 0, 10}, {});
        FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection({0, 0, 1});
        if (gait.mFirst)
        {
            player.PressKey(gait.mFirst);
        }
        FeedMouseButton(1, gait.mAims);
        player.Go({}, 1, kFrame);
        player.Go(gait.mKeys, 0.7f, kFrame);
        player.mSteps.Print(gait.mName, "starts");
        player.Go(gait.mKeys, 1.2f, kFrame);
        player.mSteps.Print(gait.mName, "goes");
        player.Go({}, 0.8f, kFrame);
        player.mSteps.Print(gait.mName, "stops");
    }
    FeedMouseButton(1, false);

    gLogicHooks.mPlaceObject(FindLocalCharacter(), At(0, -42, 0.5f), {});
    for (const char *kind : {"Drudge", "Climber", "Fuse", "Rifleman", "Marksman", "Captain"})
    {
        Actor &enemy = AddEnemy(kind, At(0, -66, -1.3f));
        player.Frame(kFrame);
        GetCharacterBrain(enemy)->AcquireNearestTarget(true);
        for (u32 second = 0; second < 8 && enemy.GetHealth() > 0; second += 2)
        {
            StepMeter steps;
            const Vector3 start = enemy.GetPosition();
            for (u32 frame = 0; frame < 120 && enemy.GetHealth() > 0; ++frame)
            {
                player.Frame(kFrame);
                steps.Look(*enemy.FindClient());
            }
            const f32 speed = Length3(enemy.GetPosition() - start) / 2;
            steps.Print(kind, (std::to_string(speed).substr(0, 4) + " m/s").c_str());
        }
        EmptyTheFort(player);
    }
}

/// Each step makes one sound, however long frames are, even while the gait changes.
TEST(SoldierInTheFort, StepsAreHeardOnceAtAnyFrameRate)
{
    SoldierSteps player;
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Wait(0.5f);
    ActorClient &soldier = *FindLocalPlayerActor();
    for (const f32 rate : {144.0f, 30.0f, 12.0f})
    {
        gLogicHooks.mPlaceObject(soldier.GetId(), kMeadow, {});
        soldier.GetCharacterCamera()->SetCameraLookDirection({0, 0, 1});
        player.Go({}, 1, 1 / rate);
        u32 steps = 0;
        const auto listen = [&]
        {
            for (const auto &entry : soldier.GetModel()->GetAnimationTree().mPlayers)
            {
                VisitClipEvents(*entry.mValue,
                                [&](const ClipEvent &event, ClipEventState)
                                {
                                    const bool isStep = event.mId == HashName("step") || event.mId == HashName("run");
                                    steps += entry.mValue->IsActive() && isStep;
                                });
            }
        };
        for (const std::initializer_list<u32> &keys : {std::initializer_list<u32>{kKeyLeftAlt, 'W'}, {'W'}})
        {
            for (f32 time = 0; time < 2.2f; time += 1 / rate)
            {
                player.Go(keys, 0.5f / rate, 1 / rate);
                listen();
            }
        }
        EXPECT_NEAR(f32(steps), 11, 1) << rate << " frames a second";
    }
}

TEST(SoldierInTheFort, LeftHandStaysOnTheRifle)
{
    SoldierSteps player;
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Wait(0.5f);
    ActorClient *soldier = FindLocalPlayerActor();
    ASSERT_TRUE(soldier && soldier->GetModel() && soldier->GetPhysicsComponent() && soldier->GetAnimationController());
    soldier->GetPhysicsComponent()->SetPhysicsBodyPosition(kMeadow);
    soldier->GetPhysicsComponent()->SetPhysicsBodyOrientation({});
    constexpr f32 kFrame = 1.0f / 30;
    // Returns the distance of the wrist from the middle of the fore-end.
    const auto getDistance = [&]
    {
        ModelPlace rifle, wrist;
        EXPECT_TRUE(soldier->GetModel()->FindModelLocator(HashName("RightHand"), rifle, true) &&
                    soldier->GetModel()->GetBoneModelSpaceTransform(8, wrist, true));
        const Vector3 place = ToLocal(rifle.mOrientation, wrist.mPosition - rifle.mPosition);
        return Length3(place - Vector3{-0.04f, 0.03f, 0.2f});
    };
    player.Go({}, 1.5f, kFrame); // he lands, and comes to rest
    for (const bool aims : {false, true})
    {
        for (const f32 pitch : {-0.9f, -0.4f, 0.0f, 0.4f, 0.9f})
        {
            SCOPED_TRACE(pitch);
            soldier->mFlags.mAimsThroughSight = aims;
            soldier->GetCharacterCamera()->SetCameraLookDirection({0, std::sin(pitch), std::cos(pitch)});
            player.Go({}, 0.6f, kFrame);
            EXPECT_LT(getDistance(), 0.07f);
        }
    }
    soldier->mFlags.mAimsThroughSight = false;
    WeaponAnimationState weapon;
    PlayWeaponAction(*soldier->GetAnimationController(), weapon, WeaponAction::Reload);
    player.Go({}, 1.2f, kFrame);
    EXPECT_GT(getDistance(), 0.1f) << "it fetches the rounds";
}
}
