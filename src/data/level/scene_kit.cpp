#include "data/level/scene_kit.h"

#include "core/maths/scalar.h"
#include "render/screen/layers/focus_layers.h"
#include "scenes/camera_events.h"
#include "scenes/character_events.h"
#include "scenes/cutscene_character.h"
#include "scenes/screen_events.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static void SetFocus(ScreenEffectSet &set, f32 distance)
{
    auto &layer = set.AddLayer<DepthOfFieldLayer>();
    layer.mFocalDistances = {0.35f * distance, 0.85f * distance, 1.3f * distance, 3.5f * distance};
    layer.mBlurSpread = 1.3f;
}

static void AddFocus(CutsceneObject &scene, const Shot &shot)
{
    for (size_t i = 0; i < shot.mFocus.size(); ++i)
    {
        const FocusPoint &from = shot.mFocus[i];
        const FocusPoint &to = shot.mFocus[std::min(i + 1, shot.mFocus.size() - 1)];
        auto &event = scene.AddEvent<BlendScreenEffectEvent>(from.mTime);
        event.mSeconds = (i + 1 < shot.mFocus.size() ? to.mTime : shot.mEnd) - from.mTime;
        event.mEaseIn = event.mEaseOut = 0.4f;
        SetFocus(event.mFrom, from.mDistance);
        if (from.mDistance != to.mDistance)
        {
            SetFocus(event.mTo, to.mDistance);
        }
    }
}

void AddShot(CutsceneObject &scene, const Shot &shot)
{
    auto &camera = scene.AddObject<CutsceneCamera>(shot.mName);
    camera.mFieldOfView = shot.mAngle * kDegree;
    camera.mShake = {.mFrequency = 0.55f,
                     .mAngles = {shot.mUnrest * kDegree, shot.mUnrest * kDegree, 0.5f * shot.mUnrest * kDegree},
                     .mStrengthScale = 0,
                     .mLeastStrength = 1,
                     .mIsOn = shot.mUnrest > 0};
    CutsceneTrack *track = camera.mTracks.Add();
    track->mFlags = CutsceneTrack::TurnsByKeys;
    // Rotations depend on the target, so they need more keys than the path.
    constexpr u32 kKeys = 9;
    for (u32 i = 0; i < kKeys; ++i)
    {
        const f32 part = static_cast<f32>(i) / (kKeys - 1);
        const Vector3 place = LerpVector3(shot.mFrom, shot.mTo, part);
        const Vector3 target = LerpVector3(shot.mLookFrom, shot.mLookTo, part);
        track->mKeys.GrowAndAppend({.mPosition = place,
                                    .mRotation = QuaternionFromMatrix3(MatrixFromDirection(target - place)),
                                    .mTime = shot.mStart + (shot.mEnd - shot.mStart) * part,
                                    .mFlags = CutsceneTrackKey::IsStraight});
    }
    PrepareTrack(*track);
    scene.AddEvent<CutToCameraEvent>(shot.mStart, shot.mName);
    AddFocus(scene, shot);
}

CutsceneCharacter &AddPerson(CutsceneObject &scene, const char *name, const char *model)
{
    auto &person = scene.AddObject<CutsceneCharacter>(name);
    person.mModels[0] = scene.mModels.Add(model);
    person.mFaceRig = HashName("soldier");
    person.mEntity = HashName(name); // no entity of the level, but lines refer to it
    return person;
}

void PlayClip(CutsceneObject &scene, const char *who, f32 time, const char *clip, u32 flags, f32 fade)
{
    auto &event = scene.AddEvent<PlayAnimationEvent>(time, who);
    event.mClip = scene.mClips.Add(clip);
    event.mClipFlags = flags | (fade > 0 ? u32(AnimationEvent::FadesIn) : 0);
    event.mFade = fade;
}

void Say(CutsceneObject &scene, const char *who, f32 time, const char *line)
{
    auto &event = scene.AddEvent<PlayDialogueEvent>(time, who);
    event.mLine = HashName(line);
    const CutsceneSceneObject *speaker = who ? scene.FindObject(who) : nullptr;
    event.mSpeaker = speaker ? speaker->mEntity : kNoEntity;
}

CutsceneTrack *AddStand(CutsceneCharacter &person, f32 time, const Vector3 &place, const Vector3 &ahead)
{
    CutsceneTrack *track = person.mTracks.Add();
    track->mFlags = CutsceneTrack::TurnsByKeys;
    track->mKeys.GrowAndAppend({.mPosition = place,
                                .mRotation = QuaternionFromMatrix3(MatrixFromDirection({ahead.x, 0, ahead.z})),
                                .mTime = time});
    PrepareTrack(*track);
    return track;
}

CutsceneTrack *AddWalk(CutsceneCharacter &person, f32 start, f32 end, const Vector3 &from, const Vector3 &to)
{
    CutsceneTrack *track = person.mTracks.Add();
    track->mKeys.GrowAndAppend({.mPosition = from, .mTime = start, .mFlags = CutsceneTrackKey::IsStraight});
    track->mKeys.GrowAndAppend({.mPosition = to, .mTime = end});
    PrepareTrack(*track);
    return track;
}

MadeClip MakePerformance(const char *name, f32 seconds, const std::vector<KeyStance> &keys)
{
    std::vector<KeyStance> parts = keys;
    for (KeyStance &key : parts)
    {
        key.mTime /= seconds;
    }
    return MakeClip(GetBodyPlan(Build::Soldier),
                    {.mName = name,
                     .mSeconds = seconds,
                     .mKeys = 15,
                     .mStance = [&](f32 time)
                     {
                         BodyStance stance = FindBetween(parts, time);
                         const f32 now = time * seconds;
                         const f32 breath = std::sin(1.7f * now), sway = std::sin(0.55f * now + 1);
                         stance.mRibs.mPitch += 1.3f * breath;
                         stance.mShoulders += 1.6f * std::sin(1.7f * now - 0.4f);
                         stance.mHips.mRight += 0.008f * sway;
                         stance.mHipsTurn.mRoll += 0.8f * sway;
                         stance.mBelly.mRoll -= 0.8f * sway;
                         // A head is never quite still.
                         stance.mLook.mYaw += 1.8f * std::sin(0.83f * now) + 0.8f * std::sin(2.9f * now);
                         stance.mLook.mPitch += 1.1f * std::sin(1.13f * now + 2) + 0.5f * std::sin(3.7f * now);
                         return stance;
                     }});
}
}
