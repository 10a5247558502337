#pragma once

// Something that happens once in a scene: at its time, or whenever somebody's clip raises a tag. The kinds are in
// character_events.h, camera_events.h and screen_events.h. In Stop an event gives back whatever it has taken.

#include "scenes/cutscene.h"
#include "scenes/scene_fields.h"

namespace Kovra
{
class CutsceneEvent
{
public:
    enum Flag : u32
    {
        NotWhileSeeking = 1,
        Never = 2,
    };

    explicit CutsceneEvent(CutsceneObject &scene) : mScene(scene) {}
    virtual ~CutsceneEvent() = default;
    CutsceneEvent(const CutsceneEvent &) = delete;
    CutsceneEvent &operator=(const CutsceneEvent &) = delete;

    virtual u32 GetKind() const = 0;
    /// Called when the scene begins.
    virtual void Reset();
    /// Called when the scene has ended.
    virtual void Stop() {}
    virtual void TransferFields(SceneFields &fields) const = 0;
    /// Called each frame of the scene.
    void Step();
    /// Makes it happen again, at this time.
    void Postpone(f32 time);

    CutsceneObject &mScene;
    f32 mTime = 0;              // seconds; of one with a trigger: until it may happen again
    DynamicString mTargetName;  // name of the object that it acts on
    DynamicString mTriggerName; // whose clips make it happen, in place of its time
    u32 mTriggerTags = 1;
    u32 mFlags = 0;
    i32 mTrack = 0; // from 1: happens only while the scene has this track on

protected:
    void TransferBase(SceneFields &fields) const;

    virtual void Trigger() = 0;
    /// Called each frame after it has happened.
    virtual void Update() {}

    /// These return null if there is none, or if it is of another type.
    CutsceneSceneObject *GetTarget() const { return mTarget; }
    CutsceneCharacter *GetCharacter() const;
    CutsceneCamera *GetCamera() const;
    /// Returns the seconds since it was due.
    f32 GetElapsed() const { return mScene.GetTime() - mDueTime; }
    f32 GetDueTime() const { return mDueTime; }
    /// Returns the progress, 0 to 1, of something that takes so many seconds.
    f32 GetPart(f32 seconds) const;

private:
    bool IsPassedOver() const;

    CutsceneSceneObject *mTarget = nullptr;
    CutsceneSceneObject *mTrigger = nullptr;
    f32 mDueTime = 0;
    f32 mReadyTime = 0; // of an event with a trigger
    bool mHasStarted = false;
    bool mIsActive = false;
};

template <u32 kKind>
class EventOfKind : public CutsceneEvent
{
public:
    static constexpr u32 kEventKind = kKind;

    using CutsceneEvent::CutsceneEvent;
    u32 GetKind() const final { return kKind; }
};

/// Returns null for a kind that doesn't exist.
CutsceneEvent *CreateCutsceneEvent(u32 kind, CutsceneObject &scene);

/// Eases t, 0 to 1: slow at both ends, which take these fractions of the time; steady between them.
f32 EaseInOut(f32 t, f32 in, f32 out);
}
