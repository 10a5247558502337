#include "data/fort/deeds.h"

#include "audio/space/phonon_chunk.h"
#include "data/fort/fort_plan.h"
#include "data/sounds/game_sounds.h"
#include "data/sounds/struck.h"

namespace Kovra
{
// The lamp

/// An oil can is dragged from its shelf, and the oil slops.
static Signal MakeOilCan(u32 take)
{
    Signal sound = MakeSilence(2);
    const f32 bumps[] = {0.1f, 0.5f, 1.15f, 1.6f}; // seconds
    for (u32 bump = 0; bump < std::size(bumps); ++bump)
    {
        const Modes tin = {{287, 431, 655, 1010, 1490}, 0.3f, 0.012f};
        MixInto(
            sound, WithPeak(MakeModes(tin, 4 * take + bump), 0), 0.7f - 0.12f * static_cast<f32>(bump), bumps[bump]);
        MixInto(sound, WithPeak(MakeGrains({0.3f, 40, 900, 3600}, 4 * take + bump), 0), 0.2f, bumps[bump]);
        const Signal slop = Filtered(Struck(MakeNoise(0.35f, 50 + bump), 0.12f), Pass::Band, 380, 1.5f);
        MixInto(sound, WithPeak(slop, 0), 0.35f, bumps[bump] + 0.12f);
    }
    return WithPeak(sound, -11);
}

/// Air enters the can in gulps, each of them a rising tone.
static Signal MakePouring(u32 take)
{
    constexpr f32 kSeconds = 3;
    const Signal stream = Filtered(MakeNoise(kSeconds, take + 60), Pass::Band, 1500, 0.7f);
    Signal sound = WithPeak(Multiplied(stream, MakeSwell(kSeconds, 6, take, 0.3f, 1)), -7);
    u32 gulp = 0;
    for (f32 time = 0.15f; time < kSeconds - 0.3f; time += Roll(take, 60 + gulp, 0.13f, 0.22f))
    {
        const f32 hertz = Roll(take, gulp, 190, 290);
        const Tone bubble = {.mHertz = hertz, .mDecay = 0.14f, .mAttack = 0.02f, .mGlide = 1.7f};
        MixInto(sound, MakeTone(bubble), Roll(take, 90 + gulp, 0.35f, 0.7f), time);
        ++gulp;
    }
    return WithPeak(sound, -15);
}

/// A gust of flame, then crackling.
static Signal MakeCatchingFire(u32 take)
{
    Signal sound = MakeSilence(1.7f);
    const Signal gust = Struck(MakeNoise(1.4f, take + 70), 0.09f);
    MixInto(sound, WithPeak(Filtered(gust, Pass::Low, 900), 0), 1, 0.05f);
    MixInto(sound, WithPeak(Filtered(gust, Pass::Band, 2400), 0), 0.18f, 0.05f);
    MixInto(sound, WithPeak(MakeGrains({1.3f, 60, 1200, 6000}, take), 0), 0.3f, 0.2f);
    return WithPeak(sound, -7);
}

/// The flame is torn off, iron slams shut, and the wick hisses.
static Signal MakeGoingOut(u32 take)
{
    Signal sound = MakeSilence(2.6f);
    MixInto(sound, WithPeak(Filtered(Struck(MakeNoise(0.3f, take + 75), 0.05f), Pass::Low, 500), 0), 0.8f);
    for (const f32 time : {0.12f, 0.3f})
    {
        const Modes shutter = {{233, 391, 628, 1015, 1640, 2480}, 1.3f, 0.005f};
        MixInto(sound, WithPeak(MakeModes(shutter, take), 0), time < 0.2f ? 1.0f : 0.5f, time);
    }
    const Signal hiss = Filtered(Struck(MakeNoise(2.1f, take + 77), 0.15f), Pass::Band, 3800, 0.8f);
    MixInto(sound, WithPeak(hiss, 0), 0.5f, 0.35f);
    return WithPeak(sound, -1);
}

// The gate

/// The bars beat against their grooves, and everything on them rattles.
static Signal MakeGatePush(u32 take)
{
    constexpr f32 kBeats[] = {0, 0.16f, 0.55f, 0.68f, 1.12f}; // seconds
    Signal sound = MakeSilence(2.1f);
    for (u32 beat = 0; beat < std::size(kBeats); ++beat)
    {
        const u32 number = 5 * take + beat;
        const f32 time = kBeats[beat] + Roll(take, beat, 0, 0.05f), loudness = Roll(take, 20 + beat, 0.5f, 1);
        const Modes bars = {{143, 236, 389, 617, 948, 1490}, 0.5f, 0.01f};
        const Modes rattle = {{820, 1370, 2240, 3380}, 0.16f, 0.01f};
        MixInto(sound, WithPeak(MakeModes(bars, number), 0), loudness, time);
        MixInto(sound, WithPeak(MakeModes(rattle, number), 0), 0.45f * loudness, time + 0.015f);
        MixInto(sound, WithPeak(MakeGrains({0.3f, 25, 700, 3200}, number), 0), 0.2f * loudness, time + 0.02f);
    }
    return WithPeak(sound, -7);
}

namespace
{
struct PlacedRow
{
    u32 mPhonon;
    const char *mName;
    Vector3 mPlace;
    f32 mFullUpTo, mRange; // metres
    bool mIsWarning;
    Signal (*mMake)(u32 take);
};
constexpr PlacedRow kPlaced[] = {
    {kOilPhonon, "Fort.OilCan", At(-1.5f, 13.4f, -2.6f), 3, 20, false, MakeOilCan},
    {kPouringPhonon, "Fort.Pouring", kFortLamp, 3, 20, false, MakePouring},
    {kLampLitPhonon, "Fort.LampLit", kFortLamp, 15, 90, false, MakeCatchingFire},
    {kLampOutPhonon, "Fort.LampOut", kFortLamp, 40, 150, true, MakeGoingOut},
    {kGatePushedPhonon, "Fort.GatePush", At(0, -15.3f, 1.3f), 10, 60, false, MakeGatePush}};
}

void WriteDeeds(Stream &file, std::vector<PhononData> &phonons)
{
    for (const PlacedRow &row : kPlaced)
    {
        const FadeCurve falloff = MakeFalloff(row.mFullUpTo, row.mRange);
        const SoundEventSettings settings = {.mFlags = kSoundReverb | (row.mIsWarning ? u32(kSoundDucksOthers) : 0),
                                             .mPitch = {0.96f, 1.04f}};
        const char *category = row.mIsWarning ? kHeraldCategory : kEffectsCategory;
        WriteComputedSound(file, {row.mName, category, {}, settings, &falloff}, {row.mMake(0), row.mMake(1)});
        phonons.push_back({.mGuid = row.mPhonon,
                           .mEvent = HashName(row.mName),
                           .mSettings = {.mFlags = 0, // silent until the level switches it
                                         .mPosition = row.mPlace,
                                         .mMinDistance = 1,
                                         .mRadius = row.mRange,
                                         .mOuterRadius = row.mRange + 2}});
    }
}
}
