#pragma once

// Pages on the screen, and on their way to it or from it. The one with the highest priority lies on top; of equal ones
// the page that was opened last. The topmost page that takes the focus gets the player's input.
//
// Main thread.

#include "gui/core/menu_page.h"

namespace Kovra
{
struct OpenPageRecord
{
    MenuPage *mPage = nullptr;
    u32 mCreatedFrame = 0;
    u32 mLastUpdateFrame = ~0u;
    u32 mOpenCount = 1;          // openers that hold it; at 0 the record goes after the next drawing
    u32 mBackLink = 0;           // id of a page: this one waits until it has gone
    bool mOpen = false;          // by itself
    bool mOpenedAsChild = false; // by another page
    bool mShown = false;         // has got its open event, and is updated and drawn since
    bool mUpdated = false;       // at least once
    bool mClosing = false;
};

/// Valid until a page opens or goes.
Span<OpenPageRecord> GetOpenPageRecords();
/// Null when the page isn't open.
OpenPageRecord *FindOpenPageRecord(const MenuPage &page);

// By id of the page.

/// Opens it, unless it is open already. backLink: going back from it returns to the page that has the focus now, if the
/// page allows going back. False when there is no such page, when it is event-driven and when 30 others are open.
bool OpenMenuPage(u32 id, bool takesFocus = true, bool backLink = false);
/// The same with the widget that gets the focus, which must be on the page.
bool OpenMenuPageByHash(u32 id, u32 focusWidget, bool takesFocus, bool backLink);
bool CloseMenuPage(u32 id, bool immediately = false);
void CloseAllMenuPages(bool immediately = false);

/// From the page that has the focus to another, as a button does it: the first one closes, and one can come back.
bool LeadToPage(u32 id);

/// Event-driven pages open and close by these.
bool SendPageOpenEvent(u32 id, bool takesFocus);
bool CloseMenuPageByEvent(u32 id);

bool IsMenuPageOpen(u32 id);
bool IsMenuPageClosing(u32 id);
/// Opened and not yet closed.
bool IsMenuPageListedOpen(u32 id);

/// The page that takes the player's input, or null and 0.
MenuPage *GetFocusedPage();
u32 GetCurrentMenuPageName();
/// Null: none.
void SetFocusedPage(MenuPage *page);
/// Finds out which one it is.
void UpdateFocusedPage();

/// Going back: from the page to the one that it was opened from.
void GoBackFromPage(MenuPage &page, bool playSound = true);
void SetPageBackTarget(u32 id, u32 backPage, u32 backWidget = 0);
/// The page that `page` returns to; those that are no stop are passed over. 0: none.
u32 ResolvePageBackTarget(const MenuPage &page, u32 &outWidget);
/// `page` waits for `backPage` to close. Without `always` only if it was opened in this frame.
void SetBackLink(MenuPage &page, const MenuPage &backPage, bool always);
bool IsPageWaitingForBackLink(const MenuPage &page);
/// Its own link's page is still closing: buttons don't act meanwhile.
bool IsWaitingForClosingPage(const MenuPage &page);

/// Removes records without openers. After drawing.
void PurgeClosedPageRecords();
void ClearOpenPageList();

// For pages and their registry.
void SetMenuPageListedOpen(MenuPage &page, bool open);
/// At once, with its deinit command.
void ForgetOpenPage(MenuPage &page);

/// Once a frame, with its input flags.
void UpdateOpenPages(u32 inputFlags);

// Drawing

/// The page that is drawn into the GUI's texture, or null.
MenuPage *FindActiveModalPage();
bool IsPageDrawable(const MenuPage &page);
/// From the lowest to the topmost. intoTexture: the modal ones, else all others. Without a texture all are drawn on the
/// screen. True when a page wants black bars at the picture's edges.
bool DrawOpenPages(bool intoTexture);
/// Pages up to priority 70.
void SetHUDPagesShown(bool shown);
}
