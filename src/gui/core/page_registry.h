#pragma once

// All pages that data has brought, found by id: the hash of their name. Opening and closing is in open_pages.h.
//
// A page that goes is out of everybody's sight at once and deleted at the end of UpdateGUI, so that the commands it
// runs may remove it. Hold ids across frames, never pointers.
//
// Main thread.

#include "gui/core/menu_page.h"

namespace Kovra
{
struct ChunkHeader;

/// Takes the page over; one with the same name goes. False, and the page is the caller's, when 160 others are there.
bool RegisterMenuPage(MenuPage *page);

/// A page made by code, with a default name if it has none. Null when the registry is full.
MenuPage *CreateMenuPage(const char *name, const Rect &designRect);

/// Null when there is none, as for 0.
MenuPage *FindMenuPage(u32 id);
Span<MenuPage *const> GetMenuPages();

/// False when there is no such page.
bool ReleaseMenuPage(u32 id);
void DestroyAllMenuPages();

/// Pages that have gone, and what DeleteAfterUpdate got.
void DeleteReleasedObjects();

/// Of any page: the page itself, or the first object below one.
GUIObject *FindGUIObject(u32 id);

/// Whether any object has it, also one that is on no page.
bool IsObjectIdTaken(u32 id);
/// For objects, whenever theirs changes. 0 is none.
void CountObjectIds(u32 oldId, u32 newId);

// Widgets by id, which finds them without a walk through their page. Kept by GUIWidget and MenuPage.
void EnterFocusMap(GUIWidget &widget);
void LeaveFocusMap(const GUIObject &widget);
GUIWidget *FindInFocusMap(u32 id);

// Pages as they stand in files. One that can't be read whole is left out, with a line on the console.
void WritePageChunk(Stream &stream, const MenuPage &page);
bool ReadPageChunk(const ChunkHeader &header, Stream &stream);
}
