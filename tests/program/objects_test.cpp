// Loose things in the fort, as the real program has them.

#include "data/level/fort_plan.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/objects/physics_object.h"
#include "game/objects/pickup.h"
#include "physics/collision/ray_cast.h"
#include "tests/program/player.h"
#include "world/flow/checkpoint.h"

namespace Kovra
{
/// In the order of the plan.
static PhysicsObject *FindProp(u32 index)
{
    EntityId first = ~0u;
    for (PhysicalObject *object : GetPhysicalObjects())
    {
        first = object->GetClassId() == PhysicsObject::kClass ? std::min(first, object->GetId()) : first;
    }
    return static_cast<PhysicsObject *>(FindPhysicalObject(first + index));
}

static void Shoot(PhysicsObject &target, f32 impulse)
{
    DamageEvent event = MakeDamageEvent(0, target.GetId(), 5);
    event.mPosition = target.GetPosition();
    event.mDirection = {1, 0, 0};
    event.mImpulse = impulse;
    SendDamageEvent(event);
}

TEST(ObjectsInTheFort, CratesStandAreHitAndComeBackFromACheckpoint)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(1, 0.05f);
    const Span<const FortProp> props = GetFortProps();
    for (u32 i = 0; i < props.mCount; ++i)
    {
        const PhysicsObject *prop = FindProp(i);
        ASSERT_NE(prop, nullptr) << i;
        EXPECT_LT(Length3(prop->GetPosition() - props[i].mPlace), 0.7f) << i;
        EXPECT_TRUE(FindPhysicalObjectClient(prop->GetId())->GetModel()) << i;
    }

    const Vector3 eye = props[0].mPlace + Vector3{2.2f, -1.5f, -2.4f};
    RayHit hit;
    CastRay({.mStart = eye, .mDirection = Normalised(FindProp(0)->GetPosition() - eye)}, hit);
    EXPECT_EQ(hit.mEntity, FindProp(0)->GetId());

    // The upper crate is shot off the lower one while the game is saved.
    const Vector3 stood = FindProp(1)->GetPosition();
    Shoot(*FindProp(1), 90);
    game.Wait(0.3f, 0.05f);
    const Vector3 flew = FindProp(1)->GetPosition();
    EXPECT_GT(flew.x, stood.x + 0.4f);
    ASSERT_TRUE(game.Run("Dravik2.Checkpoint.Save"));
    game.Frame();
    game.Wait(2, 0.05f);
    const Vector3 lies = FindProp(1)->GetPosition();
    EXPECT_GT(lies.y, stood.y + 0.5f);
    ASSERT_TRUE(game.Run("Dravik2.Checkpoint.Load"));
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && game.ReachPlay());
    game.Wait(2, 0.05f);
    EXPECT_LT(Length3(FindProp(1)->GetPosition() - lies), 0.5f); // it went on falling
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(ObjectsInTheFort, PlayerTakesAWeaponThatLiesThere)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(1, 0.05f);
    const FortPickup &plan = GetFortPickups()[0];
    const PickupObjectClient *pickup = nullptr;
    VisitPickupsInBox({{plan.mPlace.x - 1, plan.mPlace.x + 1}, {-1, 1}, {plan.mPlace.z - 1, plan.mPlace.z + 1}},
                      [&](const PickupObjectClient &found) { pickup = &found; });
    ASSERT_NE(pickup, nullptr);
    EXPECT_TRUE(pickup->GetModel());
    ActorClient *character = FindLocalPlayerActor();
    ASSERT_NE(character, nullptr);
    const auto findWeapon = [&]
    { return FindActor(character->GetId())->GetInventory()->FindItem(kWeaponGroup, HashName(plan.mName)); };
    FindActor(character->GetId())->Teleport(plan.mPlace + Vector3{-0.6f, 0, 0}, {});
    game.Wait(0.5f, 0.05f);
    EXPECT_EQ(findWeapon(), nullptr);
    game.HoldKey('E', 0.3f);
    EXPECT_NE(findWeapon(), nullptr);
    game.Wait(0.3f, 0.05f);
    EXPECT_TRUE(pickup->IsTaken());
    EXPECT_EQ(game.TakeOutput(), "");
}
}
