#include "resources/files/digest.h"

#include <cstring>

namespace Kovra
{
namespace
{
constexpr u32 kBlockSize = 64;

constexpr u32 kSines[64] = {
    // the whole part of 2^32 * |sin(n)|, n from 1
    0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
    0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
    0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
    0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
    0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
    0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
    0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
    0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391,
};

constexpr u8 kShifts[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
}

/// One of the four rounds of 16 steps. `mix` combines three words, `first` and `stride` choose the words of the block.
template <class Mix>
static void RunRound(u32 (&s)[4], const u32 (&words)[16], u32 round, u32 first, u32 stride, Mix mix)
{
#pragma GCC unroll 16
    for (u32 step = 0; step < 16; ++step)
    {
        u32 &a = s[(16 - step) % 4];
        const u32 b = s[(17 - step) % 4];
        const u32 c = s[(18 - step) % 4];
        const u32 d = s[(19 - step) % 4];
        const u32 sum = a + mix(b, c, d) + words[(first + step * stride) % 16] + kSines[round * 16 + step];
        const u32 shift = kShifts[round][step % 4];
        a = b + (sum << shift | sum >> (32 - shift));
    }
}

static void AddBlock(u32 (&state)[4], const u8 *block)
{
    u32 words[16];
    std::memcpy(words, block, sizeof(words));
    u32 s[4] = {state[0], state[1], state[2], state[3]};
    RunRound(s, words, 0, 0, 1, [](u32 b, u32 c, u32 d) { return d ^ (b & (c ^ d)); });
    RunRound(s, words, 1, 1, 5, [](u32 b, u32 c, u32 d) { return c ^ (d & (b ^ c)); });
    RunRound(s, words, 2, 5, 3, [](u32 b, u32 c, u32 d) { return b ^ c ^ d; });
    RunRound(s, words, 3, 0, 7, [](u32 b, u32 c, u32 d) { return c ^ (b | ~d); });
    for (u32 index = 0; index < 4; ++index)
    {
        state[index] += s[index];
    }
}

void Md5Init(Md5Context &context)
{
    context = {{0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476}, 0, {}};
}

void Md5Update(Md5Context &context, const void *data, u32 size)
{
    const u8 *next = static_cast<const u8 *>(data);
    const u32 kept = context.mSize % kBlockSize;
    context.mSize += size;
    if (kept + static_cast<u64>(size) < kBlockSize)
    {
        if (size > 0)
        {
            std::memcpy(context.mBlock + kept, next, size);
        }
        return;
    }
    if (kept > 0)
    {
        const u32 missing = kBlockSize - kept;
        std::memcpy(context.mBlock + kept, next, missing);
        AddBlock(context.mState, context.mBlock);
        next += missing;
        size -= missing;
    }
    for (; size >= kBlockSize; size -= kBlockSize, next += kBlockSize)
    {
        AddBlock(context.mState, next);
    }
    std::memcpy(context.mBlock, next, size);
}

void Md5Final(Md5Context &context, u8 *digest)
{
    static constexpr u8 kPadding[kBlockSize] = {0x80};
    const u64 bits = context.mSize * 8;
    const u32 kept = context.mSize % kBlockSize;
    Md5Update(context, kPadding, kept < 56 ? 56 - kept : 120 - kept);
    Md5Update(context, &bits, sizeof(bits));
    std::memcpy(digest, context.mState, kDigestSize);
    context = {};
}
}
