#pragma once

// Pictures of particles. Each texture holds several side by side, and a particle shows one of them.

#include "core/types.h"

namespace Kovra
{
class Stream;

enum class ParticlePicture : u8
{
    Puff,     // smoke and dust
    Flame,    // a tongue of fire, its tip up
    Spark,    // a round gleam
    Chip,     // of stone or earth
    Splinter, // of wood, along the picture's width
    Drop,     // of blood or water
    Star,     // flames in all directions
    Count,
};

const char *GetPictureName(ParticlePicture picture);
inline constexpr u32 kPicturesInRow = 2; // four in all

void WriteParticlePictures(Stream &file);
}
