#pragma once

// Joints between objects of a level. Anchors are relative to the bodies, so create the objects first when building
// level data, and keep them until the joint is written:
//
//     PhysicsObject crate(crateId);
//     crate.SetBodyKind(BodyKind::Free);
//     crate.SetPosition(place);
//     WriteEntityChunk(crate, 0, file);
//     OneBodyConstraint hook(hookId);
//     hook.mObjects[0] = crateId;
//     hook.AttachJointAtTransform(place + kWorldUp, {});
//     WriteEntityChunk(hook, 0, file);

#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"
#include "physics/joints.h"

namespace Kovra
{
/// A joint between the bodies of objects. The physics world owns the joint and its settings; the entity keeps its id.
class PhysicsConstraint : public BaseEntity
{
public:
    ~PhysicsConstraint() override;

    void ReapplyState() override;
    bool HandleMessage(const EntityMessage &message) override;
    bool IsSaved() const override { return true; }
    void TransferFields(RecordFields &fields) const override;

    /// Returns null if the joint has broken or was destroyed.
    Joint *FindJointRecord() const { return FindJoint(mJoint); }
    bool IsJointReady() const { return FindJointRecord() != nullptr; }
    bool HasBodies() const;
    bool UsesBody(EntityId object) const;

    /// Attaches the joint to the current bodies of its objects, and keeps its anchors.
    void BuildJoint();
    /// Attaches the joint with new anchors, at this world transform.
    void AttachJointAtTransform(const Vector3 &position, const AxisRows &axes);

    /// A one-body constraint has only the first of each.
    EntityId mObjects[2] = {kNoEntity, kNoEntity};
    u32 mMembers[2] = {}; // which part of a container

protected:
    PhysicsConstraint(u16 classId, EntityId id, JointKind kind);

private:
    BodyId FindBody(u32 side) const;
    u32 GetBodyCount() const { return mKind == JointKind::TwoBody ? 2 : 1; }

    JointKind mKind;
    JointId mJoint = kNoJoint;
};

/// The constraints of both classes.
const ClassInstanceTable<PhysicsConstraint> &GetPhysicsConstraints();

/// Attaches an object to the world.
class OneBodyConstraint : public PhysicsConstraint
{
public:
    static constexpr u16 kClass = 94;

    explicit OneBodyConstraint(EntityId id) : PhysicsConstraint(kClass, id, JointKind::OneBody) {}
};

/// Attaches two objects to each other.
class TwoBodyConstraint : public PhysicsConstraint
{
public:
    static constexpr u16 kClass = 95;

    explicit TwoBodyConstraint(EntityId id) : PhysicsConstraint(kClass, id, JointKind::TwoBody) {}
};
}
