#pragma once

// Cheap random numbers for play and pictures. The same seed gives the same numbers. Never for keys, tokens or session
// ids: anybody can work out the next number from a few earlier ones.
//
// Any thread: each has a generator of its own, and SeedRandom sets the one of the thread that calls it. An object that
// must repeat its numbers keeps a RandomState itself.

#include "core/maths/vector.h"

namespace Kovra
{
struct RandomState
{
    u32 x = ~0u, y = 0;
};

/// The next 32 bits. The lowest one is the least random.
constexpr u32 StepRandom(RandomState &state)
{
    state.x = (state.x << 16) + u32(i32(state.x) >> 16) + state.y;
    state.y += state.x;
    return state.x;
}

void SeedRandom(u32 seed);

/// The calling thread's generator.
RandomState &GetThreadRandom();

/// While it lives, the calling thread draws from another generator. For work whose amount is chance, so that nothing
/// else depends on it: a game that is fed the same input in the same frames goes the same way.
class RandomScope
{
public:
    explicit RandomScope(RandomState &state) : mState(state), mOwn(GetThreadRandom()) { GetThreadRandom() = state; }
    ~RandomScope()
    {
        mState = GetThreadRandom();
        GetThreadRandom() = mOwn;
    }
    RandomScope(const RandomScope &) = delete;
    RandomScope &operator=(const RandomScope &) = delete;

private:
    RandomState &mState;
    RandomState mOwn;
};

/// 0 to below 1.
inline f32 RandomUnitFloat(RandomState &state)
{
    const f32 value = f32(StepRandom(state) >> 1) * 0x1p-31f;
    return value < 1 ? value : 0x1.fffffep-1f; // the largest draws round up to 1
}

/// Both ends are possible. An end below the start gives the start.
inline i32 RandomIntInRange(RandomState &state, i32 from, i32 to)
{
    const u32 count = u32(to > from ? to : from) - u32(from) + 1;
    const u32 draw = StepRandom(state) >> 1;
    return i32(u32(from) + (count ? draw % count : draw));
}

inline f32 RandomFloatInRange(RandomState &state, f32 from, f32 to)
{
    return from + RandomUnitFloat(state) * (to - from);
}

/// Of length 1.
Vector3 RandomUnitVector(RandomState &state);

inline f32 RandomUnitFloat()
{
    return RandomUnitFloat(GetThreadRandom());
}
inline f32 RandomFloatInRange(f32 from, f32 to)
{
    return RandomFloatInRange(GetThreadRandom(), from, to);
}
inline i32 RandomIntInRange(i32 from, i32 to)
{
    return RandomIntInRange(GetThreadRandom(), from, to);
}
inline Vector3 RandomUnitVector()
{
    return RandomUnitVector(GetThreadRandom());
}
}
