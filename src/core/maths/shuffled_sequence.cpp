/*
 * Walks round a circle of prime size in steps of a random stride and skips the places that aren't
 * below the length. Reseeding picks the stride, the start and the prime. After that, each call
 * steps on until it lands on a valid index or has made as many steps as the prime.
 */
#include "core/maths/shuffled_sequence.h"

#include "core/maths/random.h"

namespace Kovra
{
static constexpr u16 kPrimes[] = {2,   3,   5,   7,   11,  13,  17,  19,  23,   29,   31,   37,   41,   43,   47,
                                  53,  59,  61,  67,  71,  73,  79,  83,  89,   97,   101,  103,  107,  109,  113,
                                  127, 131, 137, 149, 151, 157, 163, 167, 173,  179,  181,  191,  193,  197,  199,
                                  211, 223, 227, 229, 233, 241, 251, 509, 1009, 2099, 5003, 7411, 9901, 13001};
// Must equal the last entry of kPrimes: that entry ends the search in ReseedShuffledSequence.
static constexpr u32 kLongest = 13001;

void InitShuffledSequence(ShuffledIndexSequence &sequence, u32 length)
{
    sequence.mLength = length < kLongest ? length : kLongest;
    ReseedShuffledSequence(sequence);
}

void ReseedShuffledSequence(ShuffledIndexSequence &sequence)
{
    RandomState &random = GetThreadRandom();
    const u32 n = sequence.mLength;
    const u32 a = (StepRandom(random) >> 1) % 13 + 1;
    const u32 b = (StepRandom(random) >> 1) % 7 + 1;
    const u32 c = (StepRandom(random) >> 1) % 5 + 1;
    // The mask keeps the stride below 2^30, so that adding a position to it can't overflow.
    sequence.mStride = (n * (a * n + b) + c) & 0x3fffffff;
    sequence.mPosition = (StepRandom(random) >> 1) % (n ? n : 1);
    sequence.mCount = 0;

    const u16 *prime = kPrimes;
    while (*prime < n)
    {
        ++prime;
    }
    sequence.mPrime = *prime;
    // A multiple of the prime would never leave its place. Length 5 with a = b = 1 and c = 5 gives
    // 35, which becomes 36.
    if (sequence.mStride % sequence.mPrime == 0)
    {
        ++sequence.mStride;
    }
}

i32 NextShuffledIndex(ShuffledIndexSequence &sequence)
{
    while (sequence.mCount != sequence.mPrime)
    {
        ++sequence.mCount;
        // With prime 5, stride 32 and position 2, the indices are 4, 1, 3, 0, 2.
        sequence.mPosition = (sequence.mPosition + sequence.mStride) % sequence.mPrime;
        if (sequence.mPosition < sequence.mLength)
        {
            return i32(sequence.mPosition);
        }
    }
    return -1;
}
}
