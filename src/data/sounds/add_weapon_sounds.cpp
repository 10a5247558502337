/*
 * Synthesizes gunfire, explosions, falling metal and the click of an empty weapon, and writes them
 * as events into the levels file. Each row of kShots goes through MakeShot, which MakeFarShot and
 * MakeOwnShot build upon. AddWeaponSounds decides by the row's debris and thump which events it
 * gets: a loud weapon has a near and a far layer under a parent event, a quiet weapon or a blast
 * has a single event, and weapons also have a version for the shooter. Variation comes from a
 * seed, the take number plus one, so the variants of a take start from the same shot.
 */
#include "data/data_set.h"

#include "ai/perception/perception_record.h"
#include "audio/music/fade_curve.h"
#include "core/text/name_hash.h"
#include "data/name_for_hash.h"
#include "data/sounds/game_sounds.h"
#include "data/sounds/struck.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <algorithm>
#include <cmath>
#include <string>

// A shot consists of a pulse and its echo from the ground, noise that fades at its own rate in each octave, and a thump
// that drops in pitch. A soft limiter imitates that of air and ear.

namespace Kovra
{
namespace
{
// Centres of the bands, in hertz. The index is shared with mLevels and mFalls, so the three arrays
// must keep the same order and the length kOctaveCount.
constexpr f32 kOctaves[] = {63, 125, 250, 500, 1000, 2000, 4000, 8000, 14000};
constexpr u32 kOctaveCount = 9;

// Two fields also steer which events are written: a row with mDebris above zero counts as a blast,
// not a weapon, and a weapon with mThumpGain above 0.5 counts as loud.
struct ShotRow
{
    const char *mName;
    f32 mLength; // seconds
    u32 mTakes;
    f32 mPeak;                 // decibels
    f32 mFadeOut;              // seconds, when the next shot is fired
    f32 mPulse;                // milliseconds
    f32 mLevels[kOctaveCount]; // decibels
    // All nine values are needed. Those left out would be zero, and MakeOctaveNoise divides by
    // them.
    f32 mFalls[kOctaveCount];  // seconds until an octave is 60 dB down
    // The rifle's 1000 Hz octave falls in 0.28 s. Beneath that runs a second fall of 0.28 * 3.4 =
    // 0.95 s, which starts 16 dB lower and is heard as the tail.
    f32 mSlower, mKnee;        // a slower fall: its factor, and its level in decibels
    // The thump starts at 2.6 times mThump and glides down to it: 161 Hz to 62 Hz for the rifle.
    f32 mThump, mThumpFall, mThumpGain;
    // Gain ahead of the limiter. A higher value flattens the peaks more and makes the shot denser;
    // the final loudness still comes from mPeak.
    f32 mDrive;
    u32 mDebris = 0;  // pieces that fall afterwards
    f32 mRange = 400; // metres
};

// The pistol is the one weapon whose thump is not above 0.5, so it has no layers and no echo from
// the ground. Rows without mRange carry 400 m.
constexpr ShotRow kShots[] = {
    {.mName = "Weapon.rifle",
     .mLength = 1,
     .mTakes = 6,
     .mPeak = -1,
     .mFadeOut = 1.5f,
     .mPulse = 0.9f,
     .mLevels = {-3, 0, -1, 0, -1, -3, -5, -7, -10},
     .mFalls = {0.24f, 0.25f, 0.3f, 0.32f, 0.28f, 0.23f, 0.2f, 0.18f, 0.16f},
     .mSlower = 3.4f,
     .mKnee = -16,
     .mThump = 62,
     .mThumpFall = 0.35f,
     .mThumpGain = 1,
     .mDrive = 2.2f},
    {.mName = "Weapon.submachine_gun",
     .mLength = 0.5f,
     .mTakes = 8,
     .mPeak = -7,
     .mFadeOut = 0.25f,
     .mPulse = 0.5f,
     .mLevels = {-8, -1, -1, -1, -1, -3, -6, -9, -12},
     .mFalls = {0.13f, 0.14f, 0.17f, 0.19f, 0.18f, 0.16f, 0.14f, 0.12f, 0.1f},
     .mSlower = 4.5f,
     .mKnee = -17,
     .mThump = 78,
     .mThumpFall = 0.15f,
     .mThumpGain = 0.7f,
     .mDrive = 1.6f},
    {.mName = "Weapon.shotgun",
     .mLength = 0.95f,
     .mTakes = 5,
     .mPeak = -2,
     .mFadeOut = 0.5f,
     .mPulse = 1.3f,
     .mLevels = {0, 1, 0, -1, -2, -4, -5, -7, -10},
     .mFalls = {0.28f, 0.3f, 0.36f, 0.36f, 0.32f, 0.27f, 0.23f, 0.2f, 0.17f},
     .mSlower = 3.2f,
     .mKnee = -14,
     .mThump = 50,
     .mThumpFall = 0.44f,
     .mThumpGain = 1.3f,
     .mDrive = 2.4f},
    {.mName = "Weapon.machine_gun",
     .mLength = 0.55f,
     .mTakes = 6,
     .mPeak = -3,
     .mFadeOut = 0.25f,
     .mPulse = 1,
     .mLevels = {-2, 1, 0, -1, -2, -4, -6, -8, -11},
     .mFalls = {0.17f, 0.19f, 0.22f, 0.23f, 0.21f, 0.18f, 0.16f, 0.14f, 0.12f},
     .mSlower = 4,
     .mKnee = -16,
     .mThump = 58,
     .mThumpFall = 0.22f,
     .mThumpGain = 1.2f,
     .mDrive = 2.3f},
    {.mName = "Weapon.pistol",
     .mLength = 0.4f,
     .mTakes = 5,
     .mPeak = -11,
     .mFadeOut = 0.25f,
     .mPulse = 0.3f,
     .mLevels = {-20, -12, -4, -1, 0, -2, -5, -7, -10},
     .mFalls = {0.06f, 0.07f, 0.09f, 0.1f, 0.1f, 0.1f, 0.09f, 0.08f, 0.07f},
     .mSlower = 3,
     .mKnee = -22,
     .mThump = 95,
     .mThumpFall = 0.09f,
     .mThumpGain = 0.35f,
     .mDrive = 0.8f,
     .mRange = 18},
    {.mName = "Weapon.tank_cannon",
     .mLength = 1.7f,
     .mTakes = 3,
     .mPeak = 0,
     .mFadeOut = 1.5f,
     .mPulse = 3,
     .mLevels = {1, 0, -2, -4, -6, -8, -11, -15, -20},
     .mFalls = {0.9f, 0.85f, 0.75f, 0.62f, 0.5f, 0.4f, 0.32f, 0.26f, 0.2f},
     .mSlower = 2,
     .mKnee = -14,
     .mThump = 48,
     .mThumpFall = 0.7f,
     .mThumpGain = 1.5f,
     .mDrive = 2.3f,
     .mRange = 500},
    {.mName = "Blast.Small",
     .mLength = 2.2f,
     .mTakes = 3,
     .mPeak = 0,
     .mFadeOut = 2,
     .mPulse = 3.5f,
     .mLevels = {1, 0, -3, -5, -7, -9, -12, -16, -21},
     .mFalls = {1.9f, 1.7f, 1.4f, 1.15f, 0.95f, 0.75f, 0.58f, 0.45f, 0.35f},
     .mSlower = 1.5f,
     .mKnee = -14,
     .mThump = 46,
     .mThumpFall = 0.9f,
     .mThumpGain = 1.6f,
     .mDrive = 2.2f,
     .mDebris = 70},
    {.mName = "Blast.Large",
     .mLength = 3.2f,
     .mTakes = 2,
     .mPeak = 0,
     .mFadeOut = 3,
     .mPulse = 6,
     .mLevels = {1, 0, -3, -5, -7, -9, -12, -16, -21},
     .mFalls = {2.6f, 2.3f, 1.9f, 1.55f, 1.3f, 1, 0.78f, 0.6f, 0.47f},
     .mSlower = 1.5f,
     .mKnee = -14,
     .mThump = 38,
     .mThumpFall = 1.2f,
     .mThumpGain = 1.8f,
     .mDrive = 2.2f,
     .mDebris = 170},
};
}

/// Pressure that rises at once, drops below normal, and returns.
static void AddPulse(Signal &sound, f32 milliseconds, f32 gain, f32 start)
{
    const f32 length = milliseconds * 0.001f;
    for (u32 i = 0; i < kSignalRate / 100; ++i)
    {
        const u32 place = static_cast<u32>(start * kSignalRate) + i;
        // Time in units of the pulse length. The curve (1 - t) * exp(-t) is 1 at the start,
        // crosses zero at t = 1 and is lowest, about -0.14, at t = 2. With the rifle's 0.9 ms that
        // is at 0.9 and 1.8 ms.
        const f32 t = static_cast<f32>(i) / kSignalRate / length;
        // Drops what would run past the end, as a late start or a very short signal could cause.
        if (place < sound.size())
        {
            sound[place] += gain * (1 - t) * std::exp(-t);
        }
    }
}

// Splits noise into bands, gives each its own level and fall, and adds them up, so that high
// octaves can die sooner than low ones, as they do outdoors.
static Signal MakeOctaveNoise(const ShotRow &row, u32 seed)
{
    Signal sum = MakeSilence(row.mLength);
    for (u32 octave = 0; octave < kOctaveCount; ++octave)
    {
        // Most of the noise is common to all takes: the same weapon in the same place.
        Signal noise = MakeNoise(row.mLength, 1000 + octave);
        // Seeds of takes must stay below 10: seed 8 gives 800 to 808, but seed 10 would give 1000
        // to 1008, the very noise that the takes have in common.
        MixInto(noise, MakeNoise(row.mLength, seed * 100 + octave), 0.8f);
        // Every band is brought to the same level before its gain is applied, so mLevels alone
        // decides the balance between octaves.
        Signal band = WithLevel(Filtered(noise, Pass::Band, kOctaves[octave], 1.4f), -12);
        const f32 gain = DecibelsToGain(row.mLevels[octave]), knee = DecibelsToGain(row.mKnee);
        for (u32 i = 0; i < band.size(); ++i)
        {
            // The natural logarithm of 1000, rounded: exp(-6.9) is about 0.001, or -60 dB, so t
            // reaches this value after mFalls seconds.
            constexpr f32 kSixtyDecibels = 6.9f;
            const f32 t = static_cast<f32>(i) / kSignalRate * kSixtyDecibels / row.mFalls[octave];
            // The quick fall dominates at first, and the slow one takes over once the quick one
            // has sunk below the knee. sum and band are both made with row.mLength, which is why
            // one index serves both.
            sum[i] += band[i] * gain * (std::exp(-t) + knee * std::exp(-t / row.mSlower));
        }
    }
    return sum;
}

// The order matters. Pulse, echo, noise and thump are summed first, so that the limiter squeezes
// them together; debris is added afterwards and keeps its shape.
static Signal MakeShot(const ShotRow &row, u32 seed)
{
    Signal sound = MakeSilence(row.mLength);
    AddPulse(sound, row.mPulse, 2.2f, 0);
    if (row.mThumpGain > 0.5f) // otherwise too quiet for an echo from the ground
    {
        Signal ground = MakeSilence(row.mLength);
        // The echo follows the pulse by 4 ms, at 1.2 instead of 2.2, and loses its highest tones
        // in the filter below.
        AddPulse(ground, row.mPulse, 1.2f, 0.004f);
        MixInto(sound, Filtered(ground, Pass::Low, 5000));
    }
    MixInto(sound, MakeOctaveNoise(row, seed), 1.7f);
    MixInto(sound, MakeTone({row.mThump * 2.6f, row.mThumpFall, 0.001f, 1 / 2.6f}), row.mThumpGain);
    for (u32 i = 0; i < sound.size(); ++i)
    {
        const f32 time = static_cast<f32>(i) / kSignalRate;
        const f32 tail = std::fmin(1, (row.mLength - time) / 0.05f); // ends in silence
        // The hyperbolic tangent keeps the signal between -1 and 1. The next factor sinks from 1
        // to 0.72 with a time constant of 9 ms, which restores some of the attack that limiting
        // has flattened.
        sound[i] = std::tanh(sound[i] * row.mDrive) * (0.72f + 0.28f * std::exp(-time / 0.009f)) * tail;
    }
    if (row.mDebris > 0)
    {
        constexpr f32 kFallsFrom = 0.12f; // seconds
        // The grains start 0.12 s after the blast and stop as long before the end: 1.96 s of them
        // in the 2.2 s of Blast.Small. A row with debris must therefore be longer than 0.24 s.
        const Grains debris = {row.mLength - 2 * kFallsFrom, row.mDebris, 900, 5200};
        MixInto(sound, WithPeak(MakeGrains(debris, seed), -17), 1, kFallsFrom);
    }
    // The peak is set last, because both the debris and the filter change it.
    return WithPeak(Filtered(sound, Pass::High, 35), row.mPeak);
}

/// From far away, a shot is a thump and its echoes from the hills.
static Signal MakeFarShot(const ShotRow &row, u32 seed)
{
    constexpr f32 kEchoes[][2] = {{0, 1}, {0.19f, 0.34f}, {0.43f, 0.22f}, {0.78f, 0.12f}}; // seconds, loudness
    const Signal dull = Filtered(Filtered(MakeShot(row, seed), Pass::Low, 480), Pass::Low, 900);
    // The last echo starts after 0.78 s and lasts as long as the shot, so the extra second holds
    // it with 0.22 s to spare.
    Signal sound = MakeSilence(row.mLength + 1);
    for (const auto &echo : kEchoes)
    {
        // The direct sound has passed two filters already. Echoes pass a third, at 300 Hz, and so
        // come back duller than the shot itself.
        MixInto(sound, echo[0] > 0 ? Filtered(dull, Pass::Low, 300) : dull, echo[1], echo[0]);
    }
    return WithPeak(sound, row.mPeak - 3);
}

/// Adds the weapon's mechanism, which only the shooter hears.
static Signal MakeOwnShot(const ShotRow &row, u32 seed)
{
    Signal sound = MakeShot(row, seed);
    // MakeShot has already set the peak to mPeak, so the mechanism lies 13 dB below the shot for
    // every weapon, however loud.
    MixInto(sound, WithPeak(MakeMechanism(0.16f, {0.012f, 0.055f}, 2300, seed), row.mPeak - 13));
    MixInto(sound, MakeTone({row.mThump * 1.5f, row.mThumpFall * 0.8f, 0.001f, 0.6f}), 0.25f * row.mThumpGain);
    // The additions may have raised the peak, so it is set again.
    return WithPeak(sound, row.mPeak);
}

// Calls make once per take with seeds that start at 1, and writes the results as one event. The
// maker is a parameter so that near, far and own versions share the same settings.
template <class Make>
static void WriteShot(ChunkFileWriter &file, const std::string &name, const ShotRow &row, u32 takes, u32 flags,
                      u32 stimulus, const FadeCurve &falloff, Make &&make)
{
    std::vector<Signal> signals;
    for (u32 take = 0; take < takes; ++take)
    {
        signals.push_back(make(row, take + 1));
    }
    // With kSoundNoNearFloor the volume varies from 0.93 to 1, without it from 0.74 to 0.8.
    const f32 volume = flags & kSoundNoNearFloor ? 1 : 0.8f; // sounds from all sides are louder
    const SoundEventSettings settings = {.mFlags = flags,
                                         .mVolume = {0.93f * volume, volume},
                                         .mPitch = {0.97f, 1.03f},
                                         .mFadeOutTime = row.mFadeOut,
                                         .mMaxDistance = row.mRange,
                                         .mStimulusKind = stimulus};
    WriteComputedSound(file, {name.c_str(), kEffectsCategory, {}, settings, &falloff}, signals);
}

/// Writes an event of two sounds: a crack for nearby listeners, a rumble for distant ones. Both are delayed by
/// distance.
static void WriteLayeredShot(ChunkFileWriter &file, const ShotRow &row)
{
    constexpr u32 kFlags = kDefaultSoundFlags | kSoundDistanceDelay;
    const std::string name = row.mName, near = name + ".Near", far = name + ".Far";
    // The two curves cross soon after 40 m, where the crack is at 0.28 and the rumble at 0.25. By
    // 90 m the rumble is at its strongest.
    constexpr f32 kNearGains[][2] = {{5, 0.9f}, {15, 0.6f}, {40, 0.28f}, {80, 0.12f}, {160, 0}}; // by metres
    constexpr f32 kFarGains[][2] = {{0, 0.05f}, {40, 0.25f}, {90, 0.32f}, {200, 0.15f}, {400, 0}};
    FadeCurve closeBy, farAway;
    // One loop fills both curves, so the two tables must have the same number of points.
    for (u32 i = 0; i < std::size(kNearGains); ++i)
    {
        AddCurvePoint(closeBy, kNearGains[i][0], kNearGains[i][1]);
        AddCurvePoint(farAway, kFarGains[i][0], kFarGains[i][1]);
    }
    // The layers pass 0 as stimulus, since the parent event below carries kShot for both of them.
    WriteShot(file, near, row, row.mTakes, kFlags, 0, closeBy, MakeShot);
    WriteShot(file, far, row, 2, kFlags, 0, farAway, MakeFarShot);
    // Children are found by the hash of their name, so these must be the same strings that were
    // passed to WriteShot.
    const SoundChild children[] = {{HashName(near.c_str()), true}, {HashName(far.c_str()), true}};
    const SoundEventSettings settings = {.mSelection = ChildSelection::All,
                                         .mFadeOutTime = row.mFadeOut,
                                         .mMaxDistance = row.mRange,
                                         .mStimulusKind = StimulusKind::kShot};
    WriteSoundEventChunk(file, {row.mName, kEffectsCategory, children, settings});
}

/// Metal that falls on stone.
static void AddFallingThings(ChunkFileWriter &file)
{
    // The name comes from a lookup, and the row below borrows its text, so casing must outlive
    // rows.
    const HashedName casing = NameForHash("", WeaponSound::kCasing);
    struct Row
    {
        const char *mName;
        Modes mModes;
        f32 mPeak; // decibels
        f32 mRange;
        u32 mStimulus;
        bool mIsWarning = false;
    };
    // Only the grenade is a warning: it goes into the herald category and ducks other sounds. The
    // casing and the magazine pass 0 as stimulus.
    const Row rows[] = {
        {"Grenade.Bounce", {{1850, 2900, 4150, 5300, 7200}, 0.2f, 0.007f}, -2, 30, StimulusKind::kNoise, true},
        {casing.mText, {{4300, 6900, 9600, 12800}, 0.12f, 0.004f}, -15, 10, 0},
        {"Magazine.Falls", {{940, 1620, 2750, 4400}, 0.07f, 0.012f}, -10, 15, 0}};
    for (const Row &row : rows)
    {
        std::vector<Signal> takes;
        for (u32 take = 0; take < 3; ++take)
        {
            Signal sound = WithPeak(MakeModes(row.mModes, take), 0);
            MixInto(
                sound, WithPeak(Filtered(Struck(MakeNoise(0.02f, take), 0.0004f), Pass::Band, 3100, 0.6f), 0), 0.5f);
            // Ring and click were mixed at full peak. The row's own peak now sets how loud the
            // object is, from -2 dB for the grenade to -15 for the casing.
            takes.push_back(WithPeak(sound, row.mPeak));
        }
        const FadeCurve falloff = MakeFalloff(row.mRange / 5, row.mRange);
        const u32 warns = row.mIsWarning ? u32(kSoundDucksOthers) : 0;
        const SoundEventSettings settings = {.mFlags = kDefaultSoundFlags | kSoundOcclusion | warns,
                                             .mPitch = {0.95f, 1.05f},
                                             .mMaxDistance = row.mRange,
                                             .mAudibleDistance = row.mRange,
                                             .mInstanceLimit = 4,
                                             .mStimulusKind = row.mStimulus};
        const char *category = row.mIsWarning ? kHeraldCategory : kEffectsCategory;
        WriteComputedSound(file, {row.mName, category, {}, settings, &falloff}, takes);
    }
}

/// The hammer clicks, but no shot follows. The shooter must notice it in the noise of a fight.
static void AddEmptyClip(ChunkFileWriter &file)
{
    constexpr f32 kRange = 12;
    std::vector<Signal> takes;
    for (u32 take = 70; take < 73; ++take)
    {
        Signal click = MakeMechanism(0.16f, {0.005f, 0.03f}, 2400, take);
        MixInto(click, MakeModes({{890, 1460, 2380, 3900}, 0.12f, 0.012f}, take), 0.25f, 0.005f);
        takes.push_back(WithPeak(click, -2));
    }
    const FadeCurve falloff = MakeFalloff(kRange / 5, kRange);
    SoundEventSettings settings = {.mFlags = kDefaultSoundFlags,
                                   .mVolume = {0.3f, 0.3f},
                                   .mPitch = {0.96f, 1.04f},
                                   .mMaxDistance = kRange,
                                   .mInstanceLimit = 4};
    // The children that come back refer to the clicks just written. The shooter's event uses them
    // again, so the samples are stored once.
    const std::vector<SoundChild> clicks =
        WriteComputedSound(file, {kEmptyClipSound, kEffectsCategory, {}, settings, &falloff}, takes);
    // The settings are changed only after the first event is written. For the shooter the click
    // comes from all sides, lowers other sounds and is about twice as loud: 0.6 to 0.65 instead of
    // 0.3.
    settings.mFlags = (settings.mFlags & ~u32(kSoundNoNearFloor)) | kSoundDucksOthers;
    settings.mVolume = {0.6f, 0.65f};
    const std::string own = std::string(kEmptyClipSound) + kOwnSoundEnding;
    WriteSoundEventChunk(file, {own.c_str(), kHeraldCategory, clicks, settings, &falloff});
}

void AddWeaponSounds(DataSet &data)
{
    ChunkFileWriter &file = data.File(Names::kLevelsFile);
    for (const ShotRow &row : kShots)
    {
        // Full loudness reaches to a sixteenth of the range but at least 3 m: 25 m for the rifle,
        // and 3 instead of 1.1 m for the pistol. Layered shots ignore this curve, though their
        // own-shot version uses it.
        const FadeCurve falloff = MakeFalloff(std::max(row.mRange / 16, 3.0f), row.mRange);
        const bool isWeapon = row.mDebris == 0, isLoud = row.mThumpGain > 0.5f;
        const u32 stimulus = isWeapon && !isLoud ? StimulusKind::kNoise : StimulusKind::kShot; // heard as far as steps
        isWeapon &&isLoud
            ? WriteLayeredShot(file, row)
            : WriteShot(file, row.mName, row, row.mTakes, kDefaultSoundFlags, stimulus, falloff, MakeShot);
        // Blasts have no shooter who could hear them as their own.
        if (isWeapon)
        {
            constexpr u32 kFromAllSides = kDefaultSoundFlags & ~u32(kSoundNoNearFloor);
            const std::string own = row.mName + std::string(kOwnSoundEnding);
            WriteShot(file, own, row, row.mTakes, kFromAllSides, stimulus, falloff, MakeOwnShot);
        }
    }
    AddFallingThings(file);
    AddEmptyClip(file);
}
}
