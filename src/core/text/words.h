#pragma once

// Small functions to parse and write readable text. Words are separated by spaces and tabs. Unused by the game, which
// has core/text/narrow_text.h and wide_text.h.

#include "core/types.h"

namespace Kovra
{
class DynamicString;
struct Vector3;
template <class T>
class DynamicArray;

/// True if the text contains each of the words. Ignores letter case.
bool ContainsAllWords(const char *text, const char *words);

/// Copies the text without white space at its ends. Returns false if nothing is left or if out of memory.
bool TrimmedCopy(const char *text, DynamicString &outText);

/// Appends the text before the '=' of each line. Lines that begin with '#' are comments. Returns false if out of
/// memory.
bool ParseKeyValueLines(const char *text, DynamicArray<DynamicString> &outKeys);

/// Writes "( 1.000000, 2.000000, 3.000000 )". Returns false if out of memory.
bool FormatVectorText(const Vector3 &vector, DynamicString &outText);

/// Prints a text without the private characters for keys, buttons and colours.
void StripPrivateUseChars(const char16_t *text);
}
