#pragma once

namespace Kovra
{
/// -1, 0 or 1, as the first text stands before, with or after the second. Null is an empty text.
int CompareStrings(const char *first, const char *second, bool ignoreCase);
}
