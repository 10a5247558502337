#pragma once

#include "core/types.h"

// The program's window on the desktop, with what the desktop offers beside it: screens, cursor, clipboard, message box.
//
//   Window *window = OpenWindow({.mTitle = "...", .mWidth = 1280, .mHeight = 720});
//   PumpWindow(handler);            // once a frame, see window_input.h
//   if (window->GetStatus().mFocused) ...
//   CloseWindow();
//
// Without a display the window is simulated (see scripted_input.h), and the program runs on as if it had one.
//
// Sizes and positions are in pixels, also on high-density screens where the desktop measures in larger units.
//
// Main thread.

namespace Kovra
{
struct ScreenRectangle
{
    i32 mX = 0;
    i32 mY = 0;
    i32 mWidth = 0;
    i32 mHeight = 0;
};

struct ScreenMode
{
    i32 mWidth = 0;
    i32 mHeight = 0;
    i32 mRefreshRate = 0; // hertz
};

struct WindowOptions
{
    const char *mTitle = "";
    i32 mX = 0; // corner of the frame
    i32 mY = 0;
    i32 mWidth = 0; // inside the frame; 0: as large as the screen
    i32 mHeight = 0;
    bool mFullScreen = false;
    bool mGraphics = false; // a graphics device will draw into it
};

/// As of the last PumpWindow. What the program asks for shows here once the desktop has done it, which may take a few
/// frames or never happen.
struct WindowStatus
{
    i32 mX = 0; // corner of the frame
    i32 mY = 0;
    i32 mWidth = 0; // inside the frame
    i32 mHeight = 0;
    i32 mFrameWidth = 0; // both sides together
    i32 mFrameHeight = 0;
    f32 mDensity = 1; // pixels for each unit in which the mouse moves
    bool mFocused = false;
    bool mMinimised = false; // or hidden in another way that the desktop tells of
    bool mMaximised = false;
};

/// Where a picture of this size is shown in a window: as large as possible in its own shape, with bars beside it.
ScreenRectangle FitPicture(i32 width, i32 height, i32 windowWidth, i32 windowHeight);

class Window
{
public:
    virtual ~Window() = default;

    /// The SDL_Window, for graphics. Null while simulated.
    virtual void *GetHandle() const = 0;

    /// False: no graphics device can draw into it.
    virtual bool CanShowGraphics() const = 0;

    virtual WindowStatus GetStatus() const = 0;

    virtual void SetTitle(const char *title) = 0;

    /// Covers the screen that the window is on. The screen keeps its mode, so there is nothing to restore after a
    /// crash.
    virtual void SetFullScreen(bool fullScreen) = 0;

    /// The corner of the frame and the size inside it. Ends a maximised state.
    virtual void Place(const ScreenRectangle &place) = 0;

    virtual void Minimise() = 0;
    virtual void Maximise() = 0;
    /// From the minimised state, and to the front.
    virtual void Restore() = 0;

    /// Whether the screen may go dark while nobody presses a key.
    virtual void AllowScreenSaver(bool allow) = 0;

    /// The size of the screen that the window is on.
    virtual void GetScreenSize(i32 &outWidth, i32 &outHeight) const = 0;

    /// What panels leave free of the screen that the window is on.
    virtual ScreenRectangle GetFreeArea() const = 0;

    /// The rectangle around all screens.
    virtual ScreenRectangle GetDesktop() const = 0;

    /// Those of the window's screen, the largest first. The number written.
    virtual u32 GetScreenModes(Span<ScreenMode> modes) const = 0;

    /// While captured the mouse moves without end, and the cursor is hidden and stays where it is.
    virtual void CaptureMouse(bool capture) = 0;
    virtual void ShowCursor(bool show) = 0;
    virtual void PlaceCursor(i32 x, i32 y) = 0; // inside the window

    /// While on, keys go through the player's input method, which may keep them until a whole word is composed. While
    /// off, no text is typed.
    virtual void SetTextEntry(bool on) = 0;

    /// Where the cursor is, from the window's inner corner. False when it is outside or over another window.
    virtual bool GetCursor(i32 &outX, i32 &outY) const = 0;
};

/// Null when the desktop refuses.
[[nodiscard]] Window *OpenWindow(const WindowOptions &options);

/// The open one, or null.
Window *GetWindow();

void CloseWindow();

/// Copies at most size - 1 bytes of UTF-8, cut at a whole character. False when there is no text.
bool ReadClipboardText(char *buffer, u32 size);

/// Waits for the user to press OK. The text always goes to standard error too.
void ShowMessageBox(const char *title, const char *text);
}
