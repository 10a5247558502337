#pragma once

// Reading what stands behind a name on a console line. Numbers are read by core/text/parse.h.

#include "core/types.h"

namespace Kovra
{
/// "1" or "true", "0" or "false", in any letter case and after white space, but none behind it.
template <typename Char>
[[nodiscard]] bool ParseConsoleBool(const Char *text, bool &outValue);

/// In any letter case.
bool StartsWithNoCase(const char16_t *text, const char16_t *start);

/// The text between one pair of double quotes around it, or else the whole text.
const char16_t *StripEnclosingQuotes(const char16_t *text, u32 &outLength);

enum TrimFlags : u32
{
    kTrimStart = 1,
    kTrimEnd = 2,
};

/// Drops white space in place.
void TrimWideText(char16_t *text, u32 trimFlags);
}
