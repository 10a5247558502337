#include "game/objects/containers/containers.h"

#include "ai/navigation/nav_graph.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/entity_class.h"
#include "game/objects/collision_names.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/object_hooks.h"
#include "physics/collision/oriented_box.h"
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

/// For volumes: its parts may lie far from each other. False when none has a place, as while it is switched off.
static bool TestContainerParts(const BaseEntity &container, const VolumeShapeSet &volume, bool &outAllInside)
{
    const ContainerEntity *entity = FindContainer(container.GetId());
    if (!entity || !entity->GetState())
    {
        return false;
    }
    const ContainerClient *client = FindContainerClient(container.GetId());
    const PartOwner owner{.mState = entity->GetState(),
                          .mClientTop = client ? client->GetContent() : nullptr,
                          .mPosition = entity->GetPlace()};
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

/// Of its first part.
static NameHash FindCollisionName(EntityId id, CollisionName)
{
    const ContainerClient *client = FindContainerClient(id);
    return client ? client->GetSurface() : 0;
}

// Parts that move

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

// Ways that bodies stand in

static constexpr Vector3 kKnee = kWorldUp * 0.45f; // what is lower is stepped over

/// Nobody walks inside the box either: nodes there with open links between them would look like places that can be
/// reached.
static bool IsWayThrough(const OrientedBox &box, const Vector3 &from, const Vector3 &to)
{
    RayBoxHit hit;
    return IntersectRayOrientedBox(from + kKnee, to - from, box, hit) && (hit.mStartsInside || hit.mDistance <= 1);
}

static bool IsWayThrough(const VolumeShapeSet &shapes, const Vector3 &from, const Vector3 &to)
{
    constexpr f32 kStep = 0.2f; // metres
    const u32 steps = 1 + static_cast<u32>(Length3(to - from) / kStep);
    for (u32 step = 0; step <= steps; ++step)
    {
        if (shapes.ContainsPoint(LerpVector3(from, to, f32(step) / f32(steps)) + kKnee))
        {
            return true;
        }
    }
    return false;
}

/// isBlocked(from, to): of a connection in reach of the box. False without memory.
template <class IsBlocked>
static bool CollectLinks(const Bounds &box, DynamicArray<NavLinkPlace> &outLinks, IsBlocked &&isBlocked)
{
    constexpr f32 kLongestLink = 5; // metres
    const Bounds reach = GrowBounds(box, kLongestLink);
    outLinks.TruncateArray(0);
    for (u32 index = 0; index < GetNavNodeCount(); ++index)
    {
        const NavNode &node = *GetNavNode(index);
        const Vector3 &place = node.mPosition;
        if (!reach.Overlaps({{place.x, place.x}, {place.y, place.y}, {place.z, place.z}}))
        {
            continue;
        }
        for (u32 link = 0; link < node.mLinkCount; ++link)
        {
            const NavNode *target = GetNavNode(node.mLinks[link].mTarget);
            if (target && isBlocked(node.mPosition, target->mPosition) &&
                !outLinks.GrowAndAppend({static_cast<u16>(index), static_cast<u16>(link)}))
            {
                return false;
            }
        }
    }
    return true;
}

static bool CollectBlockedLinks(const PhysicsComponent &body, DynamicArray<NavLinkPlace> &outLinks)
{
    constexpr f32 kWalkerRadius = 0.25f;
    const EntityCollisionShape *shape = body.GetPhysicsComponentShape();
    if (!shape || GetNavNodeCount() == 0)
    {
        outLinks.TruncateArray(0);
        return false;
    }
    const OrientedBox box = MakeOrientedBox(GrowBounds(shape->GetBounds(), kWalkerRadius),
                                            TransposeMatrix3ToRows(body.GetPhysicsBodyOrientation()),
                                            body.GetPhysicsBodyPosition());
    return CollectLinks(GetOrientedBoxBounds(box),
                        outLinks,
                        [&](const Vector3 &from, const Vector3 &to) { return IsWayThrough(box, from, to); });
}

bool CollectLinksThrough(const VolumeShapeSet &shapes, DynamicArray<NavLinkPlace> &outLinks)
{
    return CollectLinks(shapes.GetBounds(),
                        outLinks,
                        [&](const Vector3 &from, const Vector3 &to) { return IsWayThrough(shapes, from, to); });
}

static void SetLinkBlocked(NavLinkPlace link, bool isBlocked)
{
    SetNavLinkBlocked(link.mNode, link.mLink, isBlocked);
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
    gFindCollisionName = FindCollisionName;
    gObjectHooks.mCollectBlockedLinks = CollectBlockedLinks;
    gObjectHooks.mSetLinkBlocked = SetLinkBlocked;
}
}
