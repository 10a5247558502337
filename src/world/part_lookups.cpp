#include "world/part_lookups.h"

#include "world/compound_object.h"
#include "world/model_object.h"

namespace Kovra
{
static WorldObject *FindPart(WorldObject *top, u32 code, WorldObjectType type)
{
    WorldObject *part = top && code != kNoPath ? top->FindByPath(AlignPath(code)) : nullptr;
    return part && part->GetType() == type ? part : nullptr;
}

CompoundObject *FindTaggedChild(WorldObject &top, u32 code)
{
    return static_cast<CompoundObject *>(FindPart(&top, code, WorldObjectType::Compound));
}

ObjectState *FindModelNode(ObjectState &top, u32 code)
{
    return code != kNoPath ? top.FindByPath(AlignPath(code)) : nullptr;
}

PhysicsComponent *GetClientPartComponent(WorldObject *top, u32 code)
{
    WorldObject *part = FindPart(top, code, WorldObjectType::Model);
    return part ? part->GetBody() : nullptr;
}

BodyId GetClientPartComponentWord(WorldObject *top, u32 code)
{
    const PhysicsComponent *body = GetClientPartComponent(top, code);
    return body ? body->GetBodyId() : kNoBody;
}

PhysicsComponent *FindPartBody(const PartOwner &owner, u32 code)
{
    const bool isOff = !owner.mState || owner.mState->GetIdList().IsOff();
    return isOff ? nullptr : GetClientPartComponent(owner.mClientTop, code);
}

const BodyStateRecord *GetPartTransform(const PartOwner &owner, u32 code)
{
    const ObjectState *part = owner.mState ? FindModelNode(*owner.mState, code) : nullptr;
    return part ? part->GetTransform() : nullptr;
}

bool GetPartPosition(const PartOwner &owner, u32 code, Vector3 &outPosition)
{
    if (const PhysicsComponent *body = FindPartBody(owner, code))
    {
        outPosition = body->GetPhysicsBodyPosition();
        return true;
    }
    const BodyStateRecord *transform = GetPartTransform(owner, code);
    if (transform)
    {
        outPosition = transform->mPosition;
    }
    return transform != nullptr;
}

bool ArePartsInShapes(const PartOwner &owner, const VolumeShapeSet &shapes, u32 types, bool &outHasPlaces)
{
    u32 count = 0, inside = 0;
    const auto test = [&](ObjectState &part)
    {
        Vector3 position;
        if (count == inside && GetPartPosition(owner, part.mPath, position))
        {
            ++count;
            inside += shapes.ContainsPoint(position);
        }
    };
    if (owner.mState)
    {
        VisitStatesOfTypes(*owner.mState, types, test);
    }
    outHasPlaces = count > 0;
    return count > 0 && count == inside;
}
}
