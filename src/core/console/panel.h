#pragma once

// The drop-down panel that shows the console: when it opens, and the values that the GUI needs to draw it. The GUI also
// draws GetConsoleInputLine() and GetConsoleLinesInView().
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct ConsolePanel
{
    static constexpr i32 kNoTexture = -1;
    static constexpr i32 kOwnTexture = -2; // the panel's own texture from the data, if any
    static constexpr i32 kDefaultFont = -1;

    /// Keeps the pointer: the name must stay valid. Unlike a font's number, a name outlasts the level.
    void SetFontByName(const char *name)
    {
        mFontName = name;
        mFont = kDefaultFont;
    }

    f32 mHeight = 0; // in pixels from the top of the screen; 0: draw nothing
    f32 mTargetHeight = 0;
    bool mIsInputShown = true; // false while it only shows the newest lines
    bool mIsCursorShown = false;
    f32 mCursorTime = 0; // seconds until it appears or disappears

    f32 mTextBorder = 3.25f; // left and right, in widths of a space
    f32 mFontScale = 0.75f;
    i32 mFont = kDefaultFont;        // also used for a number that no font has
    const char *mFontName = nullptr; // looked up while mFont is the default, and dropped if no font has it
    i32 mBackgroundTexture = kOwnTexture;
    u32 mBackgroundColour = 0xc0202020; // ARGB
};

ConsolePanel &GetConsolePanel();

/// Opens and closes the console by its key, edits its line and moves the panel. Once a frame in all states that have a
/// console.
void ConsoleInputStep();

bool IsConsoleOpen();

/// Called when the console opens or closes. The action maps use it to ignore input while the player types.
void SetConsoleOpenHook(void (*hook)(bool isOpen));

void CloseConsole(bool atOnce);

/// Disallowing closes the console at once.
void SetConsoleOpenAllowed(bool allowed);

/// Between levels: closes the console and allows it again.
void ResetConsole();
}
