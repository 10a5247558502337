#pragma once

#include "core/containers/dynamic_array.h"
#include "core/containers/hash_table.h"
#include "entity/core/entity_object.h"

namespace Kovra
{
/// Objects in a row. One that leaves makes a hole, so that a walk from the end to the start may add and remove any.
struct EntityRow
{
    /// False without memory.
    bool Add(EntityObject &object, u32 slot);
    void Remove(EntityObject &object, u32 slot);
    /// Closes the holes once there are many. Not during a walk. `cursor` stays in front of the same object.
    void Tidy(u32 slot, u32 *cursor = nullptr);

    DynamicArray<EntityObject *> mObjects;
    u32 mHoles = 0;
};

/// The objects of a list stand together by class, the class that came last first and in each class the newest first.
/// During a walk any object may join, leave or be deleted. What joins is walked when its class is yet to come.
class EntityList
{
public:
    /// Each object knows its place in up to four lists: `slot` says which of the four this one uses.
    explicit constexpr EntityList(u32 slot) : mSlot(slot) {}
    EntityList(const EntityList &) = delete;
    EntityList &operator=(const EntityList &) = delete;

    // Nothing happens to an object that is in the list already, or isn't.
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
        /// live: without objects marked for destruction, and nothing while the world is being torn down.
        Walk(EntityList &list, bool live);
        ~Walk() { mList.EndWalk(); }
        Walk(const Walk &) = delete;
        Walk &operator=(const Walk &) = delete;

        /// Null at the end.
        EntityObject *GetObject() const { return mObject; }
        void Next();

    private:
        EntityList &mList;
        ClassRow *mRow;
        u32 mRest; // of the row, from its end down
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

/// What a function gives to be walked:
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
