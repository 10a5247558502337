#pragma once

#include "core/types.h"
#include "platform/window/window.h"

// The game's window: full screen or not, active or in the background, and the size that is drawn for it.
//
//     CreateMainWindow(fullScreen);
//     ... each frame: PumpWindowMessages();
//     DestroyMainWindows();
//
// Typed keys are in frame_keys.h, the desktop's side in platform/window/window.h. Without a window all of this does
// nothing.
//
// Main thread.

namespace Kovra
{
/// Of the window, and of messages beside it.
inline constexpr char kProductTitle[] = "Corvane Velmoran 2";

/// False when the desktop refuses one: nobody would see the program, or could end it.
bool CreateMainWindow(bool fullScreen);
void DestroyMainWindows();

/// Takes what the desktop has to tell. Never waits.
void PumpWindowMessages();

/// Has the focus.
bool IsMainWindowActive();

/// Out of sight: minimised, or left for another program while full screen.
bool IsMainWindowMinimised();

bool IsFullScreen();

/// Alt+Enter. Full screen scales the resolution that was chosen last; a maximised window gets that of the screen. The
/// window comes back to the place and size that it had.
void ToggleFullScreen();

/// The size of the picture: what the renderer draws, in pixels. Pointer positions are fractions of it.
void GetRenderSize(i32 &outWidth, i32 &outHeight);

/// Where the picture stands in the window, in the window's pixels: full screen may leave bars beside it.
ScreenRectangle GetPicturePlace();

/// Changes the size of the picture, and that of the window around it unless it is full screen. False when the renderer
/// can't, or for sizes below 1.
bool ResizeRenderTarget(i32 width, i32 height);

/// From the renderer, whenever it has a picture of another size: fits the window to it.
void ResizeWindowToClient(i32 width, i32 height);

/// Where the window stands whenever it is fitted to a picture. Moving it by hand moves this along.
void SetPinnedWindowPosition(i32 x, i32 y);

/// False when there is none.
bool GetPinnedWindowPosition(i32 &outX, i32 &outY);

/// What the window wants from others. Its owner sets a function when it starts and clears it when it stops; a missing
/// one is skipped.
struct WindowHooks
{
    void (*mClose)() = nullptr;      // the user closes the window, which stays open
    void (*mEndSession)() = nullptr; // the system is about to end the program
    void (*mMinimise)() = nullptr;   // the game has gone out of sight
    void (*mAltEnter)() = ToggleFullScreen;

    /// Renderer: a picture of this size, or of the nearest that it can show. It answers with ResizeWindowToClient.
    bool (*mResizeRenderer)(i32 width, i32 height) = nullptr;
    void (*mRefreshGuiLayout)() = nullptr;

    /// Audio: nothing is heard while another program has the focus. What the player has muted stays so.
    void (*mMuteInBackground)(bool mute) = nullptr;

    /// Network: others wait for this machine, so it must not slow down in the background.
    bool (*mIsNetworkGame)() = nullptr;
};

extern WindowHooks gWindowHooks;
}
