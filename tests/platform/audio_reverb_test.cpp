#include "platform/audio/mixer_effect.h"
#include "tests/support/sound_output.h"
#include "tests/support/wave_writer.h"

#include <memory>

namespace Kovra
{
namespace
{
class Room
{
public:
    /// Returns the reverb's output for the samples, which are filled up with silence.
    Samples Answer(const ReverbSettings &settings, Samples samples, f64 seconds)
    {
        mReverb->SetData(&settings);
        samples.resize(std::lround(seconds * 100) * kAudioPassFrames);
        for (size_t first = 0; first < samples.size(); first += kAudioPassFrames)
        {
            mReverb->ProcessSamples(&samples[first], 1);
        }
        return samples;
    }

private:
    std::unique_ptr<MixerEffect> mReverb{CreateReverb()};
};

/// Seconds for 60 dB, from the time that the remaining energy takes from -5 to -35 dB.
f64 MeasureDecayTime(const Samples &answer)
{
    const f64 total = MeasureEnergy(answer);
    f64 left = total;
    u32 frames = 0;
    for (const f32 sample : answer)
    {
        left -= f64(sample) * sample;
        frames += left < total * std::pow(10, -0.5) && left > total * std::pow(10, -3.5);
    }
    return 2.0 * frames / kAudioRate;
}

/// 20 ms around one frequency.
Samples MakeBurst(f64 frequency)
{
    Samples burst = MakeSineSamples(frequency, 1, 960);
    for (u32 i = 0; i < burst.size(); ++i)
    {
        burst[i] *= f32(0.5 - 0.5 * std::cos(2 * M_PI * i / 960));
    }
    return burst;
}

constexpr ReverbSettings kPlainTail = {.mRoom = 0, .mDecayTime = 2, .mDecayHFRatio = 1, .mReverb = 0};
}

TEST(AudioReverb, TailHasTheDecayTimeAndLevelThatAreAskedFor)
{
    for (const f32 decayTime : {0.5f, 2.0f, 5.0f})
    {
        for (const f32 density : {0.0f, 100.0f})
        {
            ReverbSettings settings = kPlainTail;
            settings.mDecayTime = decayTime;
            settings.mDensity = density;
            settings.mRoom = -1000;
            settings.mReverb = 400;
            const Samples answer = Room().Answer(settings, {1}, 1.5 * decayTime);
            EXPECT_NEAR(MeasureDecayTime(answer), decayTime, 0.1 * decayTime);
            EXPECT_NEAR(EnergyToDecibels(MeasureEnergy(answer)), -6, 1);
        }
    }
    KeepSound(Room().Answer(kPlainTail, {10}, 2.25), 1, kAudioRate, "reverb_impulse");
}

TEST(AudioReverb, HighFrequenciesAreQuieterAndDieSooner)
{
    ReverbSettings settings = kPlainTail;
    settings.mDecayHFRatio = 0.5f;
    EXPECT_NEAR(MeasureDecayTime(Room().Answer(settings, MakeBurst(200), 3)), 2, 0.2);
    EXPECT_NEAR(MeasureDecayTime(Room().Answer(settings, MakeBurst(5000), 3)), 1, 0.1);

    const f64 bright = MeasureEnergy(Room().Answer(settings, MakeBurst(5000), 1));
    settings.mRoomHF = -1200;
    EXPECT_NEAR(EnergyToDecibels(MeasureEnergy(Room().Answer(settings, MakeBurst(5000), 1)) / bright), -12, 0.1);
}

TEST(AudioReverb, ReflectionsAndTailComeAfterTheirDelays)
{
    const auto firstSound = [](const Samples &answer)
    { return std::find_if(answer.begin(), answer.end(), [](f32 sample) { return sample != 0; }) - answer.begin(); };

    const Samples early = Room().Answer({.mRoom = 0, .mReflections = -600, .mReflectionsDelay = 0.3f}, {1}, 1);
    EXPECT_EQ(firstSound(early), 14400);
    EXPECT_NEAR(EnergyToDecibels(MeasureEnergy(early)), -6, 0.05);
    EXPECT_EQ(firstSound(Room().Answer(kPlainTail, {1}, 1)), 2880);
}

TEST(AudioReverb, SilentRoomTakesNothingInButRingsOut)
{
    Room room;
    const Samples tone = MakeSineSamples(440, 0.5, 6 * kAudioRate);
    EXPECT_TRUE(SamplesStayAt(room.Answer({}, tone, 1), 0));

    room.Answer(kPlainTail, tone, 1);
    const Samples tail = room.Answer({}, tone, 6);
    EXPECT_GT(MeasureEnergy(tail, kAudioRate / 5, kAudioRate), 1);
    EXPECT_EQ(MeasureEnergy(tail, 5 * kAudioRate), 0);
    EXPECT_TRUE(SamplesStayAt(room.Answer(kPlainTail, {1e-5f}, 1), 0, 1e-5)); // nothing of the tone was kept
}

TEST(AudioReverb, SurvivesAnySettings)
{
    Room room;
    const Samples tone = MakeSineSamples(440, 0.5, kAudioRate);
    for (const f32 value : {NAN, INFINITY, -INFINITY, 0.0f, 1e30f})
    {
        const ReverbSettings wild = {
            INT32_MAX, INT32_MIN, value, value, value, INT32_MAX, value, 0, value, value, value, value};
        EXPECT_TRUE(SamplesStayAt(room.Answer(wild, tone, 1), 0, 20)) << value;
    }
    room.Answer(kPlainTail, {}, 6);
    EXPECT_NEAR(MeasureDecayTime(room.Answer(kPlainTail, {1}, 3)), 2, 0.2);
}

TEST(AudioReverb, BlendingRoomsMakesNoClicks)
{
    Room room;
    const Samples tone = MakeSineSamples(100, 0.25, kAudioPassFrames);
    Samples heard;
    for (u32 pass = 0; pass < 200; ++pass)
    {
        const f32 t = f32(pass) / 200;
        const ReverbSettings settings = {0, 0, 0, 1 + t, 0.5f, -i32(1000 * t), 0.2f * t, 0, 0.04f, 100, 100 * t};
        const Samples part = room.Answer(settings, tone, 0.01);
        heard.insert(heard.end(), part.begin(), part.end());
    }
    const f32 loudest = *std::max_element(heard.begin(), heard.end());
    EXPECT_LT(MeasureLargestStep(heard), 2 * loudest * 2 * kPi * 100 / kAudioRate);
}
}
