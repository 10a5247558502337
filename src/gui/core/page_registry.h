#pragma once

// All pages that were loaded, found by id: the hash of their name. Opening and closing is in open_pages.h.
//
// A removed page can't be found any more, but is only deleted at the end of UpdateGUI, so that the commands it runs may
// remove it. Hold ids across frames, never pointers.
//
// Main thread.

#include "gui/core/menu_page.h"

namespace Kovra
{
struct ChunkHeader;

/// Takes ownership and replaces a page of the same name. Returns false, without taking ownership, if there are already
/// 160 pages.
bool RegisterMenuPage(MenuPage *page);

/// Creates a page from code, with a default name if `name` is null. Returns null if the registry is full.
MenuPage *CreateMenuPage(const char *name, const Rect &designRect);

/// Returns null if there is no such page, as for 0.
MenuPage *FindMenuPage(u32 id);
Span<MenuPage *const> GetMenuPages();

/// Returns false if there is no such page.
bool ReleaseMenuPage(u32 id);
void DestroyAllMenuPages();

/// Deletes removed pages and the objects that were passed to DeleteAfterUpdate.
void DeleteReleasedObjects();

/// Searches all pages. Returns the page with this id, or the first object below one.
GUIObject *FindGUIObject(u32 id);

/// Returns whether any object has this id, including objects that are on no page.
bool IsObjectIdTaken(u32 id);
/// Called by objects when their id changes. 0 means none.
void CountObjectIds(u32 oldId, u32 newId);

// Widgets by id, to find them without searching their page. Maintained by GUIWidget and MenuPage.
void EnterFocusMap(GUIWidget &widget);
void LeaveFocusMap(const GUIObject &widget);
GUIWidget *FindInFocusMap(u32 id);

// Pages in files. A page that can't be read completely is left out, with a line on the console.
void WritePageChunk(Stream &stream, const MenuPage &page);
bool ReadPageChunk(const ChunkHeader &header, Stream &stream);
}
