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

/// Switches it on at this position.
void StartFlyCamera(const Vector3 &position, const Matrix3 &orientation);

/// Switches it off at the end of a level.
void StopFlyCamera();

/// Does nothing while the camera is off.
void UpdateFlyCamera();

/// Near an object that previews animations, left Control turns keys of the camera into controls of that object.
enum class PreviewControl : u8
{
    None, // only asks whether there is one
    NextAnimation,
    PreviousAnimation,
    Toggle,
};

/// Controls the nearest such object. Returns false if none is within `radius` metres. Set by the owner of these
/// objects; may be null.
extern bool (*gControlPreviewObject)(const Vector3 &position, f32 radius, PreviewControl control);
}
