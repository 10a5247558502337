#pragma once

// The GUI: pages of widgets and elements that data describes. Data names console commands and variables; game code
// opens pages by the hash of their name, and asks the player through message boxes.
//
//     InitialiseGUI();      // start-up, after the console and the input devices
//     ... each frame: UpdateGUI(); then within the frame's drawing: DrawGUIOverlay();
//     ShutdownGUI();
//
// Pages are in core/open_pages.h, message boxes in core/message_box.h, the base of new classes is in core/gui_object.h.
//
// Main thread.

#include "gui/core/open_pages.h"
#include "gui/core/page_registry.h"

namespace Kovra
{
void InitialiseGUI();
void ShutdownGUI();

/// Closes and removes everything that was loaded from data.
void ResetGUIState();

/// Call it once a frame, also while loading. Runs in real time.
void UpdateGUI();

/// Draws the pages and everything that lies over them, see src/gui/draw2d. intoTexture: draws the modal pages into
/// their texture.
void DrawGUIOverlay(bool intoTexture = false);

/// Sets the widget that the player types into, 0 for none. There is one at a time; its EndEdit is called when the
/// player has finished.
void SetEditedWidget(u32 id);
u32 GetEditedWidget();
/// Ends the typing, if there is any.
void EndTextEdit(bool accepted);

/// Makes the next update ignore input: because a camera moves, or because the menu has just begun to take input.
void SkipGUIInput();

/// This frame's input, one of GUIInputFlags at most.
u32 GetGUIInputFlags();

/// Only one page may have its buttons pressed in a frame. Returns false if another page was first.
bool ClaimButtonPress(const MenuPage &page);

/// Sets the name tables of pages and elements whose indices GetCachedHUDElement takes.
void SetHUDElementNames(Span<const NameHash> pages, Span<const NameHash> elements);
/// Finds a HUD element and caches the result, even if there is none. onlyIfOpen: doesn't search while the page is
/// closed. refresh: searches again.
GUIObject *GetCachedHUDElement(u32 element, u32 page, bool onlyIfOpen = false, bool refresh = false);
void ClearHUDElementCache();

/// Returns whether the texture "/GUIMenu_Output.bmp" for modal pages exists. Without it they are drawn on the screen.
bool HasGUIOutputTexture();
}
