#pragma once

// Leads an agent through the guidance entities of a level. One after another it runs the trees of the attractor he goes
// to, of the node he is at and of the spline he follows, and chooses where to go next. Orders come as messages. It
// belongs to no behaviour tree: a controller pushes it, or another task has it as a child.

#include "ai/guidance/guidance_entities.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
struct SkipNodesPayload;

class GuidanceTask final : public BehaviourTask
{
public:
    static constexpr u32 kType = 6;

    explicit GuidanceTask(AiController &controller);
    ~GuidanceTask() override;

    EntityId GetCurrentEntity() const { return mCurrent; }
    /// Returns the splines that it was ordered to take, the next one first.
    DynamicArray<EntityId> &GetPlannedRoute() { return mRoute; }
    const DynamicArray<EntityId> &GetPreferredSplines() const { return mPreferred; }
    /// Sets the node to begin at. isPutThere: the agent is moved there at once.
    void SetFirstNode(EntityId node, bool isPutThere);

    bool IsKindOf(u32 kind) const override { return kind == kType; }
    bool Start() override;
    void Stop() override;
    bool HandleMessage(const EntityMessage &message) override;
    void Think(f32 step) override;
    void TransferFields(RecordFields &fields) const override;

private:
    enum class State : u32 // stored
    {
        Idle = 0,
        Approaching = 1,
        AtNode = 2,
        OnSpline = 3,
        Ended = 4,
    };
    enum class Choice : u8
    {
        IsOver,
        Wait,
        Go,
        Failed,
    };

    void ChangeState(State state, EntityId entity = kNoEntity);
    void EnterState(EntityId entity);
    void LeaveState();
    void Fail();
    bool StartTree(const GuideTree &tree);
    bool RunTree(u32 treeId);
    void EnterNode(EntityId node, bool isPutThere);
    void ReplaceTree(u32 treeId);
    void UpdatePendingTree();
    void ThinkOnWay();
    void ThinkAtNode();
    void ChooseWay();
    Choice ChooseNextSpline(const GuidanceNode &node, EntityId &outSpline);
    void PlanRoute(EntityId goal);
    void SkipNodes(const SkipNodesPayload &order);

    State mState = State::Idle;
    EntityId mCurrent = kNoEntity;
    EntityId mFirstNode = kNoEntity;
    bool mIsPutThere = true;
    bool mWantsToLeave = false;
    f32 mCarriedTime = 0; // seconds that a finished tree has left over
    u32 mPendingTree = 0;
    DynamicArray<EntityId> mPreferred; // splines, the newest first
    DynamicArray<EntityId> mSkipped;   // nodes
    DynamicArray<EntityId> mRoute;     // splines
    bool mSkipsNext = false, mSkipsAll = false;
};

/// Returns true if guidance has led the agent to this entity, or leads him along it.
bool IsLedTo(const AiController &agent, EntityId entity);

/// A step of guidance: what an agent does at one entity.
class StateMachineTask : public BehaviourTask
{
public:
    static constexpr u32 kFamily = 10;

    StateMachineTask(u32 type, AiController &controller) : BehaviourTask(type, controller) {}

    /// Returns true if it has chosen how to go on: by GetNextSpline, where kNoEntity means to wait.
    virtual bool HasNextSpline() const { return false; }
    virtual EntityId GetNextSpline() const { return kNoEntity; }
    /// Returns the seconds of the last step that it didn't use.
    virtual f32 GetCarriedTime() const { return 0; }

    bool IsKindOf(u32 kind) const override { return kind == kFamily || kind == mType; }

protected:
    /// Returns null if no guidance is above it.
    GuidanceTask *FindGuidance();
};
}
