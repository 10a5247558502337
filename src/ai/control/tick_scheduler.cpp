#include "ai/control/tick_scheduler.h"

#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/time/clock.h"
#include "core/time/frame_timer.h"

namespace Kovra
{
static constexpr f32 kFirstCost = 0.125f;       // share of the budget
static constexpr f32 kJitter = 0.05f;           // of a period, either way
static constexpr f32 kLongestFrame = 0.2f;      // seconds
static constexpr f32 kFirstInterval = 1 / 30.f; // seconds between updates
static constexpr f32 kEarlyCost = 1.5f;         // times the average cost: time that must be left for an early run
static constexpr f32 kEarliest = 0.15f;         // of a period: runs early if it would be later than this next frame

TickScheduler gControllerScheduler(0.0015f);
TickScheduler gBrainScheduler(0.0015f);
TickScheduler gNearbyScheduler(0.00025f);

TickClock GetTickClock()
{
    const auto getElapsed = [] { return f32(GetElapsedTicks()) / f32(kTicksPerSecond); };
    return {gFrameTimer.mScaledTime, GetGameTimeScale(), getElapsed};
}

static f32 GetElapsed(const TickClock &clock)
{
    return ClampValue(clock.mGetElapsed(), 0, kLongestFrame);
}

/// Inserts the entry behind those that are due at the same time.
void TickScheduler::Insert(const Entry &entry)
{
    u32 index = mEntries.GetCount();
    while (index > 0 && mEntries[index - 1].mNextRun > entry.mNextRun)
    {
        --index;
    }
    mEntries.InsertArrayElement(index, entry);
}

i32 TickScheduler::RegisterTick(f32 period, TickCallback callback)
{
    if (!(period >= 0) || !mEntries.GrowArray())
    {
        return -1;
    }
    Entry entry{};
    entry.mHandle = mNextHandle++;
    entry.mCallback = callback;
    entry.mPeriod = period;
    entry.mLastRun = -1;
    entry.mNextRun = gFrameTimer.mScaledTime + RandomFloatInRange(0, period);
    entry.mAverageCost = mBudget * kFirstCost;
    entry.mHasRun = mIsUpdating; // waits for the next update
    // Entries must keep their order during an update.
    mIsUpdating ? void(mEntries.AppendToArray(entry)) : Insert(entry);
    return entry.mHandle;
}

TickScheduler::Entry *TickScheduler::FindEntry(i32 handle)
{
    for (Entry &entry : mEntries)
    {
        if (entry.mHandle == handle && !entry.mIsRemoved)
        {
            return &entry;
        }
    }
    return nullptr;
}

void TickScheduler::UnregisterTick(i32 handle)
{
    Entry *entry = FindEntry(handle);
    if (!entry)
    {
        return;
    }
    if (mIsUpdating)
    {
        entry->mIsRemoved = true;
    }
    else
    {
        mEntries.RemoveArrayElements(u32(entry - mEntries.GetData()));
    }
}

void TickScheduler::RequestTickSoon(i32 handle)
{
    for (i32 wanted : mRunSoon)
    {
        if (wanted == handle)
        {
            return;
        }
    }
    if (handle != -1)
    {
        mRunSoon.GrowAndAppend(handle);
    }
}

/// Index of the first waiting entry, or -1.
i32 TickScheduler::FindNextEntry() const
{
    i32 best = -1;
    for (u32 i = 0; i < mEntries.GetCount(); ++i)
    {
        const Entry &entry = mEntries[i];
        if (!entry.mHasRun && !entry.mIsRemoved && (best < 0 || entry.mNextRun < mEntries[u32(best)].mNextRun))
        {
            best = i32(i);
        }
    }
    return best;
}

void TickScheduler::RunTickEntry(u32 index, const TickClock &clock, f32 elapsed)
{
    Entry &entry = mEntries[index];
    const f32 now = clock.mFrameTime + clock.mScale * elapsed;
    const f32 step = entry.mLastRun < 0 ? entry.mPeriod : now - entry.mLastRun;
    entry.mLastRun = now;
    entry.mNextRun = now + entry.mPeriod * RandomFloatInRange(1 - kJitter, 1 + kJitter);
    entry.mHasRun = true;
    ++entry.mRunCount;
    const TickCallback callback = entry.mCallback;
    callback.mCall(callback.mObject, step); // may register others, which moves the array

    Entry &same = mEntries[index];
    const f32 cost = GetElapsed(clock) - elapsed;
    if (cost <= mBudget) // one long call says nothing about the next
    {
        same.mAverageCost += (cost - same.mAverageCost) / f32(same.mRunCount);
    }
}

void TickScheduler::RunDueEntries(const TickClock &clock, f32 start, bool isFirstFree)
{
    for (i32 next = FindNextEntry(); next >= 0; next = FindNextEntry())
    {
        const Entry &entry = mEntries[u32(next)];
        const f32 elapsed = GetElapsed(clock);
        if (entry.mNextRun >= clock.mFrameTime + clock.mScale * elapsed ||
            (!isFirstFree && entry.mAverageCost >= mBudget - (elapsed - start)))
        {
            return;
        }
        RunTickEntry(u32(next), clock, elapsed);
        isFirstFree = false;
    }
}

void TickScheduler::RunEarlyEntries(const TickClock &clock, f32 start, f32 now)
{
    for (i32 next = FindNextEntry(); next >= 0; next = FindNextEntry())
    {
        const Entry &entry = mEntries[u32(next)];
        const f32 elapsed = GetElapsed(clock);
        if (entry.mAverageCost * kEarlyCost > mBudget - (elapsed - start) ||
            entry.mPeriod * kEarliest > mFrameInterval + now - entry.mNextRun)
        {
            return;
        }
        RunTickEntry(u32(next), clock, elapsed);
    }
}

void TickScheduler::UpdateTickScheduler(const TickClock &clock)
{
    mIsUpdating = true;
    const f32 start = GetElapsed(clock);
    const f32 now = clock.mFrameTime + clock.mScale * start;
    if (++mUpdateCount > 1)
    {
        mFrameInterval += (ClampValue(now - mLastNow, 0, kLongestFrame) - mFrameInterval) * 0.01f;
    }
    mLastNow = now;

    RunDueEntries(clock, start, true);
    constexpr f32 kBeforeAll = 1e6f;
    for (u32 i = 0; i < mRunSoon.GetCount(); ++i)
    {
        if (Entry *entry = FindEntry(mRunSoon[i]))
        {
            entry->mNextRun = entry->mHasRun ? entry->mNextRun : f32(i) - kBeforeAll; // in the order of the requests
        }
    }
    mRunSoon.TruncateArray(0);
    RunDueEntries(clock, start, false);
    RunEarlyEntries(clock, start, now);
    mIsUpdating = false;

    SortEntries();
}

/// Removes unregistered entries. Sorts by insertion, as most are in order already.
void TickScheduler::SortEntries()
{
    u32 count = 0;
    for (u32 i = 0; i < mEntries.GetCount(); ++i)
    {
        Entry entry = mEntries[i];
        if (entry.mIsRemoved)
        {
            continue;
        }
        entry.mHasRun = false;
        u32 place = count++;
        for (; place > 0 && mEntries[place - 1].mNextRun > entry.mNextRun; --place)
        {
            mEntries[place] = mEntries[place - 1];
        }
        mEntries[place] = entry;
    }
    mEntries.TruncateArray(count);
}

void TickScheduler::ResetTickScheduler()
{
    mLastNow = 0;
    mFrameInterval = kFirstInterval;
    mUpdateCount = 0;
}
}
