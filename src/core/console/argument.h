#pragma once

// Parses the argument of a console line. For numbers see core/text/parse.h.

#include "core/types.h"

namespace Kovra
{
/// Accepts "1", "true", "0" and "false" in any letter case. White space may precede them but not follow.
template <typename Char>
[[nodiscard]] bool ParseConsoleBool(const Char *text, bool &outValue);

/// Ignores letter case.
bool StartsWithNoCase(const char16_t *text, const char16_t *start);

/// Returns the text between a pair of double quotes that encloses it, otherwise the whole text.
const char16_t *StripEnclosingQuotes(const char16_t *text, u32 &outLength);

enum TrimFlags : u32
{
    kTrimStart = 1,
    kTrimEnd = 2,
};

/// Removes white space in place.
void TrimWideText(char16_t *text, u32 trimFlags);
}
