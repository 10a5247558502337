#pragma once

// Strict numbers: the whole text must be one. White space may stand before it, and anything after white space behind
// it. The result is written only on success.

#include "core/types.h"

namespace Kovra
{
/// Decimal without leading zeros, or hexadecimal after 0x. Too large a number wraps round.
template <typename Char>
[[nodiscard]] bool ParseInt(const Char *text, i32 &outValue, bool hexadecimal = false);

/// Digits with an optional point and f; no exponent.
template <typename Char>
[[nodiscard]] bool ParseFloat(const Char *text, f32 &outValue);
}
