// The sounds of vehicles. The game changes pitch and volume of the loops, so each loop is for one state: an idling
// engine, a working one, rolling wheels.

#include "data/sounds/game_sounds.h"
#include "data/sounds/nature.h"
#include "data/sounds/struck.h"
#include "data/textures/noise.h"
#include "data/vehicles/vehicles.h"

#include <cmath>

namespace Kovra
{
/// Six cylinders firing in turn, each with its own sound.
static Signal MakeEngine(f32 firings, f32 work, u32 take)
{
    constexpr f32 kSeconds = 2.4f;
    const auto count = static_cast<u32>(std::lround(kSeconds * firings / 6)) * 6;
    Signal bangs = MakeSilence(kSeconds);
    for (u32 firing = 0; firing < count; ++firing)
    {
        const u32 cylinder = firing % 6;
        const f32 loudness = Roll(take, cylinder, 0.72f, 1) * Roll(take + 1, firing, 0.88f, 1);
        const f32 time =
            kSeconds * static_cast<f32>(firing) / static_cast<f32>(count) + Roll(take + 2, cylinder, 0, 0.0015f);
        MixInto(bangs, MakeTone({.mHertz = 74, .mDecay = 0.07f, .mAttack = 0.002f, .mGlide = 0.6f}), loudness, time);
        MixInto(bangs,
                MakeTone({.mHertz = 151, .mDecay = 0.045f, .mAttack = 0.001f, .mGlide = 0.75f}),
                0.6f * loudness,
                time);
        const Signal gas = Struck(MakeNoise(0.035f, take + firing), 0.001f);
        MixInto(bangs, Filtered(gas, Pass::Band, 420 + 500 * work, 0.8f), (0.5f + work) * loudness, time);
    }
    Signal sound = WithLevel(Filtered(bangs, Pass::Low, 1100 + 1900 * work), -17);
    // Valves, fan and gears.
    Signal clatter = MakeSilence(kSeconds);
    for (u32 tick = 0; tick < 2 * count; ++tick)
    {
        const Modes valve = {{1900 + 130 * Roll(take + 3, tick % 12, 0, 1), 3300, 5200}, 0.012f, 0.01f};
        MixInto(clatter,
                MakeModes(valve, tick % 12),
                Roll(take + 4, tick, 0.5f, 1),
                kSeconds * (static_cast<f32>(tick) + 0.3f) / (2 * static_cast<f32>(count)));
    }
    MixInto(sound, WithLevel(clatter, -39));
    MixInto(sound, WithLevel(Filtered(MakeNoise(kSeconds, take + 5), Pass::Band, 800, 0.9f), -36 + 5 * work));
    return WithLevel(sound, -18);
}

/// Tyres on a dirt road, stones under them, and rattling boards and chains.
static Signal MakeRolling(u32 take)
{
    constexpr f32 kSeconds = 3.2f;
    Signal sound = WithLevel(
        Multiplied(Filtered(MakeNoise(kSeconds, take), Pass::Low, 240), MakeSwell(kSeconds, 5, take + 1, 0.6f, 1)),
        -24);
    MixInto(sound, WithLevel(Filtered(MakeNoise(kSeconds, take + 2), Pass::Band, 1500, 0.5f), -33));
    MixInto(sound, WithLevel(MakeGrains({kSeconds, 420, 900, 5200}, take + 3), -30));
    for (u32 knock = 0; knock < 14; ++knock)
    {
        const f32 pitch = Roll(take + 4, knock, 0.8f, 1.3f);
        const Modes board = {{160 * pitch, 290 * pitch, 470 * pitch, 760 * pitch}, 0.09f, 0.03f};
        const Modes chain = {{2100 * pitch, 3400 * pitch, 4700 * pitch}, 0.06f, 0.006f};
        MixInto(sound,
                WithPeak(MakeModes(knock % 3 ? board : chain, take + knock), 0),
                Roll(take + 5, knock, 0.03f, 0.14f),
                Roll(take + 6, knock, 0, kSeconds));
    }
    return WithLevel(sound, -21);
}

/// Links that hit the ground one after the other, squeal on the wheels and shake the earth.
static Signal MakeTracks(u32 take)
{
    constexpr f32 kSeconds = 3;
    constexpr u32 kLinks = 54;
    Signal sound = WithLevel(
        Multiplied(Filtered(MakeNoise(kSeconds, take), Pass::Low, 130), MakeSwell(kSeconds, 9, take + 1, 0.6f, 1)),
        -20);
    for (u32 link = 0; link < kLinks; ++link)
    {
        const f32 time = kSeconds * (static_cast<f32>(link) + Roll(take + 2, link, -0.12f, 0.12f) + 0.5f) / kLinks;
        const f32 pitch = Roll(take + 3, link % 9, 0.85f, 1.2f);
        const Modes plate = {{310 * pitch, 690 * pitch, 1180 * pitch, 1930 * pitch, 3050 * pitch}, 0.07f, 0.012f};
        MixInto(sound, WithPeak(MakeModes(plate, take + link), 0), Roll(take + 4, link, 0.08f, 0.17f), time);
    }
    for (u32 squeal = 0; squeal < 5; ++squeal)
    {
        const f32 hertz = Roll(take + 5, squeal, 900, 1700);
        const Modes axle = {{hertz, 2.01f * hertz, 3.03f * hertz}, 0.3f, 0.05f};
        MixInto(sound,
                WithPeak(MakeModes(axle, take + squeal), 0),
                Roll(take + 6, squeal, 0.02f, 0.06f),
                Roll(take + 7, squeal, 0, kSeconds));
    }
    return WithLevel(sound, -18);
}

/// The teeth of a turret that is turned by hand.
static Signal MakeTurret(u32 take)
{
    constexpr f32 kSeconds = 2;
    Signal sound = WithLevel(Filtered(MakeNoise(kSeconds, take), Pass::Band, 520, 1.5f), -30);
    for (u32 tooth = 0; tooth < 40; ++tooth)
    {
        const Modes gear = {{640, 1370, 2240}, 0.03f, 0.01f};
        MixInto(sound, WithPeak(MakeModes(gear, take + tooth), 0), 0.06f, kSeconds * (f32(tooth) + 0.5f) / 40);
    }
    return WithLevel(sound, -24);
}

/// Two reeds a third apart, blown twice.
static Signal MakeHorn()
{
    constexpr f32 kBlasts[][2] = {{0, 0.22f}, {0.34f, 0.6f}}; // start and length in seconds
    Signal sound = MakeSilence(1);
    for (const auto &[start, seconds] : kBlasts)
    {
        Signal blast = MakeSilence(seconds);
        for (size_t i = 0; i < blast.size(); ++i)
        {
            const f32 time = static_cast<f32>(i) / kSignalRate;
            const f32 breath = SmoothStep(0, 0.015f, time) * SmoothStep(seconds, seconds - 0.05f, time);
            for (const f32 hertz : {311.0f, 392.0f})
            {
                for (f32 partial = 1; partial <= 9; ++partial)
                {
                    blast[i] += breath * std::sin(2 * kPi * hertz * partial * time) / std::sqrt(partial);
                }
            }
        }
        MixInto(sound, blast, 1, start);
    }
    return WithLevel(Filtered(sound, Pass::Band, 1100, 0.6f), -21);
}

void WriteVehicleSounds(Stream &file)
{
    struct Row
    {
        const char *mName;
        f32 mFullUpTo, mRange; // metres
        std::vector<Signal> mTakes;
        bool mLoops = true;
    };
    const Row rows[] = {{kIdleEngineSound, 4, 70, {MakeEngine(30, 0, 11)}},
                        {kEngineSound, 6, 140, {MakeEngine(75, 1, 31)}},
                        {kRollingSound, 4, 70, {MakeRolling(51)}},
                        {kTankIdleSound, 6, 130, {MakeEngine(21, 0.3f, 71)}},
                        {kTankEngineSound, 12, 260, {MakeEngine(52, 1, 91)}},
                        {kTracksSound, 12, 230, {MakeTracks(111)}},
                        {kTurretSound, 4, 60, {MakeTurret(131)}},
                        {kVehicleFireSound, 4, 45, {MakeFire(8, 61)}},
                        {kVehicleHornSound, 12, 160, {MakeHorn()}, false}};
    for (const Row &row : rows)
    {
        const FadeCurve falloff = MakeFalloff(row.mFullUpTo, row.mRange);
        const SoundEventSettings settings = {.mFlags = kSoundOcclusion | kSoundReverb | kSoundEnvironment,
                                             .mLooping = row.mLoops,
                                             .mFadeInTime = row.mLoops ? 0.3f : 0,
                                             .mMaxDistance = row.mRange,
                                             .mAudibleDistance = row.mRange};
        WriteComputedSound(file, {row.mName, kEffectsCategory, {}, settings, &falloff}, row.mTakes);
    }
}
}
