#pragma once

// What the player sees while something loads: a page of a GUI file that is there for nothing else. It has a load set of
// its own, which goes with it.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Loads the file and opens one of its pages. Both may be missing: without a file the page must be there already, and
/// with page 0 none is opened. False when there is nothing to show. pollInput: ServiceLoader also reads the player's
/// input.
bool ShowLoadingScreen(const char *guiFile, NameHash page, bool pollInput);
void CloseLoadingScreen();

/// Black without a page. The GUI is updated and drawn only while the screen is shown.
void SetLoadingScreenShown(bool isShown);
bool IsLoadingScreenShown();

/// Into a frame that has begun.
void DrawLoadingScreen();
/// A whole frame.
void DrawLoadingFrame();

// For the loader.

/// Its input and its GUI.
void UpdateLoadingScreen();
/// False when there is no page to wait for.
bool StartClosingLoadingScreen();
bool IsLoadingScreenClosing();
}
