#pragma once

// How the GUI comes into a frame: its pages on the screen or on a surface in the world, and what lies over them.
// DrawGUIOverlay stands in gui/gui.h.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// A step of start-up, after the GUI and the renderer, and one of shut-down.
void Start2dOverlay();
void Shutdown2dOverlay();

/// What others draw with the pages. Their owners set them; missing ones are skipped.
struct OverlayHooks
{
    void (*mShowFilms)() = nullptr; // brings their next pictures to their textures, and draws subtitles
    bool (*mIsPauseMenuShown)() = nullptr;
    bool (*mIsHUDHidden)() = nullptr; // by menus through which the world is seen
};
extern OverlayHooks gOverlayHooks;

/// A pass: modal pages are drawn into the texture that a surface in the world shows.
void GuiTexturePass();
void GuiDrawPass();

/// For menus that a projector throws onto the world: brings their pointer to where the player points. False when he
/// doesn't point at any.
bool PickProjectedGui();

/// needsActive: not before the page has been told that it is open.
bool IsMenuPageShown(NameHash page, bool failsIfClosing, bool needsActive);
/// One of the four pages besides the pause that cover the world.
bool IsInGameMenuPageShown(bool failsIfClosing, bool needsActive);

/// Instead of all passes, where there is no world.
void DrawMenusAlone();
/// The same, while a menu covers the world. False: it doesn't, and nothing was drawn.
bool DrawMenuFrame();
}
