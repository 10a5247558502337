#pragma once

// Films scenes: cameras, their cuts, and where they are in focus. People and events are added to the scene itself
// (scenes/cutscene.h).

#include "data/clips/clip.h"
#include "data/level/plan.h"

#include <vector>

namespace Kovra
{
class CutsceneCharacter;
class CutsceneObject;
struct CutsceneTrack;

struct FocusPoint
{
    f32 mTime;     // seconds of the scene
    f32 mDistance; // metres from the camera
};

/// The camera goes evenly from one place to the next, and so does what it looks at.
struct Shot
{
    const char *mName;
    f32 mStart, mEnd; // seconds of the scene
    Vector3 mFrom, mTo;
    Vector3 mLookFrom, mLookTo;
    f32 mAngle = 30; // degrees from the lower bar to the upper one
    std::vector<FocusPoint> mFocus = {};
    f32 mUnrest = 0.3f; // degrees by which the hand shakes that holds it
};
void AddShot(CutsceneObject &scene, const Shot &shot);

/// Somebody who acts, with a face.
CutsceneCharacter &AddPerson(CutsceneObject &scene, const char *name, const char *model);
/// flags: AnimationEvent's. fade: seconds.
void PlayClip(CutsceneObject &scene, const char *who, f32 time, const char *clip, u32 flags = 0, f32 fade = 0);
/// He says it, and his mouth moves. line: an event of dialogue. who: null for somebody whom nobody sees.
void Say(CutsceneObject &scene, const char *who, f32 time, const char *line);

/// He stands there from then on, and looks that way.
CutsceneTrack *AddStand(CutsceneCharacter &person, f32 time, const Vector3 &place, const Vector3 &ahead);
/// He walks there, as fast as the time allows; his steps fit.
CutsceneTrack *AddWalk(CutsceneCharacter &person, f32 start, f32 end, const Vector3 &from, const Vector3 &to);

/// What somebody does in a scene, as one clip with its breath. Times are seconds of the clip.
MadeClip MakePerformance(const char *name, f32 seconds, const std::vector<KeyStance> &keys);
}
