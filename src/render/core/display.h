#pragma once

// The size of the picture, full screen and supersampling. All of it may change between any two frames; the render lock
// is taken for it.
//
// Main thread.

#include "platform/graphics/graphics.h"

namespace Kovra
{
/// From the window, for a picture of this size. False when there is no memory for it: the old size stays.
bool OnWindowResized(i32 width, i32 height);

/// Render pixels for each of the window's, along either side: 1, 1.5 or 2. False when there is no memory for it.
bool SetSupersamplingScale(f32 scale);
bool SetSupersamplingLevel(u32 level); ///< 0 to 2, for these three. False for others.
u32 GetSupersamplingLevel();

/// Handler of the console command.
bool SupersamplingCommand(i32 level, bool noArgument, bool showHelp);

/// Called after the targets were made again, in the order in which they were added. Null is ignored.
void AddResizeListener(void (*listener)());
void RemoveResizeListener(void (*listener)());

/// Sizes larger than 640 x 480, each once: what the player may choose from.
Span<const DisplayMode> GetMenuModes();

/// Those that menus offer of a display's modes. Returns the number written.
u32 FilterMenuModes(Span<const DisplayMode> modes, Span<DisplayMode> outModes);
}
