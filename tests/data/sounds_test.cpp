#include "data/sounds/nature.h"

#include "tests/support/sound_output.h"

namespace Kovra
{
TEST(ComputedSounds, LoopsHaveNoSeamAndDoNotClip)
{
    const Signal loops[] = {MakeWind({3, -21, 260, 1000, -11, -6}, 1, 0),
                            MakeWind({2, -40, 80, 120}, 2, 1),
                            MakeFire(3, 1),
                            MakeBrook(2, 1)};
    for (const Signal &loop : loops)
    {
        // Across the seam it bends no more than just before and behind it.
        const auto bendAt = [&](i32 place)
        {
            const auto at = [&](i32 index) { return loop[(loop.size() + index) % loop.size()]; };
            return std::abs(at(place - 1) - 2 * at(place) + at(place + 1));
        };
        f32 usual = 0;
        for (i32 place = 3; place < 200; ++place)
        {
            usual = std::max({usual, bendAt(place), bendAt(-place)});
        }
        EXPECT_LE(std::max(bendAt(-1), bendAt(0)), usual) << &loop - loops;
        EXPECT_LT(std::max(std::ranges::max(loop), -std::ranges::min(loop)), 0.9f) << &loop - loops;
    }
}
}
