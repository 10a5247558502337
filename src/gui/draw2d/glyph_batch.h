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

/// Sets the blend mode of text. Returns the previous one.
BlendMode SetBlendMode2D(BlendMode mode);

/// Sets the style of texts in distance field fonts for the lifetime of this object. Scopes nest.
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

    /// Draws a glyph. x, y: upper left corner of its line. Returns false if it lies outside.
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
