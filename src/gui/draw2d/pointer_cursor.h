#pragma once

// The picture of the player's pointer. For its position see core/input/pointer.h.
//
// Main thread.

#include "core/maths/geometry.h"

namespace Kovra
{
struct PointerCursor
{
    Vector2 mHotSpot; // pixels from the upper left corner
    Vector2 mSize{32, 32};
    Rect mTexturePart;
    NameHash mTexture = 0; // name without its extension
};

/// Ignores a name that is already registered.
void RegisterCursor(NameHash name, const PointerCursor &cursor);

/// 0 selects none. Ignores a name without a picture.
void SelectCursor(NameHash name);

/// Draws the pointer over menus while the player uses the mouse. Call it within a frame.
void DrawCursor();

/// A step of shut-down.
void ShutdownPointerCursors();
}
