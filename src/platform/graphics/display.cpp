#include "platform/graphics/graphics.h"
#include "platform/graphics/window_surface.h"

#include <SDL_video.h>

namespace Kovra
{
static int FindDisplay()
{
    SDL_Window *window = GetShownWindow();
    const int display = window ? SDL_GetWindowDisplayIndex(window) : 0;
    return display < 0 ? 0 : display;
}

// SDL lists the largest first, and each size once for every colour depth.
u32 SwapChain::GetDisplayModes(DisplayMode *modes, u32 capacity)
{
    const int display = FindDisplay();
    SDL_DisplayMode last = {};
    u32 count = 0;
    for (int i = SDL_GetNumDisplayModes(display) - 1; i >= 0; --i)
    {
        SDL_DisplayMode mode;
        if (SDL_GetDisplayMode(display, i, &mode) != 0 ||
            (count != 0 && mode.w == last.w && mode.h == last.h && mode.refresh_rate == last.refresh_rate))
        {
            continue;
        }
        if (count < capacity)
        {
            modes[count] = {.mWidth = static_cast<u32>(mode.w),
                            .mHeight = static_cast<u32>(mode.h),
                            .mRateNumerator = mode.refresh_rate > 0 ? static_cast<u32>(mode.refresh_rate) : 60};
        }
        last = mode;
        ++count;
    }
    return count;
}

bool SwapChain::SetFullScreen(const DisplayMode *mode)
{
    SDL_Window *window = GetShownWindow();
    if (!window || (SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED))
    {
        return false;
    }
    if (!mode)
    {
        return SDL_SetWindowFullscreen(window, 0) == 0;
    }
    const SDL_DisplayMode wanted = {
        .format = 0,
        .w = static_cast<int>(mode->mWidth),
        .h = static_cast<int>(mode->mHeight),
        .refresh_rate = static_cast<int>((mode->mRateNumerator + mode->mRateDenominator / 2) / mode->mRateDenominator),
        .driverdata = nullptr};
    SDL_DisplayMode closest;
    return SDL_GetClosestDisplayMode(FindDisplay(), &wanted, &closest) &&
           SDL_SetWindowDisplayMode(window, &closest) == 0 &&
           SDL_SetWindowFullscreen(window, SDL_WINDOW_FULLSCREEN) == 0;
}

bool SwapChain::IsFullScreen()
{
    SDL_Window *window = GetShownWindow();
    return window && (SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN);
}
}
