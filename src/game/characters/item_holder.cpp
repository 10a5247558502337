#include "game/characters/item_holder.h"

#include "core/streams/record_fields.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/weapons/item.h"
#include "resources/blueprints/blueprint_queries.h"

#include <algorithm>
#include <new>

namespace Kovra
{
static constexpr u32 kMostUnits = 9999; // of any item, whatever a message says

ItemHolder::~ItemHolder()
{
    RemoveAll();
}

void ItemHolder::RemoveAll()
{
    for (InventoryCategory *category : mCategories)
    {
        delete category;
    }
    mCategories.TruncateArray(0);
    mAmmo.TruncateArray(0);
}

ActorClient *ItemHolder::GetActorClient() const
{
    return mClient && mClient->GetClassId() == kActorClass ? static_cast<ActorClient *>(mClient)
                                                           : FindActorClient(mUser != kNoEntity ? mUser : mOwner);
}

bool ItemHolder::AllowsItemUse() const
{
    const ActorClient *owner = GetActorClient();
    return !owner || owner->IsCurrentMoveFree();
}

bool ItemHolder::RegisterInventoryCategory(InventoryCategory &category)
{
    return !FindInventoryCategory(category.GetKey()) && mCategories.GrowAndAppend(&category);
}

InventoryCategory *ItemHolder::FindInventoryCategory(NameHash key) const
{
    const auto found = std::find_if(mCategories.begin(),
                                    mCategories.end(),
                                    [key](const InventoryCategory *category) { return category->GetKey() == key; });
    return found != mCategories.end() ? *found : nullptr;
}

InventoryCategory *ItemHolder::MakeInventoryCategory(NameHash key)
{
    InventoryCategory *category = FindInventoryCategory(key);
    if (!category && mCategories.GrowArray())
    {
        category = new (std::nothrow) InventoryCategory(*this, key); // adds itself to the holder
    }
    return category;
}

InventoryCategory *ItemHolder::FlaggedInventoryCategory(NameHash key)
{
    InventoryCategory *category = MakeInventoryCategory(key);
    if (category)
    {
        category->mIsFlagged = true;
    }
    return category;
}

Item *ItemHolder::GetCurrentCategoryItem(NameHash key) const
{
    const InventoryCategory *category = FindInventoryCategory(key);
    return category ? category->GetCurrentItem() : nullptr;
}

Item *ItemHolder::FindItem(NameHash category, NameHash id) const
{
    const InventoryCategory *found = FindInventoryCategory(category);
    return found ? found->FindItem(id) : nullptr;
}

Item *ItemHolder::FindItem(NameHash id) const
{
    for (const InventoryCategory *category : mCategories)
    {
        if (Item *item = category->FindItem(id))
        {
            return item;
        }
    }
    return nullptr;
}

Item *ItemHolder::FindWeapon(u32 place) const
{
    const InventoryCategory *weapons = FindInventoryCategory(kWeaponGroup);
    const Span<Item *const> items = weapons ? weapons->GetItems() : Span<Item *const>();
    const auto found = std::ranges::find(items, static_cast<i32>(place), &Item::mClassCode);
    return found != items.end() ? *found : nullptr;
}

const AmmoRecord *ItemHolder::FindAmmo(NameHash type) const
{
    const auto found =
        std::find_if(mAmmo.begin(), mAmmo.end(), [type](const AmmoRecord &record) { return record.mId == type; });
    return found != mAmmo.end() ? found : nullptr;
}

AmmoRecord *ItemHolder::FindOrCreateAmmo(NameHash type)
{
    if (const AmmoRecord *record = FindAmmo(type))
    {
        return const_cast<AmmoRecord *>(record);
    }
    AmmoRecord record;
    record.mId = type;
    return type != 0 && LoadAmmoData(record) && mAmmo.GrowAndAppend(record) ? mAmmo.end() - 1 : nullptr;
}

void ItemHolder::UpdateInventoryCategories()
{
    for (u32 i = 0; i < mCategories.GetCount(); ++i)
    {
        mCategories[i]->Update();
    }
}

/// Adds units, or removes the item if `change` is negative.
void ItemHolder::ApplyChange(NameHash category, NameHash id, i32 change)
{
    InventoryCategory *target = MakeInventoryCategory(category);
    Item *item = target ? target->FindItem(id) : nullptr;
    if (change < 0)
    {
        if (item)
        {
            target->RemoveItem(id);
        }
        return;
    }
    const u32 units = std::min<u32>(static_cast<u32>(change), kMostUnits);
    if (item)
    {
        item->AddCountReportAdded(units);
    }
    else if (target && (item = CreateInventoryItem(*target, id)))
    {
        item->BindToOwner();
        if (units != 0 && item->GetKind() == ItemKind::Firearm)
        {
            item->SetUnits(units);
            item->AddCountReportAdded(units - item->GetUnits()); // the rest that doesn't fit into the clip
        }
        else if (units != 0)
        {
            item->SetUnits(std::min(units, std::max(item->mMaximumCount, 1u)));
        }
    }
}

bool ItemHolder::DispatchItemMessage(const EntityMessage &message)
{
    const u16 id = static_cast<u16>(message.mId);
    const bool isItems = (id >= 32846 && id <= 32850) || (id >= 32857 && id <= 32862);
    // The shortest message has only the category and the item.
    const KeyValuePayload *target = isItems ? message.GetPayload<KeyValuePayload>() : nullptr;
    if (!target)
    {
        return false;
    }
    const NameHash itemId = static_cast<NameHash>(target->mValue);
    const ItemPayload *payload = message.GetPayload<ItemPayload>();
    if (message.mId == MessageId::ChangeItem)
    {
        if (payload)
        {
            ApplyChange(payload->mCategory, payload->mItem, static_cast<i32>(payload->mCounts));
        }
        return payload != nullptr;
    }
    InventoryCategory *category = FindInventoryCategory(target->mKey);
    Item *item = category ? category->FindItem(itemId) : nullptr;
    if (!item)
    {
        return false;
    }
    if (message.mId != MessageId::SelectItem)
    {
        return item->HandleItemMessage(message);
    }
    // The holder with authority follows requests, the copies follow its decisions.
    const bool isRequest = !payload || payload->mCounts == 0;
    if (isRequest && HasAuthority())
    {
        return UseInventoryItem(*category, itemId);
    }
    if (!isRequest && !HasAuthority())
    {
        category->SelectItem(itemId);
    }
    return true;
}

void ItemHolder::TransferFields(RecordFields &fields, bool isReplicated) const
{
    const bool isReading = fields.IsReading();
    if (isReading)
    {
        fields.Edit(*this).RemoveAll();
    }
    const u32 count = fields.Count(mCategories.GetCount(), 17);
    for (u32 i = 0; i < count && !fields.HasFailed(); ++i)
    {
        const InventoryCategory *category = isReading ? nullptr : mCategories[i];
        const NameHash key = fields.Value(category ? category->GetKey() : 0);
        if (isReading && !FindInventoryCategory(key))
        {
            category = fields.Edit(*this).MakeInventoryCategory(key);
        }
        category ? category->TransferFields(fields, isReplicated) : fields.Fail("a group of items is there twice");
    }
    fields(mAmmo);
    if (!isReading)
    {
        return;
    }
    if (fields.HasFailed())
    {
        return fields.Edit(*this).RemoveAll();
    }
    for (const InventoryCategory *category : mCategories)
    {
        for (Item *item : category->GetItems())
        {
            item->BindToOwner(); // weapons need the rounds, which are read last
        }
    }
}

bool QueryOwnerState(const ItemHolder &holder)
{
    const ActorClient *owner = holder.GetActorClient();
    return owner && owner->GetPlayerId() != kNoEntity;
}

/// Sends it to the entity half, which passes it on, or from there to the client halves.
static void PostItemWord(const ItemHolder &holder, MessageId id, NameHash category, NameHash item, u32 word)
{
    if (EntityMessage *message = CreateEntityMessage(id, ItemPayload{category, item, word}))
    {
        message->mAddress = holder.IsMirror() && id == MessageId::SelectItem ? ToClientObjects : holder.GetOwnerId();
        message->mSecondId = holder.GetOwnerId();
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

bool UseInventoryItem(InventoryCategory &category, NameHash item)
{
    const ItemHolder &holder = category.GetHolder();
    if (!holder.HasAuthority())
    {
        if (!holder.IsMirror())
        {
            return category.SelectItem(item);
        }
        PostItemWord(holder, MessageId::SelectItem, category.GetKey(), item, 0);
        return true;
    }
    if (!category.SelectItem(item))
    {
        return false;
    }
    PostItemWord(holder, MessageId::SelectItem, category.GetKey(), item, 1);
    return true;
}

void ChangeInventoryItem(ItemHolder &holder, NameHash category, NameHash item, i32 change)
{
    PostItemWord(holder, MessageId::ChangeItem, category, item, static_cast<u32>(change));
}

void ApplyLoadoutRecord(ItemHolder &holder, NameHash loadout)
{
    const Blueprint *record = FindBlueprint(kLoadoutCategory, loadout);
    EnumerateIndexedAttributes(record,
                               ActorAttribute::kItemList,
                               2,
                               [&holder](u32, NameHash, const AttributeValue &value)
                               {
                                   holder.GiveItem(value.mHash);
                                   return true;
                               });
}

void ItemHolder::GiveItem(NameHash id)
{
    const bool isWeapon = FindBlueprint(kWeaponCategory, id) != nullptr;
    const NameHash group = isWeapon ? kWeaponGroup : kItemGroup;
    ApplyChange(group, id, 0);
    if (Item *weapon = isWeapon ? FindItem(group, id) : nullptr)
    {
        weapon->AddCountReportAdded(kMostUnits); // as many rounds as one can carry
    }
    if (InventoryCategory *category = FindInventoryCategory(group); category && !category->GetCurrentItem())
    {
        category->SetCurrentItem(id);
    }
}
}
