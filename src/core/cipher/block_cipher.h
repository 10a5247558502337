#pragma once

// The cipher of content lists, saved games and lobby passwords. It keeps honest players honest; it is no protection
// against anybody else.
//
// Blocks of 8 bytes are enciphered in place, each for itself. A length that is no multiple of 8 leaves the data as it
// is: stored records rely on that.
//
// Any thread.

#include "core/types.h"

namespace Kovra
{
struct CipherKey
{
    u32 mWords[4];
};

/// A key of 16 bytes. Any other length changes nothing and gives false.
bool SetCipherKey(CipherKey &key, const void *bytes, u32 length);

/// bigEndianWords: the data's words have their highest byte first.
void EncipherBlocks(void *data, u32 length, const CipherKey &key, bool bigEndianWords = false);

/// Undoes EncipherBlocks without bigEndianWords.
void DecipherBlocks(void *data, u32 length, const CipherKey &key);
}
