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

/// Fonts are named "\fonts\arial". -1 when there is none.
i32 FindFontByHash(NameHash name);
i32 FindFontByName(const char *name);

/// Instead of the game's typeface; -1 goes back to that. A place without a font changes nothing.
void SetDefaultFont(i32 font);

/// Takes the default font for -1 and for a place without a font. Returns the one that is current then.
i32 SelectFont(i32 font);
inline i32 ResetFont()
{
    return SelectFont(-1);
}
i32 GetCurrentFont();

/// Null while there is no font.
const Font *GetSelectedFont();

/// At size 1.
f32 GetLineHeight();
/// How much farther apart the two stand than others; most often closer.
f32 GetKerning(char16_t left, char16_t right, f32 size);

/// A character of a font with the page that it stands on; without both when there is none.
struct FoundGlyph
{
    const FontGlyph *mGlyph = nullptr;
    const FontPage *mPage = nullptr;
};

/// What the font lacks becomes a question mark, but for carriage returns.
FoundGlyph FindGlyph(const Font &font, char16_t code);
f32 GetKerning(const Font &font, const FontGlyph *left, char16_t right, f32 size);
}
