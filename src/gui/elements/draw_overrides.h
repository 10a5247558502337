#pragma once

// The values that an element is drawn with: its own, changed by its properties and then by the animations of the
// element and of all its parents. An element fills the values, calls its function, and draws from them.

#include "gui/elements/gui_element.h"
#include "gui/elements/text_style.h"

namespace Kovra
{
/// Packs a colour into one byte per channel, as quads and glyphs take it.
u32 PackColourARGB(const Vector4 &colour);

/// Values of texts and status texts. Status texts ignore those that they don't have.
struct TextDrawValues
{
    Rect mRect;
    Rect *mClipRect = nullptr; // moves along with properties
    u32 mColour = ~0u;         // ARGB
    u32 mBlendMode = 1;
    f32 mSize = 1;
    f32 mSizeScale = 1; // from the sizes of data to mSize
    Vector2 mOffset;
    u32 mTextFlags = 0;
    const char16_t *mText = nullptr;
    NameHash mTextCategory = 0; // for text keys without one
    i32 mFont = -1;
    f32 mTickerSpeed = 0;
    TextStyle *mStyle = nullptr; // changed in place
};

void ApplyTextOverrides(GUIElement &element, u32 drawMask, TextDrawValues &values);
void ApplyStatusTextOverrides(GUIElement &element, u32 drawMask, TextDrawValues &values);

struct ImageDrawValues
{
    Vector2 mPosition;
    Vector2 mSize;
    Vector4 mColour{1, 1, 1, 1};
    u32 mCornerColours[4] = {~0u, ~0u, ~0u, ~0u}; // ARGB
    u32 mBlendMode = 1;
    i32 mTexture = -1;
    bool mHasOwnTexture = false; // a property has set mTexture: it replaces a tile
    Rect mTextureRect;
    Rect mSecondTextureRect;
    f32 mCrossFade = 0; // how much of the second
    f32 mAngle = 0;     // radians
};

void ApplyImageOverrides(GUIElement &element, u32 drawMask, ImageDrawValues &values);
}
