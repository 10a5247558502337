#pragma once

#include "core/types.h"

namespace Kovra
{
/// Copies at most size - 1 characters, always terminates, returns the number copied.
u32 CopyStringBounded(char *destination, const char *source, u32 size);

/// Returns a copy on the heap, for FreeHeap. Returns null for null and if out of memory.
[[nodiscard]] char *DuplicateString(const char *text);

/// Removes everything up to the last '/' or '\'. Returns false if the text has neither.
bool StripPathToFileName(char *path);
}
