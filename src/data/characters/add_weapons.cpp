// Weapon data. The models are in data/weapons/.

#include "core/maths/scalar.h"
#include "data/characters/character_names.h"
#include "data/data_set.h"
#include "data/effects/effect_parts.h"
#include "data/people/clip_sets.h"
#include "data/sounds/game_sounds.h"
#include "data/weapons/gun_mount.h"
#include "data/weapons/weapons.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/damage_event.h"
#include "game/weapons/item_types.h"
#include "game/weapons/rounds_attributes.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/data_names.h"

#include <vector>

namespace Kovra
{
namespace
{
struct WeaponRow
{
    const char *mName; // also the default name of its model
    i32 mType;
    const char *mAmmo; // ammunition type; unique to the weapon if it has a clip
    f32 mDamage = 0;
    i32 mPellets = 1;
    f32 mFireRate = 1; // shots a second
    bool mIsAutomatic = false;
    i32 mClip = 0;
    f32 mCarried = 0;                                 // rounds
    f32 mSpread = 1, mMostSpread = 1;                 // degrees
    f32 mBulletSpeed = 1;                             // metres a second
    f32 mPower = 0;                                   // penetration
    f32 mHeadDistance = 0;                            // metres up to which headshots count; -1: always
    f32 mAimFov = 40, mWideFov = 40, mNarrowFov = 40; // degrees
    bool mIsQuiet = false;
    const char *mModel = nullptr;       // if named differently; "": none
    const char *mClips = kSoldierClips; // of the character who holds it
    const char *mStowed = nullptr;      // locator for the stowed weapon; null: on the back
    bool mHasMagazine = false;          // drops it while reloading
    const char *mSound = nullptr;       // weapon whose sounds it uses; null: the one whose model it has
    i32 mShortestBurst = 1, mLongestBurst = 1;
    const char *mHeld = nullptr; // locator on its vehicle; null: held in the hands
    f32 mBlast[4] = {};          // of each round: damage, impulse, inner and outer radius in metres
};

constexpr WeaponRow kWeapons[] = {
    {.mName = "rifle",
     .mType = ItemType::kRifle,
     .mAmmo = "RifleRounds",
     .mDamage = 110,
     .mFireRate = 0.9f,
     .mClip = 5,
     .mCarried = 25,
     .mSpread = 2.5f,
     .mMostSpread = 4,
     .mBulletSpeed = 380,
     .mPower = 160,
     .mHeadDistance = -1,
     .mWideFov = 20,
     .mNarrowFov = 6,
     .mClips = kRifleClips},
    {.mName = "pistol",
     .mType = ItemType::kPistol,
     .mAmmo = "PistolRounds",
     .mDamage = 34,
     .mFireRate = 4,
     .mClip = 8,
     .mCarried = 64,
     .mSpread = 1.2f,
     .mMostSpread = 4,
     .mBulletSpeed = 260,
     .mPower = 20,
     .mHeadDistance = 25,
     .mAimFov = 42,
     .mWideFov = 42,
     .mNarrowFov = 42,
     .mIsQuiet = true,
     .mClips = kPistolClips,
     .mStowed = kHolster,
     .mHasMagazine = true},
    {.mName = "submachine_gun",
     .mType = ItemType::kMachineGun,
     .mAmmo = "SubmachineGunRounds",
     .mDamage = 22,
     .mFireRate = 10,
     .mIsAutomatic = true,
     .mClip = 32,
     .mCarried = 96,
     .mSpread = 1.5f,
     .mMostSpread = 5,
     .mBulletSpeed = 320,
     .mPower = 40,
     .mHeadDistance = 12,
     .mAimFov = 42,
     .mWideFov = 42,
     .mNarrowFov = 42,
     .mStowed = kLeftHip,
     .mHasMagazine = true},
    {.mName = "shotgun",
     .mType = ItemType::kShotgun,
     .mAmmo = "Shells",
     .mDamage = 18,
     .mPellets = 8,
     .mFireRate = 1.1f,
     .mClip = 6,
     .mCarried = 18,
     .mSpread = 5,
     .mMostSpread = 6,
     .mBulletSpeed = 300,
     .mPower = 10,
     .mHeadDistance = 6,
     .mAimFov = 44,
     .mWideFov = 44,
     .mNarrowFov = 44,
     .mClips = kShellClips,
     .mStowed = kLeftOfBack},
    {.mName = "old_rifle",
     .mType = ItemType::kRifle,
     .mAmmo = "OldRounds",
     .mDamage = 20,
     .mClip = 5,
     .mCarried = 200,
     .mSpread = 2.5f,
     .mMostSpread = 4,
     .mBulletSpeed = 380,
     .mPower = 40,
     .mHeadDistance = -1,
     .mModel = "rifle",
     .mClips = kRifleClips},
    {.mName = "machine_gun",
     .mType = ItemType::kMachineGun,
     .mAmmo = "MachineGunRounds",
     .mDamage = 12,
     .mFireRate = 7,
     .mIsAutomatic = true,
     .mClip = 100,
     .mCarried = 1000,
     .mSpread = 3,
     .mMostSpread = 6,
     .mBulletSpeed = 350,
     .mPower = 20,
     .mModel = "machine_gun",
     .mClips = kHeavyClips},
    {.mName = "rampart_gun",
     .mType = ItemType::kMachineGun,
     .mAmmo = "RampartRounds",
     .mDamage = 26,
     .mFireRate = 9,
     .mIsAutomatic = true,
     .mClip = 100,
     .mCarried = 200,
     .mMostSpread = 3,
     .mBulletSpeed = 350,
     .mPower = 40,
     .mHeadDistance = 40,
     .mAimFov = 42,
     .mWideFov = 42,
     .mNarrowFov = 42,
     .mModel = "machine_gun",
     .mClips = "soldier.mounted"},
    {.mName = "binoculars",
     .mType = ItemType::kBinoculars,
     .mAmmo = "",
     .mPellets = 0,
     .mWideFov = 16,
     .mNarrowFov = 5,
     .mIsQuiet = true,
     .mStowed = kLeftHip},
    // Vehicle weapons.
    {.mName = "car_gun",
     .mType = ItemType::kMachineGun,
     .mAmmo = "VehicleRounds",
     .mDamage = 14,
     .mFireRate = 9,
     .mClip = 150,
     .mCarried = 900,
     .mSpread = 1.3f,
     .mMostSpread = 3,
     .mBulletSpeed = 380,
     .mPower = 40,
     .mModel = "armoured_car_gun",
     .mSound = "machine_gun",
     .mShortestBurst = 5,
     .mLongestBurst = 11},
    {.mName = "tank_gun",
     .mType = ItemType::kMachineGun,
     .mAmmo = "TankRounds",
     .mDamage = 12,
     .mFireRate = 8,
     .mClip = 120,
     .mCarried = 900,
     .mSpread = 1.6f,
     .mMostSpread = 3.5f,
     .mBulletSpeed = 380,
     .mPower = 40,
     .mStowed = "SecondGun",
     .mSound = "machine_gun",
     .mShortestBurst = 4,
     .mLongestBurst = 9,
     .mHeld = "SecondGun"},
    {.mName = "tank_cannon",
     .mType = ItemType::kMachineGun,
     .mAmmo = "TankShells",
     .mFireRate = 0.17f,
     .mClip = 1,
     .mCarried = 60,
     .mSpread = 0.5f,
     .mBulletSpeed = 350,
     .mBlast = {95, 260, 1.3f, 5.5f}},
    // Melee only: these never fire.
    {.mName = "claws",
     .mType = ItemType::kRifle,
     .mAmmo = "OldRounds",
     .mIsQuiet = true,
     .mModel = "",
     .mClips = kUndeadClips},
    {.mName = "fists",
     .mType = ItemType::kRifle,
     .mAmmo = "OldRounds",
     .mIsQuiet = true,
     .mModel = "",
     .mClips = kHeavyClips},
};

/// Damage factor by hit zone.
struct ZoneRow
{
    NameHash mAttribute;
    const char *mTable;
    f32 mFactor;
};
constexpr ZoneRow kZones[] = {{ZoneTable::kLimbs, "Limbs", 0.7f},
                              {ZoneTable::kArms, "Chest", 1.2f},
                              {ZoneTable::kHead, "Head", 2.5f},
                              {ZoneTable::kHeadOfBigOnes, "HeadOfBigOnes", 1},
                              {ZoneTable::kBelly, "Belly", 1},
                              {ZoneTable::kHips, "Hips", 1}};

constexpr NameHash kBullet = HashName("Bullet");

class Attributes
{
public:
    void Integer(NameHash name, i32 value) { Add(BlueprintAttributeData::Integer(name, value)); }
    void Float(NameHash name, f32 value) { Add(BlueprintAttributeData::Float(name, value)); }
    void Bool(NameHash name, bool value) { Add(BlueprintAttributeData::Bool(name, value)); }
    void Text(NameHash name, const char *value) { Add(BlueprintAttributeData::Text(name, value)); }
    void Hash(NameHash name, NameHash value) { Add(BlueprintAttributeData::Hash(name, value)); }
    Span<const BlueprintAttributeData> Get() const { return mList; }

private:
    void Add(const BlueprintAttributeData &attribute) { mList.push_back(attribute); }
    std::vector<BlueprintAttributeData> mList;
};
}

static void AddWeapon(DataSet &data, const WeaponRow &row)
{
    using namespace WeaponAttribute;
    Attributes weapon;
    weapon.Integer(kItemType, row.mType);
    weapon.Text(kDisplayName, row.mName); // text key
    weapon.Hash(kModel, HashName(row.mModel ? row.mModel : row.mName));
    weapon.Hash(kHolderClips, HashName(row.mClips));
    if (row.mStowed)
    {
        weapon.Hash(kStowedLocator, HashName(row.mStowed));
    }
    if (row.mHeld)
    {
        weapon.Hash(kHeldLocator, HashName(row.mHeld));
    }
    if (row.mHasMagazine)
    {
        weapon.Hash(kMagazineModel, HashName("magazine"));
    }
    weapon.Hash(kDamageType, row.mBlast[0] > 0 ? kBlastDamage : kBullet);
    weapon.Hash(kAmmoType, HashName(row.mAmmo));
    const NameHash sound = HashNameContinue(HashName("Weapon."),
                                            row.mSound   ? row.mSound
                                            : row.mModel ? row.mModel
                                                         : row.mName);
    weapon.Hash(WeaponSound::kShot, sound);
    weapon.Hash(WeaponSound::kOwnShot, HashNameContinue(sound, kOwnSoundEnding));
    weapon.Hash(kEmptySound, HashName(kEmptyClipSound));
    weapon.Hash(kOwnEmptySound, HashNameContinue(HashName(kEmptyClipSound), kOwnSoundEnding));
    weapon.Hash(kMuzzleFlash,
                HashName(row.mBlast[0] > 0  ? kCannonMuzzleEffect
                         : row.mIsQuiet     ? kQuietMuzzleEffect
                         : row.mIsAutomatic ? kBurstMuzzleEffect
                                            : Names::kMuzzleSmokeEffect));
    weapon.Hash(kShake, HashName(row.mName));
    weapon.Hash(kEachShotShake, HashNameContinue(HashName(row.mName), ".Shot"));
    const bool hasScope = HashName(row.mClips) == HashName(kRifleClips);
    if (hasScope)
    {
        weapon.Hash(kGlintEffect, HashName(Names::kGlintEffect));
    }
    if (row.mNarrowFov < row.mWideFov)
    {
        weapon.Hash(WeaponSound::kZoomIn, HashName(hasScope ? "Scope.ZoomIn" : "Binoculars.ZoomIn"));
        weapon.Hash(WeaponSound::kZoomOut, HashName(hasScope ? "Scope.ZoomOut" : "Binoculars.ZoomOut"));
    }
    weapon.Float(kBaseDamage, row.mDamage);
    weapon.Float(kHitWeight, row.mIsAutomatic ? 0.6f : 1); // flinch less: the next hit follows at once
    weapon.Float(kFireRate, row.mFireRate);
    weapon.Float(kRecoil, row.mDamage * static_cast<f32>(row.mPellets) * 0.00064f); // proportional to damage
    weapon.Float(kBulletSpeed, row.mBulletSpeed);
    weapon.Float(kPenetrationPower, row.mPower);
    weapon.Float(kHeadDistance, row.mHeadDistance);
    weapon.Float(kTargetSpread, row.mSpread);
    weapon.Float(kMinSpread, row.mSpread * 0.25f);
    weapon.Float(kMaxSpread, row.mMostSpread);
    weapon.Float(kSpreadPerShot, (row.mMostSpread - row.mSpread) * 0.25f);
    weapon.Float(kSpreadGrowthRate, 0.2f);
    weapon.Float(kSpreadRecoveryRate, 0.1f);
    weapon.Float(kRecoveryDelay, 0.2f);
    weapon.Float(kCrouchFactor, 0.7f);
    weapon.Float(kProneFactor, 0.4f);
    weapon.Float(kWalkFactor, 1.5f);
    weapon.Float(kRunFactor, 2.5f);
    weapon.Float(kAimFov, row.mAimFov);
    weapon.Float(kWideFov, row.mWideFov);
    weapon.Float(kNarrowFov, row.mNarrowFov);
    weapon.Float(kNearMissOfPlayers, 3);
    weapon.Float(kNearMissOfOthers, 3);
    weapon.Integer(kPelletCount, row.mPellets);
    weapon.Integer(kBurstMin, row.mShortestBurst);
    weapon.Integer(kBurstMax, row.mLongestBurst);
    for (u32 i = 0; i < std::size(kBlast); ++i)
    {
        weapon.Float(kBlast[i], row.mBlast[i]);
    }
    weapon.Integer(kClipCapacity, row.mClip);
    weapon.Bool(kIsAutomatic, row.mIsAutomatic);
    weapon.Bool(kLoadsOneByOne, HashName(row.mClips) == HashName(kShellClips));
    weapon.Bool(kIsQuiet, row.mIsQuiet);
    data.AddBlueprint(kWeaponCategory, {HashName(row.mName), 0, weapon.Get()});

    if (row.mClip == 0 && row.mCarried == 0)
    {
        return;
    }
    Attributes rounds;
    rounds.Float(kMaximumCount, row.mCarried);
    rounds.Hash(RoundsAttribute::kCasing, HashName("casing"));
    if (row.mBlast[0] > 0)
    {
        rounds.Hash(RoundsAttribute::kImpactEffect, HashName(Names::kSmallBlast));
    }
    rounds.Float(RoundsAttribute::kWindFactor, 4); // visible from 100 metres on
    rounds.Hash(RoundsAttribute::kTrailEffect, HashName(Names::kTracerEffect));
    rounds.Hash(RoundsAttribute::kMatchTrailEffect, HashName(Names::kTracerEffect));
    rounds.Hash(RoundsAttribute::kRicochetEffect, HashName(Names::kRicochetEffect));
    data.AddBlueprint(kItemCategory, {HashName(row.mAmmo), 0, rounds.Get()});
}

void AddWeapons(DataSet &data)
{
    for (const WeaponRow &row : kWeapons)
    {
        AddWeapon(data, row);
    }
    Attributes bullet;
    bullet.Bool(DamageTypeAttribute::kSparesHeads, false); // a headshot finishes a downed character
    data.AddBlueprint("damagetype", {kBullet, HashName("Base"), bullet.Get()});
    Attributes silent; // finishes the victim at once
    silent.Bool(DamageTypeAttribute::kIsFinishing, true);
    silent.Bool(DamageTypeAttribute::kPutsDown, false);
    data.AddBlueprint("damagetype", {kMeleeDamage, HashName("Base"), silent.Get()});
    AddGunMount(data);
    Attributes rules;
    for (const ZoneRow &zone : kZones)
    {
        Attributes table;
        table.Float(kBullet, zone.mFactor);
        data.AddBlueprint(kDamageTableCategory, {HashName(zone.mTable), 0, table.Get()});
        rules.Hash(zone.mAttribute, HashName(zone.mTable));
    }
    struct Difficulty
    {
        const char *mName;
        bool mHasDrop, mHasWind;
        f32 mSway; // of the scope; 1: normal
    };
    for (const Difficulty &difficulty : {Difficulty{"easy", false, false, 1},
                                         Difficulty{"medium", true, true, 1},
                                         Difficulty{"hard", true, true, 1.5f}})
    {
        Attributes sway;
        sway.Float(HashName("XAmp"), 0.0025f / kDegree * difficulty.mSway);
        sway.Float(HashName("YAmp"), 0.01f / kDegree * difficulty.mSway);
        data.AddBlueprint("ScopeMovement", {HashName(difficulty.mName), 0, sway.Get()});
        Attributes all = rules;
        all.Bool(BallisticRule::kBulletDrop, difficulty.mHasDrop);
        all.Bool(BallisticRule::kWind, difficulty.mHasWind);
        all.Float(HashName("KillFactorMinimum"), 0.5f);
        all.Hash(HashName("ScopeMovementBlueprint"), HashName(difficulty.mName));
        data.AddBlueprint("GameRules", {HashName(difficulty.mName), 0, all.Get()});
    }
}
}
