#pragma once

// What a character, a tank or a turret carries. There are two copies where the entity lives:
//
// - The client half's decides and shows: it draws, fires and throws, on the machine that controls its owner. Everywhere
//   else it follows that machine's messages.
// - The entity half's is the mirror. It decides nothing and shows nothing. AI asks it, and it passes that on;
// checkpoints
//   save it. Only the entity half adds and removes items.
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
    /// Without a client half it is a mirror.
    ItemHolder(EntityId owner, PhysicalObjectClient *client) : mOwner(owner), mClient(client), mIsMirror(!client) {}
    ~ItemHolder();
    ItemHolder(const ItemHolder &) = delete;
    ItemHolder &operator=(const ItemHolder &) = delete;

    EntityId GetOwnerId() const { return mOwner; }
    bool IsMirror() const { return mIsMirror; }
    /// The object that shows the items. Null for a mirror, and once the owner has gone. A shot's own message can remove
    /// it from the tables while it fires, so the holder keeps the pointer.
    PhysicalObjectClient *GetClient() const { return mClient; }
    /// The same, or what stands for a mirror, when it is a character.
    ActorClient *GetActorClient() const;
    /// Not while a move needs the hands.
    bool AllowsItemUse() const;
    /// Its client half is about to go.
    void ForgetClient() { mClient = nullptr; }

    /// Whether this machine decides what happens to the items.
    bool HasAuthority() const { return mHasAuthority; }
    void SetAuthority(bool hasAuthority) { mHasAuthority = hasAuthority && !mIsMirror; }

    /// False when there is one with this key.
    bool RegisterInventoryCategory(InventoryCategory &category);
    InventoryCategory *FindInventoryCategory(NameHash key) const;
    /// Made when it is missing. Null without memory.
    InventoryCategory *MakeInventoryCategory(NameHash key);
    /// The same for vehicles and turrets.
    InventoryCategory *FlaggedInventoryCategory(NameHash key);
    Span<InventoryCategory *const> GetCategories() const { return mCategories; }
    Item *GetCurrentCategoryItem(NameHash key) const;
    Item *FindItem(NameHash category, NameHash id) const;
    /// In whichever group it is.
    Item *FindItem(NameHash id) const;

    /// Null for 0 and without memory; made with nothing in it.
    AmmoRecord *FindOrCreateAmmo(NameHash type);
    const AmmoRecord *FindAmmo(NameHash type) const;

    /// Each frame.
    void UpdateInventoryCategories();
    /// For MessageId::ItemSelection to AmmoState and from UseItem to ItemCleared. False for others, and for items that
    /// it doesn't have.
    bool DispatchItemMessage(const EntityMessage &message);

    /// With all items. isReplicated: for another machine, else for a checkpoint.
    void WriteInventoryCategories(Stream &stream, bool isReplicated) const;
    /// Replaces what it holds. False when the record is damaged; it is then empty.
    [[nodiscard]] bool ReadInventoryCategories(Stream &stream, bool isReplicated);
    void RemoveAll();
    /// For the entity half before its client halves are made, and for those themselves. The first of a group is taken
    /// into the hands.
    void GiveItem(NameHash id);

    u32 mHitStreak = 0;
    EntityId mUser = kNoEntity; // who handles the items of a turret

private:
    void ApplyChange(NameHash category, NameHash id, i32 change);

    const EntityId mOwner;
    PhysicalObjectClient *mClient;
    const bool mIsMirror;
    bool mHasAuthority = false;
    DynamicArray<InventoryCategory *> mCategories;
    DynamicArray<AmmoRecord> mAmmo;
};

/// Whether a player uses the items: the owner's player, or who mans the turret.
bool QueryOwnerState(const ItemHolder &holder);

/// Takes an item into the hands. Where another machine decides, it is asked to. False when that can't be.
bool UseInventoryItem(InventoryCategory &category, NameHash item, bool isRemote = false);

/// Host: adds units of an item, which is made when the owner has none. A negative number takes the item away. All
/// halves of the owner follow.
void ChangeInventoryItem(ItemHolder &holder, NameHash category, NameHash item, i32 change);

/// The items that a blueprint of kLoadoutCategory lists. For an entity half that has no client halves yet.
void ApplyLoadoutRecord(ItemHolder &holder, NameHash loadout);
}
