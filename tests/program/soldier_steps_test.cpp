// The soldier of the game's data on the fort's meadow, moved by hand: his feet stay where they stand, and his hands
// stay on his rifle.

#include "animation/character/action_clips.h"
#include "animation/character/animation_controller.h"
#include "game/cameras/fly_camera.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "physics/physics_component.h"
#include "render/models/model_instance.h"
#include "tests/program/player.h"

namespace Kovra
{
namespace
{
constexpr Vector3 kMeadow{-20, 0, -15}; // level for 29 metres along +z
constexpr i32 kFeet[2] = {17, 20};
constexpr f32 kRaised = 0.105f; // metres; an ankle that is higher has left the ground

class SoldierSteps : public Player
{
public:
    SoldierSteps() : Player(kQuick) {}

    /// Returns the longest way that a foot slides while it stands.
    f32 Go(SpeedClass speedClass, f32 wanted, f32 seconds, f32 frameTime)
    {
        ActorClient &soldier = *FindLocalPlayerActor();
        PhysicsComponent &body = *soldier.GetPhysicsComponent();
        f32 worst = 0;
        bool isDown[2] = {};
        Vector3 cameDown[2];
        soldier.SetSpeedClass(speedClass);
        for (f32 time = 0; time < seconds; time += frameTime)
        {
            mSpeed = MoveTowards(mSpeed, wanted, (wanted > mSpeed ? 20 : 25) * frameTime);
            body.SetFrameVelocity({0, body.GetFrameVelocity().y, mSpeed});
            StartFlyCamera(soldier.GetPosition() + Vector3{3, -1, 0}, {}); // from afar nobody looks at feet
            Frame(frameTime);
            for (u32 i = 0; i < 2; ++i)
            {
                ModelPlace foot;
                EXPECT_TRUE(soldier.GetModel()->GetBoneModelSpaceTransform(kFeet[i], foot, true));
                const bool stands = soldier.GetPosition().y - foot.mPosition.y < kRaised;
                cameDown[i] = stands && isDown[i] ? cameDown[i] : foot.mPosition;
                isDown[i] = stands;
                const Vector3 way = foot.mPosition - cameDown[i];
                worst = std::max(worst, Length3({way.x, 0, way.z}));
            }
        }
        return worst;
    }

private:
    f32 mSpeed = 0;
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
        soldier->GetPhysicsComponent()->SetPhysicsBodyPosition(kMeadow);
        soldier->GetPhysicsComponent()->SetPhysicsBodyOrientation({});
        player.Go(SpeedClass::Idle, 0, 1, dt);
        EXPECT_LT(player.Go(SpeedClass::Idle, 0, 0.5f, dt), 0.01f);
        EXPECT_LT(player.Go(SpeedClass::Slow, 1.7f, 1, dt), 0.06f) << "start";
        EXPECT_LT(player.Go(SpeedClass::Slow, 1.7f, 2, dt), 0.01f) << "even walk";
        EXPECT_LT(player.Go(SpeedClass::Medium, 4, 0.8f, dt), 0.08f) << "to a run";
        EXPECT_LT(player.Go(SpeedClass::Medium, 4, 1.5f, dt), 0.02f) << "even run";
        EXPECT_LT(player.Go(SpeedClass::Idle, 0, 1, dt), 0.08f) << "stop";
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
    player.Go(SpeedClass::Idle, 0, 1.5f, kFrame); // he lands, and comes to rest
    for (const bool aims : {false, true})
    {
        for (const f32 pitch : {-0.9f, -0.4f, 0.0f, 0.4f, 0.9f})
        {
            SCOPED_TRACE(pitch);
            soldier->mFlags.mAimsThroughSight = aims;
            soldier->GetCharacterCamera()->SetCameraLookDirection({0, std::sin(pitch), std::cos(pitch)});
            player.Go(SpeedClass::Idle, 0, 0.6f, kFrame);
            EXPECT_LT(getDistance(), 0.07f);
        }
    }
    soldier->mFlags.mAimsThroughSight = false;
    WeaponAnimationState weapon;
    PlayWeaponAction(*soldier->GetAnimationController(), weapon, WeaponAction::Reload);
    player.Go(SpeedClass::Idle, 0, 1.2f, kFrame);
    EXPECT_GT(getDistance(), 0.1f) << "it fetches the rounds";
}
}
