#pragma once

// How the GUI is drawn in a frame: its pages on the screen or on a surface in the world, and what lies over them.
// DrawGUIOverlay is declared in gui/gui.h.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// A step of start-up, after the GUI and the renderer, and one of shut-down.
void Start2dOverlay();
void Shutdown2dOverlay();

/// Functions of other subsystems for drawing the pages. Their owners set them; null ones are skipped.
struct OverlayHooks
{
    void (*mShowFilms)() = nullptr; // updates the textures of movies, and draws subtitles
    bool (*mIsPauseMenuShown)() = nullptr;
    bool (*mIsHUDHidden)() = nullptr; // by menus through which the world is seen
};
extern OverlayHooks gOverlayHooks;

/// A pass: modal pages are drawn into the texture that a surface in the world shows.
void GuiTexturePass();
void GuiDrawPass();

/// For menus that are projected onto the world: moves their pointer to where the player points. Returns false if the
/// player doesn't point at any.
bool PickProjectedGui();

/// needsActive: returns false until the page has received its open event.
bool IsMenuPageShown(NameHash page, bool failsIfClosing, bool needsActive);
/// Returns whether one of the four pages that cover the world, besides the pause menu, is shown.
bool IsInGameMenuPageShown(bool failsIfClosing, bool needsActive);

/// Draws only the menus, in place of all passes, if there is no world.
void DrawMenusAlone();
/// Draws only the menus if one covers the world. Returns false, without drawing, if none does.
bool DrawMenuFrame();
}
