// The hoist from the yard to the wall walk.

#include "data/fort/fort_plan.h"
#include "game/cameras/fly_camera.h"
#include "game/characters/damage_event.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/lift.h"
#include "game/objects/physical_object_client.h"
#include "game/triggers/interaction_trigger.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/player.h"

namespace Kovra
{
static const Lift *FindHoist()
{
    for (const PhysicalObject *object : GetPhysicalObjects())
    {
        if (object->GetClassId() == Lift::kClass)
        {
            return static_cast<const Lift *>(object);
        }
    }
    return nullptr;
}

static u32 CountBodies(const ContainerEntity &container)
{
    u32 count = 0;
    FindContainerClient(container.GetId())
        ->VisitBodies([&count](const ModelObject &, const PhysicsComponent &) { ++count; });
    return count;
}

/// Returns the height above its lowest position, in metres.
static f32 GetRise(const Vector3 &position)
{
    return kFortHoist.y - position.y;
}

TEST(Hoist, CarriesThePlayerSmoothlyAndWaitsForWhoeverIsBelow)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    const Lift *hoist = FindHoist();
    ASSERT_NE(hoist, nullptr);
    const ActorClient *player = FindLocalPlayerActor();
    FindActor(player->GetId())->Teleport(kFortHoist + kWorldUp * 0.05f, {});
    game.Wait(0.5f, 0.05f);
    EXPECT_NE(GetTriggerOffer().mPrompt, nullptr);

    bool isUp = false;
    for (const f32 rate : {30.0f, 60.0f, 144.0f})
    {
        SCOPED_TRACE(rate);
        game.PressKey('E');
        ASSERT_TRUE(hoist->GetLiftFlags() & Lift::Moving);
        const PhysicalObjectClient *platform = FindPhysicalObjectClient(hoist->GetId());
        f32 before = GetRise(player->GetPosition()), stepBefore = 0;
        f32 roughest = 0, farthest = 0;
        for (f32 time = 0; time < 5.2f; time += 1 / rate)
        {
            game.Frame(1 / rate);
            const f32 now = GetRise(player->GetPosition());
            const f32 step = (now - before) * rate; // metres a second
            roughest = time > 0.1f ? std::max(roughest, std::fabs(step - stepBefore)) : 0;
            farthest = std::max(farthest, std::fabs(now - GetRise(platform->GetPosition()) - 0.06f));
            before = now;
            stepBefore = step;
        }
        isUp = !isUp;
        EXPECT_FALSE(hoist->GetLiftFlags() & Lift::Moving);
        EXPECT_NEAR(GetRise(player->GetPosition()), isUp ? kFortHoistRise : 0, 0.02f);
        EXPECT_LT(roughest, 0.1f);
        EXPECT_LT(farthest, 0.03f);
    }

    // From the wall walk down to where the hoist would arrive.
    FindActor(player->GetId())->Teleport(kFortHoist + kWorldDown * 0.1f, {});
    game.Wait(0.5f, 0.05f);
    game.PressKey('E');
    game.Wait(7, 0.05f);
    EXPECT_TRUE(hoist->GetLiftFlags() & Lift::Moving);
    EXPECT_GT(GetRise(hoist->GetPosition()), 1.6f);
    EXPECT_LT(GetRise(hoist->GetPosition()), 2.4f);
    FindActor(player->GetId())->Teleport(kFortHoist + Vector3{-2, 0, 0}, {});
    game.Wait(5, 0.05f);
    EXPECT_LT(GetRise(hoist->GetPosition()), 0.01f);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Hoist, ComesDownThoughBoardsLieInItsShaft)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    const Lift *hoist = FindHoist();
    const Actor &player = *FindActor(FindLocalPlayerActor()->GetId());
    const_cast<Actor &>(player).Teleport(kFortHoist + kWorldUp * 0.05f, {});
    game.Wait(0.5f, 0.05f);
    game.PressKey('E');
    game.Wait(5.5f, 0.05f);
    ASSERT_NEAR(GetRise(hoist->GetPosition()), kFortHoistRise, 0.1f);
    for (ContainerEntity *container : GetContainers())
    {
        if (container->GetTemplateId() == HashName("Crate.Object"))
        {
            container->SetContainerTransform(kFortHoist + kWorldUp * 0.45f, {});
            game.Wait(0.5f, 0.05f);
            DamageEvent blow = MakeDamageEvent(HashName("Bullet"), container->GetId(), 500);
            blow.mPosition = container->GetPlace();
            SendDamageEvent(blow);
            game.Wait(2, 0.05f);
            EXPECT_GT(CountBodies(*container), 1u) << "it is in pieces";
            break;
        }
    }
    game.PressKey('E');
    game.Wait(7, 0.05f);
    EXPECT_LT(GetRise(hoist->GetPosition()), 0.1f);
    EXPECT_FALSE(hoist->GetLiftFlags() & Lift::Moving);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Hoist, GoesOnAfterACheckpoint)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    FindActor(FindLocalPlayerActor()->GetId())->Teleport(kFortHoist + kWorldUp * 0.05f, {});
    game.Wait(0.5f, 0.05f);
    game.PressKey('E');
    game.Wait(2, 0.05f);
    ASSERT_TRUE(game.ReachCheckpoint());
    game.Wait(1, 0.05f);
    ASSERT_TRUE(game.Run("Dravik2.Checkpoint.Load"));
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && game.ReachPlay());
    game.Wait(4.5f, 0.05f);
    EXPECT_NEAR(GetRise(FindLocalPlayerActor()->GetPosition()), kFortHoistRise, 0.02f);
    game.PressKey('E');
    EXPECT_TRUE(FindHoist()->GetLiftFlags() & Lift::Moving);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Hoist, DISABLED_Looks)
{
    GameDriver game({.mWidth = 960, .mHeight = 540});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    FindActor(FindLocalPlayerActor()->GetId())->Teleport(kFortHoist + kWorldUp * 0.05f, {});
    game.Wait(1, 0.05f);
    game.TakePicture("hoist_down");
    game.PressKey('E');
    game.Wait(3, 0.05f);
    game.TakePicture("hoist_half");
    game.Wait(3, 0.05f);
    game.TakePicture("hoist_up");
    StartFlyCamera(At(9, 4, 2.5f), MatrixFromDirection(Normalised(At(14.7f, 10.3f, 3) - At(9, 4, 2.5f))));
    game.Frame();
    game.TakePicture("hoist_beside");
    gIsFlyCameraOn = false;
}
}
