#pragma once

// All scenes that the level's data has, by name, and those that play.
//
// While one of them has the player's view he can't act: players take no damage then, and enemies don't see them. A
// player who dies all the same ends them all.
//
// Main thread.

#include "core/text/name_hash.h"

namespace Kovra
{
class CutsceneObject;

/// Takes it over. False, and it stays the caller's, when there is one of that name.
bool AddCutscene(CutsceneObject *scene);
/// Null when there is none.
CutsceneObject *FindCutscene(NameHash name);

/// Whether one plays that holds the camera.
bool IsCutscenePlaying();
/// Whether the player looks through one.
bool HasCutsceneView();
void CountCameraCutscene(i32 change);

/// Ends those that hold the camera, on this machine. What still had to happen in them happens.
void SkipAllCutscenes();
/// The same on all machines, for this machine's player.
void SkipCutscenesEverywhere();
/// What all see together, a scene or a film, ends for the others, too.
void TellOthersToSkip();
/// Breaks them off.
void StopAllCutscenes();
/// With the level.
void DestroyAllCutscenes();

/// Once a frame: the key that skips them, and those that nobody else updates.
void UpdateActiveCutscenes();

/// For tests and developers who want to play at once: scenes end when they begin.
extern bool gAreCutscenesSkipped;

/// A step of start-up, behind the render passes.
void StartCutscenes();
}
