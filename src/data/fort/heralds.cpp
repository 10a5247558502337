#include "data/fort/heralds.h"

#include "audio/space/phonon_chunk.h"
#include "data/fort/fort_plan.h"
#include "data/sounds/game_sounds.h"
#include "data/sounds/struck.h"
#include "data/textures/noise.h"

#include <cmath>

namespace Kovra
{
namespace
{
struct HeraldRow
{
    u32 mPhonon;
    const char *mEvent;
    Vector3 mPlace;
    f32 mFullUpTo, mRange; // metres
    f32 mVolume;           // in the yard, all are about as loud as a scream there
    f32 mRoughness;        // of the pitch, between takes
};
constexpr HeraldRow kHeralds[] = {{kHowlPhonon, "Fort.Howl", At(2, -98, -6), 110, 300, 0.9f, 0.07f},
                                  {kKnockPhonon, "Fort.Knock", At(6.5f, 10.4f, -2), 35, 110, 1.5f, 0.05f},
                                  {kStonesPhonon, "Fort.Stones", At(-2, 21, 3), 35, 120, 1.5f, 0.1f},
                                  {kBellPhonon, "Fort.Bell", At(0, -95, -4), 110, 300, 0.85f, 0},
                                  {kHornPhonon, "Fort.Horn", At(-2, -120, -8), 110, 400, 0.65f, 0}};
}

/// A pack, far away.
static Signal MakeHowl(u32 take)
{
    constexpr Voice kPack[] = {{95, 0.75f, 21, 2.2f}, {120, 0.85f, 27, 1.8f}, {80, 0.65f, 17, 2.5f}};
    return Filtered(MakeCry(kPack[take % 3], Cry::Notice, take + 90), Pass::Low, 1400);
}

/// Something heavy hits a wall from its other side. Mortar trickles.
static Signal MakeKnocking(u32 take)
{
    constexpr f32 kBlows[] = {0, 0.55f, 1.1f, 2.3f, 2.8f, 3.35f}; // seconds
    Signal sound = MakeSilence(4.4f);
    u32 blow = 6 * take;
    for (const f32 time : kBlows)
    {
        const Modes wall = {{68, 118, 171, 236, 322}, 0.5f, 0.022f};
        MixInto(sound, WithPeak(MakeModes(wall, blow), 0), 1, time);
        MixInto(sound, WithPeak(Filtered(Struck(MakeNoise(0.14f, blow), 0.001f), Pass::Band, 260), 0), 0.7f, time);
        MixInto(sound, WithPeak(MakeGrains({0.6f, 45, 500, 2600}, blow), 0), 0.12f, time + 0.06f);
        ++blow;
    }
    return WithPeak(sound, -2);
}

/// Stones that come loose under somebody's hands, and bounce down the slope.
static Signal MakeFallingStones(u32 take)
{
    Signal sound = MakeSilence(4);
    for (u32 stone = 0; stone < 5; ++stone)
    {
        f32 time = 0.45f * static_cast<f32>(stone), pause = 0.42f, loudness = 1 - 0.12f * static_cast<f32>(stone);
        for (u32 jump = 0; jump < 6; ++jump)
        {
            const u32 number = (take * 5 + stone) * 6 + jump;
            const f32 pitch = 1 + 0.13f * static_cast<f32>(number % 5);
            const Modes hit = {{310 * pitch, 520 * pitch, 870 * pitch, 1340 * pitch}, 0.09f, 0.03f};
            MixInto(sound, WithPeak(MakeModes(hit, number), 0), loudness, time);
            MixInto(sound, WithPeak(MakeGrains({0.2f, 16, 700, 3800}, number), 0), 0.3f * loudness, time);
            time += pause;
            pause *= 0.78f;
            loudness *= 0.72f;
        }
    }
    return WithPeak(sound, -3);
}

/// A cracked bell: two of its tones beat.
static Signal MakeBell()
{
    constexpr f32 kPrime = 174; // hertz
    constexpr f32 kPartials[][3] = {{0.5f, 0.7f, 4.2f},
                                    {1, 1, 3.4f},
                                    {1.013f, 0.6f, 3},
                                    {1.19f, 0.8f, 2.6f},
                                    {1.5f, 0.35f, 1.8f},
                                    {2, 0.9f, 1.5f},
                                    {2.67f, 0.3f, 0.8f},
                                    {3.01f, 0.3f, 0.6f}};
    constexpr f32 kPause = 2.1f; // seconds
    Signal sound = MakeSilence(3 * kPause + 4.4f);
    for (u32 stroke = 0; stroke < 4; ++stroke)
    {
        for (const auto &[factor, loudness, seconds] : kPartials)
        {
            MixInto(sound, MakeTone({kPrime * factor, seconds, 0.002f}), loudness, kPause * static_cast<f32>(stroke));
        }
    }
    return WithPeak(sound, -2);
}

/// A note on a brass instrument: the louder, the brighter.
static Signal MakeNote(f32 hertz, f32 seconds)
{
    Signal sound = MakeSilence(seconds);
    f32 phase = 0;
    for (size_t i = 0; i < sound.size(); ++i)
    {
        const f32 time = static_cast<f32>(i) / kSignalRate;
        const f32 breath = SmoothStep(0, 0.18f, time) * SmoothStep(seconds, seconds - 0.35f, time);
        const f32 pitch = hertz * (0.97f + 0.03f * SmoothStep(0, 0.12f, time) + 0.002f * std::sin(31 * time));
        phase += 2 * kPi * pitch / kSignalRate;
        f32 partials = 0, loudness = 1;
        for (u32 partial = 1; partial <= 12; ++partial)
        {
            partials += loudness * std::sin(phase * static_cast<f32>(partial));
            loudness *= 0.52f + 0.3f * breath;
        }
        sound[i] = partials * breath;
    }
    return sound;
}

static Signal MakeHorn()
{
    Signal sound = MakeSilence(6.5f);
    for (const f32 echo : {0.0f, 0.55f}) // from the mountains
    {
        const f32 loudness = echo > 0 ? 0.3f : 1.0f;
        MixInto(sound, WithPeak(MakeNote(147, 1.3f), 0), loudness, echo);
        MixInto(sound, WithPeak(MakeNote(220, 3.6f), 0), loudness, 1.35f + echo);
    }
    return WithPeak(Filtered(sound, Pass::Low, 2400), -1);
}

static std::vector<Signal> MakeTakes(u32 phonon)
{
    switch (phonon)
    {
    case kHowlPhonon:
        return {MakeHowl(0), MakeHowl(1), MakeHowl(2)};
    case kKnockPhonon:
        return {MakeKnocking(0), MakeKnocking(1)};
    case kStonesPhonon:
        return {MakeFallingStones(0), MakeFallingStones(1)};
    case kBellPhonon:
        return {MakeBell()};
    default:
        return {MakeHorn()};
    }
}

void WriteHeralds(Stream &file, std::vector<PhononData> &phonons)
{
    for (const HeraldRow &row : kHeralds)
    {
        const FadeCurve falloff = MakeFalloff(row.mFullUpTo, row.mRange);
        const SoundEventSettings settings = {.mFlags = kSoundReverb | kSoundDucksOthers,
                                             .mVolume = {row.mVolume, row.mVolume},
                                             .mPitch = {1 - row.mRoughness, 1 + row.mRoughness},
                                             .mMixerState = HashName(kHeraldMixerState)};
        WriteComputedSound(file, {row.mEvent, kHeraldCategory, {}, settings, &falloff}, MakeTakes(row.mPhonon));
        phonons.push_back({.mGuid = row.mPhonon,
                           .mEvent = HashName(row.mEvent),
                           .mSettings = {.mFlags = 0, // silent until the level switches it
                                         .mPosition = row.mPlace,
                                         .mMinDistance = 2,
                                         .mRadius = row.mRange,
                                         .mOuterRadius = row.mRange + 2}});
    }
}
}
