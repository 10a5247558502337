#include "game/objects/pickup_records.h"

#include "core/streams/record_fields.h"
#include "game/objects/thing_attributes.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
f32 gFlagTime = 0;

static PickupKind ToPickupKind(i32 kind)
{
    return kind >= 0 && kind <= i32(PickupKind::Tag) ? PickupKind(kind) : PickupKind::Nothing;
}

void ReadPickupContent(PickupContent &content, const Blueprint &blueprint)
{
    constexpr NameHash kEffects[] = {0x0AA2EC13, PickupAttribute::kTakenSound, 0xB53A9ACE, 0x7965491A};
    content.mMatch = GetBlueprintInt(&blueprint, WeaponAttribute::kAmmoType, 0);
    content.mItem = GetBlueprintInt(&blueprint, PickupAttribute::kItem, 0);
    content.mWeapon = GetBlueprintInt(&blueprint, PickupAttribute::kWeapon, 0);
    content.mKind = ToPickupKind(GetBlueprintInteger(&blueprint, PickupAttribute::kKind, 0));
    content.mRefilled = GetBlueprintInteger(&blueprint, WeaponAttribute::kItemType, 0);
    content.mValue = GetBlueprintInteger(&blueprint, 0x463E48CD, 0);
    content.mQuantity = GetBlueprintInteger(&blueprint, PickupAttribute::kQuantity, 0);
    for (u32 i = 0; i < 4; ++i)
    {
        content.mEffects[i] = GetBlueprintInt(&blueprint, kEffects[i], 0);
    }
}

void TransferPickupWords(RecordFields &fields, const PickupContent &content)
{
    fields(content.mMatch, content.mItem, content.mWeapon, content.mKind);
    fields.Set(content.mKind, ToPickupKind(i32(content.mKind)));
    fields(content.mRefilled, content.mValue, content.mQuantity);
}

void TransferFields(RecordFields &fields, const PickupContent &content)
{
    TransferPickupWords(fields, content);
    fields(content.mOwner, content.mEventValue, content.mEffects, content.mWasSpawned, content.mIsTransient);
    fields(content.mTeam);
    fields.Set(content.mTeam, content.mTeam & 7);
    fields(gFlagTime);
    fields(content.mIsAtHome);
}
}
