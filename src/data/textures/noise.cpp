#include "data/textures/noise.h"

#include <cmath>

#pragma GCC target("sse4.1") // multiplies four integers at once; only the data build needs it

namespace Kovra
{
static i32 Floor(f32 value)
{
    const auto whole = static_cast<i32>(value);
    return whole - (value < static_cast<f32>(whole));
}

static i32 Wrap(i32 index, i32 count)
{
    return index >= 0 && index < count ? index : (index % count + count) % count;
}

namespace
{
using FourBits = u32 __attribute__((vector_size(16)));
using FourIntegers = i32 __attribute__((vector_size(16)));
using FourNumbers = f32 __attribute__((vector_size(16)));
}

/// Calculates Scatter for four places at once.
static FourNumbers ScatterFour(FourBits bits)
{
    bits = (bits ^ bits >> 15) * 0x2c1b3c6du;
    bits = (bits ^ bits >> 12) * 0x297a2d39u;
    return __builtin_convertvector((FourIntegers)((bits ^ bits >> 15) >> 8), FourNumbers) * 0x1p-24f;
}

static FourIntegers WrapFour(FourIntegers index, FourIntegers count)
{
    const FourIntegers near = index + ((index < 0) & count) - ((index >= count) & count);
    const FourIntegers isFar = (near < 0) | (near >= count);
    if (!(isFar[0] | isFar[1] | isFar[2] | isFar[3])) [[likely]]
    {
        return near;
    }
    return FourIntegers{
        Wrap(index[0], count[0]), Wrap(index[1], count[1]), Wrap(index[2], count[2]), Wrap(index[3], count[3])};
}

/// Positions between grid corners on one axis, for four octaves at once.
struct FourSteps
{
    FourSteps(FourNumbers place, FourIntegers period, u32 factor)
    {
        FourIntegers whole = __builtin_convertvector(place, FourIntegers);
        whole += place < __builtin_convertvector(whole, FourNumbers);
        FourNumbers part = place - __builtin_convertvector(whole, FourNumbers);
        part = part > 0 ? part : 0; // panels without a size have places that are NaN
        part = part < 1 ? part : 1;
        mBlend = part * part * (3 - 2 * part);
        const FourIntegers first = WrapFour(whole, period), next = first + 1;
        mFirst = (FourBits)first * factor;
        mNext = (FourBits)(next & (next != period)) * factor;
    }

    FourNumbers mBlend;
    FourBits mFirst, mNext;
};

/// Painting spends most of its time here.
f32 TilingNoise(const Vector2 &uv, i32 wavesU, i32 wavesV, u32 octaves, u32 seed)
{
    constexpr FourIntegers kDoubled = {1, 2, 4, 8};
    f32 sum = 0;
    f32 height = 0.7f;
    for (u32 first = 0; first < octaves; first += 4, wavesU *= 16, wavesV *= 16)
    {
        const FourBits octave = first + FourBits{0, 1, 2, 3};
        const FourIntegers periodX = wavesU * kDoubled, periodY = wavesV * kDoubled;
        // Without the shift all octaves would be flat along the same lines.
        const FourNumbers shift = 0.37f * __builtin_convertvector((FourIntegers)octave, FourNumbers);
        const FourSteps x(uv.x * __builtin_convertvector(periodX, FourNumbers) + shift, periodX, 0x9e3779b1u);
        const FourSteps y(uv.y * __builtin_convertvector(periodY, FourNumbers) + shift, periodY, 0x85ebca77u);
        const FourBits rest = (seed * 16 + octave) * 0xc2b2ae3du + 0x27d4eb2fu;
        const FourBits top = y.mFirst + rest, bottom = y.mNext + rest;
        const FourNumbers across = x.mBlend;
        const FourNumbers upper = ScatterFour(x.mFirst + top) * (1 - across) + ScatterFour(x.mNext + top) * across;
        const FourNumbers lower =
            ScatterFour(x.mFirst + bottom) * (1 - across) + ScatterFour(x.mNext + bottom) * across;
        const FourNumbers waves = 2 * (upper + (lower - upper) * y.mBlend) - 1;
        for (u32 i = 0; i < 4 && first + i < octaves; ++i, height *= 0.55f)
        {
            sum += height * waves[i];
        }
    }
    return sum;
}

f32 LandNoise(f32 x, f32 y, f32 waveLength, u32 octaves, u32 seed)
{
    constexpr i32 kWaves = 256;
    const Vector2 turned = {0.8f * x + 0.6f * y, 0.8f * y - 0.6f * x}; // rotated, because walls run along the axes
    return TilingNoise(turned * (1 / (waveLength * kWaves)), kWaves, kWaves, octaves, seed);
}

NoiseCell FindNoiseCell(const Vector2 &uv, i32 cellsU, i32 cellsV, u32 seed)
{
    const Vector2 place = {uv.x * static_cast<f32>(cellsU), uv.y * static_cast<f32>(cellsV)};
    NoiseCell cell = {};
    f32 nearest = 9;
    f32 second = 9;
    for (i32 i = 0; i < 9; ++i)
    {
        const i32 x = Floor(place.x) + i % 3 - 1;
        const i32 y = Floor(place.y) + i / 3 - 1;
        const auto scatter = [&](u32 which) { return Scatter(Wrap(x, cellsU), Wrap(y, cellsV), seed * 4 + which); };
        const Vector2 way = place - Vector2{static_cast<f32>(x) + 0.15f + 0.7f * scatter(0),
                                            static_cast<f32>(y) + 0.15f + 0.7f * scatter(1)};
        const f32 distance = std::sqrt(way.x * way.x + way.y * way.y);
        second = distance < nearest ? nearest : distance < second ? distance : second;
        if (distance < nearest)
        {
            nearest = distance;
            cell = {0, scatter(2), way};
        }
    }
    cell.mRim = (second - nearest) / 2;
    return cell;
}
}
