#include "game/weapons/hit_zones.h"

#include "game/characters/character_types.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
u32 GetHitZone(u32 bone)
{
    static constexpr u8 kZones[] = {12, 11, 12, 9, 9, 6, 6, 7, 7, 8, 8, 4, 4,  5,  5,  2,  2,  3,  0,  0,
                                    1,  7,  5,  7, 7, 6, 8, 5, 5, 4, 9, 9, 11, 12, 12, 12, 12, 12, 12, 12,
                                    7,  7,  7,  7, 7, 7, 7, 7, 7, 7, 7, 5, 5,  5,  5,  5,  5,  5,  5,  5,
                                    5,  7,  3,  1, 8, 8, 8, 8, 8, 8, 8, 8, 8,  8,  8,  8,  8,  8};
    static_assert(sizeof(kZones) == 78);
    return bone < sizeof(kZones) ? kZones[bone] : 13;
}

f32 GetHitZoneDamageMultiplier(u32 bone, NameHash damageType, CharacterType type)
{
    const Blueprint *rules = GetGameRulesBlueprint();
    const u32 zone = GetHitZone(bone);
    NameHash table = zone < 4    ? ZoneTable::kLimbs
                     : zone < 8  ? ZoneTable::kArms
                     : zone == 8 ? ZoneTable::kHead
                     : zone == 9 ? ZoneTable::kBelly
                                 : ZoneTable::kHips;
    if (zone == kHeadZone && type == CharacterType::Big && GetBlueprintInt(rules, ZoneTable::kHeadOfBigOnes, 0) != 0)
    {
        table = ZoneTable::kHeadOfBigOnes;
    }
    return LookupDamageTableMultiplier(GetBlueprintInt(rules, table, 0), damageType);
}
}
