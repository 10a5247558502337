#pragma once

// A cutscene: characters and cameras that follow their tracks (scene_objects.h, cutscene_character.h), and events at
// their times (cutscene_event.h). It is made together with the level's data:
//
//     CutsceneObject scene("Opening");
//     scene.mDuration = 12;
//     auto &camera = scene.AddObject<CutsceneCamera>("Wide");
//     ...
//     scene.AddEvent<CutToCameraEvent>(5, "Close");
//     WriteCutscene(file, scene);
//
// and an entity plays it on every machine (cutscene_controller.h). All of its clocks begin with it.
//
// Main thread.

#include "core/containers/dynamic_string.h"
#include "core/text/name_hash.h"
#include "core/types.h"
#include "entity/messages/event_links.h"

namespace Kovra
{
class CutsceneCamera;
class CutsceneCharacter;
class CutsceneEvent;
class CutsceneSceneObject;
class SceneFields;

/// Names to which a scene's records refer by index.
class SceneNames
{
public:
    static constexpr i32 kNone = -1;

    /// Returns the name's index, and adds the name if it is new. Returns kNone for no name.
    i32 Add(const char *name);
    u32 GetCount() const { return mNames.GetCount(); }
    /// Returns null for kNone and for an empty entry. Any other invalid number stands for the first name.
    const char *Find(i32 number) const;

    void Read(Stream &stream);
    void Write(Stream &stream) const;

private:
    DynamicArray<DynamicString> mNames{};
};

/// Statistics of a scene's frame rate and triangles.
struct CutsceneFrameStats
{
    void CountFrame();
    void Print(const char *scene) const;

    bool mIsActive = false;
    u32 mFrames = 0;
    u64 mTriangles = 0; // of all frames
    u32 mMostTriangles = 0;
    f32 mLeastFrameRate = 0;
    f32 mFrameRateSum = 0;
};

class CutsceneObject
{
public:
    enum Flag : u32
    {
        LastsAsItsTracks = 0x1,
        Loops = 0x2,
        GivesView = 0x4,
        StartsItself = 0x8, // with its level
        KeepsMusic = 0x800, // else its soundtrack replaces the game's music
        HasNoView = 0x2000,
        MovesWithView = 0x4000,  // positions are relative to the camera
        LoopsFromStart = 0x8000, // from mStartTime, else from 0
        InRealTime = 0x10000,
        WaitsForPages = 0x20000, // with InRealTime: pages that pause the game pause it, too
        SpeechGoesOn = 0x40000,  // when the scene ends
        MeasuresWidth = 0x80000, // cameras' fields of view are horizontal
    };

    explicit CutsceneObject(const char *name) : mName(name) {}
    ~CutsceneObject();
    CutsceneObject(const CutsceneObject &) = delete;
    CutsceneObject &operator=(const CutsceneObject &) = delete;

    /// updateNow: the first picture is ready when this returns.
    void Start(bool updateNow);
    void Stop();
    /// Goes to its end. Everything that has to happen until then still happens.
    void Skip();
    void Seek(f32 time);
    /// dt: seconds; kFrameTime: those of this frame.
    void Update(f32 dt);
    static constexpr f32 kFrameTime = -1;

    bool IsPlaying() const { return mIsPlaying; }
    bool IsSeeking() const { return mIsSeeking; }
    f32 GetTime() const { return mTime; }
    /// Returns true if it has cameras, unless it has HasNoView.
    bool HoldsCamera() const;
    /// Returns true if the player looks through its cameras.
    bool TakesView() const { return HoldsCamera() && (mFlags & GivesView); }
    /// Returns the camera whose picture is shown, or null if there is none yet.
    CutsceneCamera *GetCurrentCamera() const { return mCamera; }
    /// Returns false while the scene doesn't play.
    bool SetCurrentCamera(CutsceneCamera &camera);
    bool SetCurrentCameraByName(NameHash name);

    /// Ignores letter case. Returns null if there is none, and for no name.
    CutsceneSceneObject *FindObject(const char *name) const;

    /// Shows a subtitle from now on. text: one of the spoken lines.
    void SetCaption(NameHash text, f32 endTime);
    /// on: from now on. When the scene stops, they are printed on the console.
    void EnableStatistics(bool on);
    /// Replaces the mixer state that the scene has pushed. 0: none.
    void PushMixerState(NameHash state);

    // Call within a frame.
    void SubmitForDrawing();
    void AddShadows();
    void DrawCaption() const;

    // For making a scene.
    template <class Object>
    Object &AddObject(const char *name)
    {
        auto *object = new Object(*this);
        object->mName.AssignText(name);
        mObjects.GrowAndAppend(object);
        return *object;
    }
    /// target: name of the object that it acts on.
    template <class Event>
    Event &AddEvent(f32 time, const char *target = nullptr)
    {
        auto *event = new Event(*this);
        event->mTime = time;
        event->mTargetName.AssignText(target);
        mEvents.GrowAndAppend(event);
        return *event;
    }

    /// Everything but the name, which comes first.
    void TransferFields(SceneFields &fields) const;

    DynamicString mName;
    DynamicString mFolder;     // where files of its characters may lie
    DynamicString mSoundtrack; // a streamed sound; the scene's clock waits for it
    f32 mSoundtrackVolume = 1;
    f32 mDuration = 0; // seconds; 0: no end of its own
    f32 mStartTime = 0;
    u32 mFlags = GivesView | 0x200;
    NameHash mMixerState = 0; // while it plays
    EventLinkSet mFinishLinks;
    EntityId mLinkEntity = kNoEntity; // for which they fire
    SceneNames mModels, mModelFiles, mClips, mClipFiles;
    DynamicArray<CutsceneSceneObject *> mObjects{}; // owned, like the events
    DynamicArray<CutsceneEvent *> mEvents{};
    u32 mTrackMask = ~0u;              // bit n - 1: events of track n happen
    bool mChangesLevel = true;         // by its links and switches; false for players who join when it is over
    bool mIsResumed = false;           // the links of its events up to now have fired before the game was saved
    bool mIsUpdatedByRegistry = false; // else by its controller

private:
    void StartSoundtrack(f32 time);
    /// Returns false while the clock has to wait for it to be heard.
    bool FollowSoundtrack();
    void WrapAround(f32 &dt);
    void FireFinishLinks();

    bool mIsPlaying = false;
    bool mIsSeeking = false;
    bool mIsCounted = false; // among those that hold the camera
    bool mHasUpdated = false;
    bool mIsSoundtrackPending = false;
    bool mWaitsForSoundtrack = true; // its clock does
    f32 mTime = 0;
    u32 mStartFrame = ~0u; // in which Start has already updated it
    i32 mSoundtrackVoice = -1;
    NameHash mPushedMixerState = 0;
    CutsceneCamera *mCamera = nullptr;
    CutsceneFrameStats mStatistics;

    struct Caption
    {
        NameHash mText = 0;
        f32 mStart = 0, mEnd = 0;
    } mCaption;
};
}
