#pragma once

#include "core/containers/dynamic_array.h"
#include "core/maths/quaternion.h"
#include "entity/core/base_entity.h"

namespace Kovra
{
template <class T>
class ClassInstanceTable;

/// A marked point of a level: where characters go, take cover or appear, where a path begins. Nodes do nothing by
/// themselves. To reserve a node, a character checks IsUsable, then calls SetInUse(true), and SetInUse(false) when he
/// leaves.
class Node : public BaseEntity
{
public:
    static constexpr u16 kClass = 53;
    static constexpr u32 kMaxLinks = 255;
    static constexpr NameHash kInUseProperty = 0x8EDA9A38;

    enum NodeFlag : u32
    {
        EnabledInOldRecords = 0x1,
        InUse = 0x2,
        UsableByAi = 0x2000,
    };

    explicit Node(EntityId id) : Node(kClass, id) {}
    Node(u16 classId, EntityId id);
    ~Node() override;

    virtual bool IsUsable() const;
    /// Returns false if nothing changed.
    virtual bool SetInUse(bool inUse);

    /// Sets the ids of the paths that lead away from the node. Returns false, and keeps the old links, if there are
    /// more than kMaxLinks or if out of memory.
    bool SetNodeLinks(Span<const EntityId> links);
    Span<const EntityId> GetNodeLinks() const { return mNodeLinks; }

    bool MirrorsStateToClient() const override { return false; }
    bool IsSaved() const override { return true; }
    bool IsKindOf(u16 classId) const override { return classId == kClass || BaseEntity::IsKindOf(classId); }
    bool HandleMessage(const EntityMessage &message) override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void TransferFields(RecordFields &fields) const override;

    Vector3 mPosition;
    u32 mNodeFlags = UsableByAi | EnabledInOldRecords; // without the link count, which is part of the stored flags

protected:
    /// Call for a record of `recordClass` that is newer than its reader. Fails the stream for derived classes, whose
    /// data behind it can't be found.
    void StopAtNewerRecord(Stream &stream, u16 recordClass) const;

private:
    DynamicArray<EntityId> mNodeLinks;
};

/// A node that also has a direction to face.
class OrientedNode : public Node
{
public:
    static constexpr u16 kClass = 54;

    explicit OrientedNode(EntityId id) : OrientedNode(kClass, id) {}
    OrientedNode(u16 classId, EntityId id) : Node(classId, id) {}

    Quaternion GetRotation() const { return DecodeQuaternion32(mPackedRotation); }
    void SetRotation(const Quaternion &rotation) { mPackedRotation = PackQuaternion32(rotation); }

    bool IsKindOf(u16 classId) const override { return classId == kClass || Node::IsKindOf(classId); }
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void TransferFields(RecordFields &fields) const override;

private:
    u32 mPackedRotation = PackQuaternion32({});
};

/// Nodes of all classes.
const ClassInstanceTable<Node> &GetNodes();
}
