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

    /// The text must stay. Unlike a number, a name outlasts the level.
    void SetFontByName(const char *name)
    {
        mFontName = name;
        mFont = kDefaultFont;
    }

    f32 mHeight = 0; // in pixels from the top of the screen; 0: draw nothing
    f32 mTargetHeight = 0;
    bool mIsInputShown = true; // not while it only shows the newest lines
    bool mIsCursorShown = false;
    f32 mCursorTime = 0; // seconds until it appears or goes

    f32 mTextBorder = 3.25f; // left and right, in widths of a blank
    f32 mFontScale = 0.75f;
    i32 mFont = kDefaultFont;        // also for a number that no font has
    const char *mFontName = nullptr; // looked up while there is no number, and dropped if no font has it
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
