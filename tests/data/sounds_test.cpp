#include "data/sounds/nature.h"
#include "data/sounds/struck.h"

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
        // The loop's seam must not bend more than the wave does next to it.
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

/// Returns 1 if the signals differ only in loudness and starting point.
static f64 Compare(const Signal &one, const Signal &other)
{
    constexpr size_t kLongest = kSignalRate / 100, kCompared = kSignalRate / 10;
    f64 most = 0;
    for (size_t shift = 0; shift < kLongest; ++shift)
    {
        f64 product = 0, ofOne = 0, ofOther = 0;
        for (size_t i = 0; i + shift < std::min({one.size(), other.size(), kCompared}); ++i)
        {
            product += one[i + shift] * other[i];
            ofOne += one[i + shift] * one[i + shift];
            ofOther += other[i] * other[i];
        }
        most = std::max(most, std::abs(product) / std::sqrt(ofOne * ofOther));
    }
    return most;
}

TEST(ComputedSounds, DifferFromTakeToTake)
{
    constexpr Signal (*kMakers[])(u32 take) = {[](u32 take) { return MakeStep(Ground::Stone, Pace::Run, take); },
                                               [](u32 take) {
                                                   return MakeCry({82, 0.92f, 31}, Cry::Pain, take);
                                               },
                                               MakeBlow,
                                               MakeBodyFall};
    for (const auto &make : kMakers)
    {
        const Signal takes[] = {make(0), make(1), make(2)};
        for (u32 i = 0; i < 3; ++i)
        {
            EXPECT_LT(Compare(takes[i], takes[(i + 1) % 3]), 0.93) << &make - kMakers;
        }
    }
}
}
