#include "game/weapons/ammo_record.h"

#include "core/streams/record_fields.h"
#include "game/characters/actor_attributes.h"
#include "game/weapons/rounds_attributes.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{
static constexpr u32 kVersion = 14;

bool LoadAmmoData(AmmoRecord &record)
{
    const Blueprint *data = FindBlueprint(kItemCategory, record.mId);
    if (!data)
    {
        return false;
    }
    if (!record.mIsUnlimited)
    {
        record.mCount = 0;
    }
    struct NameField
    {
        NameHash AmmoRecord::*mField;
        NameHash mAttribute;
    };
    static constexpr NameField kNames[] = {{&AmmoRecord::mDamageType, 0xFF85A8EF},
                                           {&AmmoRecord::mImpactEffect, RoundsAttribute::kImpactEffect},
                                           {&AmmoRecord::mRicochetEffect, RoundsAttribute::kRicochetEffect},
                                           {&AmmoRecord::mExitEffect, 0x2561750E},
                                           {&AmmoRecord::mPresentation, 0x06426847},
                                           {&AmmoRecord::mMuzzleFlash, WeaponAttribute::kMuzzleFlash},
                                           {&AmmoRecord::mCasingModel, RoundsAttribute::kCasing}};
    for (const NameField &field : kNames)
    {
        record.*field.mField = GetBlueprintInt(data, field.mAttribute, 0);
    }
    record.mTrailEffects[0] = GetBlueprintInt(data, RoundsAttribute::kTrailEffect, 0);
    record.mTrailEffects[1] = GetBlueprintInt(data, 0xEEDDACE5, 0);
    record.mAdversarialTrailEffects[0] = GetBlueprintInt(data, RoundsAttribute::kMatchTrailEffect, 0);
    record.mAdversarialTrailEffects[1] = GetBlueprintInt(data, 0xA6D99CE8, 0);
    record.mMaximumCount =
        static_cast<u32>(std::fmax(0.0f, std::nearbyint(GetBlueprintFloat(data, WeaponAttribute::kMaximumCount, 0))));
    record.mWindFactor = GetBlueprintFloat(data, RoundsAttribute::kWindFactor, 0);
    record.mGravity = GetBlueprintFloat(data, RoundsAttribute::kGravity, 10);
    record.mDamageFactor = GetBlueprintFloat(data, 0xEF6FAF46, 1);
    record.mImpulse = GetBlueprintFloat(data, 0x5B2F3036, 0);
    return true;
}

void TransferFields(RecordFields &fields, const AmmoRecord &record)
{
    // Words to skip around the fields of older versions. The data has their values.
    struct Layout
    {
        u8 mBeforeId, mBeforeCount, mBeforeUnlimited, mAtEnd;
    };
    static constexpr u8 kNone = 0xFF;
    static constexpr Layout kLayouts[] = {{0, kNone, kNone, 3},
                                          {0, kNone, kNone, 4},
                                          {0, kNone, kNone, 7},
                                          {5, kNone, kNone, 7},
                                          {6, kNone, kNone, 7},
                                          {6, 2, kNone, 4},
                                          {6, 2, 1, 3},
                                          {6, 2, 1, 4},
                                          {1, 2, 1, 4},
                                          {1, 4, 1, 4},
                                          {1, 4, 1, 4},
                                          {1, 4, 1, 6},
                                          {1, 4, 1, 23},
                                          {1, 5, 1, 23},
                                          {0, 0, 0, 0}};
    const u32 version = fields.Version(kVersion);
    if (fields.HasFailed())
    {
        return;
    }
    const Layout &layout = kLayouts[version];
    fields.Unused(layout.mBeforeId * 4);
    fields(record.mId);
    if (fields.IsReading())
    {
        LoadAmmoData(fields.Edit(record));
    }
    if (layout.mBeforeCount != kNone)
    {
        fields.Unused(layout.mBeforeCount * 4);
        fields(record.mCount);
    }
    if (layout.mBeforeUnlimited != kNone)
    {
        fields.Unused(layout.mBeforeUnlimited * 4);
        fields(record.mIsUnlimited);
    }
    fields.Unused(layout.mAtEnd * 4);
}
}
