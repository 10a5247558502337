/*
 * Hashes the whole text once and remembers the hash in front of the latest dot: "a.b.c" gives the
 * hash of "a.b".
 */
#include "core/text/name_hash.h"

namespace Kovra
{
u32 HashNameNoExtension(const char *text)
{
    u32 hash = 0;
    u32 hashBeforeDot = 0;
    bool hasDot = false;
    for (; text && *text; ++text)
    {
        if (*text == '.')
        {
            hashBeforeDot = hash;
            hasDot = true;
        }
        const char character[2] = {*text, '\0'};
        hash = HashNameContinue(hash, character);
    }
    return hasDot ? hashBeforeDot : hash;
}
}
