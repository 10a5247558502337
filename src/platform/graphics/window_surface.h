#pragma once

// The window's side of the swap chain. SDL hides a window before it destroys it, so whatever belongs to a window goes
// when it is hidden, and comes back with the next picture if the window is shown again. Main thread.

#include "core/types.h"

#include <vulkan/vulkan.h>

struct SDL_Window;

namespace Kovra
{
class VulkanTexture;

/// False when pictures can't be shown in this window. Null, and SDL's drivers without a screen, show none and succeed.
[[nodiscard]] bool OpenWindowSurface(void *sdlWindow);
void CloseWindowSurface();

/// Whether gVulkan's adapter reaches the window's screen. It needs no device yet.
bool CanAdapterShowIn(void *sdlWindow);

/// Whether the window's screen shows a picture for each eye.
bool HasStereoSurface();

/// Submits the frame with a copy of the picture into the window. False when there is no window to show it in: nothing
/// was submitted then.
bool ShowInWindow(const VulkanTexture &picture, bool waitForScreen);

/// Null when there is none.
SDL_Window *GetShownWindow();
}
