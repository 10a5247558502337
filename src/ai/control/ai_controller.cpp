#include "ai/control/ai_controller.h"

#include "ai/behaviour/node_types.h"
#include "ai/behaviour/tree_registry.h"
#include "ai/control/tick_scheduler.h"
#include "ai/tasks/task_pools.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/guidance_orders.h"
#include "game/characters/actor_attributes.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static constexpr f32 kTickPeriod = 0.1f; // seconds
static constexpr u32 kCommandTask = 6;   // follows guidance

static DynamicArray<AiController *> sControllers;

const DynamicArray<AiController *> &GetAiControllers()
{
    return sControllers;
}

AiController *FindAiControllerById(EntityId entity)
{
    for (AiController *controller : sControllers)
    {
        if (entity != kNoEntity && controller->GetHost().GetEntityId() == entity)
        {
            return controller;
        }
    }
    return nullptr;
}

static void ForgetDefinitions(BehaviourTask *task)
{
    for (; task; task = task->mNextSibling)
    {
        task->ForgetDefinition();
        ForgetDefinitions(task->mFirstChild);
    }
}

void ForgetRemovedTrees()
{
    if (!HasRemovedTrees())
    {
        return;
    }
    for (const AiController *controller : sControllers)
    {
        for (BehaviourTask *task = controller->GetTaskStackTop(); task; task = task->mNextOnStack)
        {
            ForgetDefinitions(task);
        }
    }
    FreeRemovedTrees();
}

AiController::AiController(AiHost &host) : mHost(host)
{
    sControllers.GrowAndAppend(this);
}

AiController::~AiController()
{
    for (auto &message : mPendingMessages)
    {
        ReleaseEntityMessage(message.mValue);
    }
    for (u32 i = 0; i < sControllers.GetCount(); ++i)
    {
        if (sControllers[i] == this)
        {
            sControllers.RemoveArrayElements(i);
            break;
        }
    }
}

/// Queues messages to the controller during its lifetime.
class AiController::WorkScope
{
public:
    explicit WorkScope(AiController &controller) : mController(controller) { ++mController.mBusyDepth; }
    ~WorkScope()
    {
        if (mController.mBusyDepth == 1)
        {
            mController.ProcessPendingMessages();
        }
        --mController.mBusyDepth;
    }
    WorkScope(const WorkScope &) = delete;
    WorkScope &operator=(const WorkScope &) = delete;

private:
    AiController &mController;
};

// Tasks

TaskType AiController::GetTaskType(u32 type) const
{
    const NodeType *row = FindNodeType(type);
    return row ? row->mCharacterTask : TaskType{};
}

BehaviourTask *AiController::CreateTask(u32 type)
{
    const TaskType row = GetTaskType(type);
    void *memory = row.mConstruct ? TakeTaskMemory(row.mSize) : nullptr;
    return memory ? row.mConstruct(memory, *this) : nullptr;
}

void AiController::FreeTask(BehaviourTask *task)
{
    if (task)
    {
        const u32 size = GetTaskType(task->mType).mSize;
        task->~BehaviourTask();
        GiveBackTaskMemory(task, size);
    }
}

BehaviourTask *AiController::BuildTaskTree(const BehaviourNode *node, u32 treeId, bool &ok)
{
    node = FindNodeWithTask(node);
    if (!ok || !node)
    {
        return nullptr;
    }
    BehaviourTask *task = CreateTask(node->mTaskType);
    if (!task)
    {
        ok = false;
        return nullptr;
    }
    for (const BehaviourNode *child = node->mFirstChild; child; child = child->mNextSibling)
    {
        if (BehaviourTask *below = BuildTaskTree(child, treeId, ok))
        {
            AppendChildTask(*task, *below);
        }
        if (!ok)
        {
            return task;
        }
    }
    task->SetTreeId(treeId);
    task->BindDefinition(node);
    return task;
}

void AiController::LinkOnStack(BehaviourTask &task)
{
    task.mNextOnStack = mTaskStackTop;
    mTaskStackTop = &task;
}

/// Puts the task on the stack if it has started. If not, frees it and resumes the task below, which was suspended for
/// it.
BehaviourTask *AiController::PushStartedTask(BehaviourTask *task, bool hasStarted)
{
    if (hasStarted)
    {
        LinkOnStack(*task);
        return task;
    }
    StopTaskSubtree(*task);
    FreeTask(task);
    if (mTaskStackTop)
    {
        ResumeTaskSubtree(*mTaskStackTop);
    }
    return nullptr;
}

BehaviourTask *AiController::PushTask(u32 type, bool start)
{
    BehaviourTask *task = CreateTask(type);
    if (!task)
    {
        return nullptr;
    }
    if (mTaskStackTop)
    {
        mTaskStackTop->Suspend();
    }
    return PushStartedTask(task, !start || StartTaskSubtree(*task));
}

BehaviourTask *AiController::PushTreeById(u32 treeId, bool start)
{
    const BehaviourTree *tree = FindBehaviourTree(treeId);
    bool ok = true;
    BehaviourTask *task = tree ? BuildTaskTree(tree->mRoot, treeId, ok) : nullptr;
    if (!task || !ok)
    {
        FreeTask(task);
        return nullptr;
    }
    if (mTaskStackTop)
    {
        mTaskStackTop->Suspend();
    }
    return PushStartedTask(task, !start || task->Start());
}

void AiController::PopTask()
{
    if (BehaviourTask *task = mTaskStackTop)
    {
        mTaskStackTop = task->mNextOnStack;
        StopTaskSubtree(*task);
        FreeTask(task);
    }
}

void AiController::ClearTaskStack()
{
    while (mTaskStackTop)
    {
        PopTask();
    }
}

void AiController::ReplaceTaskStackWithTree(u32 treeId)
{
    ClearTaskStack();
    PushTreeById(treeId, true);
}

void AiController::RequestEarlyTick()
{
    gControllerScheduler.RequestTickSoon(mTickHandle);
}

/// Starts or resumes the top task. Removes tasks that end at once.
void AiController::RunTaskStack()
{
    while (BehaviourTask *top = mTaskStackTop)
    {
        if (!top->HasFlag(BehaviourTask::Running))
        {
            if (top->Start() && !top->HasFlag(BehaviourTask::Done))
            {
                return;
            }
        }
        else if (!top->HasFlag(BehaviourTask::Suspended))
        {
            return;
        }
        else
        {
            ResumeTaskSubtree(*top);
            if (!top->HasFlag(BehaviourTask::Done))
            {
                return;
            }
        }
        PopTask();
    }
}

template <class Run>
void AiController::RunTop(Run run)
{
    const WorkScope scope(*this);
    RunTaskStack();
    if (!mTaskStackTop)
    {
        return;
    }
    SetFlag(IsWorking, true);
    run(*mTaskStackTop);
    if (mTaskStackTop && mTaskStackTop->HasFlag(BehaviourTask::Done))
    {
        PopTask();
        RunTaskStack();
    }
    SetFlag(IsWorking, false);
}

void AiController::Think(f32 step)
{
    if (HasFlag(Paused) || !HasFlag(Active))
    {
        return;
    }
    SetFlag(HasThought, true);
    for (i32 &request : mRequests)
    {
        request = 0;
    }
    if (mHost.IsEntityValid())
    {
        if (mIsFresh)
        {
            mIsFresh = false;
            OnFrame();
        }
        RunTop([step](BehaviourTask &top) { ThinkTaskTree(top, step); });
    }
}

void AiController::Tick(f32 step)
{
    if (!HasFlag(Paused) && HasFlag(Active) && mHost.IsEntityValid())
    {
        RunTop([step](BehaviourTask &top) { top.Tick(step); });
    }
}

void AiController::OnFrame()
{
    for (BehaviourTask *task = mTaskStackTop; task; task = task->mNextOnStack)
    {
        FrameTaskTree(*task);
    }
    if (mAnimation.mStartTime != AiAnimation{}.mStartTime)
    {
        PostAnimationMessage();
    }
}

// Lifetime

void AiController::Shutdown()
{
    if (HasFlag(Active))
    {
        SetFlag(Active, false);
        OnDeactivate();
    }
    UnscheduleTick();
    ClearTaskStack();
}

u32 AiController::GetTreeId() const
{
    if (mTreeIdOverride != 0)
    {
        return mTreeIdOverride;
    }
    const BlueprintRef blueprint = mHost.GetBlueprintRef();
    return GetBlueprintInt(FindBlueprint(blueprint.mCategory, blueprint.mName), ActorAttribute::kBehaviourTree, 0);
}

void AiController::StartBehaviourTree()
{
    PushTreeById(GetTreeId(), false);
}

void AiController::OnActivate()
{
    mIsFresh = true;
    StartTree();
    ScheduleTick();
}

void AiController::OnDeactivate()
{
    UnscheduleTick();
    ClearTaskStack();
}

void AiController::OnPause()
{
    if (mTaskStackTop)
    {
        mTaskStackTop->Suspend();
    }
    UnscheduleTick();
}

void AiController::OnUnpause()
{
    ScheduleTick();
    if (mTaskStackTop)
    {
        ResumeTaskSubtree(*mTaskStackTop);
    }
}

void AiController::ScheduleTick()
{
    if (mTickHandle == -1)
    {
        const auto tick = [](void *controller, f32 step) { static_cast<AiController *>(controller)->Tick(step); };
        mTickHandle = gControllerScheduler.RegisterTick(kTickPeriod, {tick, this});
    }
    SetFlag(Ticks, true);
}

void AiController::UnscheduleTick()
{
    SetFlag(Ticks, false);
    gControllerScheduler.UnregisterTick(mTickHandle);
    mTickHandle = -1;
}

// Messages

void AiController::QueueMessageCopy(const EntityMessage &message)
{
    if (mBusyDepth == 0)
    {
        HandleMessage(message);
    }
    else if (EntityMessage *copy = CloneEntityMessage(message))
    {
        if (!mPendingMessages.ListPushBack(copy))
        {
            ReleaseEntityMessage(copy);
        }
    }
}

void AiController::ProcessPendingMessages()
{
    while (auto *oldest = mPendingMessages.GetHead())
    {
        EntityMessage *message = oldest->mValue;
        mPendingMessages.RemoveListNode(oldest);
        HandleMessage(*message);
        ReleaseEntityMessage(message);
    }
}

bool AiController::DeliverMessage(const EntityMessage &message)
{
    if (!mTaskStackTop)
    {
        return false;
    }
    const WorkScope scope(*this);
    return DeliverTaskMessage(*mTaskStackTop, message);
}

void AiController::SetPaused(const EntityMessage &message)
{
    struct PausePayload
    {
        u32 mUnused;
        u8 mIsPaused;
    };
    const auto *payload = message.GetPayload<PausePayload>();
    if (!HasFlag(Active) || !payload || (payload->mIsPaused != 0) == HasFlag(Paused))
    {
        return;
    }
    const bool isPaused = payload->mIsPaused != 0;
    isPaused ? OnPause() : OnUnpause();
    SetFlag(Paused, isPaused);
}

/// Handles MessageId::ReplaceBehaviourTree.
bool AiController::HandleTreeMessage(const EntityMessage &message)
{
    if (IsBusy())
    {
        return DeliverMessage(message);
    }
    const auto *payload = message.GetPayload<KeyValuePayload>();
    if (!HasFlag(Active) || !payload)
    {
        return false;
    }
    if (payload->mKey == 1)
    {
        ClearTaskStack();
    }
    if (payload->mKey <= 1)
    {
        PushTreeById(payload->mValue, true);
    }
    return true;
}

bool AiController::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::Activate:
        if (!HasFlag(Active))
        {
            OnActivate();
            SetFlag(Active, true);
        }
        return true;
    case MessageId::Deactivate:
        if (HasFlag(Active))
        {
            SetFlag(Active, false);
            OnDeactivate();
        }
        return true;
    case MessageId::PauseAi:
        SetPaused(message);
        return true;
    case MessageId::EnterGuidanceNode:
    {
        if (!HasFlag(Active))
        {
            return true;
        }
        const auto *payload = message.GetPayload<GuidanceNodePayload>();
        if (!IsBusy() || (payload && payload->mReplaces))
        {
            PushTask(kCommandTask, true);
        }
        return DeliverMessage(message);
    }
    case MessageId::OfferAttractor:
        if (!HasFlag(Active) || IsBusy())
        {
            return true;
        }
        PushTask(kCommandTask, true);
        return DeliverMessage(message);
    case MessageId::ReplaceBehaviourTree:
        return HandleTreeMessage(message);
    default:
    {
        // Only agents under guidance have a use for these.
        const bool isForFollower = IsGuidanceOrder(message.mId) || message.mId == MessageId::ReleaseFromAttractor;
        return (isForFollower && !IsBusy()) || DeliverMessage(message);
    }
    }
}

// Decorators above a task

BehaviourTask *FindParentTaskOfType(BehaviourTask &task, u32 type)
{
    BehaviourTask *parent = task.mParent;
    while (parent && parent->mType != type)
    {
        parent = parent->mParent;
    }
    return parent;
}

const BehaviourNode *GetTaskValue811(BehaviourTask &task)
{
    BehaviourTask *decorator = FindParentTaskOfType(task, 811);
    return decorator ? &decorator->GetDefinition() : nullptr;
}
}
