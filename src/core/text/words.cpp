/*
 * Searches text for words, and extracts trimmed texts and keys from it. Trimming only narrows a
 * view of the caller's text; CopyText then makes a terminated text of the view and hands it to a
 * DynamicString. The last function prints its result to the console instead of returning it.
 */
#include "core/text/words.h"

#include "core/console/print.h"
#include "core/containers/dynamic_array.h"
#include "core/containers/dynamic_string.h"
#include "core/maths/vector.h"
#include "core/text/format.h"

#include <cstring>

namespace Kovra
{
static constexpr char kBlanks[] = " \t";

static bool IsBlank(char character)
{
    return character == ' ' || character == '\t';
}

/// Removes white space at both ends.
static Span<const char> TrimText(Span<const char> text)
{
    while (text.mCount > 0 && IsBlank(text[0]))
    {
        text = {text.mData + 1, text.mCount - 1};
    }
    while (text.mCount > 0 && IsBlank(text[text.mCount - 1]))
    {
        --text.mCount;
    }
    return text;
}

static bool CopyText(Span<const char> text, DynamicString &outText)
{
    char copy[256];
    // The view has no terminator of its own, so its length limits what is read.
    FormatString(copy, sizeof(copy), "%.*s", static_cast<i32>(text.mCount), text.mData);
    return outText.AssignText(copy);
}

bool ContainsAllWords(const char *text, const char *words)
{
    // Blanks are skipped before the first word and behind each one. Without any word the result is
    // true.
    for (words += std::strspn(words, kBlanks); *words != '\0'; words += std::strspn(words, kBlanks))
    {
        const size_t length = std::strcspn(words, kBlanks);
        char word[256];
        FormatString(word, sizeof(word), "%.*s", static_cast<i32>(length), words);
        // Finds the word inside longer ones too: "or" is in "Sword".
        if (!strcasestr(text, word))
        {
            return false;
        }
        words += length;
    }
    return true;
}

bool TrimmedCopy(const char *text, DynamicString &outText)
{
    const Span<const char> trimmed = TrimText({text, static_cast<u32>(std::strlen(text))});
    return CopyText(trimmed, outText) && !trimmed.IsEmpty();
}

bool ParseKeyValueLines(const char *text, DynamicArray<DynamicString> &outKeys)
{
    constexpr char kLineEnds[] = "\r\n";
    while (*text != '\0')
    {
        const char *end = text + std::strcspn(text, kLineEnds);
        const Span<const char> line = TrimText({text, static_cast<u32>(end - text)});
        const auto *equals = static_cast<const char *>(std::memchr(text, '=', static_cast<size_t>(end - text)));
        // A line with '=' can't be empty after trimming, so line[0] is there to read.
        if (equals && line[0] != '#')
        {
            // "speed = 5" gives "speed"; what follows the '=' is ignored. Keys appended before a
            // failure stay in outKeys.
            DynamicString key;
            if (!CopyText(TrimText({text, static_cast<u32>(equals - text)}), key) ||
                !outKeys.GrowAndAppend(std::move(key)))
            {
                return false;
            }
        }
        // Skips a run of line ends at once, which covers "\r\n" and empty lines.
        text = end + std::strspn(end, kLineEnds);
    }
    return true;
}

bool FormatVectorText(const Vector3 &vector, DynamicString &outText)
{
    char text[160]; // enough for the largest numbers
    FormatString(text, sizeof(text), "( %.6f, %.6f, %.6f )", vector.x, vector.y, vector.z);
    return outText.AssignText(text);
}

void StripPrivateUseChars(const char16_t *text)
{
    constexpr char16_t kFirstPrivate = 0xE000;
    char16_t line[128];
    u32 length = 0;
    // Stops after 127 kept characters, which leaves room for the terminator; the rest of the text
    // isn't printed.
    for (; text && *text != 0 && length < 127; ++text)
    {
        if (*text < kFirstPrivate)
        {
            line[length++] = *text;
        }
    }
    line[length] = 0;
    if (text && length != 0)
    {
        ConsolePrintLine(line);
    }
}
}
