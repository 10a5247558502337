#pragma once

#include "core/types.h"

namespace Kovra
{
/// Returns 0 to length - 1 in a random order, each once, without storing a table.
struct ShuffledIndexSequence
{
    u32 mStride = 0;
    u32 mPosition = 0;
    u32 mLength = 0;
    u32 mPrime = 0; // the smallest one that isn't less than the length: steps of one stride reach every number below it
    u32 mCount = 0; // steps taken
};

/// At most 13001 indices. Uses the calling thread's random numbers.
void InitShuffledSequence(ShuffledIndexSequence &sequence, u32 length);

/// Starts a new order of the same indices.
void ReseedShuffledSequence(ShuffledIndexSequence &sequence);

/// Returns -1 once all indices have been returned.
i32 NextShuffledIndex(ShuffledIndexSequence &sequence);
}
