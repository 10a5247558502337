#include "game/weapons/firearm.h"

#include "core/console/registry.h"
#include "core/maths/scalar.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "core/time/rate_limit.h"
#include "entity/messages/message_router.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/characters.h"
#include "game/characters/item_holder.h"
#include "game/weapons/item_types.h"
#include "game/weapons/weapon_attributes.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <new>

namespace Kovra
{
bool gIsBulletCamEnabled = true;

static constexpr u32 kVersion = 6;
static constexpr u32 kCountMask = 0x3FF;

Firearm::Firearm(InventoryCategory &category, NameHash id) : Weapon(category, id)
{
    AllowStates(0xA0);
}

static bool AllowsSingleRounds()
{
    constexpr NameHash kNeverSingle = 0xF5ECE2B5;
    return gGameSettings.mOptions.mSingleBulletReload &&
           !GetBlueprintBool(GetGameRulesBlueprint(), kNeverSingle, false);
}

void Firearm::LoadItemData()
{
    Weapon::LoadItemData();
    const Blueprint *data = GetDataRecord();
    if (!data)
    {
        return;
    }
    using namespace WeaponAttribute;
    struct Row
    {
        f32 FirearmTuning::*mField;
        NameHash mAttribute;
        f32 mDefault;
        bool mIsAngle;
    };
    static constexpr Row kRows[] = {{&FirearmTuning::mMinSpread, kMinSpread, 0, true},
                                    {&FirearmTuning::mMaxSpread, kMaxSpread, 1, true},
                                    {&FirearmTuning::mTargetSpread, kTargetSpread, 1, true},
                                    {&FirearmTuning::mSpreadPerShot, kSpreadPerShot, 1, true},
                                    {&FirearmTuning::mSpreadGrowthRate, kSpreadGrowthRate, 1, false},
                                    {&FirearmTuning::mSpreadRecoveryRate, kSpreadRecoveryRate, 1, false},
                                    {&FirearmTuning::mRecoveryDelay, kRecoveryDelay, 1, false},
                                    {&FirearmTuning::mProneFactor, kProneFactor, 1, false},
                                    {&FirearmTuning::mCrouchFactor, kCrouchFactor, 1, false},
                                    {&FirearmTuning::mStandFactor, kStandFactor, 1, false},
                                    {&FirearmTuning::mWalkFactor, kWalkFactor, 1, false},
                                    {&FirearmTuning::mRunFactor, kRunFactor, 1, false},
                                    {&FirearmTuning::mMountedFactor, kMountedFactor, 1, false},
                                    {&FirearmTuning::mFireRate, kFireRate, 0, false},
                                    {&FirearmTuning::mBulletSpeed, kBulletSpeed, 300, false},
                                    {&FirearmTuning::mHeadDistance, kHeadDistance, 0, false},
                                    {&FirearmTuning::mRecoil, kRecoil, 0, false},
                                    {&FirearmTuning::mSpreadCurveRange, kSpreadCurveRange, 200, false},
                                    {&FirearmTuning::mCrouchedTargetFactor, kCrouchedTargetFactor, 1, false}};
    for (const Row &row : kRows)
    {
        mTuning.*row.mField = GetBlueprintFloat(data, row.mAttribute, row.mDefault) * (row.mIsAngle ? kDegree : 1);
    }
    // A weapon that never fires again, or a bullet that never arrives, would be stuck for good.
    mTuning.mFireRate = mTuning.mFireRate > 0 ? mTuning.mFireRate : 1;
    mTuning.mBulletSpeed = std::max(mTuning.mBulletSpeed, 25.0f);
    const auto readCount = [data](NameHash attribute, i32 otherwise)
    { return static_cast<u32>(std::clamp(GetBlueprintInteger(data, attribute, otherwise), 0, 1000)); };
    mTuning.mPelletCount = std::min(readCount(kPelletCount, 0), 64u);
    mTuning.mBurstMin = readCount(kBurstMin, 0);
    mTuning.mBurstMax = readCount(kBurstMax, 0);
    mTuning.mClipCapacity = readCount(kClipCapacity, 10);
    mTuning.mIsAutomatic = GetBlueprintBool(data, kIsAutomatic, false);
    mTuning.mIsQuiet = GetBlueprintBool(data, kIsQuiet, false);
    mTuning.mUsesNoAmmo = GetBlueprintBool(data, kUsesNoAmmo, false);
    mTuning.mScalesSpread = GetBlueprintBool(data, kScalesSpread, false);
    mTuning.mLoadsOneByOne = GetBlueprintBool(data, kLoadsOneByOne, false) &&
                             (AllowsSingleRounds() || !GetBlueprintBool(data, kAsksForSingleRounds, true));
    mTuning.mCanReloadByHand = GetBlueprintBool(data, kCanReloadByHand, true);
    mTuning.mIsTimedByClips = GetBlueprintBool(data, kIsTimedByClips, false);
    mTuning.mAmmoType = GetBlueprintInt(data, kAmmoType, 0);
    mTuning.mScopedDamageType = GetBlueprintInt(data, kScopedDamageType, 0);
    mTuning.mMagazineModel = GetBlueprintInt(data, kMagazineModel, 0);
    mTuning.mMuzzleFlash = GetBlueprintInt(data, kMuzzleFlash, 0);
    mTuning.mShake = GetBlueprintInt(data, kShake, 0);
    mTuning.mEachShotShake = GetBlueprintInt(data, kEachShotShake, 0);
    mTuning.mLaunchedItem = GetBlueprintInt(data, kLaunchedItem, 0);
    mTuning.mRecoilCurve = GetBlueprintInt(data, kRecoilCurve, 0);
    mTuning.mSpreadCurve = GetBlueprintInt(data, kSpreadCurve, 0);
    mTuning.mBlast = {GetBlueprintFloat(data, kBlast[0], 0),
                      GetBlueprintFloat(data, kBlast[1], 0),
                      GetBlueprintFloat(data, kBlast[2], 0),
                      GetBlueprintFloat(data, kBlast[3], 0)};
    mSounds.Load(*data);
    mTuning.mEmptySound = GetBlueprintInt(data, kEmptySound, 0);
    mTuning.mOwnEmptySound = GetBlueprintInt(data, kOwnEmptySound, 0);
    mClipRounds = mTuning.mClipCapacity;
}

// Rounds

void Firearm::SetClipRounds(u32 rounds)
{
    mClipRounds = std::min(rounds, mTuning.mClipCapacity);
}

AmmoRecord *Firearm::GetWeaponAmmoRecord() const
{
    return GetHolder().FindOrCreateAmmo(mTuning.mAmmoType);
}

/// Returns true for AIs, and for players' pistols if the rules say so.
bool Firearm::HasEndlessAmmo() const
{
    return !QueryOwnerState(GetHolder()) ||
           (mItemType == ItemType::kPistol && gGameSettings.mOptions.mInfinitePistolAmmo);
}

bool Firearm::CanReload() const
{
    const AmmoRecord *ammo = IsFull() ? nullptr : GetWeaponAmmoRecord();
    return !IsFull() && ((ammo && ammo->GetCount() > 0) || HasEndlessAmmo());
}

u32 Firearm::AddCountReportAdded(u32 count)
{
    AmmoRecord *ammo = GetWeaponAmmoRecord();
    if (!ammo || ammo->mIsUnlimited)
    {
        return 0;
    }
    const u32 taken = std::min(count, ammo->mMaximumCount - std::min(ammo->mCount, ammo->mMaximumCount));
    ammo->mCount += taken;
    const u32 before = mClipRounds; // the rest goes into the clip
    SetClipRounds(mClipRounds + count - taken);
    return taken + mClipRounds - before;
}

bool Firearm::HasRoom() const
{
    const AmmoRecord *ammo = GetWeaponAmmoRecord();
    return !ammo || ammo->mCount < ammo->mMaximumCount || !IsFull();
}

/// Keeps a minimum reserve for the weapon in a player's hands, if the rules say so.
void Firearm::TopUpReserve()
{
    constexpr NameHash kAmmoRules = 0x0F08F1AF, kLeastReserve = 0xCD8CCA03; // rounds
    const i32 least = GetBlueprintInteger(FindBlueprint(kTuningCategory, kAmmoRules), kLeastReserve, 0);
    if (least <= 0 || !GetHolder().HasAuthority() || !QueryOwnerState(GetHolder()))
    {
        return;
    }
    AmmoRecord *ammo = GetWeaponAmmoRecord();
    const u32 wanted = ammo ? std::min(static_cast<u32>(least), ammo->mMaximumCount) : 0;
    if (ammo && !ammo->mIsUnlimited && ammo->mCount < wanted)
    {
        ammo->mCount = wanted;
        SendAmmoState();
    }
}

void Firearm::CompleteReload()
{
    u32 rounds = mTuning.mLoadsOneByOne ? 1 : mTuning.mClipCapacity - mClipRounds;
    AmmoRecord *ammo = GetWeaponAmmoRecord();
    if (!HasEndlessAmmo())
    {
        rounds = std::min(rounds, ammo ? ammo->GetCount() : 0);
    }
    if (ammo && !ammo->mIsUnlimited)
    {
        ammo->mCount -= std::min(rounds, ammo->mCount);
    }
    SetClipRounds(mClipRounds + rounds);
}

/// Sends the rounds to the copies, which neither count shots nor reload by themselves.
void Firearm::SendAmmoState()
{
    if (!GetHolder().HasAuthority())
    {
        return;
    }
    const AmmoRecord *ammo = GetWeaponAmmoRecord();
    const u32 counts = std::min(mClipRounds, kCountMask) << 10 | std::min(ammo ? ammo->GetCount() : 0u, kCountMask);
    if (EntityMessage *message =
            CreateEntityMessage(MessageId::AmmoState, ItemPayload{GetCategory().GetKey(), GetId(), counts}))
    {
        message->mAddress = message->mSecondId = GetHolder().GetOwnerId();
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

bool Firearm::HandleItemMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::AmmoState && message.mId != MessageId::ItemCount)
    {
        return Weapon::HandleItemMessage(message);
    }
    const auto *state = message.GetPayload<ItemPayload>();
    if (!state || message.mTimeStamp < mLastAmmoTime || GetHolder().HasAuthority())
    {
        return true;
    }
    mLastAmmoTime = message.mTimeStamp;
    const u32 rounds = state->mCounts >> 10 & kCountMask;
    mGuestsRounds += mClipRounds > rounds ? static_cast<i32>(mClipRounds - rounds) : 0;
    SetClipRounds(rounds);
    if (AmmoRecord *ammo = GetWeaponAmmoRecord())
    {
        ammo->mCount = std::min(state->mCounts & kCountMask, ammo->mMaximumCount);
    }
    return true;
}

bool Firearm::TakeGuestsShot(i32 shot)
{
    constexpr f32 kDelay = 2;    // seconds
    constexpr u32 kMostHits = 8; // of one bullet
    const bool isNew = shot != mGuestsLastShot || mGuestsHitsLeft == 0;
    const f32 interval = mTuning.mIsTimedByClips ? 0 : 1 / mTuning.mFireRate;
    const i32 ahead = 2 + static_cast<i32>(mTuning.mFireRate); // hits are reported before the rounds
    if (isNew && ((!mTuning.mUsesNoAmmo && mGuestsRounds + ahead <= 0) ||
                  !TakeTime(mGuestsShotTime, interval, gFrameTimer.mGameClock, kDelay + interval)))
    {
        return false;
    }
    mGuestsRounds -= isNew;
    mGuestsLastShot = shot;
    mGuestsHitsLeft = (isNew ? std::max(mTuning.mPelletCount, 1u) * kMostHits : mGuestsHitsLeft) - 1;
    return true;
}

// Records

void Firearm::TransferFields(RecordFields &fields, bool isReplicated) const
{
    const u32 version = isReplicated ? kVersion : fields.Version(kVersion);
    if (version < 4)
    {
        return fields.Fail("a firearm of an unknown form");
    }
    Weapon::TransferFields(fields, isReplicated);
    fields(mBurstSize);
    if (version >= 5)
    {
        fields.Value(mTuning.mAmmoType); // which the data names now
    }
    if (version >= 6)
    {
        const u32 rounds = fields.Value(mClipRounds);
        if (fields.IsReading())
        {
            fields.Edit(*this).SetClipRounds(rounds);
        }
    }
}

// Start-up

static Item *MakeFirearm(InventoryCategory &category, NameHash id)
{
    auto *weapon = new (std::nothrow) Firearm(category, id);
    if (weapon)
    {
        weapon->LoadItemData();
    }
    return weapon;
}

/// No bullet paths are shown: their two variables can only be set.
static void RegisterWeaponVariables()
{
    static i32 sShowsPaths;
    static f32 sPathSeconds;
    sShowsPaths = 0;
    sPathSeconds = 30;
    gIsBulletCamEnabled = true;
    RegisterIntVariable(u"Dravik2.Weapon.ShowBulletPath", &sShowsPaths, 0, 1);
    RegisterFloatVariable(u"Dravik2.Weapon.BulletPathLifetime", &sPathSeconds, 0, 500);
    RegisterBoolVariable(u"Dravik2.Weapon.EnableBulletCam", &gIsBulletCamEnabled);
}

void StartWeapons()
{
    RegisterWeaponVariables();
    SetWeaponMaker(MakeFirearm);
}
}
