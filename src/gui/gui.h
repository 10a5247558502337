#pragma once

// The GUI: pages of widgets and elements that data describes. Data names console commands and variables; game code
// opens pages by the hash of their name, and asks the player through message boxes.
//
//     InitialiseGUI();      // start-up, after the console and the input devices
//     ... each frame: UpdateGUI(); then within the frame's drawing: DrawGUIOverlay();
//     ShutdownGUI();
//
// Pages are in core/open_pages.h, message boxes in core/message_box.h, what new classes build on in core/gui_object.h.
//
// Main thread.

#include "gui/core/open_pages.h"
#include "gui/core/page_registry.h"

namespace Kovra
{
void InitialiseGUI();
void ShutdownGUI();

/// Closes and removes all that data has brought.
void ResetGUIState();

/// Once a frame, and while loading. Runs in real time.
void UpdateGUI();

/// The pages of the frame with all that lies over them: src/gui/draw2d. The texture is that of modal pages.
void DrawGUIOverlay(bool intoTexture = false);

/// The widget that the player types into, 0 for none. There is one at a time; its EndEdit is called when he has done.
void SetEditedWidget(u32 id);
u32 GetEditedWidget();
/// Ends the typing, if there is any.
void EndTextEdit(bool accepted);

/// The next update takes no input: because a camera moves, or because the menu has just begun to take it.
void SkipGUIInput();

/// This frame's input, one of GUIInputFlags at most.
u32 GetGUIInputFlags();

/// Only one page may have its buttons pressed in a frame. False: another page was first.
bool ClaimButtonPress(const MenuPage &page);

/// HUD elements by their places in two tables of names, of pages and of elements.
void SetHUDElementNames(Span<const NameHash> pages, Span<const NameHash> elements);
/// Found once and then kept, also when there is none. onlyIfOpen: doesn't look while the page is closed. refresh: looks
/// again.
GUIObject *GetCachedHUDElement(u32 element, u32 page, bool onlyIfOpen = false, bool refresh = false);
void ClearHUDElementCache();

/// There is the texture "/GUIMenu_Output.bmp" for modal pages; else they are drawn on the screen.
bool HasGUIOutputTexture();
}
