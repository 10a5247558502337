#include "ai/guidance/guidance_task.h"

#include "ai/behaviour/node_types.h"
#include "ai/behaviour/tree_registry.h"
#include "ai/control/ai_controller.h"
#include "ai/navigation/graph_search.h"
#include "core/maths/random.h"
#include "core/streams/stored_arrays.h"
#include "entity/messages/entity_message.h"

namespace Kovra
{
static constexpr u32 kVersion = 12;

GuidanceTask::GuidanceTask(AiController &controller) : BehaviourTask(kType, controller)
{
    controller.mCommandTaskCount += controller.mCommandTaskCount < 0xFF;
}

GuidanceTask::~GuidanceTask()
{
    GetController().mCommandTaskCount -= GetController().mCommandTaskCount > 0;
}

void GuidanceTask::SetFirstNode(EntityId node, bool isPutThere)
{
    mFirstNode = node;
    mIsPutThere = isPutThere;
}

bool IsLedTo(const AiController &agent, EntityId entity)
{
    for (BehaviourTask *task = agent.GetTaskStackTop(); task && agent.IsBusy(); task = task->mNextOnStack)
    {
        const BehaviourTask *guidance =
            task->mType == GuidanceTask::kType ? task : FindChildTaskOfType(*task, GuidanceTask::kType, true);
        if (guidance && static_cast<const GuidanceTask *>(guidance)->GetCurrentEntity() == entity)
        {
            return true;
        }
    }
    return false;
}

static void PutFirst(DynamicArray<EntityId> &entities, EntityId entity)
{
    if (entities.GetCount() < entities.GetCapacity() || entities.GrowArray())
    {
        entities.InsertArrayElement(0, entity);
    }
}

// Changes of state

void GuidanceTask::ChangeState(State state, EntityId entity)
{
    LeaveState();
    mState = state;
    EnterState(entity);
}

void GuidanceTask::Fail()
{
    SetFailed(true);
    ChangeState(State::Ended);
}

/// An attractor has only one user: the agent that it called.
static void SetUser(GuidanceNode &node, EntityId user, bool isThere)
{
    isThere ? node.AddUser(user) : node.RemoveUser(user);
    GuidanceAttractor *attractor = GetGuidanceAttractors().FindClassInstance(node.GetId());
    if (attractor && (isThere || attractor->GetOccupant() == user))
    {
        attractor->SetOccupant(isThere ? user : kNoEntity);
    }
}

void GuidanceTask::LeaveState()
{
    const EntityId self = GetController().GetHost().GetEntityId();
    if (GuidanceNode *node = mState == State::Approaching || mState == State::AtNode
                                 ? GetGuidanceNodes().FindClassInstance(mCurrent)
                                 : nullptr)
    {
        SetUser(*node, self, false);
        node->AddComing(mState == State::Approaching ? -1 : 0);
    }
    if (GuidanceSpline *spline = mState == State::OnSpline ? GetGuidanceSplines().FindClassInstance(mCurrent) : nullptr)
    {
        spline->RemoveUser(self);
        if (GuidanceNode *goal = GetGuidanceNodes().FindClassInstance(spline->mEndNode))
        {
            goal->AddComing(-1);
        }
    }
    if (mState == State::AtNode)
    {
        mWantsToLeave = mSkipsNext = false;
    }
    if (mState == State::Ended)
    {
        SetTaskDone(*this, false);
    }
    FreeChildTasks(*this);
}

static bool Contains(const DynamicArray<EntityId> &entities, EntityId entity)
{
    for (const EntityId each : entities)
    {
        if (each == entity)
        {
            return true;
        }
    }
    return false;
}

void GuidanceTask::EnterState(EntityId entity)
{
    const EntityId self = GetController().GetHost().GetEntityId();
    mCurrent = entity;
    switch (mState)
    {
    case State::Approaching:
    {
        GuidanceAttractor *attractor = GetGuidanceAttractors().FindClassInstance(entity);
        if (attractor)
        {
            SetUser(*attractor, self, true);
            attractor->AddComing(1);
        }
        if (!attractor || !StartTree(attractor->mWayTree))
        {
            Fail();
        }
        break;
    }
    case State::AtNode:
    {
        GuidanceNode *node = GetGuidanceNodes().FindClassInstance(entity);
        if (!node)
        {
            Fail();
            break;
        }
        SetUser(*node, self, true);
        const bool isSkipped = mSkipsNext || mSkipsAll || Contains(mSkipped, entity);
        if (!isSkipped && node->mTree.FindRoot() && !StartTree(node->mTree))
        {
            Fail();
        }
        break;
    }
    case State::OnSpline:
    {
        GuidanceSpline *spline = GetGuidanceSplines().FindClassInstance(entity);
        GuidanceNode *goal = spline ? GetGuidanceNodes().FindClassInstance(spline->mEndNode) : nullptr;
        if (goal)
        {
            spline->AddUser(self);
            goal->AddComing(1);
        }
        if (!goal || !StartTree(spline->mTree))
        {
            Fail();
        }
        break;
    }
    case State::Ended:
        mCurrent = kNoEntity;
        SetTaskDone(*this);
        break;
    case State::Idle:
        break;
    }
}

// Trees

bool GuidanceTask::StartTree(const GuideTree &tree)
{
    return tree.FindRoot() && RunTree(tree.GetId());
}

/// Returns false, with nothing left running, if the tree can't start.
bool GuidanceTask::RunTree(u32 treeId)
{
    const BehaviourTree *tree = FindBehaviourTree(treeId);
    bool isBuilt = tree && tree->mRoot;
    BehaviourTask *root = isBuilt ? GetController().BuildTaskTree(tree->mRoot, treeId, isBuilt) : nullptr;
    if (!root)
    {
        return false;
    }
    AppendChildTask(*this, *root);
    if (isBuilt && root->Start())
    {
        return true;
    }
    FreeChildTasks(*this);
    return false;
}

void GuidanceTask::ReplaceTree(u32 treeId)
{
    const BehaviourTree *tree = FindBehaviourTree(treeId);
    if (!tree || !tree->mRoot)
    {
        return;
    }
    if (mFirstChild && !mFirstChild->HasFlag(Done) && !CanInterruptSubtree(*mFirstChild))
    {
        InterruptTaskSubtree(*mFirstChild);
        mPendingTree = treeId;
        return;
    }
    mPendingTree = 0;
    FreeChildTasks(*this);
    if (!RunTree(treeId))
    {
        Fail();
    }
}

void GuidanceTask::UpdatePendingTree()
{
    if (mPendingTree != 0)
    {
        ReplaceTree(mPendingTree);
    }
}

// Lifetime

bool GuidanceTask::Start()
{
    constexpr HostState kLed = 3;
    StartTask(*this);
    GetController().PushHostState(kLed);
    if (mFirstNode != kNoEntity)
    {
        EnterNode(std::exchange(mFirstNode, kNoEntity), mIsPutThere);
    }
    return true;
}

void GuidanceTask::Stop()
{
    ChangeState(State::Ended);
    GetController().PopHostState();
    GetController().GetHost().SetBodyEnabled(true);
    mFlags &= ~Running;
}

void GuidanceTask::EnterNode(EntityId node, bool isPutThere)
{
    const GuidanceNode *place = GetGuidanceNodes().FindClassInstance(node);
    if (node == mCurrent && place)
    {
        return;
    }
    if (!place)
    {
        Fail();
        return;
    }
    if (isPutThere)
    {
        GetController().SetHostTransform(place->mPosition, MatrixFromQuaternion(place->GetRotation()), true);
    }
    ChangeState(State::AtNode, node);
}

/// Nodes whose trees end at once follow each other in one step, up to a limit.
void GuidanceTask::Think(f32 step)
{
    constexpr u32 kMostChanges = 16;
    for (u32 changes = 0; changes < kMostChanges && step != 0 && !HasFlag(Failed); ++changes)
    {
        const State state = mState;
        const EntityId entity = mCurrent;
        if (state == State::AtNode)
        {
            ThinkAtNode();
        }
        else if (state == State::Approaching || state == State::OnSpline)
        {
            ThinkOnWay();
        }
        if (state == mState && entity == mCurrent)
        {
            return;
        }
        if (mFirstChild)
        {
            ThinkTaskTree(*mFirstChild, std::exchange(mCarriedTime, 0));
        }
    }
}

void GuidanceTask::ThinkOnWay()
{
    const GuidanceSpline *spline = GetGuidanceSplines().FindClassInstance(mCurrent);
    if (!mFirstChild || mFirstChild->HasFlag(Failed) || (mState == State::OnSpline && !spline))
    {
        Fail();
        return;
    }
    if (!mFirstChild->HasFlag(Done))
    {
        UpdatePendingTree();
        return;
    }
    if (mFirstChild->IsKindOf(StateMachineTask::kFamily))
    {
        mCarriedTime = static_cast<StateMachineTask *>(mFirstChild)->GetCarriedTime();
    }
    ChangeState(State::AtNode, mState == State::OnSpline ? spline->mEndNode : mCurrent);
}

void GuidanceTask::ThinkAtNode()
{
    if (mFirstChild && !mFirstChild->HasFlag(Done))
    {
        if (!mWantsToLeave)
        {
            UpdatePendingTree();
            return;
        }
        if (!CanInterruptSubtree(*mFirstChild))
        {
            InterruptTaskSubtree(*mFirstChild);
            return;
        }
    }
    else if (mFirstChild && mFirstChild->HasFlag(Failed))
    {
        Fail();
        return;
    }
    ChooseWay();
}

void GuidanceTask::ChooseWay()
{
    if (mFirstChild && mFirstChild->IsKindOf(StateMachineTask::kFamily))
    {
        const auto *step = static_cast<StateMachineTask *>(mFirstChild);
        mCarriedTime = step->GetCarriedTime();
        if (step->HasNextSpline())
        {
            if (step->GetNextSpline() != kNoEntity)
            {
                ChangeState(State::OnSpline, step->GetNextSpline());
            }
            return;
        }
    }
    const GuidanceNode *node = GetGuidanceNodes().FindClassInstance(mCurrent);
    EntityId spline = kNoEntity;
    switch (node ? ChooseNextSpline(*node, spline) : Choice::Failed)
    {
    case Choice::IsOver:
        ChangeState(State::Ended);
        break;
    case Choice::Wait:
        break;
    case Choice::Go:
        ChangeState(State::OnSpline, spline);
        break;
    case Choice::Failed:
        Fail();
        break;
    }
}

// Routes

static bool CanTake(const GuidanceSpline *spline)
{
    return spline && spline->IsActive() && (spline->mNodeFlags & Node::UsableByAi) != 0;
}

static bool HasLink(const GuidanceNode &node, EntityId spline)
{
    const Span<const EntityId> links = node.GetNodeLinks();
    for (u32 i = 0; i < links.mCount; ++i)
    {
        if (links.mData[i] == spline)
        {
            return CanTake(GetGuidanceSplines().FindClassInstance(spline));
        }
    }
    return false;
}

GuidanceTask::Choice GuidanceTask::ChooseNextSpline(const GuidanceNode &node, EntityId &outSpline)
{
    const Span<const EntityId> links = node.GetNodeLinks();
    if (links.mCount == 0)
    {
        return Choice::IsOver;
    }
    if (!mRoute.IsEmpty() && HasLink(node, mRoute[0]))
    {
        outSpline = mRoute[0];
        mRoute.RemoveArrayElements(0);
        return Choice::Go;
    }
    mRoute.TruncateArray(0);
    for (u32 i = 0; i < mPreferred.GetCount(); ++i)
    {
        if (HasLink(node, mPreferred[i]))
        {
            outSpline = mPreferred[i];
            mPreferred.RemoveArrayElements(i);
            return Choice::Go;
        }
    }
    const Span<const f32> weights = node.GetLinkWeights();
    u32 count = 0;
    f32 sum = 0;
    for (u32 i = 0; i < links.mCount; ++i)
    {
        const bool isOpen = CanTake(GetGuidanceSplines().FindClassInstance(links.mData[i]));
        count += isOpen;
        sum += isOpen && weights.mCount != 0 ? weights.mData[i] : 0;
    }
    if (count == 0)
    {
        return Choice::Wait;
    }
    f32 left = RandomUnitFloat(GetThreadRandom()) * sum;
    i32 chosen = RandomIntInRange(GetThreadRandom(), 0, i32(count) - 1);
    for (u32 i = 0; i < links.mCount; ++i)
    {
        if (!CanTake(GetGuidanceSplines().FindClassInstance(links.mData[i])))
        {
            continue;
        }
        left -= sum > 0 ? weights.mData[i] : 0;
        if (sum > 0 ? left <= 0 : chosen-- == 0)
        {
            outSpline = links.mData[i];
            return Choice::Go;
        }
        outSpline = links.mData[i]; // the last one, if rounding leaves a remainder
    }
    return Choice::Go;
}

namespace
{
/// The graph of open splines.
struct GuidanceNetwork
{
    EntityId mGoal;

    f32 Estimate(EntityId node) const
    {
        const GuidanceNode *from = GetGuidanceNodes().FindClassInstance(node);
        const GuidanceNode *goal = GetGuidanceNodes().FindClassInstance(mGoal);
        return from && goal ? Length3(goal->mPosition - from->mPosition) : 0;
    }
    template <class Visit>
    void VisitNeighbours(const SearchPlace &from, Visit visit) const
    {
        VisitWays(from.mNode, [&](const GuidanceSpline &way) { visit(way.mEndNode, way.mSpline.GetLength()); });
    }
    template <class Visit>
    static void VisitWays(EntityId id, Visit visit)
    {
        const GuidanceNode *node = GetGuidanceNodes().FindClassInstance(id);
        for (u32 i = 0; node && i < node->GetNodeLinks().mCount; ++i)
        {
            const GuidanceSpline *way = GetGuidanceSplines().FindClassInstance(node->GetNodeLinks().mData[i]);
            if (CanTake(way))
            {
                visit(*way);
            }
        }
    }
};
}

void GuidanceTask::PlanRoute(EntityId goal)
{
    DynamicArray<EntityId> nodes;
    mRoute.TruncateArray(0);
    FindGraphPath(GuidanceNetwork{goal}, mCurrent, nodes);
    for (u32 i = 0; i + 1 < nodes.GetCount(); ++i)
    {
        const GuidanceSpline *best = nullptr;
        const auto take = [&](const GuidanceSpline &way)
        {
            const bool isBetter = !best || way.mSpline.GetLength() < best->mSpline.GetLength();
            best = way.mEndNode == nodes[i + 1] && isBetter ? &way : best;
        };
        GuidanceNetwork::VisitWays(nodes[i], take);
        mRoute.GrowAndAppend(best->GetId());
    }
}

// Orders

void GuidanceTask::SkipNodes(const SkipNodesPayload &order)
{
    enum Operation : u32
    {
        Next,
        All,
        One,
        None,
    };
    mSkipsNext |= order.mOperation == Next;
    mSkipsAll |= order.mOperation == All;
    if (order.mOperation == One && order.mNode != kNoEntity)
    {
        mSkipped.GrowAndAppend(order.mNode);
    }
    else if (order.mOperation == None)
    {
        mSkipsNext = mSkipsAll = false;
        mSkipped.TruncateArray(0);
    }
}

bool GuidanceTask::HandleMessage(const EntityMessage &message)
{
    const auto *word = message.GetPayload<WordPayload>();
    switch (message.mId)
    {
    case MessageId::GoToGuidanceNode:
        mRoute.TruncateArray(0);
        if (word && GetGuidanceNodes().FindClassInstance(mCurrent) &&
            GetGuidanceNodes().FindClassInstance(word->mValue))
        {
            PlanRoute(word->mValue);
        }
        return true;
    case MessageId::SkipGuidanceNodes:
        if (const auto *order = message.GetPayload<SkipNodesPayload>())
        {
            SkipNodes(*order);
        }
        return true;
    case MessageId::FollowGuidanceSpline:
        if (word)
        {
            PutFirst(mPreferred, word->mValue);
        }
        return true;
    case MessageId::LeaveGuidanceNode:
        mWantsToLeave = mState == State::AtNode;
        return true;
    case MessageId::FinishGuidance:
        if (mFirstChild && mFirstChild->IsKindOf(StateMachineTask::kFamily))
        {
            DeliverTaskMessage(*mFirstChild, message);
        }
        ChangeState(State::Ended);
        return true;
    case MessageId::EnterGuidanceNode:
        if (const auto *order = message.GetPayload<GuidanceNodePayload>())
        {
            EnterNode(order->mNode, order->mPlaces != 0);
        }
        return true;
    case MessageId::ReplaceBehaviourTree:
        if (const auto *order = message.GetPayload<KeyValuePayload>())
        {
            ReplaceTree(u32(order->mValue));
        }
        return true;
    case MessageId::OfferAttractor:
        if (word && mState == State::Idle)
        {
            ChangeState(State::Approaching, word->mValue);
        }
        return true;
    case MessageId::ReleaseFromAttractor:
        if (mState == State::Approaching)
        {
            ChangeState(State::Ended);
        }
        return true;
    default:
        return false;
    }
}

// Checkpoints

void GuidanceTask::TransferFields(RecordFields &fields) const
{
    fields.Version(kVersion);
    BehaviourTask::TransferFields(fields);
    fields(mState, mWantsToLeave, mIsPutThere, mFirstNode, mCurrent, mPendingTree, mPreferred);
    fields(mSkipsNext, mSkipsAll, mSkipped, mRoute);
}

const NodeType kGuidanceTaskType{GuidanceTask::kType, nullptr, MakeTask<GuidanceTask>(), MakeTask<GuidanceTask>()};
}
