#pragma once

#include "data/level/mood_music.h"

namespace Kovra
{
inline constexpr EntityId kColumnMusicId = 2575, kHomeMusicId = 2585;

/// Each wave of raiders has its own mood input.
inline constexpr u32 kMostWaves = 24;
constexpr u32 GetWaveMood(u32 wave)
{
    return wave;
}
}
