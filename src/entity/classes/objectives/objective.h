#pragma once

// What the player has to do. The level's logic readies, completes, fails or skips an objective by messages. One with a
// target counts, and completes when it has come so far; one with a clock completes or fails when that has run out.
//
// An objective that isn't ready yet counts, too, but doesn't complete, not even once it is ready. If players can do what
// it asks too early, keep the trigger that counts switched off until then.
//
// Its client half keeps what the HUD shows. Markers (objective_marker.h) say where to go.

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

/// What both halves know.
struct ObjectiveContent
{
    ObjectiveState mState = ObjectiveState::Ready;
    NameHash mText = 0;
    NameHash mTextTable = 0x3FA06E5A; // "Objectives"
    u32 mNumber = 0;                  // its place among the others
    u32 mCount = 0;
    u32 mTarget = 0; // 0: it doesn't count
    f32 mTimeLimit = 0;
    DynamicArray<EntityId> mMarkers;
    bool mStoredFlag = false;  // travels with the record
    bool mIsSecondary = false; // shown, but not in bright letters
    bool mIsShown = true;
    bool mIsUnlisted = false; // never in the list of the HUD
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

    /// Links that fire while the clock runs.
    struct TimerEvent
    {
        enum Flags : u16
        {
            AtRemainingTime = 2, // else that has passed
        };

        u32 mUnused = 0;
        f32 mTime = 0;
        u16 mLinkSet = kNoLinkSet;
        u16 mFlags = 1;
    };

    explicit Objective(EntityId id);
    ~Objective() override;

    /// Only from where it is: what is over stays so.
    void SetObjectiveState(ObjectiveState state);
    bool IsTimerRunning() const { return mIsTimerRunning; }
    f32 GetTimeLeft() const { return mTimeLeft; }

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void OnActivated() override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
    bool IsSaved() const override { return true; }
    void ReplicateState(EntityId player, bool reliable) override;
    void SendState() override;

    ObjectiveContent mContent;
    bool mCompletesOnExpiry = false; // else it fails
    f32 mRate = 1;                   // of its clock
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
    /// Seconds, never below 0.
    f32 GetTimeLeft() const;
    /// Of those, or kNoEntity.
    EntityId GetChosenMarker() const { return mChosenMarker; }

    /// It has just been made.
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
/// What the HUD lists, by their numbers; of equal ones the newest first.
Span<ObjectiveClient *const> GetObjectiveList();

/// What the game does with objectives. Each owner enters its functions at start-up; null: nobody.
struct ObjectiveHooks
{
    /// isNew: it has just come to this machine.
    void (*mChanged)(const ObjectiveClient &objective, bool isNew, ObjectiveState before, u32 countBefore);
    void (*mTimerSwitched)(const ObjectiveClient &objective, bool isRunning);
    /// Where this machine's player is. False when he is nowhere.
    bool (*mGetPlayerPosition)(Vector3 &outPosition);
};
extern ObjectiveHooks gObjectiveHooks;
}
