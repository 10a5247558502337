/*
 * Packs a square of four-byte texels into 4 x 4 blocks, either as colours with holes or as one or
 * two separate channels. The public functions hand an encoder to StoreBlocks, which adds room at
 * the end of outBlocks, gathers the texels of each block and runs the encoder in parallel, each
 * block writing to its own place. An encoder picks two end values, then gives each texel the index
 * of a value between them. Earlier contents of outBlocks stay, so mip levels can be appended call
 * by call.
 */
#include "data/textures/block_compression.h"

#include "core/maths/scalar.h"
#include "core/maths/vector.h"
#include "core/threads/parallel_for.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kTexels = 16;

struct Block
{
    const u8 *mTexels[kTexels];
};

// Lowest byte first, whatever the processor's own order: 0x1234 with count 2 becomes 0x34, 0x12.
void StoreBytes(u8 *out, u64 value, u32 count)
{
    for (u32 i = 0; i < count; ++i)
    {
        out[i] = static_cast<u8>(value >> (8 * i));
    }
}
}

/// Calls store(block, out) for all blocks, using all processors. size: bytes per block.
template <class Store>
static void StoreBlocks(const u8 *texels, u32 side, u32 size, std::vector<u8> &outBlocks, Store store)
{
    constexpr u32 kBlocksInBatch = 256;
    const u32 columns = (side + 3) / 4;
    const size_t first = outBlocks.size();
    // All room is made before the threads start, as a later resize could move the memory they
    // write to.
    outBlocks.resize(first + size_t(columns) * columns * size);
    const auto storeBlock = [&](u32 index)
    {
        Block block;
        for (u32 i = 0; i < kTexels; ++i)
        {
            // Places beyond the edge repeat the last column or row: with side 2, the only block
            // reads columns 0, 1, 1, 1.
            const u32 column = std::min(index % columns * 4 + i % 4, side - 1);
            const u32 row = std::min(index / columns * 4 + i / 4, side - 1);
            block.mTexels[i] = texels + (size_t(row) * side + column) * 4;
        }
        store(block, &outBlocks[first + size_t(index) * size]);
    };
    ParallelFor(columns * columns, kBlocksInBatch, storeBlock);
}

static Vector3 GetColour(const u8 *texel)
{
    return {static_cast<f32>(texel[2]), static_cast<f32>(texel[1]), static_cast<f32>(texel[0])};
}

// Red takes the top 5 bits, green 6, blue the lowest 5. Clamping keeps an end outside 0 to 255
// from spilling into the neighbouring bits.
static u16 PackColour(const Vector3 &colour)
{
    const auto round = [](f32 value, f32 most)
    { return static_cast<u32>(std::lround(ClampToUnit(value / 255) * most)); };
    return static_cast<u16>(round(colour.x, 31) << 11 | round(colour.y, 63) << 5 | round(colour.z, 31));
}

static Vector3 UnpackColour(u16 colour)
{
    return {static_cast<f32>(colour >> 11) * 255 / 31,
            static_cast<f32>(colour >> 5 & 63) * 255 / 63,
            static_cast<f32>(colour & 31) * 255 / 31};
}

/// Returns the direction in which the colours differ most.
static Vector3 FindAxis(const Block &block, const Vector3 &middle)
{
    // Each pass multiplies the axis by the covariance of the colours, without building the matrix,
    // which turns it towards their widest spread.
    Vector3 axis = {1, 1, 1};
    for (u32 pass = 0; pass < 3; ++pass)
    {
        Vector3 sum;
        for (const u8 *texel : block.mTexels)
        {
            const Vector3 way = GetColour(texel) - middle;
            sum += way * Dot3(way, axis);
        }
        axis = NormaliseVector3(sum) > 0 ? sum : axis;
    }
    return Normalised(axis);
}

static void CompressColourBlock(const Block &block, u8 *out)
{
    Vector3 middle;
    u32 solid = 0;
    for (const u8 *texel : block.mTexels)
    {
        solid += texel[3] >= 128;
        middle += GetColour(texel) / kTexels;
    }
    const Vector3 axis = FindAxis(block, middle);
    f32 least = 0;
    f32 most = 0;
    for (const u8 *texel : block.mTexels)
    {
        const f32 along = Dot3(GetColour(texel) - middle, axis);
        least = std::min(least, along);
        most = std::max(most, along);
    }
    const f32 inset = (most - least) / 24; // few texels need the extremes themselves
    u16 ends[2] = {PackColour(middle + axis * (most - inset)), PackColour(middle + axis * (least + inset))};
    // Their order says whether the block has four colours, or three and a hole.
    const bool hasHoles = solid < kTexels;
    // Four colours need the first end greater, holes need it not greater. Equal ends stay equal
    // after the swap, so a solid block of one colour is stored with three colours.
    if (hasHoles != (ends[0] <= ends[1]))
    {
        std::swap(ends[0], ends[1]);
    }
    const Vector3 first = UnpackColour(ends[0]);
    const Vector3 last = UnpackColour(ends[1]);
    const bool hasFour = ends[0] > ends[1];
    const Vector3 colours[4] = {first,
                                last,
                                hasFour ? LerpVector3(first, last, 1.0f / 3) : LerpVector3(first, last, 0.5f),
                                LerpVector3(first, last, 2.0f / 3)};
    u32 choices = 0;
    for (u32 i = 0; i < kTexels; ++i)
    {
        // With three colours, index 3 is the hole: the search then stops at 2, and only texels
        // with alpha below 128 keep the 3.
        u32 best = 3;
        if (block.mTexels[i][3] >= 128 || !hasHoles)
        {
            f32 nearest = 1e9f;
            for (u32 choice = 0; choice < (hasFour ? 4u : 3u); ++choice)
            {
                const Vector3 way = GetColour(block.mTexels[i]) - colours[choice];
                const f32 distance = Dot3(way, way);
                best = distance < nearest ? choice : best;
                nearest = std::min(distance, nearest);
            }
        }
        choices |= best << (2 * i);
    }
    StoreBytes(out, ends[0], 2);
    StoreBytes(out + 2, ends[1], 2);
    StoreBytes(out + 4, choices, 4);
}

void CompressColours(const u8 *texels, u32 side, std::vector<u8> &outBlocks)
{
    StoreBlocks(texels, side, 8, outBlocks, CompressColourBlock);
}

static void CompressChannel(const Block &block, u32 channel, u8 *out)
{
    u8 least = 255;
    u8 most = 0;
    for (const u8 *texel : block.mTexels)
    {
        least = std::min(least, texel[channel]);
        most = std::max(most, texel[channel]);
    }
    // Stored as the largest value, the smallest, then six steps down between them.
    const f32 range = static_cast<f32>(most - least);
    // Three bits per texel make 48, hence u64. If all values are equal the loop is skipped, which
    // avoids a division by zero, and index 0 stands for the largest value.
    u64 choices = 0;
    for (u32 i = 0; i < kTexels && range > 0; ++i)
    {
        const f32 down = static_cast<f32>(most - block.mTexels[i][channel]) * 7 / range;
        const auto step = static_cast<u64>(std::lround(down));
        // Index 1 is the smallest value, so the steps between move up by one: with ends 200 and
        // 60, a texel of 100 is 5 steps down and gets index 6.
        choices |= (step == 0 ? 0 : step == 7 ? 1 : step + 1) << (3 * i);
    }
    out[0] = most;
    out[1] = least;
    StoreBytes(out + 2, choices, 6);
}

void CompressChannels(const u8 *texels, u32 side, bool hasGreen, std::vector<u8> &outBlocks)
{
    const auto store = [hasGreen](const Block &block, u8 *out)
    {
        CompressChannel(block, 2, out);
        if (hasGreen)
        {
            CompressChannel(block, 1, out + 8);
        }
    };
    StoreBlocks(texels, side, hasGreen ? 16 : 8, outBlocks, store);
}
}
