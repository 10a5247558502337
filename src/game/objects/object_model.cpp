// The model of a client half: its parts, the requested animation, and attachment to another model.

#include "animation/animation_tree.h"
#include "core/time/frame_timer.h"
#include "effects/effects.h"
#include "effects/world/effect_attachment.h"
#include "entity/messages/message_ids.h"
#include "game/characters/characters.h"
#include "game/objects/animation_entries.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/model_client_object.h"
#include "game/objects/physical_object.h"
#include "physics/physics_component.h"
#include "render/lights/shadow_casters.h"
#include "render/models/model_attachment.h"
#include "render/models/model_instance.h"
#include "render/models/model_streaming.h"
#include "render/sky/sky_objects.h"

#include <cmath>
#include <new>

namespace Kovra
{
void ModelClientObject::SetModelParts(const NameHash (&parts)[3])
{
    bool isChanged = !mModel;
    if (!mModel)
    {
        mModel = FindModelResource(parts[0]) ? new (std::nothrow) ModelInstance(parts[0]) : nullptr;
        if (!mModel)
        {
            return;
        }
        mModel->mOwner = GetId();
        mModel->mHidesAttachments = IsHidden();
        mModel->SetModelTransform(GetPosition(), GetOrientation());
    }
    for (u32 slot = 0; slot < 3; ++slot)
    {
        const ModelResource *part = mModel->GetPart(slot);
        if (parts[slot] != (part ? part->mId : 0))
        {
            isChanged = mModel->SetModelPart(parts[slot], slot) != part || isChanged;
        }
    }
    if (isChanged)
    {
        OnModelChanged();
    }
}

void ModelClientObject::RequestTextures()
{
    if (mModel && !IsHidden())
    {
        NoteNearModel(*mModel);
    }
}

AnimationEntries *ModelClientObject::GetAnimationEntries()
{
    if (!mEntries && mModel)
    {
        mEntries = new (std::nothrow) AnimationEntries(*mModel);
        Wake();
    }
    return mEntries;
}

void ModelClientObject::DestroyModel()
{
    delete mEntries;
    mEntries = nullptr;
    if (mAttachment)
    {
        mAttachment->Detach();
        delete mAttachment;
        mAttachment = nullptr;
    }
    delete mModel;
    mModel = nullptr;
}

const EntityCollisionShape *ModelClientObject::FindModelShape() const
{
    const ModelResource *model = mModel ? mModel->GetPart(0) : nullptr;
    return model ? model->mShape : nullptr;
}

// Animation

/// Returns the share of its length at which a clip ends by default.
static f32 GetUsualEnd(u32 flags)
{
    return flags & AnimationNode::Reversed ? 0.0f : 1.0f;
}

AnimationClipPlayer *ModelClientObject::FindSlotPlayer() const
{
    return mModel && mSlotPlayer ? FindAnimationNode(mModel->GetAnimationTree(), mSlotPlayer) : nullptr;
}

/// Things stay as a clip leaves them. People go on with what they were doing, else they would glide through the level
/// as statues.
static u32 AddEnding(EntityId id, u32 flags)
{
    const bool isPersons = FindActorClient(id) && !(flags & AnimationNode::Loop);
    return isPersons ? flags | AnimationNode::RemoveWhenFinished : flags;
}

/// Blends the clip over whatever the model does already, and then removes the clips that can be removed.
AnimationClipPlayer *ModelClientObject::PlaySlotAnimation(NameHash clip, u32 flags, f32 blendTime)
{
    constexpr f32 kAtOnce = 1e-5f; // seconds
    if (!mModel)
    {
        return nullptr;
    }
    auto *link = new (std::nothrow) EnvelopeWeightModifier(std::abs(blendTime) < kAtOnce ? 0 : blendTime);
    if (!link)
    {
        return nullptr;
    }
    link->mPlayOnHold = true;
    flags = AddEnding(GetId(), flags) | AnimationNode::Active | AnimationNode::RemoveOnCommand;
    AnimationClipPlayer *player = AddAnimationPlayerAutoId(mModel->GetAnimationTree(), flags, 0, clip, link);
    if (player)
    {
        player->RequestPlay();
        mSlotPlayer = player->mId;
        Wake();
    }
    return player;
}

/// Plays a clip from one share of its length to another, backwards if the second is smaller.
AnimationClipPlayer *ModelClientObject::PlaySlotAnimationRange(NameHash clip, u32 flags, f32 blendTime, f32 start,
                                                               f32 end)
{
    const bool isBackwards = start > end;
    flags = AddEnding(GetId(), flags);
    const u32 direction = isBackwards ? u32(AnimationNode::Reversed) : 0;
    AnimationClipPlayer *player = PlaySlotAnimation(clip, flags | AnimationNode::Loop | direction, blendTime);
    if (!player)
    {
        return nullptr;
    }
    if (flags & AnimationNode::RemoveWhenFinished)
    {
        player->mFlags &= ~u32(AnimationNode::RemoveOnCommand);
    }
    SetAnimationNodePosition(*player, isBackwards ? 1 - start : start, true);
    if (!(flags & AnimationNode::Loop))
    {
        SetAnimationNodeStopPosition(*player, isBackwards ? 1 - end : end);
    }
    return player;
}

void ModelClientObject::SetSlotAnimationEnd(f32 end)
{
    if (AnimationClipPlayer *player = FindSlotPlayer())
    {
        SetPlayerRangeEnd(*player, end);
    }
    mClipEnd = end;
}

void ModelClientObject::ApplyModel(const ReplicatedObjectState &state, f32 time)
{
    if (time < mAnimationTime || (state.mStateFlags & PhysicalObject::Intangible))
    {
        return;
    }
    mAnimationTime = time;
    if (state.mHasParts)
    {
        SetModelParts(state.mModelParts);
    }
    else if (state.mModelParts[0] != mSentModel)
    {
        SetModelParts({state.mModelParts[0], 0, 0});
    }
    mSentModel = state.mModelParts[0];
    if (state.mHasParts)
    {
        ApplyAnimationClock({.mChanges = 3, .mCycle = state.mClockCycle, .mSpeed = f32(state.mClockSpeed) * 0.01f});
    }
    ApplyAnimationState(state);
}

void ModelClientObject::ApplyAnimationState(const ReplicatedObjectState &state)
{
    const u32 flags = state.mAnimationFlags;
    const f32 usualEnd = GetUsualEnd(flags);
    const f32 end = state.mHasParts ? state.mAnimationRate : usualEnd;
    if (state.mAnimation == mClip && (mClip == 0 || flags == mClipFlags))
    {
        if (mClip != 0 && state.mHasParts && end != mClipEnd)
        {
            SetSlotAnimationEnd(end);
        }
        return;
    }
    mClip = state.mAnimation;
    mClipFlags = flags;
    mClipEnd = end;
    if (mClip == 0)
    {
        RemoveAnimationNode(FindSlotPlayer());
        return;
    }
    AnimationClipPlayer *player =
        end == usualEnd ? PlaySlotAnimation(mClip, flags, 0)
                        : PlaySlotAnimationRange(mClip, flags & ~u32(AnimationNode::Loop), 0, 1 - usualEnd, end);
    if (player && state.mAnimationTime > 0)
    {
        SetPlayerStartDelay(*player, -state.mAnimationTime); // it began before this machine heard of it
    }
}

void ModelClientObject::ApplyAnimationRequest(const ObjectAnimationPayload &request, f32 time)
{
    const u32 flags = request.mFlags;
    const bool hasStart = request.mWords[0] != 0;
    const f32 usualEnd = GetUsualEnd(flags);
    const f32 start = hasStart ? __builtin_bit_cast(f32, request.mWords[1]) : 1 - usualEnd;
    const f32 end = request.mHasRate ? request.mRate : usualEnd;
    mAnimationTime = time;
    if (!hasStart && request.mHasRate && request.mAnimation == mClip && FindSlotPlayer())
    {
        SetSlotAnimationEnd(end);
        return;
    }
    mClip = request.mAnimation;
    mClipFlags = flags;
    mClipEnd = end;
    if (hasStart || request.mHasRate)
    {
        const u32 looping = request.mHasRate ? u32(AnimationNode::Loop) : 0;
        PlaySlotAnimationRange(mClip, flags & ~looping, request.mBlendTime, start, end);
    }
    else
    {
        PlaySlotAnimation(mClip, flags, request.mBlendTime);
    }
}

/// Applies the clock of the animated textures on its materials.
void ModelClientObject::ApplyAnimationClock(const AnimationClockPayload &clock)
{
    if (!mModel)
    {
        return;
    }
    if (clock.mChanges & 1 && clock.mCycle != mModel->mClock.mTrack)
    {
        mModel->mClock.mTrack = clock.mCycle;
        mModel->mClock.mTime = 0;
    }
    mModel->mClock.mSpeed = clock.mChanges & 2 ? clock.mSpeed : mModel->mClock.mSpeed;
}

void ModelClientObject::ShowEffect(const ModelEffectPayload &request)
{
    if (!mModel || IsHidden())
    {
        return;
    }
    if (request.mGoesAlong & 1)
    {
        AttachEffect(*mModel, request.mEffect, request.mLocator);
        return;
    }
    Bounds box;
    GetBounds(box);
    ModelPlace place = {box.GetCentre(), GetOrientation()};
    if (request.mLocator != 0)
    {
        mModel->FindModelLocator(request.mLocator, place, true);
    }
    SpawnEffect(place.mPosition, place.mOrientation, request.mEffect);
}

// Attachment to another model

static bool HasBone(const ModelInstance &model, i32 bone)
{
    return bone == kNoBone || static_cast<u32>(bone) < model.GetBoneCount();
}

static bool CarriesSomething(const ModelInstance &model)
{
    const ModelAttachment *attachment = model.GetAttachments();
    while (attachment && !attachment->GetCarriedInstance())
    {
        attachment = attachment->GetNext();
    }
    return attachment;
}

/// Returns the requested part. If that has broken off, returns one beside it, if possible one that carries nothing.
static ModelInstance *FindCarryingPart(WorldObject &content, const AttachPoint &point)
{
    WorldObject *asked = content.FindByPath(AlignPath(point.mPart));
    ModelInstance *model = asked ? asked->GetModel() : nullptr;
    if (model && HasBone(*model, point.mBone))
    {
        return model;
    }
    ModelInstance *found = nullptr;
    const auto choose = [&](WorldObject &part)
    {
        ModelInstance *other = part.mPath >> 8 == point.mPart >> 8 ? part.GetModel() : nullptr;
        if (other && !part.Has(WorldObject::Hidden) &&
            (!found || (CarriesSomething(*found) && !CarriesSomething(*other))))
        {
            found = other;
        }
    };
    VisitObjectsOfTypes(content, TypeBit(WorldObjectType::Model), choose);
    return found;
}

/// Finds the model of an object, or of a part of a container. Returns null if there is none.
static ModelInstance *FindCarryingModel(EntityId id, const AttachPoint &point)
{
    if (const ModelClientObject *object = FindModelClientObject(id))
    {
        return object->GetModel();
    }
    const ContainerClient *container = FindContainerClient(id);
    WorldObject *content = container ? container->GetContent() : nullptr;
    if (content && point.mPart != kNoPath)
    {
        return FindCarryingPart(*content, point);
    }
    ModelObject *part = content ? content->FindLocatorModel(point.mLocator) : nullptr;
    return part ? part->GetModel() : nullptr;
}

static bool HangOn(ModelAttachment &attachment, EntityId parent, const AttachPoint &point)
{
    ModelInstance *carrier = FindCarryingModel(parent, point);
    const BoneTransform offset{point.mPosition, point.mRotation};
    if (carrier && point.mLocator == 0)
    {
        return attachment.AttachToBone(*carrier, offset, HasBone(*carrier, point.mBone) ? point.mBone : kNoBone, false);
    }
    attachment.SetAttachmentOffset(offset);
    return carrier && attachment.AttachToLocator(*carrier, point.mLocator, false);
}

bool ModelClientObject::AttachToEntity(EntityId parent, const AttachPoint &point, f32 time)
{
    if (time < mAttachTime)
    {
        return true;
    }
    if (mAttachment && parent == mAttachParent) // its state has come first, which doesn't have the point
    {
        mAttachment->Detach();
        mAttachPoint = point;
        mAttachTime = time;
        return StaysAttached();
    }
    if (mAttachment || parent == GetId() || !mModel)
    {
        return false;
    }
    auto *attachment = new (std::nothrow) InstanceAttachment(mModel, false);
    if (!attachment || !HangOn(*attachment, parent, point))
    {
        delete attachment;
        return false;
    }
    attachment->mFlags &= ~u32(ModelAttachment::IsHitByRays); // the object answers rays itself
    mAttachment = attachment;
    mAttachParent = parent;
    mAttachPoint = point;
    mAttachTime = time;
    OnVisibilityChanged();
    return true;
}

/// The carrier draws an attached object. Effects that are attached to it draw themselves.
void ModelClientObject::OnVisibilityChanged()
{
    if (mAttachment)
    {
        mAttachment->mSetDrawFlags = IsHidden() ? u32(ModelInstance::MovesOnly) : 0;
    }
    if (!mModel)
    {
        return;
    }
    mModel->mHidesAttachments = IsHidden();
    for (ModelAttachment *other = mModel->GetAttachments(); other; other = other->GetNext())
    {
        other->SetHidden(IsHidden());
    }
}

void ModelClientObject::AttachSoon(EntityId parent, const AttachPoint &point, f32 time)
{
    if (!AttachToEntity(parent, point, time) && !mAttachment)
    {
        mAwaited = {parent, point, time};
        Wake();
    }
}

/// Forgets the awaited parent unless that request is newer.
void ModelClientObject::ForgetAwaited(f32 time)
{
    mAwaited = time < mAwaited.mTime ? mAwaited : AwaitedParent();
}

void ModelClientObject::AttachWhenItIsThere()
{
    if (mAwaited.mParent == kNoEntity)
    {
        return;
    }
    const AwaitedParent awaited = mAwaited;
    mAwaited.mPatience -= gFrameTimer.mScaledFrameTime;
    if (mAttachment || mAwaited.mPatience < 0 || AttachToEntity(awaited.mParent, awaited.mPoint, awaited.mTime))
    {
        mAwaited = {};
    }
}

bool ModelClientObject::Detach(f32 time)
{
    if (time < mAttachTime)
    {
        return true;
    }
    ForgetAwaited(time);
    if (!mAttachment)
    {
        return false;
    }
    const Vector3 position = GetPosition();
    const Matrix3 orientation = GetOrientation();
    mAttachment->Detach();
    delete mAttachment;
    mAttachment = nullptr;
    mAttachParent = kNoEntity;
    mAttachTime = time;
    ModelClientObject::SetTransform(position, orientation);
    return true;
}

bool ModelClientObject::FindAttachedPlace(Vector3 &outPosition, Matrix3 &outOrientation) const
{
    ModelPlace place;
    if (!mAttachment || !mAttachment->GetAttachmentTransform(place))
    {
        return false;
    }
    outPosition = place.mPosition;
    outOrientation = place.mOrientation;
    return true;
}

// Frame updates and drawing

/// Returns false if its carrier is gone. Containers have new parts after each change, so it attaches itself again.
bool ModelClientObject::StaysAttached()
{
    return mAttachment->GetParent() || HangOn(*mAttachment, mAttachParent, mAttachPoint);
}

void ModelClientObject::AdvancePose()
{
    if (mAttachment && !StaysAttached())
    {
        Detach(mAttachTime);
    }
    if (mModel && !mAttachment)
    {
        mModel->SetModelTransform(GetPosition(), GetOrientation());
        mModel->GetModelPose();
    }
}

bool ModelClientObject::IsDrawn() const
{
    return mModel && !mAttachment && !mIsAbsent && !IsHidden();
}

void ModelClientObject::UpdatePose()
{
    if (IsDrawn())
    {
        mModel->SetModelTransform(GetPosition(), GetOrientation());
        if (IsResting())
        {
            mModel->TickModelAnimation(); // animates the textures of its materials
        }
        mModel->UpdateModelInstance();
    }
}

void ModelClientObject::SetAbsent(bool isAbsent)
{
    if (isAbsent != mIsAbsent)
    {
        mIsAbsent = isAbsent;
        SetDrawnWithSky(*this, isAbsent);
    }
}

/// Draws the object with the sky, lit by its colour alone.
static void DrawSkyObject(PlacedClientObject &object, const SkyObjectPlace &place)
{
    const ModelClientObject *client = FindModelClientObject(object.GetId());
    if (ModelInstance *model = client ? client->GetModel() : nullptr)
    {
        const auto getPart = [&](u32 shift) { return static_cast<f32>(place.mColour >> shift & 0xff) / 0x80; };
        model->SetModelLightColour({getPart(16), getPart(8), getPart(0)}, true);
        model->SetModelTransform(place.mPosition, place.mOrientation);
        model->UpdateModelInstance(ModelInstance::FixedLight);
    }
}

void StartSkyObjects()
{
    gDrawSkyObject = DrawSkyObject;
}

bool ModelClientObject::PrepareDraw()
{
    if (IsDrawn())
    {
        mModel->SetModelTransform(GetPosition(), GetOrientation());
        AddShadowCaster(*mModel);
    }
    return IsDrawn();
}

void ModelClientObject::GetBounds(Bounds &outBounds) const
{
    if (mModel)
    {
        if (!mAttachment)
        {
            mModel->SetModelTransform(GetPosition(), GetOrientation());
        }
        mModel->GetModelBounds(outBounds);
    }
    else if (const PhysicsComponent *physics = GetPhysicsComponent(); physics && physics->GetPhysicsComponentShape())
    {
        outBounds = physics->GetPhysicsBodyBounds(); // for rays
    }
}

bool ModelClientObject::RayTest(const RayQuery &query, RayHit &hit)
{
    if (!IsRayTestable() || query.mIgnoredEntity == GetId())
    {
        return false;
    }
    const Vector3 position = GetPosition();
    const Matrix3 orientation = GetOrientation();
    const PhysicsComponent *physics = GetPhysicsComponent();
    const EntityCollisionShape *shape = physics ? physics->GetPhysicsComponentShape() : nullptr;
    const bool isHit = mModel ? mModel->RayTestModel(position, orientation, query, hit)
                              : shape && shape->RayTest(query, orientation, position, hit);
    if (isHit)
    {
        hit.mEntity = GetId();
    }
    return isHit;
}
}
