#pragma once

// Wide text is UTF-16 in char16_t, with u"..." literals. Names in it are plain ASCII.

#include "core/types.h"

namespace Kovra
{
u32 GetWideTextLength(const char16_t *text);

/// Copy at most size - 1 characters, always terminate, return the number copied. In narrow text, characters above 255
/// become '?'.
u32 CopyWideStringBounded(char16_t *destination, const char16_t *source, u32 size);
u32 WidenText(char16_t *destination, const char *source, u32 size);
u32 NarrowText(char *destination, const char16_t *source, u32 size);

/// Returns less than, equal to or more than 0 if the first text sorts before, with or after the second. Ignores the
/// case of 'A' to 'Z'.
i32 CompareWideNoCase(const char16_t *first, const char16_t *second);

/// Returns false if the pattern doesn't occur. outIndex: start of the first occurrence.
[[nodiscard]] bool FindWideSubstring(const char16_t *text, const char16_t *pattern, u32 &outIndex);

/// Space, tab and line ends.
bool IsWideSpace(char16_t c);
}
