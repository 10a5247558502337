/*
 * Computes the sounds of what characters do to objects, and writes them as events. WriteDeeds goes
 * through two tables, each of which pairs a name with a maker function. Sounds in kThings can
 * occur anywhere and get three takes; those in kPlaced belong to fixed spots, get two takes, and
 * also append an entry to phonons that ties the event to its place. The makers layer modes, noise
 * and grains, set the final peak last, and take their variation from the take number through Roll.
 */
#include "data/sounds/deeds.h"

#include "audio/space/phonon_chunk.h"
#include "data/fort/fort_plan.h"
#include "data/name_for_hash.h"
#include "data/sounds/game_sounds.h"
#include "data/sounds/struck.h"
#include "data/textures/noise.h"

#include <cmath>

namespace Kovra
{
// The result depends on nothing but its arguments: the same take and number give the same value
// again. Quantities that should vary independently therefore need different numbers, hence offsets
// such as 20 + crack or 40 + shard.
static f32 Roll(u32 take, u32 number, f32 from, f32 to)
{
    return BlendValue(from, to, Scatter(static_cast<i32>(number), 5, take));
}

// Taken

/// Brass that slides into a pouch.
static Signal MakeRounds(u32 take)
{
    Signal sound = WithPeak(MakeClothRustle(0.45f, take + 80), -16);
    for (u32 round = 0; round < 6; ++round)
    {
        const f32 hertz = Roll(take, round, 2600, 3900);
        const Modes brass = {{hertz, hertz * 1.56f, hertz * 2.3f}, 0.07f, 0.005f};
        // Each round is set to -12 dB against -16 for the cloth, so the metal stands out from the
        // rustle.
        MixInto(sound, WithPeak(MakeModes(brass, 6 * take + round), -12), 1, 0.05f + 0.045f * static_cast<f32>(round));
    }
    return WithPeak(sound, -10);
}

static Signal MakeGrip(u32 take)
{
    Signal sound = WithPeak(MakeClothRustle(0.5f, take + 90), -12);
    // The mechanism is given two moments, 0.06 and 0.21 s, which fall inside the half second of
    // cloth.
    MixInto(sound, MakeMechanism(0.4f, {0.06f, 0.21f}, 1600, take + 30), 0.8f);
    return WithPeak(sound, -10);
}

// Broken

static Signal MakeBreakingWood(u32 take)
{
    Signal sound = MakeSilence(1);
    for (u32 crack = 0; crack < 8; ++crack)
    {
        const f32 time = 0.035f * static_cast<f32>(crack * crack) * Roll(take, crack, 0.2f, 0.35f);
        const f32 pitch = Roll(take, 20 + crack, 0.8f, 1.5f);
        const Modes board = {{190 * pitch, 335 * pitch, 520 * pitch, 790 * pitch, 1240 * pitch}, 0.16f, 0.03f};
        // Later cracks are weaker: the first has loudness 1, the eighth 0.3.
        const f32 loudness = 1 - 0.1f * static_cast<f32>(crack);
        MixInto(sound, WithPeak(MakeModes(board, 8 * take + crack), 0), loudness, time);
        // The tear shares pitch and time with the board, so that both are heard as one crack.
        const Signal tear = Filtered(Struck(MakeNoise(0.05f, 8 * take + crack), 0.0005f), Pass::Band, 1500 * pitch);
        MixInto(sound, WithPeak(tear, 0), 0.8f * loudness, time);
    }
    MixInto(sound, WithPeak(MakeGrains({0.7f, 90, 700, 4800}, take), -9), 1, 0.03f);
    return WithPeak(sound, -3);
}

static Signal MakeBreakingGlass(u32 take)
{
    Signal sound = MakeSilence(1.1f);
    // The blow itself, a short burst of high noise at time 0; the shards scatter after it.
    MixInto(sound, WithPeak(Filtered(Struck(MakeNoise(0.06f, take + 3), 0.0004f), Pass::High, 3200), -3));
    for (u32 shard = 0; shard < 34; ++shard)
    {
        const f32 hertz = 2200 * std::pow(4.0f, Roll(take, shard, 0, 1));
        const f32 time = 0.75f * std::pow(Roll(take, 40 + shard, 0, 1), 2.0f);
        // Small shards and large ones differ in how long they ring, from 0.05 to 0.27 s,
        // independently of their pitch.
        const Modes glass = {{hertz, hertz * 1.51f, hertz * 2.3f}, Roll(take, 80 + shard, 0.05f, 0.27f), 0.0015f};
        MixInto(sound, WithPeak(MakeModes(glass, 34 * take + shard), 0), Roll(take, 120 + shard, 0.05f, 0.3f), time);
    }
    return WithPeak(sound, -4);
}

// Falling

static Signal MakeKnock(const Modes &modes, f32 noiseHertz, u32 take)
{
    // Shared by wood and metal, which differ only in their modes and in the pitch of the noise.
    // Metal rings for 0.6 s against 0.22 for wood.
    Signal sound = MakeSilence(0.7f);
    MixInto(sound, WithPeak(MakeModes(modes, take), 0));
    const Signal blow = Filtered(Struck(MakeNoise(0.09f, take + 110), 0.0008f), Pass::Band, noiseHertz, 0.8f);
    MixInto(sound, WithPeak(blow, 0), 0.7f);
    MixInto(sound, WithPeak(MakeGrains({0.15f, 20, 700, 3600}, take), 0), 0.15f);
    return WithPeak(sound, -4);
}

static Signal MakeWoodKnock(u32 take)
{
    return MakeKnock({{118, 191, 287, 413, 624, 950}, 0.22f, 0.03f}, 420, take);
}

static Signal MakeMetalKnock(u32 take)
{
    return MakeKnock({{213, 391, 642, 1013, 1580, 2470}, 0.6f, 0.007f}, 1300, take);
}

/// A hand over a mouth, and a blade.
static Signal MakeQuietKill(u32 take)
{
    Signal sound = WithPeak(MakeClothRustle(0.8f, take + 120), -10);
    // The blow comes 0.18 s into the rustle and at about a third of its strength, so it stays
    // muffled.
    MixInto(sound, MakeBlow(take + 60), 0.35f, 0.18f);
    return WithPeak(sound, -10);
}

// The lamp

/// A tin is dragged from its shelf, and what is in it slops.
static Signal MakeOilCan(u32 take)
{
    Signal sound = MakeSilence(2);
    const f32 bumps[] = {0.1f, 0.5f, 1.15f, 1.6f}; // seconds
    for (u32 bump = 0; bump < std::size(bumps); ++bump)
    {
        const Modes tin = {{287, 431, 655, 1010, 1490}, 0.3f, 0.012f};
        // Each bump is weaker than the one before: 0.7, 0.58, 0.46, 0.34. Four bumps per take make
        // 4 * take + bump a seed that no other bump shares.
        MixInto(
            sound, WithPeak(MakeModes(tin, 4 * take + bump), 0), 0.7f - 0.12f * static_cast<f32>(bump), bumps[bump]);
        MixInto(sound, WithPeak(MakeGrains({0.3f, 40, 900, 3600}, 4 * take + bump), 0), 0.2f, bumps[bump]);
        const Signal slop = Filtered(Struck(MakeNoise(0.35f, 50 + bump), 0.12f), Pass::Band, 380, 1.5f);
        // The liquid answers 0.12 s after the tin has been jolted.
        MixInto(sound, WithPeak(slop, 0), 0.35f, bumps[bump] + 0.12f);
    }
    return WithPeak(sound, -11);
}

/// Air goes into the can by gulps, each of them a tone that rises.
static Signal MakePouring(u32 take)
{
    constexpr f32 kSeconds = 3;
    const Signal stream = Filtered(MakeNoise(kSeconds, take + 60), Pass::Band, 1500, 0.7f);
    // The swell makes the stream rise and sink, so that it does not sound like steady noise.
    Signal sound = WithPeak(Multiplied(stream, MakeSwell(kSeconds, 6, take, 0.3f, 1)), -7);
    u32 gulp = 0;
    // The step is rolled after gulp has been raised. Steps of at least 0.13 s allow at most 20
    // gulps, so the numbers from 0, 60 and 90 upwards do not run into each other. Stopping 0.3 s
    // early leaves the last bubble room to fade.
    for (f32 time = 0.15f; time < kSeconds - 0.3f; time += Roll(take, 60 + gulp, 0.13f, 0.22f))
    {
        const f32 hertz = Roll(take, gulp, 190, 290);
        // The glide of 1.7 raises the pitch: a bubble that begins at 200 Hz ends near 340.
        const Tone bubble = {.mHertz = hertz, .mDecay = 0.14f, .mAttack = 0.02f, .mGlide = 1.7f};
        MixInto(sound, MakeTone(bubble), Roll(take, 90 + gulp, 0.35f, 0.7f), time);
        ++gulp;
    }
    return WithPeak(sound, -15);
}

/// A gust of flame, and then it crackles.
static Signal MakeCatchingFire(u32 take)
{
    Signal sound = MakeSilence(1.7f);
    // Roar and hiss are filtered from the same gust, so they swell and fade together.
    const Signal gust = Struck(MakeNoise(1.4f, take + 70), 0.09f);
    MixInto(sound, WithPeak(Filtered(gust, Pass::Low, 900), 0), 1, 0.05f);
    MixInto(sound, WithPeak(Filtered(gust, Pass::Band, 2400), 0), 0.18f, 0.05f);
    MixInto(sound, WithPeak(MakeGrains({1.3f, 60, 1200, 6000}, take), 0), 0.3f, 0.2f);
    return WithPeak(sound, -7);
}

/// The flame is torn off, iron falls shut, and the wick hisses.
static Signal MakeGoingOut(u32 take)
{
    Signal sound = MakeSilence(2.6f);
    MixInto(sound, WithPeak(Filtered(Struck(MakeNoise(0.3f, take + 75), 0.05f), Pass::Low, 500), 0), 0.8f);
    for (const f32 time : {0.12f, 0.3f})
    {
        const Modes shutter = {{233, 391, 628, 1015, 1640, 2480}, 1.3f, 0.005f};
        // The shutter strikes twice, at 0.12 s with full strength and at 0.3 s with half, like
        // iron that bounces once.
        MixInto(sound, WithPeak(MakeModes(shutter, take), 0), time < 0.2f ? 1.0f : 0.5f, time);
    }
    const Signal hiss = Filtered(Struck(MakeNoise(2.1f, take + 77), 0.15f), Pass::Band, 3800, 0.8f);
    // The hiss begins once the iron has struck twice, and its 2.1 s end at 2.45 s, before the
    // signal does.
    MixInto(sound, WithPeak(hiss, 0), 0.5f, 0.35f);
    return WithPeak(sound, -1);
}

// The gate

/// Its bars beat against the grooves in which they hang, and what hangs on them rattles.
static Signal MakeGatePush(u32 take)
{
    constexpr f32 kBeats[] = {0, 0.16f, 0.55f, 0.68f, 1.12f}; // seconds
    Signal sound = MakeSilence(2.1f);
    for (u32 beat = 0; beat < std::size(kBeats); ++beat)
    {
        const u32 number = 5 * take + beat;
        // The smallest gap between beats is 0.13 s, so a shift of up to 0.05 s varies the rhythm
        // without changing their order.
        const f32 time = kBeats[beat] + Roll(take, beat, 0, 0.05f), loudness = Roll(take, 20 + beat, 0.5f, 1);
        const Modes bars = {{143, 236, 389, 617, 948, 1490}, 0.5f, 0.01f};
        const Modes rattle = {{820, 1370, 2240, 3380}, 0.16f, 0.01f};
        MixInto(sound, WithPeak(MakeModes(bars, number), 0), loudness, time);
        // What hangs on the bars follows them by 15 ms and the grit by 20 ms. Both scale with the
        // loudness of the beat, so a weak push also rattles weakly.
        MixInto(sound, WithPeak(MakeModes(rattle, number), 0), 0.45f * loudness, time + 0.015f);
        MixInto(sound, WithPeak(MakeGrains({0.3f, 25, 700, 3200}, number), 0), 0.2f * loudness, time + 0.02f);
    }
    return WithPeak(sound, -7);
}

namespace
{
struct ThingRow
{
    const char *mName;
    f32 mRange; // metres
    Signal (*mMake)(u32 take);
};
constexpr ThingRow kThings[] = {{kRoundsTakenSound, 15, MakeRounds},
                                {kThingTakenSound, 15, MakeGrip},
                                {kWoodBreaksSound, 50, MakeBreakingWood},
                                {kGlassBreaksSound, 50, MakeBreakingGlass},
                                {kWoodKnocksSound, 40, MakeWoodKnock},
                                {kMetalKnocksSound, 50, MakeMetalKnock}};

// A sound with a fixed place. mPhonon becomes the identifier of the entry in phonons, and
// mFullUpTo is where the falloff starts.
struct PlacedRow
{
    u32 mPhonon;
    const char *mName;
    Vector3 mPlace;
    f32 mFullUpTo, mRange; // metres
    bool mIsWarning;
    Signal (*mMake)(u32 take);
};
// The lamp going out is the one warning here. It carries farthest, 150 m, and keeps full loudness
// up to 40 m.
constexpr PlacedRow kPlaced[] = {
    {kOilPhonon, "Fort.OilCan", At(-1.5f, 13.4f, -2.6f), 3, 20, false, MakeOilCan},
    {kPouringPhonon, "Fort.Pouring", kFortLamp, 3, 20, false, MakePouring},
    {kLampLitPhonon, "Fort.LampLit", kFortLamp, 15, 90, false, MakeCatchingFire},
    {kLampOutPhonon, "Fort.LampOut", kFortLamp, 40, 150, true, MakeGoingOut},
    {kGatePushedPhonon, "Fort.GatePush", At(0, -15.3f, 1.3f), 10, 60, false, MakeGatePush}};
}

void WriteDeeds(Stream &file, std::vector<PhononData> &phonons)
{
    const HashedName quietKill = NameForHash("", 0x97247082);
    std::vector<ThingRow> things(std::begin(kThings), std::end(kThings));
    // Added at run time because its name comes from a lookup. The row holds only a pointer to the
    // text.
    things.push_back({quietKill.mText, 12, MakeQuietKill});
    for (const ThingRow &row : things)
    {
        const FadeCurve falloff = MakeFalloff(row.mRange / 6, row.mRange);
        const SoundEventSettings settings = {.mFlags = kDefaultSoundFlags | kSoundOcclusion,
                                             .mVolume = {0.85f, 1},
                                             .mPitch = {0.93f, 1.07f},
                                             .mMaxDistance = row.mRange,
                                             .mAudibleDistance = row.mRange,
                                             .mRepeatInterval = 0.07f,
                                             .mInstanceLimit = 4};
        WriteComputedSound(
            file, {row.mName, kEffectsCategory, {}, settings, &falloff}, {row.mMake(0), row.mMake(1), row.mMake(2)});
    }
    for (const PlacedRow &row : kPlaced)
    {
        const FadeCurve falloff = MakeFalloff(row.mFullUpTo, row.mRange);
        // Unlike the loop above, this one sets neither kDefaultSoundFlags nor limits on distance;
        // the reach of a placed sound is given by its falloff and its phonon.
        const SoundEventSettings settings = {.mFlags = kSoundReverb | (row.mIsWarning ? u32(kSoundDucksOthers) : 0),
                                             .mPitch = {0.96f, 1.04f}};
        const char *category = row.mIsWarning ? kHeraldCategory : kEffectsCategory;
        WriteComputedSound(file, {row.mName, category, {}, settings, &falloff}, {row.mMake(0), row.mMake(1)});
        // Entries are appended, so what the caller has collected stays. mEvent must be the hash of
        // the name just written, or the phonon would not find its sound. The outer radius lies 2 m
        // beyond the range of the falloff.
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
