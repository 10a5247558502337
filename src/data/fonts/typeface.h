#pragma once

// The game's only typeface: a calm, round sans serif, whose straight strokes widen slightly at their ends.

#include "data/fonts/pen.h"

#include <string_view>

namespace Kovra
{
inline constexpr f32 kCapitalHeight = 700;
inline constexpr f32 kSmallHeight = 500; // of letters like x

struct Letter
{
    char16_t mCode;
    f32 mAdvance; // distance to the start of the next letter
    PenDrawing mDrawing;
};

/// Returns all letters sorted by code.
std::vector<Letter> DrawTypeface();

/// Cyrillic and Greek letters that look like others of the typeface, which stand at the same places of mShapes.
struct SharedLetters
{
    std::u16string_view mCodes;
    std::u16string_view mShapes;
};
Span<const SharedLetters> GetSharedLetters();

struct KerningPair
{
    char16_t mLeft;
    char16_t mRight;
    i16 mOffset; // negative: closer
};
/// Sorted like the letters.
std::vector<KerningPair> GetKerningPairs(const std::vector<Letter> &letters);
}
