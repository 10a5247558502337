#pragma once

// Periodic work within a budget of real time for each frame. The callback that is due first runs first; those that no
// longer fit wait for the next frame. Main thread.

#include "core/containers/dynamic_array.h"

namespace Kovra
{
struct TickCallback
{
    void (*mCall)(void *object, f32 step) = nullptr;
    void *mObject = nullptr;
};

/// The times that an update uses.
struct TickClock
{
    f32 mFrameTime = 0;             // seconds of the game, at the frame's start
    f32 mScale = 1;                 // 0 while the game is paused
    f32 (*mGetElapsed)() = nullptr; // seconds of real time since the frame's start
};
/// Returns the frame timer's clock.
TickClock GetTickClock();

class TickScheduler
{
public:
    /// budget: seconds for each frame.
    explicit TickScheduler(f32 budget = 0.002f) : mBudget(budget) {}

    /// Returns a handle, or -1 if the period is negative or if out of memory. The first call comes at a random time
    /// within one period.
    i32 RegisterTick(f32 period, TickCallback callback);
    /// Callbacks may unregister themselves and others; these aren't called again.
    void UnregisterTick(i32 handle);
    /// Runs it in the next update, even if it isn't due yet. Ignores -1.
    void RequestTickSoon(i32 handle);
    void UpdateTickScheduler(const TickClock &clock = GetTickClock());
    /// Restarts the timing for a new level. Callbacks stay registered.
    void ResetTickScheduler();

    u32 GetCount() const { return mEntries.GetCount(); }

    f32 mBudget;

private:
    struct Entry
    {
        i32 mHandle;
        TickCallback mCallback;
        f32 mPeriod;
        f32 mLastRun; // below 0: never
        f32 mNextRun;
        f32 mAverageCost; // seconds
        u32 mRunCount;
        bool mHasRun;    // in this update
        bool mIsRemoved; // removed at the end of this update
    };

    void Insert(const Entry &entry);
    void SortEntries();
    Entry *FindEntry(i32 handle);
    i32 FindNextEntry() const;
    void RunTickEntry(u32 index, const TickClock &clock, f32 elapsed);
    void RunDueEntries(const TickClock &clock, f32 start, bool isFirstFree);
    void RunEarlyEntries(const TickClock &clock, f32 start, f32 now);

    DynamicArray<Entry> mEntries; // sorted by when they are due
    DynamicArray<i32> mRunSoon;
    i32 mNextHandle = 0;
    f32 mLastNow = 0;
    f32 mFrameInterval = 1 / 30.f;
    u32 mUpdateCount = 0;
    bool mIsUpdating = false;
};

extern TickScheduler gControllerScheduler; // the controllers' tasks
extern TickScheduler gBrainScheduler;      // perception
extern TickScheduler gNearbyScheduler;     // the bodies near agents
}
