// Destroyed objects lie in the same places on all machines, even after a restart from a checkpoint.

#include "data/column/convoy.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "game/characters/damage_event.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/vehicles/vehicle.h"
#include "render/models/model_instance.h"
#include "tests/together/friends.h"

#include <cmath>
#include <map>

namespace Kovra
{
namespace
{
struct Sighted
{
    EntityId mId;
    bool mIsDrawn;
    NameHash mModel;
    u32 mPieces;
    Vector3 mMiddle;
};

struct View
{
    u32 mCount;
    Sighted mThings[600];
};

View LookAround(GameDriver &)
{
    View view{};
    for (const ClientObject *object : WalkClientObjects())
    {
        const PlacedClientObject *placed = FindPlacedObject(object->GetId());
        if (!placed || object->GetId() < kHostId || FindActorClient(object->GetId()) ||
            view.mCount == std::size(view.mThings))
        {
            continue;
        }
        Sighted &thing = view.mThings[view.mCount++];
        Bounds box;
        placed->GetDrawBounds(box);
        thing = {.mId = object->GetId(), .mIsDrawn = placed->IsDrawn(), .mMiddle = box.GetCentre()};
        if (const ModelClientObject *model = FindModelClientObject(thing.mId); model && model->GetModel())
        {
            const ModelResource *part = model->GetModel()->GetPart(0);
            thing.mModel = part ? part->mId : 0;
        }
        if (const ContainerClient *container = FindContainerClient(thing.mId))
        {
            container->VisitBodies([&](const ModelObject &, const PhysicsComponent &) { ++thing.mPieces; });
        }
    }
    EXPECT_LT(view.mCount, std::size(view.mThings)) << "not all were compared";
    return view;
}

void DestroyAll(GameDriver &)
{
    for (const Actor *actor : GetActors())
    {
        FindActor(actor->GetId())->SetDamageable(false);
    }
    for (const ContainerClient *container : GetContainerClients())
    {
        SendDamageEvent(MakeDamageEvent(kBlastDamage, container->GetId(), 1000));
    }
    for (Vehicle *vehicle : GetVehicles())
    {
        vehicle->SetDamageable(true);
        vehicle->TakeDamage(MakeDamageEvent(kBlastDamage, vehicle->GetId(), 1e6f), true, true);
        EXPECT_TRUE(vehicle->IsDestroyed());
    }
}

void ExpectSameView(const View &expected, const View &seen)
{
    constexpr f32 kNear = 2; // metres: splinters slide on for a while
    std::map<EntityId, Sighted> things;
    for (u32 i = 0; i < seen.mCount; ++i)
    {
        things[seen.mThings[i].mId] = seen.mThings[i];
    }
    for (u32 i = 0; i < expected.mCount; ++i)
    {
        const Sighted &thing = expected.mThings[i];
        const auto found = things.find(thing.mId);
        if (!thing.mIsDrawn)
        {
            continue;
        }
        ASSERT_TRUE(found != things.end() && found->second.mIsDrawn) << thing.mId;
        EXPECT_EQ(found->second.mModel, thing.mModel) << thing.mId;
        EXPECT_EQ(found->second.mPieces, thing.mPieces) << thing.mId;
        EXPECT_LT(Length3(found->second.mMiddle - thing.mMiddle), kNear) << thing.mId; // false for what isn't a number
    }
}
}

TEST_F(Together, WhatIsDestroyedIsSeenWhereItLiesAfterARestart)
{
    const auto restart = [this](const View &expected)
    {
        Host().Do([](GameDriver &) { RequestLevelRestart(true); });
        mParty->Wait(0.5f);
        const auto isPlaying = [](GameDriver &) { return GetLevelState() == LevelState::Play; };
        ASSERT_TRUE(mParty->WaitUntil([&] { return Host().Ask(isPlaying) && Guest().Ask(isPlaying); }));
        mParty->Wait(2);
        for (u32 player = 0; player < 2; ++player)
        {
            SCOPED_TRACE(player);
            ExpectSameView(expected, Get(player).Ask(LookAround));
        }
    };
    for (const char *level : {Names::kFortLevel, "Column/Column_LVL02"})
    {
        SCOPED_TRACE(level);
        mParty = std::make_unique<Party>(2, kUsualLine);
        ASSERT_TRUE(mParty->Begin(level));
        for (u32 player = 0; player < 2; ++player)
        {
            Get(player).Do([](GameDriver &) { gIsHiddenItemFound = nullptr; }); // found bottles would be gone
        }
        mParty->Wait(1.5f); // they don't listen at first
        Host().Do([](GameDriver &game) { EmptyTheFort(game); });
        mParty->Wait(4); // an empty fort ends a task, after which the level requests a checkpoint of its own
        const View whole = Host().Ask(LookAround);
        Host().Do([](GameDriver &) { EXPECT_TRUE(SaveCheckpoint()); });
        Host().Do(DestroyAll);
        mParty->Wait(8); // without its lorries the column is lost, and can't restart before the results
        ASSERT_NO_FATAL_FAILURE(restart(whole)) << "destroyed after the checkpoint";

        Host().Do(DestroyAll);
        mParty->Wait(15); // until all has come to rest
        const View host = Host().Ask(LookAround);
        ExpectSameView(host, Guest().Ask(LookAround));
        Host().Do([](GameDriver &) { EXPECT_TRUE(SaveCheckpoint()); });
        mParty->Wait(1);
        ASSERT_NO_FATAL_FAILURE(restart(host)) << "destroyed before it";
    }
}
}
