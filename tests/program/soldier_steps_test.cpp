// The soldier of the game's data on the fort's meadow, moved by hand: his feet stay where they stand, and his hands
// stay on his rifle.

#include "animation/character/action_clips.h"
#include "animation/character/animation_controller.h"
#include "animation/clip_tags.h"
#include "data/level/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "physics/collision/ray_cast.h"
#include "physics/physics_component.h"
#include "render/models/model_instance.h"
#include "tests/program/player.h"

namespace Kovra
{
namespace
{
constexpr Vector3 kMeadow{-20, 0, -15};                                      // level for 29 metres along +z
constexpr Vector3 kBelowStairs = At(-14.7f, 4.5f, 0) + Vector3{0, 0, 0.14f}; // some steps end at a stair's edge
constexpr i32 kFeet[2] = {17, 20};
constexpr f32 kRaised = 0.105f; // metres; an ankle that is higher has left the ground

class SoldierSteps : public Player
{
public:
    SoldierSteps() : Player(kQuick) {}

    /// With these keys held. Returns the longest way that a foot slides while it stands.
    f32 Go(std::initializer_list<u32> keys, f32 seconds, f32 frameTime)
    {
        ActorClient &soldier = *FindLocalPlayerActor();
        for (const u32 key : keys)
        {
            FeedKey(key, true);
        }
        const Vector3 start = soldier.GetPosition();
        f32 worst = 0;
        mIsDown[0] = mIsDown[1] = false;
        mStood = 0;
        for (f32 time = 0; time < seconds; time += frameTime)
        {
            Frame(frameTime);
            for (u32 i = 0; i < 2; ++i)
            {
                ModelPlace foot;
                EXPECT_TRUE(soldier.GetModel()->GetBoneModelSpaceTransform(kFeet[i], foot, true));
                const RayQuery query{
                    .mStart = foot.mPosition + kWorldUp * 0.3f, .mDirection = kWorldDown, .mLength = 1};
                RayHit ground;
                const bool stands = RayTestStaticWorld(query, ground) && ground.mDistance - 0.3f < kRaised &&
                                    GetTagShare(soldier.GetModel()->GetAnimationTree(),
                                                i == 0 ? ClipTag::LeftFootStands : ClipTag::RightFootStands,
                                                u32(kFeet[i])) > 0.5f;
                mCameDown[i] = stands && mIsDown[i] ? mCameDown[i] : foot.mPosition;
                mIsDown[i] = stands;
                mStood += stands;
                const Vector3 way = foot.mPosition - mCameDown[i];
                worst = std::max(worst, Length3({way.x, 0, way.z}));
            }
        }
        for (const u32 key : keys)
        {
            FeedKey(key, false);
        }
        mWay = Length3(soldier.GetPosition() - start);
        return worst;
    }

    // Of the last Go.
    u32 mStood = 0; // frames, of both feet
    f32 mWay = 0;   // metres

private:
    bool mIsDown[2] = {};
    Vector3 mCameDown[2];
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
        EXPECT_GT(player.mStood, 30u);
        EXPECT_LT(player.Go({'W'}, 0.8f, dt), 0.06f) << "to a run";
        EXPECT_LT(player.Go({'W'}, 1.5f, dt), 0.01f) << "even run";
        EXPECT_GT(player.mWay, 5);
        EXPECT_LT(player.Go({}, 1, dt), 0.06f) << "stop";

        look(kBelowStairs, {0, 0, -1});
        EXPECT_LT(player.Go({kKeyLeftAlt, 'W'}, 3, dt), 0.03f) << "upstairs";
        EXPECT_GT(player.mStood, 30u);
        EXPECT_LT(soldier->GetPosition().y, -1);
        EXPECT_LT(player.Go({}, 1, dt), 0.06f) << "stop on the stairs";
    }
}

/// One sound for each foot that comes down, however long frames are, also while a gait changes.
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
    // Of the wrist from the middle of the fore-end.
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
