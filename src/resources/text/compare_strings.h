#pragma once

namespace Kovra
{
/// Returns -1, 0 or 1 if the first text sorts before, equal to or after the second. Null counts as an empty text.
int CompareStrings(const char *first, const char *second, bool ignoreCase);
}
