#pragma once

#include "game/cameras/shakes/camera_shakes.h"
#include "game/weapons/model_emitter.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_sounds.h"

namespace Kovra
{
class ActorClient;
struct AmmoRecord;

/// Actions of a firearm, by the codes in its messages.
enum class FireMode : u8
{
    None,
    Reload,
    Automatic, // while the trigger is held
    Single,    // a shot or a burst
};

/// From the weapon's data. Angles in radians, times in seconds.
struct FirearmTuning
{
    f32 mMinSpread = 0, mMaxSpread = 0.3f, mTargetSpread = 0.1f;
    f32 mSpreadPerShot = 0.03f;
    f32 mSpreadGrowthRate = 0.3f, mSpreadRecoveryRate = 0.3f; // a second
    f32 mRecoveryDelay = 0.25f;
    f32 mProneFactor = 0.3f, mCrouchFactor = 0.6f, mStandFactor = 1; // of the spread
    f32 mWalkFactor = 2, mRunFactor = 4, mMountedFactor = 0.5f;
    f32 mFireRate = 1; // shots a second
    f32 mBulletSpeed = 300;
    f32 mHeadDistance = 0; // up to there headshots count; below 0: everywhere
    u32 mPelletCount = 1;
    u32 mBurstMin = 1, mBurstMax = 1;
    u32 mClipCapacity = 10;
    bool mIsAutomatic = false;
    bool mIsQuiet = false;
    bool mUsesNoAmmo = false;
    bool mScalesSpread = false; // that each shot adds, by the factors above
    bool mLoadsOneByOne = false;
    bool mCanReloadByHand = true;
    bool mIsTimedByClips = false; // the next shot waits for the clip of the last one
    NameHash mAmmoType = 0;
    NameHash mScopedDamageType = 0;
    NameHash mMagazineModel = 0;
    NameHash mEmptySound = 0, mOwnEmptySound = 0;
    NameHash mMuzzleFlash = 0;
    NameHash mShake = 0, mEachShotShake = 0;
    NameHash mLaunchedItem = 0;
    NameHash mRecoilCurve = 0;
    f32 mRecoil = 0; // of the view: how fast it is thrown up, radians a second
    // The AI's spread.
    NameHash mSpreadCurve = 0;
    f32 mSpreadCurveRange = 200; // metres
    f32 mCrouchedTargetFactor = 1;
    /// For explosive bullets.
    struct Blast
    {
        f32 mDamage = 0, mImpulse = 0;
        f32 mInnerRadius = 0, mOuterRadius = 0; // metres
    } mBlast;
};

class Firearm : public Weapon
{
public:
    Firearm(InventoryCategory &category, NameHash id);

    const FirearmTuning &GetTuning() const { return mTuning; }

    // The clip and the rounds beside it.
    u32 GetClipRounds() const { return mClipRounds; }
    void SetClipRounds(u32 rounds);
    AmmoRecord *GetWeaponAmmoRecord() const;
    bool CanReload() const;

    // For guns that resume firing after a checkpoint. Seconds, and shots.
    f32 GetTimeToShot() const { return mRefireTimer > 0 ? mRefireTimer : 0; }
    u32 GetBurstLeft() const;
    /// Call it before the gun is drawn: its next burst is the rest of the last one.
    void ResumePace(f32 timeToShot, u32 burstLeft);
    bool IsWaiting() const { return mRefireTimer > 0; }
    bool HasBurstToEnd() const { return mResumedBurst > 0; }

    /// Each frame: applies the buttons that this machine's player presses.
    void HandlePlayerWeaponInput(bool isHeld, bool isFirePressed, bool isReloadPressed);

    // Aiming (shot_aim.cpp).
    /// Half the angle of the cone in which shots fly, radians.
    f32 GetSpread() const { return mSpread; }
    f32 GetShotRange() const { return mClassCode == 0 ? 1000.0f : 500.0f; }
    void ComputeMuzzlePosition(Vector3 &outPosition, Matrix3 &outOrientation) const;
    /// Start and direction of a shot that is fired now.
    void ComputeShotOrigin(Vector3 &outOrigin, Vector3 &outDirection) const;
    /// Returns the point that the player's shot would hit, or the end of its range.
    Vector3 FindAimedPoint() const;

    void LoadItemData() override;
    void TransferFields(RecordFields &fields, bool isReplicated) const override;
    void SetUnits(u32 count) override { SetClipRounds(count); }
    u32 GetUnits() const override { return mClipRounds; }
    bool IsEmpty() const override { return mClipRounds == 0; }
    bool IsFull() const override { return mClipRounds >= mTuning.mClipCapacity; }
    bool IsAutomatic() const override { return mTuning.mIsAutomatic; }
    bool HasEndlessAmmo() const;
    u32 AddCountReportAdded(u32 count) override;
    bool HasRoom() const override;
    void OnItemStateChanged(ItemState before, ItemState now) override;
    void UpdateItemLocal() override;
    void UpdateItemEffects() override;
    bool HandleItemMessage(const EntityMessage &message) override;
    void ReleaseFromOwner() override;
    /// Host: returns false if a guest who reports a hit can't have fired this shot yet, or has told of no round for it.
    [[nodiscard]] bool TakeGuestsShot(i32 shot);

    /// Call it when the zoom of its sight changes.
    void PlayZoomSound(bool zoomsIn);

private:
    FireMode GetFireMode() const { return static_cast<FireMode>(GetActionCode()); }
    bool IsReloading() const;
    bool CanReloadNow() const;
    f32 GetStanceSpreadFactor() const;
    f32 ComputeTargetSpread() const;
    void UpdateSpread(f32 time);
    void UpdateActing(f32 time);
    void UpdateRecovering();
    void UpdateReload();
    void CompleteReload();
    f32 GetShotInterval() const;
    void TryAutoReload();
    void SendAmmoState();
    void TopUpReserve();
    u32 CountShots(f32 time);
    void UpdateFiringLoop(f32 time);
    void Fire(u32 shots);
    f32 GetAiSpreadFactor() const;

    // Effects and sounds (firearm_presentation.cpp).
    Vector3 FindSoundPlace() const;
    void PlayWeaponEvent(WeaponEvent event);
    void PlayEmptySound() const;
    void UpdateFireSounds();
    void PlayShotPresentation();
    void ShowMuzzle();
    void ThrowUpView() const;
    void ShakeView();
    void StrainOwner(f32 time);
    void EjectCasing();
    void DropMagazine();

    FirearmTuning mTuning;
    u32 mClipRounds = 10;
    u32 mBurstSize = 1, mBurstLeft = 0;
    u32 mResumedBurst = 0; // shots
    bool mIsTriggerHeld = false;
    bool mHasSentAmmo = false; // for this reload
    f32 mSpread = 0.1f;
    f32 mRecoveryTimer = 0;
    f32 mRefireTimer = 0;
    f32 mStrainTimer = 0;  // seconds until its owner's breath is heard again
    f32 mLastAmmoTime = 0; // stamp of the last message
    // Host: what a guest's machine has told of his shots.
    f32 mGuestsShotTime = 0;
    i32 mGuestsRounds = 0;   // that he has fired, less the shots that have hit
    i32 mGuestsLastShot = 0; // serial of the last one that has hit
    u32 mGuestsHitsLeft = 0; // of that one
    u32 mFiringFrame = ~0u;
    bool mHasDroppedMagazine = false; // in this reload
    bool mHasFlash = false;           // yet to be shown
    bool mHasCasing = false;          // yet to be ejected
    ModelEmitter mCasings;
    ModelEmitter mMagazines;
    WeaponSounds mSounds;
    ShakeId mFireShake = kNoShake; // while it fires
};

/// Returns the direction, deflected by a point of the unit disc.
Vector3 ApplySpreadToDirection(const Vector3 &direction, const Vector2 &point, f32 spread);

/// A player's shot may be followed by the bullet camera.
extern bool gIsBulletCamEnabled;

/// Returns a new serial for a shot of a player on this machine. Hits and kills refer to it.
i32 NextLocalShotSerial();
/// Call it when a level begins.
void ResetShotSerials();

/// Each frame: passes the controls of this machine's player to the weapon in his character's hands.
void HandlePlayerWeapon(const ActorClient &character);

/// A step of start-up: lets the game create firearms from data and cameras read their values; console names.
void StartWeapons();
}
