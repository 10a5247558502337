/*
 * Drives a rate limit with a simulated clock, once from 0 and once across the wrap of 32-bit time.
 */
#include "core/time/rate_limit.h"

#include <gtest/gtest.h>

namespace Kovra
{
TEST(RateLimit, AFewTimesInARowThenOncePerInterval)
{
    for (const u32 start : {0u, ~0u - 700}) // the clock of a server wraps round after 49 days
    {
        RateLimit limit(500, 3);
        u32 taken = 0;
        for (u32 time = 0; time < 2000; time += 10)
        {
            taken += limit.Take(5, start + time);
            EXPECT_TRUE(limit.IsFree(6, start + time));
        }
        // Three takes pass at once, then one each at 500, 1000 and 1500; the next is due at 2000.
        EXPECT_EQ(taken, 3u + 3u);
        EXPECT_TRUE(limit.Take(5, start + 2000));
        for (u64 other = 100; other < 1000; ++other)
        {
            limit.Count(other, start + 2000);
        }
        EXPECT_FALSE(limit.IsFree(5, start + 2000)) << "he isn't forgotten because many others come";
    }
}
}
