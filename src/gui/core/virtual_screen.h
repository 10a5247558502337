#pragma once

// Pages are laid out on a virtual screen 720 units high or 1280 wide, and scaled to the picture.

#include "gui/gui_types.h"

namespace Kovra
{
class MenuPage;

/// Fits the virtual screen to a picture of this size, in pixels.
void SetVirtualScreen(f32 width, f32 height);

/// Pixels per unit of the virtual screen.
Vector2 GetScreenScale();
/// Size of the picture, in pixels.
Vector2 GetScreenSize();

/// Lays the page out as its flags ask.
void FitPageToScreen(MenuPage &page);

/// Lays out all open pages again. Call it after the size of the picture has changed.
void RefreshGuiPageLayout();
}
