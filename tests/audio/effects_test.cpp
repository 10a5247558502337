#include "audio/effects/dynamics.h"
#include "audio/effects/effect_chains.h"
#include "core/threads/flag.h"
#include "tests/support/sound_output.h"

#include <memory>

namespace Kovra
{
namespace
{
constexpr u32 kPass = kAudioPassFrames;

/// Fills the input up to whole passes with silence.
Samples Process(MixerEffect &effect, Samples samples, u32 channels = 1)
{
    const u32 count = kPass * channels;
    samples.resize((samples.size() + count - 1) / count * count);
    for (size_t first = 0; first < samples.size(); first += count)
    {
        effect.ProcessSamples(&samples[first], channels);
    }
    return samples;
}

std::unique_ptr<MixerEffect> MakeEffect(const EffectParameters &block)
{
    std::unique_ptr<MixerEffect> effect(CreateAudioEffect(block.TypeId()));
    EXPECT_EQ(effect->GetDataSize(), block.DataSize());
    effect->SetData(block.Data());
    return effect;
}

Samples Process(const EffectParameters &block, const Samples &samples, u32 channels = 1)
{
    return Process(*MakeEffect(block), samples, channels);
}

f64 MeasureDecibels(const EffectParameters &block, f64 frequency)
{
    const Samples sine = MakeSineSamples(frequency, 0.1, 20 * kPass);
    return EnergyToDecibels(MeasureEnergy(Process(block, sine), 10 * kPass) / MeasureEnergy(sine, 10 * kPass));
}

Samples MakeImpulse(u32 count)
{
    Samples samples(count);
    samples[0] = 1;
    return samples;
}

template <class Effect, class Parameters>
void GiveEffect(AudioVoice *voice, const Parameters &parameters)
{
    MixerEffect *effect = new Effect;
    ASSERT_TRUE(SetAudioEffects(voice, &effect, 1));
    ASSERT_TRUE(SetAudioEffectData(voice, 0, &parameters, sizeof(parameters)));
}
}

TEST(AudioEffects, KeyCaptureStaysWithinItsBuffer)
{
    const std::pair<KeyCaptureMode, Samples> cases[] = {{KeyCaptureMode::Copy, {0.5f, 0.25f, -0.5f, 9}},
                                                        {KeyCaptureMode::Average, {0.375f, -0.75f, 0, 9}},
                                                        {KeyCaptureMode::Maximum, {0.5f, 0, 0, 9}},
                                                        {KeyCaptureMode(3), {9, 9, 9, 9}}};
    Samples input = {0.5f, 0.25f, -0.5f, -1};
    input.resize(2 * kPass);
    for (const auto &[mode, expected] : cases)
    {
        Samples keys(4, 9);
        const KeyCaptureParameters parameters = {3 * sizeof(f32), keys.data(), mode};
        KeyCapture capture;
        capture.SetData(&parameters);
        EXPECT_EQ(Process(capture, input, 2), input);
        EXPECT_EQ(keys, expected);
    }
}

TEST(AudioEffects, KeyDucksTheOtherBusInTheSamePass)
{
    f32 keys[kPass] = {};
    MemorySoundOutput output;
    AudioVoice *duckedBus = CreateAudioBus(2, 9, false);
    AudioVoice *keyBus = CreateAudioBus(2, 8, false);
    GiveEffect<DuckingCompressor>(duckedBus, CompressorParameters{.mKeyBuffer = keys});
    GiveEffect<KeyCapture>(keyBus, KeyCaptureParameters{sizeof(keys), keys, KeyCaptureMode::Maximum});
    SetAudioVolume(keyBus, 0);
    SetAudioSends(output.LoopConstant(0.5f), &duckedBus, 1);
    EXPECT_TRUE(SamplesStayAt(output.Render(), 0.5));

    AudioVoice *speech = output.LoopConstant(0.9f);
    SetAudioSends(speech, &keyBus, 1);
    const Samples ducked = output.RenderLeft();
    const auto attack = [](u32 i) { return 0.5 * std::max(1 - i / 96.0, 0.6447); };
    EXPECT_TRUE(SamplesFollow(ducked, attack, 1e-4));
    EXPECT_TRUE(SamplesStayAt(Samples(keys, keys + kPass), 0));

    DestroyAudioVoice(speech);
    const Samples released = output.RenderLeft(8);
    EXPECT_NEAR(released[2000] - released[1000], 0.5 * 1000 / 9600, 1e-4);
    EXPECT_EQ(released[3400], 0.5f);
}

TEST(AudioEffects, CompressorWithoutAKeyListensToAllItsChannels)
{
    Samples input;
    for (u32 frame = 0; frame < 4 * kPass; ++frame)
    {
        input.insert(input.end(), {0.125f, -0.9f});
    }
    EXPECT_NEAR(PickChannel(Process(CompressorParameters(), input, 2), 0, 2).back(), 0.125 * 0.6447, 1e-5);

    // The other mode raises quiet sounds, by 0.6 x 0.4 at most.
    EXPECT_NEAR(Process(CompressorParameters{.mMode = 1}, Samples(kPass, 1e-3f)).back(), 1.24e-3, 1e-7);
}

TEST(AudioEffects, LimiterOnlyDelaysWhatIsQuiet)
{
    const Samples quiet = MakeSineSamples(440, 0.9, 6 * kPass);
    for (const auto &[lookAheadMs, frames] : {std::pair(0.5f, 24u), {0, 1}, {NAN, 1}, {1000, kPass}})
    {
        const u32 delay = 2 * frames;
        const auto delayed = [&](u32 i) { return i < delay ? 0 : quiet[i - delay]; };
        EXPECT_TRUE(SamplesFollow(Process(LimiterParameters{.mLookAheadMs = lookAheadMs}, quiet, 2), delayed));
    }
}

TEST(AudioEffects, LimiterTurnsLoudSoundDownAndRecovers)
{
    const auto limiter = MakeEffect(LimiterParameters{.mOutputGain = 0.5f});
    const Samples limited = Process(*limiter, MakeSineSamples(440, 2, 10 * kPass));
    EXPECT_TRUE(SamplesStayAt(limited, 0, 0.5));
    EXPECT_NEAR(*std::max_element(limited.end() - kPass, limited.end()), 0.5 * 2 / 2.3, 0.02); // not just clipped

    const Samples after = Process(*limiter, Samples(50 * kPass, 0.5f));
    EXPECT_NEAR((0.25 - after[3400]) / (0.25 - after[1000]), std::exp(-1), 1e-3); // 50 ms
    EXPECT_NEAR(after.back(), 0.25, 1e-4);
}

TEST(AudioEffects, FadeTakesItsTimeAndTellsWhenItIsDone)
{
    Flag isDone;
    FadeEffect fade;
    const FadeParameters in = {0.08f, true, &isDone};
    fade.SetData(&in);
    const auto rising = [](u32 i) { return i / 2 / 3840.0; };
    EXPECT_TRUE(SamplesFollow(Process(fade, Samples(16 * kPass, 1), 2), rising, 1e-6));
    EXPECT_TRUE(isDone.IsSet());
    isDone.Set(false);
    EXPECT_TRUE(SamplesStayAt(Process(fade, Samples(kPass, 1)), 1));
    EXPECT_FALSE(isDone.IsSet());

    const FadeParameters out = {0.08f, false, &isDone};
    fade.SetData(&out);
    const auto falling = [](u32 i) { return 1 - i / 3840.0; };
    EXPECT_TRUE(SamplesFollow(Process(fade, Samples(7 * kPass, 1)), falling, 1e-6));
    EXPECT_FALSE(isDone.IsSet());
    Process(fade, Samples(kPass, 1));
    EXPECT_TRUE(isDone.IsSet());
    EXPECT_TRUE(SamplesStayAt(Process(fade, Samples(kPass, 1)), 0));

    const FadeParameters atOnce = {0, false, &isDone};
    fade.SetData(&atOnce);
    EXPECT_EQ(MeasureEnergy(Process(fade, Samples(kPass, 1))), 1);
}

TEST(AudioEffects, ThreeBandsAddUpToTheInputAndKeepTheirFirstSplit)
{
    const Samples input = MakeSineSamples(1234, 0.5, 6 * kPass);
    const auto threeFramesLate = [&](u32 i) { return i < 6 ? 0 : input[i - 6] / 2; };
    EXPECT_TRUE(SamplesFollow(Process(ThreeBandEqParameters{.mOutputGain = 0.5f}, input, 2), threeFramesLate, 1e-6));

    ThreeBandEqParameters lows = {.mMidGain = 0, .mHighGain = 0};
    EXPECT_NEAR(MeasureDecibels(lows, 50), 0, 0.1);
    EXPECT_NEAR(MeasureDecibels(lows, 800), -11.1, 0.1); // four poles
    EXPECT_LT(MeasureDecibels(ThreeBandEqParameters{.mLowGain = 0, .mMidGain = 0}, 50), -40);

    const auto changed = MakeEffect(lows);
    const auto unchanged = MakeEffect(lows);
    Process(*changed, input);
    Process(*unchanged, input);
    lows.mLowFrequency = 100;
    changed->SetData(&lows);
    EXPECT_EQ(Process(*changed, input), Process(*unchanged, input));
}

TEST(AudioEffects, ParametricBandsActAroundTheirFrequencies)
{
    ParametricEqParameters eq = {{{500, 8, 0.25f}, {6000, 8, -0.5f}, {2000, 1, 1}}, 2};
    EXPECT_NEAR(MeasureDecibels(eq, 500), 10, 0.05);
    EXPECT_NEAR(MeasureDecibels(eq, 6000), -20, 0.05);
    EXPECT_NEAR(MeasureDecibels(eq, 2000), 0, 0.1);

    eq.mBandCount = 1000;
    EXPECT_NEAR(MeasureDecibels(eq, 2000), 40, 0.1);
    eq.mBandCount = 0;
    eq.mOutputGain = 0.5f;
    EXPECT_TRUE(SamplesStayAt(Process(eq, Samples(kPass, 1)), 0.5));
    EXPECT_NEAR(MeasureDecibels(ParametricEqParameters{{{1000, 0, 0}}}, 300), 0, 0.05);
}

// With a rising line as input, the output shows the delay.
TEST(AudioEffects, FlangerAndChorusSweepTheirDelay)
{
    const struct
    {
        EffectParameters mBlock;
        f64 mBase, mSpan, mLongest, mPeriod;
    } cases[] = {{FlangerParameters{.mFeedback = 0}, 0, 240, 959, 48000},
                 {FlangerParameters{.mDelayMs = 30, .mFeedback = 0}, 0, 1440, 959, 48000},
                 {ChorusParameters{.mFeedback = 0}, 960, 240, 1439, 96000},
                 {ChorusParameters{.mBaseDelayMs = 28, .mFeedback = 0}, 1344, 240, 1439, 96000}};
    Samples line(220 * kPass);
    for (u32 i = 0; i < line.size(); ++i)
    {
        line[i] = f32(i) / 1024;
    }
    for (const auto &test : cases)
    {
        const auto expected = [&](u32 i)
        {
            const f64 sweep = 1 - std::abs(1 - 2 * std::fmod((i + 1) / test.mPeriod, 1));
            const f64 delay = std::min(test.mBase + test.mSpan * sweep, test.mLongest);
            return (i + std::max(i - delay, 0.0)) / 2048;
        };
        EXPECT_TRUE(SamplesFollow(Process(test.mBlock, line), expected, 0.002 * test.mSpan / 2048));
    }
}

TEST(AudioEffects, ChorusFeedsItsOutputBack)
{
    const Samples heard = Process(ChorusParameters{10, 0, 1, 1, 0.5f}, MakeImpulse(6 * kPass), 2);
    const Samples left = PickChannel(heard, 0, 2);
    EXPECT_EQ(left[0], 0.5f);
    EXPECT_EQ(left[480], 0.625f);
    EXPECT_EQ(left[960], 0.15625f);
    EXPECT_EQ(MeasureEnergy(PickChannel(heard, 1, 2)), 0);
}

TEST(AudioEffects, MonoReverbEchoesIntoAllChannels)
{
    const Samples heard = Process(MonoReverbParameters(), MakeImpulse(20 * kPass), 2);
    const Samples right = PickChannel(heard, 1, 2);
    const f64 wet = 0.5 * 0.4;
    const f64 direct = 1 - 0.7 - 0.7 * 0.7;
    EXPECT_NEAR(heard[0], 0.6 + wet * direct, 1e-6);
    for (const u32 comb : {1425, 1780, 2116, 2097})
    {
        EXPECT_NEAR(right[comb], wet * direct * 0.9 / 4, 1e-6);
    }
    for (const u32 tap : {3020, 4311})
    {
        EXPECT_NEAR(right[tap], wet * 0.7 * (1 + direct * 0.7) / 2, 1e-6);
    }
    EXPECT_EQ(MeasureEnergy(right, 1, 1425), 0);
    EXPECT_EQ(Process(MonoReverbParameters{.mWetMix = 0}, right), right);
}

TEST(AudioEffects, NoiseKindsHaveTheirRangeAndRoughness)
{
    const Samples ones(100 * kPass, 1);
    const Samples white = Process(NoiseModulatorParameters{NoiseKind::White, 1}, ones);
    const u32 firstSeed = 0xDEADBEEFu * 196314165u + 907633515u;
    EXPECT_NEAR(white[0], 1 - std::abs((firstSeed >> 9) / 4194304.0 - 1), 1e-7);
    EXPECT_TRUE(SamplesStayAt(white, 0.5, 0.5));
    EXPECT_GT(MeasureLargestStep(white), 0.9f);

    const Samples pink = Process(NoiseModulatorParameters{NoiseKind::Pink, 1}, ones);
    EXPECT_TRUE(SamplesStayAt(pink, 1, 0.625));
    EXPECT_NEAR(MeasureLargestStep(pink), 0.45, 0.05);

    const Samples brown = Process(NoiseModulatorParameters{NoiseKind::Brown, 1}, ones);
    EXPECT_TRUE(SamplesStayAt(brown, 0.75, 0.25));
    EXPECT_NEAR(MeasureLargestStep(brown), 1.0 / 16, 1e-3);

    EXPECT_TRUE(SamplesStayAt(Process(NoiseModulatorParameters{NoiseKind::Pink, 0, 0.5f}, ones), 0.5));
    EXPECT_TRUE(SamplesStayAt(Process(NoiseModulatorParameters{NoiseKind(3), 1, 0.5f}, ones), 1));
}

// These two are never replaced while the program runs.
TEST(AudioEffects, CompressorAndLimiterRecoverFromAnySettings)
{
    for (const f32 wild : {NAN, INFINITY, -INFINITY, 0.0f, -1.0f})
    {
        const std::pair<EffectParameters, EffectParameters> cases[] = {
            {CompressorParameters{0, wild, wild, wild, wild, wild}, CompressorParameters()},
            {LimiterParameters{wild, wild, wild, wild}, LimiterParameters()}};
        for (const auto &[broken, sound] : cases)
        {
            const auto effect = MakeEffect(broken);
            Process(*effect, MakeSineSamples(440, kLoudestSample, 2 * kPass));
            effect->SetData(sound.Data());
            EXPECT_NEAR(Process(*effect, Samples(100 * kPass, 0.125f)).back(), 0.125, 1e-3) << wild;
        }
    }
}
}
