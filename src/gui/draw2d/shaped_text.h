#pragma once

// A text with all that measuring and drawing need of each character. Between the files of this folder.
//
// Main thread.

#include "gui/draw2d/fonts.h"
#include "gui/draw2d/text_layout.h"

namespace Kovra
{
struct ShapedGlyph
{
    FoundGlyph mFound; // nothing for signs of buttons, colour codes, a size and the ends of lines
    f32 mWidth;        // pixels
    f32 mKerning;      // in front of it, unless it begins a line
    char16_t mCode;
};

struct ShapedText
{
    const ShapedGlyph *mGlyphs;
    u32 mCount;
    u32 mLanguage;
    f32 mHyphenWidth; // 0: words get none
    const ShapedGlyph &operator[](u32 index) const { return mGlyphs[index]; }
};

/// Around the number at the beginning of a text that says how much larger it is.
inline constexpr char16_t kSizeMark = 0xE000;
inline constexpr u32 kMostSizeDigits = 9;

/// Up to `count` characters; letters with kTextCapitals. Valid until the next text is shaped.
ShapedText ShapeText(const Font &font, const char16_t *text, f32 size, u32 flags, u32 count = ~0u);

/// The line that begins at this character.
TextLine FitShapedLine(const ShapedText &text, u32 first, f32 width);
}
