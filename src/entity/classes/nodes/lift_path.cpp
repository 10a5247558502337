#include "entity/classes/nodes/lift_path.h"

#include "core/streams/primitives.h"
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

void LiftNode::Read(Stream &stream)
{
    if (ReadStreamU32(stream) == 0)
    {
        OrientedNode::Read(stream);
        mLiftNodeFlags = ReadStreamU32(stream);
    }
}

void LiftNode::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    OrientedNode::Write(stream);
    WriteStreamU32(stream, mLiftNodeFlags);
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

void LiftSpline::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    SplineEntity::Read(stream);
    if (version > 2)
    {
        return;
    }
    mPathFlags = ReadStreamU32(stream);
    if (version < 2)
    {
        mPathFlags &= ~TimedPath::OtherDuration;
    }
    ReadCurve(mSpeed, stream);
    mDuration = ReadStreamF32(stream);
    if (version >= 1)
    {
        mOtherDuration = ReadStreamF32(stream);
        return;
    }
    constexpr u32 kPairSize = 8;
    SkipStreamBytes(stream, ReadStreamCount(stream, kPairSize) * kPairSize);
}

void LiftSpline::Write(Stream &stream) const
{
    WriteStreamU32(stream, 2);
    SplineEntity::Write(stream);
    WriteStreamU32(stream, mPathFlags);
    WriteCurve(mSpeed, stream, true, false);
    WriteStreamF32(stream, mDuration);
    WriteStreamF32(stream, mOtherDuration);
}

extern const EntityClass KovraEntityClass_LiftNode = {
    LiftNode::kClass, "KovraEntityClass_LiftNode", CreateEntity<LiftNode>};

extern const EntityClass KovraEntityClass_LiftSpline = {
    LiftSpline::kClass, "KovraEntityClass_LiftSpline", CreateEntity<LiftSpline>};
}
