#pragma once

#include "core/maths/timed_path.h"
#include "entity/classes/nodes/spline_entity.h"

namespace Kovra
{
/// A point on a lift's path, where it may stop.
class LiftNode : public OrientedNode
{
public:
    static constexpr u16 kClass = 63;

    enum LiftNodeFlag : u32
    {
        StopsLift = 0x1,
        TakesLiftToRest = 0x2, // characters then walk round it
    };

    explicit LiftNode(EntityId id);
    ~LiftNode() override;

    bool IsKindOf(u16 classId) const override { return classId == kClass || OrientedNode::IsKindOf(classId); }
    bool HandleMessage(const EntityMessage &message) override;
    void TransferFields(RecordFields &fields) const override;

    u32 mLiftNodeFlags = 0;
};

/// The path of a lift between two of its nodes.
class LiftSpline : public SplineEntity
{
public:
    static constexpr u16 kClass = 64;

    explicit LiftSpline(EntityId id);
    ~LiftSpline() override;

    /// Valid as long as the entity.
    TimedPath GetTimedPath() const { return {&mSpline, &mSpeed, mPathFlags, mDuration, mOtherDuration}; }

    bool IsKindOf(u16 classId) const override { return classId == kClass || SplineEntity::IsKindOf(classId); }
    void TransferFields(RecordFields &fields) const override;

    FloatCurve mSpeed;      // over the path from 0 to 1, in units per second
    u32 mPathFlags = 0;     // TimedPath::Flag
    f32 mDuration = 0;      // seconds
    f32 mOtherDuration = 0; // seconds
};

const ClassInstanceTable<LiftNode> &GetLiftNodes();
const ClassInstanceTable<LiftSpline> &GetLiftSplines();
}
