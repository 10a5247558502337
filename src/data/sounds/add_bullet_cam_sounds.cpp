#include "data/data_set.h"

#include "data/sounds/game_sounds.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

// Sounds around a bullet in slow motion. Their category isn't slowed down.

namespace Kovra
{
/// Slowly tearing air over a deep tone.
static Signal MakeFlight()
{
    constexpr f32 kSeconds = 3;
    const Signal hertz = MakeSwell(kSeconds, 1.3f, 1, 500, 1500);
    Signal sound = WithPeak(Filtered(MakeNoise(kSeconds, 2), Pass::Band, hertz, 3), -14);
    MixInto(sound, WithPeak(Filtered(MakeNoise(kSeconds, 3), Pass::Low, 90, 2), -10));
    return Multiplied(std::move(sound), MakeSwell(kSeconds, 4, 4, 0.6f, 1));
}

/// A breath in before time slows down.
static Signal MakeStart()
{
    constexpr f32 kSeconds = 1.6f;
    Signal sound = Struck(MakeNoise(kSeconds, 5), 0.02f);
    sound = WithPeak(Filtered(sound, Pass::Band, 420, 1.2f), -10);
    MixInto(sound, MakeTone({.mHertz = 92, .mDecay = 1.5f, .mGlide = 0.4f}), 0.5f);
    return WithPeak(std::move(sound), -7);
}

static Signal MakeImpact()
{
    Signal sound = MakeSilence(1.8f);
    MixInto(sound, WithPeak(Filtered(Struck(MakeNoise(0.16f, 6), 0.001f), Pass::Low, 900), -4));
    MixInto(sound, MakeTone({.mHertz = 74, .mDecay = 1.6f, .mGlide = 0.5f}), 0.8f);
    return WithPeak(std::move(sound), -4);
}

/// A dry crack, close by.
static Signal MakeBone()
{
    Signal sound = MakeSilence(0.5f);
    MixInto(sound, WithPeak(Filtered(Struck(MakeNoise(0.09f, 8), 0.0005f), Pass::Band, 1900, 1.5f), -5));
    MixInto(sound, WithPeak(Filtered(Struck(MakeNoise(0.06f, 9), 0.0005f), Pass::Band, 900, 2), -8), 1, 0.035f);
    return WithPeak(std::move(sound), -6);
}

void AddBulletCamSounds(DataSet &data)
{
    ChunkFileWriter &file = data.File(Names::kLevelsFile);
    SoundEventSettings settings = {.mFlags = 0, .mOutputMode = VoiceOutputMode::DistanceOnly};
    WriteComputedSound(file, {"BulletCam.Start", kMenuCategory, {}, settings}, {MakeStart()});
    WriteComputedSound(file, {"BulletCam.Impact", kMenuCategory, {}, settings}, {MakeImpact()});
    WriteComputedSound(file, {"BulletCam.Bone", kMenuCategory, {}, settings}, {MakeBone()});
    settings.mLooping = true;
    settings.mFadeOutTime = 0.15f;
    WriteComputedSound(file, {"BulletCam.Flight", kMenuCategory, {}, settings}, {MakeFlight()});
}
}
