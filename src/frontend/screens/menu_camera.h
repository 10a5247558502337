#pragma once

// The camera of the scene behind the menus. It moves from view to view as pages open; pages can also send it by
// "FrontEnd.ActivateCutscene" and the name of a view, "mainmenu", or of a path, "mainmenu-options".
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// The views of the camera. The scene has a ViewPoint for each, numbered from kFirstMenuViewId on.
enum class MenuView : u8
{
    Title,
    Main,
    Options,
    Alone,
    Others,
    Lobby,
    Career,
    Count,
};
inline constexpr u32 kFirstMenuViewId = 2010;

void RegisterMenuCamera();

/// Sends the camera to a view or along a path. Doesn't interrupt a path that it is following.
void ActivateCutscene(const char *name);
/// The next ActivateCutscene interrupts whatever the camera is doing.
void ForceNextCutscene();
void ResetCameraTransitions();

/// Call each frame of the front end, before the GUI.
void FrontEndCameraResumeTask();
}
