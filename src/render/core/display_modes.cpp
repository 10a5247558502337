/*
 * Chooses display modes from a list that the caller supplies; the pointers returned point into
 * that list and live no longer than it does. A start mode must match the size exactly and is
 * chosen by refresh rate. A full-screen mode may differ in size: the nearest size is found first,
 * then the best mode of that size. Menus get a filtered copy of the list.
 */
#include "render/core/display.h"

#include <cmath>

namespace Kovra
{
static f32 GetRefreshRate(const DisplayMode &mode)
{
    return static_cast<f32>(mode.mRateNumerator) / static_cast<f32>(mode.mRateDenominator);
}

// Returns null if no mode has the exact size. Of equally distant modes the first one wins.
const DisplayMode *FindStartMode(Span<const DisplayMode> modes, u32 width, u32 height, f32 refreshRate)
{
    const DisplayMode *best = nullptr;
    f32 leastDistance = 0;
    for (const DisplayMode &mode : modes)
    {
        // The extra 1000 puts interlaced modes behind progressive ones. For a wanted rate of 60, a
        // progressive mode at 50 has distance 10 and an interlaced one at 60 has 1000.
        const f32 distance = std::abs(refreshRate - GetRefreshRate(mode)) + (mode.mInterlaced ? 1000.0f : 0.0f);
        if (mode.mWidth == width && mode.mHeight == height && (!best || distance < leastDistance))
        {
            best = &mode;
            leastDistance = distance;
        }
    }
    return best;
}

/// The last mode that `isBetter` prefers to the one kept so far. The first one is asked about too, with null.
template <class IsBetter>
static const DisplayMode *FindLast(Span<const DisplayMode> modes, IsBetter isBetter)
{
    const DisplayMode *best = nullptr;
    for (const DisplayMode &mode : modes)
    {
        if (isBetter(mode, best))
        {
            best = &mode;
        }
    }
    return best;
}

// Tries five rules in turn, each only if those before it found nothing. Returns null only for an
// empty list, as the last rule accepts the first mode it sees.
static const DisplayMode *FindNearestSize(Span<const DisplayMode> modes, u32 width, u32 height)
{
    using Mode = const DisplayMode;
    const auto isExact = [=](Mode &mode, Mode *) { return mode.mWidth == width && mode.mHeight == height; };
    // Narrows down to the smallest mode that covers the wanted size. For 1600 x 900, 1920 x 1080
    // is taken first and then gives way to 1680 x 1050.
    const auto isLarger = [=](Mode &mode, Mode *best)
    {
        return mode.mWidth >= width && mode.mHeight >= height &&
               (!best || (mode.mWidth <= best->mWidth && mode.mHeight <= best->mHeight));
    };
    // No mode covers both sides now. Of those wide enough, the highest loses least of the picture;
    // the next rule does the same for those high enough.
    const auto isWider = [=](Mode &mode, Mode *best)
    { return mode.mWidth >= width && (!best || mode.mHeight >= best->mHeight); };
    const auto isTaller = [=](Mode &mode, Mode *best)
    { return mode.mHeight >= height && (!best || mode.mWidth >= best->mWidth); };
    // Whatever is left is smaller both ways.
    const auto isLargest = [](Mode &mode, Mode *best)
    { return !best || (mode.mWidth >= best->mWidth && mode.mHeight >= best->mHeight); };

    Mode *best = FindLast(modes, isExact);
    best = best ? best : FindLast(modes, isLarger);
    best = best ? best : FindLast(modes, isWider);
    best = best ? best : FindLast(modes, isTaller);
    return best ? best : FindLast(modes, isLargest);
}

const DisplayMode *FindFullScreenMode(Span<const DisplayMode> modes, u32 width, u32 height)
{
    // Null for an empty list. The lambda below reads it unchecked, which works because FindLast
    // then has no mode to ask about.
    const DisplayMode *size = FindNearestSize(modes, width, height);
    return FindLast(modes,
                    [size](const DisplayMode &mode, const DisplayMode *best)
                    {
                        // The size is fixed, so only rate and interlacing decide. A faster mode
                        // replaces the one kept, and a progressive mode replaces an interlaced one
                        // before it even if slower: 50 progressive after 60 interlaced wins.
                        return mode.mWidth == size->mWidth && mode.mHeight == size->mHeight &&
                               (!best || GetRefreshRate(mode) > GetRefreshRate(*best) ||
                                (best->mInterlaced && !mode.mInterlaced));
                    });
}

u32 FilterMenuModes(Span<const DisplayMode> modes, Span<DisplayMode> outModes)
{
    u32 count = 0;
    for (const DisplayMode &mode : modes)
    {
        // Both sides must be larger, so 1280 x 480 is left out. Once the output is full, further
        // modes are passed over.
        bool isNew = mode.mWidth > 640 && mode.mHeight > 480 && count < outModes.mCount;
        for (u32 i = 0; i < count && isNew; ++i)
        {
            const DisplayMode &known = outModes[i];
            isNew = known.mWidth != mode.mWidth || known.mHeight != mode.mHeight ||
                    (known.mInterlaced && !mode.mInterlaced);
        }
        if (isNew)
        {
            outModes[count++] = mode;
        }
    }
    return count;
}
}
