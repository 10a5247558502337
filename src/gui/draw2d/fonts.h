#pragma once

// The font that text is drawn and measured with.
//
//     SelectFont(FindFontByHash(mFontName));
//     ... DrawText2D, MeasureTextWidth
//
// Sizes are factors: at size 1 a line is as high as its font's GetLineHeight. Widths are pixels of the picture.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class Font;
struct FontGlyph;
struct FontPage;

inline constexpr NameHash kTypeface = 0xC9966885; // the game's

/// Returns the index of a font, or -1. Fonts have names like "\fonts\arial".
i32 FindFontByHash(NameHash name);
i32 FindFontByName(const char *name);

/// Replaces the game's typeface as the default; -1 restores it. Ignores an index without a font.
void SetDefaultFont(i32 font);

/// Selects a font; the default font for -1 and for an index without a font. Returns the selected one.
i32 SelectFont(i32 font);
inline i32 ResetFont()
{
    return SelectFont(-1);
}
i32 GetCurrentFont();

/// Returns null while there is no font.
const Font *GetSelectedFont();

/// Line height at size 1.
f32 GetLineHeight();
/// Returns the extra space between two characters, mostly negative.
f32 GetKerning(char16_t left, char16_t right, f32 size);

/// A glyph of a font and its page. Both are null if there is none.
struct FoundGlyph
{
    const FontGlyph *mGlyph = nullptr;
    const FontPage *mPage = nullptr;
};

/// Returns a question mark for characters that the font lacks, except for carriage returns.
FoundGlyph FindGlyph(const Font &font, char16_t code);
f32 GetKerning(const Font &font, const FontGlyph *left, char16_t right, f32 size);
}
