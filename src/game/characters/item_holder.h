#pragma once

// The items of a character, a tank or a turret. There are two copies where the entity lives:
//
// - The client half's copy decides and shows: it draws, fires and throws, on the machine that controls its owner.
//   Everywhere else it follows that machine's messages.
// - The entity half's copy is the mirror, which decides and shows nothing. The AI sends its requests there, and the
//   mirror passes them on; checkpoints save it. Only the entity half adds and removes items.
//
// Main thread.

#include "game/characters/inventory_category.h"
#include "game/weapons/ammo_record.h"

namespace Kovra
{
class ActorClient;
class PhysicalObjectClient;
struct EntityMessage;

class ItemHolder
{
public:
    /// Creates a mirror if client is null.
    ItemHolder(EntityId owner, PhysicalObjectClient *client) : mOwner(owner), mClient(client), mIsMirror(!client) {}
    ~ItemHolder();
    ItemHolder(const ItemHolder &) = delete;
    ItemHolder &operator=(const ItemHolder &) = delete;

    EntityId GetOwnerId() const { return mOwner; }
    bool IsMirror() const { return mIsMirror; }
    /// Returns the object that shows the items. Null for a mirror, and once the owner has gone. A shot's own message
    /// can remove the object from the tables while it fires, so the holder keeps the pointer.
    PhysicalObjectClient *GetClient() const { return mClient; }
    /// Returns the owner's client half if it is a character, for a mirror too.
    ActorClient *GetActorClient() const;
    /// Returns false while a move needs the hands.
    bool AllowsItemUse() const;
    /// Call it when the client half is about to be deleted.
    void ForgetClient() { mClient = nullptr; }

    /// Returns true if this machine decides what happens to the items.
    bool HasAuthority() const { return mHasAuthority; }
    void SetAuthority(bool hasAuthority) { mHasAuthority = hasAuthority && !mIsMirror; }

    /// Returns false if there is one with this key.
    bool RegisterInventoryCategory(InventoryCategory &category);
    InventoryCategory *FindInventoryCategory(NameHash key) const;
    /// Creates the category if it is missing. Returns null if out of memory.
    InventoryCategory *MakeInventoryCategory(NameHash key);
    /// Like MakeInventoryCategory, for vehicles and turrets.
    InventoryCategory *FlaggedInventoryCategory(NameHash key);
    Span<InventoryCategory *const> GetCategories() const { return mCategories; }
    Item *GetCurrentCategoryItem(NameHash key) const;
    Item *FindItem(NameHash category, NameHash id) const;
    /// Searches all categories.
    Item *FindItem(NameHash id) const;
    /// place: 0 rifle, 1 pistol, 2 second gun, 3 binoculars.
    Item *FindWeapon(u32 place) const;

    /// Creates an empty record if it is missing. Returns null for 0, or if out of memory.
    AmmoRecord *FindOrCreateAmmo(NameHash type);
    const AmmoRecord *FindAmmo(NameHash type) const;

    /// Each frame.
    void UpdateInventoryCategories();
    /// Handles messages from MessageId::ItemSelection to AmmoState and from UseItem to ItemCleared. Returns false for
    /// others, and for items that it doesn't have.
    bool DispatchItemMessage(const EntityMessage &message);

    /// Includes all items. isReplicated: for another machine, else for a checkpoint. A damaged record leaves it empty.
    void TransferFields(RecordFields &fields, bool isReplicated = false) const;
    void RemoveAll();
    /// Adds an item, and all the rounds that a weapon can have. For the entity half before its client halves are
    /// created, and for those themselves. The first item of a group is taken into the hands.
    void GiveItem(NameHash id);

    u32 mHitStreak = 0;
    EntityId mUser = kNoEntity; // the character who uses a turret's items

private:
    void ApplyChange(NameHash category, NameHash id, i32 change);

    const EntityId mOwner;
    PhysicalObjectClient *mClient;
    const bool mIsMirror;
    bool mHasAuthority = false;
    DynamicArray<InventoryCategory *> mCategories;
    DynamicArray<AmmoRecord> mAmmo;
};

/// Returns true if a player uses the items: the owner's player, or the one who mans the turret.
bool QueryOwnerState(const ItemHolder &holder);

/// Takes an item into the hands, or asks the machine that decides. Returns false if that can't be done.
bool UseInventoryItem(InventoryCategory &category, NameHash item);

/// Host: adds units of an item, which is created if the owner has none. A negative number removes the item. All halves
/// of the owner follow.
void ChangeInventoryItem(ItemHolder &holder, NameHash category, NameHash item, i32 change);

/// Adds the items that a blueprint of kLoadoutCategory lists. For an entity half that has no client halves yet.
void ApplyLoadoutRecord(ItemHolder &holder, NameHash loadout);
}
