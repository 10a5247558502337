#pragma once

// A text with everything that measuring and drawing need for each character. Private to this folder.
//
// Main thread.

#include "gui/draw2d/fonts.h"
#include "gui/draw2d/text_layout.h"

namespace Kovra
{
struct ShapedGlyph
{
    FoundGlyph mFound; // empty for button signs, colour codes, a size and the ends of lines
    f32 mWidth;        // pixels
    f32 mKerning;      // in front of it, unless it begins a line
    char16_t mCode;
};

struct ShapedText
{
    const ShapedGlyph *mGlyphs;
    u32 mCount;
    u32 mLanguage;
    f32 mHyphenWidth; // 0: no hyphens
    const ShapedGlyph &operator[](u32 index) const { return mGlyphs[index]; }
};

/// Encloses the size factor at the beginning of a text.
inline constexpr char16_t kSizeMark = 0xE000;
inline constexpr u32 kMostSizeDigits = 9;

/// Shapes up to `count` characters, a to z as capitals with kTextCapitals. Valid until the next text is shaped.
ShapedText ShapeText(const Font &font, const char16_t *text, f32 size, u32 flags, u32 count = ~0u);

/// Returns the line that begins at this character.
TextLine FitShapedLine(const ShapedText &text, u32 first, f32 width);
}
