#pragma once

// Fuzz tests that run for SECONDS (for example SECONDS=600), with different damage each time:
//
//     Trial trial;
//     while (trial.GoOn())
//     {
//         Bytes file = whole;
//         Damage(file, trial.mRandom);
//         trial.Say("profile");
//         Load(file);
//     }
//
// After a crash or a hang the output names the seed. Start there again with SEED=.

#include "core/maths/random.h"
#include "tests/support/last_words.h"

#include <chrono>
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace Kovra
{
using Bytes = std::vector<u8>;

/// Reads a number from an environment variable.
inline u32 GetWish(const char *name, u32 otherwise)
{
    const char *value = std::getenv(name);
    return value ? static_cast<u32>(std::strtoul(value, nullptr, 10)) : otherwise;
}

inline u32 Choose(RandomState &random, u32 count)
{
    return static_cast<u32>(RandomIntInRange(random, 0, static_cast<i32>(count) - 1));
}

class Trial
{
public:
    /// seconds: used if SECONDS isn't set.
    explicit Trial(u32 seconds = 5) : mEnd(Clock::now() + std::chrono::seconds(GetWish("SECONDS", seconds))) {}
    ~Trial() { mSeed != mFirstSeed ? std::printf("%u times\n", mSeed - mFirstSeed) : 0; }

    bool HasTime() const { return Clock::now() < mEnd && !testing::Test::HasFatalFailure(); }

    /// Returns false when the time is over. Otherwise reseeds the random numbers.
    bool GoOn()
    {
        if (!HasTime())
        {
            return false;
        }
        mRandom = {++mSeed * 0x9E3779B9, 77};
        StepRandom(mRandom); // neighbouring seeds start alike
        StepRandom(mRandom);
        return true;
    }

    /// Sets what a crash report says. Fails if the work takes longer than `seconds`.
    void Say(const std::string &what, u32 seconds = 60) const
    {
        mLastWords.Set(what + ", SEED=" + std::to_string(mSeed - 1), seconds);
    }

    RandomState mRandom;
    const LastWords mLastWords;

private:
    using Clock = std::chrono::steady_clock;

    const Clock::time_point mEnd;
    const u32 mFirstSeed = GetWish("SEED", 1);
    u32 mSeed = mFirstSeed;
};

/// Changes a few of the bytes after `first`: at random, and by putting unexpected values into lengths, counts, offsets,
/// ids and numbers. Also cuts and repeats parts.
void Damage(Bytes &bytes, RandomState &random, u32 first = 0);
}
