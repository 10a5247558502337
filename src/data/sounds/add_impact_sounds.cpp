// Sounds of bullets that hit, glance off, or fly past an ear. Each surface's sound is named after its visual effect.

#include "data/data_set.h"

#include "data/sounds/game_sounds.h"
#include "data/sounds/struck.h"
#include "game/objects/impacts.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <cmath>

namespace Kovra
{
namespace
{
struct ImpactRow
{
    const char *mName;
    f32 mPeak;  // decibels
    f32 mRange; // metres
    u32 mLimit; // at a time
    u32 mFlags;
    Signal (*mMake)(u32 take);
};
}

/// A short knock of noise, as of something hard.
static Signal MakeKnock(f32 hertz, f32 seconds, u32 take)
{
    return Struck(Filtered(MakeNoise(seconds, 700 + take), Pass::Band, hertz, 0.6f), 0.0003f);
}

static Signal MakeStoneHit(u32 take)
{
    Signal sound = WithPeak(MakeGrains({0.3f, 60, 1300, 7800}, take), -5);
    MixInto(sound, WithPeak(MakeKnock(2600, 0.05f, take), -1));
    MixInto(sound, WithPeak(MakeKnock(420, 0.09f, take), -6));
    return sound;
}

static Signal MakeWoodHit(u32 take)
{
    Signal sound = MakeSilence(0.3f);
    MixInto(sound, WithPeak(MakeModes({{310, 545, 930, 1480, 2250}, 0.13f, 0.02f}, take), -2));
    MixInto(sound, WithPeak(MakeKnock(1500, 0.03f, take), -3));
    MixInto(sound, WithPeak(MakeGrains({0.2f, 24, 900, 4800}, take), -12));
    return sound;
}

static Signal MakeMetalHit(u32 take)
{
    Signal sound = MakeSilence(0.9f);
    MixInto(sound, WithPeak(MakeModes({{1130, 1890, 3070, 4420, 6150, 8300}, 0.85f, 0.0022f}, take), -3));
    MixInto(sound, WithPeak(MakeKnock(4200, 0.02f, take), -2));
    return sound;
}

static Signal MakeEarthHit(u32 take)
{
    Signal sound = WithPeak(MakeGrains({0.35f, 50, 350, 2400}, take), -9);
    MixInto(sound, WithPeak(MakeKnock(210, 0.12f, take), -1));
    return sound;
}

static Signal MakeFleshHit(u32 take)
{
    Signal sound = MakeSilence(0.2f);
    MixInto(sound, WithPeak(MakeKnock(260, 0.09f, take), -1));
    MixInto(sound, WithPeak(MakeKnock(1150, 0.035f, take), -6));
    return sound;
}

/// A tumbling bullet that sings as it flies off.
static Signal MakeRicochet(u32 take)
{
    constexpr f32 kSeconds = 0.8f;
    Signal sound = MakeSilence(kSeconds);
    const f32 hertz = 2300 + 420 * static_cast<f32>(take % 4);
    MixInto(sound, MakeTone({.mHertz = hertz, .mDecay = kSeconds, .mAttack = 0.03f, .mGlide = 0.48f}), 0.5f);
    MixInto(sound, MakeTone({.mHertz = hertz * 1.51f, .mDecay = 0.5f, .mAttack = 0.02f, .mGlide = 0.5f}), 0.2f);
    const Signal flutter = MakeSwell(kSeconds, 34 + 5 * static_cast<f32>(take), take, 0.35f, 1);
    sound = Multiplied(std::move(sound), flutter);
    MixInto(sound, WithPeak(MakeKnock(3400, 0.03f, take), -6));
    return sound;
}

/// The crack of a supersonic bullet, and the air behind it.
static Signal MakePassingBullet(u32 take)
{
    constexpr f32 kSeconds = 0.32f;
    Signal hertz = MakeSilence(kSeconds), loudness = hertz;
    for (u32 i = 0; i < hertz.size(); ++i)
    {
        const f32 time = static_cast<f32>(i) / kSignalRate;
        const f32 away = std::tanh((time - 0.05f) * 22); // from in front of the ear to behind it
        hertz[i] = 3000 - 1900 * away;
        loudness[i] = std::exp(-std::pow((time - 0.05f) / (time < 0.05f ? 0.025f : 0.085f), 2.0f));
    }
    Signal sound =
        WithPeak(Multiplied(Filtered(MakeNoise(kSeconds, 900 + take), Pass::Band, hertz, 2.2f), loudness), -6);
    MixInto(sound, WithPeak(MakeKnock(5200, 0.012f, take), 0), 1, 0.045f);
    return sound;
}

void AddImpactSounds(DataSet &data)
{
    constexpr u32 kFar = kDefaultSoundFlags | kSoundDistanceDelay;
    constexpr ImpactRow kRows[] = {{Names::kStoneImpactEffect, -7, 60, 8, kFar, MakeStoneHit},
                                   {Names::kWoodImpactEffect, -8, 60, 8, kFar, MakeWoodHit},
                                   {Names::kMetalImpactEffect, -8, 90, 6, kFar, MakeMetalHit},
                                   {Names::kEarthImpactEffect, -8, 45, 8, kFar, MakeEarthHit},
                                   {Names::kFleshImpactEffect, -4, 120, 6, kFar, MakeFleshHit},
                                   {Names::kRicochetEffect, -11, 80, 4, kFar, MakeRicochet},
                                   {kPassingBulletSound, -1, 12, 6, kDefaultSoundFlags, MakePassingBullet}};
    ChunkFileWriter &file = data.File(Names::kLevelsFile);
    for (const ImpactRow &row : kRows)
    {
        std::vector<Signal> takes;
        for (u32 take = 0; take < 4; ++take)
        {
            takes.push_back(WithPeak(row.mMake(take), row.mPeak));
        }
        const FadeCurve falloff = MakeFalloff(row.mRange / 8, row.mRange);
        const SoundEventSettings settings = {.mFlags = row.mFlags,
                                             .mVolume = {0.8f, 1},
                                             .mPitch = {0.93f, 1.07f},
                                             .mMaxDistance = row.mRange,
                                             .mAudibleDistance = row.mRange,
                                             .mInstanceLimit = row.mLimit,
                                             .mOverLimitRule = OverLimitRule::StealOldest};
        WriteComputedSound(file, {row.mName, kEffectsCategory, {}, settings, &falloff}, takes);
    }
}
}
