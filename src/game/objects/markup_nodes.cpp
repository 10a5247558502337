#include "game/objects/markup_nodes.h"

#include "core/streams/stored_arrays.h"
#include "entity/core/entity_class.h"
#include "entity/core/volume_base.h"
#include "entity/values/typed_value.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"

namespace Kovra
{
void GameOrientedNode::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    OrientedNode::Read(stream);
    if (version != 1 && version != 2)
    {
        return;
    }
    mValues[0] = ReadStreamU32(stream);
    mOrder = ReadStreamU32(stream);
    mDistances[0] = ReadStreamF32(stream);
    mDistances[1] = ReadStreamF32(stream);
    mFlags = ReadStreamU32(stream);
    if (version == 1)
    {
        ReadStreamU32(stream);
    }
    mValues[1] = ReadStreamU32(stream);
}

void GameOrientedNode::Write(Stream &stream) const
{
    WriteStreamU32(stream, 2);
    OrientedNode::Write(stream);
    WriteStreamU32(stream, mValues[0]);
    WriteStreamU32(stream, mOrder);
    WriteStreamF32(stream, mDistances[0]);
    WriteStreamF32(stream, mDistances[1]);
    WriteStreamU32(stream, mFlags);
    WriteStreamU32(stream, mValues[1]);
}

void GameGuardZone::Read(Stream &stream)
{
    ReadStreamU32(stream);
    GuardZone::Read(stream);
    mKind = ReadStreamU32(stream);
}

void GameGuardZone::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1000);
    GuardZone::Write(stream);
    WriteStreamU32(stream, mKind);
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

void GameCoverPointNode::Read(Stream &stream)
{
    ReadStreamU32(stream);
    CoverpointNode::Read(stream);
    SetInUse(false); // its user looks for another one
}

void GameCoverPointNode::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    CoverpointNode::Write(stream);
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

void AnchorPoint::Read(Stream &stream)
{
    constexpr u32 kVersion = 100;
    if (ReadStreamU32(stream) < kVersion)
    {
        return;
    }
    Node::Read(stream);
    ReadStoredArray(stream, mEntities);
    mShapes.Read(stream);
    mValue = ReadStreamU32(stream);
    mUsesShapes = ReadStreamBool(stream);
    mRadius = ReadStreamF32(stream);
    mAnswer = ReadStreamBool(stream);
}

void AnchorPoint::Write(Stream &stream) const
{
    WriteStreamU32(stream, 100);
    Node::Write(stream);
    WriteStoredArray(stream, mEntities);
    mShapes.Write(stream);
    WriteStreamU32(stream, mValue);
    WriteStreamBool(stream, mUsesShapes);
    WriteStreamF32(stream, mRadius);
    WriteStreamBool(stream, mAnswer);
}

// Other nodes

void TacticalNode::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    Node::Read(stream);
    for (u32 i = 0; i < 2 && i < version; ++i)
    {
        ReadStoredArray(stream, mLinks[i]);
    }
}

void TacticalNode::Write(Stream &stream) const
{
    WriteStreamU32(stream, 2);
    Node::Write(stream);
    WriteStoredArray(stream, mLinks[0]);
    WriteStoredArray(stream, mLinks[1]);
}

void ShootAtTarget::Read(Stream &stream)
{
    ReadStreamU32(stream);
    Node::Read(stream);
    ReadStreamBytes(stream, sizeof(mOptions), mOptions);
    mEntity = ReadStreamU32(stream);
}

void ShootAtTarget::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    Node::Write(stream);
    WriteStreamBytes(stream, sizeof(mOptions), mOptions);
    WriteStreamU32(stream, mEntity);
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
