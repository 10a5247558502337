// What the character's animation is told of it, and when it moves on.

#include "core/time/frame_timer.h"
#include "animation/character/animation_controller.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/weapons/item.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <new>

namespace Kovra
{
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
    switch (character.GetPosture())
    {
    case Posture::Crouch:
        return character.GetCharacterStance() == Stance::InCover ? PoseStance::Cover : PoseStance::Crouch;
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
        return Cover::Inside;
    case Stance::FirstEnd:
    case Stance::FirstEndToo:
        return Cover::AtLeft;
    case Stance::SecondEnd:
    case Stance::SecondEndToo:
        return Cover::AtRight;
    case Stance::Emerging:
        return Cover::Emerging;
    default:
        return IsCoverStance(stance) ? Cover::Leaning : Cover::None;
    }
}

void ActorClient::FillAnimationState(CharacterAnimationState &state) const
{
    state.mIsAiDriven = mFlags.mIsAiDriven;
    state.mIsPlayerControlled = mFlags.mIsPlayerControlled;
    state.mIsSimulatedHere = IsSimulatedHere();
    state.mIsAlive = IsAlive();
    state.mHealth = GetHealth();
    state.mMaximumHealth = mMaximumHealth;
    state.mIsRagdoll = IsRagdoll();
    state.mIsHeld = mFlags.mIsHeldByBulletCam;
    state.mStance = GetPoseStance(*this);
    state.mCover = GetCover(GetCharacterStance());
    state.mIsAiming = mFlags.mAimsThroughSight;
    state.mIsAlarmed = mFlags.mIsAlert;
    state.mAlertness = mAlertness;
    state.mIsMounted = HasCharacterActionBits() || mTurret != kNoEntity;
    state.mCarriesBody = mCarriesBody;
    state.mIsCarried = mCarrier != kNoEntity;
    state.mSpeed = static_cast<PoseSpeed>(mSpeedClass);
    state.mVelocity = GetVelocity();
    state.mOrientation = GetOrientation();
    state.mAimDirection = GetAimDirection();
    state.mWantedFacing = mFlags.mIsPlayerControlled ? state.mAimDirection : GetFacing();
    const Item *weapon = GetCurrentWeapon();
    state.mHasWeapon = weapon != nullptr;
    state.mIsWeaponReady = weapon && weapon->GetState() == ItemState::Ready;
    state.mHasMove = IsInMove();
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
    mAnimationController = new (std::nothrow) CharacterAnimationController(model->GetAnimationTree(), GetId());
    if (mAnimationController)
    {
        CharacterAnimationState &state = mAnimationController->mState;
        FillAnimationState(state);
        state.mPoseTable = GetBlueprintInt(FindObjectBlueprint(*this), ActorAttribute::kPoseTable, 0);
        mAnimationController->Init();
    }
}

void ActorClient::DestroyAnimation()
{
    if (mAnimationController)
    {
        mAnimationController->Shutdown();
        delete mAnimationController;
        mAnimationController = nullptr;
    }
}

void ActorClient::AdvancePose()
{
    if (mAnimationController)
    {
        FillAnimationState(mAnimationController->mState);
        mAnimationController->Tick(gFrameTimer.mScaledFrameTime);
    }
    PhysicalObjectClient::AdvancePose();
}
}
