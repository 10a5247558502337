/*
 * Decodes UTF-8 one character at a time, and builds char16_t text from the results.
 */
#include "core/text/utf8.h"

namespace Kovra
{
u32 TakeUtf8Character(const char *&text)
{
    const u32 first = static_cast<u8>(*text);
    if (first == 0)
    {
        return 0;
    }
    ++text;
    if (first < 0x80)
    {
        return first;
    }
    const u32 extra = first >= 0xf0 ? 3 : first >= 0xe0 ? 2 : 1;
    // Keeps the first byte's share of the bits: for three bytes, 0xe2 & 0x0f = 2.
    u32 character = first & (0x3f >> extra);
    for (u32 index = 0; index < extra; ++index)
    {
        // A terminator fails this test too, so a character cut off at the end never moves the text
        // beyond it.
        if ((*text & 0xc0) != 0x80)
        {
            return 0xfffd;
        }
        character = character << 6 | (*text++ & 0x3f);
    }
    return first >= 0xc0 ? character : 0xfffd;
}

void WidenUtf8(char16_t *destination, const char *source, u32 size)
{
    u32 length = 0;
    while (const u32 character = length + 1 < size ? TakeUtf8Character(source) : 0)
    {
        if (character <= 0xffff)
        {
            destination[length++] = static_cast<char16_t>(character);
        }
    }
    destination[length] = 0;
}
}
