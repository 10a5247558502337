#include "platform/system/process.h"
#include "platform/window/compositor.h"
#include "platform/window/desktop.h"

#include <SDL.h>

#include <cmath>
#include <cstdio>
#include <cstring>
#include <dlfcn.h>

namespace Kovra
{
namespace
{
class SdlWindow final : public Window
{
public:
    SdlWindow(SDL_Window *window, f32 refreshRate) : mWindow(window), mRefreshRate(refreshRate) {}
    ~SdlWindow() override { SDL_DestroyWindow(mWindow); }
    SdlWindow(const SdlWindow &) = delete;
    SdlWindow &operator=(const SdlWindow &) = delete;

    void *GetHandle() const override { return mWindow; }
    bool CanShowGraphics() const override { return (SDL_GetWindowFlags(mWindow) & SDL_WINDOW_VULKAN) != 0; }
    WindowStatus GetStatus() const override;

    void SetFullScreen(bool fullScreen) override;
    void Place(const ScreenRectangle &place) override;
    void Minimise() override { SDL_MinimizeWindow(mWindow); }
    void Maximise() override { SDL_MaximizeWindow(mWindow); }
    void Restore() override;
    void AllowScreenSaver(bool allow) override { allow ? SDL_EnableScreenSaver() : SDL_DisableScreenSaver(); }

    void GetScreenSize(i32 &outWidth, i32 &outHeight) const override;
    ScreenRectangle GetFreeArea() const override;
    ScreenRectangle GetDesktop() const override;
    u32 GetScreenModes(Span<ScreenMode> modes) const override;

    void CaptureMouse(bool capture) override { SDL_SetRelativeMouseMode(capture ? SDL_TRUE : SDL_FALSE); }
    void ShowCursor(bool show) override { SDL_ShowCursor(show ? SDL_ENABLE : SDL_DISABLE); }
    void PlaceCursor(i32 x, i32 y) override;
    void SetTextEntry(bool on) override { on ? SDL_StartTextInput() : SDL_StopTextInput(); }
    bool GetCursor(i32 &outX, i32 &outY) const override;

private:
    bool HasFlag(u32 flag) const { return (SDL_GetWindowFlags(mWindow) & flag) != 0; }
    i32 GetScreen() const;
    f32 GetDensity() const;
    bool ChooseRefreshRate();

    SDL_Window *mWindow;
    f32 mRefreshRate; // hertz; 0: the desktop's
};

static bool IsX11()
{
    const char *driver = SDL_GetCurrentVideoDriver();
    return driver && std::strcmp(driver, "x11") == 0;
}

static i32 Scale(i32 length, f32 scale)
{
    return static_cast<i32>(std::lround(static_cast<f32>(length) * scale));
}

static ScreenRectangle Scale(const SDL_Rect &area, f32 scale)
{
    return {Scale(area.x, scale), Scale(area.y, scale), Scale(area.w, scale), Scale(area.h, scale)};
}

/// Returns the pixels per unit in which SDL and the desktop measure.
f32 SdlWindow::GetDensity() const
{
    i32 width = 0;
    i32 pixels = 0;
    SDL_GetWindowSize(mWindow, &width, nullptr);
    SDL_GetWindowSizeInPixels(mWindow, &pixels, nullptr);
    return width > 0 && pixels > 0 ? static_cast<f32>(pixels) / static_cast<f32>(width) : 1;
}

WindowStatus SdlWindow::GetStatus() const
{
    WindowStatus status;
    i32 left = 0;
    i32 top = 0;
    i32 right = 0;
    i32 bottom = 0;
    SDL_GetWindowBordersSize(mWindow, &top, &left, &bottom, &right);
    SDL_GetWindowPosition(mWindow, &status.mX, &status.mY);
    SDL_GetWindowSizeInPixels(mWindow, &status.mWidth, &status.mHeight);
    status.mDensity = GetDensity();
    status.mX -= left;
    status.mY -= top;
    status.mFrameWidth = left + right;
    status.mFrameHeight = top + bottom;
    status.mFocused = HasFlag(SDL_WINDOW_INPUT_FOCUS);
    status.mMinimised = HasFlag(SDL_WINDOW_MINIMIZED) || IsHiddenByCompositor();
    status.mMaximised = HasFlag(SDL_WINDOW_MAXIMIZED);
    return status;
}

/// Chooses the screen's mode with the nearest refresh rate for full screen. Returns false if the desktop's is used.
bool SdlWindow::ChooseRefreshRate()
{
    SDL_DisplayMode best = {};
    SDL_GetDesktopDisplayMode(GetScreen(), &best);
    const i32 desktopRate = best.refresh_rate;
    const auto getError = [this](const SDL_DisplayMode &mode)
    { return std::fabs(f32(mode.refresh_rate) - mRefreshRate); };
    for (i32 index = 0; mRefreshRate > 0 && index < SDL_GetNumDisplayModes(GetScreen()); ++index)
    {
        SDL_DisplayMode mode = {};
        const bool isThere = SDL_GetDisplayMode(GetScreen(), index, &mode) == 0;
        if (isThere && mode.w == best.w && mode.h == best.h && getError(mode) < getError(best))
        {
            best = mode;
        }
    }
    return best.refresh_rate != desktopRate && SDL_SetWindowDisplayMode(mWindow, &best) == 0;
}

void SdlWindow::SetFullScreen(bool fullScreen)
{
    if (fullScreen && IsX11())
    {
        // SDL ends full screen to minimise a window, and believes in it again even if that was refused.
        SDL_SetWindowFullscreen(mWindow, 0);
    }
    const u32 mode = fullScreen && ChooseRefreshRate() ? SDL_WINDOW_FULLSCREEN : SDL_WINDOW_FULLSCREEN_DESKTOP;
    SDL_SetWindowFullscreen(mWindow, fullScreen ? mode : 0);
}

void SdlWindow::Place(const ScreenRectangle &place)
{
    if (HasFlag(SDL_WINDOW_MAXIMIZED))
    {
        SDL_RestoreWindow(mWindow);
    }
    i32 left = 0;
    i32 top = 0;
    SDL_GetWindowBordersSize(mWindow, &top, &left, nullptr, nullptr);
    const f32 density = GetDensity();
    SDL_SetWindowSize(mWindow, Scale(place.mWidth, 1 / density), Scale(place.mHeight, 1 / density));
    SDL_SetWindowPosition(mWindow, place.mX + left, place.mY + top);
}

void SdlWindow::Restore()
{
    // Restoring a window that isn't minimised would end its maximised state.
    if (HasFlag(SDL_WINDOW_MINIMIZED))
    {
        SDL_RestoreWindow(mWindow);
    }
    SDL_RaiseWindow(mWindow);
}

i32 SdlWindow::GetScreen() const
{
    const i32 screen = SDL_GetWindowDisplayIndex(mWindow);
    return screen >= 0 ? screen : 0;
}

void SdlWindow::GetScreenSize(i32 &outWidth, i32 &outHeight) const
{
    SDL_DisplayMode mode = {};
    SDL_GetDesktopDisplayMode(GetScreen(), &mode);
    outWidth = Scale(mode.w, GetDensity());
    outHeight = Scale(mode.h, GetDensity());
}

ScreenRectangle SdlWindow::GetFreeArea() const
{
    SDL_Rect area = {};
    SDL_GetDisplayUsableBounds(GetScreen(), &area);
    return Scale(area, GetDensity());
}

ScreenRectangle SdlWindow::GetDesktop() const
{
    SDL_Rect all = {};
    for (i32 screen = 0; screen < SDL_GetNumVideoDisplays(); ++screen)
    {
        SDL_Rect area = {};
        SDL_GetDisplayUsableBounds(screen, &area); // unlike all of its bounds, empty if the screen was switched off
        SDL_UnionRect(&all, &area, &all);
    }
    return Scale(all, GetDensity());
}

u32 SdlWindow::GetScreenModes(Span<ScreenMode> modes) const
{
    const i32 screen = GetScreen();
    const i32 count = SDL_GetNumDisplayModes(screen);
    u32 written = 0;
    for (i32 index = 0; index < count && written < modes.mCount; ++index)
    {
        SDL_DisplayMode mode = {};
        if (SDL_GetDisplayMode(screen, index, &mode) == 0)
        {
            modes[written++] = {mode.w, mode.h, mode.refresh_rate};
        }
    }
    return written;
}

void SdlWindow::PlaceCursor(i32 x, i32 y)
{
    const i32 left = Scale(x, 1 / GetDensity());
    const i32 top = Scale(y, 1 / GetDensity());
    ExpectCursorAt(left, top);
    SDL_WarpMouseInWindow(mWindow, left, top);
}

bool SdlWindow::GetCursor(i32 &outX, i32 &outY) const
{
    const bool isInside = SDL_GetMouseFocus() == mWindow;
    if (isInside)
    {
        SDL_GetMouseState(&outX, &outY);
    }
    else
    {
        i32 x = 0;
        i32 y = 0;
        SDL_GetGlobalMouseState(&outX, &outY);
        SDL_GetWindowPosition(mWindow, &x, &y);
        outX -= x;
        outY -= y;
    }
    outX = Scale(outX, GetDensity());
    outY = Scale(outY, GetDensity());
    return isInside;
}
}

/// Ends the program at once if it loses the X server, as there is nothing left to show. The server's library would call
/// exit(), which waits here for threads that wait for the main one.
static void EndWithDisplay()
{
    using Handler = int (*)(void *display);
    using SetHandler = Handler (*)(Handler);
    void *library = IsX11() ? dlopen("libX11.so.6", RTLD_NOW | RTLD_NOLOAD) : nullptr;
    if (void *function = library ? dlsym(library, "XSetIOErrorHandler") : nullptr)
    {
        reinterpret_cast<SetHandler>(function)(
            [](void *) -> int
            {
                std::fprintf(stderr, "Lost the connection to the display\n");
                EndProcess(1);
            });
    }
}

Window *OpenSdlWindow(const WindowOptions &options)
{
    EndWithDisplay();
    u32 flags = SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI;
    flags |= options.mFullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0;
    SDL_DisplayMode mode = {};
    SDL_GetDesktopDisplayMode(0, &mode);
    const i32 width = options.mWidth > 0 ? options.mWidth : mode.w;
    const i32 height = options.mHeight > 0 ? options.mHeight : mode.h;
    const auto open = [&](u32 allFlags)
    { return SDL_CreateWindow(options.mTitle, options.mX, options.mY, width, height, allFlags); };

    SDL_Window *window = options.mGraphics ? open(flags | SDL_WINDOW_VULKAN) : nullptr;
    if (window == nullptr)
    {
        window = open(flags);
    }
    if (window == nullptr)
    {
        std::fprintf(stderr, "No window: %s\n", SDL_GetError());
        return nullptr;
    }
    SetWindowIcon(window);
    SDL_StopTextInput(); // SDL begins with it, and an input method would keep the keys from the game
    auto *opened = new SdlWindow(window, options.mRefreshRate);
    if (options.mFullScreen && options.mRefreshRate > 0)
    {
        opened->SetFullScreen(true);
    }
    if (!options.mFullScreen && opened->GetStatus().mDensity != 1)
    {
        opened->Place({options.mX, options.mY, width, height});
    }
    return opened;
}
}
