#pragma once

// The cipher of content lists, saved games and lobby passwords. It keeps honest players honest, but doesn't protect
// against anybody else.
//
// Blocks of 8 bytes are encrypted in place, each independently. Data whose length is no multiple of 8 stays unchanged:
// stored records rely on that.
//
// Thread-safe.

#include "core/types.h"

namespace Kovra
{
struct CipherKey
{
    u32 mWords[4];
};

/// Sets a key of 16 bytes. Returns false and changes nothing for any other length.
bool SetCipherKey(CipherKey &key, const void *bytes, u32 length);

/// bigEndianWords: the data consists of big-endian words.
void EncipherBlocks(void *data, u32 length, const CipherKey &key, bool bigEndianWords = false);

/// Undoes EncipherBlocks without bigEndianWords.
void DecipherBlocks(void *data, u32 length, const CipherKey &key);
}
