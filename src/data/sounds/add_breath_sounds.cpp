/*
 * Synthesises breaths, heartbeats and the small noises of handling equipment, and writes them to
 * the levels file. Breaths are filtered noise: AddBreath makes one, and MakePanting and
 * MakeSingleBreath arrange them in a signal. AddBreathSounds then brings each take to its peak and
 * writes it with settings that depend on whether it loops.
 */
#include "data/data_set.h"

#include "data/name_for_hash.h"
#include "data/sounds/game_sounds.h"
#include "data/sounds/struck.h"
#include "game/characters/action_names.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <cmath>

// Sounds that players hear of themselves: their breath, and the strap and the ring of a scope or binoculars.

namespace Kovra
{
namespace
{
struct BreathPart
{
    f32 mStart, mLength; // seconds
    f32 mHertz;          // of the mouth; higher when breathing in
    f32 mGain = 1;
};
}

static void AddBreath(Signal &signal, const BreathPart &part, u32 take)
{
    const Signal air = Struck(MakeNoise(part.mLength, 700 + take), 0.35f * part.mLength);
    Signal breath = Filtered(air, Pass::Band, part.mHertz, 1.4f);
    // A weaker second band at 2.7 times the first, 3105 Hz for 1150, makes it sound like a mouth
    // and not like a single whistle.
    MixInto(breath, Filtered(air, Pass::Band, 2.7f * part.mHertz, 2), 0.35f);
    // Levelled before mixing, so that mGain alone sets the loudness, whatever the filters left
    // over.
    MixInto(signal, WithPeak(std::move(breath), 0), part.mGain, part.mStart);
}

/// Breathes in and out, ever slower and softer or always the same.
static Signal MakePanting(f32 seconds, f32 firstCycle, f32 slowing, f32 fading, u32 take)
{
    Signal signal = MakeSilence(seconds);
    f32 gain = 1;
    f32 cycle = firstCycle;
    u32 count = 0;
    // Only whole cycles are added. The 0.01 absorbs rounding: four cycles of 0.9 must still fit
    // into 3.6 seconds. With 0.85 and a slowing of 1.12 the fourth cycle ends at about 4.06, and a
    // fifth would end at 5.4, so the rest of the 5 seconds stays silent.
    for (f32 start = 0; start + cycle <= seconds + 0.01f; start += cycle, cycle *= slowing, gain *= fading)
    {
        AddBreath(signal, {start, 0.42f * cycle, 1150, 0.7f * gain}, take + ++count);
        // Breathing in ends at 0.42 of the cycle and breathing out lasts from 0.46 to 0.94, so
        // each cycle ends in a short silence, where a loop can join without a click. The count
        // gives each breath its own noise.
        AddBreath(signal, {start + 0.46f * cycle, 0.48f * cycle, 720, gain}, take + ++count);
    }
    return signal;
}

static Signal MakeSingleBreath(f32 seconds, f32 hertz, u32 take)
{
    Signal signal = MakeSilence(seconds);
    AddBreath(signal, {0, seconds, hertz}, take);
    return signal;
}

/// Both beats are clipped, so that small loudspeakers can reproduce them.
static Signal MakeHeartBeat(u32 take)
{
    constexpr f32 kSecondTone = 0.29f; // seconds
    Signal beat = MakeSilence(0.6f);
    MixInto(beat, MakeTone({.mHertz = 58, .mDecay = 0.24f, .mAttack = 0.012f, .mGlide = 0.8f}));
    MixInto(beat, MakeTone({.mHertz = 72, .mDecay = 0.17f, .mAttack = 0.01f, .mGlide = 0.8f}), 0.7f, kSecondTone);
    MixInto(beat, WithPeak(Filtered(Struck(MakeNoise(0.1f, take), 0.01f), Pass::Band, 130), 0.0f), 0.15f);
    for (f32 &sample : beat)
    {
        // A sample of 0.1 becomes 0.29, while 1 becomes 0.995: quiet parts are raised and peaks
        // flattened, which adds overtones. It has to follow the mixing, and the low-pass below
        // then removes the harshest of them.
        sample = std::tanh(3 * sample);
    }
    return WithPeak(Filtered(beat, Pass::Low, 420), -15);
}

static void AddHeart(ChunkFileWriter &file)
{
    const SoundEventSettings settings = {.mFlags = 0,
                                         .mVolume = {0.9f, 1},
                                         .mPitch = {0.98f, 1.02f},
                                         .mOutputMode = VoiceOutputMode::DistanceOnly,
                                         .mInstanceLimit = 3};
    WriteComputedSound(file, {"Heart.Beat", kHeraldCategory, {}, settings}, {MakeHeartBeat(1), MakeHeartBeat(2)});
}

void AddBreathSounds(DataSet &data)
{
    ChunkFileWriter &file = data.File(Names::kLevelsFile);
    AddHeart(file);
    // The takes are passed by value, since they are levelled in place.
    const auto write = [&file](const char *name, f32 peak, std::vector<Signal> takes, bool loops = false)
    {
        for (Signal &take : takes)
        {
            take = WithPeak(std::move(take), peak);
        }
        // Loops keep a pitch of exactly 1 and fade in over 1.5 seconds; single sounds start at
        // once and vary by 3 percent.
        const SoundEventSettings settings = {.mFlags = 0,
                                             .mLooping = loops,
                                             .mVolume = {0.9f, 1},
                                             .mPitch = {loops ? 1 : 0.97f, loops ? 1 : 1.03f},
                                             .mFadeInTime = loops ? 1.5f : 0,
                                             .mFadeOutTime = 0.3f,
                                             .mOutputMode = VoiceOutputMode::DistanceOnly,
                                             .mInstanceLimit = 2};
        WriteComputedSound(file, {name, kEffectsCategory, {}, settings}, takes);
    };
    write("Breath.In", -20, {MakeSingleBreath(0.7f, 1200, 1), MakeSingleBreath(0.8f, 1120, 2)});
    write("Breath.Out", -19, {MakeSingleBreath(1, 700, 3), MakeSingleBreath(1.1f, 660, 4)});
    write("Breath.Strain", -22, {MakeSingleBreath(0.45f, 900, 5), MakeSingleBreath(0.5f, 840, 6)});
    // Slowing and fading are 1, so all cycles are equal and the end leads back into the start.
    write("Breath.Run", -25, {MakePanting(3.6f, 0.9f, 1, 1, 10)}, true);
    write("Breath.Rest", -20, {MakePanting(5, 0.85f, 1.12f, 0.78f, 30), MakePanting(5, 0.8f, 1.14f, 0.76f, 50)});

    const auto makeStrap = [](u32 take)
    {
        Signal strap = MakeClothRustle(0.3f, take);
        MixInto(strap, MakeMechanism(0.3f, {0.12f}, 2300, take), 0.4f);
        return strap;
    };
    // The name is looked up from the action's constant instead of being spelled out, so that the
    // two can't drift apart.
    write(
        NameForHash("Item.", ActionSound::kBandage).mText, -21, {MakeClothRustle(0.9f, 64), MakeClothRustle(0.8f, 65)});
    write("Scope.ZoomIn", -26, {MakeMechanism(0.15f, {0.01f, 0.05f}, 3600, 64)});
    write("Scope.ZoomOut", -26, {MakeMechanism(0.15f, {0.01f, 0.06f}, 3000, 66)});
    write("Binoculars.ZoomIn", -28, {MakeMechanism(0.2f, {0.01f, 0.04f, 0.07f, 0.1f}, 2500, 67)});
    write("Binoculars.ZoomOut", -28, {MakeMechanism(0.2f, {0.01f, 0.04f, 0.07f, 0.1f}, 2100, 68)});
    write(NameForHash("Scope.", ActionSound::kSightRaised).mText, -24, {makeStrap(60), makeStrap(61)});
    write(NameForHash("Scope.", ActionSound::kSightLowered).mText, -26, {makeStrap(62), makeStrap(63)});
}
}
