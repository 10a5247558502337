// Leans out of cover and back, repeatedly. Behind a low wall the character also rises on the spot.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "core/maths/random.h"
#include "entity/classes/nodes/cover_point.h"
#include "entity/core/class_instance_table.h"

namespace Kovra
{
namespace
{
struct TakeCoverAction final : NodeWithFields<ActionNode, 118>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mCover, mInside, mOutside); }

    NodeParameter mCover;
    NodeParameter mInside, mOutside; // seconds, varied by a quarter
};

class LeanOutTask final : public TaskWithState<ActionTask, 118>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override
    {
        state(mCover, mWaitTime, mPlace, mIsGoing, mInside, mOutside);
    }

    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<TakeCoverAction>();
        const bool isRight = node && EvaluateEntity(node->mCover, *this, mCover) &&
                             EvaluateFloat(node->mInside, *this, mInside) &&
                             EvaluateFloat(node->mOutside, *this, mOutside);
        mPlace = kInside;
        mIsGoing = false;
        mWaitTime = DrawWait(mInside);
        if (!isRight)
        {
            EndTask(*this, false);
        }
        return isRight;
    }

    void Think(f32 step) override
    {
        constexpr f32 kThere = 0.1f; // metres
        const CoverpointNode *cover = GetCoverPoints().FindClassInstance(mCover);
        if (HasFlag(Done) || step == 0)
        {
            return;
        }
        if (!cover)
        {
            EndTask(*this, true);
            return;
        }
        mWaitTime -= step;
        if (mIsGoing)
        {
            const Vector3 goal = mPlace < cover->mLeanOutCount ? GetLeanOutPlace(*cover, mPlace) : cover->mPosition;
            const Vector3 way = goal - GetController().GetHostPosition();
            mIsGoing = mWaitTime > 0 && way.x * way.x + way.z * way.z > kThere * kThere;
            GetController().RequestVelocity(mIsGoing ? Normalised(way) * 5 : Vector3(), {false, 5});
            mWaitTime = mIsGoing ? mWaitTime : DrawWait(mPlace == kInside ? mInside : mOutside);
        }
        else if (mWaitTime <= 0)
        {
            constexpr f32 kLongestWay = 2; // seconds
            const u32 places = cover->mLeanOutCount + cover->mIsLow;
            if (mPlace == kInside && places == 0)
            {
                EndTask(*this, true);
                return;
            }
            mPlace = mPlace == kInside ? u32(RandomIntInRange(0, i32(places) - 1)) : kInside;
            mIsGoing = true;
            mWaitTime = kLongestWay;
        }
    }

    void Stop() override
    {
        GetController().RequestVelocity({}, {false, 5});
        ActionTask::Stop();
    }

private:
    static constexpr u32 kInside = ~0u;
    static f32 DrawWait(f32 about) { return RandomFloatInRange(0.75f, 1.25f) * about; }

    EntityId mCover = kNoEntity;
    u32 mPlace = kInside; // index of the lean-out; the one after the last is above the wall
    bool mIsGoing = false;
    f32 mWaitTime = 0, mInside = 1, mOutside = 1; // seconds
};
}

const NodeType kTakeCoverNodeType{118, MakeNode<TakeCoverAction>, MakeTask<LeanOutTask>(), MakeTask<LeanOutTask>()};
}
