// Describes the character's state to its animation, and advances it.

#include "animation/character/animation_controller.h"
#include "animation/character/character_rig.h"
#include "animation/clip_tags.h"
#include "audio/dialogue/dialogue.h"
#include "audio/space/occlusion.h"
#include "core/time/frame_timer.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/character_ragdoll.h"
#include "game/characters/characters.h"
#include "game/characters/pose_fade.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/framework/move_requests.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/moves.h"
#include "game/moves/moves/vehicle_moves.h"
#include "game/objects/animation_entries.h"
#include "game/objects/impacts.h"
#include "game/objects/turret.h"
#include "game/weapons/firearm.h"
#include "game/weapons/hit_zones.h"
#include "game/weapons/weapon.h"
#include "physics/lift_room.h"
#include "play/game_settings.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprint_queries.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <new>
#include <utility>

namespace Kovra
{
static PoseStance GetCrouchedPose(const ActorClient &character)
{
    switch (character.GetCharacterStance())
    {
    case Stance::InCover:
        return PoseStance::Cover;
    case Stance::FacingLeft:
    case Stance::AtLeftEnd:
        return PoseStance::CoverFaceLeft;
    case Stance::FacingRight:
    case Stance::AtRightEnd:
        return PoseStance::CoverFaceRight;
    default:
        // He looks over low cover.
        return character.mFlags.mIsLedgeAhead ? PoseStance::CrouchHigh : PoseStance::Crouch;
    }
}

static PoseStance GetPoseStance(const ActorClient &character)
{
    if (character.mCarriesBody)
    {
        return PoseStance::CarryingBody;
    }
    if (character.mBodyState == BodyState::Carried)
    {
        return PoseStance::BeingCarried;
    }
    switch (character.GetPostureWithItem()) // some things are carried close to the ground
    {
    case Posture::Crouch:
        return GetCrouchedPose(character);
    case Posture::Prone:
        return PoseStance::Prone;
    case Posture::Down:
        return PoseStance::Incapacitated;
    default:
        return PoseStance::Stand;
    }
}

static CharacterAnimationState::Cover GetCover(Stance stance)
{
    using Cover = CharacterAnimationState::Cover;
    switch (stance)
    {
    case Stance::InCover:
    case Stance::FacingLeft:
    case Stance::FacingRight:
        return Cover::Inside;
    case Stance::AtRightEnd: // with his back to the wall
        return Cover::AtLeft;
    case Stance::AtLeftEnd:
        return Cover::AtRight;
    case Stance::Emerging:
        return Cover::Emerging;
    default:
        return IsCoverStance(stance) ? Cover::Leaning : Cover::None;
    }
}

/// Describes a character for templates that choose their clips by tags.
static TagList GetKnownTags(std::initializer_list<Tag> tags)
{
    TagList known;
    for (const Tag tag : tags)
    {
        if (IsTagKnown(tag))
        {
            known.Add(tag, TagMode::OrMoreGeneral);
        }
    }
    return known;
}

void ActorClient::FillAnimationState(CharacterAnimationState &state) const
{
    state.mIsAiDriven = mFlags.mIsAiDriven;
    state.mIsPlayerControlled = mFlags.mIsPlayerControlled;
    state.mIsSimulatedHere = IsSimulatedHere();
    state.mIsInCompany = IsCoopMultiplayerGame();
    state.mIsInMatch = IsAdversarialGame();
    state.mIsAlive = IsAlive();
    state.mHealth = GetHealth();
    state.mMaximumHealth = mMaximumHealth;
    state.mIsRagdoll = IsRagdoll();
    state.mIsSpeaking = IsSpeaking() || IsSpeakerTalking(GetId());
    state.mIsHeld = mFlags.mIsHeldByBulletCam;
    state.mStance = GetPoseStance(*this);
    state.mCover = GetCover(GetCharacterStance());
    state.mIsAiming = mFlags.mAimsThroughSight;
    state.mAlertness = mAlertness;
    state.mIsMounted = IsRiding() || mTurret != kNoEntity;
    state.mCarriesBody = mCarriesBody;
    state.mIsCarried = mCarrier != kNoEntity;
    state.mSpeed = static_cast<PoseSpeed>(mSpeedClass);
    state.mVelocity = GetVelocity();
    const auto *manager = static_cast<const GameMoveManager *>(GetMoveManager());
    const CharacterLocomotion *loco = manager ? manager->GetLocomotion() : nullptr;
    if (mTurret != kNoEntity && loco) // he steps round the gun as he turns it
    {
        constexpr f32 kStep = 0.2f; // metres a second
        state.mVelocity = loco->mWalkVelocity;
        state.mSpeed = Length3(state.mVelocity) > kStep ? PoseSpeed::Slow : PoseSpeed::Idle;
    }
    state.mOrientation = GetOrientation();
    state.mAimDirection = GetAimDirection();
    Weapon *weapon = static_cast<Weapon *>(GetCurrentWeapon());
    // A weapon on his back doesn't matter.
    const bool isInHands = weapon && weapon->GetState() != ItemState::Stowed;
    state.mPoseTable = isInHands && weapon->GetHolderPoseTable() != 0 ? weapon->GetHolderPoseTable() : mPoseTable;
    state.mHasWeapon = weapon != nullptr;
    state.mIsWeaponReady = weapon && weapon->GetState() == ItemState::Ready;
    state.mWeaponClips = weapon ? weapon->GetHolderClips() : 0;
    state.mWeaponAnimation = weapon ? &weapon->GetAnimationState() : nullptr;
    state.mIsItemBusy = IsUsingItem();
    state.mTags =
        GetKnownTags({HashName(GetStanceName(u32(state.mStance))), isInHands ? weapon->GetId() : 0, mBlueprintName});
    state.mHasMove = IsInMove();
    state.mMoveHoldsSpeed = GetCurrentMoveKind() == MoveKind::EnterCover;
    const Move *move = GetMoveManager() ? GetMoveManager()->GetCurrentMove() : nullptr;
    state.mMoveHoldsPose = move && move->HoldsPose();
    state.mMoveReplacesStance = move && move->ReplacesStance();
    state.mSitsBehindWall = mFlags.mIsAiDriven && IsInAiCover(*this);
    state.mCharacterType = static_cast<u32>(mType);
    const PhysicsComponent *body = GetPhysicsComponent();
    state.mIsOnMover = body && FindCarrierMotion(*body, state.mMoverMotion);
}

/// Hides what the model has only for other characters.
static void HideGroups(ModelInstance &model, const Blueprint *blueprint)
{
    const auto hide = [&model](u32, NameHash, const AttributeValue &group)
    {
        model.SetGroupShown(static_cast<u32>(group.mInteger), false);
        return true;
    };
    EnumerateIndexedAttributes(blueprint, ActorAttribute::kHiddenGroups, 2, hide);
}

void ActorClient::OnModelChanged()
{
    PhysicalObjectClient::OnModelChanged();
    DestroyAnimation();
    ModelInstance *model = GetModel();
    if (!model || model->GetBoneCount() == 0)
    {
        return;
    }
    mAnimationController = new (std::nothrow) CharacterAnimationController(*model);
    if (mAnimationController)
    {
        const Blueprint *blueprint = FindObjectBlueprint(*this);
        mPoseTable = GetBlueprintInt(blueprint, ActorAttribute::kPoseTable, 0);
        mAnimationController->mState.mEntity = GetId();
        mAnimationController->mState.mFace = GetBlueprintInt(blueprint, ActorAttribute::kFace, 0);
        mAnimationController->mState.mMoodClips = GetBlueprintInt(blueprint, ActorAttribute::kMoods, 0);
        mAnimationController->mState.mSlowDownDuration = GetBlueprintFloat(blueprint, ActorAttribute::kSlowedTime, 0);
        HideGroups(*model, blueprint);
        FillAnimationState(mAnimationController->mState);
        mAnimationController->Init();
        mRig = new (std::nothrow) CharacterRig(*mAnimationController, *model);
    }
}

void ActorClient::DestroyAnimation()
{
    StopRagdoll();
    delete mPoseFade;
    mPoseFade = nullptr;
    delete mRig;
    mRig = nullptr;
    if (mAnimationController)
    {
        mAnimationController->Shutdown();
        delete mAnimationController;
        mAnimationController = nullptr;
    }
}

void ActorClient::UpdatePose()
{
    if (Item *item = mFlags.mIsPlayerControlled ? GetSelectedItem() : nullptr)
    {
        item->UpdateItemEffects();
    }
    if (Item *weapon = GetCurrentWeapon())
    {
        weapon->UpdateItemEffects();
    }
    PhysicalObjectClient::UpdatePose();
}

/// Follows the tags of a scene's animation: when an object comes into the hand, and when the weapon is in the way.
void ActorClient::FollowTemplateTags()
{
    const TemplateLayerPlayer &player = mAnimationController->GetTemplatePlayer();
    const u32 tags = player.IsPlaying() ? player.GetEventTags() : 0;
    AnimationEntries *entries = GetAnimationEntries();
    if (tags & ClipTag::ThingToHand)
    {
        const NameHash name = player.GetTemplate()->mBlueprint;
        const Blueprint *set = mSceneThing == 0 && entries ? FindBlueprint(kAnimationSetCategory, name) : nullptr;
        mSceneThing = set ? entries->Load(*set, name) : mSceneThing;
    }
    else if (mSceneThing != 0 && entries &&
             (!player.IsPlaying() || tags & (ClipTag::ThingFromHand | ClipTag::WeaponToHand)))
    {
        entries->Remove(std::exchange(mSceneThing, 0));
    }
    if (tags & (ClipTag::TemplateMessage | ClipTag::TemplateReport) && !IsCurrentWeaponPutAway())
    {
        HolsterWeapon();
    }
    else if (tags & ClipTag::WeaponToHand && IsCurrentWeaponPutAway())
    {
        DrawWeapon(false);
    }
}

/// Starts a clip that leads to another gait or direction, if his weapon's clips have one.
static void StartTransition(const ActorClient &character, CharacterAnimationController &controller)
{
    MovementTransition transition;
    if (!controller.TakeTransition(transition) || !character.IsSimulatedHere())
    {
        return;
    }
    TransitionMoveRequest request;
    request.mMove = MoveId::kMovementStateTransition;
    request.mClip = transition.mClip;
    request.mHeading = transition.mAngle;
    const u32 parameters[] = {u32(transition.mSpeed),
                              u32(transition.mAim),
                              u32(transition.mStance),
                              u32(transition.mGroup),
                              u32(transition.mItem)};
    std::copy(std::begin(parameters), std::end(parameters), request.mParameters);
    (void)RequestMove(character.GetId(), request);
}

/// Keeps his hands on the gun that he mans.
static void HoldTurret(const ActorClient &gunner, CharacterRig &rig)
{
    const TurretClient *turret = gunner.IsInMove() ? nullptr : FindTurretClient(gunner.mTurret);
    ModelInstance *mount = turret ? turret->GetModel() : nullptr;
    ModelPlace grip;
    const bool hasGrip = mount && mount->FindModelLocator(HashName("RightHand"), grip, true);
    const BoneTransform place = {grip.mPosition, QuaternionFromMatrix3(grip.mOrientation)};
    rig.HoldMounted(hasGrip ? &place : nullptr);
}

void ActorClient::AdvancePose()
{
    if (mAnimationController)
    {
        FillAnimationState(mAnimationController->mState);
        mAnimationController->Tick(gFrameTimer.mScaledFrameTime);
        StartTransition(*this, *mAnimationController);
        FollowTemplateTags();
        const bool falls = mFlags.mHasHadKillingReaction && !mRagdoll && !mHasFaded && mCarrier == kNoEntity;
        if (falls && mAnimationController->HasDied())
        {
            RagdollCharacterWithImpulse({}, {});
        }
    }
    if (mRig)
    {
        mRig->UpdateIkChainSwitches();
        HoldTurret(*this, *mRig);
    }
    if (mRagdoll)
    {
        mRagdoll->MoveToGoal();
        mRagdoll->UpdateProtection();
    }
    if (mRagdoll && !mRagdoll->UpdatePlace())
    {
        StopRagdoll();
        SetFaded(true);
    }
    else if (mHasFaded && IsAlive())
    {
        SetFaded(false);
    }
    PhysicalObjectClient::AdvancePose();
    if (mPoseFade && mPoseFade->IsOver())
    {
        delete mPoseFade;
        mPoseFade = nullptr;
    }
}

// Hits

static constexpr f32 kThrowingImpulse = 20; // of a blast, newton seconds: less only makes him fall
static constexpr f32 kBlastOnBody = 3;      // it has more of a person to push at than of a barrel

static bool IsChargeFromNear(const ActorClient &character, const ActorClient *attacker)
{
    constexpr f32 kReach = 7; // metres
    const Item *weapon = attacker ? attacker->GetCurrentWeapon() : nullptr;
    return weapon && weapon->GetKind() == ItemKind::Firearm &&
           static_cast<const Firearm *>(weapon)->GetTuning().mPelletCount > 1 &&
           Length3(attacker->GetPosition() - character.GetPosition()) < kReach;
}

static CharacterHit DescribeHit(const ActorClient &character, const DamageRecord &record)
{
    const Blueprint *type = FindBlueprint(kDamageTypeCategory, record.mType);
    const ActorClient *attacker = FindActorClient(record.mInstigator);
    const auto *weapon = attacker ? static_cast<const Weapon *>(attacker->GetCurrentWeapon()) : nullptr;
    const u32 bone = record.mBone >= 0 ? static_cast<u32>(record.mBone) : CharacterHit().mZone;
    const u32 zone = GetHitZone(bone);
    return {.mZone = bone,
            .mDirection = record.mDirection,
            .mWeight = weapon ? weapon->mHitWeight : 1,
            .mHealthBefore = character.GetHealth(),
            .mIsExplosive = GetBlueprintBool(type, DamageTypeAttribute::kIsExplosive, false),
            .mIsCharge = IsChargeFromNear(character, attacker),
            .mIsLow = zone >= 10 && zone <= 12,
            .mIsOwnFault = record.mType == HashName("Fall")};
}

/// Stops firing. A reload continues.
static void BreakOffBurst(const ActorClient &shooter)
{
    Item *weapon = shooter.GetCurrentWeapon();
    if (weapon && weapon->GetState() == ItemState::Acting &&
        weapon->GetActionCode() != static_cast<u8>(FireMode::Reload))
    {
        weapon->RequestItemUse(false, 0);
    }
}

void ActorClient::ApplyHit(const DamageRecord &record, f32 time)
{
    PhysicalObjectClient::ApplyHit(record, time);
    mRunningHit = &record;
    if (record.mAmount <= 0 || mFlags.mHasHadKillingReaction)
    {
        return;
    }
    constexpr f32 kSlowDown = 0.3f; // seconds
    mSlowDownTimer = kSlowDown;
    const f32 left = GetHealth() - record.mAmount;
    if (!mAnimationController || left <= 0)
    {
        return;
    }
    mAnimationController->mState.mHealth = left;
    const HitOutcome outcome = mAnimationController->ReactToHit(DescribeHit(*this, record));
    if (outcome == HitOutcome::Flinches && mFlags.mIsAiDriven)
    {
        BreakOffBurst(*this);
    }
}

/// Returns the nearest place on the bone, or on the whole body if that isn't known. Hits are told where the shooter's
/// machine saw him, and he may have run on since.
static Vector3 FindOnBody(ModelInstance &model, i32 bone, const Vector3 &hit)
{
    const u32 first = bone < 0 ? 0 : static_cast<u32>(bone), end = bone < 0 ? model.GetBoneCount() : first + 1;
    Vector3 nearest = hit;
    f32 least = 1e30f;
    for (u32 i = first; i < end; ++i)
    {
        Bounds box;
        ModelPlace place;
        if (!model.GetBoneBounds(i, box) || !model.GetBoneModelSpaceTransform(static_cast<i32>(i), place, true))
        {
            continue;
        }
        Vector3 inside = ToLocal(place.mOrientation, hit - place.mPosition);
        for (u32 axis = 0; axis < 3; ++axis)
        {
            inside[axis] = std::clamp(inside[axis], box[axis].mMin, box[axis].mMax);
        }
        const Vector3 found = place.mPosition + ToWorld(place.mOrientation, inside);
        if (const f32 distance = Length3(found - hit); distance < least)
        {
            least = distance;
            nearest = found;
        }
    }
    return nearest;
}

void ActorClient::OnHitEvent(const EntityImpactRecord &impact)
{
    EntityImpactRecord hit = impact;
    hit.mPosition = GetModel() ? FindOnBody(*GetModel(), -1, impact.mPosition) : impact.mPosition;
    PhysicalObjectClient::OnHitEvent(hit);
}

/// Also moves a body that already lies on the ground.
void ActorClient::OnDamageEvent(const DamageRecord &record, bool isFatal)
{
    mRunningHit = nullptr;
    DamageRecord hit = record;
    hit.mPosition = GetModel() ? FindOnBody(*GetModel(), record.mBone, record.mPosition) : record.mPosition;
    hit.mSurfaceEffect = kFleshSurface; // melee hits and blasts don't name a surface
    PhysicalObjectClient::OnDamageEvent(hit, isFatal);
    if (gCharacterHooks.mShowHit)
    {
        gCharacterHooks.mShowHit(*this, record);
    }
    if (record.mAmount > 0 || !IsAlive())
    {
        TryHitKnockOff(record);
    }
    if (mRagdoll && (!isFatal || record.mWasDown)) // else the killing hit has pushed it already
    {
        mRagdoll->HitAgain(Normalised(record.mDirection) * record.mImpulse, record.mPosition);
    }
}

/// A clip leads to the ragdoll, unless a blast throws it over. A character that is held sinks out of its killer's arms.
void ActorClient::ShowDeath(const DamageRecord *record)
{
    if (mIsFallDelayed)
    {
        mDelayedHit = record ? *record : DamageRecord();
        return;
    }
    if (!mAnimationController)
    {
        return;
    }
    if (mStealthKillPartner != kNoEntity)
    {
        mStealthKillPartner = kNoEntity;
        RagdollCharacterWithImpulse({}, {});
        return;
    }
    if (DieInVehicle(*this, record, false))
    {
        return;
    }
    FillAnimationState(mAnimationController->mState);
    Vector3 push;
    if (record)
    {
        CharacterHit hit = DescribeHit(*this, *record);
        hit.mThrowsOver = hit.mIsExplosive && record->mImpulse >= kThrowingImpulse;
        const HitOutcome outcome = mAnimationController->ReactToKillingHit(hit);
        if (outcome == HitOutcome::Dies)
        {
            return;
        }
        const f32 impulse = record->mImpulse * (hit.mIsExplosive ? kBlastOnBody : 1);
        push = outcome == HitOutcome::IsThrown ? Normalised(record->mDirection) * impulse : Vector3();
    }
    RagdollCharacterWithImpulse(push, record ? record->mPosition : Vector3());
}

bool ActorClient::RagdollCharacterWithImpulse(const Vector3 &impulse, const Vector3 &point)
{
    StopRagdoll();
    SetFaded(false);
    mRagdoll = CharacterRagdoll::Start(*this, impulse, point);
    if (Actor *entity = mRagdoll ? FindEntityHalf() : nullptr)
    {
        entity->SetCollisionsOff(true); // the ragdoll's bodies take its place
    }
    return mRagdoll != nullptr;
}

void ActorClient::LeaveRagdoll(const Vector3 &position, const Matrix3 &orientation)
{
    constexpr f32 kFadeTime = 0.6f; // seconds
    delete mPoseFade;
    mPoseFade = GetModel() ? new (std::nothrow) PoseFade(*GetModel(), position, orientation, kFadeTime) : nullptr;
    StopRagdoll();
    SetFaded(false);
    SetTransform(position, orientation);
}

/// Hides a body if there were too many. A guest can't delete it, and without its ragdoll it would stand up.
void ActorClient::SetFaded(bool hasFaded)
{
    mHasFaded = hasFaded;
    SetHiddenBit0(hasFaded);
}

void ActorClient::StopRagdoll()
{
    delete mRagdoll;
    mRagdoll = nullptr;
}
}
