#pragma once

// Triggers when enough players have looked at a point for long enough. Each machine checks the views of its own players
// and reports how many are looking.

#include "core/containers/dynamic_array.h"
#include "entity/core/client_object.h"
#include "entity/core/trigger_base.h"

namespace Kovra
{
struct RenderView;

/// Settings for the client half, in the format in which they are sent.
struct LookAtSettings
{
    enum Flags : u32
    {
        TestsScreen = 1,  // tests the position on screen instead of the angle
        TestsSight = 2,   // walls block the view
        CountsOthers = 4, // counts the players who aren't looking
        Zooms = 8,        // a zoomed view sees proportionally further
    };
    enum Players : u32
    {
        AllPlayers = 1, // any odd number
        OnePlayer = 4,
    };

    f32 mFar = 10; // metres from the camera
    f32 mNear = 0;
    f32 mLeast = 0.866f; // minimum cosine of the view angle, or the screen margin in which the point doesn't count
    f32 mMost = 1;       // maximum cosine, or the size of the screen centre in which the point doesn't count
    f32 mFacing = 1;     // minimum cosine between mDirection and the direction to the camera; 1: any
    u32 mPlayers = AllPlayers;
    u32 mPlayer = 0; // with OnePlayer
    Vector3 mPosition;
    Vector3 mDirection;
    u32 mFlags = Zooms;

    bool IsWatched() const { return (mPlayers & 1) || mPlayers == OnePlayer; }
};
static_assert(sizeof(LookAtSettings) == 56);

/// Tests angle, distance and facing, but not whether the view is blocked.
bool IsLookedAt(const LookAtSettings &point, const RenderView &view);

class LookAtTrigger : public TriggerBase
{
public:
    static constexpr u16 kClass = 35;
    enum Flags : u32
    {
        TestsScreen = 1,
        TestsSight = 2,
        RestartsLook = 4, // restarts the time when somebody looks away
        Zooms = 8,
        Triggered = 16,
        CountsOthers = 32,
        DisabledWhenUntriggered = 64,
    };

    explicit LookAtTrigger(EntityId id);

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void TransferFields(RecordFields &fields) const override;
    bool MirrorsStateToClient() const override { return true; }
    void ReplicateState(EntityId player, bool reliable) override;
    bool IsTriggered() const override { return (mFlags & Triggered) != 0; }

    f32 mFar = 10;
    f32 mNear = 0;
    f32 mLeastCosine = 0.866f;
    f32 mMostCosine = 1;
    f32 mScreenMargin = 0;
    f32 mScreenMiddle = 0;
    f32 mLookTime = 0; // seconds
    f32 mFacing = 1;
    u32 mPlayers = LookAtSettings::AllPlayers;
    u32 mPlayer = 0;
    u32 mWantedViews = 1;
    Vector3 mPosition;
    Vector3 mDirection;
    u32 mFlags = RestartsLook | Zooms;

protected:
    bool ShouldTrigger() override;
    bool ShouldUntrigger() override;
    void OnActivateTrigger() override;
    void OnDeactivate() override;
    void OnUntrigger() override;

private:
    LookAtSettings GetSettings() const;
    bool IsLookedAtLongEnough() const { return mViews >= mWantedViews && mTimeLeft <= 0; }

    f32 mTimeLeft = 0;
    f32 mNextSample; // seconds
    u32 mViews = 0;
    /// The number of players on a machine who are looking.
    struct Report
    {
        EntityId mPlayer = kNoEntity; // the machine's first player
        i32 mLookers = 0;
    };
    i32 CountLookers() const;

    DynamicArray<Report> mReports;
};

class LookAtTriggerClient : public ClientObject
{
public:
    explicit LookAtTriggerClient(EntityId id);

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;

private:
    i32 CountLookers() const;

    LookAtSettings mSettings;
    bool mHasSettings = false;
    i32 mLookers = 0;
    f32 mNextTest = 0; // seconds
};
}
