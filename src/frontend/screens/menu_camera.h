#pragma once

// The camera before the scene that lies behind the menus. It goes from place to place as pages open; pages can also
// send it by "FrontEnd.ActivateCutscene" and the name of a place, "mainmenu", or of a way, "mainmenu-options".
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Where it can stand. The scene has a ViewPoint for each, numbered from kFirstMenuViewId on.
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

/// A way isn't interrupted by another one.
void ActivateCutscene(const char *name);
/// The next one is, whatever it is.
void ForceNextCutscene();
void ResetCameraTransitions();

/// Each frame of the front end, before the GUI.
void FrontEndCameraResumeTask();
}
