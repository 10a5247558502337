#include "entity/core/entity_list.h"

#include "entity/core/entity_lists.h"

namespace Kovra
{
bool EntityRow::Add(EntityObject &object, u32 slot)
{
    if (!mObjects.GrowArray())
    {
        return false;
    }
    object.mPlaces.mIndices[slot] = mObjects.GetCount();
    return mObjects.AppendToArray(&object);
}

void EntityRow::Remove(EntityObject &object, u32 slot)
{
    u32 &place = object.mPlaces.mIndices[slot];
    mObjects[place] = nullptr;
    place = EntityPlaces::kNone;
    ++mHoles;
}

void EntityRow::Tidy(u32 slot, u32 *cursor)
{
    while (!mObjects.IsEmpty() && !mObjects[mObjects.GetCount() - 1])
    {
        mObjects.TruncateArray(mObjects.GetCount() - 1);
        --mHoles;
    }
    if (cursor && *cursor > mObjects.GetCount())
    {
        *cursor = mObjects.GetCount();
    }
    if (mHoles * 2 <= mObjects.GetCount())
    {
        return;
    }
    u32 count = 0;
    u32 holesBeforeCursor = 0;
    for (u32 i = 0; i < mObjects.GetCount(); ++i)
    {
        if (EntityObject *object = mObjects[i])
        {
            object->mPlaces.mIndices[slot] = count;
            mObjects[count++] = object;
        }
        else if (cursor && i < *cursor)
        {
            ++holesBeforeCursor;
        }
    }
    if (cursor)
    {
        *cursor -= holesBeforeCursor;
    }
    mObjects.TruncateArray(count);
    mHoles = 0;
}

void EntityList::Join(EntityObject &object)
{
    if (Has(object))
    {
        return;
    }
    const u32 classId = object.GetClassId();
    ClassRow *row = mRows.FindHashEntry(classId);
    if (!row)
    {
        row = mRows.InsertHashEntry(classId, ClassRow());
    }
    if (!row || !row->mRow.Add(object, mSlot))
    {
        return;
    }
    ++mCount;
    if (!row->mIsLinked)
    {
        row->mIsLinked = true;
        row->mPrevious = nullptr;
        row->mNext = mFirst;
        if (mFirst)
        {
            mFirst->mPrevious = row;
        }
        mFirst = row;
    }
}

void EntityList::Leave(EntityObject &object)
{
    if (!Has(object))
    {
        return;
    }
    ClassRow &row = *mRows.FindHashEntry(object.GetClassId());
    row.mRow.Remove(object, mSlot);
    --mCount;
    if (mOpenWalks == 0)
    {
        TidyRow(row);
    }
    else
    {
        mNeedsTidying = true;
    }
}

void EntityList::TidyRow(ClassRow &row)
{
    row.mRow.Tidy(mSlot);
    if (row.mRow.mObjects.IsEmpty())
    {
        (row.mPrevious ? row.mPrevious->mNext : mFirst) = row.mNext;
        if (row.mNext)
        {
            row.mNext->mPrevious = row.mPrevious;
        }
        row.mIsLinked = false;
    }
}

void EntityList::EndWalk()
{
    if (--mOpenWalks != 0 || !mNeedsTidying)
    {
        return;
    }
    mNeedsTidying = false;
    for (ClassRow *row = mFirst; row;)
    {
        ClassRow *next = row->mNext;
        TidyRow(*row);
        row = next;
    }
}

EntityList::Walk::Walk(EntityList &list, bool live)
    : mList(list), mRow(list.mFirst), mRest(mRow ? mRow->mRow.mObjects.GetCount() : 0), mLive(live)
{
    ++mList.mOpenWalks;
    Next();
}

void EntityList::Walk::Next()
{
    mObject = nullptr;
    if (mLive && IsWorldBeingTornDown())
    {
        return;
    }
    while (mRow)
    {
        while (mRest != 0)
        {
            EntityObject *object = mRow->mRow.mObjects[--mRest];
            if (object && !(mLive && object->IsMarkedForDestroy()))
            {
                mObject = object;
                return;
            }
        }
        mRow = mRow->mNext;
        mRest = mRow ? mRow->mRow.mObjects.GetCount() : 0;
    }
}
}
