#pragma once

#include "core/containers/object_table.h"
#include "entity/core/entity_lists.h"

namespace Kovra
{
/// The objects of one class, or of all that derive from it, by id. The class's constructor adds the object, its
/// destructor removes it.
///
///     static constinit ClassInstanceTable<Objective> sObjectives{64};
///
///     for (Objective *objective : sObjectives)
///
/// Like the entity lists, it hides objects that are marked for destruction, and everything while the world is being
/// torn down. Objects may come and go during a walk. Take about as many buckets as a level has of them, a power of two.
template <class T>
class ClassInstanceTable
{
public:
    explicit constexpr ClassInstanceTable(u32 bucketCount) : mObjects(bucketCount) {}

    /// False when the id is taken by a live object. The table then goes on without the new one.
    bool AddClassInstance(T &object)
    {
        T *present = mObjects.FindHashTableEntry(object.GetId());
        if (present && present->IsMarkedForDestroy())
        {
            mObjects.RemoveHashTableEntry(object.GetId(), present);
        }
        return mObjects.InsertHashTableEntry(object.GetId(), &object);
    }

    /// False when it wasn't there.
    bool RemoveClassInstance(const T &object) { return mObjects.RemoveHashTableEntry(object.GetId(), &object); }

    /// Null when there is none.
    T *FindClassInstance(EntityId id) const
    {
        T *object = id == kNoEntity ? nullptr : mObjects.FindHashTableEntry(id);
        return object && IsVisible(*object) ? object : nullptr;
    }

    using End = typename ObjectTable<T>::End;
    class Walk
    {
    public:
        explicit Walk(const ObjectTable<T> &objects) : mWalk(objects.begin()) { SkipHidden(); }
        T *operator*() const { return *mWalk; }
        bool operator==(End end) const { return mWalk == end; }
        Walk &operator++()
        {
            ++mWalk;
            SkipHidden();
            return *this;
        }

    private:
        void SkipHidden()
        {
            while (!(mWalk == End()) && !IsVisible(**mWalk))
            {
                ++mWalk;
            }
        }
        typename ObjectTable<T>::Walk mWalk;
    };
    Walk begin() const { return Walk(mObjects); }
    End end() const { return {}; }

    /// With those that are marked for destruction.
    u32 GetCount() const { return mObjects.GetCount(); }

private:
    static bool IsVisible(const T &object) { return !object.IsMarkedForDestroy() && !IsWorldBeingTornDown(); }

    ObjectTable<T> mObjects;
};
}
