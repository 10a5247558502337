#pragma once

// Pages that are open, opening or closing. The one with the highest priority lies on top, the last opened one among
// equals. The topmost page that takes the focus gets the player's input.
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
    u32 mOpenCount = 1;          // openers that hold it; at 0 the record is removed after the next drawing
    u32 mBackLink = 0;           // id of a page: this one waits until that has closed
    bool mOpen = false;          // by itself
    bool mOpenedAsChild = false; // by another page
    bool mShown = false;         // has received its open event; updated and drawn from then on
    bool mUpdated = false;       // at least once
    bool mClosing = false;
};

/// Valid until a page opens or is removed.
Span<OpenPageRecord> GetOpenPageRecords();
/// Returns null if the page isn't open.
OpenPageRecord *FindOpenPageRecord(const MenuPage &page);

// These take the id of a page.

/// Opens a page, unless it is open already. backLink: going back from it returns to the page that has the focus now, if
/// the page allows going back. Returns false if there is no such page, if it is event-driven, or if 30 others are open.
bool OpenMenuPage(u32 id, bool takesFocus = true, bool backLink = false);
/// Also takes the widget that gets the focus, which must be on the page.
bool OpenMenuPageByHash(u32 id, u32 focusWidget, bool takesFocus, bool backLink);
bool CloseMenuPage(u32 id, bool immediately = false);
void CloseAllMenuPages(bool immediately = false);

/// Replaces the focused page by another, as a button does: closes it and lets the player go back to it.
bool LeadToPage(u32 id);

/// Open and close event-driven pages.
bool SendPageOpenEvent(u32 id, bool takesFocus);
bool CloseMenuPageByEvent(u32 id);

bool IsMenuPageOpen(u32 id);
bool IsMenuPageClosing(u32 id);
/// Returns true for a page that was shown and is not being closed.
bool IsMenuPageListedOpen(u32 id);

/// Return the page that takes the player's input, or null and 0.
MenuPage *GetFocusedPage();
u32 GetCurrentMenuPageName();
/// Null clears the focus.
void SetFocusedPage(MenuPage *page);
/// Gives the focus to the topmost page that takes it.
void UpdateFocusedPage();

/// Goes back from the page to the one that it was opened from.
void GoBackFromPage(MenuPage &page, bool playSound = true);
void SetPageBackTarget(u32 id, u32 backPage, u32 backWidget = 0);
/// Returns the id of the page to which going back from `page` leads, skipping pages without kBackStop; 0 for none.
u32 ResolvePageBackTarget(const MenuPage &page, u32 &outWidget);
/// Makes `page` wait for `backPage` to close. Without `always`, only if `page` was opened in this frame.
void SetBackLink(MenuPage &page, const MenuPage &backPage, bool always);
bool IsPageWaitingForBackLink(const MenuPage &page);
/// Returns true while the page of its own back link is still closing. Buttons don't act meanwhile.
bool IsWaitingForClosingPage(const MenuPage &page);

/// Removes records without openers. Call it after drawing.
void PurgeClosedPageRecords();
void ClearOpenPageList();

// For pages and their registry.
void SetMenuPageListedOpen(MenuPage &page, bool open);
/// Removes the page from the list at once and runs its deinit command.
void ForgetOpenPage(MenuPage &page);

/// Call it once a frame, with the frame's input flags.
void UpdateOpenPages(u32 inputFlags);

// Drawing

/// The page that is drawn into the GUI's texture, or null.
MenuPage *FindActiveModalPage();
bool IsPageDrawable(const MenuPage &page);
/// Draws the pages from the lowest to the topmost. intoTexture: the modal ones, else all others. If there is no
/// texture, all are drawn on the screen. Returns true if a page wants black bars at the picture's edges.
bool DrawOpenPages(bool intoTexture);
/// Shows or hides the pages up to priority 70.
void SetHUDPagesShown(bool shown);
}
