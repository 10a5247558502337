#pragma once

// Reserve ammunition, by type. The data says what a type does; a record only adds how many rounds there are.

#include "core/types.h"

namespace Kovra
{
class RecordFields;

struct AmmoRecord
{
    NameHash mId = 0; // blueprint of the items' category

    // Read from there.
    NameHash mDamageType = 0;
    NameHash mImpactEffect = 0;
    NameHash mRicochetEffect = 0;
    NameHash mExitEffect = 0;
    NameHash mTrailEffects[2] = {};
    NameHash mAdversarialTrailEffects[2] = {};
    NameHash mPresentation = 0; // replaces the weapon's own when not 0
    NameHash mMuzzleFlash = 0;  // like mPresentation
    NameHash mCasingModel = 0;
    u32 mMaximumCount = 0;
    f32 mWindFactor = 0;
    f32 mGravity = 10; // metres a second squared
    f32 mDamageFactor = 1;
    f32 mImpulse = 0; // of a hit, newton seconds

    u32 mCount = 0;
    bool mIsUnlimited = false; // counts as full

    u32 GetCount() const { return mIsUnlimited ? mMaximumCount : mCount; }
};

/// Fills the record from the data. Returns false, and leaves it unchanged, if the data has no such id.
bool LoadAmmoData(AmmoRecord &record);

void TransferFields(RecordFields &fields, const AmmoRecord &record);
}
