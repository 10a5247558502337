#pragma once

#include "core/types.h"

namespace Kovra
{
/// Returns the next character of UTF-8 text, and moves `text` behind it. Returns 0 at the end, U+FFFD for a broken
/// character.
u32 TakeUtf8Character(const char *&text);

/// Copies at most size - 1 characters, and always terminates. Leaves out characters above U+FFFF.
void WidenUtf8(char16_t *destination, const char *source, u32 size);
}
