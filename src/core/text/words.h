#pragma once

// Small readers and writers of text for people. Blanks and tabs stand between words. The game doesn't use them: it has
// core/text/narrow_text.h and wide_text.h.

#include "core/types.h"

namespace Kovra
{
class DynamicString;
struct Vector3;
template <class T>
class DynamicArray;

/// Whether each of the words occurs somewhere in the text, in any letters.
bool ContainsAllWords(const char *text, const char *words);

/// The text without white space at its ends. False when nothing is left, or no memory.
bool TrimmedCopy(const char *text, DynamicString &outText);

/// Appends what stands before the '=' of each line. Lines that begin with '#' are comments. False without memory.
bool ParseKeyValueLines(const char *text, DynamicArray<DynamicString> &outKeys);

/// "( 1.000000, 2.000000, 3.000000 )". False without memory.
bool FormatVectorText(const Vector3 &vector, DynamicString &outText);

/// Prints a text without the characters that stand for keys, buttons and colours.
void StripPrivateUseChars(const char16_t *text);
}
