#pragma once

#include "data/level/mood_music.h"

namespace Kovra
{
inline constexpr EntityId kFortMusicId = 2575, kYardMoodId = 2582, kDawnMusicId = 2585, kFirstAttackMusicId = 2586;

/// Sources of the mood until the lamp burns.
enum FortMood : u32
{
    GuardsMood,
    YardMood,
    CellarMood,
    FortMoodCount
};
}
