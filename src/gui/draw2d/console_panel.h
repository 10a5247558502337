#pragma once

// Draws the console: a panel over everything else, with its newest lines, the line being typed and the caret. Opening,
// typing and completion: core/console/panel.h.

namespace Kovra
{
/// A step of start-up: the console learns how long its lines may be.
void StartConsolePanel();

/// The last pass of a frame.
void DrawConsolePass();
}
