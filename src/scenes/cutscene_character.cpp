#include "scenes/cutscene_character.h"

#include "animation/animation_tree.h"
#include "core/console/print.h"
#include "game/characters/reference_points.h"
#include "game/objects/animation_entries.h"
#include "physics/physics_component.h"
#include "render/core/view.h"
#include "render/lights/shadow_casters.h"
#include "render/models/model_attachment.h"
#include "render/models/model_streaming.h"
#include "render/world/visibility.h"
#include "resources/blueprints/blueprints.h"
#include "scenes/track_items.h"

#include <utility>

namespace Kovra
{
static constexpr u32 kClipPriority = 0x8000;

ModelInstance *MakeSceneModel(const CutsceneObject &scene, const i32 (&models)[3])
{
    const char *name = scene.mModels.Find(models[0]);
    if (!name || !FindModelResource(HashName(name)))
    {
        if (name)
        {
            ConsolePrint(u"Cutscene '%s': the level hasn't loaded the model '%s'", scene.mName.GetText(), name);
        }
        return nullptr;
    }
    auto *model = new ModelInstance(HashName(name));
    for (u32 slot = 1; slot < 3; ++slot)
    {
        if (const char *part = scene.mModels.Find(models[slot]))
        {
            model->SetModelPart(HashName(part), slot);
        }
    }
    return model;
}

CutsceneCharacter::~CutsceneCharacter()
{
    CutsceneCharacter::End();
    for (CutsceneTrackItem *item : mItems)
    {
        delete item;
    }
}

void CutsceneCharacter::Begin()
{
    CutsceneSceneObject::Begin();
    mCurrentMotion = mMotion;
    mIsHidden = (mDisplay & BeginsHidden) != 0;
    mPoseTime = 0;
    mMainClip = 0;
    mModel = MakeSceneModel(mScene, mModels);
    if (!mModel)
    {
        return;
    }
    mModel->SetPoseRig(this);
    mModel->SetModelTransform(mPosition, mOrientation);
    if (mFaceRig != 0 && FindFacialRig(mFaceRig))
    {
        mFace = new FacialAnimation(mModel->GetAnimationTree(), mFaceRig, mEntity);
        mFace->mMaxDistance = 1e30f; // who speaks in a scene is looked at
    }
    PlayAnimation({.mClip = mClip, .mFlags = AnimationNode::Loop});
}

void CutsceneCharacter::BeginItems()
{
    for (CutsceneTrackItem *item : mItems)
    {
        item->Begin();
    }
}

void CutsceneCharacter::End()
{
    for (CutsceneTrackItem *item : mItems)
    {
        item->End();
    }
    EndXRay();
    delete std::exchange(mWorn, nullptr);
    delete std::exchange(mFace, nullptr);
    delete std::exchange(mModel, nullptr);
    CutsceneSceneObject::End();
    delete std::exchange(mShape, nullptr);
}

// His clips

AnimationClipPlayer *CutsceneCharacter::AddClip(const ClipRequest &request, u32 priority, AnimationWeightModifier *link)
{
    const char *name = mScene.mClips.Find(request.mClip);
    if (!mModel || !name)
    {
        delete link;
        return nullptr;
    }
    const bool isReversed = request.mHasRange && request.mFrom > request.mTo;
    const u32 flags = request.mFlags | AnimationNode::Active | AnimationNode::RemoveOnCommand |
                      AnimationNode::RootTransform | (isReversed ? u32(AnimationNode::Reversed) : 0);
    AnimationClipPlayer *player =
        AddAnimationPlayerAutoId(mModel->GetAnimationTree(), flags, priority, HashName(name), link);
    if (!player)
    {
        return nullptr;
    }
    if (request.mHasRange)
    {
        SetAnimationNodePosition(*player, isReversed ? 1 - request.mFrom : request.mFrom);
        if (!(request.mFlags & AnimationNode::Loop))
        {
            SetAnimationNodeStopPosition(*player, isReversed ? 1 - request.mTo : request.mTo);
        }
    }
    // The pose has still to go on to this moment.
    SetPlayerStartDelay(*player, request.mTime + request.mOffset - mPoseTime);
    player->RequestPlay();
    return player;
}

void CutsceneCharacter::PlayAnimation(const ClipRequest &request)
{
    const AnimationClipPlayer *player = AddClip(request, kClipPriority, new CrossFadeEnvelopeModifier(request.mFadeIn));
    mMainClip = player ? player->mId : mMainClip;
}

u32 CutsceneCharacter::PlayLayer(const LayerRequest &request)
{
    auto *link = new ScaledEnvelopeModifier(request.mWeight, request.mFadeIn, request.mStays ? 0 : request.mFadeOut);
    AnimationClipPlayer *player = AddClip(request, 0, link);
    if (player && !request.mStays)
    {
        player->mFlags |= AnimationNode::RemoveWhenFinished;
    }
    return player ? player->mId : 0;
}

void CutsceneCharacter::FinishLayer(u32 node, f32 fadeOut)
{
    AnimationClipPlayer *player = mModel ? FindAnimationNode(mModel->GetAnimationTree(), node) : nullptr;
    if (player && fadeOut > 0)
    {
        ReplaceAnimationNodeLink(*player,
                                 new TimedFadeOutModifier(fadeOut, player->mOwnLink ? player->mOwnLink->mWeight : 1));
    }
    else if (player)
    {
        RemoveAnimationNode(player);
    }
}

void CutsceneCharacter::StopAnimation(u32 node)
{
    if (mModel && node != 0)
    {
        RemoveAnimationNode(mModel->GetAnimationTree(), node);
    }
}

u32 CutsceneCharacter::GetAnimationFlags()
{
    return mModel ? CollectActiveChildFlags(mModel->GetAnimationTree()) : 0;
}

Vector3 CutsceneCharacter::GetLookAtPoint() const
{
    ModelPlace place;
    for (const NameHash point : {BoneName::kEyes, BoneName::kMiddle})
    {
        if (mModel && mModel->FindModelLocator(point, place, true))
        {
            return GetPosition() + place.mPosition - mModel->GetPosition();
        }
    }
    return GetPosition();
}

AnimationClipPlayer *CutsceneCharacter::FindMainClip() const
{
    AnimationClipPlayer *player = mModel ? FindAnimationNode(mModel->GetAnimationTree(), mMainClip) : nullptr;
    return player && player->GetClip() ? player : nullptr;
}

/// Fits the speed of a character's steps to his track, so that his feet don't slide.
void CutsceneCharacter::FitSteps()
{
    AnimationClipPlayer *player = FindMainClip();
    const f32 speed = GetSpeed();
    if (player && speed > 0 && !(mCurrentMotion & KeepsClipSpeed) && player->GetClip()->mRootSpeed != 0)
    {
        const AnimationClip &clip = *player->GetClip();
        const f32 scale = GetRootMotionScale(clip, mModel->GetAnimationTree().mSkeleton);
        SetPlayerDuration(*player, scale * clip.mRootSpeed * clip.mDuration / speed);
    }
}

void CutsceneCharacter::AdvancePose()
{
    const f32 step = mScene.GetTime() - mPoseTime;
    if (step > 0)
    {
        FitSteps();
        mModel->GetModelPose(step);
        mPoseTime = mScene.GetTime();
    }
}

/// A clip that takes a step or turns round brings him along, as long as his track stands.
void CutsceneCharacter::FollowRootMotion()
{
    const AnimationClipPlayer *player = FindMainClip();
    BoneTransform moved;
    if (player && !(mCurrentMotion & IgnoresRootMotion) && !IsCarried() && GetSpeed() == 0 &&
        SampleRootTrack(*player->GetClip(),
                        mModel->GetAnimationTree().mSkeleton,
                        player->GetTime(),
                        player->HasFlag(AnimationNode::Mirrored),
                        moved))
    {
        Place(mPosition + ToWorld(mOrientation, moved.mPosition), mOrientation * MatrixFromQuaternion(moved.mRotation));
    }
}

void CutsceneCharacter::Update(f32 dt)
{
    CutsceneSceneObject::Update(dt);
    if (!mModel)
    {
        return;
    }
    AdvancePose();
    FollowRootMotion();
    const bool isRelative = mScene.mFlags & CutsceneObject::MovesWithView;
    mModel->SetModelTransform(isRelative ? mPosition + GetCurrentView().mPosition : mPosition, mOrientation);
    UpdateFace(dt);
    for (CutsceneTrackItem *item : mItems)
    {
        item->Step();
    }
}

// His face

void CutsceneCharacter::UpdateFace(f32 dt)
{
    if (mFace)
    {
        const f32 distance = Length3(mModel->GetPosition() - gAnimationView.mPosition);
        mFace->mBaseEyes.mLidClose = mBlink.Update(dt);
        mFace->UpdateFacial(dt, distance * 2 * gAnimationView.mHalfFieldOfView);
    }
}

void CutsceneCharacter::PlayFacial(NameHash clip, bool loops)
{
    if (mFace)
    {
        mFace->AddEntry(clip, loops);
    }
}

void CutsceneCharacter::ApplyToPose(ModelInstance &instance)
{
    if (mFace)
    {
        mFace->ApplyToPose(instance.GetAnimationTree().GetPose());
    }
}

// Shown

void CutsceneCharacter::SetAttachment(u32 set, bool isOn)
{
    if (!mModel || set == 0)
    {
        return;
    }
    mWorn = mWorn ? mWorn : new AnimationEntries(*mModel);
    if (!isOn)
    {
        return mWorn->Stop(set);
    }
    const Blueprint *blueprint = FindBlueprint(kAnimationSetCategory, set);
    if (!mWorn->IsLoaded(set) && blueprint)
    {
        mWorn->Load(*blueprint, set, set);
    }
    mWorn->Start(set);
}

void CutsceneCharacter::SetHidden(bool isHidden)
{
    mIsHidden = isHidden;
}

void CutsceneCharacter::SubmitForDrawing()
{
    if (!mModel || mIsHidden || (mDisplay & NeverDrawn))
    {
        return;
    }
    Bounds box;
    NoteNearModel(*mModel);
    mModel->GetModelBounds(box);
    if (!TestVisibilityThrottled(mNextSight, box))
    {
        return;
    }
    const bool hasXRay = FindXRay() != nullptr;
    if (hasXRay)
    {
        PushDrawHook(*this);
    }
    mModel->UpdateModelInstance(mDisplay & HasFixedLight ? u32(ModelInstance::FixedLight) : 0);
    if (hasXRay)
    {
        PopDrawHook();
    }
}

XRayCutaway *CutsceneCharacter::FindXRay() const
{
    return mXRayOwner ? mXRayOwner->mXRay : mXRay;
}

bool CutsceneCharacter::TakeInstance(ModelInstance &instance)
{
    return &instance == mModel;
}

void CutsceneCharacter::OnOpaqueDrawn()
{
    if (XRayCutaway *xray = FindXRay(); xray && mModel)
    {
        xray->DrawHandledModel(*mModel);
    }
}

void CutsceneCharacter::GrowXRay(GrowingCut cut, NameHash from, NameHash to, f32 seconds)
{
    const ModelResource *model = mModel ? mModel->GetPart(0) : nullptr;
    const ModelLocator *start = model ? model->FindLocator(from) : nullptr;
    const ModelLocator *end = model ? model->FindLocator(to) : nullptr;
    if (!start || !end)
    {
        return;
    }
    if (!mXRay)
    {
        mXRay = static_cast<XRayCutaway *>(CreateEffectHandleObject(EffectHandleObject::kXRay));
        mXRay->SetSecondCutRadius(0);
        mXRay->mIsActive = true;
    }
    cut.mStartBone = start->mBone;
    cut.mEndBone = end->mBone;
    GrowCut(*mXRay, cut, *mModel, seconds);
}

void CutsceneCharacter::EndXRay()
{
    delete std::exchange(mXRay, nullptr);
    mXRayOwner = nullptr;
}

static void AddShadow(ModelInstance &model)
{
    AddShadowCaster(model);
    for (ModelAttachment *worn = model.GetAttachments(); worn; worn = worn->GetNext())
    {
        if (ModelInstance *carried = worn->GetCarriedInstance())
        {
            AddShadow(*carried);
        }
    }
}

void CutsceneCharacter::AddShadows()
{
    if (mModel && !mIsHidden && !(mDisplay & NeverDrawn))
    {
        AddShadow(*mModel);
    }
}

bool CutsceneCharacter::ShapeBody(PhysicsComponent &body)
{
    const ModelResource *model = mModel ? mModel->GetPart(0) : nullptr;
    if (!model)
    {
        return false;
    }
    if (!model->mShape && !mShape)
    {
        mShape = new EntityCollisionShape(GetModelResourceBounds(*model));
    }
    body.SetPhysicsComponentShapeFromBox(model->mShape ? model->mShape : mShape);
    return true;
}

// Files

void TransferModelParts(SceneFields &fields, const i32 (&models)[3])
{
    const u32 count = fields.Count(3, 4);
    for (u32 slot = 0; slot < count; ++slot)
    {
        slot < 3 ? fields(models[slot]) : fields.Unused(4);
    }
}

void CutsceneCharacter::TransferFields(SceneFields &fields) const
{
    const u32 version = fields.mVersion;
    CutsceneSceneObject::TransferFields(fields);
    version > 18 ? TransferModelParts(fields, mModels) : fields(mModels[0]);
    fields(mClip, mMotion);
    fields.Unused(4);
    (void)fields.Value(mItems.GetCount());
    fields(mDisplay);
    fields.Unused(version >= 11 && version < 25 ? 4 : 0);
    fields.Unused(version > 17 ? 4 : 0); // a record of his skin that no data have
    fields.From(21, mFaceRig);
}

}
