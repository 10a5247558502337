#pragma once

// Cutscene events for everything but characters and cameras: the picture, the sound, the time and the level.

#include "gui/core/bindings.h"
#include "render/core/view.h"
#include "render/screen/layers/effect_sets.h"
#include "scenes/cutscene_event.h"

namespace Kovra
{
class ChangeTimeScaleEvent final : public EventOfKind<1>
{
public:
    using EventOfKind::EventOfKind;
    void Stop() override;
    void TransferFields(SceneFields &fields) const override;

    f32 mScale = 1;

protected:
    void Trigger() override;

private:
    bool mHasChanged = false;
};

/// Fires links of the level.
class FireLinksEvent final : public EventOfKind<4>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override;

    EventLinkSet mLinks;

protected:
    void Trigger() override;
};

/// Repeats a section of the scene: since another event, or the last seconds. Everything after it waits until the level
/// switches this event's track off.
class RepeatSectionEvent final : public EventOfKind<5>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override;

    f32 mLength = 0;      // seconds
    i32 mFirstEvent = -1; // index in the scene; replaces the length

protected:
    void Trigger() override;
};

class FadeScreenEvent final : public EventOfKind<10>
{
public:
    enum FadeFlag : u32
    {
        FromColour = 1, // else to it
        EndsWithScene = 2,
        LeadsOn = 4, // to another part of the scene: a benchmark doesn't end with it
    };

    using EventOfKind::EventOfKind;
    void Stop() override;
    void TransferFields(SceneFields &fields) const override;

    Vector3 mColour; // 0 to 1
    f32 mSeconds = 1;
    u32 mFadeFlags = FromColour | EndsWithScene;

protected:
    void Trigger() override;

private:
    bool mHasFaded = false;
};

/// Does nothing.
class PlainEvent final : public EventOfKind<13>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override { TransferBase(fields); }

protected:
    void Trigger() override {}
};

/// Shows one of the spoken lines, until the next of these events if it has no length.
class ShowSubtitleEvent final : public EventOfKind<15>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override;

    NameHash mText = 0;
    f32 mSeconds = 0;

protected:
    void Trigger() override;
};

/// A moment with a name, for tools.
class MarkerEvent final : public EventOfKind<16>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override;

    DynamicString mName;

protected:
    void Trigger() override {}
};

/// Shows a page that doesn't take the focus. Its mPriority should be between those of the HUD, which scenes with
/// cameras hide, and those of the menus: 71 to 99.
class ShowMenuPageEvent final : public EventOfKind<25>
{
public:
    using EventOfKind::EventOfKind;
    void Stop() override;
    void TransferFields(SceneFields &fields) const override;

    u32 mPage = 0;
    f32 mSeconds = 0; // 0: not at all

protected:
    void Trigger() override;
    void Update() override;

private:
    bool mIsShown = false;
};

class SetConsoleVariableEvent final : public EventOfKind<26>
{
public:
    using EventOfKind::EventOfKind;
    void Reset() override;
    void Stop() override;
    void TransferFields(SceneFields &fields) const override;

    DynamicString mValue;
    GUIVariableRef mVariable;

protected:
    void Trigger() override;

private:
    Var::Type mSavedType = Var::Type::Invalid;
    union
    {
        bool mSavedBool;
        i32 mSavedInt = 0;
        f32 mSavedFloat;
    };
    bool mHasChanged = false;
};

/// Overrides exposure and bloom.
class OverrideBloomSettingsEvent final : public EventOfKind<27>
{
public:
    using EventOfKind::EventOfKind;
    void Stop() override;
    void TransferFields(SceneFields &fields) const override;

    f32 mSeconds = 0;
    ViewTuningBlock mTuning; // all but the metered part of the picture

protected:
    void Trigger() override;
    void Update() override;
};

class SetMixerStateEvent final : public EventOfKind<29>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override;

    NameHash mState = 0;

protected:
    void Trigger() override { mScene.PushMixerState(mState); }
};

/// Makes somebody say a line, in turn with all other dialogue.
class PlayDialogueEvent final : public EventOfKind<30>
{
public:
    using EventOfKind::EventOfKind;
    void Stop() override;
    void TransferFields(SceneFields &fields) const override;

    NameHash mLine = 0;            // an event of dialogue
    EntityId mSpeaker = kNoEntity; // or the mEntity of a character in the scene: his face speaks

protected:
    void Trigger() override;
    void Update() override;

private:
    i32 mDialogue = -1; // a DialogueHandle
};

class SetMaterialRemapEvent final : public EventOfKind<31>
{
public:
    using EventOfKind::EventOfKind;
    void Stop() override;
    void TransferFields(SceneFields &fields) const override;

    u32 mSet = 0; // 0: none

protected:
    void Trigger() override;

private:
    bool mHasChanged = false;
};

/// Blends effect layers over the picture from one set to another: a focus that moves, colours that fade.
class BlendScreenEffectEvent final : public EventOfKind<33>
{
public:
    using EventOfKind::EventOfKind;
    ~BlendScreenEffectEvent() override;
    void Stop() override;
    void TransferFields(SceneFields &fields) const override;

    f32 mSeconds = 0; // 0: until something else replaces it
    f32 mStartWeight = 1, mEndWeight = 1;
    f32 mEaseIn = 0, mEaseOut = 0; // fractions of the time
    ScreenEffectSet mFrom;
    ScreenEffectSet mTo; // without layers: the first one stays

protected:
    void Trigger() override;
    void Update() override;

private:
    ScreenEffectSet &GetShown() { return mMixed.mLayers.IsEmpty() ? mFrom : mMixed; }
    void MakeMixed();

    ScreenEffectSet mMixed;
    bool mIsApplying = false;
};
}
