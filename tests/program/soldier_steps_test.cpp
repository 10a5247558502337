// The soldier of the game's data on the fort's meadow, moved by hand: his feet stay where they stand.

#include "game/cameras/fly_camera.h"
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
}
