/*
 * Keeps the size of a virtual screen in one static vector and lays out menu pages in its units.
 * SetVirtualScreen has to run before FitPageToScreen, which converts the picture to units through
 * GetScreenScale. RefreshGuiPageLayout does both for the open pages.
 */
#include "gui/core/virtual_screen.h"

#include "gui/core/open_pages.h"
#include "render/draw2d/batch2d.h"

namespace Kovra
{
static constexpr f32 kWide = 16.0f / 9;
static constexpr f32 kThreeScreens = 3.6f;

static Vector2 sVirtualSize; // 0: units are pixels

void SetVirtualScreen(f32 width, f32 height)
{
    // Written as negations so that NaN also ends here.
    if (!(width >= 1) || !(height >= 1))
    {
        sVirtualSize = {};
        return;
    }
    const f32 aspect = width / height;
    // A 1920 x 1080 picture gets 1280 x 720 units, a 4:3 one 1280 x 960.
    if (aspect <= kWide)
    {
        sVirtualSize = {1280, 1280 / aspect};
    }
    else if (aspect <= kThreeScreens)
    {
        sVirtualSize = {720 * aspect, 720};
    }
    else
    {
        sVirtualSize = {3840, 3840 / aspect};
    }
}

Vector2 GetScreenSize()
{
    const PictureSize size = GetPictureSize();
    return {size.mWidth, size.mHeight};
}

Vector2 GetScreenScale()
{
    const Vector2 size = GetScreenSize();
    if (sVirtualSize.x < 1 || sVirtualSize.y < 1 || size.x < 1 || size.y < 1)
    {
        // Without a usable size a unit is a pixel, and nobody divides by zero.
        return {1, 1};
    }
    return {size.x / sVirtualSize.x, size.y / sVirtualSize.y};
}

/// Returns the middle part of a screen that is wider than 16:9, or the middle one of three screens side by side.
static Rect NarrowToWide(const Vector2 &screen)
{
    f32 width = screen.x;
    if (screen.x > screen.y * kWide)
    {
        // 5760 x 1080 pixels are 3840 x 720 units, beyond 3.6, so the page gets 1280 units
        // starting at 1280.
        width = screen.x > screen.y * kThreeScreens ? screen.x / 3 : screen.y * kWide;
    }
    const f32 left = (screen.x - width) * 0.5f;
    return {{left, 0}, {left + width, screen.y}};
}

void FitPageToScreen(MenuPage &page)
{
    const Vector2 scale = GetScreenScale();
    const Vector2 screen{GetScreenSize().x / scale.x, GetScreenSize().y / scale.y};
    if (page.mPageFlags & kFillScreen)
    {
        return page.Layout(NarrowToWide(screen));
    }
    const Vector2 design = page.GetDesignScale();
    Rect rect = page.mDesignRect;
    rect = {{rect.mMin.x * design.x, rect.mMin.y * design.y}, {rect.mMax.x * design.x, rect.mMax.y * design.y}};
    if (page.mPageFlags & kCentrePage)
    {
        const Vector2 size = GetRectSize(rect);
        const Vector2 corner = (screen - size) * 0.5f;
        rect = {corner, corner + size};
    }
    page.Layout(rect);
}

void RefreshGuiPageLayout()
{
    const Vector2 size = GetScreenSize();
    // The new scale must be set first, since each page is laid out with it.
    SetVirtualScreen(size.x, size.y);
    for (const OpenPageRecord &record : GetOpenPageRecords())
    {
        FitPageToScreen(*record.mPage);
    }
}
}
