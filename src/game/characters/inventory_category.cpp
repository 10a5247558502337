#include "game/characters/inventory_category.h"

#include "core/streams/primitives.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/item_holder.h"
#include "game/weapons/item.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
static WeaponMaker sWeaponMaker;

void SetWeaponMaker(WeaponMaker maker)
{
    sWeaponMaker = maker;
}

Item *CreateInventoryItem(InventoryCategory &category, NameHash id)
{
    if (FindBlueprint(kWeaponCategory, id))
    {
        return sWeaponMaker ? sWeaponMaker(category, id) : nullptr;
    }
    return CreateItemFromRecord(id, category);
}

InventoryCategory::InventoryCategory(ItemHolder &holder, NameHash key) : mHolder(holder), mKey(key)
{
    holder.RegisterInventoryCategory(*this);
}

InventoryCategory::~InventoryCategory()
{
    DeleteRemovedItems();
    for (Item *item : mItems)
    {
        item->ReleaseFromOwner();
        delete item;
    }
}

Item *InventoryCategory::FindItem(NameHash id) const
{
    const auto found =
        std::find_if(mItems.begin(), mItems.end(), [id](const Item *item) { return item->GetId() == id; });
    return found != mItems.end() ? *found : nullptr;
}

bool InventoryCategory::RegisterCategoryItem(Item &item)
{
    return !FindItem(item.GetId()) && mItems.GrowAndAppend(&item);
}

void InventoryCategory::DeleteRemovedItems()
{
    for (Item *item : mRemovedItems)
    {
        delete item;
    }
    mRemovedItems.TruncateArray(0);
}

void InventoryCategory::RemoveItem(NameHash id)
{
    for (u32 i = 0; i < mItems.GetCount(); ++i)
    {
        if (mItems[i]->GetId() == id)
        {
            Item *item = mItems[i];
            if (!mRemovedItems.GrowAndAppend(item))
            {
                return; // out of memory: he keeps it
            }
            mItems.RemoveArrayElements(i);
            item->ReleaseFromOwner();
            break;
        }
    }
    if (mCurrentItem == id)
    {
        mCurrentItem = 0;
        mSwitchState = mNextItem != 0 && mNextItem != id ? SwitchState::Changing : SwitchState::Empty;
    }
    mNextItem = mNextItem == id ? 0 : mNextItem;
    mPreviousItem = mPreviousItem == id ? 0 : mPreviousItem;
}

bool InventoryCategory::CanSelect(const Item &item, u32) const
{
    return item.IsSelectable() && !mIsLocked;
}

bool InventoryCategory::SelectItem(NameHash id, u32 argument)
{
    const Item *item = FindItem(id);
    if (!item || !CanSelect(*item, argument))
    {
        return false;
    }
    const bool isThere = id == mCurrentItem && mNextItem == id;
    if (!isThere)
    {
        mNextItem = id;
        mSwitchState = id == mCurrentItem ? SwitchState::Drawing : SwitchState::PuttingAway;
    }
    return true;
}

void InventoryCategory::SetCurrentItem(NameHash id)
{
    if (Item *before = GetCurrentItem(); before && id != mCurrentItem)
    {
        RequestItemDeactivate(*before, true);
    }
    Item *item = FindItem(id);
    mPreviousItem = mCurrentItem;
    mCurrentItem = mNextItem = item ? id : 0;
    mSwitchState = item ? SwitchState::Done : SwitchState::Empty;
    if (item)
    {
        RequestItemAction(*item, true, 0);
    }
}

/// Draws the next item once the last one is put away. Some states refuse that for a while, so it asks in each frame.
void InventoryCategory::StepSwitch()
{
    const auto isAway = [](const Item *item)
    { return !item || item->GetState() == ItemState::Stowed || item->GetState() == ItemState::Stowing; };
    if (mSwitchState == SwitchState::PuttingAway)
    {
        Item *item = GetCurrentItem();
        // A copy doesn't wait: if the item refuses, it puts it away immediately.
        if (isAway(item))
        {
            mSwitchState = SwitchState::Changing;
        }
        else if (!RequestItemDeactivate(*item, false) && !mHolder.HasAuthority())
        {
            RequestItemDeactivate(*item, true);
        }
    }
    if (mSwitchState == SwitchState::Changing)
    {
        mPreviousItem = mCurrentItem;
        mCurrentItem = mNextItem;
        mSwitchState = mCurrentItem != 0 ? SwitchState::Drawing : SwitchState::Empty;
    }
    if (mSwitchState == SwitchState::Drawing)
    {
        Item *item = GetCurrentItem();
        if (!item)
        {
            mSwitchState = SwitchState::Empty;
        }
        else if (item->GetState() == ItemState::Ready)
        {
            mSwitchState = SwitchState::Done;
        }
        else if (isAway(item) && !item->HasPendingChange())
        {
            RequestItemAction(*item, false, 0);
        }
    }
}

void InventoryCategory::Update()
{
    DeleteRemovedItems();
    StepSwitch();
    if (mSwitchState == SwitchState::Done && !mHolder.HasAuthority())
    {
        // On copies, actions from before a weapon was put away may arrive late and bring it out again.
        for (Item *item : mItems)
        {
            if (item->GetKind() == ItemKind::Firearm && item->GetId() != mCurrentItem &&
                item->GetState() != ItemState::Stowed)
            {
                RequestItemDeactivate(*item, true);
            }
        }
    }
    for (u32 i = 0; i < mItems.GetCount(); ++i)
    {
        mItems[i]->UpdateItemState();
    }
}

void InventoryCategory::Write(Stream &stream, bool isReplicated) const
{
    WriteStreamU32(stream, mKey);
    WriteStreamI32(stream, mKind);
    WriteStreamBool(stream, mIsFlagged);
    WriteStreamU32(stream, mNextItem != 0 ? mNextItem : mCurrentItem);
    WriteStreamU32(stream, mItems.GetCount());
    for (const Item *item : mItems)
    {
        WriteStreamU32(stream, item->GetId());
        isReplicated ? item->WriteReplicatedItemState(stream) : item->WriteItemState(stream);
    }
}

bool InventoryCategory::Read(Stream &stream, bool isReplicated)
{
    mKind = ReadStreamI32(stream);
    mIsFlagged = ReadStreamBool(stream);
    const NameHash current = ReadStreamU32(stream);
    for (u32 count = ReadStreamCount(stream, 12); count > 0; --count)
    {
        const NameHash id = ReadStreamU32(stream);
        Item *item = FindItem(id) ? nullptr : CreateInventoryItem(*this, id);
        // If the item can't be created, the length of its record is unknown.
        if (!item || !(isReplicated ? item->ReadReplicatedItemState(stream) : item->ReadItemState(stream)))
        {
            stream.Fail("an item is unknown or damaged");
            return false;
        }
    }
    SetCurrentItem(current);
    return !stream.HasFailed();
}

Item *FindCategoryItemByKind(const InventoryCategory *category, i32 kind)
{
    if (category)
    {
        for (Item *item : category->GetItems())
        {
            if (static_cast<i32>(item->GetKind()) == kind)
            {
                return item;
            }
        }
    }
    return nullptr;
}
}
