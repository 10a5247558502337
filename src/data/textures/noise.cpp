#include "data/textures/noise.h"

#include <cmath>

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
using FourNumbers = f32 __attribute__((vector_size(16)));
}

/// Scatter of the four corners of a cell at once: most of the time that pictures take is spent here.
static FourNumbers ScatterCorners(i32 x0, i32 x1, i32 y0, i32 y1, u32 seed)
{
    const u32 left = u32(x0) * 0x9e3779b1u, right = u32(x1) * 0x9e3779b1u;
    const u32 rest = seed * 0xc2b2ae3du + 0x27d4eb2fu;
    const u32 top = u32(y0) * 0x85ebca77u + rest, bottom = u32(y1) * 0x85ebca77u + rest;
    FourBits bits = {left + top, right + top, left + bottom, right + bottom};
    bits = (bits ^ bits >> 15) * 0x2c1b3c6du;
    bits = (bits ^ bits >> 12) * 0x297a2d39u;
    using FourSigned = i32 __attribute__((vector_size(16))); // there is no quick way from unsigned ones
    return __builtin_convertvector((FourSigned)((bits ^ bits >> 15) >> 8), FourNumbers) * 0x1p-24f;
}

static f32 GetOctave(f32 x, f32 y, i32 periodX, i32 periodY, u32 seed)
{
    const i32 left = Floor(x);
    const i32 top = Floor(y);
    const f32 across = SmoothStep(0, 1, x - static_cast<f32>(left));
    const f32 down = SmoothStep(0, 1, y - static_cast<f32>(top));
    const i32 x0 = Wrap(left, periodX), x1 = Wrap(x0 + 1, periodX);
    const i32 y0 = Wrap(top, periodY), y1 = Wrap(y0 + 1, periodY);
    const FourNumbers corners = ScatterCorners(x0, x1, y0, y1, seed);
    const f32 upper = corners[0] * (1 - across) + corners[1] * across;
    const f32 lower = corners[2] * (1 - across) + corners[3] * across;
    return 2 * (upper + (lower - upper) * down) - 1;
}

f32 TilingNoise(const Vector2 &uv, i32 wavesU, i32 wavesV, u32 octaves, u32 seed)
{
    f32 sum = 0;
    f32 height = 0.7f;
    for (u32 octave = 0; octave < octaves; ++octave, wavesU *= 2, wavesV *= 2, height *= 0.55f)
    {
        const f32 shift = 0.37f * static_cast<f32>(octave); // or all octaves are flat along the same lines
        const Vector2 place = {uv.x * static_cast<f32>(wavesU) + shift, uv.y * static_cast<f32>(wavesV) + shift};
        sum += height * GetOctave(place.x, place.y, wavesU, wavesV, seed * 16 + octave);
    }
    return sum;
}

f32 LandNoise(f32 x, f32 y, f32 waveLength, u32 octaves, u32 seed)
{
    constexpr i32 kWaves = 256;
    const Vector2 turned = {0.8f * x + 0.6f * y, 0.8f * y - 0.6f * x}; // walls run along the axes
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
