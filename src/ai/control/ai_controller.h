#pragma once

// The mind of an agent: a stack of task trees, of which the one on top runs, and what they may ask of the body.
//
//     AiController -> CharacterAiController
//                     VehicleAiController
//
// An object creates it through gObjectHooks.mCreateAi; MessageId::Activate starts the tree that its blueprint names.
// UpdateAiSystem calls Think each frame and Tick ten times a second. Messages that arrive meanwhile are handled
// afterwards, in their order. Main thread.

#include "ai/control/ai_host.h"
#include "ai/tasks/behaviour_task.h"
#include "core/containers/node_list.h"
#include "entity/messages/message_ids.h"
#include "game/objects/object_hooks.h"

namespace Kovra
{
class NavigationRoute;
enum class SpeedClass : i32;
struct NavQueryFilter;
struct NearbyBody;
struct NavRoutePolicy;

/// Who asks for a movement, and whether he insists. The rules for who goes first are CanChangeMode's.
struct HostRequest
{
    bool mIsForced = false;
    i32 mKind = 0;
};

class AiController : public ObjectAi
{
public:
    enum Flags : u32 // stored
    {
        IsWorking = 0x1, // the stack runs right now
        Paused = 0x2,
        Active = 0x4,
        Ticks = 0x8,
        StartsCommands = 0x10, // for the task that follows guidance
        HasThought = 0x20,     // in this frame
        SavesStack = 0x40,
    };

    /// The host outlives it.
    explicit AiController(AiHost &host);
    /// After Shutdown.
    ~AiController() override;
    AiController(const AiController &) = delete;
    AiController &operator=(const AiController &) = delete;

    /// Before its first message.
    virtual void Initialise() {}
    /// Before the first thought after a spawn or a load, when everybody else is there too.
    virtual void OnFrame();
    virtual void Shutdown();
    virtual void Think(f32 step);
    virtual void AfterThink();
    virtual void Tick(f32 step);
    void ApplyBlueprint(const Blueprint &blueprint) override;
    virtual void ApplyBlueprintFirst(const Blueprint &) {}
    virtual void ApplyBlueprintSecond(const Blueprint &) {}
    virtual void Load(Stream &stream);
    virtual void Save(Stream &stream) const;

    // Its own variables.
    virtual VariableSet *FindScope(NameHash /*id*/) { return nullptr; }
    virtual bool GetVariable(const VariableRefValue &, TypedValue &) { return false; }
    virtual bool SetVariable(const VariableRefValue &, const TypedValue &) { return false; }

    /// Seen now, or in the last seconds.
    virtual bool IsTargetKnown(EntityId /*entity*/, f32 /*seconds*/) { return false; }
    /// Whom it deals with, or kNoEntity.
    virtual EntityId GetCurrentTargetId() const { return kNoEntity; }

    /// Somebody that it should deal with.
    virtual bool HasThreat() { return false; }
    /// Seconds between two bursts, from and to.
    virtual Vector2 GetBurstPause(EntityId /*target*/) const { return {1, 2}; }

    // The body. Requests of one frame compete: see CanChangeMode.
    virtual Vector3 GetHostPosition(NameHash bone = 0) { return mHost.GetPosition(bone); }
    virtual bool MoveHostTo(const Vector3 &target, bool isForced) { return mHost.MoveTo(target, isForced); }
    virtual Vector3 GetHostAimDirection() { return {}; }
    virtual void RequestAimDirection(const Vector3 & /*direction*/, HostRequest) {}
    virtual void RequestAimAt(const Vector3 & /*point*/, HostRequest) {}
    virtual Vector3 GetHostVelocity() { return mHost.GetVelocity(); }
    /// For a character: where it walks to.
    virtual void RequestVelocity(const Vector3 &velocity, HostRequest request);
    /// How fast a character goes there: a SpeedClass. It begins to walk, and stands when it wants no velocity.
    virtual void RequestGait(SpeedClass) {}
    virtual Matrix3 GetHostOrientation() { return mHost.GetOrientation(); }
    virtual void RequestFacing(const Vector3 &direction, HostRequest request);
    virtual void RequestOrientation(const Matrix3 &orientation, HostRequest request);
    virtual void SetHostTransform(const Vector3 &position, const Matrix3 &orientation, bool notify);
    virtual void PushHostState(HostState state);
    virtual void PopHostState();
    virtual void OnHostStateChanged(HostState state) { mHost.SetState(state); }
    /// How far ahead it looks while it walks, in metres.
    virtual f32 GetLocomotionScale();
    virtual bool CanChangeMode(i32 current, i32 requested) const;

    // Ways through the level.
    /// Those that it may have to get round. Nobody for a controller that doesn't look.
    virtual Span<const NearbyBody> GetNearbyBodies() const { return {}; }
    virtual const NavRoutePolicy &GetSquadRecord();
    virtual NavQueryFilter &GetHostRecord();

    /// 0: none.
    virtual u32 GetTreeId() const;
    virtual void StartTree() { StartBehaviourTree(); }
    virtual void OnActivate();
    virtual void OnDeactivate();
    virtual void OnPause();
    virtual void OnUnpause();
    virtual void ScheduleTick();
    virtual void UnscheduleTick();
    /// False: nobody wanted it.
    virtual bool HandleMessage(const EntityMessage &message);

    /// The task with this number for this kind of agent; without size when there is none.
    virtual TaskType GetTaskType(u32 type) const;

    /// Follows guidance: most orders then go to the tasks.
    bool IsBusy() const { return mCommandTaskCount != 0; }

    // Tasks. A null result: no such task or tree, no memory, or it refused to start.
    BehaviourTask *CreateTask(u32 type);
    /// With all below it. Null is fine.
    void FreeTask(BehaviourTask *task);
    /// A false `ok` comes with a part of the tree, which the caller frees.
    BehaviourTask *BuildTaskTree(const BehaviourNode *node, u32 treeId, bool &ok);
    BehaviourTask *PushTask(u32 type, bool start);
    BehaviourTask *PushTreeById(u32 treeId, bool start);
    void PopTask();
    void ClearTaskStack();
    void ReplaceTaskStackWithTree(u32 treeId);
    BehaviourTask *GetTaskStackTop() const { return mTaskStackTop; }
    /// Its tasks tick soon.
    void RequestEarlyTick();

    /// template -1: none any more. A point whose x is 1e30 stands for where the animation will lead it.
    void RequestAiAnimation(i32 animTemplate, bool flag, const Vector3 &point, const Quaternion &orientation);
    const AiAnimation &GetAnimation() const { return mAnimation; }

    // As its object sees it.
    void Start() final { Initialise(); }
    void Stop() final { Shutdown(); }
    bool IsRunning() const final { return (mFlags & Active) != 0; }
    void QueueMessageCopy(const EntityMessage &message) final;
    void TellAnimationTo(EntityId player) final;
    void Read(Stream &stream) final { Load(stream); }
    void Write(Stream &stream) const final { Save(stream); }

    AiHost &GetHost() const { return mHost; }
    u32 GetFlags() const { return mFlags; }
    bool HasFlag(Flags flag) const { return (mFlags & flag) != 0; }

    u8 mCommandTaskCount = 0; // kept by the tasks that follow guidance
    u32 mTreeIdOverride = 0;

protected:
    enum class Channel : u8
    {
        Aim,
        Movement,
        Orientation,
        Count,
    };
    /// True: it is the channel's request from now on.
    bool AcceptRequest(Channel channel, HostRequest request);
    void SetChannel(Channel channel, i32 kind) { mRequests[u32(channel)] = kind; }

    void StartBehaviourTree();
    void SetFlag(Flags flag, bool isSet) { mFlags = isSet ? mFlags | flag : mFlags & ~flag; }

    i32 mTickHandle = -1;
    DynamicArray<HostState> mSavedHostStates;

private:
    enum class AnimationRequest : u8
    {
        None,
        Play,
        Clear,
    };
    class WorkScope;

    template <class Run>
    void RunTop(Run run);
    void RunTaskStack();
    bool ReadTaskStack(Stream &stream);
    void ProcessPendingMessages();
    bool DeliverMessage(const EntityMessage &message);
    bool HandleTreeMessage(const EntityMessage &message);
    void SetPaused(const EntityMessage &message);
    BehaviourTask *PushStartedTask(BehaviourTask *task, bool hasStarted);
    void LinkOnStack(BehaviourTask &task);
    void ApplyAnimation(const AiAnimation &animation);
    EntityMessage *MakeAnimationMessage();
    void PostAnimationMessage();

    AiHost &mHost;
    BehaviourTask *mTaskStackTop = nullptr;
    u32 mFlags = StartsCommands | SavesStack;
    NodeList<EntityMessage *> mPendingMessages; // oldest first
    i32 mRequests[u32(Channel::Count)] = {};
    AiAnimation mAnimation;
    AiAnimation mWantedAnimation;
    AnimationRequest mAnimationRequest = AnimationRequest::None;
    u32 mBusyDepth = 0;
    bool mIsFresh = true; // spawned or loaded: OnFrame is still to come
};

/// All there are, in order of creation. Whoever calls into them holds an index, not a pointer: they come and go.
const DynamicArray<AiController *> &GetAiControllers();
/// Null when there is none.
AiController *FindAiControllerById(EntityId entity);
/// Between two thoughts: whoever follows a tree that was removed does without it from now on.
void ForgetRemovedTrees();

/// The nearest one above it. Null when there is none.
BehaviourTask *FindParentTaskOfType(BehaviourTask &task, u32 type);
/// The decorator that chooses the kinds of routes for walks below it. Null without one.
const BehaviourNode *GetTaskValue811(BehaviourTask &task);
/// How urgent a walk is: 0 without a decorator that says so, else 0 to 1.
f32 GetTaskValue812(BehaviourTask &task);
}
