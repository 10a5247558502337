#pragma once

// Where a line of text may end, by language (resources/text/languages.h). Any thread.

#include "core/types.h"

namespace Kovra
{
/// False for Japanese, Chinese and Korean: their words have no blanks between them, and a cut word gets no hyphen.
bool LanguageUsesSpaces(u32 language);

/// Whether the next line may begin with `next`.
bool CanBreakAfter(u32 language, char16_t character, char16_t next);
}
