#pragma once

#include "core/containers/dynamic_array.h"
#include "core/text/name_hash.h"

namespace Kovra
{
class Item;
class ItemHolder;
class RecordFields;

inline constexpr NameHash kWeaponGroup = HashName("Weapon"); // guns and binoculars
inline constexpr NameHash kItemGroup = HashName("Item");     // things to throw, place or eat
inline constexpr NameHash kVehicleGroup = 0xA4EE0986;
static_assert(kWeaponGroup == 0xD0CDC21C && kItemGroup == 0x317B13);

/// How far the change to another item has come.
enum class SwitchState : u8
{
    Empty, // nothing in the hands
    PuttingAway,
    Changing,
    Drawing,
    Done,
};

/// A group of items, one of which is in the holder's hands. It owns the items.
class InventoryCategory
{
public:
    /// Registers itself in the holder, which takes ownership.
    InventoryCategory(ItemHolder &holder, NameHash key);
    virtual ~InventoryCategory();
    InventoryCategory(const InventoryCategory &) = delete;
    InventoryCategory &operator=(const InventoryCategory &) = delete;

    ItemHolder &GetHolder() const { return mHolder; }
    NameHash GetKey() const { return mKey; }

    /// For the constructor of an item. Returns false if there is one with this id.
    bool RegisterCategoryItem(Item &item);
    /// Deletes the item in the next update: a shot may take away the weapon that fires it.
    void RemoveItem(NameHash id);
    Item *FindItem(NameHash id) const;
    Span<Item *const> GetItems() const { return mItems; }
    /// Returns the item in the hands, or on its way there. Null if there is none.
    Item *GetCurrentItem() const { return FindItem(mCurrentItem); }
    Item *GetPreviousItem() const { return FindItem(mPreviousItem); }

    virtual bool CanSelect(const Item &item, u32 argument) const;
    /// On the machine that decides: begins the change to an item. Returns false if it can't be taken.
    bool SelectItem(NameHash id, u32 argument = 0);
    /// Puts the item into the hands at once, without a clip.
    void SetCurrentItem(NameHash id);

    /// Each frame: updates the change of items, and the items' own states.
    void Update();

    SwitchState GetSwitchState() const { return mSwitchState; }
    /// True while something else uses the hands.
    bool mIsLocked = false;
    bool mIsFlagged = false; // made for an owner that had none: vehicles, turrets
    i32 mKind = 4;

    /// Call it after the key.
    void TransferFields(RecordFields &fields, bool isReplicated) const;

private:
    void StepSwitch();
    void DeleteRemovedItems();

    ItemHolder &mHolder;
    const NameHash mKey;
    DynamicArray<Item *> mItems;
    DynamicArray<Item *> mRemovedItems;
    NameHash mCurrentItem = 0;
    NameHash mPreviousItem = 0; // the bullet camera puts it back
    NameHash mNextItem = 0;
    SwitchState mSwitchState = SwitchState::Empty;
};

/// Creates the item that the data has under this id: a firearm if it is a weapon, else one of the other kinds. Returns
/// null for an unknown id. The category owns it.
Item *CreateInventoryItem(InventoryCategory &category, NameHash id);
/// Creates the items of weapons/. Null if there are none.
using WeaponMaker = Item *(*)(InventoryCategory &category, NameHash id);
void SetWeaponMaker(WeaponMaker maker);

/// Returns the first item of the kind, or null.
Item *FindCategoryItemByKind(const InventoryCategory *category, i32 kind);
}
