#pragma once

// A picture for each eye, on screens that show two. The scene is drawn once: its colours, moved aside by their depth,
// make both pictures when it is finished. HUD and menus are then drawn into the left one, and while the frame ends into
// the right one.
//
// "Frontend.Options.Display.Stereo3D" asks for it; it needs full screen. Main thread, within a frame.

#include "core/types.h"

namespace Kovra
{
/// Whether the HUD lets the scene have depth now. Else both eyes see the same.
void AllowStereo(bool isAllowed);

/// Whether the screen can do it, and the player hasn't ruled it out.
bool HasStereoScreen();

// For the frame.

/// Each frame, before anything is drawn: does what the option says.
void FollowStereoOption();

/// When the scene is finished. True: what follows draws into the left eye's picture.
bool BuildEyePair();

/// Draws what lies over the scene into the right eye's picture too.
void DrawRightEyeOverlays();

struct ColourPicture;

/// That is drawn into now. Null: the scene's own.
const ColourPicture *GetEyePicture();

/// 0 left, 1 right. Null when this frame has none.
const ColourPicture *GetFinishedEye(u32 eye);

/// The size has changed, or the device goes.
void ReleaseEyePictures();
}
