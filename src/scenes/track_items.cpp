#include "scenes/track_items.h"

#include "animation/animation_tree.h"
#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "effects/effects.h"
#include "render/core/view.h"
#include "render/glow/coronas.h"
#include "scenes/cutscene_character.h"
#include "world/placement_holder.h"

#include <utility>

namespace Kovra
{
void CutsceneTrackItem::Begin()
{
    SetActive((mFlags & StartsActive) != 0);
}

void CutsceneTrackItem::SetActive(bool isActive)
{
    if (isActive != mIsActive)
    {
        mIsActive = isActive;
        OnActiveChanged();
    }
}

void CutsceneTrackItem::TransferFields(SceneFields &fields) const
{
    fields(mLocator);
    if (fields.mVersion > 0)
    {
        fields.UnusedTexts(1, nullptr);
        fields.Unused(4);
        fields(mFlags);
    }
    fields.From(3, mOffsetRotation, mOffset);
}

ModelInstance *CutsceneTrackItem::GetBearer() const
{
    return mOwner.GetModel();
}

bool CutsceneTrackItem::FindPlace(ModelPlace &outPlace) const
{
    ModelInstance *bearer = GetBearer();
    if (!bearer || mLocator.IsEmpty() || !bearer->FindModelLocator(HashName(mLocator.GetText()), outPlace, true))
    {
        return false;
    }
    if (mFlags & HasOffset)
    {
        outPlace.mPosition += ToWorld(outPlace.mOrientation, mOffset);
        outPlace.mOrientation = outPlace.mOrientation * MatrixFromQuaternion(mOffsetRotation);
    }
    return true;
}

/// Hands the attachment over to the bearer's model. Returns false if the attachment was deleted.
bool CutsceneTrackItem::Attach(ModelAttachment &attachment)
{
    ModelInstance *bearer = GetBearer();
    if (!bearer || mLocator.IsEmpty())
    {
        ReleaseAttachment(attachment);
        return false;
    }
    if (!attachment.AttachToLocator(*bearer, HashName(mLocator.GetText()), true))
    {
        return false;
    }
    if (mFlags & HasOffset)
    {
        attachment.SetAttachmentOffset({mOffset, mOffsetRotation});
    }
    return true;
}

// Models

void ModelItem::TransferFields(SceneFields &fields) const
{
    CutsceneTrackItem::TransferFields(fields);
    fields.mVersion < 2 ? fields(mModels[0]) : TransferModelParts(fields, mModels);
    fields(mClip);
}

void ModelItem::OnActiveChanged()
{
    if (!mIsActive)
    {
        if (InstanceAttachment *carried = std::exchange(mCarried, nullptr); carried && GetBearer())
        {
            carried->Detach();
        }
        return;
    }
    ModelInstance *model = MakeSceneModel(mOwner.mScene, mModels);
    if (!model)
    {
        return;
    }
    if (const char *clip = mOwner.mScene.mClips.Find(mClip))
    {
        constexpr u32 kFlags = AnimationNode::Active | AnimationNode::RemoveOnCommand | AnimationNode::Loop;
        if (AnimationClipPlayer *player =
                AddAnimationPlayerAutoId(model->GetAnimationTree(), kFlags, 0, HashName(clip), nullptr))
        {
            player->RequestPlay();
        }
    }
    auto *carried = new InstanceAttachment(model, true);
    mCarried = Attach(*carried) ? carried : nullptr;
}

// Followers

void FollowerItem::Begin()
{
    mFollower = mOwner.mScene.FindObject(mFollowerName.GetText());
    CutsceneTrackItem::Begin();
}

void FollowerItem::OnActiveChanged()
{
    if (!mFollower)
    {
        return;
    }
    if (mIsActive && mFollower->IsCarried())
    {
        mIsActive = false; // by somebody else
        return;
    }
    mFollower->SetCarried(mIsActive);
}

void FollowerItem::Step()
{
    ModelPlace place;
    if (mIsActive && mFollower && FindPlace(place))
    {
        mFollower->Place(place.mPosition, place.mOrientation);
    }
}

void FollowerItem::TransferFields(SceneFields &fields) const
{
    CutsceneTrackItem::TransferFields(fields);
    fields(mFollowerName);
}

// Glows

void GlowItem::OnActiveChanged()
{
    ReleaseObjectCorona(std::exchange(mCorona, nullptr));
    const i32 texture = mIsActive && mTexture != ~0u ? GetTextureIndex(mTexture) : kNoTexture;
    mCorona = texture != kNoTexture ? AllocCoronaRecord() : nullptr;
    if (mCorona)
    {
        mCorona->mColour = mColour;
        mCorona->mSize = mSize;
        mCorona->mTexture = texture;
        Step();
    }
}

void GlowItem::Step()
{
    if (!mCorona)
    {
        return;
    }
    ModelPlace place;
    const bool isThere = FindPlace(place);
    mCorona->mPosition = place.mPosition;
    mCorona->mDirection = place.mOrientation.GetForward();
    mCorona->mFlags = isThere ? 0 : u32(Corona::Hidden);
}

void GlowItem::TransferFields(SceneFields &fields) const
{
    CutsceneTrackItem::TransferFields(fields);
    fields(mColour, mSize, mGlowFlags, mTexture);
}

// Effects

void EffectItem::OnActiveChanged()
{
    if (!mIsActive)
    {
        StopEffect(std::exchange(mEffect, kNoEffect), false);
        return;
    }
    ReleaseEffect(mEffect);
    ModelPlace place;
    if (FindPlace(place))
    {
        mEffect = SpawnEffect(place.mPosition, place.mOrientation, mEffectName);
    }
}

void EffectItem::Step()
{
    ModelPlace place;
    if (mIsActive && mEffect != kNoEffect && FindPlace(place))
    {
        SetEffectTransform(mEffect, place.mPosition, place.mOrientation);
    }
}

void EffectItem::End()
{
    ReleaseEffect(mEffect);
    SetActive(false);
}

void EffectItem::TransferFields(SceneFields &fields) const
{
    CutsceneTrackItem::TransferFields(fields);
    fields(mEffectName);
}

// Sounds

void CarriedSoundItem::OnActiveChanged()
{
    StopSound(&mSound);
    mHasPlayed = false;
}

void CarriedSoundItem::Step()
{
    ModelPlace place;
    if (!mIsActive || !FindPlace(place))
    {
        return;
    }
    const Vector3 view = GetCurrentView().mPosition;
    const bool isNear = !(mSoundFlags & HasRange) || Length3(place.mPosition - view) <= mRange;
    const Vector3 position = mSoundFlags & IsAtView ? view : place.mPosition;
    if (IsSoundPlaying(mSound))
    {
        SetSoundPosition(mSound, position);
        return;
    }
    ReleaseSound(&mSound);
    if (!isNear)
    {
        mHasPlayed = mHasPlayed && !(mSoundFlags & PlaysAgain);
    }
    else if (!std::exchange(mHasPlayed, true))
    {
        PlaySound({.mEvent = FindSoundEvent(mEvent), .mOutHandle = &mSound, .mPosition = &position});
    }
}

void CarriedSoundItem::TransferFields(SceneFields &fields) const
{
    CutsceneTrackItem::TransferFields(fields);
    fields(mEvent);
    fields.From(4, mRange, mSoundFlags);
}

// World objects

void ObjectItem::OnActiveChanged()
{
    if (!mIsActive)
    {
        if (ObjectAttachment *worn = std::exchange(mWorn, nullptr); worn && GetBearer())
        {
            worn->Detach();
        }
        return;
    }
    auto *worn = new ObjectAttachment(mTemplate, mWords, kNoEntity);
    mWorn = Attach(*worn) ? worn : nullptr;
}

void ObjectItem::TransferFields(SceneFields &fields) const
{
    CutsceneTrackItem::TransferFields(fields);
    fields(mTemplate, mWords);
}

CutsceneTrackItem *CreateTrackItem(u32 type, CutsceneCharacter &owner)
{
    switch (type)
    {
    case 0:
        return new ModelItem(owner);
    case 2:
        return new FollowerItem(owner);
    case 3:
        return new CutsceneEntityItem(owner);
    case 4:
        return new GlowItem(owner);
    case 5:
        return new EffectItem(owner);
    case 6:
        return new CarriedSoundItem(owner);
    case 7:
        return new ObjectItem(owner);
    default:
        return nullptr;
    }
}
}
