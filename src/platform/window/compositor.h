#pragma once

#include "core/types.h"

// Under Wayland the compositor asks for each picture, and never while nobody sees the window: it is minimised, on
// another workspace, or the screen is off. Drivers that wait for the screen would then wait until the window is seen
// again. Elsewhere the functions do nothing, and the window never counts as hidden.
//
// Main thread.

struct SDL_Window;

namespace Kovra
{
/// Right before a picture is presented.
void ExpectCompositor(SDL_Window *window);

/// The picture wasn't presented after all, or the window goes.
void ForgetCompositor();

/// Waits until the compositor has taken the last picture. False while it doesn't: the next one must not be presented.
[[nodiscard]] bool WaitForCompositor();

bool IsHiddenByCompositor();
}
