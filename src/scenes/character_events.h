#pragma once

// Cutscene events of characters.

#include "core/maths/curve.h"
#include "scenes/cutscene_event.h"

namespace Kovra
{
/// Chooses a clip, and how to play it. For characters; a camera only takes the clip and its time.
class AnimationEvent : public CutsceneEvent
{
public:
    enum ClipFlag : u32
    {
        Loops = 0x1,
        FadesIn = 0x2,
        IsReversed = 0x4,
        FadesOut = 0x20, // layers
        HasFullRootBone = 0x40,
        IsMirrored = 0x400,
        KeepsClipSpeed = 0x10000000,
        IgnoresRootMotion = 0x40000000,
        HasRange = 0x80000000,
    };

    using CutsceneEvent::CutsceneEvent;

    i32 mClip = SceneNames::kNone; // index in the scene's list
    u32 mClipFlags = Loops;
    f32 mFade = 0.2f;       // seconds
    f32 mFrom = 0, mTo = 0; // fractions of the clip, with HasRange
    f32 mOffset = 0;        // seconds of delay

protected:
    void TransferClip(SceneFields &fields) const;
    u32 GetNodeFlags() const;
};

/// Plays a character's main clip, in place of the one before.
class PlayAnimationEvent final : public AnimationEvent
{
public:
    using AnimationEvent::AnimationEvent;
    u32 GetKind() const override { return 0; }
    void TransferFields(SceneFields &fields) const override { TransferClip(fields); }

protected:
    void Trigger() override;
};

/// Plays a clip on top of the main one: a gesture, a change to the pose.
class PlayAnimationLayerEvent final : public AnimationEvent
{
public:
    using AnimationEvent::AnimationEvent;
    u32 GetKind() const override { return 3; }
    void Reset() override;
    void Stop() override;
    void TransferFields(SceneFields &fields) const override;

    f32 mWeight = 1;
    f32 mSeconds = 0; // 0: until it has ended

protected:
    void Trigger() override;
    void Update() override;

private:
    u32 mLayer = 0; // node
};

/// Switches sets of things that a character wears or holds, and effects on him.
class AttachmentEvent : public CutsceneEvent
{
public:
    using CutsceneEvent::CutsceneEvent;
    void TransferFields(SceneFields &fields) const override;

    u32 mSet = 0; // its name

protected:
    void Switch(u32 set, bool isOff, bool isOn) const;
};

class AttachmentOnEvent final : public AttachmentEvent
{
public:
    using AttachmentEvent::AttachmentEvent;
    u32 GetKind() const override { return 6; }

protected:
    void Trigger() override { Switch(mSet, false, true); }
};

class AttachmentOffEvent final : public AttachmentEvent
{
public:
    using AttachmentEvent::AttachmentEvent;
    u32 GetKind() const override { return 7; }

protected:
    void Trigger() override { Switch(mSet, true, false); }
};

class AttachmentRestartEvent final : public AttachmentEvent
{
public:
    using AttachmentEvent::AttachmentEvent;
    u32 GetKind() const override { return 11; }

protected:
    void Trigger() override { Switch(mSet, true, true); }
};

/// Switches several sets at once.
class SetAttachmentsEvent final : public AttachmentEvent
{
public:
    enum Mode : u32
    {
        On = 1,
        Off = 2,
        Restart = 3,
    };
    struct Change
    {
        u32 mSet;
        u32 mMode;
    };

    using AttachmentEvent::AttachmentEvent;
    u32 GetKind() const override { return 19; }
    void TransferFields(SceneFields &fields) const override;

    DynamicArray<Change> mChanges{};

protected:
    void Trigger() override;
};

/// Sets the track of a model's texture animations, and how fast it runs.
class SetModelStateEvent final : public EventOfKind<14>
{
public:
    enum Part : u32
    {
        Track = 1,
        Speed = 2,
    };

    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override;

    u32 mTrackNumber = 0;
    f32 mSpeed = 1;
    u32 mParts = 0;

protected:
    void Trigger() override;
};

class HideCharacterEvent final : public EventOfKind<20>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override { TransferBase(fields); }

protected:
    void Trigger() override;
};

class ShowCharacterEvent final : public EventOfKind<21>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override { TransferBase(fields); }

protected:
    void Trigger() override;
};

/// Makes a character appear or dissolve, by a curve.
class CurveModelParameterEvent final : public EventOfKind<23>
{
public:
    explicit CurveModelParameterEvent(CutsceneObject &scene);
    void TransferFields(SceneFields &fields) const override;

    f32 mSeconds = 0;  // 0: the curve's mean, at once
    FloatCurve mCurve; // over 0 to 1

protected:
    void Trigger() override;
    void Update() override;

private:
    void Set(f32 value) const;

    bool mIsDone = false;
};

class PlayFacialAnimationEvent final : public EventOfKind<28>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override;

    NameHash mClip = 0;

protected:
    void Trigger() override;
};

/// Shows and hides parts of a character's model.
class SetModelPartsEvent final : public EventOfKind<32>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override;

    DynamicArray<u32> mShown{}, mHidden{};

protected:
    void Trigger() override;
};

/// Shows or hides the level's character whom he plays.
class SetActorControlEvent final : public EventOfKind<1000>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override;

    bool mHasControl = true;

protected:
    void Trigger() override;
};

/// An x-ray: cuts a character's model open, from one locator towards another.
class MoveHeldItemEvent final : public EventOfKind<1001>
{
public:
    using EventOfKind::EventOfKind;
    void Stop() override;
    void TransferFields(SceneFields &fields) const override;

    f32 mWaySeconds = 0;
    f32 mRadius = 0.25f; // metres
    f32 mRadiusSeconds = 0;
    bool mIsSecondCut = false;
    NameHash mFrom = 0, mTo = 0; // locators

protected:
    void Trigger() override { Update(); }
    void Update() override;
};

/// Shows a character through somebody else's x-ray.
class TakeHeldItemEvent final : public EventOfKind<1002>
{
public:
    using EventOfKind::EventOfKind;
    void Stop() override;
    void TransferFields(SceneFields &fields) const override;

    DynamicString mOwnerName;

protected:
    void Trigger() override;
};

class ReturnHeldItemEvent final : public EventOfKind<1003>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override;

protected:
    void Trigger() override;
};
}
