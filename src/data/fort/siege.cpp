/*
 * Computes six sounds out of struck modes, tones, noise and grains, and writes each as a sound
 * event. The Make functions start from silence of the full length and mix their layers into it.
 * Each layer is first brought to a peak of 0 decibels, so that the factor behind it alone sets its
 * share. WriteSiegeSounds then gives the finished signals their final peak and their range from
 * one table.
 */
#include "data/fort/siege.h"

#include "data/sounds/game_sounds.h"
#include "data/sounds/struck.h"

namespace Kovra
{
/// A chain that runs over a drum, pull by pull, and iron that grinds in its groove.
static Signal MakeChain(f32 seconds)
{
    constexpr u32 kPulls = 9;
    constexpr f32 kLink = 0.055f; // seconds
    Signal sound = MakeSilence(seconds);
    // Counts on through all pulls. As nine links meet five pitches, each pull starts at another
    // pitch than the one before: link 0 has 1, link 9 has 1.36, link 18 has 1.27. It also varies
    // the modes from link to link.
    u32 link = 0;
    for (u32 pull = 0; pull < kPulls; ++pull)
    {
        // For 7 seconds the pulls are 0.78 seconds apart. Their nine links take about 0.5, which
        // leaves a short rest before the next.
        const f32 start = seconds * static_cast<f32>(pull) / kPulls;
        for (u32 i = 0; i < 9; ++i)
        {
            const f32 pitch = 1 + 0.09f * static_cast<f32>(link % 5);
            const Modes iron = {{620 * pitch, 1130 * pitch, 1870 * pitch, 2950 * pitch, 4300 * pitch}, 0.16f, 0.012f};
            // Links grow quieter within a pull, from 0.75 down to 0.35, so that each pull starts
            // with a jerk.
            MixInto(sound,
                    WithPeak(MakeModes(iron, link), 0),
                    0.75f - 0.05f * static_cast<f32>(i),
                    start + kLink * static_cast<f32>(i));
            ++link;
        }
        const Signal grinding = Struck(MakeNoise(0.5f, 40 + pull), 0.05f);
        MixInto(sound, WithPeak(Filtered(grinding, Pass::Band, 310, 3), 0), 0.5f, start + 0.04f);
        MixInto(sound, WithPeak(MakeTone({74, 0.3f, 0.01f, 0.8f}), 0), 0.4f, start);
    }
    return sound;
}

/// Half a ton of iron on stone.
static Signal MakeGateStrike()
{
    Signal sound = MakeSilence(3.6f);
    // Mixes one impact at the given time. take varies the modes, noise and grains, so that two
    // impacts don't sound like copies.
    const auto strike = [&](f32 time, f32 loudness, u32 take)
    {
        const Modes bars = {{143, 236, 389, 617, 948, 1490}, 2.6f, 0.0035f};
        const Modes rattle = {{820, 1370, 2240, 3380}, 0.4f, 0.006f};
        MixInto(sound, WithPeak(MakeModes(bars, take), 0), 0.7f * loudness, time);
        MixInto(sound, WithPeak(MakeModes(rattle, take), 0), 0.35f * loudness, time + 0.01f);
        MixInto(sound, WithPeak(MakeTone({52, 0.5f, 0.003f, 0.7f}), 0), 0.9f * loudness, time);
        MixInto(
            sound, WithPeak(Filtered(Struck(MakeNoise(0.2f, take), 0.001f), Pass::Low, 900), 0), 0.6f * loudness, time);
        MixInto(sound, WithPeak(MakeGrains({0.9f, 60, 600, 3400}, take), 0), 0.15f * loudness, time + 0.08f);
    };
    strike(0, 1, 1);
    // The gate bounces once: a second impact at about a third of the loudness.
    strike(0.29f, 0.35f, 2);
    return sound;
}

/// Stones that fall on stones, many at first.
static Signal MakeFall(f32 seconds, u32 stones, f32 lowest, u32 take)
{
    // The extra 0.6 seconds leave room for the last stones to ring out.
    Signal sound = MakeSilence(seconds + 0.6f);
    for (u32 stone = 0; stone < stones; ++stone)
    {
        const f32 share = static_cast<f32>(stone) / static_cast<f32>(stones);
        // 7 and 9 have no common factor, so any nine stones in a row go through all nine pitches
        // in a mixed order, from lowest up to 2.36 times as high.
        const f32 pitch = lowest * (1 + 0.17f * static_cast<f32>((stone * 7 + take) % 9));
        const Modes hit = {{pitch, 1.7f * pitch, 2.6f * pitch, 4.3f * pitch}, 0.16f, 0.03f};
        // Bends the even spacing so that stones crowd at the start: half of them have fallen after
        // 0.5 * 0.8 = 40 percent of the time.
        const f32 time = seconds * share * (0.6f + 0.4f * share);
        // Later stones are quieter. 31 * take keeps the seeds of the two falls apart: 31 to 56 for
        // the wall, 62 to 105 for the roof.
        MixInto(sound, WithPeak(MakeModes(hit, stone + 31 * take), 0), 0.8f * (1 - 0.7f * share), time);
    }
    MixInto(
        sound, WithPeak(MakeGrains({seconds, 60 * static_cast<u32>(seconds + 1), 350, 3000}, take), 0), 0.3f, 0.05f);
    return sound;
}

static Signal MakeWallBurst()
{
    Signal sound = MakeFall(1.5f, 26, 190, 1);
    MixInto(sound, WithPeak(MakeTone({46, 0.8f, 0.004f, 0.6f}), 0), 1);
    MixInto(sound, WithPeak(Filtered(Struck(MakeNoise(0.6f, 5), 0.002f), Pass::Low, 700), 0), 0.9f);
    return sound;
}

static Signal MakeRockfall()
{
    Signal sound = MakeFall(3.2f, 44, 110, 2);
    // 3.6 seconds fit into the 3.8 that MakeFall returns for a fall of 3.2.
    const Signal rumble = Struck(MakeNoise(3.6f, 6), 0.25f);
    MixInto(sound, WithPeak(Filtered(rumble, Pass::Low, 130), 0), 1);
    return sound;
}

/// Earth that is pushed up from below, and falls back.
static Signal MakeEarth()
{
    constexpr f32 kSeconds = 3.6f;
    Signal sound = MakeSilence(kSeconds + 0.6f);
    MixInto(sound, WithPeak(Filtered(Struck(MakeNoise(kSeconds, 8), 0.3f), Pass::Low, 150), 0), 1);
    MixInto(sound, WithPeak(MakeGrains({kSeconds, 300, 160, 1300}, 8), 0), 0.7f);
    // Uneven gaps, so that the thuds don't fall into a beat.
    for (const f32 time : {0.1f, 0.9f, 1.5f, 2.4f})
    {
        MixInto(sound, WithPeak(MakeTone({58, 0.25f, 0.01f, 0.6f}), 0), 0.8f, time);
    }
    return sound;
}

void WriteSiegeSounds(Stream &file)
{
    struct Row
    {
        const char *mName;
        Signal mSignal;
        f32 mPeak, mFullUpTo, mRange; // decibels, metres
    };
    const Row rows[] = {{kGateChainSound, MakeChain(7), -5, 14, 90},
                        {kGateStopSound, WithPeak(MakeModes({{96, 210, 430, 790}, 0.5f, 0.02f}, 3), -5), -6, 8, 60},
                        {kGateStrikeSound, MakeGateStrike(), -1, 20, 120},
                        {kWallBurstSound, MakeWallBurst(), -1, 20, 110},
                        {kRockfallSound, MakeRockfall(), -1, 20, 110},
                        {kEarthSound, MakeEarth(), -3, 12, 80}};
    // The peak is set last, because layers that each reach 0 decibels can add up to more once they
    // are mixed.
    for (const Row &row : rows)
    {
        // Passed on by address below, so it has to live until the sound is written.
        const FadeCurve falloff = MakeFalloff(row.mFullUpTo, row.mRange);
        const SoundEventSettings settings = {.mFlags = kSoundReverb | kSoundEnvironment, .mPitch = {0.98f, 1.02f}};
        WriteComputedSound(
            file, {row.mName, kHeraldCategory, {}, settings, &falloff}, {WithPeak(row.mSignal, row.mPeak)});
    }
}
}
