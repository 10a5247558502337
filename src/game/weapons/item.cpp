#include "game/weapons/item.h"

#include "core/streams/record_fields.h"
#include "entity/classes/logic/logic_hooks.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/character_types.h"
#include "game/characters/inventory_category.h"
#include "game/characters/item_holder.h"
#include "game/weapons/consumable_item.h"
#include "game/weapons/item_types.h"
#include "game/weapons/placeable_item.h"
#include "game/weapons/thrown_item.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace Kovra
{
static constexpr u32 kVersion = 6;

Item::Item(ItemKind kind, InventoryCategory &category, NameHash id) : mKind(kind), mCategory(category), mId(id)
{
    if (id != 0)
    {
        category.RegisterCategoryItem(*this);
    }
}

ItemHolder &Item::GetHolder() const
{
    return mCategory.GetHolder();
}

/// Converts a count, which is a float in the data.
static u32 ToCount(f32 value)
{
    return value > 0 ? static_cast<u32>(std::nearbyint(std::min(value, 1e9f))) : 0;
}

void Item::LoadItemData()
{
    const Blueprint *data = GetDataRecord();
    if (!data)
    {
        return;
    }
    mAnimationSet = GetBlueprintInt(data, 0x8AF75923, 0);
    mMaximumCount = ToCount(GetBlueprintFloat(data, WeaponAttribute::kMaximumCount, 1));
    mCount = ToCount(GetBlueprintFloat(data, WeaponAttribute::kCount, 1));
    mItemType = GetBlueprintInteger(data, WeaponAttribute::kItemType, 0);
    mClassCode = GetBlueprintInteger(data, 0xBA8879A4, 0);
}

const Blueprint *Item::GetDataRecord() const
{
    return FindBlueprint(kItemCategory, mId);
}

const char *Item::GetDisplayName() const
{
    return GetBlueprintString(GetDataRecord(), WeaponAttribute::kDisplayName, "????");
}

const char *Item::GetDescription() const
{
    return GetBlueprintString(GetDataRecord(), 0x8CB0589F, "????");
}

Posture Item::GetPostureOverride() const
{
    return Posture::None;
}

SpeedClass Item::GetMaxMoveLevel() const
{
    return SpeedClass::Sprint;
}

bool Item::IsOwnerOut() const
{
    const ActorClient *owner = GetHolder().GetActorClient();
    return !owner || owner->GetHealth() <= 0 || owner->IsDowned() || (owner->IsControlledByPlayer() && IsInCutscene());
}

u32 Item::RemoveCount(u32 count)
{
    SetCount(mCount - std::min(count, mCount));
    return mCount;
}

u32 Item::AddCount(u32 count)
{
    const u32 room = mMaximumCount - std::min(mCount, mMaximumCount);
    SetCount(mCount + std::min(count, room));
    return mCount;
}

u32 Item::AddCountReportAdded(u32 count)
{
    const u32 before = mCount;
    return AddCount(count) - before;
}

void Item::SetCount(u32 count)
{
    if (!mIsUnlimited)
    {
        mCount = count;
    }
}

void Item::TransferFields(RecordFields &fields, bool isReplicated) const
{
    const u32 action = isReplicated ? fields.Value(u32(mActionCode)) : 0;
    const u32 version = isReplicated ? kVersion : fields.Version(kVersion);
    if (version < 3 || action > 15)
    {
        return fields.Fail("an item of an unknown form");
    }
    fields(mTag);
    fields.Unused(version == 3 ? 4 : 0);
    if (version < 5)
    {
        fields.Set(mCount, ToCount(fields.Value(0.0f)));
        fields.Set(mMaximumCount, ToCount(fields.Value(0.0f)));
    }
    else
    {
        fields(mCount, mMaximumCount);
    }
    fields.If(version >= 6, mIsUnlimited);
    if (fields.IsReading() && !fields.HasFailed() && action != 0)
    {
        fields.Edit(*this).ApplyItemSelection(ItemState::Stowed, static_cast<u8>(action), 0);
    }
}

/// Returns null for types of weapons.
static Item *MakeItemOfType(i32 type, NameHash id, InventoryCategory &category)
{
    switch (type)
    {
    case ItemType::kMedicine:
        return new (std::nothrow) ConsumableItem(category, id);
    case ItemType::kHeavy:
    case ItemType::kGrenade:
    case ItemType::kOtherThrown:
        return new (std::nothrow) ThrownItem(category, id);
    case ItemType::kMine:
    case ItemType::kSatchel:
        return new (std::nothrow) PlaceableItem(category, id);
    case ItemType::kTripMine:
        return new (std::nothrow) CarriedPlaceableItem(category, id);
    default:
        return nullptr;
    }
}

Item *CreateItemFromRecord(NameHash id, InventoryCategory &category)
{
    const Blueprint *data = FindBlueprint(kItemCategory, id);
    Item *item =
        data ? MakeItemOfType(GetBlueprintInteger(data, WeaponAttribute::kItemType, 0), id, category) : nullptr;
    if (item)
    {
        item->LoadItemData();
    }
    return item;
}
}
