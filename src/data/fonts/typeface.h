#pragma once

// The game's one typeface: a calm sans serif of round forms, whose straight strokes widen a little at their ends.

#include "data/fonts/pen.h"

namespace Kovra
{
inline constexpr f32 kCapitalHeight = 700;
inline constexpr f32 kSmallHeight = 500; // of letters like x

struct Letter
{
    char16_t mCode;
    f32 mAdvance; // from its beginning to that of the next
    PenDrawing mDrawing;
};

/// All letters in the order of their codes.
std::vector<Letter> DrawTypeface();

struct KerningPair
{
    char16_t mLeft;
    char16_t mRight;
    i16 mOffset; // negative: closer
};
/// In the order of the letters.
std::vector<KerningPair> GetKerningPairs(const std::vector<Letter> &letters);
}
