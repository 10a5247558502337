#pragma once

// Pages are laid out on a virtual screen 720 units high or 1280 wide, and scaled to the picture.

#include "gui/gui_types.h"

namespace Kovra
{
class MenuPage;

/// For a picture of this size, in pixels.
void SetVirtualScreen(f32 width, f32 height);

/// Pixels for each unit.
Vector2 GetScreenScale();
/// Of the picture, in pixels.
Vector2 GetScreenSize();

/// Lays the page out where its flags want it.
void FitPageToScreen(MenuPage &page);

/// After the picture has changed its size: all open pages.
void RefreshGuiPageLayout();
}
