// Loose objects in the fort, in the real program.

#include "ai/navigation/nav_graph.h"
#include "ai/navigation/route_search.h"
#include "data/fort/fort_plan.h"
#include "effects/effects.h"
#include "effects/world/affectors.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/moves/framework/game_move.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/explosion.h"
#include "game/objects/pickup.h"
#include "game/triggers/interaction_trigger.h"
#include "game/weapons/ammo_record.h"
#include "game/weapons/bullet_path.h"
#include "game/weapons/firearm.h"
#include "physics/collision/ray_cast.h"
#include "tests/program/player.h"

namespace Kovra
{
/// index: in the order of the plan.
static ContainerEntity *FindProp(u32 index)
{
    EntityId first = ~0u;
    for (const ContainerEntity *container : GetContainers())
    {
        first = std::min(first, container->GetTemplateId() == HashName("Crate.Object") ? container->GetId() : first);
    }
    return FindContainer(first + index);
}

/// Hits the target as a bullet from the side does.
static void Shoot(const ContainerEntity &target, f32 amount, f32 impulse, const Vector3 &direction = {1, 0, 0})
{
    RayHit hit;
    CastRay({.mStart = target.GetPlace() - direction * 1.2f, .mDirection = direction}, hit);
    ASSERT_EQ(hit.mEntity, target.GetId());
    DamageEvent event = MakeDamageEvent(0, target.GetId(), amount);
    event.mPosition = target.GetPlace();
    event.mDirection = direction;
    event.mImpulse = impulse;
    event.mPart = hit.mPart;
    SendDamageEvent(event);
}

static std::vector<Vector3> FindParts(const ContainerEntity &container)
{
    std::vector<Vector3> parts;
    const ContainerClient *client = FindContainerClient(container.GetId());
    const auto add = [&](const ModelObject &, const PhysicsComponent &body)
    { parts.push_back(body.GetPhysicsBodyPosition()); };
    client->VisitBodies(add);
    return parts;
}

static bool LoadCheckpoint(GameDriver &game)
{
    return game.Run("Dravik2.Checkpoint.Load") &&
           game.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && game.ReachPlay();
}

TEST(ObjectsInTheFort, CratesStandAreHitAndComeBackFromACheckpoint)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(1, 0.05f);
    const Span<const PlanThing> props = GetFortThings();
    for (u32 i = 0; i < props.mCount; ++i)
    {
        const ContainerEntity *prop = FindProp(i);
        ASSERT_NE(prop, nullptr) << i;
        EXPECT_LT(Length3(prop->GetPlace() - props[i].mPlace), 0.7f) << i;
        EXPECT_EQ(FindParts(*prop).size(), 1u) << i;
    }

    // The upper crate is shot off the lower one while the game is saved.
    const Vector3 stood = FindProp(1)->GetPlace();
    Shoot(*FindProp(1), 5, 90);
    game.Wait(0.3f, 0.05f);
    const Vector3 flew = FindProp(1)->GetPlace();
    EXPECT_GT(flew.x, stood.x + 0.4f);
    ASSERT_TRUE(game.ReachCheckpoint());
    game.Wait(2, 0.05f);
    const Vector3 lies = FindProp(1)->GetPlace();
    EXPECT_GT(lies.y, stood.y + 0.5f);
    ASSERT_TRUE(LoadCheckpoint(game));
    game.Wait(2, 0.05f);
    EXPECT_LT(Length3(FindProp(1)->GetPlace() - lies), 0.5f); // it went on falling
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(ObjectsInTheFort, TheBrookCarriesAwayWhatFallsIn)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EXPECT_EQ(GetAffectorState().mWindCount, 1u) << "gusts";
    FindProp(0)->SetContainerTransform(kFortRavine + Vector3{-7, 12, 0}, {});
    game.Wait(4, 0.05f);
    const f32 before = FindProp(0)->GetPlace().x;
    game.Wait(4, 0.05f);
    EXPECT_GT(FindProp(0)->GetPlace().x, before + 1) << FindProp(0)->GetPlace().y;
}

TEST(ObjectsInTheFort, BarrelRollsDownTheStairsBreaksAndLiesThereAfterACheckpoint)
{
    constexpr u32 kBarrel = 2;
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    ASSERT_EQ(GetFortThings()[kBarrel].mShape, Shape::Barrel);
    FindProp(kBarrel)->SetContainerTransform(At(-14.7f, -5.9f, 5.6f), {});
    game.Wait(0.3f, 0.05f);
    Shoot(*FindProp(kBarrel), 5, 130, {0, 0, 1});
    game.Wait(7, 0.05f);
    const Vector3 foot = FindProp(kBarrel)->GetPlace();
    EXPECT_GT(foot.y, -0.8f);
    EXPECT_GT(foot.z, 1.5f);

    Shoot(*FindProp(kBarrel), 200, 60);
    game.Wait(4, 0.05f);
    const std::vector<Vector3> pieces = FindParts(*FindProp(kBarrel));
    ASSERT_GT(pieces.size(), 4u);
    ASSERT_TRUE(game.ReachCheckpoint());
    ASSERT_TRUE(LoadCheckpoint(game));
    game.Wait(1, 0.05f);
    const std::vector<Vector3> again = FindParts(*FindProp(kBarrel));
    ASSERT_EQ(again.size(), pieces.size());
    for (size_t i = 0; i < again.size(); ++i)
    {
        EXPECT_LT(Length3(again[i] - pieces[i]), 0.1f) << i;
    }
    EXPECT_EQ(game.TakeOutput(), "");
}

/// Returns the metres to walk, or a negative number if there is no way.
static f32 MeasureWay(const Vector3 &from, const Vector3 &to)
{
    NavPath path;
    auto *route = static_cast<PathRoute *>(CreateRoute(RouteKind::ToNode));
    route->mPath = &path;
    route->mStart = from;
    route->mGoal = to;
    route->mStartNode = FindNearestNavNode(from, {});
    route->mGoalNode = FindNearestNavNode(to, {});
    f32 length = route->RunRoute() == RouteState::Done ? 0 : -1;
    ReleaseRoute(route);
    for (u32 i = 1; i < path.GetCount() && length >= 0; ++i)
    {
        length += Length3(path[i].mPosition - path[i - 1].mPosition);
    }
    return length;
}

TEST(ObjectsInTheFort, CrateInADoorwayClosesTheWay)
{
    constexpr Vector3 kInside = At(-1.7f, 14.2f, 0), kOutside = At(-1.7f, 17, 0);
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    const f32 open = MeasureWay(kInside, kOutside);
    EXPECT_GT(open, 0);
    EXPECT_LT(open, 8);
    FindProp(0)->SetContainerTransform(At(-1.7f, 15.65f, 0.6f), {});
    game.Wait(3, 0.05f);
    EXPECT_GT(MeasureWay(kInside, kOutside), 20); // by the front door
    Shoot(*FindProp(0), 200, 0, {0, 0, 1});
    game.Wait(0.5f, 0.05f);
    EXPECT_FLOAT_EQ(MeasureWay(kInside, kOutside), open);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(ObjectsInTheFort, PowderGoesOffOnceAndNotAgainAfterACheckpoint)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(1, 0.05f);
    const Span<const PlanThing> props = GetFortThings();
    u32 powder = 0;
    while (powder + 1 < props.mCount && !props[powder].mHoldsPowder)
    {
        ++powder;
    }
    const auto getHealth = [] { return FindActor(FindLocalPlayerActor()->GetId())->GetHealth(); };
    FindActor(FindLocalPlayerActor()->GetId())->Teleport(props[powder].mPlace + Vector3{4, 0, 0}, {});
    game.Wait(0.5f, 0.05f);
    const f32 before = getHealth();
    const Vector3 stood = FindProp(powder)->GetPlace();
    Shoot(*FindProp(powder), 200, 10);
    game.Wait(1, 0.05f);
    EXPECT_LT(getHealth(), before);
    f32 farthest = 0;
    for (const Vector3 &piece : FindParts(*FindProp(powder)))
    {
        farthest = std::max(farthest, Length3(piece - stood));
    }
    EXPECT_GT(farthest, 1.5f);
    ASSERT_TRUE(SaveCheckpoint());
    ASSERT_TRUE(LoadCheckpoint(game));
    const f32 after = getHealth();
    game.Wait(0.5f, 0.05f);
    EXPECT_GE(getHealth(), after);
    EXPECT_EQ(game.TakeOutput(), "");
}

/// Thrown into corners, onto stairs and onto the hoist, which then goes up.
TEST(ObjectsInTheFort, ThrownThingsStayWithinReach)
{
    struct Throw
    {
        Vector3 mFrom, mVelocity;
    };
    constexpr Throw kThrows[] = {{At(-14, -12, 1.5f), {-5, -2, -5}},
                                 {At(-12, 14, -1.5f), {-4, -1, 4}},
                                 {At(-14.7f, 0, 2.5f), {0, -2, -4}},
                                 {At(15.1f, 0, 2.5f), {0, -2, 4}},
                                 {At(12.5f, 10.3f, 1.5f), {3.2f, -2, 0}},
                                 {At(1.5f, 10, 3), {0, 0, 3}}};
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    std::vector<EntityId> thrown;
    for (const Throw &each : kThrows)
    {
        PickupObject *pickup =
            SpawnPickup({.mBlueprint = HashName("shells"), .mPosition = each.mFrom, .mVelocity = each.mVelocity});
        ASSERT_NE(pickup, nullptr);
        thrown.push_back(pickup->GetId());
    }
    game.Wait(4, 0.05f);
    for (const EntityId id : thrown)
    {
        const Vector3 place = FindGamePhysicalObject(id)->GetPosition();
        const NavNode *node = GetNavNode(FindNearestNavNode(place, {}));
        ASSERT_NE(node, nullptr);
        const Vector3 way = place - node->mPosition;
        EXPECT_LT(std::hypot(way.x, way.z), 1.2f) << place.x << " " << place.z << " " << -place.y;
        EXPECT_LT(std::fabs(way.y), 0.8f) << place.x << " " << place.z << " " << -place.y;
    }
}

TEST(ObjectsInTheFort, WhatFallsOntoACrateLiesOnItUntilItBreaks)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(1, 0.05f);
    const Vector3 crate = FindProp(1)->GetPlace(); // on another one
    const auto drop = [](const Vector3 &place)
    { return SpawnPickup({.mBlueprint = HashName("shells"), .mPosition = place})->GetId(); };
    const EntityId shells = drop(crate + kWorldUp * 1.5f);
    game.Wait(4, 0.05f);
    const Vector3 place = FindGamePhysicalObject(shells)->GetPosition();
    EXPECT_LT(place.y, crate.y - 0.15f) << "not in it";
    EXPECT_GT(place.y, crate.y - 1);
    EXPECT_LT(std::hypot(place.x - crate.x, place.z - crate.z), 0.5f);
    EXPECT_LT(Length3(FindProp(1)->GetPlace() - crate), 0.05f) << "it is too light to move it";
    Shoot(*FindProp(1), 500, 0);
    game.Wait(3, 0.05f);
    EXPECT_GT(FindGamePhysicalObject(shells)->GetPosition().y, place.y + 0.2f);

    // A satchel must not throw it out of sight, however light it is.
    const GamePhysicalObject &falling = *FindGamePhysicalObject(drop(crate + kWorldUp * 1.5f));
    game.Wait(0.1f);
    ApplyExplosion({.mDamageType = kBlastDamage,
                    .mImpulse = 400,
                    .mInnerRadius = 3,
                    .mOuterRadius = 7,
                    .mPosition = falling.GetPosition() + At(1, 0, 0.1f)});
    game.Wait(0.1f);
    EXPECT_GT(Length3(falling.GetVelocity()), 5);
    EXPECT_LT(Length3(falling.GetVelocity()), 15);
}

TEST(ObjectsInTheFort, WhatIsCollectedIsTakenAndRefillsFillUpAWeapon)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(1.5f, 0.05f);
    ActorClient &player = *FindLocalPlayerActor();
    // No level has such pickups yet, so they are made from others.
    const auto make = [&](PickupKind kind)
    {
        const Vector3 place = player.GetPosition() + player.GetFacing() * 0.8f + kWorldUp * 0.2f;
        const PickupObject *pickup =
            SpawnPickup({.mBlueprint = HashName("shells"), .mPosition = place, .mFalls = false});
        const PickupObjectClient *client = GetPickupClients().FindClassInstance(pickup->GetId());
        for (const PickupContent *content : {&pickup->GetContent(), &client->GetContent()})
        {
            const_cast<PickupContent *>(content)->mKind = kind;
            const_cast<PickupContent *>(content)->mRefilled = static_cast<i32>(HashName("rifle"));
            const_cast<PickupContent *>(content)->mQuantity = 7;
        }
        return pickup;
    };
    const EntityId bottle = make(PickupKind::Event)->GetId();
    game.Wait(0.3f, 0.05f);
    EXPECT_FALSE(GetPickups().FindClassInstance(bottle)->IsTaken()) << "he must reach for it";
    game.HoldKey('E', 0.3f);
    EXPECT_TRUE(GetPickups().FindClassInstance(bottle)->IsTaken());

    const PickupObject *crate = make(PickupKind::Refill);
    AmmoRecord &rounds = *static_cast<const Firearm *>(player.GetCurrentWeapon())->GetWeaponAmmoRecord();
    rounds.mCount = 3;
    game.HoldKey('E', 0.3f);
    EXPECT_EQ(player.GetCurrentMoveKind(), MoveKind::UseCrate);
    EXPECT_EQ(rounds.mCount, 3u) << "his hand isn't there yet";
    game.Wait(2, 0.05f);
    EXPECT_EQ(player.GetCurrentWeapon()->GetId(), HashName("rifle"));
    EXPECT_EQ(rounds.mCount, 10u);
    EXPECT_FALSE(crate->IsTaken());

    // The lamp there needs oil, which he doesn't have. So his key is free for pickups.
    FindActor(player.GetId())->Teleport(At(14.5f, 15.8f, 17), {});
    game.Wait(0.5f, 0.05f);
    ASSERT_TRUE(GetTriggerOffer().mLacksPart);
    const EntityId beside = make(PickupKind::Event)->GetId();
    game.HoldKey('E', 0.3f);
    EXPECT_TRUE(GetPickups().FindClassInstance(beside)->IsTaken());

    // With oil the key fills the lamp, and then does nothing else until he releases it.
    FindActor(player.GetId())->mFlags.mParts = 1;
    player.mFlags.mCarriesPart = true;
    const EntityId left = make(PickupKind::Event)->GetId();
    game.HoldKey('E', 6);
    EXPECT_FALSE(player.mFlags.mCarriesPart || GetPickups().FindClassInstance(left)->IsTaken());
    game.HoldKey('E', 0.3f);
    EXPECT_TRUE(GetPickups().FindClassInstance(left)->IsTaken());
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(ObjectsInTheFort, ShotsThrowSplintersOutOfCrates)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(1.5f, 0.05f);
    const Vector3 crate = FindProp(1)->GetPlace();
    const auto &rifle = static_cast<const Firearm &>(*FindLocalPlayerActor()->GetCurrentWeapon());
    const u32 effects = GetEffectCount();
    FireShot(rifle, crate - Vector3{1.2f, 0, 0}, {1, 0, 0}, 1);
    EXPECT_GT(GetEffectCount(), effects);
}

TEST(ObjectsInTheFort, PlayerTakesAWeaponThatLiesThere)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(1, 0.05f);
    const PlanPickup &plan = GetFortPickups()[0];
    const PickupObjectClient *pickup = nullptr;
    VisitPickupsInBox({{plan.mPlace.x - 1, plan.mPlace.x + 1}, {-1, 1}, {plan.mPlace.z - 1, plan.mPlace.z + 1}},
                      [&](const PickupObjectClient &found)
                      { pickup = found.mBlueprintName == HashName(plan.mName) ? &found : pickup; });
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
