#include "entity/classes/nodes/lift_path.h"

#include "core/streams/record_fields.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/messages/entity_message.h"

namespace Kovra
{
static constinit ClassInstanceTable<LiftNode> sLiftNodes{16};
static constinit ClassInstanceTable<LiftSpline> sLiftSplines{16};

const ClassInstanceTable<LiftNode> &GetLiftNodes()
{
    return sLiftNodes;
}

const ClassInstanceTable<LiftSpline> &GetLiftSplines()
{
    return sLiftSplines;
}

LiftNode::LiftNode(EntityId id) : OrientedNode(kClass, id)
{
    sLiftNodes.AddClassInstance(*this);
}

LiftNode::~LiftNode()
{
    sLiftNodes.RemoveClassInstance(*this);
}

bool LiftNode::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::SetLiftNodeFlags)
    {
        return OrientedNode::HandleMessage(message);
    }
    constexpr u32 kOn = 1, kOff = 2;
    const auto *bits = message.GetPayload<WordPayload>();
    if (bits && bits->mValue & kOff)
    {
        mLiftNodeFlags &= ~StopsLift;
    }
    else if (bits && bits->mValue & kOn)
    {
        mLiftNodeFlags |= StopsLift;
    }
    return true;
}

void LiftNode::TransferFields(RecordFields &fields) const
{
    if (fields.Value(0u) == 0)
    {
        OrientedNode::TransferFields(fields);
        fields(mLiftNodeFlags);
    }
}

LiftSpline::LiftSpline(EntityId id) : SplineEntity(kClass, id)
{
    constexpr u32 kSamples = 16;
    constexpr f32 kUsualSpeed = 1.75f;
    InitCurveFromPoints(mSpeed, kSamples, kUsualSpeed, kUsualSpeed, 0, 1);
    mSpeed.mClampFlags = FloatCurve::ClampBelow;
    mSpeed.mUpperBound = 1e30f;
    sLiftSplines.AddClassInstance(*this);
}

LiftSpline::~LiftSpline()
{
    sLiftSplines.RemoveClassInstance(*this);
}

void LiftSpline::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(2u);
    SplineEntity::TransferFields(fields);
    if (version > 2)
    {
        return;
    }
    fields(mPathFlags);
    fields.Set(mPathFlags, version < 2 ? mPathFlags & ~TimedPath::OtherDuration : mPathFlags);
    fields(mSpeed, mDuration);
    fields.If(version >= 1, mOtherDuration);
    constexpr u32 kPairSize = 8;
    fields.Unused(version == 0 ? fields.Count(0, kPairSize) * kPairSize : 0);
}

extern const EntityClass KovraEntityClass_LiftNode = {
    LiftNode::kClass, "KovraEntityClass_LiftNode", CreateEntity<LiftNode>};

extern const EntityClass KovraEntityClass_LiftSpline = {
    LiftSpline::kClass, "KovraEntityClass_LiftSpline", CreateEntity<LiftSpline>};
}
