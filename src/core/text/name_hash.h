#pragma once

// Names of commands, blueprints, files, load sets and moves are compared and stored as 32-bit hashes. Stored data holds
// these numbers, so the rule can't change. Letter case doesn't count, and '\' counts as '/'.

#include "core/types.h"

namespace Kovra
{
/// Continues a hash: the hash of two texts in turn is that of the joined text. Null and "" leave it as it is.
constexpr u32 HashNameContinue(u32 hash, const char *text)
{
    if (text == nullptr)
    {
        return hash;
    }
    for (; *text != '\0'; ++text)
    {
        char c = *text;
        if (c >= 'A' && c <= 'Z')
        {
            c = static_cast<char>(c - 'A' + 'a');
        }
        else if (c == '\\')
        {
            c = '/';
        }
        // Bytes above 127 count as negative, whatever this processor's char is.
        hash = hash * 31 + static_cast<u32>(static_cast<i8>(c));
    }
    return hash;
}

/// 0 for null and "".
constexpr u32 HashName(const char *text)
{
    return HashNameContinue(0, text);
}

/// Hash of the text before its last '.', wherever that stands.
u32 HashNameNoExtension(const char *text);
}
