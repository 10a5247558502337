#include "game/weapons/weapon.h"

#include "animation/animation_clip.h"
#include "animation/character/animation_controller.h"
#include "animation/character/clip_names.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/item_holder.h"
#include "game/weapons/item_types.h"
#include "game/weapons/weapon_attributes.h"
#include "render/models/model_attachment.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace Kovra
{
static constexpr NameHash kHand = HashName("RightHand");

Weapon::Weapon(InventoryCategory &category, NameHash id) : Item(ItemKind::Firearm, category, id)
{
    // A mirror isn't lowered: it waits for the copy with authority.
    AllowStates((GetHolder().IsMirror() ? 0x126 : 0x116) | 0x40);
}

Weapon::~Weapon()
{
    DropModel();
}

const Blueprint *Weapon::GetDataRecord() const
{
    return FindBlueprint(kWeaponCategory, GetId());
}

void Weapon::LoadItemData()
{
    Item::LoadItemData();
    mClassCode = mItemType == ItemType::kRifle        ? WeaponPlace::kRifle
                 : mItemType == ItemType::kPistol     ? WeaponPlace::kPistol
                 : mItemType == ItemType::kBinoculars ? WeaponPlace::kBinoculars
                                                      : WeaponPlace::kThird;
    const Blueprint *data = GetDataRecord();
    if (!data)
    {
        return;
    }
    mModel = GetBlueprintInt(data, WeaponAttribute::kModel, 0);
    mHolderClips = GetBlueprintInt(data, WeaponAttribute::kHolderClips, 0);
    mPoseTable = GetBlueprintInt(FindBlueprint(kWeaponClipsCategory, mHolderClips), WeaponClipKey::kPoseTable, 0);
    mStowedLocator = GetBlueprintInt(data, WeaponAttribute::kStowedLocator, kBackLocator);
    mScopeFov[0] = GetBlueprintFloat(data, WeaponAttribute::kNarrowFov, 0);
    mScopeFov[1] = GetBlueprintFloat(data, WeaponAttribute::kWideFov, 0);
    mAimFov = GetBlueprintFloat(data, WeaponAttribute::kAimFov, mScopeFov[1]);
    mPenetrationPower = GetBlueprintFloat(data, WeaponAttribute::kPenetrationPower, 0);
    mNearMissRadius[0] = GetBlueprintFloat(data, WeaponAttribute::kNearMissOfPlayers, 0);
    mNearMissRadius[1] = GetBlueprintFloat(data, WeaponAttribute::kNearMissOfOthers, 0);
    mBaseDamage = GetBlueprintFloat(data, WeaponAttribute::kBaseDamage, 50);
    mHitWeight = GetBlueprintFloat(data, WeaponAttribute::kHitWeight, 1);
    mDamageType = GetBlueprintInt(data, WeaponAttribute::kDamageType, 0);
    mAimReach = GetBlueprintFloat(data, WeaponAttribute::kAimReach, mAimReach);
    mAimCosine =
        std::sin(GetBlueprintFloat(data, WeaponAttribute::kAimCone, std::asin(mAimCosine) / kDegree) * kDegree);
}

// The model

CharacterAnimationController *Weapon::GetController() const
{
    const ActorClient *owner = GetHolder().GetActorClient();
    return owner && !GetHolder().IsMirror() ? owner->GetAnimationController() : nullptr;
}

void Weapon::DropModel()
{
    if (mAttachment)
    {
        mAttachment->Detach();
        delete mAttachment;
        mAttachment = nullptr;
    }
}

void Weapon::ReleaseFromOwner()
{
    DropModel();
}

/// Attaches the model as soon as its owner has one, and again when he gets another.
void Weapon::UpdateModel()
{
    const PhysicalObjectClient *owner = GetHolder().GetClient(); // a person, or a mount
    ModelInstance *body = owner ? owner->GetModel() : nullptr;
    if (!body || mModel == 0)
    {
        return;
    }
    const bool isOnBack = GetState() == ItemState::Stowed;
    const ActorClient *person = GetHolder().GetActorClient();
    if (isOnBack && mStowedLocator == kBackLocator && person && person->mTurret != kNoEntity)
    {
        DropModel(); // he has laid it down: it would block his own view
        return;
    }
    if (mAttachment && mAttachment->GetParent() == body && isOnBack == mIsOnBack)
    {
        return;
    }
    if (!mAttachment)
    {
        auto *model = FindModelResource(mModel) ? new (std::nothrow) ModelInstance(mModel) : nullptr;
        mAttachment = model ? new (std::nothrow) InstanceAttachment(model, true) : nullptr;
        if (!mAttachment)
        {
            delete model;
            return;
        }
        mAttachment->mFlags &= ~u32(ModelAttachment::IsHitByRays); // bullets hit its owner
    }
    else
    {
        mAttachment->Detach();
    }
    mIsOnBack = isOnBack;
    ShowModel(true);
    const NameHash held = GetBlueprintInt(GetDataRecord(), WeaponAttribute::kHeldLocator, kHand);
    mAttachment->AttachToLocator(*body, isOnBack ? mStowedLocator : held, false);
}

bool Weapon::FindPlace(NameHash locator, Vector3 &outPosition, Matrix3 &outOrientation) const
{
    // Computes the place from the holder's: the model's own is from the last frame in which it was drawn.
    ModelInstance *model = mAttachment ? mAttachment->GetCarriedInstance() : nullptr;
    const ModelInstance *holder = mAttachment ? mAttachment->GetParent() : nullptr;
    ModelPlace held, place;
    if (!model || !holder || !model->FindModelLocator(locator, place, false) ||
        !mAttachment->GetAttachmentLocalTransform(held))
    {
        return false;
    }
    const Vector3 local = held.mPosition + ToWorld(held.mOrientation, place.mPosition);
    outPosition = holder->GetPosition() + ToWorld(holder->GetOrientation(), local);
    outOrientation = holder->GetOrientation() * held.mOrientation * place.mOrientation;
    return true;
}

void Weapon::ShowModel(bool isShown) const
{
    if (mAttachment)
    {
        mAttachment->mSetDrawFlags = isShown ? 0u : u32(ModelInstance::MovesOnly);
    }
}

void Weapon::PlayModelClip(NameHash clip) const
{
    if (ModelInstance *model = mAttachment ? mAttachment->GetCarriedInstance() : nullptr)
    {
        AnimationTree &tree = model->GetAnimationTree();
        RemoveAnimationNode(tree, clip);
        if (AnimationClipPlayer *player =
                AddAnimationClipPlayer(tree, clip, AnimationNode::RemoveWhenFinished, 0, clip, nullptr))
        {
            player->RequestPlay();
        }
    }
}

// Clips of the holder

f32 Weapon::GetActionLength(WeaponAction action) const
{
    const CharacterAnimationController *controller = GetController();
    return controller ? GetWeaponActionLength(*controller, action) : 0;
}

bool Weapon::IsActionPlaying(WeaponAction action) const
{
    const CharacterAnimationController *controller = GetController();
    return controller && IsWeaponActionPlaying(*controller, mAnimationState, action);
}

bool Weapon::HasActionPassed(u32 tag) const
{
    const CharacterAnimationController *controller = GetController();
    const AnimationClipPlayer *player = controller && mAnimationState.mClipNode
                                            ? FindAnimationNode(controller->GetTree(), mAnimationState.mClipNode)
                                            : nullptr;
    const AnimationClip *clip = player ? player->GetClip() : nullptr;
    return clip && std::ranges::any_of(clip->mTagRanges,
                                       [&](const TagRange &range)
                                       { return (range.mTags & tag) != 0 && player->GetPosition() >= range.mStart; });
}

void Weapon::PlayAction(WeaponAction action)
{
    if (CharacterAnimationController *controller = GetController())
    {
        PlayWeaponAction(*controller, mAnimationState, action);
    }
}

f32 Weapon::PlayHolderClip(NameHash key)
{
    CharacterAnimationController *controller = GetController();
    const Blueprint *clips = controller ? FindBlueprint(kWeaponClipsCategory, mHolderClips) : nullptr;
    const NameHash name = clips ? controller->FindStanceClip(clips, key) : 0;
    const AnimationClip *clip = name != 0 ? FindAnimationClip(name) : nullptr;
    return clip && controller->PlayActionA(name) ? clip->mDuration : 0;
}

f32 Weapon::TakeFrameTime()
{
    const bool isFirst = mLastFrame != gFrameTimer.mFrameCounter;
    mLastFrame = gFrameTimer.mFrameCounter;
    return isFirst ? gFrameTimer.mScaledFrameTime : 0;
}

// States

bool Weapon::CanUseItem(u8 action, u8) const
{
    return (action == 1 || !TestItemStateForAction(GetState(), false)) && GetHolder().AllowsItemUse();
}

void Weapon::OnItemStateChanged(ItemState before, ItemState now)
{
    Item::OnItemStateChanged(before, now);
    if (now == ItemState::Drawing)
    {
        mClipLength = PlayHolderClip(WeaponClipKey::kDraw);
    }
    else if (now == ItemState::Stowing)
    {
        mClipLength = PlayHolderClip(WeaponClipKey::kStow);
    }
}

void Weapon::UpdateItemLocal()
{
    const ActorClient *owner = GetHolder().GetActorClient();
    UpdateModel();
    const bool isClipOver = GetTimeInState() > 0 && GetTimeInState() >= mClipLength;
    switch (GetState())
    {
    case ItemState::Stowed:
        if (GetRequest() != ItemRequest::None)
        {
            AdvanceItemState();
        }
        break;
    case ItemState::Drawing:
        if (isClipOver)
        {
            AdvanceItemState();
        }
        break;
    case ItemState::Drawn:
        AdvanceItemState();
        break;
    case ItemState::Ready:
        if (GetRequest() == ItemRequest::None)
        {
            EndItemState(GetState(), false); // it had to be put away while he was drawing or loading it
        }
        break;
    case ItemState::Lowering:
        GetRequest() != ItemRequest::None ? BeginItemAction() : FinishItemAction();
        break;
    case ItemState::Acting:
        if (GetHolder().HasAuthority() && owner && owner->GetHealth() <= 0)
        {
            StepItemState(GetState(), false, 4);
        }
        break;
    case ItemState::Stowing:
        if (isClipOver)
        {
            FinishItemAction();
        }
        break;
    default:
        break;
    }
}

void Weapon::UpdateItemMirror()
{
    const Item *decider = FindAuthorityItem(*this);
    switch (GetState())
    {
    case ItemState::Stowed:
        if (GetRequest() != ItemRequest::None)
        {
            AdvanceItemState();
        }
        break;
    case ItemState::Drawing:
        if (GetTimeInState() > 0)
        {
            AdvanceItemState();
        }
        break;
    case ItemState::Drawn:
        if (!decider || decider->IsWeaponStateUsable(decider->GetState(), true) ||
            decider->GetRequest() != ItemRequest::Step)
        {
            AdvanceItemState();
        }
        break;
    case ItemState::Starting:
        if (!decider || decider->TestItemStateForAction(decider->GetState(), true) ||
            decider->GetRequest() != ItemRequest::Action)
        {
            BeginItemAction();
        }
        break;
    case ItemState::Recovering:
        if (!decider || !decider->TestItemStateForAction(decider->GetState(), false))
        {
            AdvanceItemState();
        }
        break;
    case ItemState::Stowing:
        if (GetTimeInState() > 0)
        {
            FinishItemAction();
        }
        break;
    default:
        break;
    }
}
}
