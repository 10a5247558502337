#pragma once

// What the people of a scene do at a moment.

#include "core/maths/curve.h"
#include "scenes/cutscene_event.h"

namespace Kovra
{
/// Which clip, and how. For people; of a camera it takes the clip and its time.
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

    i32 mClip = SceneNames::kNone; // in the scene's list
    u32 mClipFlags = Loops;
    f32 mFade = 0.2f;       // seconds
    f32 mFrom = 0, mTo = 0; // parts of the clip, with HasRange
    f32 mOffset = 0;        // seconds that it waits

protected:
    void TransferClip(SceneFields &fields);
    u32 GetNodeFlags() const;
};

/// The main clip of somebody, in place of the one before.
class PlayAnimationEvent final : public AnimationEvent
{
public:
    using AnimationEvent::AnimationEvent;
    u32 GetKind() const override { return 0; }
    void TransferFields(SceneFields &fields) override { TransferClip(fields); }

protected:
    void Trigger() override;
};

/// On top of it: a gesture, a change to the pose.
class PlayAnimationLayerEvent final : public AnimationEvent
{
public:
    using AnimationEvent::AnimationEvent;
    u32 GetKind() const override { return 3; }
    void Reset() override;
    void Stop() override;
    void TransferFields(SceneFields &fields) override;

    f32 mWeight = 1;
    f32 mSeconds = 0; // 0: until it has ended

protected:
    void Trigger() override;
    void Update() override;

private:
    u32 mLayer = 0; // node
};

/// Sets of things that somebody wears or holds, and effects on him.
class AttachmentEvent : public CutsceneEvent
{
public:
    using CutsceneEvent::CutsceneEvent;
    void TransferFields(SceneFields &fields) override;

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

/// Several at once.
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
    void TransferFields(SceneFields &fields) override;

    DynamicArray<Change> mChanges{};

protected:
    void Trigger() override;
};

/// The track of the texture animations on a model, and how fast it runs.
class SetModelStateEvent final : public EventOfKind<14>
{
public:
    enum Part : u32
    {
        Track = 1,
        Speed = 2,
    };

    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) override;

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
    void TransferFields(SceneFields &fields) override { TransferBase(fields); }

protected:
    void Trigger() override;
};

class ShowCharacterEvent final : public EventOfKind<21>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) override { TransferBase(fields); }

protected:
    void Trigger() override;
};

/// How much of him is there: he appears, or dissolves.
class CurveModelParameterEvent final : public EventOfKind<23>
{
public:
    explicit CurveModelParameterEvent(CutsceneObject &scene);
    void TransferFields(SceneFields &fields) override;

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
    void TransferFields(SceneFields &fields) override;

    NameHash mClip = 0;

protected:
    void Trigger() override;
};

/// Parts of his model.
class SetModelPartsEvent final : public EventOfKind<32>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) override;

    DynamicArray<u32> mShown{}, mHidden{};

protected:
    void Trigger() override;
};

/// The one of the level whom he plays is seen again, or not.
class SetActorControlEvent final : public EventOfKind<1000>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) override;

    bool mHasControl = true;

protected:
    void Trigger() override;
};

/// An x-ray: his model is cut open from one place of it towards another.
class MoveHeldItemEvent final : public EventOfKind<1001>
{
public:
    using EventOfKind::EventOfKind;
    void Stop() override;
    void TransferFields(SceneFields &fields) override;

    f32 mWaySeconds = 0;
    f32 mRadius = 0.25f; // metres
    f32 mRadiusSeconds = 0;
    bool mIsSecondCut = false;
    NameHash mFrom = 0, mTo = 0; // locators

protected:
    void Trigger() override { Update(); }
    void Update() override;
};

/// Somebody's x-ray shows another one.
class TakeHeldItemEvent final : public EventOfKind<1002>
{
public:
    using EventOfKind::EventOfKind;
    void Stop() override;
    void TransferFields(SceneFields &fields) override;

    DynamicString mOwnerName;

protected:
    void Trigger() override;
};

class ReturnHeldItemEvent final : public EventOfKind<1003>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) override;

protected:
    void Trigger() override;
};
}
