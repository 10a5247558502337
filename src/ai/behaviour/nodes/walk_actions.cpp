// 105 strolls around a place, 117 gets away from one.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/walk_task.h"
#include "core/maths/random.h"

#include <cmath>

namespace Kovra
{
namespace
{
// 105

struct StayInRadiusAction final : NodeWithFields<ActionNode, 105, 3>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields.Unused(version < 2 ? 4 : 0);
        fields.If(version > 2, mCentre);
        fields(mRadius);
        version == 0 ? fields.Unused(12) : fields(mLeastWait, mMostWait);
    }

    NodeParameter mCentre;
    f32 mRadius = 10;                  // metres
    f32 mLeastWait = 1, mMostWait = 2; // seconds
};

class WanderTask final : public TaskWithState<WalkTask, 105, 2>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mHome.x, mHome.y, mHome.z, mWaitTime); }

    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<StayInRadiusAction>();
        if (!node)
        {
            EndTask(*this, false);
            return false;
        }
        mHome = GetController().GetHostPosition();
        EvaluatePosition(node->mCentre, *this, mHome);
        mWaitTime = 0;
        return true;
    }

    void Think(f32 step) override
    {
        const auto *node = GetNode<StayInRadiusAction>();
        const Walk walk = UpdateWalk();
        if (!node || walk == Walk::Planning || walk == Walk::Walking)
        {
            return;
        }
        mWaitTime -= step;
        if (mWaitTime > 0 || step == 0)
        {
            return;
        }
        mWaitTime = RandomFloatInRange(node->mLeastWait, node->mMostWait);
        const f32 angle = RandomFloatInRange(-kPi, kPi);
        const f32 distance = node->mRadius * RandomFloatInRange(0.25f, 0.75f);
        WalkTo(mHome + Vector3{std::sin(angle), 0, std::cos(angle)} * distance);
    }

private:
    Vector3 mHome;
    f32 mWaitTime = 0; // seconds
};

// 117

struct MoveNearPositionAction final : NodeWithFields<ActionNode, 117, 1>
{
    explicit MoveNearPositionAction(u32 taskType) : NodeWithFields(taskType) { mNotifies = true; }
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields(mPosition, mDistance);
        fields.Set(mNotifies, mNotifies || version == 0);
    }

    NodeParameter mPosition;
    NodeParameter mDistance; // metres, at least
};

class MoveAwayTask final : public TaskWithState<WalkTask, 117, 1>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        const bool canGo = FindThreat() && (IsAway() || WalkAwayFrom(mThreat, mDistance) != Walk::Failed);
        if (!canGo || IsAway())
        {
            EndTask(*this, canGo);
        }
        return canGo;
    }

    void Think(f32) override
    {
        constexpr f32 kFarMoved = 10; // metres
        if (HasFlag(Done))
        {
            return;
        }
        const Vector3 before = mThreat;
        const bool isKnown = FindThreat();
        if (!isKnown || IsAway())
        {
            EndTask(*this, isKnown);
            return;
        }
        const Walk walk = UpdateWalk();
        const bool mustReplan = walk == Walk::Arrived || walk == Walk::Idle || Length3(mThreat - before) > kFarMoved;
        if (walk == Walk::Failed || (mustReplan && WalkAwayFrom(mThreat, mDistance) == Walk::Failed))
        {
            EndTask(*this, false);
        }
        mThreat = mustReplan ? mThreat : before;
    }

private:
    bool FindThreat()
    {
        const auto *node = GetNode<MoveNearPositionAction>();
        return node && EvaluatePosition(node->mPosition, *this, mThreat) &&
               EvaluateFloat(node->mDistance, *this, mDistance);
    }
    /// Allows for paths that end a little short of the distance.
    bool IsAway()
    {
        constexpr f32 kAlmost = 1; // square metres
        const Vector3 way = GetController().GetHostPosition() - mThreat;
        return Dot3(way, way) > mDistance * mDistance - kAlmost;
    }

    Vector3 mThreat;
    f32 mDistance = 0;
};
}

const NodeType kStayInRadiusNodeType{105, MakeNode<StayInRadiusAction>, MakeTask<WanderTask>(), MakeTask<WanderTask>()};
const NodeType kMoveNearPositionNodeType{
    117, MakeNode<MoveNearPositionAction>, MakeTask<MoveAwayTask>(), MakeTask<MoveAwayTask>()};
}
