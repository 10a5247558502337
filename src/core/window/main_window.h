#pragma once

#include "core/types.h"
#include "platform/window/window.h"

// The game's window: full screen or not, active or in the background, and the size of the picture in it.
//
//     CreateMainWindow(fullScreen);
//     ... each frame: PumpWindowMessages();
//     DestroyMainWindows();
//
// For typed keys see frame_keys.h, for the desktop's side platform/window/window.h. Without a window, none of these
// functions has an effect.
//
// Main thread.

namespace Kovra
{
/// Title of the window and of message boxes.
inline constexpr char kProductTitle[] = "Corvane Velmoran 2";
inline constexpr char kProductVersion[] = "1.00";

/// Returns false if the desktop refuses a window: without one, the player could neither see nor end the program.
bool CreateMainWindow(bool fullScreen);
void DestroyMainWindows();

/// Handles the desktop's pending messages. Never waits.
void PumpWindowMessages();

/// True if the window has the focus.
bool IsMainWindowActive();

/// True if the game is out of sight: minimised, or full screen while another program has the focus.
bool IsMainWindowMinimised();

bool IsFullScreen();

/// Alt+Enter. Full screen scales the resolution that was chosen last. It uses the screen's if that is smaller, or if
/// the window was maximised. The window returns to its previous position and size.
void ToggleFullScreen();

/// Returns the size of the rendered picture in pixels. Pointer positions are fractions of it.
void GetRenderSize(i32 &outWidth, i32 &outHeight);

/// Returns the picture's rectangle in the window, in the window's pixels: full screen may leave bars beside it.
ScreenRectangle GetPicturePlace();

/// Changes the size of the picture, and of the window around it unless it is full screen. Returns false if the renderer
/// can't, or for sizes below 1.
bool ResizeRenderTarget(i32 width, i32 height);

/// Called by the renderer whenever the picture's size has changed: fits the window to it.
void ResizeWindowToClient(i32 width, i32 height);

/// Sets the window's position for whenever it is fitted to a picture. Moving the window by hand changes it.
void SetPinnedWindowPosition(i32 x, i32 y);

/// Returns false if no position is set.
bool GetPinnedWindowPosition(i32 &outX, i32 &outY);

/// Functions that the window needs from other subsystems. Each owner sets its function at start-up and clears it at
/// shut-down; missing ones are skipped.
struct WindowHooks
{
    void (*mClose)() = nullptr;      // the user wants to close the window, which stays open
    void (*mEndSession)() = nullptr; // the system is about to end the program
    void (*mMinimise)() = nullptr;   // the game is out of sight now
    void (*mAltEnter)() = ToggleFullScreen;

    /// Renderer: sets a picture of this size, or of the nearest one that it can show, then calls ResizeWindowToClient.
    bool (*mResizeRenderer)(i32 width, i32 height) = nullptr;
    void (*mRefreshGuiLayout)() = nullptr;

    /// Audio: mutes the game while another program has the focus. Doesn't change the player's own muting.
    void (*mMuteInBackground)(bool mute) = nullptr;

    /// Network: true if other machines depend on this one, so that it must not slow down in the background.
    bool (*mIsNetworkGame)() = nullptr;
};

extern WindowHooks gWindowHooks;
}
