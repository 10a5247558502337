#pragma once

// Single glyphs, and the states that all text is drawn with. Whole texts: text_layout.h.
//
// Main thread, within a frame.

#include "core/maths/geometry.h"
#include "gui/draw2d/fonts.h"
#include "render/draw2d/batch2d.h"

namespace Kovra
{
struct TextStyle;

/// The blend mode of text from now on. Returns the one before.
BlendMode SetBlendMode2D(BlendMode mode);

/// Texts in fonts that store distances are drawn in this style while it lives. Scopes nest.
class TextStyleScope
{
public:
    explicit TextStyleScope(const TextStyle &style);
    ~TextStyleScope();
    TextStyleScope(const TextStyleScope &) = delete;
    TextStyleScope &operator=(const TextStyleScope &) = delete;

private:
    DistanceFieldStyle mBefore;
};

enum class TextShadow : u8
{
    None,
    Light,
    Dark,
};

/// Draws glyphs of one font in one size.
class GlyphPen
{
public:
    /// clip: in pixels; nothing is drawn beyond it.
    GlyphPen(const Font &font, f32 size, const Rect &clip, TextShadow shadow = TextShadow::None);

    /// At the upper left corner of its line. False when it lies outside.
    bool DrawGlyphQuad(const FoundGlyph &glyph, f32 x, f32 y, u32 colour);

private:
    void AddGlyphQuad(const Rect &place, const Rect &texture, u32 colour);
    void SelectPage(const FontPage &page);

    const Font &mFont;
    f32 mSize;
    f32 mHeight;
    Rect mClip;
    TextShadow mShadow;
    const FontPage *mPage = nullptr;
    DrawState2D mState;
    f32 mScaleX; // from pixels to clip space
    f32 mScaleY;
};
}
