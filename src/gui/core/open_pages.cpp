#include "gui/core/open_pages.h"

#include "core/input/menu_input.h"
#include "core/time/frame_timer.h"
#include "gui/core/events.h"
#include "gui/core/gui_frame.h"
#include "gui/core/page_registry.h"
#include "gui/gui.h"

namespace Kovra
{
static constexpr u32 kMostOpenPages = 30;

// By priority, the highest first.
static OpenPageRecord sRecords[kMostOpenPages];
static u32 sRecordCount;
static MenuPage *sFocusedPage;

Span<OpenPageRecord> GetOpenPageRecords()
{
    return {sRecords, sRecordCount};
}

OpenPageRecord *FindOpenPageRecord(const MenuPage &page)
{
    for (OpenPageRecord &record : GetOpenPageRecords())
    {
        if (record.mPage == &page)
        {
            return &record;
        }
    }
    return nullptr;
}

/// Returns null if too many pages are open.
static OpenPageRecord *AddOpenPageRecord(MenuPage &page)
{
    if (sRecordCount >= kMostOpenPages)
    {
        return nullptr;
    }
    u32 place = 0;
    while (place < sRecordCount && sRecords[place].mPage->mPriority > page.mPriority)
    {
        ++place;
    }
    for (u32 i = sRecordCount++; i > place; --i)
    {
        sRecords[i] = sRecords[i - 1];
    }
    sRecords[place] = {&page, gFrameTimer.mFrameCounter};
    return &sRecords[place];
}

static void RemoveOpenPageRecord(u32 index)
{
    --sRecordCount;
    for (; index < sRecordCount; ++index)
    {
        sRecords[index] = sRecords[index + 1];
    }
}

namespace
{
/// The pages that a walk through child pages has come by: they may name each other.
struct PagePath
{
    const MenuPage &mPage;
    const PagePath *mOuter;

    bool Contains(const MenuPage &page) const { return &mPage == &page || (mOuter && mOuter->Contains(page)); }
};
}

template <class Function>
static void VisitChildPages(const MenuPage &page, const PagePath &path, Function &&function)
{
    for (const u32 id : page.mChildPages)
    {
        MenuPage *child = FindMenuPage(id);
        if (child && !path.Contains(*child))
        {
            function(*child);
        }
    }
}

static void OpenChildPages(const MenuPage &page, const PagePath *outer = nullptr)
{
    const PagePath path{page, outer};
    VisitChildPages(page,
                    path,
                    [&](MenuPage &child)
                    {
                        OpenPageRecord *record = FindOpenPageRecord(child);
                        const bool isNew = !record;
                        record = record ? record : AddOpenPageRecord(child);
                        if (!record)
                        {
                            return;
                        }
                        record->mOpenCount += isNew ? 0 : 1;
                        if (isNew || record->mClosing)
                        {
                            record->mOpenedAsChild |= isNew;
                            record->mClosing = false;
                            // Others get their open event with the next update.
                            record->mShown = child.mChildPageOnly;
                            child.mTakesFocus &= !isNew;
                            if (child.mChildPageOnly)
                            {
                                child.OpenAsChild(page);
                            }
                        }
                        OpenChildPages(child, &path);
                    });
}

static void ReleaseChildPages(const MenuPage &page, const PagePath *outer = nullptr)
{
    const PagePath path{page, outer};
    VisitChildPages(page,
                    path,
                    [&](const MenuPage &child)
                    {
                        OpenPageRecord *record = FindOpenPageRecord(child);
                        if (record && record->mOpenCount > 0)
                        {
                            --record->mOpenCount;
                        }
                        ReleaseChildPages(child, &path);
                    });
}

/// Makes pages that wait for this page to close stop waiting.
static void StopWaitingFor(const MenuPage &page)
{
    for (OpenPageRecord &record : GetOpenPageRecords())
    {
        record.mBackLink = record.mBackLink == page.GetId() ? 0 : record.mBackLink;
    }
}

/// Returns false if too many pages are open.
static bool OpenPage(MenuPage &page)
{
    OpenPageRecord *record = FindOpenPageRecord(page);
    const bool isNew = !record;
    record = record ? record : AddOpenPageRecord(page);
    if (!record)
    {
        return false;
    }
    if (record->mClosing)
    {
        // It comes back before it has gone.
        page.RunDeinitCommand();
        record = FindOpenPageRecord(page);
        if (!record)
        {
            return false; // the command has removed it
        }
        record->mClosing = false;
        record->mShown = false;
        StopWaitingFor(page);
    }
    const bool isHeldAlready = record->mOpen && record->mOpenCount > 0;
    if (isHeldAlready)
    {
        ReleaseChildPages(page); // and open them again
    }
    record->mOpenCount += isNew || isHeldAlready ? 0 : 1;
    record->mOpen = true;
    OpenChildPages(page);
    return true;
}

void SetMenuPageListedOpen(MenuPage &page, bool open)
{
    if (open)
    {
        if (FindOpenPageRecord(page) || (!page.mChildPageOnly && OpenPage(page)))
        {
            FindOpenPageRecord(page)->mShown = true;
        }
        return UpdateFocusedPage();
    }
    OpenPageRecord *record = FindOpenPageRecord(page);
    if (record && record->mOpenCount > 0)
    {
        record->mOpen = false;
        --record->mOpenCount;
        ReleaseChildPages(page);
    }
}

bool OpenMenuPage(u32 id, bool takesFocus, bool backLink)
{
    return OpenMenuPageByHash(id, 0, takesFocus, backLink);
}

static void RecordBackLink(MenuPage &page)
{
    const MenuPage *current = GetFocusedPage();
    if (current != &page)
    {
        page.mBackPageId = current ? current->GetId() : 0;
        page.mBackWidgetId = current ? current->GetFocusedWidgetId() : 0;
    }
}

bool OpenMenuPageByHash(u32 id, u32 focusWidget, bool takesFocus, bool backLink)
{
    MenuPage *page = FindMenuPage(id);
    const OpenPageRecord *record = page ? FindOpenPageRecord(*page) : nullptr;
    if (record && record->mOpen && !record->mClosing)
    {
        return true;
    }
    if (!page || page->mPageFlags & kEventDriven || (focusWidget != 0 && !page->FindWidget(focusWidget)))
    {
        return false;
    }
    if (backLink && page->IsBackAllowed())
    {
        RecordBackLink(*page);
    }
    page->mTakesFocus = takesFocus;
    page->mPendingFocusId = focusWidget;
    if (!OpenPage(*page))
    {
        return false;
    }
    page->ReapplyVisibility();
    UpdateFocusedPage();
    return true;
}

/// Also marks the pages that belong to it. `top` is the one that is being closed.
static void MarkMenuPageClosing(const MenuPage &page, const MenuPage &top, bool immediately)
{
    OpenPageRecord *own = FindOpenPageRecord(page);
    own->mClosing = true;
    own->mBackLink = 0;
    for (const u32 id : page.mChildPages)
    {
        MenuPage *child = FindMenuPage(id);
        const OpenPageRecord *record = child ? FindOpenPageRecord(*child) : nullptr;
        if (record && record->mOpenedAsChild && record->mOpenCount == 1 && !record->mClosing)
        {
            MarkMenuPageClosing(*child, top, immediately);
            child->CloseAsChild(top, immediately);
        }
    }
}

bool CloseMenuPage(u32 id, bool immediately)
{
    MenuPage *page = FindMenuPage(id);
    const OpenPageRecord *record = page ? FindOpenPageRecord(*page) : nullptr;
    if (!record || record->mClosing)
    {
        return record != nullptr;
    }
    if (page->mPageFlags & kEventDriven || !record->mOpen)
    {
        return false;
    }
    if (!record->mShown)
    {
        ForgetOpenPage(*page); // nobody has seen it yet
        return true;
    }
    if (page->IsTransitionClosing())
    {
        return false;
    }
    MarkMenuPageClosing(*page, *page, immediately);
    if (immediately)
    {
        page->CloseImmediately();
    }
    else
    {
        SendGUIEventTo(page, 0, GUIEventKind::Close);
    }
    return true;
}

bool LeadToPage(u32 id)
{
    MenuPage *from = GetFocusedPage();
    MenuPage *page = FindMenuPage(id);
    if (!from || !page || !OpenMenuPage(id, true, true))
    {
        return false;
    }
    SetBackLink(*page, *from, false);
    return CloseMenuPage(from->GetId());
}

void CloseAllMenuPages(bool immediately)
{
    u32 ids[kMostOpenPages];
    u32 count = 0;
    for (const OpenPageRecord &record : GetOpenPageRecords())
    {
        ids[count++] = record.mPage->GetId();
    }
    for (u32 i = 0; i < count; ++i)
    {
        CloseMenuPage(ids[i], immediately);
    }
}

static MenuPage *FindEventDrivenPage(u32 id)
{
    MenuPage *page = FindMenuPage(id);
    return page && page->mPageFlags & kEventDriven ? page : nullptr;
}

bool SendPageOpenEvent(u32 id, bool takesFocus)
{
    MenuPage *page = FindEventDrivenPage(id);
    SendGUIEventTo(page, 0, GUIEventKind::Open);
    if (page)
    {
        page->mTakesFocus = takesFocus;
    }
    return page != nullptr;
}

bool CloseMenuPageByEvent(u32 id)
{
    MenuPage *page = FindEventDrivenPage(id);
    SendGUIEventTo(page, 0, GUIEventKind::Close);
    return page != nullptr;
}

static OpenPageRecord *FindRecordById(u32 id)
{
    const MenuPage *page = FindMenuPage(id);
    return page ? FindOpenPageRecord(*page) : nullptr;
}

bool IsMenuPageOpen(u32 id)
{
    const OpenPageRecord *record = FindRecordById(id);
    return record && record->mOpen;
}

bool IsMenuPageClosing(u32 id)
{
    const OpenPageRecord *record = FindRecordById(id);
    return record && record->mClosing;
}

bool IsMenuPageListedOpen(u32 id)
{
    const OpenPageRecord *record = FindRecordById(id);
    return record && record->mOpen && record->mShown && record->mOpenCount > 0;
}

MenuPage *GetFocusedPage()
{
    return sFocusedPage;
}

u32 GetCurrentMenuPageName()
{
    return sFocusedPage ? sFocusedPage->GetId() : 0;
}

void SetFocusedPage(MenuPage *page)
{
    if (page == sFocusedPage)
    {
        return;
    }
    const bool takesInput = page && !sFocusedPage;
    sFocusedPage = page;
    if (page)
    {
        PublishFocusedPage(page->GetId());
    }
    if (takesInput || !page)
    {
        SetMenuInputActive(page != nullptr);
        SkipGUIInput();
    }
}

void UpdateFocusedPage()
{
    for (const OpenPageRecord &record : GetOpenPageRecords())
    {
        const MenuPage &page = *record.mPage;
        const bool takesInput = record.mOpen && record.mShown && page.mTakesFocus && !page.IsHidden();
        if (takesInput && !IsPageWaitingForBackLink(page))
        {
            return SetFocusedPage(record.mPage);
        }
    }
    SetFocusedPage(nullptr);
}

void ForgetOpenPage(MenuPage &page)
{
    OpenPageRecord *record = FindOpenPageRecord(page);
    if (!record)
    {
        return;
    }
    for (u32 openers = record->mOpenCount; openers > 0; --openers)
    {
        ReleaseChildPages(page);
    }
    RemoveOpenPageRecord(static_cast<u32>(record - sRecords));
    UpdateFocusedPage();
    page.OnForgotten();
}

void PurgeClosedPageRecords()
{
    // The pages' commands may open and close others.
    for (u32 i = 0; i < sRecordCount;)
    {
        if (sRecords[i].mOpenCount > 0)
        {
            ++i;
            continue;
        }
        ForgetOpenPage(*sRecords[i].mPage);
        i = 0;
    }
}

void ClearOpenPageList()
{
    while (sRecordCount > 0)
    {
        ForgetOpenPage(*sRecords[0].mPage);
    }
}
}
