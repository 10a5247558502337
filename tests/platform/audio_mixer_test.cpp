/*
 * Runs the mixer against an output in memory and compares the samples it gives with values worked
 * out beforehand. A test makes sources and buses, changes their gains, filters, sends or effects,
 * and calls Render, which mixes a number of passes of kPass frames each. Changes wait for the next
 * pass, and a new gain on a playing voice glides over that pass, so some tests throw one pass away
 * before they compare. The helpers at the top supply an event log, a simple effect and test waves.
 */
#include "platform/audio/mixer_effect.h"
#include "tests/support/sound_output.h"
#include "tests/support/wave_writer.h"

#include <string>

namespace Kovra
{
namespace
{
constexpr u32 kPass = kAudioPassFrames;

/// Notes a start as "+a" and an end as "-a", for a buffer whose context is the text "a".
struct EventLog final : AudioSourceEvents
{
    void OnBufferStart(void *context) override { (mText += '+') += static_cast<char *>(context); }
    void OnBufferEnd(void *context) override { (mText += '-') += static_cast<char *>(context); }

    std::string mText;
};

// The defaults change nothing, so an effect that was given no data lets the sound through as it
// is.
struct Line
{
    f32 mFactor = 1;
    f32 mOffset = 0;
};

// Counts its living instances, which shows whether the mixer frees the effects that were handed to
// it.
struct LineEffect final : AudioEffect<Line>
{
    LineEffect() { ++sAlive; }
    ~LineEffect() override { --sAlive; }
    void ProcessSamples(f32 *samples, u32 channels) override
    {
        // Samples of all channels are interleaved, so a pass holds kPass samples for each channel.
        for (f32 &sample : Span(samples, kPass * channels))
        {
            sample = sample * mParameters.mFactor + mParameters.mOffset;
        }
    }

    static inline i32 sAlive = 0;
};

/// Neighbouring samples always differ, so that a missing or extra frame is noticed.
PcmSamples MakeJagged(u32 count)
{
    PcmSamples samples;
    for (u32 i = 0; i < count; ++i)
    {
        // The product is taken modulo 30011, so neighbours differ by 7919 or by 22092. The
        // subtraction wraps below zero in u32, and the cast to i16 brings the negative value back.
        samples.push_back(i16(i * 7919 % 30011 - 15000));
    }
    return samples;
}

void ExpectFrames(const Samples &samples, const Samples &frame)
{
    // The length of `frame` has to equal the number of output channels, since it is repeated over
    // the interleaved samples.
    EXPECT_TRUE(SamplesFollow(samples, [&](u32 i) { return frame[i % frame.size()]; }));
}

void SetLine(AudioVoice *voice, u32 index, const Line &line)
{
    EXPECT_TRUE(SetAudioEffectData(voice, index, &line, sizeof(line)));
}
}

TEST(AudioMixer, VolumeAndMatrixGiveExactGains)
{
    MemorySoundOutput output;
    ExpectFrames(output.Render(), {0, 0});

    AudioVoice *source = output.LoopConstant(0.5f);
    const f32 pan[] = {0.25f, -1};
    SetAudioMatrix(source, GetAudioDeviceBus(), pan);
    // Volume and matrix multiply: 0.5 * 0.5 * 0.25 = 0.0625 on the left and 0.5 * 0.5 * -1 = -0.25
    // on the right.
    SetAudioVolume(source, 0.5f);
    ExpectFrames(output.Render(2), {0.0625f, -0.25f});

    // One value that isn't finite spoils the whole matrix: the valid 1 beside it isn't taken
    // either, or the left side would change.
    const f32 broken[] = {1, NAN};
    SetAudioMatrix(source, GetAudioDeviceBus(), broken);
    SetAudioVolume(source, INFINITY);
    SetAudioRatio(source, NAN);
    ExpectFrames(output.Render(), {0.0625f, -0.25f});
}

TEST(AudioMixer, MatrixHasARowForEachChannelOfTheBus)
{
    MemorySoundOutput output(6);
    EXPECT_EQ(output.mInfo.mSpeakerMask, 0x3Fu);
    AudioVoice *source = output.Loop(ToPcmSamples({0.5f, 0.125f}), {kAudioRate, 2});
    ExpectFrames(output.Render(), {0.5f, 0.125f, 0, 0, 0, 0});

    // Rows are output channels and columns are source channels. The third row, {1, 1}, gives 0.5 +
    // 0.125 = 0.625, and the last, {0, -2}, gives -0.25.
    const f32 matrix[] = {0, 1, 1, 0, 1, 1, 0, 0, 0.5f, 0, 0, -2};
    SetAudioMatrix(source, GetAudioDeviceBus(), matrix);
    // The gains glide to the new matrix during this pass, so its samples are not compared.
    output.Render();
    ExpectFrames(output.Render(), {0.125f, 0.5f, 0.625f, 0, 0.25f, -0.25f});
}

TEST(AudioMixer, GainGlidesEvenlyOverOnePass)
{
    MemorySoundOutput output;
    AudioVoice *source = output.LoopConstant(0.5f);
    output.Render();
    SetAudioVolume(source, 7); // only the last before the pass counts
    SetAudioVolume(source, 0);
    // The first frame is already one step down and the last one is silent. The check of i also
    // keeps the unsigned subtraction from wrapping in the second pass.
    const auto down = [](u32 i) { return i < kPass ? 0.5 * (kPass - 1 - i) / kPass : 0; };
    EXPECT_TRUE(SamplesFollow(output.RenderLeft(2), down, 1e-6));
}

TEST(AudioMixer, SumsAreExactAndOnlyTheOutputClips)
{
    MemorySoundOutput output;
    AudioVoice *bus = CreateAudioBus(1, 0, false);
    for (u32 i = 0; i < 171; ++i)
    {
        // Two sources in three are made with the flag that the filter tests below set, and they
        // must add up as exactly as the others.
        SetAudioSends(output.Loop(ToPcmSamples({0.5f}), {}, i % 3 != 0), &bus, 1);
    }
    const f32 pan[] = {1, -1};
    SetAudioMatrix(bus, GetAudioDeviceBus(), pan);
    output.Render();
    ExpectFrames(output.Render(), {1, -1});

    // The sum on the bus is 171 * 0.5 = 85.5. Had it been clipped there, only 1/256 would be left
    // now instead of 85.5/256.
    SetAudioVolume(bus, 1.0f / 256);
    output.Render();
    ExpectFrames(output.Render(), {85.5f / 256, -85.5f / 256});
}

TEST(AudioMixer, ResamplingIsLinearAlsoOverTheSeamOfALoop)
{
    const struct
    {
        u32 mRate, mChannels, mFrames;
        f32 mRatio;
        // How many source frames pass for each output frame: the rate over 48000 times the ratio,
        // which is held between 1/1024 and 2.
        f64 mStep;
    } cases[] = {{48000, 1, 480, 1, 1},
                 {48000, 1, 1000, 1.5f, 1.5},
                 {48000, 1, 7, 4, 2}, // the ratio is held at 2
                 {48000, 1, 3, 0, 1.0 / 1024},
                 {44100, 2, 1013, 1, 44100.0 / 48000},
                 {11025, 6, 301, 0.75f, 0.75 * 11025 / 48000},
                 {200000, 8, 5003, 2, 400000.0 / 48000}};
    for (const auto &test : cases)
    {
        MemorySoundOutput output(8);
        const PcmSamples wave = MakeJagged(test.mFrames * test.mChannels);
        AudioVoice *source = output.Loop(wave, {test.mRate, test.mChannels});
        SetAudioRatio(source, test.mRatio);
        const u32 channel = test.mChannels - 1;
        const auto expected = [&](u32 i)
        {
            // With a step of 1.5, output frame 3 falls on place 4.5, halfway between source frames
            // 4 and 5. Taking the frame modulo the length blends the last frame with the first at
            // the seam.
            const f64 place = i * test.mStep;
            const auto at = [&](u32 frame) { return wave[frame % test.mFrames * test.mChannels + channel] / 32768.0; };
            return std::lerp(at(u32(place)), at(u32(place) + 1), place - std::floor(place));
        };
        // At a step of 1 each place is a whole frame, nothing is blended, and the samples have to
        // match exactly.
        EXPECT_TRUE(SamplesFollow(PickChannel(output.Render(20), channel, 8), expected, test.mStep == 1 ? 0 : 3e-6))
            << "step " << test.mStep;
        // The small addend keeps a product that is a hair below a whole number from being cut to
        // the one before.
        EXPECT_EQ(GetAudioSourceState(source).mSamplesPlayed, u64(20 * kPass * test.mStep + 1e-9));
    }
}

TEST(AudioMixer, BuffersInARowSoundLikeOne)
{
    const PcmSamples wave = MakeJagged(2000);
    // Cuts the same wave at the given frames and queues the pieces. Some are a single frame long,
    // so blending may have to reach over more than one buffer end.
    const auto play = [&](std::initializer_list<u32> ends)
    {
        MemorySoundOutput output;
        AudioVoice *source = CreateAudioSource({44100, 1}, nullptr, false);
        u32 first = 0;
        for (const u32 end : ends)
        {
            output.Submit(source, PcmSamples(wave.begin() + first, wave.begin() + end));
            first = end;
        }
        StartAudioSource(source);
        const Samples heard = output.RenderLeft(6);
        EXPECT_EQ(GetAudioSourceState(source).mSamplesPlayed, 2000u);
        EXPECT_EQ(GetAudioSourceState(source).mBuffersQueued, 0u);
        return heard;
    };
    const Samples whole = play({2000});
    EXPECT_EQ(play({1, 2, 441, 442, 882, 1500, 1999, 2000}), whole);
    // At 44100 Hz the step is 0.91875. Output frame 2176 falls on place 1999.2, where the last
    // sample fades towards silence, and frame 2177 is past the end at 2000.1.
    EXPECT_NE(whole[2176], 0);
    EXPECT_EQ(MeasureEnergy(whole, 2177), 0);
}

TEST(AudioMixer, EveryBufferReportsItsEndOnce)
{
    // Declared before the output, so it is destroyed after it and can still take events while the
    // output closes.
    EventLog log;
    MemorySoundOutput output;
    AudioVoice *source = CreateAudioSource({}, &log, false);
    char names[][2] = {"a", "b", "c", "d"};
    output.Submit(source, PcmSamples(600), false, names[0]);
    output.Submit(source, PcmSamples(10), false, names[1]);
    // This buffer loops, so it starts but doesn't end by itself, and the one behind it doesn't get
    // its turn.
    output.Submit(source, PcmSamples(10), true, names[2]);
    output.Submit(source, PcmSamples(10), false, names[3]);
    EXPECT_EQ(GetAudioSourceState(source).mBuffersQueued, 4u);
    output.Render();
    EXPECT_EQ(log.mText, "");

    StartAudioSource(source);
    output.Render();
    EXPECT_EQ(log.mText, "+a");
    output.Render(3);
    EXPECT_EQ(log.mText, "+a-a+b-b+c");
    DestroyAudioVoice(source);
    output.Render();
    // Destroying the source ends what is left in the queue: "c" in the middle of its loop, and "d"
    // without a start.
    EXPECT_EQ(log.mText, "+a-a+b-b+c-c-d");
}

TEST(AudioMixer, StopKeepsThePlace)
{
    MemorySoundOutput output;
    const PcmSamples wave = MakeJagged(5000);
    AudioVoice *source = output.Loop(wave);
    output.Render();
    StopAudioSource(source);
    EXPECT_TRUE(SamplesStayAt(output.Render(3), 0));
    EXPECT_EQ(GetAudioSourceState(source).mSamplesPlayed, kPass);

    // Set while the source is stopped, the new volume holds from the first frame after the start,
    // without a glide. Halving 1/32768 gives the 1/65536 below.
    SetAudioVolume(source, 0.5f);
    StartAudioSource(source);
    EXPECT_TRUE(SamplesFollow(output.RenderLeft(), [&](u32 i) { return wave[kPass + i] / 65536.0; }));
}

TEST(AudioMixer, RefusesWhatItCannotPlay)
{
    EXPECT_EQ(CreateAudioSource({}, nullptr, false), nullptr); // not open
    MemorySoundOutput output;
    AudioOutputInfo info;
    // There can be one output at a time, and the one above is open.
    EXPECT_FALSE(OpenAudioOutput(AudioOutputKind::Silent, info));
    // Each format is just beyond a limit: a rate from 1 to 200000 and 1 to 8 channels are allowed.
    for (const AudioFormat format : {AudioFormat{0, 1}, {200001, 1}, {48000, 0}, {48000, 9}})
    {
        EXPECT_EQ(CreateAudioSource(format, nullptr, false), nullptr);
    }
    EXPECT_EQ(CreateAudioBus(2, kLastAudioStage + 1, false), nullptr);

    AudioVoice *source = CreateAudioSource({48000, 2}, nullptr, false);
    // One sample is less than a frame of two channels, so nothing would be left to play.
    EXPECT_FALSE(output.Submit(source, {1}));
    EXPECT_FALSE(output.Submit(GetAudioDeviceBus(), {1, 2}));
    for (u32 i = 0; i < kMostAudioBuffers; ++i)
    {
        EXPECT_TRUE(output.Submit(source, {1, 2, 3})); // the half frame is dropped
    }
    EXPECT_FALSE(output.Submit(source, {1, 2}));
    StartAudioSource(source);
    output.Render();
    // Each buffer gave one whole frame, so as many frames as buffers were played.
    EXPECT_EQ(GetAudioSourceState(source).mSamplesPlayed, kMostAudioBuffers);
}

TEST(AudioMixer, FilterIsFlatWhenOpenAndCutsTheHighsWhenNot)
{
    // For small factors the cut-off is about factor * 48000 / 2π, so 0.05 gives some 382 Hz. 1000
    // Hz is about 1.4 octaves above that, and a fall of 12 dB for each octave comes close to the
    // -16.5 dB expected.
    const struct
    {
        f32 mFactor, mDamping;
        f64 mFrequency, mDecibels;
    } cases[] = {{1, 1, 100, 0}, {1, 1, 16000, 0}, {0.05f, 1.414f, 100, 0}, {0.05f, 1.414f, 1000, -16.5}};
    for (const auto &test : cases)
    {
        MemorySoundOutput output;
        const Samples sine = MakeSineSamples(test.mFrequency, 0.5, 10 * kPass);
        SetAudioFilter(output.Loop(ToPcmSamples(sine), {}, true), test.mFactor, test.mDamping);
        // Lets the filter settle. The sine is ten passes long and loops, so the ten passes
        // measured next hold the same input as `sine`.
        output.Render(10);
        EXPECT_NEAR(EnergyToDecibels(MeasureEnergy(output.RenderLeft(10)) / MeasureEnergy(sine)), test.mDecibels, 0.1);
    }
}

TEST(AudioMixer, EachChannelOfEachVoiceHasItsOwnFilter)
{
    const u32 channelCounts[] = {1, 2, 6, 1, 1, 6, 2, 1, 1, 1, 1};
    MemorySoundOutput output;
    Samples expected(3 * kPass);
    // A reference filter in f64, with its own state for each voice. The order of the two steps
    // matters: `low` uses the old `band`, and `band` uses the new `low`.
    const auto addFiltered = [&](const Samples &input, f64 factor, f64 damping)
    {
        f64 low = 0, band = 0;
        for (u32 i = 0; i < expected.size(); ++i)
        {
            low += factor * band;
            band += factor * (input[i] - low - damping * band);
            expected[i] += f32(low);
        }
    };
    f32 factor = 0.05f;
    for (const u32 channels : channelCounts)
    {
        // Eleven voices at 1/16 and the constant 1/8 peak at 0.8125 together, which leaves room
        // below 1, where the output clips.
        const Samples wave = MakeSineSamples(30000 * factor, 1.0 / 16, 3 * kPass * channels);
        AudioVoice *source = output.Loop(ToPcmSamples(wave), {kAudioRate, channels}, true);
        f32 lastToLeft[2 * kMostAudioChannels] = {};
        // The first row of the matrix feeds the left side, and its last column is the source's
        // last channel. The other channels stay silent, so a filter state shared between channels
        // would show.
        lastToLeft[channels - 1] = 1;
        SetAudioMatrix(source, GetAudioDeviceBus(), lastToLeft);
        SetAudioFilter(source, factor, 1.2f);
        addFiltered(PickChannel(wave, channels - 1, channels), factor, 1.2);
        factor += 0.08f;
    }
    AudioVoice *bus = CreateAudioBus(1, 0, true);
    // This source is sent to the bus alone and has no filter set, so only the bus filters it.
    SetAudioSends(output.LoopConstant(0.125f), &bus, 1);
    SetAudioFilter(bus, 0.01f, 1);
    addFiltered(Samples(3 * kPass, 0.125f), 0.01, 1);

    const auto sum = [&](u32 i) { return expected[i]; };
    EXPECT_TRUE(SamplesFollow(output.RenderLeft(3), sum, 1e-4));
}

TEST(AudioMixer, SoundGoesThroughAllStagesInOnePass)
{
    MemorySoundOutput output;
    AudioVoice *late = CreateAudioBus(2, 9, false);
    AudioVoice *early = CreateAudioBus(1, 3, false);
    AudioVoice *peer = CreateAudioBus(1, 3, false);
    AudioVoice *source = output.LoopConstant(0.25f);
    // A voice may send only to buses of a later stage. Going back, to the same stage or to a
    // source is refused, which also rules out circles.
    EXPECT_FALSE(SetAudioSends(late, &early, 1));
    EXPECT_FALSE(SetAudioSends(early, &peer, 1));
    EXPECT_FALSE(SetAudioSends(source, &source, 1));

    // The empty entry is skipped, and the second `late` doesn't count again.
    AudioVoice *const sends[] = {late, nullptr, early, late};
    ASSERT_TRUE(SetAudioSends(source, sends, 4));
    ASSERT_TRUE(SetAudioSends(early, &late, 1));
    const f32 toLeft[] = {1, 0};
    SetAudioMatrix(source, late, toLeft);
    SetAudioVolume(early, 0.5f);
    // The left gets 0.25 directly and 0.25 * 0.5 by way of `early`; the right gets only the
    // latter. If `late` counted twice, the left would be 0.625.
    ExpectFrames(output.Render(), {0.375f, 0.125f});

    ASSERT_TRUE(SetAudioSends(source, sends, 3)); // the matrix stays
    ExpectFrames(output.Render(), {0.375f, 0.125f});

    DestroyAudioVoice(early);
    ExpectFrames(output.Render(), {0.25f, 0});
    DestroyAudioVoice(peer); // frees the other, to which nothing may send any more
    ExpectFrames(output.Render(), {0.25f, 0});

    ASSERT_TRUE(SetAudioSends(source, nullptr, 0));
    ExpectFrames(output.Render(), {0, 0});
}

TEST(AudioMixer, EffectsRunInOrderBeforeTheVolume)
{
    {
        MemorySoundOutput output;
        AudioVoice *source = output.LoopConstant(0.25f);
        SetAudioVolume(source, 0.5f);
        MixerEffect *effects[] = {new LineEffect, new LineEffect};
        ASSERT_TRUE(SetAudioEffects(source, effects, 2));
        SetLine(source, 0, {1, 0.25f});
        SetLine(source, 1, {3, 0});
        // (0.25 + 0.25) * 3 * 0.5 = 0.75. With the effects the other way round it would be 0.5.
        EXPECT_TRUE(SamplesStayAt(output.Render(), 0.75));
        EnableAudioEffect(source, 0, false);
        EXPECT_TRUE(SamplesStayAt(output.Render(), 0.375));

        const Line line;
        EXPECT_FALSE(SetAudioEffectData(source, 2, &line, sizeof(line)));
        EXPECT_FALSE(SetAudioEffectData(source, 1, &line, sizeof(f32)));
        // The mixer takes over the effects even when it refuses the list, so the first one must be
        // freed as well. The count at the end of the test shows it.
        MixerEffect *incomplete[] = {new LineEffect, nullptr};
        EXPECT_FALSE(SetAudioEffects(source, incomplete, 2));
        // None of the refused calls may have touched the effects that were running.
        EXPECT_TRUE(SamplesStayAt(output.Render(), 0.375));

        // A broken effect silences its own voice only.
        MixerEffect *broken = new LineEffect;
        ASSERT_TRUE(SetAudioEffects(source, &broken, 1));
        SetLine(source, 0, {NAN, 0});
        output.LoopConstant(0.5f);
        EXPECT_TRUE(SamplesStayAt(output.Render(), 0.5));
    }
    // The output is gone by now, and with it the voices and their effects.
    EXPECT_EQ(LineEffect::sAlive, 0);
}

TEST(AudioMixer, HeldChangesReachOnePassWhileMixingGoesOn)
{
    MemorySoundOutput output;
    output.LoopConstant(0.125f);
    {
        const AudioHold hold;
        output.LoopConstant(0.25f);
        // The new source waits for the end of the hold, so only the first one is heard. After the
        // hold both new ones start in the same pass: 0.125 + 0.25 + 0.5 = 0.875.
        EXPECT_TRUE(SamplesStayAt(output.Render(), 0.125));
        output.LoopConstant(0.5f);
    }
    EXPECT_TRUE(SamplesStayAt(output.Render(), 0.875));
}

TEST(AudioMixer, NoChangeIsLostWhenTheQueueRunsFull)
{
    MemorySoundOutput output;
    AudioVoice *source = output.LoopConstant(0.5f);
    SetAudioVolume(source, 0.5f);
    // No pass runs during these 131072 changes, so the queue can't empty. The last one sets the
    // left to exactly 1, and the volume set before them has to survive too.
    for (u32 i = 1; i <= 1 << 17; ++i)
    {
        const f32 pan[] = {f32(i) / (1 << 17), 0.5f};
        SetAudioMatrix(source, GetAudioDeviceBus(), pan);
    }
    ExpectFrames(output.Render(), {0.25f, 0.125f});
}

// A tone that jumps from side to side, is muffled, rises, and leaves a tail in a hall.
TEST(AudioMixer, SuddenChangesMakeNoClicks)
{
    MemorySoundOutput output;
    AudioVoice *const sends[] = {GetAudioDeviceBus(), CreateAudioBus(1, 0, false)};
    MixerEffect *reverb = CreateReverb();
    const ReverbSettings hall = {.mRoom = -600, .mDecayTime = 1.5f, .mReflections = -600, .mReverb = 0};
    SetAudioEffects(sends[1], &reverb, 1);
    SetAudioEffectData(sends[1], 0, &hall, sizeof(hall));
    // 147 samples at 44100 Hz are exactly one period of 300 Hz, so the loop has no click of its
    // own.
    AudioVoice *tone = output.Loop(ToPcmSamples(MakeSineSamples(300, 0.4, 147, 44100)), {44100, 1}, true);
    SetAudioSends(tone, sends, 2);

    const struct
    {
        f32 mPan[2], mReverb, mFilter, mRatio;
    } steps[] = {{{1, 0}, 0, 1, 1},
                 {{0, 1}, 0, 1, 1},
                 {{1, 1}, 0, 0.03f, 1},
                 {{0.5f, 0.5f}, 0, 1, 2},
                 {{0, 0}, 0, 1, 1},
                 {{1, 1}, 1, 1, 1},
                 {{0, 0}, 0, 1, 1},
                 {{0, 0}, 0, 1, 1},
                 {{0, 0}, 0, 1, 1}};
    Samples heard;
    for (const auto &step : steps)
    {
        SetAudioMatrix(tone, sends[0], step.mPan);
        // The second bus and the tone have one channel each, so a single value is the whole
        // matrix.
        SetAudioMatrix(tone, sends[1], &step.mReverb);
        SetAudioFilter(tone, step.mFilter, 1.414f);
        SetAudioRatio(tone, step.mRatio);
        const Samples part = output.Render(25);
        heard.insert(heard.end(), part.begin(), part.end());
    }
    KeepSound(heard, 2, kAudioRate, "sudden_changes");
    // The steepest step of a sine is its amplitude times 2π times frequency over rate. At ratio 2
    // the tone reaches 600 Hz, which gives about 0.031, while a gain that jumped could make a step
    // of up to 0.4.
    const f32 stepOfHighTone = 0.4f * 2 * kPi * 600 / kAudioRate;
    EXPECT_LT(MeasureLargestStep(PickChannel(heard, 0, 2)), 1.2f * stepOfHighTone);
    EXPECT_LT(MeasureLargestStep(PickChannel(heard, 1, 2)), 1.2f * stepOfHighTone);
}
}
