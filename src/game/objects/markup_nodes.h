#pragma once

// Marks on the ground of a level for AI characters. They do nothing by themselves: whoever looks for one finds it in
// the table of its class.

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
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    u32 mOrder = 1; // among several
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
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    u32 mKind = 0;
};

/// Faces the threat. Who takes cover there is turned the other way.
class GameCoverPointNode final : public CoverpointNode
{
public:
    static constexpr u16 kClass = 0x8005;

    explicit GameCoverPointNode(EntityId id) : CoverpointNode(kClass, id) {}

    bool IsKindOf(u16 classId) const override { return classId == kClass || CoverpointNode::IsKindOf(classId); }
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
};

/// Where characters stay: those that it lists are tied to it while it is active.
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
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    DynamicArray<EntityId> mEntities;
    VolumeShapeSet mShapes;
    bool mUsesShapes = false; // else the radius
    f32 mRadius = 10;         // metres
    u32 mValue = 0;
    bool mAnswer = true; // of a property
};
const ClassInstanceTable<AnchorPoint> &GetAnchorPoints();

/// Part of a graph for moves in the face of an enemy.
class TacticalNode final : public Node
{
public:
    static constexpr u16 kClass = 0x800F;

    explicit TacticalNode(EntityId id) : Node(kClass, id) {}

    bool IsKindOf(u16 classId) const override { return classId == kClass || Node::IsKindOf(classId); }
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    DynamicArray<u32> mLinks[2];
};

/// Something to be shot at.
class ShootAtTarget final : public Node
{
public:
    static constexpr u16 kClass = 0x801C;

    explicit ShootAtTarget(EntityId id) : Node(kClass, id) {}

    bool IsKindOf(u16 classId) const override { return classId == kClass || Node::IsKindOf(classId); }
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    u8 mOptions[2] = {};
    EntityId mEntity = kNoEntity;
};
}
