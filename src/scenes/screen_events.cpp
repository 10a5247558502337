#include "scenes/screen_events.h"

#include "audio/dialogue/dialogue.h"
#include "audio/dialogue/dialogue_data.h"
#include "core/maths/scalar.h"
#include "core/streams/record_fields.h"
#include "core/text/parse.h"
#include "entity/core/machine_table.h"
#include "frontend/screens/pause_menu.h"
#include "gui/core/open_pages.h"
#include "play/screen_fade.h"
#include "render/core/view_drivers.h"
#include "render/materials/material_remaps.h"
#include "render/screen/layers/effect_stacks.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
// Time and the level

void ChangeTimeScaleEvent::Trigger()
{
    mHasChanged = true;
    SetGameSpeed(mScale);
}

void ChangeTimeScaleEvent::Stop()
{
    if (std::exchange(mHasChanged, false))
    {
        SetGameSpeed(1);
    }
}

void ChangeTimeScaleEvent::TransferFields(SceneFields &fields) const
{
    TransferBase(fields);
    fields(mScale);
}

void FireLinksEvent::Trigger()
{
    if (RunsEntities() && mScene.mChangesLevel && !mScene.mIsResumed)
    {
        // If the scene is skipped, links don't wait for time that it would have shown.
        FireLinkSet(mLinks, kNoEntity, mScene.IsSeeking() ? -GetElapsed() : 0);
    }
}

void FireLinksEvent::TransferFields(SceneFields &fields) const
{
    TransferBase(fields);
    fields.mVersion < 16 ? fields.Unused(4) : fields(mLinks);
}

void RepeatSectionEvent::Trigger()
{
    const DynamicArray<CutsceneEvent *> &events = mScene.mEvents;
    const bool hasFirst = mFirstEvent >= 0 && u32(mFirstEvent) < events.GetCount();
    const f32 length = hasFirst ? std::max(mTime - events[u32(mFirstEvent)]->mTime, 0.0f) : mLength;
    const f32 now = mScene.GetTime();
    const bool isSceneOver =
        mScene.mDuration > 0 && now >= mScene.mDuration; // if skipped, the rest still has to happen
    if (length <= 0 || isSceneOver)
    {
        return;
    }
    // The next end after now, as many rounds later as have passed.
    f32 end = mTime + length * std::rint((now - mTime) / length);
    end += now >= end ? length : 0;
    for (CutsceneEvent *event : events)
    {
        const bool isMeant =
            mTargetName.IsEmpty() || HashName(event->mTargetName.GetText()) == HashName(mTargetName.GetText());
        if (isMeant && event->mTime >= mTime - length)
        {
            event->Postpone(end + event->mTime - mTime);
        }
    }
}

void RepeatSectionEvent::TransferFields(SceneFields &fields) const
{
    TransferBase(fields);
    fields(mLength);
    fields.From(6, mFirstEvent);
}

// The picture

static u32 PackColour(const Vector3 &colour)
{
    u32 packed = 0xFF;
    for (u32 channel = 0; channel < 3; ++channel)
    {
        packed = packed << 8 | static_cast<u32>(std::lround(ClampToUnit(colour[channel]) * 255));
    }
    return packed;
}

void FadeScreenEvent::Trigger()
{
    const f32 left = std::max(mSeconds - GetElapsed(), 0.0f);
    const bool isFromColour = mFadeFlags & FromColour;
    if (mScene.IsSeeking() && left <= 0 && isFromColour)
    {
        return; // it is over
    }
    mHasFaded = true;
    StartScreenFade(isFromColour ? FadeMode::FromColour : FadeMode::ToColour,
                    left,
                    PackColour(mColour),
                    true,
                    nullptr,
                    !(mFadeFlags & LeadsOn));
}

void FadeScreenEvent::Stop()
{
    if (std::exchange(mHasFaded, false) && (mFadeFlags & EndsWithScene))
    {
        StopScreenFade();
    }
}

void FadeScreenEvent::TransferFields(SceneFields &fields) const
{
    TransferBase(fields);
    fields(mColour, mSeconds, mFadeFlags);
}

void OverrideBloomSettingsEvent::Trigger()
{
    if (GetElapsed() >= mSeconds)
    {
        return;
    }
    mTuning.mMeterLeft = gViewTuning.mMeterLeft;
    mTuning.mMeterBottom = gViewTuning.mMeterBottom;
    mTuning.mMeterRight = gViewTuning.mMeterRight;
    mTuning.mMeterTop = gViewTuning.mMeterTop;
    gSceneTuning = &mTuning;
}

void OverrideBloomSettingsEvent::Update()
{
    if (GetElapsed() >= mSeconds)
    {
        Stop();
    }
}

void OverrideBloomSettingsEvent::Stop()
{
    gSceneTuning = gSceneTuning == &mTuning ? nullptr : gSceneTuning;
}

void OverrideBloomSettingsEvent::TransferFields(SceneFields &fields) const
{
    u32 version;
    if (!fields.BeginPart(version, 2))
    {
        return;
    }
    TransferBase(fields);
    fields(mSeconds,
           mTuning.mDynamicExposure,
           mTuning.mAdaptationRate,
           mTuning.mFixedLuminance,
           mTuning.mKeyValue,
           mTuning.mMaxLuminance,
           mTuning.mMinLuminance,
           mTuning.mWhitePoint);
    fields.If(version >= 1, mTuning.mBlackLevel);
    fields.If(version >= 2,
              mTuning.mBloomEnabled,
              mTuning.mBloomParam0,
              mTuning.mBloomIntensity,
              mTuning.mBloomParam2,
              mTuning.mBloomPasses,
              mTuning.mBloomParam1);
}

void SetMaterialRemapEvent::Trigger()
{
    mHasChanged = true;
    if (mSet == 0 || !SelectMaterialRemapSet(mSet))
    {
        ClearMaterialRemapSet();
    }
}

void SetMaterialRemapEvent::Stop()
{
    if (std::exchange(mHasChanged, false))
    {
        ClearMaterialRemapSet();
    }
}

void SetMaterialRemapEvent::TransferFields(SceneFields &fields) const
{
    fields.Unused(4);
    TransferBase(fields);
    fields(mSet);
}

// Effect layers. One event at a time has the picture.

static const BlendScreenEffectEvent *sShownEffect = nullptr;

BlendScreenEffectEvent::~BlendScreenEffectEvent()
{
    BlendScreenEffectEvent::Stop();
}

void BlendScreenEffectEvent::MakeMixed()
{
    if (!mMixed.mLayers.IsEmpty() || mTo.mLayers.IsEmpty())
    {
        return;
    }
    for (const ScreenEffectLayer *layer : mFrom.mLayers)
    {
        mMixed.mLayers.GrowAndAppend(layer->Clone());
    }
}

void BlendScreenEffectEvent::Trigger()
{
    MakeMixed();
    sShownEffect = this;
    mIsApplying = true;
    SetScreenEffectOverride(&GetShown(), mStartWeight);
    Update();
}

void BlendScreenEffectEvent::Update()
{
    if (!mIsApplying || sShownEffect != this || mSeconds <= 0)
    {
        return;
    }
    if (GetElapsed() > mSeconds)
    {
        return Stop();
    }
    const f32 part = EaseInOut(GetPart(mSeconds), mEaseIn, mEaseOut);
    if (!mMixed.mLayers.IsEmpty())
    {
        BlendScreenEffectSets(mFrom, mTo, mMixed, part);
    }
    SetScreenEffectOverride(&GetShown(), BlendValue(mStartWeight, mEndWeight, part));
}

void BlendScreenEffectEvent::Stop()
{
    mIsApplying = false;
    if (sShownEffect == this)
    {
        sShownEffect = nullptr;
        SetScreenEffectOverride(nullptr, 0);
    }
}

void BlendScreenEffectEvent::TransferFields(SceneFields &fields) const
{
    TransferBase(fields);
    const u32 version = fields.Value(1u);
    fields(mSeconds, mStartWeight);
    const u32 format = fields.Value(kScreenEffectVersion);
    const auto transfer = [&](const ScreenEffectSet &set)
    {
        fields.IsReading() ? ReadScreenEffectSet(fields.Edit(set), fields.GetStream(), format)
                           : WriteScreenEffectSet(fields.GetStream(), "", set);
    };
    transfer(mFrom);
    if (version == 0)
    {
        return fields.Set(mEndWeight, mStartWeight);
    }
    fields(mEndWeight, mEaseIn, mEaseOut);
    transfer(mTo);
    if (!mTo.mLayers.IsEmpty())
    {
        transfer(fields.IsReading() || !mMixed.mLayers.IsEmpty() ? mMixed : mFrom);
    }
}

// Words and pages

void ShowSubtitleEvent::Trigger()
{
    f32 end = mScene.mDuration;
    for (const CutsceneEvent *event : mScene.mEvents)
    {
        if (event->GetKind() == GetKind() && event->mTime > GetDueTime())
        {
            end = event->mTime;
            break;
        }
    }
    mScene.SetCaption(mText, mSeconds > 0 ? std::min(end, GetDueTime() + mSeconds) : end);
}

void ShowSubtitleEvent::TransferFields(SceneFields &fields) const
{
    TransferBase(fields);
    fields(mText, mSeconds);
}

void MarkerEvent::TransferFields(SceneFields &fields) const
{
    TransferBase(fields);
    fields(mName);
}

void PlayDialogueEvent::Trigger()
{
    if (!mScene.IsSeeking())
    {
        StopDialogue(&mDialogue);
        StartDialogueEvent({.mEvent = FindDialogueEvent(mLine), .mSpeaker = mSpeaker}, &mDialogue);
    }
    if (mScene.mFlags & CutsceneObject::SpeechGoesOn)
    {
        ReleaseDialogueHandle(&mDialogue);
    }
}

/// Frees the dialogue when it has ended, because only a few can play at a time.
void PlayDialogueEvent::Update()
{
    if (!IsDialoguePlaying(mDialogue))
    {
        StopDialogue(&mDialogue);
    }
}

/// If the scene ends in the middle of a line, the line stops.
void PlayDialogueEvent::Stop()
{
    StopDialogue(&mDialogue);
}

void PlayDialogueEvent::TransferFields(SceneFields &fields) const
{
    TransferBase(fields);
    u32 version;
    if (fields.BeginPart(version, 2))
    {
        fields(mLine, mSpeaker);
    }
}

void SetMixerStateEvent::TransferFields(SceneFields &fields) const
{
    TransferBase(fields);
    fields(mState);
}

void ShowMenuPageEvent::Trigger()
{
    if (GetElapsed() < mSeconds)
    {
        mIsShown = !IsMenuPageOpen(mPage) && OpenMenuPage(mPage, false);
    }
}

void ShowMenuPageEvent::Update()
{
    if (GetElapsed() >= mSeconds)
    {
        Stop();
    }
}

void ShowMenuPageEvent::Stop()
{
    if (std::exchange(mIsShown, false))
    {
        CloseMenuPage(mPage);
    }
}

void ShowMenuPageEvent::TransferFields(SceneFields &fields) const
{
    u32 version;
    if (fields.BeginPart(version, 0))
    {
        TransferBase(fields);
        fields(mPage, mSeconds);
    }
}

// Console variables

void SetConsoleVariableEvent::Reset()
{
    EventOfKind::Reset();
    const Var *variable = mVariable.ResolveVariable();
    const Var::Type type = variable ? variable->mType : Var::Type::Invalid;
    mHasChanged = false;
    switch (type)
    {
    case Var::Type::Bool:
        mSavedBool = mVariable.GetBoundBool();
        break;
    case Var::Type::Int:
        mSavedInt = mVariable.GetBoundInt();
        break;
    case Var::Type::Float:
        mSavedFloat = mVariable.GetBoundFloat();
        break;
    default:
        return;
    }
    mSavedType = type;
}

void SetConsoleVariableEvent::Trigger()
{
    const char *text = mValue.GetText();
    i32 number = 0;
    f32 real = 0;
    mHasChanged = true;
    if (mSavedType == Var::Type::Float && text && ParseFloat(text, real))
    {
        mVariable.WriteBoundFloat(real);
    }
    else if (mSavedType == Var::Type::Int && text && ParseInt(text, number))
    {
        mVariable.WriteBoundInt(number);
    }
    else if (mSavedType == Var::Type::Bool && text && ParseInt(text, number))
    {
        mVariable.WriteBoundBool(number != 0);
    }
    else
    {
        mHasChanged = false;
    }
}

void SetConsoleVariableEvent::Stop()
{
    if (!std::exchange(mHasChanged, false))
    {
        return;
    }
    if (mSavedType == Var::Type::Bool)
    {
        mVariable.WriteBoundBool(mSavedBool);
    }
    else if (mSavedType == Var::Type::Int)
    {
        mVariable.WriteBoundInt(mSavedInt);
    }
    else
    {
        mVariable.WriteBoundFloat(mSavedFloat);
    }
}

void SetConsoleVariableEvent::TransferFields(SceneFields &fields) const
{
    u32 version;
    if (!fields.BeginPart(version, 0))
    {
        return;
    }
    TransferBase(fields);
    fields(mValue, mVariable);
}
}
