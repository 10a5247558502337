#pragma once

// The screen that the player sees while something loads: a page of a GUI file that serves nothing else. It has a load
// set of its own, which is removed with it.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Loads the file and opens one of its pages. Both are optional: without a file the page must be there already, and
/// page 0 opens none. Returns false if there is nothing to show. pollInput: ServiceLoader also reads the player's
/// input.
bool ShowLoadingScreen(const char *guiFile, NameHash page, bool pollInput);
void CloseLoadingScreen();

/// The screen is black if it has no page. The GUI is updated and drawn only while the screen is shown.
void SetLoadingScreenShown(bool isShown);
bool IsLoadingScreenShown();

/// Draws it into a frame that has begun.
void DrawLoadingScreen();
/// Draws a whole frame.
void DrawLoadingFrame();

// For the loader.

/// Updates its input and its GUI.
void UpdateLoadingScreen();
/// Returns false if there is no page to wait for.
bool StartClosingLoadingScreen();
bool IsLoadingScreenClosing();
}
