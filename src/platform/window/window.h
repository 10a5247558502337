#pragma once

#include "core/types.h"

// The program's window on the desktop, and the desktop's other services: screens, cursor, clipboard, message box.
//
//   Window *window = OpenWindow({.mTitle = "...", .mWidth = 1280, .mHeight = 720});
//   PumpWindow(handler);            // once a frame, see window_input.h
//   if (window->GetStatus().mFocused) ...
//   CloseWindow();
//
// Without a display, the window is simulated (see scripted_input.h), and the program runs as if it had one.
//
// Sizes and positions are in pixels, even on high-density screens where the desktop uses larger units.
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
    f32 mRefreshRate = 0; // hertz; full screen takes the nearest one that the screen has. 0: the desktop's
    bool mFullScreen = false;
    bool mGraphics = false; // a graphics device will draw into it
};

/// The state at the last PumpWindow. Requests of the program appear here only after the desktop has carried them out,
/// which may take a few frames or never happen.
struct WindowStatus
{
    i32 mX = 0; // corner of the frame
    i32 mY = 0;
    i32 mWidth = 0; // inside the frame
    i32 mHeight = 0;
    i32 mFrameWidth = 0; // both sides together
    i32 mFrameHeight = 0;
    f32 mDensity = 1; // pixels per unit of mouse movement
    bool mFocused = false;
    bool mMinimised = false; // or hidden in another way that the desktop reports
    bool mMaximised = false;
};

/// Fits a picture of this size into a window: as large as possible with the same aspect ratio, with bars beside it.
ScreenRectangle FitPicture(i32 width, i32 height, i32 windowWidth, i32 windowHeight);

class Window
{
public:
    virtual ~Window() = default;

    /// Returns the SDL_Window, for graphics. Null while simulated.
    virtual void *GetHandle() const = 0;

    /// Returns false if no graphics device can render to the window.
    virtual bool CanShowGraphics() const = 0;

    virtual WindowStatus GetStatus() const = 0;

    /// Covers the window's current screen. The screen's mode only changes if the options name a refresh rate.
    virtual void SetFullScreen(bool fullScreen) = 0;

    /// Sets the corner of the frame and the size inside it. Ends a maximised state.
    virtual void Place(const ScreenRectangle &place) = 0;

    virtual void Minimise() = 0;
    virtual void Maximise() = 0;
    /// Ends the minimised state and brings the window to the front.
    virtual void Restore() = 0;

    /// Sets whether the screen may turn off while no key is pressed.
    virtual void AllowScreenSaver(bool allow) = 0;

    /// Gets the size of the window's current screen.
    virtual void GetScreenSize(i32 &outWidth, i32 &outHeight) const = 0;

    /// Returns the part of the window's screen that panels leave free.
    virtual ScreenRectangle GetFreeArea() const = 0;

    /// Returns the rectangle around all screens, without panels at its edges.
    virtual ScreenRectangle GetDesktop() const = 0;

    /// Lists the modes of the window's screen, the largest first. Returns the number written.
    virtual u32 GetScreenModes(Span<ScreenMode> modes) const = 0;

    /// While captured, the mouse moves without limits, and the cursor is hidden and stays in place.
    virtual void CaptureMouse(bool capture) = 0;
    virtual void ShowCursor(bool show) = 0;
    virtual void PlaceCursor(i32 x, i32 y) = 0; // inside the window

    /// While on, keys go through the player's input method, which may hold them back until a whole word is composed.
    /// While off, no text is typed.
    virtual void SetTextEntry(bool on) = 0;

    /// Gets the cursor's position from the window's inner corner. Returns false if it is outside or over another
    /// window.
    virtual bool GetCursor(i32 &outX, i32 &outY) const = 0;
};

/// Returns null if the desktop refuses.
[[nodiscard]] Window *OpenWindow(const WindowOptions &options);

/// Returns the open window, or null.
Window *GetWindow();

void CloseWindow();

/// Copies at most size - 1 bytes of UTF-8, cut at a whole character. Returns false if there is no text.
bool ReadClipboardText(char *buffer, u32 size);

/// Waits until the user presses OK. Always writes the text to standard error, too.
void ShowMessageBox(const char *title, const char *text);
}
