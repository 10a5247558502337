#pragma once

// What console commands print for the GUI, read as numbers and words.

#include "core/types.h"

namespace Kovra
{
/// A sink for a command's answer (SetConsoleRedirect): keeps it as a number. False, and the number is 0, when it is
/// none. Main thread.
bool ParseDecimalReply(const char16_t *text);
u32 GetDecimalReply();

/// Moves behind the word at the cursor and the blanks after it, and returns the place.
const char16_t *SkipWord(const char16_t *&cursor);
}
