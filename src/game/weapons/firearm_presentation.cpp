// Effects, sounds and recoil of firearms.

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/maths/curve.h"
#include "core/maths/random.h"
#include "effects/effects.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/characters/action_names.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/item_holder.h"
#include "game/characters/reference_points.h"
#include "game/moves/player/player_controller.h"
#include "game/moves/player/player_object.h"
#include "game/weapons/ammo_record.h"
#include "game/weapons/firearm.h"
#include "game/weapons/muzzle_flash.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
/// Returns true if this machine's player has it, in his hands or on a mount.
static bool IsOwn(const Firearm &weapon)
{
    const ActorClient *owner = weapon.GetHolder().GetActorClient();
    return owner && owner->IsControlledByPlayer();
}

/// Returns true if it is right in front of a scope's lens. A bullet camera looks from elsewhere.
static bool IsTooNearToSee(const Firearm &weapon)
{
    const ActorClient *owner = weapon.GetHolder().GetActorClient();
    const PlayerController *controller = owner ? owner->GetPlayerController() : nullptr;
    return controller && !IsBulletCamActive() &&
           (controller->mViewMode == ViewMode::Scope || controller->mViewMode == ViewMode::Binoculars);
}

Vector3 Firearm::FindSoundPlace() const
{
    Vector3 muzzle;
    Matrix3 orientation;
    if (!FindPlace(kMuzzleLocator, muzzle, orientation) && GetHolder().GetClient())
    {
        muzzle = GetHolder().GetClient()->GetPosition();
    }
    return muzzle;
}

void Firearm::PlayWeaponEvent(WeaponEvent event)
{
    const bool isOwn = IsOwn(*this);
    const f32 volume = isOwn && IsBulletCamActive() ? 0 : 1; // the bullet camera has sounds of its own
    mSounds.PlayWeaponEventSound(event, FindSoundPlace(), GetHolder().GetOwnerId(), isOwn, volume);
}

void Firearm::PlayEmptySound() const
{
    const Vector3 place = FindSoundPlace();
    PlaySound({.mEvent = FindSoundEvent(IsOwn(*this) ? mTuning.mOwnEmptySound : mTuning.mEmptySound),
               .mPosition = &place,
               .mOwner = GetHolder().GetOwnerId()});
}

/// Starts the loop of weapons that sound as long as they fire.
void Firearm::UpdateFireSounds()
{
    if (!IsEmpty() && !mSounds.IsWeaponEventActive(WeaponEvent::FireStart))
    {
        PlayWeaponEvent(WeaponEvent::FireLoop);
    }
}

/// Kicks up the shooter's view, the more the closer he looks.
void Firearm::ThrowUpView() const
{
    const ActorClient *owner = GetHolder().GetActorClient();
    PlayerController *controller = owner ? owner->GetPlayerController() : nullptr;
    if (controller)
    {
        const FloatCurve *curve =
            mTuning.mRecoilCurve ? FindBlueprintCurve(kWeaponCategory, mTuning.mRecoilCurve) : nullptr;
        const f32 recoil = curve ? 0.01f * EvaluateCurve(*curve, 1 - controller->mZoom.mZoom) : mTuning.mRecoil;
        controller->mSway.mKickStrength += recoil;
    }
}

/// Makes the shooter strain audibly during long automatic fire.
void Firearm::StrainOwner(f32 time)
{
    constexpr f32 kPause = 1; // seconds
    ActorClient *owner = GetHolder().GetActorClient();
    mStrainTimer -= time;
    if (mStrainTimer > 0 || GetFireMode() != FireMode::Automatic || IsEmpty() || !owner ||
        owner->GetCharacterLoopSound() != BreathSounds::Silent)
    {
        return;
    }
    constexpr f32 kHard = 0.7f;
    const PlayerController *controller = owner->GetPlayerController();
    const FloatCurve *curve =
        controller && mTuning.mRecoilCurve ? FindBlueprintCurve(kWeaponCategory, mTuning.mRecoilCurve) : nullptr;
    const f32 recoil = curve ? EvaluateCurve(*curve, 1 - controller->mZoom.mZoom) : 0;
    mStrainTimer = kPause;
    owner->RequestCharacterLoopSound(recoil < kHard ? BreathSounds::Strains : BreathSounds::StrainsHard);
}

/// Shakes this player's view. An automatic weapon shakes it as long as it fires, and once more with each shot.
void Firearm::ShakeView()
{
    if (!IsOwn(*this) || mTuning.mShake == 0)
    {
        return;
    }
    const EntityId owner = GetHolder().GetActorClient()->GetId(); // not the gun mount
    if (!IsAutomatic())
    {
        StartCameraShake(mTuning.mShake, owner);
        return;
    }
    mFireShake = mFireShake == kNoShake ? StartCameraShake(mTuning.mShake, owner) : mFireShake;
    StartCameraShake(mTuning.mEachShotShake, owner);
}

void Firearm::ReleaseFromOwner()
{
    StopCameraShake(mFireShake);
    Weapon::ReleaseFromOwner();
}

void Firearm::PlayZoomSound(bool zoomsIn)
{
    const WeaponEvent event = zoomsIn ? WeaponEvent::ZoomIn : WeaponEvent::ZoomOut;
    if (!mSounds.IsWeaponEventActive(event)) // he turns the ring slowly
    {
        PlayWeaponEvent(event);
    }
}

void Firearm::PlayShotPresentation()
{
    PlayAction(IsEmpty() ? WeaponAction::LastShot : WeaponAction::Shot);
    PlayWeaponEvent(IsEmpty() ? WeaponEvent::LastShot : WeaponEvent::Shot);
    ThrowUpView();
    ShakeView();
    mHasCasing = GetActionLength(WeaponAction::AfterShot) > 0;
    if (!mHasCasing)
    {
        EjectCasing();
    }
    mHasFlash = true;
}

/// Shows the flash in the frame after the shot, when the recoil has moved the muzzle.
void Firearm::ShowMuzzle()
{
    mHasFlash = false;
    constexpr f32 kAhead = 0.3f; // metres, so that it lights the shooter too
    Vector3 muzzle;
    Matrix3 orientation;
    // Not where the shot starts: for a player who aims, that is in the middle of the picture.
    if (!FindPlace(kMuzzleLocator, muzzle, orientation))
    {
        ComputeMuzzlePosition(muzzle, orientation);
    }
    const AmmoRecord *ammo = GetWeaponAmmoRecord();
    if (!mTuning.mIsQuiet)
    {
        ShowMuzzleFlash(muzzle + orientation.GetForward() * kAhead);
    }
    if (!IsTooNearToSee(*this))
    {
        SpawnEffect(muzzle, orientation, ammo && ammo->mMuzzleFlash ? ammo->mMuzzleFlash : mTuning.mMuzzleFlash);
    }
}

/// Ejects the casing sideways, never twice the same way.
void Firearm::EjectCasing()
{
    constexpr f32 kSpeed = 2;     // metres a second
    constexpr f32 kCone = 0.349f; // radians
    constexpr NameHash kUsualCasing = 0x3880AD49;
    const AmmoRecord *ammo = GetWeaponAmmoRecord();
    const ActorClient *owner = GetHolder().GetActorClient();
    Vector3 position;
    Matrix3 orientation;
    mHasCasing = false;
    if (!ammo || !owner || !FindPlace(kCasingLocator, position, orientation))
    {
        return;
    }
    RandomState &random = GetThreadRandom();
    const Vector3 direction =
        ApplySpreadToDirection(orientation.GetRight(),
                               {RandomFloatInRange(random, -0.7f, 0.7f), RandomFloatInRange(random, -0.7f, 0.7f)},
                               kCone);
    const u32 ofOthers = 5, ofPlayers = std::max(1u, static_cast<u32>(5 * mTuning.mFireRate));
    const u32 most = QueryOwnerState(GetHolder()) ? std::min({ofPlayers, mTuning.mClipCapacity, 10u}) : ofOthers;
    mCasings.SpawnFromEmitter(owner->GetId(),
                              ammo->mCasingModel != 0 ? ammo->mCasingModel : kUsualCasing,
                              most,
                              position,
                              orientation,
                              (direction + kWorldUp * 0.5f) * kSpeed,
                              WeaponSound::kCasing);
}

/// Drops the magazine at the locator that his model, or the weapon on it, has for it.
void Firearm::DropMagazine()
{
    const ActorClient *owner = GetHolder().GetActorClient();
    Vector3 position;
    Matrix3 orientation;
    mHasDroppedMagazine = true;
    if (owner && mTuning.mMagazineModel != 0 &&
        GetEntityLocatorTransform(owner->GetId(), BodyLocator::kMagazine, &position, &orientation))
    {
        mMagazines.SpawnFromEmitter(owner->GetId(),
                                    mTuning.mMagazineModel,
                                    2,
                                    position,
                                    orientation,
                                    owner->GetVelocity() + kWorldDown * 0.5f,
                                    WeaponSound::kMagazine);
    }
}

void Firearm::UpdateItemEffects()
{
    ShowModel(!IsTooNearToSee(*this));
    mCasings.Draw();
    mMagazines.Draw();
}
}
