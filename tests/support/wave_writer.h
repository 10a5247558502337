#pragma once

#include "core/types.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

namespace Kovra
{
/// Writes interleaved samples from -1 to 1 as a 16-bit WAV file into the folder named by SOUNDS, for people to listen
/// to. Does nothing if that isn't set.
inline void KeepSound(const std::vector<f32> &samples, u32 channels, u32 rate, const char *name)
{
    const char *folder = std::getenv("SOUNDS");
    std::FILE *file = folder ? std::fopen((std::string(folder) + "/" + name + ".wav").c_str(), "wb") : nullptr;
    if (!file)
    {
        return;
    }
    const auto write = [&](auto... values) { (std::fwrite(&values, sizeof(values), 1, file), ...); };
    const u32 size = u32(samples.size() * sizeof(i16));
    std::fputs("RIFF", file);
    write(size + 36);
    std::fputs("WAVEfmt ", file);
    write(u32(16), u16(1), u16(channels), rate, rate * channels * 2, u16(channels * 2), u16(16));
    std::fputs("data", file);
    write(size);
    for (const f32 sample : samples)
    {
        write(i16(std::lround(std::clamp(sample, -1.0f, 1.0f) * 32767)));
    }
    std::fclose(file);
}
}
