#pragma once

#include "core/maths/random.h"
#include "core/memory/index_pool.h"
#include "core/time/frame_timer.h"
#include "physics/collision/object_tree.h"
#include "render/core/view.h"
#include "render/world/visibility.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
/// Glowing things, with a tree that finds those in view. Records never move in memory; they need mPoolIndex and
/// GetBounds(). Main thread.
template <class Record>
class GlowSet
{
public:
    /// Returns null if out of memory.
    [[nodiscard]] Record *Add()
    {
        const i32 index = mPool.AcquirePoolIndex();
        Record *record = mPool.GetPoolItem(index);
        if (record)
        {
            record->mPoolIndex = index;
            mHasChanged = true;
        }
        return record;
    }

    /// Accepts null.
    void Remove(Record *record)
    {
        if (record)
        {
            mPool.FreePoolIndex(record->mPoolIndex);
            mHasChanged = true;
        }
    }

    void Clear()
    {
        mPool.FreePoolBlocks();
        mRecords.ClearBuffer();
        mBoxes.ClearBuffer();
        mTree.Clear();
        mHasChanged = false;
    }

    /// Calls visit(record) for records that may be visible in the current view. visit must not add or remove any.
    template <class Visit>
    void VisitVisible(Visit &&visit)
    {
        if (!Refresh())
        {
            return;
        }
        const RandomScope ownRandom(mRandom); // how much is drawn depends on what is seen
        const auto isVisible = [](const Bounds &box, bool isLeaf) { return IsBoxVisible(box, false, isLeaf); };
        WalkWorldTreeVisible(mTree.GetTree(),
                             GetViewPlanes(GetCurrentView()),
                             gFrameTimer.mFrameCounter,
                             isVisible,
                             [&](u32 index) { visit(*mRecords[index]); });
    }

private:
    void Collect()
    {
        std::fill(mRecords.begin(), mRecords.end(), nullptr);
        for (const auto item : mPool)
        {
            const u32 index = u32(item.mIndex);
            while (index >= mRecords.GetCount() && mRecords.GrowArray() && mBoxes.GrowArray())
            {
                mRecords.AppendToArray(nullptr);
                mBoxes.AppendToArray({});
            }
            if (index < mRecords.GetCount())
            {
                mRecords[index] = &item.mRecord;
            }
        }
    }

    /// Allocates only after records were added, and once in many frames in which some move.
    bool Refresh()
    {
        bool hasMoved = mHasChanged;
        if (mHasChanged)
        {
            mHasChanged = false;
            Collect();
        }
        for (u32 index = 0; index < mRecords.GetCount(); ++index)
        {
            const Bounds box = mRecords[index] ? mRecords[index]->GetBounds() : Bounds();
            hasMoved |= std::memcmp(&box, &mBoxes[index], sizeof(box)) != 0;
            mBoxes[index] = box;
        }
        if (hasMoved)
        {
            mIsInTree = mTree.Update(mBoxes);
        }
        return mIsInTree && !mRecords.IsEmpty();
    }

    IndexPool<Record> mPool{16};
    DynamicArray<Record *> mRecords; // by their index in the pool
    DynamicArray<Bounds> mBoxes;     // bounds of mRecords
    MovingBoxTree mTree;
    RandomState mRandom;
    bool mHasChanged = false;
    bool mIsInTree = false;
};
}
