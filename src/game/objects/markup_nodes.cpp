#include "game/objects/markup_nodes.h"

#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "entity/core/volume_base.h"
#include "entity/values/typed_value.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"

namespace Kovra
{
void GameOrientedNode::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(2u);
    OrientedNode::TransferFields(fields);
    if (version == 1 || version == 2)
    {
        fields(mValues[0], mOrder, mDistances, mFlags);
        fields.Unused(version == 1 ? 4 : 0);
        fields(mValues[1]);
    }
}

void GameGuardZone::TransferFields(RecordFields &fields) const
{
    fields.Value(1000u);
    GuardZone::TransferFields(fields);
    fields(mKind);
}

bool GameCoverPointNode::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    constexpr NameHash kIsLow = 0x5588B123;
    if (key == RotationProperty)
    {
        const Quaternion back = GetRotation() * QuaternionFromAxisAngle({0, -1, 0}, kPi);
        outValue.AssignFourWordValue({back.x, back.y, back.z, back.w});
        return true;
    }
    if (key == kIsLow)
    {
        outValue.AssignBoolValue(mIsLow);
        return true;
    }
    return CoverpointNode::GetProperty(key, outValue, query);
}

void GameCoverPointNode::TransferFields(RecordFields &fields) const
{
    fields.Value(0u);
    CoverpointNode::TransferFields(fields);
    if (fields.IsReading())
    {
        fields.Edit(*this).SetInUse(false); // its user looks for another one
    }
}

// Anchors

static constinit ClassInstanceTable<AnchorPoint> sAnchorPoints{16};

const ClassInstanceTable<AnchorPoint> &GetAnchorPoints()
{
    return sAnchorPoints;
}

AnchorPoint::AnchorPoint(EntityId id) : Node(kClass, id)
{
    sAnchorPoints.AddClassInstance(*this);
}

AnchorPoint::~AnchorPoint()
{
    sAnchorPoints.RemoveClassInstance(*this);
}

bool AnchorPoint::ContainsPoint(const Vector3 &point) const
{
    const Vector3 way = point - mPosition;
    return mUsesShapes ? mShapes.ContainsPoint(point) : Dot3(way, way) < mRadius * mRadius;
}

bool AnchorPoint::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    if (key == 0x8BAFF477)
    {
        outValue.AssignBoolValue(mAnswer);
        return true;
    }
    return Node::GetProperty(key, outValue, query);
}

void AnchorPoint::Activate()
{
    Node::Activate();
    for (const EntityId entity : mEntities)
    {
        if (Actor *actor = FindActor(entity))
        {
            actor->mAnchor = GetId();
        }
    }
}

void AnchorPoint::Deactivate()
{
    for (const EntityId entity : mEntities)
    {
        if (Actor *actor = FindActor(entity))
        {
            actor->LeaveAnchor(GetId());
        }
    }
    Node::Deactivate();
}

void AnchorPoint::TransferFields(RecordFields &fields) const
{
    constexpr u32 kVersion = 100;
    if (fields.Value(kVersion) >= kVersion)
    {
        Node::TransferFields(fields);
        fields(mEntities, mShapes, mValue, mUsesShapes, mRadius, mAnswer);
    }
}

// Other nodes

void TacticalNode::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(2u);
    Node::TransferFields(fields);
    fields.If(version >= 1, mLinks[0]);
    fields.If(version >= 2, mLinks[1]);
}

void ShootAtTarget::TransferFields(RecordFields &fields) const
{
    fields.Value(1u);
    Node::TransferFields(fields);
    fields(mOptions, mEntity);
}

#define CLASS(name, Type) extern const EntityClass name = {Type::kClass, #name, CreateEntity<Type>}
CLASS(DRAVIK2_ENTITYCLASS_ORIENTEDNODE, GameOrientedNode);
CLASS(DRAVIK2_ENTITYCLASS_GUARDZONE, GameGuardZone);
CLASS(DRAVIK2_ENTITYCLASS_COVERPOINTNODE, GameCoverPointNode);
CLASS(DRAVIK2_ENTITYCLASS_ANCHORPOINT, AnchorPoint);
CLASS(DRAVIK2_ENTITYCLASS_TACTICALNODE, TacticalNode);
CLASS(DRAVIK2_ENTITYCLASS_SHOOTAT, ShootAtTarget);
#undef CLASS
}
