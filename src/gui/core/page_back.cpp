#include "core/time/frame_timer.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/open_pages.h"
#include "gui/core/page_registry.h"

namespace Kovra
{
void SetPageBackTarget(u32 id, u32 backPage, u32 backWidget)
{
    if (MenuPage *page = FindMenuPage(id))
    {
        page->mBackPageId = backPage;
        page->mBackWidgetId = backWidget;
    }
}

u32 ResolvePageBackTarget(const MenuPage &page, u32 &outWidget)
{
    u32 id = page.mBackPageId;
    outWidget = page.mBackWidgetId;
    MenuPage *target = FindMenuPage(id);
    while (target && !(target->mPageFlags & kBackStop) && target->mBackPageId != 0)
    {
        id = target->mBackPageId;
        outWidget = target->mBackWidgetId;
        target->mBackPageId = 0;
        target = FindMenuPage(id);
    }
    return id;
}

static void OpenBackTarget(MenuPage &target, u32 widget)
{
    if (target.mPageFlags & kEventDriven)
    {
        SendPageOpenEvent(target.GetId(), true);
        return;
    }
    OpenMenuPageByHash(target.GetId(), target.FindWidget(widget) ? widget : 0, true, false);
}

void GoBackFromPage(MenuPage &page, bool playSound)
{
    if (playSound)
    {
        PlayGUISound(GUISound::Back);
    }
    u32 widget = 0;
    MenuPage *target = FindMenuPage(ResolvePageBackTarget(page, widget));
    const bool closes = page.mPageFlags & kCloseOnBack;
    if (target)
    {
        const OpenPageRecord *record = FindOpenPageRecord(*target);
        target->mBackwards = closes && (!record || record->mClosing);
        OpenBackTarget(*target, widget);
    }
    page.mBackPageId = 0;
    if (closes)
    {
        page.mBackwards = true;
        if (!CloseMenuPageByEvent(page.GetId()))
        {
            CloseMenuPage(page.GetId());
        }
        if (target)
        {
            SetBackLink(*target, page, false);
        }
    }
}

/// Opens and closes with the page.
static bool IsChildPageOf(const MenuPage &page, const MenuPage &child)
{
    for (const u32 id : page.mChildPages)
    {
        if (id == child.GetId())
        {
            return true;
        }
    }
    return false;
}

void SetBackLink(MenuPage &page, const MenuPage &backPage, bool always)
{
    if (page.mPageFlags & kOwnBackLink)
    {
        page.mOwnBackLink = backPage.GetId();
        return;
    }
    OpenPageRecord *record = FindOpenPageRecord(page);
    const bool isNew = record && record->mCreatedFrame == gFrameTimer.mFrameCounter;
    const bool isPossible = record && FindOpenPageRecord(backPage) && !IsChildPageOf(page, backPage);
    if (!isPossible || !(always || isNew) || record->mBackLink == backPage.GetId())
    {
        return;
    }
    record->mBackLink = backPage.GetId();
    for (const u32 id : page.mChildPages)
    {
        MenuPage *child = FindMenuPage(id);
        const OpenPageRecord *childRecord = child ? FindOpenPageRecord(*child) : nullptr;
        if (childRecord && childRecord->mOpenCount == 1)
        {
            SetBackLink(*child, backPage, always);
        }
    }
}

bool IsPageWaitingForBackLink(const MenuPage &page)
{
    OpenPageRecord *record = FindOpenPageRecord(page);
    if (!record || record->mBackLink == 0)
    {
        return false;
    }
    const MenuPage *backPage = FindMenuPage(record->mBackLink);
    const OpenPageRecord *backRecord = backPage ? FindOpenPageRecord(*backPage) : nullptr;
    if (backRecord && backRecord->mOpenCount > 0)
    {
        return true;
    }
    record->mBackLink = 0;
    return false;
}

bool IsWaitingForClosingPage(const MenuPage &page)
{
    return page.mOwnBackLink != 0 && IsMenuPageClosing(page.mOwnBackLink);
}
}
