/*
 * Computes the sounds of small objects from noise, ringing modes and rustling cloth, and writes
 * them as events into the levels file. AddThingSounds walks a table that pairs an event name and a
 * range with a maker function, calls the maker with takes 0, 1 and 2, and writes the three signals
 * as one event. The makers keep no state and draw their variation from the take number. Fire is
 * written last and apart from the table, because it loops and needs other settings.
 */
#include "data/data_set.h"

#include "data/name_for_hash.h"
#include "data/sounds/game_sounds.h"
#include "data/sounds/nature.h"
#include "data/sounds/struck.h"
#include "game/characters/action_names.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <cmath>
#include <iterator>

namespace Kovra
{
// Pickups

/// Cartridges that slide into a pouch.
static Signal MakeRounds(u32 take)
{
    Signal sound = WithPeak(MakeClothRustle(0.45f, take + 80), -16);
    for (u32 round = 0; round < 6; ++round)
    {
        const f32 hertz = Roll(take, round, 2600, 3900);
        const Modes brass = {{hertz, hertz * 1.56f, hertz * 2.3f}, 0.07f, 0.005f};
        // The six rounds start 45 ms apart, from 0.05 s to 0.275 s, within the 0.45 s of cloth.
        // Seeds are 0 to 5 for take 0 and 6 to 11 for take 1, so no two takes share one.
        MixInto(sound, WithPeak(MakeModes(brass, 6 * take + round), -12), 1, 0.05f + 0.045f * static_cast<f32>(round));
    }
    return WithPeak(sound, -10);
}

static Signal MakeGrip(u32 take)
{
    Signal sound = WithPeak(MakeClothRustle(0.5f, take + 90), -12);
    MixInto(sound, MakeMechanism(0.4f, {0.06f, 0.21f}, 1600, take + 30), 0.8f);
    return WithPeak(sound, -10);
}

// Breaking

static Signal MakeBreakingWood(u32 take)
{
    Signal sound = MakeSilence(1);
    for (u32 crack = 0; crack < 8; ++crack)
    {
        // The square makes the cracks start close together and then spread out: crack 1 is due
        // after 7 to 12 ms, crack 7 after 0.34 to 0.6 s.
        const f32 time = 0.035f * static_cast<f32>(crack * crack) * Roll(take, crack, 0.2f, 0.35f);
        const f32 pitch = Roll(take, 20 + crack, 0.8f, 1.5f);
        const Modes board = {{190 * pitch, 335 * pitch, 520 * pitch, 790 * pitch, 1240 * pitch}, 0.16f, 0.03f};
        const f32 loudness = 1 - 0.1f * static_cast<f32>(crack);
        MixInto(sound, WithPeak(MakeModes(board, 8 * take + crack), 0), loudness, time);
        const Signal tear = Filtered(Struck(MakeNoise(0.05f, 8 * take + crack), 0.0005f), Pass::Band, 1500 * pitch);
        MixInto(sound, WithPeak(tear, 0), 0.8f * loudness, time);
    }
    MixInto(sound, WithPeak(MakeGrains({0.7f, 90, 700, 4800}, take), -9), 1, 0.03f);
    return WithPeak(sound, -3);
}

static Signal MakeBreakingGlass(u32 take)
{
    Signal sound = MakeSilence(1.1f);
    MixInto(sound, WithPeak(Filtered(Struck(MakeNoise(0.06f, take + 3), 0.0004f), Pass::High, 3200), -3));
    for (u32 shard = 0; shard < 34; ++shard)
    {
        // A power of four spreads the shards evenly by octave, not by hertz: a roll of 0 gives
        // 2200 Hz, 0.5 gives 4400 and 1 gives 8800.
        const f32 hertz = 2200 * std::pow(4.0f, Roll(take, shard, 0, 1));
        // Squaring the roll crowds the shards towards the start: a roll of 0.5 lands at 0.19 s,
        // not at half of 0.75 s.
        const f32 time = 0.75f * std::pow(Roll(take, 40 + shard, 0, 1), 2.0f);
        const Modes glass = {{hertz, hertz * 1.51f, hertz * 2.3f}, Roll(take, 80 + shard, 0.05f, 0.27f), 0.0015f};
        MixInto(sound, WithPeak(MakeModes(glass, 34 * take + shard), 0), Roll(take, 120 + shard, 0.05f, 0.3f), time);
    }
    return WithPeak(sound, -4);
}

// Falling

static Signal MakeKnock(const Modes &modes, f32 noiseHertz, u32 take)
{
    Signal sound = MakeSilence(0.7f);
    // Ring, blow and grit are each brought to a peak of 0 dB first, so that the gains 1, 0.7 and
    // 0.15 set their true proportions.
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
    MixInto(sound, MakeBlow(take + 60), 0.35f, 0.18f);
    return WithPeak(sound, -10);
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
}

/// Two fires side by side play different takes, and drift apart because their pitch differs.
static void WriteFire(Stream &file)
{
    const FadeCurve falloff = MakeFalloff(2, kFireSoundRange);
    // The flags are listed in full and do not build on kDefaultSoundFlags, so a change to the
    // defaults does not reach the fire.
    const SoundEventSettings fire = {.mFlags = kSoundOcclusion | kSoundReverb | kSoundEnvironment,
                                     .mLooping = true,
                                     .mPitch = {0.9f, 1.1f},
                                     .mFadeInTime = 0.5f};
    WriteComputedSound(file, {kFireSound, kSceneryCategory, {}, fire, &falloff}, {MakeFire(7, 10), MakeFire(9, 20)});
}

/// Adds the sounds of pickups, of things that break or fall, and of fire.
void AddThingSounds(DataSet &data)
{
    ChunkFileWriter &file = data.File(Names::kLevelsFile);
    const HashedName quietKill = NameForHash("", ActionSound::kQuietKill);
    // The table is copied because the name of the quiet kill is looked up at run time and cannot
    // stand in a constexpr row. The row borrows that text, so quietKill has to stay in scope
    // during the loop.
    std::vector<ThingRow> things(std::begin(kThings), std::end(kThings));
    things.push_back({quietKill.mText, 12, MakeQuietKill});
    for (const ThingRow &row : things)
    {
        // The falloff starts at a sixth of the range, for example at 2.5 m for a sound that
        // carries 15 m.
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
    WriteFire(file);
}
}
