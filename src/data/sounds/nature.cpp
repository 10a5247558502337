#include "data/sounds/nature.h"

#include "data/textures/noise.h"

#include <cmath>

namespace Kovra
{
namespace
{
/// A sequence of random numbers. Draw only one in an expression: the order of evaluation isn't fixed.
struct Dice
{
    f32 Roll(f32 from, f32 to) { return BlendValue(from, to, Scatter(mCount++, 1, mSeed)); }
    /// Each octave is equally likely.
    f32 RollOctaves(f32 from, f32 to) { return from * std::pow(to / from, Roll(0, 1)); }

    u32 mSeed;
    i32 mCount = 0;
};
}

static constexpr f32 kLowestHertz = 45; // anything lower only moves the loudspeakers

Signal MakeWind(const Wind &wind, u32 seed, u32 side)
{
    constexpr f32 kGustsInSecond = 0.2f;
    constexpr f32 kHighestHertz = 5000;
    const auto gusts = [&](f32 lull, f32 gust) { return MakeSwell(wind.mSeconds, kGustsInSecond, seed, lull, gust); };
    const u32 take = 16 * seed + 8 * side;
    const auto noise = [&](u32 layer) { return MakeNoise(wind.mSeconds, take + layer); };

    const Signal roar = Filtered(noise(0), Pass::Low, gusts(wind.mLullHertz, wind.mGustHertz), 1.1f);
    Signal sound = WithLevel(Multiplied(roar, MakeSwell(wind.mSeconds, 1.5f, take, 0.7f, 1)), 0);

    const Signal hiss = Filtered(noise(1), Pass::Band, gusts(1500, 2800));
    MixInto(sound, WithLevel(Multiplied(hiss, gusts(0.15f, 1)), wind.mHiss));

    // The faster air passes an edge, the higher it whistles.
    Signal whistle = MakeSilence(wind.mSeconds);
    for (const f32 overtone : {1.0f, 1.62f})
    {
        const f32 hertz = wind.mWhistleHertz * overtone;
        MixInto(
            whistle, Filtered(noise(2), Pass::Band, gusts(0.7f * hertz, 1.25f * hertz), 28), 1 / (overtone * overtone));
    }
    MixInto(sound, WithLevel(Multiplied(whistle, gusts(0.1f, 1)), wind.mWhistle));

    sound = Filtered(Filtered(sound, Pass::Low, kHighestHertz), Pass::High, kLowestHertz);
    return WithLevel(Multiplied(sound, gusts(0.55f, 1)), wind.mLevel);
}

/// Wood bursts in small clusters, most of them faint.
static Signal MakeCrackles(f32 seconds, Dice &dice)
{
    constexpr f32 kClustersInSecond = 9;
    Signal sound = MakeSilence(seconds);
    for (f32 left = seconds * kClustersInSecond; left > 0; --left)
    {
        f32 time = dice.Roll(0, seconds);
        const f32 strength = 0.2f + std::pow(dice.Roll(0, 1), 3.0f);
        for (f32 cracks = dice.RollOctaves(0.5f, 5); cracks > 0; --cracks)
        {
            const f32 length = dice.RollOctaves(0.004f, 0.03f);
            const Signal burst = Struck(MakeNoise(length, u32(dice.mCount) + dice.mSeed), 0.0002f);
            const Signal crack = WithPeak(Filtered(burst, Pass::Band, dice.RollOctaves(900, 5500), 1.6f), 0);
            MixInto(sound, crack, strength * dice.Roll(0.3f, 1), time);
            time += dice.RollOctaves(0.006f, 0.07f);
        }
    }
    return sound;
}

Signal MakeFire(f32 seconds, u32 seed)
{
    Dice dice = {seed};
    Signal sound = WithPeak(MakeCrackles(seconds, dice), -3);

    const Signal flames = Filtered(MakeNoise(seconds, seed), Pass::Low, MakeSwell(seconds, 3, seed, 110, 380));
    const Signal flutter = MakeSwell(seconds, 5, seed + 1, 0.35f, 1);
    MixInto(sound, WithLevel(Filtered(Multiplied(flames, flutter), Pass::High, 2 * kLowestHertz), -33));

    const Signal sizzle = Filtered(MakeNoise(seconds, seed + 1), Pass::Band, 4200);
    MixInto(sound, WithLevel(Multiplied(sizzle, MakeSwell(seconds, 9, seed + 2, 0.05f, 1)), -47));
    return sound;
}

/// Air bubbles in water ring like bells: the smaller, the higher and shorter. The pitch rises as they come up.
static Signal MakeBubble(f32 hertz, f32 rise)
{
    constexpr f32 kWaves = 60;
    return MakeTone({.mHertz = hertz, .mDecay = kWaves / hertz, .mAttack = 0.0008f, .mGlide = rise});
}

Signal MakeBrook(f32 seconds, u32 seed)
{
    constexpr f32 kBubblesInSecond = 260;
    Dice dice = {seed};
    Signal bubbles = MakeSilence(seconds);
    for (f32 left = seconds * kBubblesInSecond; left > 0; --left)
    {
        const f32 hertz = dice.RollOctaves(380, 3600);
        const f32 rise = dice.Roll(1.1f, 1.9f);
        const f32 gain = dice.RollOctaves(0.05f, 1) / std::sqrt(hertz);
        MixInto(bubbles, MakeBubble(hertz, rise), gain, dice.Roll(0, seconds));
    }
    Signal sound = WithLevel(bubbles, -23);
    const Signal rush = Filtered(MakeNoise(seconds, seed), Pass::Band, MakeSwell(seconds, 2, seed, 900, 1700), 0.5f);
    MixInto(sound, WithLevel(Filtered(rush, Pass::Low, 5000), -28));
    return sound;
}

Signal MakeDrip(u32 seed, bool isInShaft)
{
    constexpr f32 kBubbleDelay = 0.012f; // the drop must make its hole first
    constexpr f32 kEchoDelay = 0.047f;   // eight metres down and up again
    constexpr u32 kEchoes = 14;
    Dice dice = {seed};
    Signal drop = MakeSilence(0.12f);
    MixInto(drop, Filtered(Struck(MakeNoise(0.006f, seed), 0.0002f), Pass::Band, 3800), 0.5f);
    const f32 hertz = dice.RollOctaves(750, 1500);
    MixInto(drop, MakeBubble(hertz, dice.Roll(1.8f, 2.8f)), 1, kBubbleDelay);

    Signal sound = MakeSilence(isInShaft ? 0.8f : 0.12f);
    for (u32 echo = 0; echo <= (isInShaft ? kEchoes : 0); ++echo)
    {
        MixInto(sound, drop, DecibelsToGain(-3.5f * f32(echo)), kEchoDelay * f32(echo));
        drop = Filtered(drop, Pass::Low, 2600);
    }
    return WithPeak(sound, isInShaft ? -7 : -12);
}
}
