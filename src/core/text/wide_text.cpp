/*
 * Measures, copies, compares and searches wide text one unit at a time. The three copying
 * functions share one template, which treats a null source as empty.
 */
#include "core/text/wide_text.h"

namespace Kovra
{
u32 GetWideTextLength(const char16_t *text)
{
    u32 length = 0;
    while (text && text[length])
    {
        ++length;
    }
    return length;
}

template <typename To, typename From>
static u32 CopyText(To *destination, const From *source, u32 size)
{
    u32 length = 0;
    for (; source && source[length] && length + 1 < size; ++length)
    {
        // Through u8 the byte 0xe9 becomes 0x00e9; a signed char would be extended to 0xffe9.
        const u32 c = sizeof(From) == 1 ? static_cast<u8>(source[length]) : static_cast<u32>(source[length]);
        destination[length] = static_cast<To>(sizeof(To) == 1 && c > 255 ? '?' : c);
    }
    if (size > 0)
    {
        destination[length] = 0;
    }
    return length;
}

u32 CopyWideStringBounded(char16_t *destination, const char16_t *source, u32 size)
{
    return CopyText(destination, source, size);
}

u32 WidenText(char16_t *destination, const char *source, u32 size)
{
    return CopyText(destination, source, size);
}

u32 NarrowText(char *destination, const char16_t *source, u32 size)
{
    return CopyText(destination, source, size);
}

static i32 LowerCase(char16_t c)
{
    return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c;
}

i32 CompareWideNoCase(const char16_t *first, const char16_t *second)
{
    // Needs no check for the end of the second text: its terminator can't equal a character of the
    // first that isn't 0.
    while (*first && LowerCase(*first) == LowerCase(*second))
    {
        ++first;
        ++second;
    }
    return LowerCase(*first) - LowerCase(*second);
}

bool FindWideSubstring(const char16_t *text, const char16_t *pattern, u32 &outIndex)
{
    if (!text || !pattern)
    {
        return false;
    }
    for (u32 start = 0;; ++start)
    {
        u32 matched = 0;
        // The text's terminator can't match a pattern character that isn't 0, so this never reads
        // beyond the text.
        while (pattern[matched] && text[start + matched] == pattern[matched])
        {
            ++matched;
        }
        if (!pattern[matched])
        {
            outIndex = start;
            return true;
        }
        // Tested after the comparison, so an empty pattern is found at 0 even in an empty text.
        if (!text[start])
        {
            return false;
        }
    }
}

bool IsWideSpace(char16_t c)
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}
}
