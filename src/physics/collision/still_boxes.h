#pragma once

// Boxes of many objects, most of which lie still. Asking each of ten thousand crates for its box in each frame would
// cost more than everything else that is done for them. So objects of one entity class are only asked after one of them
// has changed:
//
//     gStillClass = ContainerEntity::kClass;   // start-up
//     NoteStillObjectsMoved();                 // whenever one was added or removed, or its box has changed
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
    /// Tells that another object has this index now, so that the next refresh asks it.
    void Renew(u32 place)
    {
        if (place < mKinds.GetCount())
        {
            mKinds[place] = Kind::New;
        }
    }
    /// Returns the boxes by index. Empty if out of memory.
    Span<const Bounds> GetBoxes() const { return mBoxes; }

    /// getClass(place) returns the entity class, ask(place) the box. Returns whether any box or their number has
    /// changed.
    template <class GetClass, class Ask>
    bool Refresh(u32 count, GetClass &&getClass, Ask &&ask);

private:
    enum class Kind : u8
    {
        New,
        Still,
        Restless, // it may move at any time
    };

    /// Each still object is asked once in so many frames, so that a change that nobody reported doesn't stay unnoticed.
    static constexpr u32 kRound = 32;

    bool SetCount(u32 count);

    DynamicArray<Bounds> mBoxes;
    DynamicArray<Kind> mKinds;
    u32 mMoves = 0;
    u32 mTurn = 0;
};

inline bool StillBoxes::SetCount(u32 count)
{
    mBoxes.TruncateArray(count);
    mKinds.TruncateArray(count);
    const u32 capacity = count > mBoxes.GetCapacity() ? count + count / 4 : count; // others will come
    if (!mBoxes.ReserveArray(capacity) || !mKinds.ReserveArray(capacity))
    {
        mBoxes.TruncateArray(0);
        mKinds.TruncateArray(0);
        return false;
    }
    while (mBoxes.GetCount() < count)
    {
        mBoxes.AppendToArray({});
        mKinds.AppendToArray(Kind::New);
    }
    return true;
}

template <class GetClass, class Ask>
bool StillBoxes::Refresh(u32 count, GetClass &&getClass, Ask &&ask)
{
    bool hasChanged = count != mBoxes.GetCount();
    if (hasChanged && !SetCount(count))
    {
        return true;
    }
    const bool hasAnyMoved = mMoves != gStillObjectMoves;
    mMoves = gStillObjectMoves;
    mTurn = (mTurn + 1) % kRound;
    const u32 turnStart = count * mTurn / kRound, turnEnd = count * (mTurn + 1) / kRound;
    for (u32 place = 0; place < count; ++place)
    {
        Kind &kind = mKinds[place];
        const bool isTurn = place >= turnStart && place < turnEnd;
        if (kind == Kind::Still && !hasAnyMoved && !isTurn)
        {
            continue;
        }
        if (kind == Kind::New)
        {
            kind = gStillClass != 0 && getClass(place) == gStillClass ? Kind::Still : Kind::Restless;
        }
        const Bounds box = ask(place);
        if (__builtin_memcmp(&box, &mBoxes[place], sizeof(box)) != 0)
        {
            mBoxes[place] = box;
            hasChanged = true;
        }
    }
    return hasChanged;
}

/// Fills the places of removed objects, which are null, with the last ones. Calls move(place) for each object that was
/// moved.
template <class Object, class Move>
void FillHoles(DynamicArray<Object *> &objects, Move &&move)
{
    u32 count = objects.GetCount();
    for (u32 place = 0; place < count; ++place)
    {
        if (objects[place])
        {
            continue;
        }
        do
        {
            --count;
        } while (count > place && !objects[count]);
        if (count > place)
        {
            objects[place] = objects[count];
            move(place);
        }
    }
    objects.TruncateArray(count);
}
}
