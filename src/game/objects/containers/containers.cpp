#include "game/objects/containers/containers.h"

#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/entity_class.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "physics/collision/still_boxes.h"
#include "world/object_events.h"
#include "world/object_types.h"
#include "world/part_lookups.h"

namespace Kovra
{
static RuleObject *FindRuleObject(const RuleContext &context)
{
    if (context.mSide == RuleSide::Client)
    {
        ContainerClient *client = FindContainerClient(context.mEntity);
        return client && client->IsActive() ? client : nullptr;
    }
    ContainerEntity *entity = FindContainer(context.mEntity);
    return entity && entity->IsActive() ? entity : nullptr;
}

static bool IsRuleObjectAsleep(const RuleContext &context)
{
    const ContainerEntity *entity = context.mSide == RuleSide::Entity ? FindContainer(context.mEntity) : nullptr;
    return entity && !entity->IsActive() && !entity->IsMarkedForDestroy();
}

/// Tests each part against a volume, as they may lie far apart. Returns false if none has a position, as while it is
/// switched off.
static bool TestContainerParts(const BaseEntity &container, const VolumeShapeSet &volume, bool &outAllInside)
{
    const ContainerEntity *entity = FindContainer(container.GetId());
    if (!entity || !entity->GetState())
    {
        return false;
    }
    const ContainerClient *client = FindContainerClient(container.GetId());
    const PartOwner owner{.mState = entity->GetState(), .mClientTop = client ? client->GetContent() : nullptr};
    bool hasPlaces = false;
    outAllInside = ArePartsInShapes(owner, volume, TypeBit(WorldObjectType::Model), hasPlaces);
    return hasPlaces;
}

static bool FindPartBody(EntityId container, u32 part, BodyId &outBody)
{
    const ContainerClient *client = FindContainerClient(container);
    outBody = client ? GetClientPartComponentWord(client->GetContent(), part) : kNoBody;
    return client && part != 0; // 0: any part of it will do
}

// Moving parts

static void RefreshClient(EntityId id)
{
    if (ContainerClient *client = FindContainerClient(id))
    {
        client->RunRules();
    }
}

static void RefreshEntity(EntityId id)
{
    ContainerEntity *entity = FindContainer(id);
    if (entity && entity->IsActive())
    {
        entity->RunRules();
    }
}

static void TriggerRules(EntityId id, u32 path, u32 trigger)
{
    ContainerEntity *entity = FindContainer(id);
    if (entity && entity->IsActive())
    {
        entity->TriggerRules(path, trigger);
    }
}

static void VisitBlockHolders(void (*visit)(EntityId container, u32 path, void *argument), void *argument)
{
    for (const ContainerClient *client : GetContainerClients())
    {
        const auto tell = [&](const ModelObject &model, const PhysicsComponent &)
        {
            if (model.Has(WorldObject::HasPhysicsBlock))
            {
                visit(client->GetId(), model.mPath, argument);
            }
        };
        client->VisitBodies(tell);
    }
}

static void ReleaseBlock(EntityId container, u32 path)
{
    if (ContainerEntity *entity = FindContainer(container))
    {
        entity->ReleaseMemberPhysicsBlock(path);
    }
}

void StartContainers()
{
    gStillClass = ContainerEntity::kClass;
    RegisterContainerCreator(CreateEntity<ContainerEntity>, true);
    RegisterContainerClientCreator([](EntityId id) -> ClientObject * { return new (std::nothrow) ContainerClient(id); },
                                   true);
    gFindRuleObject = FindRuleObject;
    gIsRuleObjectAsleep = IsRuleObjectAsleep;
    gContainerHooks = {RefreshClient, RefreshEntity, TriggerRules, VisitBlockHolders, ReleaseBlock};
    gLogicHooks.mTestContainerParts = TestContainerParts;
    gLogicHooks.mFindPartBody = FindPartBody;
}
}
