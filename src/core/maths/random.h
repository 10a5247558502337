#pragma once

// Cheap random numbers for gameplay and graphics. The same seed gives the same numbers. Never use them for keys, tokens
// or session ids: the next number can be calculated from a few earlier ones.
//
// Thread-safe: each thread has its own generator, and SeedRandom seeds that of the calling thread. Objects that must
// repeat their numbers keep a RandomState themselves.

#include "core/maths/vector.h"

namespace Kovra
{
struct RandomState
{
    u32 x = ~0u, y = 0;
};

/// Returns the next 32 bits. The lowest bit is the least random.
constexpr u32 StepRandom(RandomState &state)
{
    state.x = (state.x << 16) + u32(i32(state.x) >> 16) + state.y;
    state.y += state.x;
    return state.x;
}

void SeedRandom(u32 seed);

/// Returns the calling thread's generator.
RandomState &GetThreadRandom();

/// Makes the calling thread use another generator during the scope. For work that draws an unpredictable number of
/// values, so that the rest of the game stays deterministic: the same input in the same frames gives the same result.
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

/// Returns 0 to less than 1.
inline f32 RandomUnitFloat(RandomState &state)
{
    const f32 value = f32(StepRandom(state) >> 1) * 0x1p-31f;
    return value < 1 ? value : 0x1.fffffep-1f; // the largest draws round up to 1
}

/// Includes both ends. Returns `from` if `to` is smaller.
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

/// Returns a random unit vector.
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
