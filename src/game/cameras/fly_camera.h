#pragma once

// A free camera for looking around a level, also while the game is paused. It moves the current view itself, so no
// other camera may set it meanwhile.
//
//     RegisterFlyCameraCommands();    start-up, after console, input and data files
//     UpdateFlyCamera();              each frame, after the action maps
//
// The console variable "Player.FlyCam" switches it on. W, A, S and D move, the mouse looks around, the arrows rise,
// sink and roll. Left Shift flies fast, with left Control faster, left Alt slowly; R ends the roll, Y turns the mouse
// round. A pad has both sticks for it, and its buttons.
//
// Main thread.

#include "core/maths/matrix.h"

namespace Kovra
{
/// "Player.FlyCam". Players don't act while it is on.
extern bool gIsFlyCameraOn;

void RegisterFlyCameraCommands();

/// Switches it on, in this place.
void StartFlyCamera(const Vector3 &position, const Matrix3 &orientation);

/// At the end of a level, whoever has switched it on.
void StopFlyCamera();

/// Does nothing while the camera is off.
void UpdateFlyCamera();

/// Beside an object that shows animations, left Control turns keys of the camera into its controls.
enum class PreviewControl : u8
{
    None, // only asks whether there is one
    NextAnimation,
    PreviousAnimation,
    Toggle,
};

/// For the nearest such object. False when none is nearer than `radius` metres. Set by the owner of these objects;
/// null: nobody does it.
extern bool (*gControlPreviewObject)(const Vector3 &position, f32 radius, PreviewControl control);
}
