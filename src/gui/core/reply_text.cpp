/*
 * Reads the number that a console command prints into one static value, and steps through words
 * separated by blanks.
 */
#include "gui/core/reply_text.h"

namespace Kovra
{
static u32 sDecimalReply = 0;

bool ParseDecimalReply(const char16_t *text)
{
    sDecimalReply = 0;
    u32 value = 0;
    for (; text && *text != 0; ++text)
    {
        const u32 digit = static_cast<u32>(*text) - '0';
        // A character below '0' wraps to a huge digit and fails too. After 429496729 a 5 still
        // fits, but a 6 would overflow.
        if (digit > 9 || value > (~0u - digit) / 10)
        {
            return false;
        }
        value = value * 10 + digit;
    }
    sDecimalReply = value;
    return true;
}

u32 GetDecimalReply()
{
    return sDecimalReply;
}

const char16_t *SkipWord(const char16_t *&cursor)
{
    while (*cursor != 0 && *cursor != ' ')
    {
        ++cursor;
    }
    while (*cursor == ' ')
    {
        ++cursor;
    }
    return cursor;
}
}
