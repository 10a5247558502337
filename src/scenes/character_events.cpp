#include "scenes/character_events.h"

#include "animation/animation_node.h"
#include "scenes/cutscene_character.h"

#include <utility>

namespace Kovra
{
// Clips

/// Old records name the clip, and perhaps its file.
static i32 ReadClipName(SceneFields &fields, SceneNames &names)
{
    DynamicString name;
    fields(name);
    return names.Add(name.GetText());
}

void AnimationEvent::TransferClip(SceneFields &fields) const
{
    TransferBase(fields);
    fields(mClipFlags);
    if (fields.mVersion >= 5)
    {
        fields(mFade, mClip);
    }
    else
    {
        fields.Set(mClip, ReadClipName(fields, mScene.mClips));
        fields.From(2, mFade);
        if (fields.mVersion >= 3)
        {
            ReadClipName(fields, mScene.mClipFiles);
        }
    }
    fields.From(7, mFrom, mTo);
    fields.From(13, mOffset);
}

u32 AnimationEvent::GetNodeFlags() const
{
    constexpr std::pair<u32, u32> kFlags[] = {
        {Loops, AnimationNode::Loop},
        {IsReversed, AnimationNode::Reversed},
        {IsMirrored, AnimationNode::Mirrored},
        {HasFullRootBone, AnimationNode::FullBonePosition | AnimationNode::FullBoneRotation}};
    u32 flags = 0;
    for (const auto &[own, node] : kFlags)
    {
        flags |= mClipFlags & own ? node : 0;
    }
    return flags;
}

void PlayAnimationEvent::Trigger()
{
    if (CutsceneCamera *camera = GetCamera())
    {
        camera->PlayCameraAnimation(mClip, GetDueTime());
    }
    CutsceneCharacter *character = GetCharacter();
    if (!character || mClip == SceneNames::kNone)
    {
        return;
    }
    character->SetMotion(mClipFlags & (KeepsClipSpeed | IgnoresRootMotion));
    character->PlayAnimation({.mClip = mClip,
                              .mTime = GetDueTime(),
                              .mFlags = GetNodeFlags(),
                              .mFadeIn = mClipFlags & FadesIn ? mFade : 0,
                              .mOffset = mOffset,
                              .mHasRange = (mClipFlags & HasRange) != 0,
                              .mFrom = mFrom,
                              .mTo = mTo});
}

void PlayAnimationLayerEvent::Reset()
{
    AnimationEvent::Reset();
    mLayer = 0;
}

void PlayAnimationLayerEvent::Stop()
{
    if (CutsceneCharacter *character = GetCharacter())
    {
        character->StopAnimation(std::exchange(mLayer, 0u));
    }
}

void PlayAnimationLayerEvent::Trigger()
{
    CutsceneCharacter *character = GetCharacter();
    if (!character || mClip == SceneNames::kNone)
    {
        return;
    }
    CutsceneCharacter::LayerRequest request;
    request.mClip = mClip;
    request.mTime = GetDueTime();
    request.mFlags = GetNodeFlags() | AnimationNode::Overlay;
    request.mFadeIn = mClipFlags & FadesIn ? mFade : 0;
    request.mOffset = mOffset;
    request.mHasRange = (mClipFlags & HasRange) != 0;
    request.mFrom = mFrom;
    request.mTo = mTo;
    request.mWeight = mWeight;
    request.mFadeOut = mClipFlags & FadesOut ? mFade : 0;
    request.mStays = mSeconds > 0 || (mClipFlags & Loops);
    const u32 layer = character->PlayLayer(request);
    mLayer = mSeconds > 0 ? layer : 0;
}

void PlayAnimationLayerEvent::Update()
{
    if (mLayer != 0 && GetElapsed() >= mSeconds)
    {
        GetCharacter()->FinishLayer(std::exchange(mLayer, 0u), mClipFlags & FadesOut ? mFade : 0);
    }
}

void PlayAnimationLayerEvent::TransferFields(SceneFields &fields) const
{
    TransferClip(fields);
    fields(mWeight, mSeconds);
}

// Attachments

void AttachmentEvent::TransferFields(SceneFields &fields) const
{
    TransferBase(fields);
    fields(mSet);
}

void AttachmentEvent::Switch(u32 set, bool isOff, bool isOn) const
{
    if (CutsceneCharacter *character = GetCharacter())
    {
        for (const bool on : {false, true})
        {
            if (on ? isOn : isOff)
            {
                character->SetAttachment(set, on);
            }
        }
    }
}

void SetAttachmentsEvent::Trigger()
{
    for (const Change &change : mChanges)
    {
        Switch(
            change.mSet, change.mMode == Off || change.mMode == Restart, change.mMode == On || change.mMode == Restart);
    }
}

void SetAttachmentsEvent::TransferFields(SceneFields &fields) const
{
    TransferBase(fields);
    fields.List(mChanges, [&](const Change &change) { fields(change.mSet, change.mMode); });
}

// His model

void SetModelStateEvent::Trigger()
{
    ModelInstance *model = GetCharacter() ? GetCharacter()->GetModel() : nullptr;
    if (!model)
    {
        return;
    }
    AnimationClock &clock = model->mClock;
    if ((mParts & Track) && clock.mTrack != mTrackNumber)
    {
        clock.mTrack = mTrackNumber;
        clock.mTime = 0;
    }
    clock.mSpeed = mParts & Speed ? mSpeed : clock.mSpeed;
}

void SetModelStateEvent::TransferFields(SceneFields &fields) const
{
    TransferBase(fields);
    fields(mTrackNumber, mSpeed, mParts);
}

void HideCharacterEvent::Trigger()
{
    if (CutsceneCharacter *character = GetCharacter())
    {
        character->SetHidden(true);
    }
}

void ShowCharacterEvent::Trigger()
{
    if (CutsceneCharacter *character = GetCharacter())
    {
        character->SetHidden(false);
    }
}

CurveModelParameterEvent::CurveModelParameterEvent(CutsceneObject &scene) : EventOfKind(scene)
{
    InitCurveFromPoints(mCurve, 8, 0.0f, 1.0f, 0, 1);
}

void CurveModelParameterEvent::Set(f32 value) const
{
    if (ModelInstance *model = GetCharacter() ? GetCharacter()->GetModel() : nullptr)
    {
        model->SetModelUserWord(value, true);
    }
}

void CurveModelParameterEvent::Trigger()
{
    mIsDone = mSeconds <= 0;
    mIsDone ? Set(IntegrateCurve(mCurve, 1)) : Update();
}

void CurveModelParameterEvent::Update()
{
    if (!mIsDone)
    {
        const f32 part = GetPart(mSeconds);
        mIsDone = part >= 1;
        Set(EvaluateSampledCurve(mCurve, part));
    }
}

void CurveModelParameterEvent::TransferFields(SceneFields &fields) const
{
    fields.Unused(4);
    TransferBase(fields);
    fields(mSeconds, mCurve);
}

void PlayFacialAnimationEvent::Trigger()
{
    if (CutsceneCharacter *character = GetCharacter())
    {
        character->PlayFacial(mClip, false);
    }
}

void PlayFacialAnimationEvent::TransferFields(SceneFields &fields) const
{
    TransferBase(fields);
    fields(mClip);
    fields.Unused(fields.mVersion >= 14 ? 4 : 0);
}

void SetModelPartsEvent::Trigger()
{
    ModelInstance *model = GetCharacter() ? GetCharacter()->GetModel() : nullptr;
    for (const bool isShown : {true, false})
    {
        for (const u32 part : isShown ? mShown : mHidden)
        {
            if (model && part < ModelInstance::kVisibilitySlots)
            {
                model->SetGroupShown(part, isShown);
            }
        }
    }
}

void SetModelPartsEvent::TransferFields(SceneFields &fields) const
{
    fields.Unused(4);
    TransferBase(fields);
    fields(mShown, mHidden);
}

// Whom he plays

void SetActorControlEvent::Trigger()
{
    if (GetTarget())
    {
        GetTarget()->BindEntity(!mHasControl);
    }
}

void SetActorControlEvent::TransferFields(SceneFields &fields) const
{
    u32 version;
    if (fields.BeginPart(version, 0))
    {
        TransferBase(fields);
        fields(mHasControl);
    }
}

// X-rays

/// Newer records have a word that nobody uses.
static void SkipNewWord(SceneFields &fields)
{
    fields.Unused(fields.mVersion >= 14 ? 4 : 0);
}

void MoveHeldItemEvent::Update()
{
    if (CutsceneCharacter *character = GetCharacter())
    {
        character->GrowXRay({.mRadius = mRadius,
                             .mRadiusSeconds = mRadiusSeconds,
                             .mWaySeconds = mWaySeconds,
                             .mIsSecondCut = mIsSecondCut},
                            mFrom,
                            mTo,
                            GetElapsed());
    }
}

void MoveHeldItemEvent::Stop()
{
    if (CutsceneCharacter *character = GetCharacter())
    {
        character->EndXRay();
    }
}

void MoveHeldItemEvent::TransferFields(SceneFields &fields) const
{
    u32 version;
    if (!fields.BeginPart(version, 2))
    {
        return;
    }
    TransferBase(fields);
    SkipNewWord(fields);
    fields(mWaySeconds, mRadius, mRadiusSeconds, mIsSecondCut);
    for (u32 pairs = version == 0 ? 0 : version == 1 ? 2 : 1; pairs > 0; --pairs)
    {
        fields(mFrom, mTo);
    }
}

void TakeHeldItemEvent::Trigger()
{
    CutsceneSceneObject *owner = mScene.FindObject(mOwnerName.GetText());
    if (owner && GetCharacter())
    {
        GetCharacter()->BorrowXRay(owner->AsCharacter());
    }
}

void TakeHeldItemEvent::Stop()
{
    if (CutsceneCharacter *character = GetCharacter())
    {
        character->BorrowXRay(nullptr);
    }
}

void TakeHeldItemEvent::TransferFields(SceneFields &fields) const
{
    u32 version;
    if (fields.BeginPart(version, 0))
    {
        TransferBase(fields);
        SkipNewWord(fields);
        fields(mOwnerName);
    }
}

void ReturnHeldItemEvent::Trigger()
{
    if (CutsceneCharacter *character = GetCharacter())
    {
        character->BorrowXRay(nullptr);
    }
}

void ReturnHeldItemEvent::TransferFields(SceneFields &fields) const
{
    u32 version;
    if (fields.BeginPart(version, 0))
    {
        TransferBase(fields);
        SkipNewWord(fields);
    }
}
}
