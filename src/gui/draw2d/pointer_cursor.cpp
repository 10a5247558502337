/*
 * Keeps a table of cursor pictures by name and draws the selected one at the pointer. A cursor has
 * to be registered before it can be selected; DrawCursor then decides in each call whether it is
 * wanted, from the focused page, the input device and the texture.
 */
#include "gui/draw2d/pointer_cursor.h"

#include "core/containers/hash_table.h"
#include "core/input/devices.h"
#include "core/input/pointer.h"
#include "gui/core/open_pages.h"
#include "gui/draw2d/overlay_quad.h"

#include <cmath>

namespace Kovra
{
static HashTable<PointerCursor> sCursors;
static NameHash sSelected = 0;

void RegisterCursor(NameHash name, const PointerCursor &cursor)
{
    sCursors.InsertHashEntry(name, cursor);
}

void SelectCursor(NameHash name)
{
    // An unregistered name leaves the previous selection in place.
    if (name == 0 || sCursors.FindHashEntry(name))
    {
        sSelected = name;
    }
}

void DrawCursor()
{
    const PointerCursor *cursor = sCursors.FindHashEntry(sSelected);
    const MenuPage *page = GetFocusedPage();
    const bool hasUse = page && page->GetFocusedWidgetId() != 0; // not on loading screens
    // The texture is looked up at each draw, so a cursor may be registered before its texture
    // exists and is skipped until then.
    if (!cursor || !hasUse || IsPadInUse() || GetTextureIndex(cursor->mTexture) == kNoTexture)
    {
        return;
    }
    const PictureSize size = GetPictureSize();
    const PointerState &pointer = GetPointer();
    OverlayQuad quad{.mTexture = GetTextureIndex(cursor->mTexture)};
    // Rounded to whole pixels, so that the picture isn't blurred between them.
    SetOverlayQuadRect(quad,
                       std::round(size.mWidth * pointer.mX) - cursor->mHotSpot.x,
                       std::round(size.mHeight * pointer.mY) - cursor->mHotSpot.y,
                       cursor->mSize.x,
                       cursor->mSize.y);
    const Rect &part = cursor->mTexturePart;
    SetOverlayQuadUV(quad, part.mMin.x, part.mMin.y, part.mMax.x - part.mMin.x, part.mMax.y - part.mMin.y);
    SubmitOverlayQuad(quad);
}

void ShutdownPointerCursors()
{
    sCursors.DestroyHashTable();
    sSelected = 0;
}
}
