/*
 * Checks the random generator and the helpers built on it: ranges, unit vectors, directions within
 * a cone, and index sequences that repeat nothing until they are reseeded. Most checks draw many
 * values and test a property of the whole set, as single draws aren't known beforehand.
 */
#include "core/maths/random.h"

#include "core/maths/random_cone.h"
#include "core/maths/shuffled_sequence.h"

#include <gtest/gtest.h>

#include <cmath>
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
    // A range whose end lies below its start gives the start.
    EXPECT_EQ(RandomIntInRange(5, 2), 5);
    std::set<i32> seen;
    for (u32 i = 0; i < 1000; ++i)
    {
        seen.insert(RandomIntInRange(-2, 3));
        const f32 value = RandomFloatInRange(2, 3);
        EXPECT_TRUE(value >= 2 && value < 3);
        EXPECT_NEAR(Length3(RandomUnitVector()), 1, 1e-5f);
    }
    // Both ends of an integer range can be drawn, unlike the upper end of a float range.
    EXPECT_EQ(seen, (std::set<i32>{-2, -1, 0, 1, 2, 3}));
    // The count of values doesn't fit in 32 bits and would wrap to 0; the call only has to return.
    RandomIntInRange(i32(0x80000000), 0x7fffffff); // 2^32 values
}

TEST(Random, ConesHaveAnInnerAndAnOuterEdge)
{
    for (const Vector3 &axis : {Vector3{0, 0, 3}, Vector3{0, -1, 0}, Vector3{2, 1, -4}})
    {
        Vector3 sum;
        for (u32 i = 0; i < 2000; ++i)
        {
            const Vector3 way = RandomDirectionInCone(axis, 0.5f, 0.2f);
            // Rounding can lift the dot product just above 1, where acos gives NaN.
            const f32 angle = std::acos(std::fmin(Dot3(way, Normalised(axis)), 1.0f));
            ASSERT_NEAR(Length3(way), 1, 1e-5f);
            ASSERT_TRUE(angle > 0.199f && angle < 0.501f) << angle;
            sum += way;
        }
        // Sideways parts cancel only if the directions spread evenly round the axis.
        EXPECT_GT(Dot3(Normalised(sum), Normalised(axis)), 0.999f) << "all around";
        // With the inner angle larger than the outer one, the axis itself comes back, normalised.
        EXPECT_EQ(RandomDirectionInCone(axis, 0.2f, 0.5f), Normalised(axis));
        const f32 length = Length3(RandomScaledDirectionInCone(axis, 0.5f, 0, 4, 3));
        EXPECT_TRUE(length > 2.999f && length < 4.001f);
    }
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
            // A used-up sequence keeps answering -1 until it is reseeded; one of length 0 does so
            // from the start.
            EXPECT_EQ(NextShuffledIndex(sequence), -1);
            EXPECT_EQ(NextShuffledIndex(sequence), -1);
            ReseedShuffledSequence(sequence);
        }
    }
}
}
