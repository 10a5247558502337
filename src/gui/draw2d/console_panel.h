#pragma once

// Draws the console: a panel over everything else, with its newest lines, the line being typed and the caret. Opening,
// typing and completion: core/console/panel.h.

#include "core/types.h"

namespace Kovra
{
/// A step of start-up: the console learns how long its lines may be.
void StartConsolePanel();

/// Closes the console except for a strip with its newest `count` lines; 0 removes the strip. Does nothing without a
/// font.
void ShowRecentLines(u32 count, bool atOnce);

/// The last pass of a frame.
void DrawConsolePass();
}
