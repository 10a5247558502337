#pragma once

// Strict number parsing: the whole text must be a number. White space may precede it; after it, any text may follow
// behind white space. The result is written only on success.

#include "core/types.h"

namespace Kovra
{
/// Decimal without leading zeros, or hexadecimal after 0x. Numbers that are too large wrap around.
template <typename Char>
[[nodiscard]] bool ParseInt(const Char *text, i32 &outValue, bool hexadecimal = false);

/// Digits with an optional point and f; no exponent.
template <typename Char>
[[nodiscard]] bool ParseFloat(const Char *text, f32 &outValue);
}
