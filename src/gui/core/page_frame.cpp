#include "core/input/menu_input.h"
#include "core/input/pointer.h"
#include "core/time/frame_timer.h"
#include "gui/core/events.h"
#include "gui/core/open_pages.h"
#include "gui/gui.h"

#include <climits>

namespace Kovra
{
static constexpr i32 kHighestHUDPriority = 70;

static GUIInput sInput;
static Vector2 sLastPointer[2];   // on the screen, on the menu surface
static Vector2 sPressPosition[2]; // the same
static bool sWereDrawn;           // since the last update
static bool sHUDPagesShown = true;

void ResetPageFrame()
{
    sInput = {};
    sHUDPagesShown = true;
}

static Vector2 GetPointerOn(bool menuSurface)
{
    i32 x = GetPointer().mPixelX;
    i32 y = GetPointer().mPixelY;
    if (!menuSurface)
    {
        GetPointerPixelPosition(x, y);
    }
    return {static_cast<f32>(x), static_cast<f32>(y)};
}

/// Reads the input that all pages share. GiveInput adds the pointer's place, which differs.
static void BeginFrameInput(u32 inputFlags)
{
    constexpr u32 kPointerPress = 37;
    constexpr u32 kPointerRelease = 38;
    i32 x = 0;
    i32 y = 0;
    GetPointerMovementPixels(x, y);
    sInput.mFlags = inputFlags;
    sInput.mPointerMovement = {static_cast<f32>(x), static_cast<f32>(y)};
    sInput.mPointerWasHeld = sInput.mPointerHeld;
    const bool isPressed = IsMenuActionActive(kPointerPress);
    sInput.mPointerReleased = !isPressed && sInput.mPointerHeld && IsMenuActionActive(kPointerRelease);
    sInput.mPointerHeld = isPressed || (sInput.mPointerHeld && !sInput.mPointerReleased);
    sInput.mPointerActive = isPressed || sInput.mPointerReleased || inputFlags & (kInputClick | kInputPointerHeld);
    if (isPressed)
    {
        sPressPosition[false] = GetPointerOn(false);
        sPressPosition[true] = GetPointerOn(true);
    }
}

static void GiveInput(MenuPage &page)
{
    GUIInput input = sInput;
    input.mPointer = GetPointerOn(page.mModal);
    input.mPressPosition = sPressPosition[page.mModal];
    input.mPointerActive |= !(input.mPointer == sLastPointer[page.mModal]);
    page.ProcessInput(input);
}

static void UpdateOpenPage(OpenPageRecord &record, f32 seconds)
{
    MenuPage &page = *record.mPage;
    record.mUpdated = true;
    record.mLastUpdateFrame = gFrameTimer.mFrameCounter;
    const bool takesInput = &page == GetFocusedPage() || page.mPageFlags & kBackgroundInput;
    if (takesInput && page.IsPageAcceptingInput())
    {
        GiveInput(page);
    }
    if (FindOpenPageRecord(page)) // the input may have removed it
    {
        page.Update(seconds);
    }
}

/// Calls the function for the pages that are open now, from the topmost or from the lowest on, as far as they are still
/// there when it is their turn.
template <class Function>
static void VisitOpenPages(bool fromTop, Function &&function)
{
    MenuPage *pages[32];
    u32 count = 0;
    for (const OpenPageRecord &record : GetOpenPageRecords())
    {
        pages[count++] = record.mPage;
    }
    for (u32 i = 0; i < count; ++i)
    {
        if (OpenPageRecord *record = FindOpenPageRecord(*pages[fromTop ? i : count - 1 - i]))
        {
            function(*record);
        }
    }
}

void UpdateOpenPages(u32 inputFlags)
{
    // Drawing removes the pages that have closed. They must not keep the focus while nothing is drawn.
    if (!sWereDrawn)
    {
        PurgeClosedPageRecords();
    }
    sWereDrawn = false;
    BeginFrameInput(inputFlags);
    VisitOpenPages(true,
                   [](OpenPageRecord &record)
                   {
                       const bool isDue = record.mLastUpdateFrame != gFrameTimer.mFrameCounter;
                       if (record.mShown && record.mOpenCount > 0 && isDue)
                       {
                           UpdateOpenPage(record, gFrameTimer.mFrameTime);
                       }
                   });
    sLastPointer[false] = GetPointerOn(false);
    sLastPointer[true] = GetPointerOn(true);
    VisitOpenPages(true,
                   [](OpenPageRecord &record)
                   {
                       if (!record.mShown && record.mOpenCount > 0)
                       {
                           SendGUIEventTo(record.mPage, 0, GUIEventKind::Open);
                       }
                   });
}

void SetHUDPagesShown(bool shown)
{
    sHUDPagesShown = shown;
}

bool IsPageDrawable(const MenuPage &page)
{
    const bool isOpen = page.GetState() != kPageClosed || page.mChildPageOnly;
    const bool isWanted = sHUDPagesShown || page.mPriority > kHighestHUDPriority;
    return isOpen && isWanted && !page.IsFullyHidden() && !IsPageWaitingForBackLink(page);
}

static bool IsRecordSeen(const OpenPageRecord &record)
{
    return record.mShown && record.mUpdated && record.mOpenCount > 0;
}

MenuPage *FindActiveModalPage()
{
    const Span<OpenPageRecord> records = GetOpenPageRecords();
    for (u32 i = records.mCount; i > 0; --i)
    {
        const OpenPageRecord &record = records[i - 1];
        if (IsRecordSeen(record) && record.mPage->mModal && IsPageDrawable(*record.mPage))
        {
            return record.mPage;
        }
    }
    return nullptr;
}

bool DrawOpenPages(bool intoTexture)
{
    bool wantsBars = false;
    const bool drawsAll = !intoTexture && !HasGUIOutputTexture();
    VisitOpenPages(false,
                   [&](const OpenPageRecord &record)
                   {
                       MenuPage &page = *record.mPage;
                       if (IsRecordSeen(record) && (drawsAll || page.mModal == intoTexture) && IsPageDrawable(page))
                       {
                           wantsBars |= (page.mPageFlags & kShowBars) != 0;
                           page.Draw(~0u);
                       }
                   });
    if (!intoTexture)
    {
        sWereDrawn = true;
        PurgeClosedPageRecords();
    }
    return wantsBars;
}
}
