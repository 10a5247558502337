/*
 * Lists the modes of the display that shows the game's window, smallest first, with repeated
 * entries left out.
 */
#include "platform/graphics/graphics.h"
#include "platform/graphics/window_surface.h"

#include <SDL_video.h>

namespace Kovra
{
static int FindDisplay()
{
    SDL_Window *window = GetShownWindow();
    const int display = window ? SDL_GetWindowDisplayIndex(window) : 0;
    // SDL returns a negative index on failure; display 0 is used then, as it is without a window.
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
        // Goes on counting beyond the capacity, so the result tells how much space the whole list
        // needs.
        ++count;
    }
    return count;
}
}
