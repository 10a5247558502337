#pragma once

// The picture of the player's pointer. Where it stands: core/input/pointer.h.
//
// Main thread.

#include "core/maths/geometry.h"

namespace Kovra
{
struct PointerCursor
{
    Vector2 mHotSpot; // the point that points, in pixels from the upper left corner
    Vector2 mSize{32, 32};
    Rect mTexturePart;
    NameHash mTexture = 0; // name without its extension
};

/// The first picture of a name stays.
void RegisterCursor(NameHash name, const PointerCursor &cursor);

/// 0: none. Nothing changes for a name without a picture.
void SelectCursor(NameHash name);

/// Within a frame. Over menus, while the player uses the mouse.
void DrawCursor();

/// A step of shut-down.
void ShutdownPointerCursors();
}
