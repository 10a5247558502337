#pragma once

// Reads the output of console commands as numbers and words.

#include "core/types.h"

namespace Kovra
{
/// A sink for a command's output (SetConsoleRedirect) that stores it as a number. Returns false, and stores 0, if the
/// text isn't a number. Main thread.
bool ParseDecimalReply(const char16_t *text);
u32 GetDecimalReply();

/// Moves the cursor past the current word and the blanks after it, and returns it.
const char16_t *SkipWord(const char16_t *&cursor);
}
