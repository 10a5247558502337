#pragma once

// Something that happens once in a scene: at its time, or whenever a clip of somebody raises a tag. The kinds stand in
// character_events.h, camera_events.h and screen_events.h. What one has taken it gives back in Stop.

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
    /// The scene begins.
    virtual void Reset();
    /// The scene has ended.
    virtual void Stop() {}
    virtual void TransferFields(SceneFields &fields) = 0;
    /// Each frame of the scene.
    void Step();
    /// It happens anew from then on.
    void Postpone(f32 time);

    CutsceneObject &mScene;
    f32 mTime = 0;              // seconds; of one with a trigger: until it may happen again
    DynamicString mTargetName;  // whom it acts on
    DynamicString mTriggerName; // whose clips make it happen, in place of its time
    u32 mTriggerTags = 1;
    u32 mFlags = 0;
    i32 mTrack = 0; // from 1: happens only while the scene has this track on

protected:
    void TransferBase(SceneFields &fields);

    virtual void Trigger() = 0;
    /// Each frame since it has happened.
    virtual void Update() {}

    /// Null when there is none, or it is no such thing.
    CutsceneSceneObject *GetTarget() const { return mTarget; }
    CutsceneCharacter *GetCharacter() const;
    CutsceneCamera *GetCamera() const;
    /// Seconds since it was due.
    f32 GetElapsed() const { return mScene.GetTime() - mDueTime; }
    f32 GetDueTime() const { return mDueTime; }
    /// 0 to 1 of something that takes so long.
    f32 GetPart(f32 seconds) const;

private:
    bool IsPassedOver() const;

    CutsceneSceneObject *mTarget = nullptr;
    CutsceneSceneObject *mTrigger = nullptr;
    f32 mDueTime = 0;
    f32 mReadyTime = 0; // of one with a trigger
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

/// Null for a kind that there isn't.
CutsceneEvent *CreateCutsceneEvent(u32 kind, CutsceneObject &scene);

/// Slow at both ends, which take these parts of the way; steady between them.
f32 EaseInOut(f32 t, f32 in, f32 out);
}
