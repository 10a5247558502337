#include "data/name_for_hash.h"

#include "core/text/name_hash.h"

#include <cstdio>
#include <cstring>

namespace Kovra
{
// A hash is a number in base 31 with the letters as digits, cut to 32 bits. Of the numbers that end in the wanted bits
// we take the first one whose digits are all letters.
HashedName NameForHash(const char *prefix, NameHash hash)
{
    HashedName name;
    std::snprintf(name.mText, sizeof(name.mText), "%.50saaaaaaaa", prefix);
    char *letters = name.mText + std::strlen(name.mText) - 8;
    const u32 missing = hash - HashName(name.mText);
    for (u64 number = missing;; number += u64(1) << 32)
    {
        bool areLetters = true;
        u64 rest = number;
        for (u32 digit = 8; digit-- > 0; rest /= 31)
        {
            letters[digit] = static_cast<char>('a' + rest % 31);
            areLetters = areLetters && rest % 31 < 26;
        }
        if (areLetters)
        {
            return name;
        }
    }
}
}
