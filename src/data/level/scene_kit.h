#pragma once

// Helpers for cutscenes: cameras, cuts and focus. Characters and events are added to the scene itself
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

/// A camera that moves evenly from one place to another, and so does the point it looks at.
struct Shot
{
    const char *mName;
    f32 mStart, mEnd; // seconds of the scene
    Vector3 mFrom, mTo;
    Vector3 mLookFrom, mLookTo;
    f32 mAngle = 30; // vertical field of view, in degrees
    std::vector<FocusPoint> mFocus = {};
    f32 mUnrest = 0.3f; // amplitude of the handheld shake, in degrees
};
void AddShot(CutsceneObject &scene, const Shot &shot);

/// Adds an actor with a face.
CutsceneCharacter &AddPerson(CutsceneObject &scene, const char *name, const char *model);
/// flags: AnimationEvent's. fade: seconds.
void PlayClip(CutsceneObject &scene, const char *who, f32 time, const char *clip, u32 flags = 0, f32 fade = 0);
/// Speaks a line with lip movement. line: a dialogue event. who: null for an invisible speaker.
void Say(CutsceneObject &scene, const char *who, f32 time, const char *line);

/// Makes him stand at a place from this time on. ahead: his direction.
CutsceneTrack *AddStand(CutsceneCharacter &person, f32 time, const Vector3 &place, const Vector3 &ahead);
/// Makes him walk between two places in the given time, with matching steps.
CutsceneTrack *AddWalk(CutsceneCharacter &person, f32 start, f32 end, const Vector3 &from, const Vector3 &to);

/// Returns an actor's performance as one clip, with breathing. Times are seconds of the clip.
MadeClip MakePerformance(const char *name, f32 seconds, const std::vector<KeyStance> &keys);
}
