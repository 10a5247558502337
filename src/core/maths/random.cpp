/*
 * Keeps one generator per thread, seeded explicitly or on first use, and draws evenly spread
 * directions from a given generator.
 */
#include "core/maths/random.h"

#include <atomic>

namespace Kovra
{
static std::atomic<u32> sSeed{0};
static std::atomic<u32> sThreadCount{0};

static thread_local constinit RandomState sState;
static thread_local constinit bool sSeeded = false;

static void SeedThread(u32 seed)
{
    // The two halves can't both be 0, a state that StepRandom would never leave.
    sState = {~seed, seed};
    sSeeded = true;
}

void SeedRandom(u32 seed)
{
    sSeed = seed;
    SeedThread(seed);
}

RandomState &GetThreadRandom()
{
    if (!sSeeded) [[unlikely]]
    {
        SeedThread(sSeed + sThreadCount++ * 0x9e3779b9u);
    }
    return sState;
}

Vector3 RandomUnitVector(RandomState &state)
{
    Vector3 v;
    f32 square;
    do
    {
        for (u32 axis = 0; axis < 3; ++axis)
        {
            v[axis] = f32(StepRandom(state) >> 1) * 0x1p-30f - 1;
        }
        // Points outside the ball would favour the cube's corners, and very short vectors would
        // scale badly.
        square = Dot3(v, v);
    } while (square < 0.01f || square > 1);
    return v * (1 / __builtin_sqrtf(square));
}
}
