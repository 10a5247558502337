#include "game/characters/inventory_category.h"

#include "core/streams/record_fields.h"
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
        RequestItemAction(*item, true);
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
            RequestItemAction(*item, false);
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

void InventoryCategory::TransferFields(RecordFields &fields, bool isReplicated) const
{
    fields(mKind, mIsFlagged);
    const NameHash current = fields.Value(mNextItem != 0 ? mNextItem : mCurrentItem);
    const u32 count = fields.Count(mItems.GetCount(), 12);
    for (u32 i = 0; i < count && !fields.HasFailed(); ++i)
    {
        const Item *item = fields.IsReading() ? nullptr : mItems[i];
        const NameHash id = fields.Value(item ? item->GetId() : 0);
        if (fields.IsReading() && !FindItem(id))
        {
            item = CreateInventoryItem(fields.Edit(*this), id);
        }
        // If the item can't be created, the length of its record is unknown.
        item ? item->TransferFields(fields, isReplicated) : fields.Fail("an item is unknown");
    }
    if (fields.IsReading() && !fields.HasFailed())
    {
        fields.Edit(*this).SetCurrentItem(current);
    }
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
