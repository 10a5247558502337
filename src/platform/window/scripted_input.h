#pragma once

#include "core/types.h"
#include "platform/window/window.h"

// A scripted player and desktop, for tests. Input from here is handled like real events, so it takes the same path to
// the game. Keys, text, mouse and gamepads also work with a real window.
//
//   SimulateWindow(true);
//   FeedKey('W', true);
//   ... visible in the next frame
//
// Main thread.

namespace Kovra
{
/// Call before OpenWindow: uses no display even if there is one.
void SimulateWindow(bool simulate);

void FeedKey(u32 key, bool down, bool repeat = false); // KeyCode
void FeedText(const char *utf8);
void FeedMouseMotion(i32 x, i32 y);
void FeedMouseButton(u32 button, bool down, u32 clicks = 1); // 0 is the left one, then right, middle
void FeedMouseWheel(i32 notches);
void FeedClose();
void FeedClipboard(const char *text);

/// Returns a handle, or -1.
i32 PlugInPad();
void PullOutPad(i32 handle);
/// value: 0 to 1. Indexed by PadCode: a stick is pushed into one of its four halves.
void FeedPadValue(i32 handle, u32 code, f32 value);
/// The motor strengths of the gamepad plugged in last.
struct FedPadMotors
{
    u16 mLow = 0, mHigh = 0;
};
FedPadMotors GetFedPadMotors();

/// The desktop around a simulated window. Set it before the window opens.
struct SimulatedDesktop
{
    i32 mScreenWidth = 1920;
    i32 mScreenHeight = 1080;
    i32 mPanelHeight = 0; // along the upper edge
    bool mRefusesWindows = false;
    u32 mDelay = 0;                // number of pumps until a request of the program is carried out
    bool mIgnoresPlace = false;    // keeps the user's sizes
    bool mIgnoresMinimise = false; // as some window managers do: it only ends full screen

    // Results of the program's requests
    i32 mCursorX = 0; // on the screen
    i32 mCursorY = 0;
    bool mCursorShown = true;
    bool mMouseCaptured = false;
    bool mScreenSaverAllowed = true;
    bool mTextEntry = false;
};

SimulatedDesktop &GetSimulatedDesktop();

// The user's actions on the window
void FeedFocus(bool focused);
void FeedPlace(const ScreenRectangle &place);
void FeedMinimised(bool minimised); // also changes the focus
void FeedMaximised(bool maximised);
}
