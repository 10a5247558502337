#pragma once

#include "core/containers/dynamic_array.h"
#include "core/text/name_hash.h"

namespace Kovra
{
class Item;
class ItemHolder;
class Stream;

inline constexpr NameHash kWeaponGroup = HashName("Weapon"); // what is shot
inline constexpr NameHash kItemGroup = HashName("Item");     // what is thrown, placed or eaten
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

/// Items of which a holder has one in the hands. It owns them.
class InventoryCategory
{
public:
    /// Enters itself in the holder, which then owns it.
    InventoryCategory(ItemHolder &holder, NameHash key);
    virtual ~InventoryCategory();
    InventoryCategory(const InventoryCategory &) = delete;
    InventoryCategory &operator=(const InventoryCategory &) = delete;

    ItemHolder &GetHolder() const { return mHolder; }
    NameHash GetKey() const { return mKey; }

    /// For the constructor of an item. False when there is one of this id.
    bool RegisterCategoryItem(Item &item);
    /// It is deleted with the next update: a shot may take away the weapon that fires it.
    void RemoveItem(NameHash id);
    Item *FindItem(NameHash id) const;
    Span<Item *const> GetItems() const { return mItems; }
    /// The one in the hands, or on its way there. Null: none.
    Item *GetCurrentItem() const { return FindItem(mCurrentItem); }
    Item *GetPreviousItem() const { return FindItem(mPreviousItem); }

    virtual bool CanSelect(const Item &item, u32 argument) const;
    /// Where this machine decides: begins the change. False when the item can't be taken.
    bool SelectItem(NameHash id, u32 argument = 0);
    /// The item is in the hands at once, without a clip.
    void SetCurrentItem(NameHash id);

    /// Each frame: the change goes on, and the items' own states.
    void Update();

    SwitchState GetSwitchState() const { return mSwitchState; }
    /// While somebody else uses the hands.
    bool mIsLocked = false;
    bool mIsFlagged = false; // made for an owner that had none: vehicles, turrets
    i32 mKind = 4;

    void Write(Stream &stream, bool isReplicated) const;
    /// Behind the key.
    [[nodiscard]] bool Read(Stream &stream, bool isReplicated);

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

/// Makes the item that the data has under this id: a firearm when it is a weapon, else one of the other kinds. Null for
/// an unknown id. The category owns it.
Item *CreateInventoryItem(InventoryCategory &category, NameHash id);
/// For items that weapons/ builds. Null: there are none.
using WeaponMaker = Item *(*)(InventoryCategory &category, NameHash id);
void SetWeaponMaker(WeaponMaker maker);

/// The first one of the kind, or null.
Item *FindCategoryItemByKind(const InventoryCategory *category, i32 kind);
}
