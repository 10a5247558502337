#pragma once

// Triggers when enough players have looked at a point for long enough. Each machine watches the views of its own
// players and reports how many look.

#include "core/containers/dynamic_array.h"
#include "entity/core/client_object.h"
#include "entity/core/trigger_base.h"

namespace Kovra
{
struct RenderView;

/// What the client half is told, as it is sent.
struct LookAtSettings
{
    enum Flags : u32
    {
        TestsScreen = 1,  // where on the picture it is, instead of the angle
        TestsSight = 2,   // walls hide it
        CountsOthers = 4, // those who don't look
        Zooms = 8,        // a narrow view sees as much further
    };
    enum Players : u32
    {
        AllPlayers = 1, // any odd number
        OnePlayer = 4,
    };

    f32 mFar = 10; // metres from the camera
    f32 mNear = 0;
    f32 mLeast = 0.866f; // cosine of the angle, or the margin of the picture in which it doesn't count
    f32 mMost = 1;       // the same, or the size of the middle in which it doesn't
    f32 mFacing = 1;     // least cosine between its own direction and that to the camera; 1: it has none
    u32 mPlayers = AllPlayers;
    u32 mPlayer = 0; // with OnePlayer
    Vector3 mPosition;
    Vector3 mDirection;
    u32 mFlags = Zooms;

    bool IsWatched() const { return (mPlayers & 1) || mPlayers == OnePlayer; }
};
static_assert(sizeof(LookAtSettings) == 56);

/// By angle, distance and facing; not whether something is in the way.
bool IsLookedAt(const LookAtSettings &point, const RenderView &view);

class LookAtTrigger : public TriggerBase
{
public:
    static constexpr u16 kClass = 35;
    enum Flags : u32
    {
        TestsScreen = 1,
        TestsSight = 2,
        RestartsLook = 4, // when somebody looks away
        Zooms = 8,
        Triggered = 16,
        CountsOthers = 32,
        DisabledWhenUntriggered = 64,
    };

    explicit LookAtTrigger(EntityId id);

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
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
    /// How many of a machine's players look.
    struct Report
    {
        EntityId mPlayer = kNoEntity; // its first one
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
