#pragma once

#include "core/types.h"

namespace Kovra
{
/// Gives 0 to length - 1 in a random order, each once, without a table of them.
struct ShuffledIndexSequence
{
    u32 mStride = 0;
    u32 mPosition = 0;
    u32 mLength = 0;
    u32 mPrime = 0; // the least one that isn't below the length: steps of one stride meet every number below it
    u32 mCount = 0; // steps taken
};

/// At most 13001 indices. Draws from the calling thread's random numbers.
void InitShuffledSequence(ShuffledIndexSequence &sequence, u32 length);

/// A new order of the same indices.
void ReseedShuffledSequence(ShuffledIndexSequence &sequence);

/// -1 once all have been given.
i32 NextShuffledIndex(ShuffledIndexSequence &sequence);
}
