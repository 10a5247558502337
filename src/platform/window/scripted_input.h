#pragma once

#include "core/types.h"
#include "platform/window/window.h"

// A player and a desktop made of code. Everything fed here enters where the real events do, so the whole way to the
// game is the same. Keys, text, mouse and pads work with a real window too.
//
//   SimulateWindow(true);
//   FeedKey('W', true);
//   ... the next frame sees it
//
// Main thread.

namespace Kovra
{
/// Before OpenWindow: no display is used even if there is one.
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
/// From 0 to 1, by PadCode: a stick is pushed into one of its four halves.
void FeedPadValue(i32 handle, u32 code, f32 value);
/// How strongly the motors of the latest one run.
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
    u32 mDelay = 0;                // pumps until a wish of the program is done
    bool mIgnoresPlace = false;    // the user's sizes hold
    bool mIgnoresMinimise = false; // nothing manages the windows

    // What the program did.
    i32 mCursorX = 0; // on the screen
    i32 mCursorY = 0;
    bool mCursorShown = true;
    bool mMouseCaptured = false;
    bool mScreenSaverAllowed = true;
    bool mTextEntry = false;
};

SimulatedDesktop &GetSimulatedDesktop();

// What the user does to the window.
void FeedFocus(bool focused);
void FeedPlace(const ScreenRectangle &place);
void FeedMinimised(bool minimised); // the focus goes and comes with it
void FeedMaximised(bool maximised);
}
