#include "core/cipher/block_cipher.h"

#include <cstring>

namespace Kovra
{
namespace
{
constexpr u32 kStep = 0x9E3779B9;
constexpr u32 kRounds = 32;

// Blocks don't depend on each other, so many go through the rounds side by side: four in each vector register, and as
// many registers as keep the processor busy while it waits for a result.
constexpr u32 kVectors = 4;
constexpr u32 kBlocksAtOnce = kVectors * 4;
using Words = u32 __attribute__((vector_size(16)));

struct Blocks
{
    Words y[kVectors];
    Words z[kVectors];
};
}

/// Loads `count` blocks of 8 bytes, and sets the others to zero.
static Blocks LoadBlocks(const u8 *data, u32 count, bool bigEndianWords)
{
    u32 words[kBlocksAtOnce * 2] = {};
    std::memcpy(words, data, count * 8);
    Blocks blocks;
    for (u32 block = 0; block < kBlocksAtOnce; ++block)
    {
        const u32 y = words[block * 2];
        const u32 z = words[block * 2 + 1];
        blocks.y[block / 4][block % 4] = bigEndianWords ? __builtin_bswap32(y) : y;
        blocks.z[block / 4][block % 4] = bigEndianWords ? __builtin_bswap32(z) : z;
    }
    return blocks;
}

static void StoreBlocks(u8 *data, u32 count, bool bigEndianWords, const Blocks &blocks)
{
    u32 words[kBlocksAtOnce * 2];
    for (u32 block = 0; block < kBlocksAtOnce; ++block)
    {
        const u32 y = blocks.y[block / 4][block % 4];
        const u32 z = blocks.z[block / 4][block % 4];
        words[block * 2] = bigEndianWords ? __builtin_bswap32(y) : y;
        words[block * 2 + 1] = bigEndianWords ? __builtin_bswap32(z) : z;
    }
    std::memcpy(data, words, count * 8);
}

static Words Mix(Words word, u32 sum, u32 first, u32 second)
{
    return (word << 4) + (word ^ first) + second + ((word >> 5) ^ sum);
}

static void Encipher(Blocks &blocks, const u32 (&key)[4])
{
    u32 sum = 0;
    for (u32 round = 0; round < kRounds; ++round)
    {
        sum += kStep;
#pragma GCC unroll 4
        for (u32 vector = 0; vector < kVectors; ++vector)
        {
            blocks.y[vector] += Mix(blocks.z[vector], sum, key[0], key[1]);
            blocks.z[vector] += Mix(blocks.y[vector], sum, key[2], key[3]);
        }
    }
}

static void Decipher(Blocks &blocks, const u32 (&key)[4])
{
    u32 sum = kStep * kRounds;
    for (u32 round = 0; round < kRounds; ++round)
    {
#pragma GCC unroll 4
        for (u32 vector = 0; vector < kVectors; ++vector)
        {
            blocks.z[vector] -= Mix(blocks.y[vector], sum, key[2], key[3]);
            blocks.y[vector] -= Mix(blocks.z[vector], sum, key[0], key[1]);
        }
        sum -= kStep;
    }
}

template <void (*Change)(Blocks &, const u32 (&key)[4])>
static void ChangeBlocks(void *data, u32 length, const CipherKey &key, bool bigEndianWords)
{
    u8 *bytes = static_cast<u8 *>(data);
    const u32 total = length % 8 == 0 ? length / 8 : 0;
    for (u32 block = 0; block < total; block += kBlocksAtOnce)
    {
        const u32 count = total - block < kBlocksAtOnce ? total - block : kBlocksAtOnce;
        Blocks blocks = LoadBlocks(bytes + block * 8, count, bigEndianWords);
        Change(blocks, key.mWords);
        StoreBlocks(bytes + block * 8, count, bigEndianWords, blocks);
    }
}

bool SetCipherKey(CipherKey &key, const void *bytes, u32 length)
{
    if (length != sizeof(key.mWords))
    {
        return false;
    }
    std::memcpy(key.mWords, bytes, length);
    return true;
}

void EncipherBlocks(void *data, u32 length, const CipherKey &key, bool bigEndianWords)
{
    ChangeBlocks<Encipher>(data, length, key, bigEndianWords);
}

void DecipherBlocks(void *data, u32 length, const CipherKey &key)
{
    ChangeBlocks<Decipher>(data, length, key, false);
}
}
