#include "core/maths/random.h"

#include "core/maths/shuffled_sequence.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>

namespace Kovra
{
TEST(Random, RepeatsFromASeed)
{
    RandomState state;
    EXPECT_EQ(StepRandom(state), 0xfffeffffu);
    EXPECT_EQ(state.y, 0xfffeffffu);

    for (const u32 seed : {0u, 12345u})
    {
        SeedRandom(seed);
        const f32 first = RandomUnitFloat();
        std::thread([] { RandomUnitFloat(); }).join(); // another thread's draws are its own
        const f32 second = RandomUnitFloat();
        SeedRandom(seed);
        EXPECT_EQ(RandomUnitFloat(), first);
        EXPECT_EQ(RandomUnitFloat(), second);
    }
}

TEST(Random, StaysInRange)
{
    RandomState highest{0, 0xffffffff}; // the next draw is the largest there is
    EXPECT_LT(RandomUnitFloat(highest), 1);

    EXPECT_EQ(RandomIntInRange(5, 5), 5);
    EXPECT_EQ(RandomIntInRange(5, 2), 5);
    std::set<i32> seen;
    for (u32 i = 0; i < 1000; ++i)
    {
        seen.insert(RandomIntInRange(-2, 3));
        const f32 value = RandomFloatInRange(2, 3);
        EXPECT_TRUE(value >= 2 && value < 3);
        EXPECT_NEAR(Length3(RandomUnitVector()), 1, 1e-5f);
    }
    EXPECT_EQ(seen, (std::set<i32>{-2, -1, 0, 1, 2, 3}));
    RandomIntInRange(i32(0x80000000), 0x7fffffff); // 2^32 values
}

TEST(Random, ShuffledSequenceGivesEachIndexOnce)
{
    for (const u32 length : {0u, 1u, 2u, 3u, 10u, 251u, 252u, 5000u, 13001u})
    {
        ShuffledIndexSequence sequence;
        InitShuffledSequence(sequence, length);
        for (u32 round = 0; round < 20; ++round)
        {
            std::set<i32> seen;
            for (u32 i = 0; i < length; ++i)
            {
                seen.insert(NextShuffledIndex(sequence));
            }
            EXPECT_EQ(seen.size(), length);
            EXPECT_TRUE(seen.empty() || (*seen.begin() == 0 && *seen.rbegin() == i32(length) - 1));
            EXPECT_EQ(NextShuffledIndex(sequence), -1);
            EXPECT_EQ(NextShuffledIndex(sequence), -1);
            ReseedShuffledSequence(sequence);
        }
    }
}
}
