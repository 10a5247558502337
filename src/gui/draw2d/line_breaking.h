#pragma once

// Where a line of text may end, by language (resources/text/languages.h). Any thread.

#include "core/types.h"

namespace Kovra
{
/// Returns false for Japanese, Chinese and Korean: their words have no spaces between them, and a broken word gets no
/// hyphen.
bool LanguageUsesSpaces(u32 language);

/// Returns whether the next line may begin with `next`.
bool CanBreakAfter(u32 language, char16_t character, char16_t next);
}
