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
/// torn down. Objects may be added and removed during a walk. The bucket count is a power of two, roughly the number of
/// such objects in a level.
template <class T>
class ClassInstanceTable
{
public:
    explicit constexpr ClassInstanceTable(u32 bucketCount) : mObjects(bucketCount) {}

    /// Returns false, and doesn't add the object, if a live object already has its id.
    bool AddClassInstance(T &object)
    {
        T *present = mObjects.FindHashTableEntry(object.GetId());
        if (present && present->IsMarkedForDestroy())
        {
            mObjects.RemoveHashTableEntry(object.GetId(), present);
        }
        return mObjects.InsertHashTableEntry(object.GetId(), &object);
    }

    /// Returns false if the object wasn't in the table.
    bool RemoveClassInstance(const T &object) { return mObjects.RemoveHashTableEntry(object.GetId(), &object); }

    /// Returns null if there is none.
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

    /// Includes objects that are marked for destruction.
    u32 GetCount() const { return mObjects.GetCount(); }

private:
    static bool IsVisible(const T &object) { return !object.IsMarkedForDestroy() && !IsWorldBeingTornDown(); }

    ObjectTable<T> mObjects;
};
}
