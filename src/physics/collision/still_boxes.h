#pragma once

// Boxes of many objects, of which most lie still. Asking each of ten thousand crates in each frame where it is would
// cost more than all else that is done for them. So objects of one entity class are only asked after one of them has
// changed:
//
//     gStillClass = ContainerEntity::kClass;   // start-up
//     NoteStillObjectsMoved();                 // whenever the box of one has changed, come or gone
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "core/maths/bounds.h"

namespace Kovra
{
inline u16 gStillClass = 0; // 0: none
inline u32 gStillObjectMoves = 0;

inline void NoteStillObjectsMoved()
{
    ++gStillObjectMoves;
}

class StillBoxes
{
public:
    /// Other objects, or other places among them: the next refresh asks all.
    void Reset() { mIsNew = true; }
    /// By place. Empty without memory.
    Span<const Bounds> GetBoxes() const { return {mBoxes.GetData(), mBoxes.GetCount()}; }

    /// getClass(place) gives the entity class, ask(place) the box. Returns whether any box is another one now.
    template <class GetClass, class Ask>
    bool Refresh(u32 count, GetClass &&getClass, Ask &&ask);

private:
    /// Frames in which each still one is asked once: whatever nobody noted doesn't last.
    static constexpr u32 kRound = 32;

    DynamicArray<Bounds> mBoxes;
    DynamicArray<u32> mRestless; // places of those that may move at any time
    u32 mMoves = 0;
    u32 mNext = 0; // place
    bool mIsNew = true;
};

template <class GetClass, class Ask>
bool StillBoxes::Refresh(u32 count, GetClass &&getClass, Ask &&ask)
{
    if (mIsNew || count != mBoxes.GetCount())
    {
        mBoxes.TruncateArray(0);
        mRestless.TruncateArray(0);
        mIsNew = !mBoxes.ReserveArray(count) || !mRestless.ReserveArray(count);
        for (u32 place = 0; place < count && !mIsNew; ++place)
        {
            mBoxes.AppendToArray(ask(place));
            if (gStillClass == 0 || getClass(place) != gStillClass)
            {
                mRestless.AppendToArray(place);
            }
        }
        mMoves = gStillObjectMoves;
        return true;
    }
    bool hasChanged = false;
    const auto refresh = [&](u32 place)
    {
        const Bounds box = ask(place);
        if (__builtin_memcmp(&box, &mBoxes[place], sizeof(box)) != 0)
        {
            mBoxes[place] = box;
            hasChanged = true;
        }
    };
    if (mMoves != gStillObjectMoves)
    {
        mMoves = gStillObjectMoves;
        for (u32 place = 0; place < count; ++place)
        {
            refresh(place);
        }
        return hasChanged;
    }
    for (const u32 place : mRestless)
    {
        refresh(place);
    }
    for (u32 i = 0; mRestless.GetCount() < count && i <= count / kRound; ++i)
    {
        mNext = mNext + 1 < count ? mNext + 1 : 0;
        refresh(mNext);
    }
    return hasChanged;
}
}
