#pragma once

#include "core/types.h"

namespace Kovra
{
/// Copies at most size - 1 characters, always terminates, returns the number copied.
u32 CopyStringBounded(char *destination, const char *source, u32 size);

/// A copy on the heap, for FreeHeap. Null for null, and when there is no memory.
[[nodiscard]] char *DuplicateString(const char *text);

/// Leaves only what stands behind the last '/' or '\'. False when the text has neither.
bool StripPathToFileName(char *path);
}
