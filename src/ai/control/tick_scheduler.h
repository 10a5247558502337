#pragma once

// Periodic work within a budget of real time for each frame. Who is due first is served first; whoever no longer fits
// waits for the next frame. Main thread.

#include "core/containers/dynamic_array.h"

namespace Kovra
{
struct TickCallback
{
    void (*mCall)(void *object, f32 step) = nullptr;
    void *mObject = nullptr;
};

/// What an update goes by.
struct TickClock
{
    f32 mFrameTime = 0;             // seconds of the game, at the frame's start
    f32 mScale = 1;                 // 0 while the game is paused
    f32 (*mGetElapsed)() = nullptr; // seconds of real time since then
};
/// That of the frame timer.
TickClock GetTickClock();

class TickScheduler
{
public:
    /// seconds a frame
    explicit TickScheduler(f32 budget = 0.002f) : mBudget(budget) {}

    /// A handle; -1 for a negative period and without memory. The first call comes at any time within one period.
    i32 RegisterTick(f32 period, TickCallback callback);
    /// A callback may do so for itself and others: none of them is called again.
    void UnregisterTick(i32 handle);
    /// At the next update, whenever it would be due. -1 asks nothing.
    void RequestTickSoon(i32 handle);
    void UpdateTickScheduler(const TickClock &clock = GetTickClock());
    /// For a new level. What is registered stays.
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
        bool mIsRemoved; // goes at its end
    };

    void Insert(const Entry &entry);
    void SortEntries();
    Entry *FindEntry(i32 handle);
    i32 FindNextEntry() const;
    void RunTickEntry(u32 index, const TickClock &clock, f32 elapsed);
    void RunDueEntries(const TickClock &clock, f32 start, bool isFirstFree);
    void RunEarlyEntries(const TickClock &clock, f32 start, f32 now);

    DynamicArray<Entry> mEntries; // by when they are due
    DynamicArray<i32> mRunSoon;
    i32 mNextHandle = 0;
    f32 mLastNow = 0;
    f32 mFrameInterval = 1 / 30.f;
    u32 mUpdateCount = 0;
    bool mIsUpdating = false;
};

extern TickScheduler gControllerScheduler; // the tasks of controllers
extern TickScheduler gBrainScheduler;      // what they know
extern TickScheduler gNearbyScheduler;     // who is near them
}
