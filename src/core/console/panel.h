#pragma once

// The drop-down panel that shows the console: when it opens, and what the GUI needs to draw it. Beside the panel it
// draws GetConsoleInputLine() and GetConsoleLinesInView().
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct ConsolePanel
{
    static constexpr i32 kNoTexture = -1;
    static constexpr i32 kOwnTexture = -2; // the one that data has for it, if any
    static constexpr i32 kDefaultFont = -1;

    f32 mHeight = 0; // in pixels from the top of the screen; 0: draw nothing
    f32 mTargetHeight = 0;
    bool mIsCursorShown = false;
    f32 mCursorTime = 0; // seconds until it appears or goes

    f32 mTextBorder = 3.25f; // left and right, in widths of a blank
    f32 mFontScale = 0.75f;
    i32 mFont = kDefaultFont; // also for a number that no font has
    i32 mBackgroundTexture = kOwnTexture;
    u32 mBackgroundColour = 0xc0202020; // ARGB
};

ConsolePanel &GetConsolePanel();

/// Opens and closes the console by its key, edits its line and moves the panel. Once a frame in the states that have a
/// console.
void ConsoleInputStep();

bool IsConsoleOpen();

/// Called when the console opens or closes. The action maps set it, to fall silent while the player types.
void SetConsoleOpenHook(void (*hook)(bool isOpen));

void CloseConsole(bool atOnce);

/// Not allowed: closes it at once.
void SetConsoleOpenAllowed(bool allowed);

/// Between levels: closed and allowed.
void ResetConsole();
}
