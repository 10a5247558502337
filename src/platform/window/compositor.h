#pragma once

#include "core/types.h"

// Under Wayland, the compositor requests each picture, but not while the window is invisible: minimised, on another
// workspace, or with the screen off. Drivers that wait for the screen would then block until the window is visible
// again. On other systems the functions do nothing, and the window never counts as hidden.
//
// Main thread.

struct SDL_Window;

namespace Kovra
{
/// Call right before a picture is presented.
void ExpectCompositor(SDL_Window *window);

/// Call right after that: a machine without a graphics card may draw for seconds before the compositor gets the
/// picture.
void StartWaitingForCompositor();

/// Call if the picture wasn't presented after all, or before the window is destroyed.
void ForgetCompositor();

/// Waits until the compositor has taken the last picture. Returns false if it doesn't: the next one must not be
/// presented.
[[nodiscard]] bool WaitForCompositor();

bool IsHiddenByCompositor();

/// Returns true if there is a compositor, but it lacks a screen, or a seat with keyboard and mouse. SDL would crash
/// there. Call it before SDL starts.
bool IsCompositorIncomplete();
}
