#pragma once

// All scenes in the level's data, by name, and those that are playing.
//
// While one of them has the player's view he can't act: players take no damage then, and enemies don't see them. If a
// player dies all the same, all scenes end.
//
// Main thread.

#include "core/text/name_hash.h"

namespace Kovra
{
class CutsceneObject;

/// Takes ownership. Returns false, without taking it, if there is one of that name.
bool AddCutscene(CutsceneObject *scene);
/// Returns null if there is none.
CutsceneObject *FindCutscene(NameHash name);

/// Returns true if a scene plays that holds the camera.
bool IsCutscenePlaying();
/// Returns true if the player looks through a scene's camera.
bool HasCutsceneView();
void CountCameraCutscene(i32 change);

/// Skips the scenes that hold the camera, on this machine. Everything that still had to happen in them happens.
void SkipAllCutscenes();
/// Skips them on all machines, for this machine's player.
void SkipCutscenesEverywhere();
/// Ends a scene or a film that all see together for the other players, too.
void TellOthersToSkip();
/// Aborts all scenes.
void StopAllCutscenes();
/// Call when the level is removed.
void DestroyAllCutscenes();

/// Call once a frame: reads the key that skips scenes, and updates those that have no controller.
void UpdateActiveCutscenes();

/// For tests and developers who want to play at once: scenes end when they begin.
extern bool gAreCutscenesSkipped;

/// A step of start-up, behind the render passes.
void StartCutscenes();
}
