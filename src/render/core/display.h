#pragma once

// Render size, full screen and supersampling. All of them may change between any two frames, under the render lock.
//
// Main thread.

#include "platform/graphics/graphics.h"

namespace Kovra
{
/// Called by the window when its size changes. Returns false and keeps the old size if out of memory.
bool OnWindowResized(i32 width, i32 height);

/// Render pixels per window pixel along either side: 1, 1.5 or 2. Returns false if out of memory.
bool SetSupersamplingScale(f32 scale);
bool SetSupersamplingLevel(u32 level); ///< level: 0 to 2, for the scales above. Returns false for others.
u32 GetSupersamplingLevel();

/// Handler of the console command.
bool SupersamplingCommand(i32 level, bool noArgument);

/// Adds a function that is called after the targets were recreated, in the order of adding. Null is ignored.
void AddResizeListener(void (*listener)());
void RemoveResizeListener(void (*listener)());

/// Returns the resolutions that players may choose from: each one larger than 640 x 480, without duplicates.
Span<const DisplayMode> GetMenuModes();

/// Finds them again. The window may be on another monitor since the start.
void UpdateMenuModes();

/// Picks the modes that menus offer from those of a display. Returns the number written.
u32 FilterMenuModes(Span<const DisplayMode> modes, Span<DisplayMode> outModes);
}
