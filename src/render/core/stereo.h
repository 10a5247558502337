#pragma once

// A picture for each eye, on screens that show two. The scene is drawn once: its colours, moved aside by their depth,
// make both pictures when it is finished. HUD and menus are then drawn into the left one, and while the frame ends into
// the right one.
//
// "Frontend.Options.Display.Stereo3D" asks for it; it needs full screen. Main thread, within a frame.

#include "core/types.h"

namespace Kovra
{
/// Set by the HUD. If false, both eyes see the same picture.
void AllowStereo(bool isAllowed);

/// Returns true if the screen supports it and the player hasn't ruled it out.
bool HasStereoScreen();

// Called by the frame.

/// Each frame, before anything is drawn: applies the option.
void FollowStereoOption();

/// Call it when the scene is finished. Returns true if everything after it draws into the left eye's picture.
bool BuildEyePair();

/// Draws what lies over the scene into the right eye's picture too.
void DrawRightEyeOverlays();

struct ColourPicture;

/// Returns the picture that is drawn into now. Null: the scene's own.
const ColourPicture *GetEyePicture();

/// eye: 0 left, 1 right. Returns null if this frame has none.
const ColourPicture *GetFinishedEye(u32 eye);

/// Call it when the size has changed and before the device is released.
void ReleaseEyePictures();
}
