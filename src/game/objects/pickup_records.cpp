#include "game/objects/pickup_records.h"

#include "core/streams/primitives.h"
#include "game/objects/thing_attributes.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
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

void ReadPickupWords(PickupContent &content, Stream &stream)
{
    content.mMatch = ReadStreamU32(stream);
    content.mItem = ReadStreamU32(stream);
    content.mWeapon = ReadStreamU32(stream);
    content.mKind = ToPickupKind(ReadStreamI32(stream));
    content.mRefilled = ReadStreamI32(stream);
    content.mValue = ReadStreamI32(stream);
    content.mQuantity = ReadStreamI32(stream);
}

void WritePickupWords(const PickupContent &content, Stream &stream)
{
    WriteStreamU32(stream, content.mMatch);
    WriteStreamU32(stream, content.mItem);
    WriteStreamU32(stream, content.mWeapon);
    WriteStreamI32(stream, static_cast<i32>(content.mKind));
    WriteStreamI32(stream, content.mRefilled);
    WriteStreamI32(stream, content.mValue);
    WriteStreamI32(stream, content.mQuantity);
}

void ReadReplicatedContent(PickupContent &content, Stream &stream)
{
    ReadPickupWords(content, stream);
    content.mOwner = ReadStreamU32(stream);
    content.mEventValue = ReadStreamI32(stream);
    for (NameHash &effect : content.mEffects)
    {
        effect = ReadStreamU32(stream);
    }
    content.mWasSpawned = ReadStreamBool(stream);
    content.mIsTransient = ReadStreamBool(stream);
    content.mTeam = ReadStreamU32(stream) & 7;
    SkipStreamBytes(stream, 4); // a clock of the flag games
    content.mIsAtHome = ReadStreamBool(stream);
}

void WriteReplicatedContent(const PickupContent &content, Stream &stream)
{
    WritePickupWords(content, stream);
    WriteStreamU32(stream, content.mOwner);
    WriteStreamI32(stream, content.mEventValue);
    for (const NameHash effect : content.mEffects)
    {
        WriteStreamU32(stream, effect);
    }
    WriteStreamBool(stream, content.mWasSpawned);
    WriteStreamBool(stream, content.mIsTransient);
    WriteStreamU32(stream, content.mTeam);
    WriteStreamF32(stream, 0);
    WriteStreamBool(stream, content.mIsAtHome);
}
}
