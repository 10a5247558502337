#include "ai/control/container_ai.h"

#include "ai/behaviour/node_types.h"
#include "ai/characters/character_host.h"
#include "entity/core/entity_lists.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "physics/physics_component.h"
#include "world/model_object.h"

#include <memory>

namespace Kovra
{
namespace
{
/// A base class, so that it outlives the controller, which refers to it.
struct HostOwner
{
    explicit HostOwner(AiHost *host) : mOwned(host) {}

    const std::unique_ptr<AiHost> mOwned;
};

class ThingAiController final : private HostOwner, public AiController
{
public:
    explicit ThingAiController(AiHost *host) : HostOwner(host), AiController(*host) {}

    /// Uses the tasks of vehicles, which don't need a character.
    TaskType GetTaskType(u32 type) const override
    {
        const NodeType *row = FindNodeType(type);
        return row ? row->mVehicleTask : TaskType{};
    }
};
}

EntityId ContainerAiBody::GetEntityId() const
{
    return mContainer.GetId();
}

bool ContainerAiBody::IsEntityValid()
{
    return FindEntity(mContainer.GetId()) == &mContainer && ResolveClient();
}

bool ContainerAiBody::ResolveClient()
{
    return FindContainerClient(mContainer.GetId()) != nullptr;
}

BlueprintRef ContainerAiBody::GetBlueprintRef() const
{
    return {mContainer.mBlueprintCategory, mContainer.mBlueprintName};
}

Vector3 ContainerAiBody::GetPosition(NameHash)
{
    return mContainer.GetPlace();
}

bool ContainerAiBody::MoveTo(const Vector3 &target, bool)
{
    mContainer.SetContainerTransform(target, mContainer.GetPlaceOrientation());
    if (const ContainerClient *client = FindContainerClient(mContainer.GetId()))
    {
        // Free bodies would fall faster from step to step.
        client->VisitBodies([](const ModelObject &, PhysicsComponent &body) { body.ClearPhysicsBodyMotion(); });
    }
    return true;
}

Vector3 ContainerAiBody::GetVelocity()
{
    return mContainer.GetInitialVelocity();
}

void ContainerAiBody::SetVelocity(const Vector3 &velocity)
{
    mContainer.SetInitialMotion(velocity, {});
}

Matrix3 ContainerAiBody::GetOrientation()
{
    return MatrixFromQuaternion(mContainer.GetPlaceOrientation());
}

void ContainerAiBody::SetOrientation(const Matrix3 &orientation)
{
    mContainer.SetContainerTransform(mContainer.GetPlace(), QuaternionFromMatrix3(orientation));
}

void ContainerAiBody::SetTransform(const Vector3 &position, const Matrix3 &orientation, bool notify)
{
    const Quaternion rotation = QuaternionFromMatrix3(orientation);
    notify ? mContainer.SetContainerTransform(position, rotation) : mContainer.SetPlace(position, rotation);
}

HostState ContainerAiBody::GetState() const
{
    return mContainer.IsSwitchedOn() ? kHeldHost : kNoHostBody;
}

void ContainerAiBody::SetState(HostState state)
{
    mContainer.SetSwitchedOn(state == kHeldHost);
}

void StartContainerMinds()
{
    gObjectHooks.mCreateContainerAi = [](ContainerEntity &container) -> ObjectAi *
    { return new ThingAiController(new ContainerAiBody(container)); };
}

ObjectAi *CreateObjectMind(PhysicalObject &object)
{
    return new ThingAiController(new ObjectAiHost(object));
}
}
