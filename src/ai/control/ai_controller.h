#pragma once

// The AI of an agent: a stack of task trees, of which the top one runs, and the requests that they may make to the
// body.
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

/// The source of a request for movement, and whether it is forced. CanChangeMode decides which source has priority.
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

    /// The host must outlive the controller.
    explicit AiController(AiHost &host);
    /// Call Shutdown first.
    ~AiController() override;
    AiController(const AiController &) = delete;
    AiController &operator=(const AiController &) = delete;

    /// Called before its first message.
    virtual void Initialise() {}
    /// Called before the first Think after a spawn or a load, when all other entities exist.
    virtual void OnFrame();
    virtual void Shutdown();
    virtual void Think(f32 step);
    virtual void AfterThink();
    virtual void Tick(f32 step);
    void TransferFields(RecordFields &fields) const override;

    // Its own variables.
    virtual VariableSet *FindScope(NameHash /*id*/) { return nullptr; }
    virtual bool GetVariable(const VariableRefValue &, TypedValue &) { return false; }
    virtual bool SetVariable(const VariableRefValue &, const TypedValue &) { return false; }

    /// Returns true if it sees the entity, or has seen it within these seconds.
    virtual bool IsTargetKnown(EntityId /*entity*/, f32 /*seconds*/) { return false; }
    /// Returns whom it deals with, or kNoEntity.
    virtual EntityId GetCurrentTargetId() const { return kNoEntity; }

    /// Returns true if there is somebody that it should deal with.
    virtual bool HasThreat() { return false; }
    /// Returns the shortest and the longest pause between two bursts, in seconds.
    virtual Vector2 GetBurstPause(EntityId /*target*/) const { return {1, 2}; }

    // The body. Requests of one frame compete: see CanChangeMode.
    virtual Vector3 GetHostPosition(NameHash bone = 0) { return mHost.GetPosition(bone); }
    virtual bool MoveHostTo(const Vector3 &target, bool isForced) { return mHost.MoveTo(target, isForced); }
    virtual Vector3 GetHostAimDirection() { return {}; }
    virtual void RequestAimDirection(const Vector3 & /*direction*/, HostRequest) {}
    virtual void RequestAimAt(const Vector3 & /*point*/, HostRequest) {}
    virtual Vector3 GetHostVelocity() { return mHost.GetVelocity(); }
    /// Characters take only the direction.
    virtual void RequestVelocity(const Vector3 &velocity, HostRequest request);
    /// Sets how fast a character walks. Without it he starts slowly; a velocity of 0 stops him.
    virtual void RequestGait(SpeedClass) {}
    virtual Matrix3 GetHostOrientation() { return mHost.GetOrientation(); }
    virtual void RequestFacing(const Vector3 &direction, HostRequest request);
    virtual void RequestOrientation(const Matrix3 &orientation, HostRequest request);
    virtual void SetHostTransform(const Vector3 &position, const Matrix3 &orientation, bool notify);
    virtual void PushHostState(HostState state);
    virtual void PopHostState();
    virtual void OnHostStateChanged(HostState state) { mHost.SetState(state); }
    /// Returns how far ahead it looks while it walks, in metres.
    virtual f32 GetLocomotionScale();
    virtual bool CanChangeMode(i32 current, i32 requested) const;

    // Navigation.
    /// Returns the bodies that it may have to avoid. Empty for controllers that don't look for them.
    virtual Span<const NearbyBody> GetNearbyBodies() const { return {}; }
    virtual NavQueryFilter &GetHostRecord();

    /// Returns 0 if it has none.
    virtual u32 GetTreeId() const;
    virtual void StartTree() { StartBehaviourTree(); }
    virtual void OnActivate();
    virtual void OnDeactivate();
    virtual void OnPause();
    virtual void OnUnpause();
    virtual void ScheduleTick();
    virtual void UnscheduleTick();
    /// Returns false if the message was not handled.
    virtual bool HandleMessage(const EntityMessage &message);

    /// Returns the task with this number for this kind of agent; its size is 0 if there is none.
    virtual TaskType GetTaskType(u32 type) const;

    /// Returns true while it follows guidance. Most orders then go to the tasks.
    bool IsBusy() const { return mCommandTaskCount != 0; }

    // Tasks. These return null if there is no such task or tree, if out of memory, or if it refused to start.
    BehaviourTask *CreateTask(u32 type);
    /// Frees the task and all below it. Accepts null.
    void FreeTask(BehaviourTask *task);
    /// If `ok` becomes false, the result is only a part of the tree, which the caller must free.
    BehaviourTask *BuildTaskTree(const BehaviourNode *node, u32 treeId, bool &ok);
    BehaviourTask *PushTask(u32 type, bool start);
    BehaviourTask *PushTreeById(u32 treeId, bool start);
    void PopTask();
    void ClearTaskStack();
    void ReplaceTaskStackWithTree(u32 treeId);
    BehaviourTask *GetTaskStackTop() const { return mTaskStackTop; }
    /// Makes its tasks tick soon.
    void RequestEarlyTick();

    /// animTemplate: -1 ends the animation. A point whose x is 1e30 stands for where the animation will lead the agent.
    void RequestAiAnimation(i32 animTemplate, bool flag, const Vector3 &point, const Quaternion &orientation);
    /// Ends this animation if it plays or is about to begin.
    void EndAiAnimation(i32 animTemplate);
    const AiAnimation &GetAnimation() const { return mAnimation; }
    /// Seconds left of its animation. Returns 0 if there is none.
    f32 GetAnimationTimeLeft() const;

    // The interface for its object.
    void Start() final { Initialise(); }
    void Stop() final { Shutdown(); }
    bool IsRunning() const final { return (mFlags & Active) != 0; }
    void QueueMessageCopy(const EntityMessage &message) final;
    void TellAnimationTo(EntityId player) final;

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
    /// Returns true if the request now holds the channel.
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
    void TransferTaskStack(RecordFields &fields) const;
    void RestartTree();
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

/// Returns all controllers, in order of creation. Iterate by index: calls may create or delete controllers.
const DynamicArray<AiController *> &GetAiControllers();
/// Returns null if there is none.
AiController *FindAiControllerById(EntityId entity);
/// Detaches all tasks from removed trees and frees these. Call it between two Thinks.
void ForgetRemovedTrees();

/// Returns the nearest task of this type above it, or null.
BehaviourTask *FindParentTaskOfType(BehaviourTask &task, u32 type);
/// Returns the decorator that chooses the routes for the walks below it, or null.
const BehaviourNode *GetTaskValue811(BehaviourTask &task);
/// Returns how urgent a walk is, 0 to 1. 0 if no decorator sets it.
f32 GetTaskValue812(BehaviourTask &task);
}
