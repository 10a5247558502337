#include "platform/window/window.h"

#include "platform/window/compositor.h"
#include "platform/window/desktop.h"
#include "platform/window/scripted_input.h"

#include <SDL.h>

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace Kovra
{
static bool sStarted = false;
static bool sWantSimulated = false;
static bool sSimulated = false;
static Window *sWindow = nullptr;

void SimulateWindow(bool simulate)
{
    sWantSimulated = simulate;
}

bool IsDesktopSimulated()
{
    return sSimulated;
}

static bool HasDisplay()
{
    const char *driver = SDL_GetCurrentVideoDriver();
    return driver != nullptr && std::strcmp(driver, "dummy") != 0 && std::strcmp(driver, "offscreen") != 0;
}

void StartDesktop()
{
    if (sStarted)
    {
        return;
    }
    // The game decides itself what happens without the focus. Pads must not lose events then, or a button let go
    // meanwhile would stay down.
    SDL_SetHint(SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0");
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
    SDL_SetHint(SDL_HINT_IME_INTERNAL_EDITING, "1"); // the input method shows what is being composed

    const char *driver = SDL_GetHint(SDL_HINT_VIDEODRIVER); // SDL chooses if there is none
    const char *reason = nullptr;                           // why there may be no display, if SDL can't know
    if (sWantSimulated)
    {
        SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "dummy", SDL_HINT_OVERRIDE);
    }
    else if ((driver == nullptr || std::strstr(driver, "wayland") != nullptr) && IsCompositorIncomplete())
    {
        reason = "the Wayland compositor lacks a screen, or a seat with keyboard and mouse, and there is no X server";
        SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11", SDL_HINT_OVERRIDE);
    }
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0)
    {
        std::fprintf(stderr, "No display: %s\n", reason ? reason : SDL_GetError());
        SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "dummy", SDL_HINT_OVERRIDE);
        SDL_InitSubSystem(SDL_INIT_VIDEO);
    }
    SDL_ResetHint(SDL_HINT_VIDEODRIVER);
    sSimulated = !HasDisplay();
    if (sSimulated && !sWantSimulated)
    {
        std::fputs("No display found: the game runs without a window. Press Ctrl+C to quit.\n", stderr);
    }

    if (SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) != 0)
    {
        std::fprintf(stderr, "Gamepads can't be used: %s\n", SDL_GetError());
    }
    ReadKeyboardLayout();
    sStarted = true;
}

Window *OpenWindow(const WindowOptions &options)
{
    StartDesktop();
    delete sWindow;
    sWindow = sSimulated ? OpenSimulatedWindow(options) : OpenSdlWindow(options);
    return sWindow;
}

ScreenRectangle FitPicture(i32 width, i32 height, i32 windowWidth, i32 windowHeight)
{
    const i64 fittingWidth = (i64(windowHeight) * width + height / 2) / height;
    const i64 fittingHeight = (i64(windowWidth) * height + width / 2) / width;
    const i32 shownWidth = static_cast<i32>(std::max<i64>(std::min<i64>(windowWidth, fittingWidth), 1));
    const i32 shownHeight = static_cast<i32>(std::max<i64>(std::min<i64>(windowHeight, fittingHeight), 1));
    return {(windowWidth - shownWidth) / 2, (windowHeight - shownHeight) / 2, shownWidth, shownHeight};
}

Window *GetWindow()
{
    return sWindow;
}

void CloseWindow()
{
    delete sWindow;
    sWindow = nullptr;
    if (sStarted)
    {
        ReleaseAllKeys();
        ClosePads();
        if (SDL_WasInit(SDL_INIT_AUDIO) != 0) // still open, because its server hangs: SDL_Quit would wait for that
        {
            SDL_QuitSubSystem(SDL_INIT_VIDEO | SDL_INIT_GAMECONTROLLER);
        }
        else
        {
            SDL_Quit();
        }
        sStarted = false;
    }
}

bool ReadClipboardText(char *buffer, u32 size)
{
    if (!sStarted || !SDL_HasClipboardText())
    {
        return false;
    }
    char *text = SDL_GetClipboardText();
    if (text == nullptr)
    {
        return false;
    }
    if (buffer != nullptr && size > 0)
    {
        SDL_utf8strlcpy(buffer, text, size);
    }
    SDL_free(text);
    return true;
}

void ShowMessageBox(const char *title, const char *text)
{
    std::fprintf(stderr, "%s: %s\n", title, text);
    if (!sWantSimulated && !sSimulated)
    {
        SDL_ShowSimpleMessageBox(
            SDL_MESSAGEBOX_ERROR, title, text, sWindow ? static_cast<SDL_Window *>(sWindow->GetHandle()) : nullptr);
    }
}
}
