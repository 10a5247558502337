#include "data/textures/block_compression.h"

#include "core/maths/scalar.h"
#include "core/maths/vector.h"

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

void AppendBytes(std::vector<u8> &bytes, u64 value, u32 count)
{
    for (u32 i = 0; i < count; ++i)
    {
        bytes.push_back(static_cast<u8>(value >> (8 * i)));
    }
}
}

template <class Visit>
static void VisitBlocks(const u8 *texels, u32 side, Visit visit)
{
    for (u32 y = 0; y < side; y += 4)
    {
        for (u32 x = 0; x < side; x += 4)
        {
            Block block;
            for (u32 i = 0; i < kTexels; ++i)
            {
                const u32 column = std::min(x + i % 4, side - 1);
                const u32 row = std::min(y + i / 4, side - 1);
                block.mTexels[i] = texels + (size_t(row) * side + column) * 4;
            }
            visit(block);
        }
    }
}

static Vector3 GetColour(const u8 *texel)
{
    return {static_cast<f32>(texel[2]), static_cast<f32>(texel[1]), static_cast<f32>(texel[0])};
}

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

/// The way along which the colours differ most.
static Vector3 FindAxis(const Block &block, const Vector3 &middle)
{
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

static void CompressColourBlock(const Block &block, std::vector<u8> &outBlocks)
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
    const f32 inset = (most - least) / 24; // the ends themselves are rarely asked for
    u16 ends[2] = {PackColour(middle + axis * (most - inset)), PackColour(middle + axis * (least + inset))};
    // Their order says whether there are four colours, or three and the hole.
    const bool hasHoles = solid < kTexels;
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
    AppendBytes(outBlocks, ends[0], 2);
    AppendBytes(outBlocks, ends[1], 2);
    AppendBytes(outBlocks, choices, 4);
}

void CompressColours(const u8 *texels, u32 side, std::vector<u8> &outBlocks)
{
    VisitBlocks(texels, side, [&](const Block &block) { CompressColourBlock(block, outBlocks); });
}

static void CompressChannel(const Block &block, u32 channel, std::vector<u8> &outBlocks)
{
    u8 least = 255;
    u8 most = 0;
    for (const u8 *texel : block.mTexels)
    {
        least = std::min(least, texel[channel]);
        most = std::max(most, texel[channel]);
    }
    // Stored as: the most, the least, then six steps down between them.
    const f32 range = static_cast<f32>(most - least);
    u64 choices = 0;
    for (u32 i = 0; i < kTexels && range > 0; ++i)
    {
        const f32 down = static_cast<f32>(most - block.mTexels[i][channel]) * 7 / range;
        const auto step = static_cast<u64>(std::lround(down));
        choices |= (step == 0 ? 0 : step == 7 ? 1 : step + 1) << (3 * i);
    }
    outBlocks.push_back(most);
    outBlocks.push_back(least);
    AppendBytes(outBlocks, choices, 6);
}

void CompressChannels(const u8 *texels, u32 side, bool hasGreen, std::vector<u8> &outBlocks)
{
    VisitBlocks(texels,
                side,
                [&](const Block &block)
                {
                    CompressChannel(block, 2, outBlocks);
                    if (hasGreen)
                    {
                        CompressChannel(block, 1, outBlocks);
                    }
                });
}
}
