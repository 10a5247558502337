/*
 * Works out how much of the picture a given aspect ratio covers and fills the rest with black
 * bars, for GUI pages and for cutscenes.
 */
#include "gui/draw2d/screen_bars.h"

#include "gui/draw2d/overlay_quad.h"
#include "render/core/view_drivers.h"

namespace Kovra
{
static constexpr f32 kWide = 16.0f / 9;
static constexpr f32 kThreeScreens = 3.6f;

static f32 sLetterboxAspect = kWide;

static f32 GetPictureAspect()
{
    const PictureSize size = GetPictureSize();
    return size.mWidth / size.mHeight;
}

/// Leaves the middle free. Parts of the picture's width and height.
static void DrawBars(const Vector2 &covered)
{
    constexpr u32 kBlack = 0xFF000000;
    const PictureSize size = GetPictureSize();
    // Half of what is left on each axis: a covered height of 0.75 in 1080 lines gives bars of 135.
    // A part above 1 makes this negative, and no bar is drawn.
    const f32 width = size.mWidth * (1 - covered.x) / 2;
    const f32 height = size.mHeight * (1 - covered.y) / 2;
    if (height > 0)
    {
        FillRect({{0, 0}, {size.mWidth, height}}, kBlack);
        FillRect({{0, size.mHeight - height}, {size.mWidth, size.mHeight}}, kBlack);
    }
    if (width > 0)
    {
        FillRect({{0, 0}, {width, size.mHeight}}, kBlack);
        FillRect({{size.mWidth - width, 0}, {size.mWidth, size.mHeight}}, kBlack);
    }
}

void DrawAspectBars()
{
    const f32 aspect = GetPictureAspect();
    if (aspect > kThreeScreens)
    {
        // The middle screen may itself differ from 16:9: 5040x1050 has an aspect of 4.8, so each
        // screen has 1.6 and covers 0.9 of the height.
        DrawBars({1.0f / 3, aspect / 3 / kWide});
    }
    else if (aspect < kWide - 0.001f || aspect > kWide + 0.001f)
    {
        // The tolerance spares sizes such as 1366x768, which miss 16:9 by less than 0.001.
        DrawBars(FitAspect(aspect, kWide));
    }
}

void SetLetterboxAspect(f32 aspect)
{
    sLetterboxAspect = aspect;
}

f32 GetLetterboxAspect()
{
    return sLetterboxAspect;
}

void DrawLetterbox()
{
    DrawBars(FitAspect(GetPictureAspect(), sLetterboxAspect));
}

f32 GetLetterboxMargin()
{
    return (1 - FitAspect(GetPictureAspect(), sLetterboxAspect).y) / 2;
}
}
