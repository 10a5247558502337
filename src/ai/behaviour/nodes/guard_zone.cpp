// Patrols the nodes of a guard zone, and stays at each for a while.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/walk_task.h"
#include "core/maths/random.h"
#include "entity/classes/nodes/cover_point.h"
#include "entity/core/class_instance_table.h"

namespace Kovra
{
static constexpr u32 kId = 101;

namespace
{
struct GuardZoneAction final : NodeWithFields<ActionNode, kId, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        version > 0 ? fields(mZone) : fields.ReadEntity(mZone, GuardZone::kClass);
    }

    NodeParameter mZone;
};

class VisitNodeGroupAction final : public TaskWithState<WalkTask, kId, 2>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mState, mZone, mNode, mTime); }

    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<GuardZoneAction>();
        if (!node || !EvaluateEntity(node->mZone, *this, mZone) || !FindZone())
        {
            EndTask(*this, false);
            return false;
        }
        mState = State::Looking;
        mTime = kBetweenLooks; // looks at once
        return true;
    }

    void Stop() override
    {
        Release();
        mState = State::Idle;
        WalkTask::Stop();
    }

    void OnFrame() override
    {
        if (Node *node = mState == State::Walking ? GetNodes().FindClassInstance(mNode) : nullptr)
        {
            GoTo(*node);
        }
        else if (mState == State::Walking)
        {
            mState = State::Looking;
        }
    }

    void Think(f32 step) override
    {
        mTime += step;
        if (mState == State::Walking)
        {
            const Walk walk = UpdateWalk();
            if (walk == Walk::Failed)
            {
                Release();
            }
            if (walk == Walk::Failed || walk == Walk::Arrived)
            {
                StopWalking();
                mState = walk == Walk::Arrived ? State::Staying : State::Looking;
                mTime = 0;
            }
            return;
        }
        constexpr f32 kStay = 5; // seconds
        const f32 patience = mState == State::Staying ? kStay : kBetweenLooks;
        if (mState != State::Idle && mTime >= patience)
        {
            mTime = patience - kBetweenLooks;
            LookForNode();
        }
    }

private:
    enum class State : u32 // stored
    {
        Idle = 0,
        Looking = 1,
        Staying = 2,
        Walking = 3,
    };
    static constexpr f32 kBetweenLooks = 1; // seconds

    const GuardZone *FindZone() const
    {
        const Node *node = GetNodes().FindClassInstance(mZone);
        return node && node->IsKindOf(GuardZone::kClass) ? static_cast<const GuardZone *>(node) : nullptr;
    }

    void Release()
    {
        if (Node *node = GetNodes().FindClassInstance(mNode))
        {
            node->SetInUse(false);
        }
        mNode = kNoEntity;
    }

    void GoTo(Node &node)
    {
        node.SetInUse(true);
        mNode = node.GetId();
        mState = State::Walking;
        mTime = 0;
        if (WalkTo(node.mPosition) == Walk::Failed)
        {
            Release();
            mState = State::Looking;
        }
    }

    /// Chooses a random node of the zone that nobody else uses.
    void LookForNode()
    {
        const GuardZone *zone = FindZone();
        Node *chosen = nullptr;
        i32 count = 0;
        for (u32 i = 0; zone && i < zone->mEntities.GetCount(); ++i)
        {
            Node *node = GetNodes().FindClassInstance(zone->mEntities[i]);
            if (node && node->IsUsable())
            {
                chosen = RandomIntInRange(GetThreadRandom(), 0, count++) == 0 ? node : chosen;
            }
        }
        if (chosen)
        {
            Release();
            GoTo(*chosen);
        }
        else if (!zone)
        {
            mState = State::Idle;
        }
    }

    State mState = State::Idle;
    EntityId mZone = kNoEntity, mNode = kNoEntity;
    f32 mTime = 0; // seconds
};
}

const NodeType kGuardZoneNodeType{
    kId, MakeNode<GuardZoneAction>, MakeTask<VisitNodeGroupAction>(), MakeTask<VisitNodeGroupAction>()};
}
