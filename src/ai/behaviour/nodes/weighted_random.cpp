// Runs its children one after the other, in random order by weight.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/composite_task.h"
#include "core/containers/dynamic_array.h"
#include "core/maths/random.h"

namespace Kovra
{
static constexpr u32 kId = 702;
static constexpr u32 kMostDraws = 11; // tries to avoid the child that ran last

namespace
{
struct WeightedRandomComposite final : NodeWithFields<CompositeNode, kId, 1>
{
    using NodeWithFields::NodeWithFields;

    struct Weight
    {
        u32 mNodeId = 0;
        NodeParameter mValue;
    };

    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields.Set(mMode, mMode == u32(CompositeMode::AllEnd) ? u32(CompositeMode::FirstEnd) : mMode);
        const BehaviourNode *child = mFirstChild;
        const u32 count = fields.Count(mWeights.GetCount(), 4);
        for (u32 i = 0; i < count; ++i)
        {
            Weight stored;
            const Weight &weight = fields.IsReading() ? stored : mWeights[i];
            if (version == 0)
            {
                stored.mNodeId = child ? child->mNodeId : 0;
                fields.ReadNumber(stored.mValue);
                child = child ? child->mNextSibling : nullptr;
            }
            else
            {
                fields(weight.mNodeId, weight.mValue);
            }
            if (fields.IsReading() && !FindWeight(stored.mNodeId))
            {
                fields.Edit(mWeights).GrowAndAppend(std::move(stored));
            }
        }
    }

    const NodeParameter *FindWeight(u32 nodeId) const
    {
        for (const Weight &weight : mWeights)
        {
            if (weight.mNodeId == nodeId)
            {
                return &weight.mValue;
            }
        }
        return nullptr;
    }

    DynamicArray<Weight> mWeights;
};

class RandomCompositeTask final : public TaskWithState<CompositeTask, kId>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        ResetOutcome();
        if (!mFirstChild)
        {
            SetTaskDone(*this);
        }
        DrawChild(nullptr);
        return true;
    }

    void OnTick(f32 step) override
    {
        BehaviourTask *last = mCurrent;
        if (TickCurrentChild(step))
        {
            DrawChild(last);
        }
    }

protected:
    bool EndsWithLastChild() const override { return false; }

private:
    void DrawChild(BehaviourTask *previous)
    {
        for (u32 left = CountChildTasks(*this, true); left > 0 && !HasFlag(Done); --left)
        {
            BehaviourTask *child = PickWeightedChild(previous);
            if (StartChild(*child))
            {
                return;
            }
            previous = child;
        }
    }

    /// Returns false if the children have equal weights.
    bool GetWeight(const BehaviourTask &child, f32 &outWeight)
    {
        const auto *node = GetNode<WeightedRandomComposite>();
        const NodeParameter *weight = node ? node->FindWeight(GetChildNodeId(child)) : nullptr;
        return weight && EvaluateFloat(*weight, *this, outWeight) && outWeight >= 0;
    }

    BehaviourTask *PickWeightedChild(const BehaviourTask *previous)
    {
        f32 total = 0;
        bool isWeighted = true;
        for (BehaviourTask *child = mFirstChild; child && isWeighted; child = child->mNextSibling)
        {
            f32 weight = 0;
            isWeighted = GetWeight(*child, weight);
            total += weight;
        }
        total = isWeighted ? total : f32(CountChildTasks(*this, true));
        BehaviourTask *taken = mFirstChild;
        for (u32 draw = 0; draw < kMostDraws && (draw == 0 || taken == previous); ++draw)
        {
            f32 left = RandomUnitFloat() * total;
            for (taken = mFirstChild; taken->mNextSibling; taken = taken->mNextSibling)
            {
                f32 weight = 1;
                if (isWeighted)
                {
                    GetWeight(*taken, weight);
                }
                left -= weight;
                if (left < 0)
                {
                    break;
                }
            }
        }
        return taken;
    }
};
}

const NodeType kWeightedRandomNodeType{
    kId, MakeNode<WeightedRandomComposite>, MakeTask<RandomCompositeTask>(), MakeTask<RandomCompositeTask>()};
}
