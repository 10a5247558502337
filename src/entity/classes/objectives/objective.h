#pragma once

// A task for the players. The level's logic readies, completes, fails or skips an objective by messages. An objective
// with a target count completes when the count is reached; one with a timer completes or fails when the time is up.
//
// Objectives that aren't ready yet also count, but don't complete, not even when they become ready. If players can do
// the task too early, keep the trigger that counts switched off until then.
//
// The client half holds what the HUD shows. Markers (objective_marker.h) show where to go.

#include "core/containers/dynamic_array.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"

namespace Kovra
{
class ObjectiveMarkerClient;
template <class T>
class ClassInstanceTable;

/// Stored and sent numbers.
enum class ObjectiveState : u32
{
    NotReady,
    Ready,
    Completed,
    Failed,
    Skipped,
};

/// Data that both halves have.
struct ObjectiveContent
{
    /// As the client halves get it.
    void TransferFields(RecordFields &fields) const;

    ObjectiveState mState = ObjectiveState::Ready;
    NameHash mText = 0;
    NameHash mTextTable = 0x3FA06E5A; // "Objectives"
    u32 mNumber = 0;                  // order in the list
    u32 mCount = 0;
    u32 mTarget = 0; // 0: doesn't count
    f32 mTimeLimit = 0;
    DynamicArray<EntityId> mMarkers;
    bool mStoredFlag = false;  // preserved in the record
    bool mIsSecondary = false; // shown, but dimmed
    bool mIsShown = true;
    bool mIsUnlisted = false; // never in the HUD's list
};

class Objective : public BaseEntity
{
public:
    static constexpr u16 kClass = 79;

    enum Event : u16
    {
        EventCompleted = 13,
        EventFailed = 14,
    };

    /// Links that fire while the timer runs.
    struct TimerEvent
    {
        enum Flags : u16
        {
            AtRemainingTime = 2, // otherwise mTime is the elapsed time
        };

        u32 mUnused = 0;
        f32 mTime = 0;
        u16 mLinkSet = kNoLinkSet;
        u16 mFlags = 1;
    };

    explicit Objective(EntityId id);
    ~Objective() override;

    /// Does nothing if the objective is already over, or if it can't go from its current state to the new one.
    void SetObjectiveState(ObjectiveState state);
    bool IsTimerRunning() const { return mIsTimerRunning; }
    f32 GetTimeLeft() const { return mTimeLeft; }

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void OnActivated() override;
    void TransferFields(RecordFields &fields) const override;
    bool IsSaved() const override { return true; }
    void ReplicateState(EntityId player, bool reliable) override;
    void SendState() override;

    ObjectiveContent mContent;
    bool mCompletesOnExpiry = false; // otherwise it fails
    f32 mRate = 1;                   // speed of the timer
    DynamicArray<TimerEvent> mTimerEvents;

private:
    void BeginTimer();
    void AddTime(f32 seconds);
    void IncrementCounter();
    void ComputeEndTime();
    void FireTimerEvents(f32 before);

    f32 mTimeLeft = 0;
    f32 mEndTime = 0; // game clock
    f32 mEffectiveRate = 1;
    bool mIsTimerRunning = false;
};

class ObjectiveClient : public ClientObject
{
public:
    explicit ObjectiveClient(EntityId id);
    ~ObjectiveClient() override;

    const ObjectiveContent &GetContent() const { return mContent; }
    bool IsTimerRunning() const { return mIsTimerRunning; }
    /// Returns seconds, never below 0.
    f32 GetTimeLeft() const;
    /// Returns the farthest marker whose volume the player is in, or kNoEntity.
    EntityId GetChosenMarker() const { return mChosenMarker; }

    /// Called when the client half has just been created.
    void Show();

    bool HandleMessage(const EntityMessage &message) override;
    void Activate() override;
    void Deactivate() override;
    void Update() override;

private:
    void ReadCreationData(Stream &stream);
    void ApplyState(const EntityMessage &message);
    void RefreshLists();

    ObjectiveContent mContent;
    EntityId mChosenMarker = kNoEntity;
    f32 mEndTime = 0;
    f32 mEffectiveRate = 1;
    bool mIsTimerRunning = false;
    bool mHasMarkerVolume = false;
    bool mIsMade = false;
};

const ClassInstanceTable<Objective> &GetObjectives();
const ClassInstanceTable<ObjectiveClient> &GetObjectiveClients();
/// The objectives that the HUD lists, by number. Those with the same number are sorted from newest to oldest.
Span<ObjectiveClient *const> GetObjectiveList();

/// Callbacks into the game. Each owner sets its functions at start-up; null if there is none.
struct ObjectiveHooks
{
    /// isNew: the objective has just been created on this machine.
    void (*mChanged)(const ObjectiveClient &objective, bool isNew, ObjectiveState before, u32 countBefore);
    void (*mTimerSwitched)(const ObjectiveClient &objective, bool isRunning);
    /// Gets the position of this machine's player. Returns false if he has none.
    bool (*mGetPlayerPosition)(Vector3 &outPosition);
};
extern ObjectiveHooks gObjectiveHooks;
}
