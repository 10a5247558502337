#pragma once

// The window's side of the swap chain. SDL hides a window before it destroys it, so everything that belongs to a window
// is freed when it is hidden, and created again with the next picture if the window is shown again. Main thread.

#include "core/types.h"

#include <vulkan/vulkan.h>

struct SDL_Window;

namespace Kovra
{
class VulkanTexture;

/// Returns false if pictures can't be shown in this window. Null, and SDL's drivers without a screen, show none and
/// succeed.
[[nodiscard]] bool OpenWindowSurface(void *sdlWindow);
void CloseWindowSurface();

/// True if gVulkan's adapter can present on the window's screen. Works before the device is created.
bool CanAdapterShowIn(void *sdlWindow);

/// True if the window's screen shows a picture for each eye.
bool HasStereoSurface();

/// Submits the frame with a copy of the picture into the window. Returns false, without submitting, if there is no
/// window to show it in.
bool ShowInWindow(const VulkanTexture &picture, bool waitForScreen);

/// Returns null if there is none.
SDL_Window *GetShownWindow();
}
