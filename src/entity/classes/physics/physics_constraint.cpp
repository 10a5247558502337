#include "entity/classes/physics/physics_constraint.h"

#include "core/streams/record_fields.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/entity_class.h"
#include "entity/messages/entity_message.h"
#include "physics/physics_component.h"

namespace Kovra
{
static constinit ClassInstanceTable<PhysicsConstraint> sConstraints{32};

const ClassInstanceTable<PhysicsConstraint> &GetPhysicsConstraints()
{
    return sConstraints;
}

PhysicsConstraint::PhysicsConstraint(u16 classId, EntityId id, JointKind kind) : BaseEntity(classId, id), mKind(kind)
{
    SetUpdateListExcluded(true);
    RemoveFromSyncTable(*this);
    AssignJointId(mJoint, kind);
    sConstraints.AddClassInstance(*this);
}

PhysicsConstraint::~PhysicsConstraint()
{
    sConstraints.RemoveClassInstance(*this);
    RemoveJoint(mJoint);
}

bool PhysicsConstraint::HasBodies() const
{
    return mObjects[0] != kNoEntity && mObjects[GetBodyCount() - 1] != kNoEntity;
}

bool PhysicsConstraint::UsesBody(EntityId object) const
{
    return mObjects[0] == object || mObjects[GetBodyCount() - 1] == object;
}

BodyId PhysicsConstraint::FindBody(u32 side) const
{
    if (side >= GetBodyCount())
    {
        return kNoBody;
    }
    BodyId part = kNoBody;
    return gLogicHooks.mFindPartBody && gLogicHooks.mFindPartBody(mObjects[side], mMembers[side], part)
               ? part
               : FindOwnedBody(mObjects[side]);
}

void PhysicsConstraint::BuildJoint()
{
    Joint *joint = FindJointRecord();
    if (!joint || !HasBodies())
    {
        return;
    }
    const BodyId first = FindBody(0), second = FindBody(1);
    if (!joint->mIsActive || joint->mSides[0].mBody != first || joint->mSides[1].mBody != second)
    {
        AttachJoint(*joint, first, second);
    }
}

void PhysicsConstraint::AttachJointAtTransform(const Vector3 &position, const AxisRows &axes)
{
    if (Joint *joint = FindJointRecord())
    {
        Kovra::AttachJointAtTransform(*joint, position, axes, FindBody(0), FindBody(1));
    }
}

void PhysicsConstraint::ReapplyState()
{
    BaseEntity::ReapplyState();
    BuildJoint();
}

bool PhysicsConstraint::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::Destroy)
    {
        return false;
    }
    RemoveJoint(mJoint);
    MarkForDestroy();
    return true;
}

void PhysicsConstraint::TransferFields(RecordFields &fields) const
{
    fields.Version(1);
    for (const u32 *words : {mObjects, mMembers})
    {
        fields(words[0]);
        fields.If(GetBodyCount() == 2, words[1]);
    }
    if (fields.IsReading())
    {
        PhysicsConstraint &constraint = fields.Edit(*this);
        if (fields.GetStream().GetReadableBytes() == 0)
        {
            RemoveJoint(constraint.mJoint); // it had broken when this was written
            return;
        }
        AssignJointId(constraint.mJoint, mKind);
    }
    Joint unkept{.mKind = mKind};
    const Joint *joint = FindJointRecord();
    if (joint || fields.IsReading())
    {
        fields(joint ? *joint : unkept);
    }
}

extern const EntityClass KovraEntityClass_OneBodyPhysicsConstraint = {
    OneBodyConstraint::kClass, "KovraEntityClass_OneBodyPhysicsConstraint", CreateEntity<OneBodyConstraint>};
extern const EntityClass KovraEntityClass_TwoBodyPhysicsConstraint = {
    TwoBodyConstraint::kClass, "KovraEntityClass_TwoBodyPhysicsConstraint", CreateEntity<TwoBodyConstraint>};
}
