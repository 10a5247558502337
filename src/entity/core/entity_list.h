#pragma once

#include "core/containers/dynamic_array.h"
#include "core/containers/hash_table.h"
#include "entity/core/entity_object.h"

namespace Kovra
{
/// An array of objects. Removing one leaves a hole, so objects may be added and removed while walking from the end to
/// the start.
struct EntityRow
{
    /// Returns false if out of memory.
    bool Add(EntityObject &object, u32 slot);
    void Remove(EntityObject &object, u32 slot);
    /// Closes the holes once there are many. Must not be called during a walk. `cursor` stays in front of the same
    /// object.
    void Tidy(u32 slot, u32 *cursor = nullptr);

    DynamicArray<EntityObject *> mObjects;
    u32 mHoles = 0;
};

/// A list's objects are grouped by class. The class that joined last comes first, and in each class the newest object.
/// Objects may join, leave or be deleted during a walk. New ones are visited if the walk hasn't reached their class
/// yet.
class EntityList
{
public:
    /// Each object stores its index in up to four lists. `slot` says which of the four this list uses.
    explicit constexpr EntityList(u32 slot) : mSlot(slot) {}
    EntityList(const EntityList &) = delete;
    EntityList &operator=(const EntityList &) = delete;

    // Do nothing if the object is already in the list, or isn't in it.
    void Join(EntityObject &object);
    void Leave(EntityObject &object);
    bool Has(const EntityObject &object) const { return object.mPlaces.mIndices[mSlot] != EntityPlaces::kNone; }
    u32 GetCount() const { return mCount; }

    struct ClassRow
    {
        EntityRow mRow;
        ClassRow *mNext = nullptr;
        ClassRow *mPrevious = nullptr;
        bool mIsLinked = false;
    };

    class Walk
    {
    public:
        /// live: skips objects marked for destruction, and visits nothing while the world is being torn down.
        Walk(EntityList &list, bool live);
        ~Walk() { mList.EndWalk(); }
        Walk(const Walk &) = delete;
        Walk &operator=(const Walk &) = delete;

        /// Returns null at the end.
        EntityObject *GetObject() const { return mObject; }
        void Next();

    private:
        EntityList &mList;
        ClassRow *mRow;
        u32 mRest; // objects left in the row, which is walked from its end
        bool mLive;
        EntityObject *mObject = nullptr;
    };

private:
    void TidyRow(ClassRow &row);
    void EndWalk();

    const u32 mSlot;
    u32 mCount = 0;
    u32 mOpenWalks = 0;
    bool mNeedsTidying = false;
    ClassRow *mFirst = nullptr;
    HashTable<ClassRow> mRows{64}; // by class id
};

/// Lets callers walk a list with a range-based for loop:
///
///     for (BaseEntity *entity : WalkEntities())
template <class T>
class EntityRange
{
public:
    struct End
    {
    };
    class Iterator
    {
    public:
        Iterator(EntityList &list, bool live) : mWalk(list, live) {}
        T *operator*() const { return static_cast<T *>(mWalk.GetObject()); }
        bool operator==(End) const { return mWalk.GetObject() == nullptr; }
        Iterator &operator++()
        {
            mWalk.Next();
            return *this;
        }

    private:
        EntityList::Walk mWalk;
    };

    explicit EntityRange(EntityList &list, bool live = true) : mList(list), mLive(live) {}
    Iterator begin() const { return Iterator(mList, mLive); }
    End end() const { return {}; }

private:
    EntityList &mList;
    bool mLive;
};
}
