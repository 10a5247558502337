#include "play/screen_fade.h"

#include "core/time/frame_timer.h"

namespace Kovra
{
namespace
{
constexpr u32 kAlphaShift = 24;
constexpr u32 kColourBits = 0x00FFFFFF;

struct Fade
{
    FadeMode mMode = FadeMode::None;
    f32 mDuration = 0; // seconds
    f32 mLeft = 0;
    u32 mColour = 0; // with the current alpha
    f32 mAlpha = 0;  // at its strongest, 0 to 255
    bool mStopsWhilePaused = false;
    void (*mAtEnd)() = nullptr;
    bool mIsLast = false;
};

Fade sFade;
}

void StartScreenFade(FadeMode mode, f32 seconds, u32 colour, bool stopsWhilePaused, void (*atEnd)(), bool isLast)
{
    const f32 alpha = static_cast<f32>(colour >> kAlphaShift);
    const u32 firstColour = mode == FadeMode::ToColour ? colour & kColourBits : colour;
    sFade = {mode, seconds, seconds, firstColour, alpha, stopsWhilePaused, atEnd, isLast};
}

void StopScreenFade()
{
    sFade = {};
}

bool IsScreenFadeActive()
{
    return sFade.mMode != FadeMode::None;
}

bool IsScreenFadeSettled()
{
    return sFade.mMode == FadeMode::None || (sFade.mMode == FadeMode::ToColour && sFade.mLeft <= 0);
}

bool HasLastScreenFadeEnded()
{
    return sFade.mMode == FadeMode::ToColour && sFade.mLeft <= 0 && sFade.mIsLast;
}

bool ScreenFadeAllowsMenus()
{
    return sFade.mMode == FadeMode::None || sFade.mStopsWhilePaused ||
           (sFade.mMode == FadeMode::ToColour && sFade.mColour >> kAlphaShift == 0);
}

/// Returns the share of the colour in the picture, 0 to 1.
static f32 GetStrength()
{
    const f32 left = sFade.mDuration > 0 ? sFade.mLeft / sFade.mDuration : 0;
    return sFade.mMode == FadeMode::ToColour ? 1 - left : left;
}

void AdvanceScreenFade()
{
    if (sFade.mMode == FadeMode::None)
    {
        return;
    }
    sFade.mLeft -= sFade.mStopsWhilePaused ? gFrameTimer.mScaledFrameTime : gFrameTimer.mFrameTime;
    if (sFade.mLeft <= 0)
    {
        sFade.mLeft = 0;
        if (sFade.mMode == FadeMode::FromColour)
        {
            sFade.mMode = FadeMode::None;
            return;
        }
    }
    const u32 alpha = static_cast<u32>(sFade.mAlpha * GetStrength() + 0.5f);
    sFade.mColour = (sFade.mColour & kColourBits) | alpha << kAlphaShift;
    if (sFade.mLeft == 0 && sFade.mAtEnd)
    {
        sFade.mAtEnd();
    }
}

u32 GetScreenFadeColour()
{
    return sFade.mMode == FadeMode::None ? 0 : sFade.mColour;
}
}
