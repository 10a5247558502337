#pragma once

// Wide text is UTF-16 in char16_t, with u"..." literals. Names in it are plain ASCII.

#include "core/types.h"

namespace Kovra
{
u32 GetWideTextLength(const char16_t *text);

/// Copy at most size - 1 characters, always terminate, return the number copied. In narrow text a character above 255
/// becomes '?'.
u32 CopyWideStringBounded(char16_t *destination, const char16_t *source, u32 size);
u32 WidenText(char16_t *destination, const char *source, u32 size);
u32 NarrowText(char *destination, const char16_t *source, u32 size);

/// Below, equal to or above 0, as the first text stands before, with or after the second. 'A' to 'Z' count as 'a' to
/// 'z'.
i32 CompareWideNoCase(const char16_t *first, const char16_t *second);

/// False when the pattern does not occur. outIndex: where it first begins.
[[nodiscard]] bool FindWideSubstring(const char16_t *text, const char16_t *pattern, u32 &outIndex);

/// Blank, tab and line ends.
bool IsWideSpace(char16_t c);
}
