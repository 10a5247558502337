// Updates firearms: the spread follows their owner, and shots leave at their fire rate, however long the frame is.

#include "animation/clip_tags.h"
#include "core/maths/curve.h"
#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "entity/values/typed_value.h"
#include "frontend/hud/prompts.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/item_holder.h"
#include "game/characters/property_names.h"
#include "game/moves/player/control_options.h"
#include "game/moves/player/player_controller.h"
#include "game/moves/player/player_object.h"
#include "game/objects/object_hooks.h"
#include "game/weapons/ammo_record.h"
#include "game/weapons/bullet_path.h"
#include "game/weapons/firearm.h"
#include "game/weapons/item_types.h"
#include "game/weapons/scope_readings.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
static constexpr f32 kEmptyPause = 0.3f; // seconds
static constexpr u32 kMostPellets = 64;

bool Firearm::IsReloading() const
{
    return GetFireMode() == FireMode::Reload && TestItemStateForAction(GetState(), false);
}

void Firearm::OnItemStateChanged(ItemState before, ItemState now)
{
    Weapon::OnItemStateChanged(before, now);
    if (before == ItemState::Acting)
    {
        mSounds.StopWeaponEvent(WeaponEvent::FireLoop);
        StopCameraShake(mFireShake);
    }
    if (now == ItemState::Drawing)
    {
        mSpread = ComputeTargetSpread();
        mRecoveryTimer = 0;
    }
    if (now == ItemState::Starting)
    {
        PlayAction(IsReloading() ? WeaponAction::ReloadStart : WeaponAction::None);
    }
    else if (now == ItemState::Recovering)
    {
        // An empty weapon is reloaded next, which works the bolt too.
        PlayAction(GetFireMode() == FireMode::Reload ? WeaponAction::ReloadEnd
                   : IsEmpty()                       ? WeaponAction::None
                                                     : WeaponAction::AfterShot);
    }
    if (now != ItemState::Acting)
    {
        return;
    }
    if (GetFireMode() == FireMode::Reload)
    {
        mHasSentAmmo = mHasDroppedMagazine = false;
        PlayAction(IsEmpty() ? WeaponAction::ReloadEmpty : WeaponAction::Reload);
    }
    else
    {
        const i32 most = static_cast<i32>(std::max(mTuning.mBurstMin, mTuning.mBurstMax));
        mBurstSize = mBurstLeft = static_cast<u32>(
            RandomIntInRange(GetThreadRandom(), static_cast<i32>(std::max(mTuning.mBurstMin, 1u)), std::max(most, 1)));
        mBurstLeft = mResumedBurst > 0 ? std::exchange(mResumedBurst, 0) : mBurstLeft;
        mIsTriggerHeld = true; // until a player lets go; AIs and copies end it by message
        mStrainTimer = 0.5f;
        if (!IsEmpty())
        {
            PlayWeaponEvent(WeaponEvent::FireStart);
        }
    }
}

// The spread

f32 Firearm::GetStanceSpreadFactor() const
{
    const ActorClient *owner = GetHolder().GetActorClient();
    if (!owner)
    {
        return 1;
    }
    const f32 mounted = owner->mTurret != kNoEntity ? mTuning.mMountedFactor : 1;
    const Posture posture = owner->GetPosture();
    const f32 factor = posture == Posture::Prone    ? mTuning.mProneFactor
                       : posture == Posture::Crouch ? mTuning.mCrouchFactor
                                                    : mTuning.mStandFactor;
    const SpeedClass speed = owner->GetSpeedClass();
    return mounted * factor *
           (speed == SpeedClass::Idle   ? 1
            : speed == SpeedClass::Slow ? mTuning.mWalkFactor
                                        : mTuning.mRunFactor);
}

f32 Firearm::ComputeTargetSpread() const
{
    return std::min(std::max(mTuning.mTargetSpread * GetStanceSpreadFactor(), mTuning.mMinSpread), mTuning.mMaxSpread);
}

void Firearm::UpdateSpread(f32 time)
{
    const f32 target = ComputeTargetSpread();
    if (mRecoveryTimer > 0)
    {
        mRecoveryTimer -= time;
    }
    else if (mSpread > target)
    {
        mSpread = std::max(mSpread - mTuning.mSpreadRecoveryRate * time, target);
    }
    if (mSpread < target)
    {
        mSpread = std::min(mSpread + mTuning.mSpreadGrowthRate * time, target);
    }
    mSpread = std::min(std::max(mSpread, mTuning.mMinSpread), mTuning.mMaxSpread);
}

// States

void Firearm::UpdateItemLocal()
{
    const f32 time = TakeFrameTime();
    if (mHasFlash && time > 0)
    {
        ShowMuzzle();
    }
    if (mHasCasing && HasActionPassed(ClipTag::CaseFlies))
    {
        EjectCasing();
    }
    if (time > 0 && GetState() != ItemState::Stowed)
    {
        UpdateScopeReadings(*this);
        TopUpReserve();
    }
    Weapon::UpdateItemLocal();
    UpdateSpread(time);
    if (GetState() != ItemState::Acting && mRefireTimer > 0)
    {
        mRefireTimer -= time;
    }
    if (HasPendingChange())
    {
        return;
    }
    switch (GetState())
    {
    case ItemState::Ready:
        if (GetTimeInState() > 0)
        {
            TryAutoReload();
        }
        break;
    case ItemState::Starting:
        if (!IsActionPlaying(WeaponAction::ReloadStart))
        {
            BeginItemAction();
        }
        break;
    case ItemState::Acting:
        // The first frame counts as a whole one, even if the timers have already run.
        UpdateActing(mFiringFrame != gFrameTimer.mFrameCounter ? gFrameTimer.mScaledFrameTime : 0);
        mFiringFrame = gFrameTimer.mFrameCounter;
        break;
    case ItemState::Recovering:
        if (GetTimeInState() > 0)
        {
            UpdateRecovering();
        }
        break;
    default:
        break;
    }
}

u32 Firearm::GetBurstLeft() const
{
    const bool isFiring = GetState() == ItemState::Acting && GetFireMode() == FireMode::Single;
    return isFiring ? mBurstLeft : mResumedBurst;
}

void Firearm::ResumePace(f32 timeToShot, u32 burstLeft)
{
    mRefireTimer = timeToShot;
    mResumedBurst = std::min(burstLeft, std::max(mTuning.mBurstMin, mTuning.mBurstMax));
}

void Firearm::UpdateActing(f32 time)
{
    switch (GetFireMode())
    {
    case FireMode::Reload:
        UpdateReload();
        break;
    case FireMode::Automatic:
        if (const ActorClient *owner = GetHolder().GetActorClient();
            !GetHolder().HasAuthority() && owner && owner->IsOutOfTouch())
        {
            mSounds.StopWeaponEvent(
                WeaponEvent::FireLoop); // resumes once the owner is heard again, unless he has let go
        }
        else if (mIsTriggerHeld && GetHolder().AllowsItemUse())
        {
            UpdateFiringLoop(time);
        }
        else if (GetHolder().HasAuthority())
        {
            StepItemState(GetState(), false, 0);
        }
        break;
    default:
        if (mBurstLeft > 0)
        {
            UpdateFiringLoop(time);
            break;
        }
        // The clip after the shot ends when the next shot may leave.
        mRefireTimer -= time;
        if (GetTimeInState() > 0 && time + GetActionLength(WeaponAction::AfterShot) >= mRefireTimer &&
            GetHolder().HasAuthority())
        {
            StepItemState(GetState(), false, 0);
        }
        break;
    }
}

void Firearm::UpdateRecovering()
{
    const bool isLoadedNext =
        GetQueuedAction() == static_cast<u8>(FireMode::Reload) && GetFireMode() != FireMode::Reload;
    const bool isOver =
        isLoadedNext ||
        (mRefireTimer <= 0 &&
         !IsActionPlaying(GetFireMode() == FireMode::Reload ? WeaponAction::ReloadEnd : WeaponAction::AfterShot));
    if (isOver)
    {
        AdvanceItemState();
    }
}

void Firearm::UpdateReload()
{
    if (!mHasDroppedMagazine && HasActionPassed(ClipTag::MagazineFalls))
    {
        DropMagazine();
    }
    // From this moment the rounds are in, even if the reload is interrupted.
    if (!mHasSentAmmo && GetHolder().HasAuthority() && HasActionPassed(ClipTag::ActionCounts))
    {
        mHasSentAmmo = true;
        CompleteReload();
        SendAmmoState();
    }
    // Only one of the two plays.
    if (IsActionPlaying(WeaponAction::Reload) || IsActionPlaying(WeaponAction::ReloadEmpty) || GetTimeInState() <= 0)
    {
        return;
    }
    if (!GetHolder().HasAuthority())
    {
        return; // it receives its rounds by message
    }
    if (!mHasSentAmmo)
    {
        mHasSentAmmo = true;
        CompleteReload();
        SendAmmoState();
    }
    if (mTuning.mLoadsOneByOne && CanReload())
    {
        mHasSentAmmo = false;
        PlayAction(WeaponAction::Reload);
        return;
    }
    StepItemState(GetState(), false, 0);
}

void Firearm::TryAutoReload()
{
    const ActorClient *owner = GetHolder().GetActorClient();
    const bool isPlayed = owner && owner->GetPlayerController();
    if (isPlayed && mTuning.mCanReloadByHand && !gControlOptions.mReloads)
    {
        return; // he does it himself
    }
    if (!IsEmpty() || !GetHolder().HasAuthority() || !CanReload() ||
        !RequestWeaponAction(static_cast<u8>(FireMode::Reload), 0))
    {
        return;
    }
    if (isPlayed && mTuning.mCanReloadByHand)
    {
        GetHUDPrompts().ShowHintMessage(PromptId::ReloadSooner);
    }
}

/// Returns true if it is ready, or while the bolt is worked after a shot.
bool Firearm::CanReloadNow() const
{
    const ActorClient *owner = GetHolder().GetActorClient();
    if (owner && owner->mTurret != kNoEntity)
    {
        return false; // a mounted one is loaded when it is empty
    }
    return GetState() == ItemState::Ready ||
           (TestItemStateForAction(GetState(), false) && GetFireMode() == FireMode::Single &&
            GetActionLength(WeaponAction::AfterShot) > mRefireTimer);
}

void Firearm::HandlePlayerWeaponInput(bool isHeld, bool isFirePressed, bool isReloadPressed)
{
    const ActorClient *owner = GetHolder().GetActorClient();
    const bool isBlocked = !owner || owner->GetHealth() <= 0 || owner->IsDowned() || !owner->IsCurrentMoveFree();
    const bool isHidden = owner && owner->HasStance() && !owner->IsInCoverStance(); // a wall hides the muzzle
    mIsTriggerHeld = isHeld && !isBlocked && !isHidden;
    if (GetFireMode() == FireMode::Reload && mIsTriggerHeld && mTuning.mLoadsOneByOne && !IsEmpty())
    {
        RequestItemUse(false, 0); // the next shot is more urgent than the next round
    }
    if (isBlocked || GetTimeInState() <= 0)
    {
        return;
    }
    if (isReloadPressed && mTuning.mCanReloadByHand && CanReload() && CanReloadNow())
    {
        RequestWeaponAction(static_cast<u8>(FireMode::Reload), 0);
    }
    else if (GetState() == ItemState::Ready && !isHidden && (isFirePressed || (IsAutomatic() && isHeld && !IsEmpty())))
    {
        RequestWeaponAction(static_cast<u8>(IsAutomatic() ? FireMode::Automatic : FireMode::Single), 0);
    }
}

void HandlePlayerWeapon(const ActorClient &character)
{
    const PlayerController *controller = character.GetPlayerController();
    Item *weapon = controller ? character.GetWeaponInUse() : nullptr;
    if (weapon && weapon->mClassCode != WeaponPlace::kBinoculars)
    {
        const bool isFree = !character.IsUsingItem();
        const bool mayFire = isFree && !controller->mHasFiredOutOfCover; // it has taken him out of cover instead
        static_cast<Firearm *>(weapon)->HandlePlayerWeaponInput(mayFire && controller->IsHeld(PlayerAction::Fire),
                                                                mayFire && controller->IsHeld(PlayerAction::FireWeapon),
                                                                isFree && controller->IsHeld(PlayerAction::Reload));
    }
}

// Shots

/// Returns the seconds between two shots. Ignores clips without length, which would empty the weapon in one frame.
f32 Firearm::GetShotInterval() const
{
    const f32 length = mTuning.mIsTimedByClips ? GetActionLength(WeaponAction::Shot) : 0;
    if (length > 0)
    {
        return length;
    }
    // After the last round no bolt has to be worked.
    return 1 / mTuning.mFireRate - (IsEmpty() ? GetActionLength(WeaponAction::AfterShot) : 0);
}

/// Returns how many shots leave in this time. Clip and timer go on as if each had left at its own moment.
u32 Firearm::CountShots(f32 time)
{
    u32 shots = 0;
    for (f32 left = time; left > 0;)
    {
        if (mRefireTimer > 0)
        {
            const f32 waited = std::min(mRefireTimer, left);
            mRefireTimer -= waited;
            left -= waited;
            if (mRefireTimer > 0 || left <= 0)
            {
                break;
            }
        }
        if (IsEmpty())
        {
            mRefireTimer = kEmptyPause;
            mBurstLeft = 0;
            PlayEmptySound();
            if (GetHolder().HasAuthority())
            {
                RequestItemUse(false, 0); // so that it can be loaded, whether the trigger is held or not
            }
            break;
        }
        mClipRounds -= mTuning.mUsesNoAmmo ? 0 : 1;
        mRefireTimer = GetShotInterval();
        ++shots;
        mBurstLeft -= mBurstLeft > 0;
        if (!IsAutomatic() && mBurstLeft == 0)
        {
            break;
        }
    }
    return shots;
}

void Firearm::UpdateFiringLoop(f32 time)
{
    UpdateFireSounds();
    StrainOwner(time);
    const u32 shots = CountShots(time);
    if (shots == 0)
    {
        return;
    }
    PlayShotPresentation();
    if (GetHolder().HasAuthority())
    {
        Fire(shots);
    }
}

/// Fills it with points of the unit disc that keep apart as far as there is room. The first one is random too.
static void MakePelletPattern(Span<Vector2> points)
{
    f32 separation = 0.5f;
    u32 failures = 0;
    for (u32 count = 0; count < points.mCount;)
    {
        if (failures > 4)
        {
            separation -= 0.125f;
            failures = 0;
        }
        RandomState &random = GetThreadRandom();
        const Vector2 point = {RandomFloatInRange(random, -1, 1), RandomFloatInRange(random, -1, 1)};
        if (point.x * point.x + point.y * point.y > 1)
        {
            continue;
        }
        const bool isTooClose =
            std::any_of(points.mData,
                        points.mData + count,
                        [&](const Vector2 &other)
                        {
                            const Vector2 way = other - point;
                            return separation > 0 && way.x * way.x + way.y * way.y < separation * separation;
                        });
        if (isTooClose)
        {
            ++failures;
            continue;
        }
        points[count++] = point;
    }
}

Vector3 ApplySpreadToDirection(const Vector3 &direction, const Vector2 &point, f32 spread)
{
    const Vector3 d = Normalised(direction);
    if (spread < 0)
    {
        return d;
    }
    const f32 x = std::fabs(d.x), y = std::fabs(d.y), z = std::fabs(d.z);
    const Vector3 across = Normalised(x > y ? (y > z ? Vector3{d.y, -d.x, 0} : Vector3{-d.z, 0, d.x})
                                            : (x > z ? Vector3{d.y, -d.x, 0} : Vector3{0, d.z, -d.y}));
    const f32 cosine = std::clamp(std::cos(spread), -1.0f, 1.0f);
    const f32 size = std::sqrt(1 - cosine * cosine) * cosine;
    return Normalised(d + (across * point.x + Cross3(d, across) * point.y) * size);
}

static u8 sShotCounter;

void ResetShotSerials()
{
    sShotCounter = 0;
}

i32 NextLocalShotSerial()
{
    sShotCounter = sShotCounter == 255 ? 1 : static_cast<u8>(sShotCounter + 1);
    // Serials of several players must differ.
    return IsNetworkGame() ? static_cast<i32>(GetLocalPlayerEntityId() & 0xFF) << 8 | sShotCounter : sShotCounter;
}

/// Returns a factor on the spread of AIs: they shoot worse at targets that are far away, crouched or prone.
f32 Firearm::GetAiSpreadFactor() const
{
    const f32 rules = GetBlueprintFloat(GetAIRulesBlueprint(), 0x95651C1B, 1);
    const Actor *shooter = FindActor(GetHolder().GetOwnerId());
    TypedValue value;
    EntityRefValue reference;
    const bool hasTarget = shooter && shooter->GetAi() &&
                           shooter->GetAi()->GetProperty(MindProperty::kTarget, value, nullptr) &&
                           value.GetEntityRefValue(reference);
    const Actor *target = hasTarget ? FindActor(reference.mEntity) : nullptr;
    if (!target)
    {
        return rules;
    }
    const FloatCurve *curve =
        mTuning.mSpreadCurve ? FindBlueprintCurve(kWeaponCategory, mTuning.mSpreadCurve) : nullptr;
    const f32 distance = Length3(target->GetPosition() - shooter->GetPosition());
    const f32 range = std::max(mTuning.mSpreadCurveRange, 1.0f);
    const bool isSmall = target->GetPosture() != Posture::Stand;
    return rules * (curve ? EvaluateCurve(*curve, std::min(distance / range, 1.0f)) : 1) *
           (isSmall ? mTuning.mCrouchedTargetFactor : 1);
}

void Firearm::Fire(u32 shots)
{
    const bool isPlayers = QueryOwnerState(GetHolder());
    const ActorClient *owner = GetHolder().GetActorClient();
    // Aiming with a rifle is exact. An AI that is to miss somebody aims beside him.
    const bool isExact = owner && owner->mFlags.mAimsThroughSight && mClassCode == WeaponPlace::kRifle;
    Vector3 origin, direction;
    ComputeShotOrigin(origin, direction);
    const f32 factor = isPlayers ? 1 : GetAiSpreadFactor();
    for (u32 shot = 0; shot < shots; ++shot)
    {
        const i32 serial = isPlayers ? NextLocalShotSerial() : 0;
        TellItemUse();
        Vector2 points[kMostPellets];
        const u32 count = std::min(mTuning.mPelletCount, kMostPellets);
        MakePelletPattern({points, count});
        for (u32 pellet = 0; pellet < count; ++pellet)
        {
            const f32 spread = isExact ? 0 : mSpread * factor;
            FireShot(*this, origin, ApplySpreadToDirection(direction, points[pellet], spread), serial);
        }
        mSpread += mTuning.mSpreadPerShot * (mTuning.mScalesSpread ? GetStanceSpreadFactor() : 1);
        mSpread = std::min(mSpread, mTuning.mMaxSpread);
        mRecoveryTimer = mTuning.mRecoveryDelay;
    }
    SendAmmoState();
}
}
