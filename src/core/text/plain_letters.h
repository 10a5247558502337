#pragma once

#include "core/types.h"

namespace Kovra
{
/// Returns a Latin letter beyond U+00FF without its marks, 0 for all other characters. The game's font and players'
/// names lack such letters, and most languages can be read without marks.
char16_t GetPlainLetter(char16_t code);

/// Returns the usual Latin spelling of a Cyrillic or Greek letter in small letters, such as "shch"; "" for all other
/// characters.
const char *SpellInLatin(char16_t code, bool &outIsCapital);
}
