#pragma once

// Guidance for a level's characters: nodes at which they do something, splines along which they go from node to node,
// and attractors, nodes that call a character who is near. Each has a behaviour tree of its own for what happens there.
// A task leads characters through them (guidance_task.h); orders to a guidance entity reach all who use it.

#include "core/maths/curve.h"
#include "entity/classes/nodes/spline_entity.h"
#include "entity/core/class_instance_table.h"

namespace Kovra
{
class BehaviourNode;

/// Event of a node or spline: a vehicle or a character has reached it.
inline constexpr u16 kReachedEvent = 11;

/// The behaviour tree of a guidance entity: its own, or one of the level's by its id.
class GuideTree
{
public:
    GuideTree() = default;
    ~GuideTree();
    GuideTree(const GuideTree &) = delete;
    GuideTree &operator=(const GuideTree &) = delete;

    u32 GetId() const { return mId; }
    /// Returns null if it has none.
    const BehaviourNode *FindRoot() const;
    bool IsOwn() const { return mIsOwn; }
    /// Uses one of the level's trees.
    void Refer(u32 treeId);
    /// Takes ownership of the nodes. The name determines the tree's id. Returns false, with no tree, if out of memory.
    bool Own(BehaviourNode *root, const char *name);
    /// Passes the message to all of its nodes.
    bool HandleMessage(const EntityMessage &message) const;

    /// name: null keeps the id with which the tree was stored.
    void TransferFields(RecordFields &fields, bool isOwn, const char *name) const;

private:
    bool Own(BehaviourNode *root, u32 nodeCount, u32 treeId);
    void Drop();

    u32 mId = 0;
    bool mIsOwn = false;
};

class GuidanceNode : public OrientedNode
{
public:
    static constexpr u16 kClass = 80;

    explicit GuidanceNode(EntityId id) : GuidanceNode(kClass, id) {}
    GuidanceNode(u16 classId, EntityId id);
    ~GuidanceNode() override;

    // Characters who are led there, and how many are on their way. AddUser fires kReachedEvent for level logic.
    void AddUser(EntityId user);
    void RemoveUser(EntityId user);
    void AddComing(i32 count);
    u32 GetComing() const { return mComing; }
    bool IsAwaited() const { return mComing != 0; }
    Span<const EntityId> GetUsers() const { return mUsers; }
    /// Returns how likely each way on is. Empty: all are equally likely.
    Span<const f32> GetLinkWeights() const;

    /// Returns true if nobody can walk through a character who stands there.
    bool KeepsOthersApart() const { return (mOtherFlags & 0x1) != 0; }
    /// Returns true if the node may hang above the ground on which characters stand.
    bool IsAboveGround() const { return (mOtherFlags & 0x2) != 0; }
    /// Returns the distance in metres at which a character has arrived. 0: as for any walk.
    f32 GetArrivalRadius() const { return mOtherFlags & 0x4000 ? mFloat : 0; }

    bool IsUsable() const override { return mComing == 0 && OrientedNode::IsUsable(); }
    bool IsKindOf(u16 classId) const override { return classId == kClass || OrientedNode::IsKindOf(classId); }
    bool HandleMessage(const EntityMessage &message) override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void TransferFields(RecordFields &fields) const override;

    GuideTree mTree;

private:
    void SetLinkWeights(const EntityMessage &message);

    DynamicArray<EntityId> mUsers;
    DynamicArray<f32> mLinkWeights;
    u32 mComing = 0;
    bool mIsWeighted = false;
    u32 mOtherFlags = 1;
    u16 mShort = 0xFFFF; // of the record
    f32 mFloat = 0;      // the arrival radius
};

class GuidanceSpline final : public SplineEntity
{
public:
    static constexpr u16 kClass = 81;

    enum GuideFlag : u32
    {
        TurnsAlongRotations = 0x1,
        MovesByForce = 0x2,
        KeepsOthersApart = 0x20,
        FollowsGround = 0x40,
    };

    explicit GuidanceSpline(EntityId id);
    ~GuidanceSpline() override;

    void AddUser(EntityId user);
    void RemoveUser(EntityId user);
    /// Joins two nodes; two points make a straight line. Returns false if out of memory.
    bool Connect(EntityId startNode, EntityId endNode, Span<const Vector3> points);

    bool IsKindOf(u16 classId) const override { return classId == kClass || SplineEntity::IsKindOf(classId); }
    bool HandleMessage(const EntityMessage &message) override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void TransferFields(RecordFields &fields) const override;

    GuideTree mTree;
    u32 mGuideFlags = KeepsOthersApart;
    FloatCurve mSpeed; // metres a second, over the spline from 0 to 1
    f32 mValues[2] = {};

private:
    DynamicArray<EntityId> mUsers;
};

/// Calls a character to itself.
class GuidanceAttractor final : public GuidanceNode
{
public:
    static constexpr u16 kClass = 82;

    enum class Whom : u32
    {
        Anybody = 0,
        One = 1,
        OfBlueprint = 2,
        OfKind = 3, // or one that derives from it
    };

    explicit GuidanceAttractor(EntityId id);
    ~GuidanceAttractor() override;

    EntityId GetOccupant() const { return mOccupant; }
    void SetOccupant(EntityId character) { mOccupant = character; }

    bool IsKindOf(u16 classId) const override { return classId == kClass || GuidanceNode::IsKindOf(classId); }
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void OnActivated() override;
    void OnDeactivated() override;
    void TransferFields(RecordFields &fields) const override;

    Whom mWhom = Whom::Anybody;
    EntityId mTarget = kNoEntity;
    f32 mRadius = 0;    // metres; 0: anywhere
    u32 mOrder = 0;     // 0: none, 1: the nearest first, else the farthest
    GuideTree mWayTree; // for the character on his way there; without one nobody moves
    NameHash mCategory = 0, mName = 0;

private:
    void Attract();
    void Release();
    void Offer(EntityId candidate);
    bool IsCandidate(const class PhysicalObject &object) const;

    EntityId mOccupant = kNoEntity;
    u32 mGroup = 0;      // a quarter of all objects is checked at a time
    f32 mTimeToNext = 0; // seconds
};

/// Switches attractors on and off.
class AttractorController final : public BaseEntity
{
public:
    static constexpr u16 kClass = 73;

    explicit AttractorController(EntityId id);

    bool MirrorsStateToClient() const override { return false; }
    bool IsSaved() const override { return true; }
    void OnActivated() override;
    void OnDeactivated() override;
    void TransferFields(RecordFields &fields) const override;

    DynamicArray<EntityId> mAttractors;

private:
    void Switch(bool isOn) const;

    u32 mValue = 0;
};

const ClassInstanceTable<GuidanceNode> &GetGuidanceNodes();
const ClassInstanceTable<GuidanceSpline> &GetGuidanceSplines();
const ClassInstanceTable<GuidanceAttractor> &GetGuidanceAttractors();
}
