#pragma once

// Nodes that mark places in a level for AI characters. They do nothing by themselves: the AI looks them up in the table
// of their class.

#include "entity/classes/nodes/cover_point.h"
#include "entity/core/class_instance_table.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
class GameOrientedNode final : public OrientedNode
{
public:
    static constexpr u16 kClass = 0x8003;

    explicit GameOrientedNode(EntityId id) : OrientedNode(kClass, id) {}

    bool IsKindOf(u16 classId) const override { return classId == kClass || OrientedNode::IsKindOf(classId); }
    void TransferFields(RecordFields &fields) const override;

    u32 mOrder = 1; // rank among several
    f32 mDistances[2] = {10, 5};
    u32 mValues[2] = {1, 0};
    u32 mFlags = 0;
};

class GameGuardZone final : public GuardZone
{
public:
    static constexpr u16 kClass = 0x8004;

    explicit GameGuardZone(EntityId id) : GuardZone(kClass, id) {}

    bool IsKindOf(u16 classId) const override { return classId == kClass || GuardZone::IsKindOf(classId); }
    void TransferFields(RecordFields &fields) const override;

    u32 mKind = 0;
};

/// Faces the threat. Characters who take cover here face the opposite way.
class GameCoverPointNode final : public CoverpointNode
{
public:
    static constexpr u16 kClass = 0x8005;

    explicit GameCoverPointNode(EntityId id) : CoverpointNode(kClass, id) {}

    bool IsKindOf(u16 classId) const override { return classId == kClass || CoverpointNode::IsKindOf(classId); }
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void TransferFields(RecordFields &fields) const override;
};

/// Keeps characters in an area: the listed ones are tied to it while it is active.
class AnchorPoint final : public Node
{
public:
    static constexpr u16 kClass = 0x800E;

    explicit AnchorPoint(EntityId id);
    ~AnchorPoint() override;

    bool ContainsPoint(const Vector3 &point) const;

    bool IsKindOf(u16 classId) const override { return classId == kClass || Node::IsKindOf(classId); }
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void Activate() override;
    void Deactivate() override;
    void TransferFields(RecordFields &fields) const override;

    DynamicArray<EntityId> mEntities;
    VolumeShapeSet mShapes;
    bool mUsesShapes = false; // if false, the radius applies
    f32 mRadius = 10;         // metres
    u32 mValue = 0;
    bool mAnswer = true; // value of its property
};
const ClassInstanceTable<AnchorPoint> &GetAnchorPoints();

/// Node of a graph for movement in combat.
class TacticalNode final : public Node
{
public:
    static constexpr u16 kClass = 0x800F;

    explicit TacticalNode(EntityId id) : Node(kClass, id) {}

    bool IsKindOf(u16 classId) const override { return classId == kClass || Node::IsKindOf(classId); }
    void TransferFields(RecordFields &fields) const override;

    DynamicArray<u32> mLinks[2];
};

/// A target for characters to shoot at.
class ShootAtTarget final : public Node
{
public:
    static constexpr u16 kClass = 0x801C;

    explicit ShootAtTarget(EntityId id) : Node(kClass, id) {}

    bool IsKindOf(u16 classId) const override { return classId == kClass || Node::IsKindOf(classId); }
    void TransferFields(RecordFields &fields) const override;

    u8 mOptions[2] = {};
    EntityId mEntity = kNoEntity;
};
}
