#pragma once

// Names of commands, blueprints, files, load sets and moves are compared and stored as 32-bit hashes. Stored data
// contains them, so the algorithm can't change. Letter case is ignored, and '\' equals '/'.

#include "core/types.h"

namespace Kovra
{
/// Continues a hash: hashing two texts in turn gives the hash of the joined text. Null and "" leave it unchanged.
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

/// Returns 0 for null and "".
constexpr u32 HashName(const char *text)
{
    return HashNameContinue(0, text);
}

/// Returns the hash of the text before its last '.', wherever that is.
u32 HashNameNoExtension(const char *text);
}
