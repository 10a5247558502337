/*
 * Checks what a voice sends to each speaker under placement, zones, pitch, pauses, fades, routing
 * and effects. Many cases play a wave of constant level 0.5, so that the level heard is simply 0.5
 * times the gain, and ExpectLevels compares it speaker by speaker. Tones serve where pitch or
 * filtering matters. The helpers leave the newest voice in mHandle, and earlier voices go on
 * sounding unless the test releases them.
 */
#include "audio/effects/effect_chains.h"
#include "audio/engine/audio_engine.h"
#include "audio/music/fade_curve.h"
#include "core/startup/command_line.h"
#include "physics/collision/volume_shapes.h"
#include "render/core/view.h"
#include "tests/audio/audio_fixture.h"

#include <algorithm>

namespace Kovra
{
namespace
{
constexpr f32 kExact = 2e-5f;

class Voices : public AudioFixture
{
protected:
    /// Makes a voice that isn't playing yet, with half the full level for ever.
    SoundVoice &MakeVoice(u32 channels = 1, bool music = false)
    {
        // One wave for each channel count, so a repeated call plays the one already stored.
        const std::string name = "level" + std::to_string(channels);
        AddWave(name.c_str(), MakeConstant(0.5f, 96 * channels), true, MakePcmFormat(channels, kAudioRate));
        return MakeVoiceOf(HashName(name.c_str()), music);
    }

    SoundVoice &MakeVoiceOf(NameHash wave, bool music = false)
    {
        // Replaces the handle without releasing the voice before it. A test that needs both keeps
        // a copy or a reference.
        mHandle = CreateBufferedVoice(wave, true, music, 0);
        return *GetSoundVoice(mHandle);
    }

    static SoundVoice &Place(SoundVoice &voice, const Vector3 &position)
    {
        voice.mPositioned = true;
        voice.mOutputMode = VoiceOutputMode::Panned;
        voice.SetVoicePosition(position);
        // Full level up to a distance of 5 and silence from 30. The 17.5 used in many cases lies
        // halfway, (17.5 - 5) / 25 = 0.5, and halves the gain.
        voice.SetVoiceRange(5, 30);
        return voice;
    }

    void ExpectLevels(const Mix &expected, f32 tolerance = kExact)
    {
        const Mix levels = HearLevels();
        // expected needs an entry for each speaker the engine was started with.
        for (u32 slot = 0; slot < mChannels; ++slot)
        {
            EXPECT_NEAR(levels[slot], expected[slot], tolerance) << "speaker " << slot;
        }
    }

    /// Returns the frequency of a tone on the left speaker.
    f32 MeasureHertz(const Mix &mix) const
    {
        u32 rises = 0;
        for (size_t index = mChannels; index < mix.size(); index += mChannels)
        {
            // Counts the steps from below zero to zero or above on the first channel, one for each
            // cycle of a plain tone.
            rises += mix[index - mChannels] < 0 && mix[index] >= 0;
        }
        // Rises divided by seconds. 100 stereo passes are 96,000 samples, so 1000 rises give 1000
        // * 48,000 * 2 / 96,000 = 1000 Hz.
        return f32(rises) * kAudioRate * mChannels / mix.size();
    }

    VoiceHandle mHandle = kNoVoice;
};
}

TEST_F(Voices, PlaceDecidesWhatEachSpeakerPlays)
{
    const struct
    {
        Vector3 mPosition;
        Mix mLevels;
    } kCases[] = {
        {{17.5f, 0, 0}, {0.00326f, 0.21896f}},
        {{-17.5f, 0, 0}, {0.21896f, 0.00326f}},
        {{0, 0, 5}, {0.28395f, 0.28395f}},
        {{0, -5, 0}, {0.28395f, 0.28395f}}, // overhead counts as ahead
        {{0, 0, 30.1f}, {0, 0}},
    };
    SoundVoice &voice = Place(MakeVoice(), {});
    voice.Play();
    for (const auto &row : kCases)
    {
        voice.SetVoicePosition(row.mPosition);
        ExpectLevels(row.mLevels);
    }

    voice.SetVoicePosition({0, 0, 17.5f});
    // The bad position has to be dropped and the one before it kept, or the levels below could not
    // be right.
    voice.SetVoicePosition({NAN, 0, 0});
    // Facing -x, the listener has +z on the right, so a sound at z = 17.5 is heard like the first
    // case.
    SetListenerTransform({}, MatrixFromDirection({-1, 0, 0}), 0);
    ExpectLevels({0.00326f, 0.21896f});

    voice.mNearFloorEnabled = true;
    // 4 is inside the near distance of 5. With the near floor on, both speakers get the full level
    // and no panning is left.
    voice.SetVoicePosition({0, 0, 4});
    ExpectLevels({0.5f, 0.5f});
}

TEST_F(Voices, ListenerFollowsTheViewUntilItIsPutSomewhere)
{
    SetUpMainView();
    SetViewCount(1);
    ResetListeners();
    Place(MakeVoice(), {100, 0, 0}).Play();
    ExpectLevels({0, 0});
    // 17.5 short of the sound, which is again the halfway distance.
    SetViewPosition({82.5f, 0, 0});
    ExpectLevels({0.00326f, 0.21896f});
    EXPECT_TRUE(IsWithinListenerRange({100, 0, 0}, 18));
    // The listener lies on a face of the box in all three axes, so the bounds count as inside.
    EXPECT_TRUE(IsListenerInAabb({{80, 82.5f}, {0, 1}, {-1, 0}}));

    // With its one view inactive there is no listener at all, and range queries answer no.
    SetViewActive(0, false);
    EXPECT_FALSE(IsWithinListenerRange({100, 0, 0}, 18));
    EXPECT_EQ(FindNearestListener({}), kNoListener);

    // A placed listener counts even though the view is still inactive. The sound is now 5 straight
    // ahead.
    SetListenerTransform({100, 0, -5}, {}, 0);
    ExpectLevels({0.28395f, 0.28395f});
    // The view was changed for this test, so it is set up afresh at the end.
    SetUpMainView();
}

TEST_F(Voices, BoxesZonesAndTablesShapeTheGain)
{
    SoundVoice &voice = MakeVoice();
    voice.mPositioned = true;
    voice.Play();

    // Long along its own x, which points to the right and back.
    const Quaternion turn = QuaternionFromAxisAngle({0, 1, 0}, kPi / 4);
    const Vector3 along = RotateVector3ByQuaternion(turn, {1, 0, 0});
    voice.SetVoiceBox({4, 1, 1}, {12, 2, 2}, turn);
    SetListenerTransform(along * 10, {}, 0);
    // The listener is 10 along the box's own x, between the inner extent 4 and the outer 12: (12 -
    // 10) / (12 - 4) = 0.25, and 0.5 * 0.25 = 0.125. Both speakers are alike because the voice
    // isn't set to pan.
    ExpectLevels({0.125f, 0.125f});
    EXPECT_TRUE(IsListenerInBox(&turn, {}, {12, 2, 2}));
    // Mirrored in z, the point lies 10 along the box's short side, far beyond 2. A turn applied
    // the wrong way round would swap the two results.
    SetListenerTransform({along.x * 10, 0, -along.z * 10}, {}, 0);
    ExpectLevels({0, 0});
    EXPECT_FALSE(IsListenerInBox(&turn, {}, {12, 2, 2}));

    FadeCurve table;
    AddCurvePoint(table, 0, 1);
    AddCurvePoint(table, 20, 0.5f);
    voice.mDistanceTable = &table;
    // This range alone would silence the voice at 10. The level below comes from the table, which
    // gives 0.75 halfway between its points, and 0.5 * 0.75 = 0.375.
    voice.SetVoiceRange(1, 2);
    SetListenerTransform({10, 0, 0}, {}, 0);
    ExpectLevels({0.375f, 0.375f});

    VolumeShapeSet zone;
    zone.AddShape(new VolumeSphere({}, 11));
    voice.SetZoneShapeSet(&zone);
    voice.SetZoneFadeDistance(4);
    // At 10 the listener is 1 inside the sphere of radius 11, and with a fade distance of 4 that
    // gives a quarter. Inverted, the zone gives the other three quarters.
    ExpectLevels({0.375f / 4, 0.375f / 4});
    voice.SetZoneInvert(true);
    ExpectLevels({0.375f * 3 / 4, 0.375f * 3 / 4});
}

TEST_F(Voices, FixedAndRelativePanIgnoreWhereTheSoundIs)
{
    SoundVoice &voice = Place(MakeVoice(), {-17.5f, 0, 0});
    // The position would put the sound on the left. The fixed pan puts it on the right with half
    // the gain, just as a source at x = 17.5 would sound.
    voice.ApplyFixedPan(1, 0.5f);
    voice.Play();
    ExpectLevels({0.00326f, 0.21896f});

    voice.SetListenerOffset({0, 0, 1});
    voice.SetPanMode(VoicePanMode::ListenerRelative);
    // The offset puts the sound straight ahead, and the half gain of the fixed pan still applies.
    ExpectLevels({0.28395f / 2, 0.28395f / 2});
}

TEST_F(Voices, WavesFindTheirSpeakersInSurround)
{
    Restart(8);
    SoundVoice &stereo = MakeVoice(2);
    stereo.SetRearLevel(true);
    stereo.Play();
    // The wave's two channels go to three pairs of speakers, the last pair at 0.65 of the level.
    ExpectLevels({0.5f, 0.5f, 0, 0, 0.5f, 0.5f, 0.325f, 0.325f});

    Restart(6);
    MakeVoice(4).Play();
    // A wave of four channels stays silent on six speakers.
    ExpectLevels({0, 0, 0, 0, 0, 0});
    MakeVoice(6).Play();
    ExpectLevels({0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f});
    // The six-channel voice would drown the placed one that follows.
    ReleaseVoice(mHandle);

    Place(MakeVoice(), {0, 0, -5}).Play();
    ExpectLevels({0, 0, 0, 0, 0.3611f, 0.3611f}, 1e-4f);
}

TEST_F(Voices, LoopsHaveNoSeamAndPitchEndsAtTwo)
{
    // One cycle of 100 Hz is 480 frames, exactly one pass, so at normal pitch all passes are the
    // same.
    const NameHash wave = AddWave("tone", MakeSine(100, kAudioPassFrames), true);
    const auto listen = [&](f32 pitch)
    {
        SoundVoice &voice = MakeVoiceOf(wave);
        voice.SetVoicePitch(pitch);
        voice.Play();
        // The first pass holds the onset after the limiter's delay and is left out.
        RunFrames();
        std::vector<Mix> passes;
        for (u32 pass = 0; pass < 6; ++pass)
        {
            passes.push_back(RunFrames());
        }
        ReleaseVoice(mHandle);
        return passes;
    };

    const auto plain = listen(1);
    EXPECT_NEAR(GetPeak(plain[0]), 0.5f, 1e-3f);
    // A click at the loop point or a drift in position would make one pass differ from the first.
    EXPECT_EQ(std::count(plain.begin(), plain.end(), plain[0]), 6);

    const auto faster = listen(1.5f);
    // At 1.5 a pass covers one and a half cycles, so neighbouring passes start half a cycle apart
    // and every second one starts at the same place.
    EXPECT_NE(faster[0], faster[1]);
    EXPECT_EQ(faster[0], faster[4]);
    EXPECT_EQ(faster[1], faster[5]);

    // A pitch of 4 has to sound just like 2, the upper limit.
    EXPECT_EQ(listen(4), listen(2));
}

TEST_F(Voices, PassingSoundFallsInPitchAndCrossesOver)
{
    constexpr f32 kSpeed = 50; // a tenth of the speed of sound
    SoundVoice &voice = Place(MakeVoiceOf(AddWave("tone", MakeSine(1000, 480), true)), {-150, 0, 1});
    voice.SetVoiceRange(1, 200);
    voice.SetDopplerEnabled(true);
    voice.Play();
    std::vector<Mix> seconds(6);
    for (u32 frame = 0; frame < 600; ++frame)
    {
        // Goes from x = -150 to 150 in six seconds and passes the listener after three.
        voice.SetVoicePosition({-150 + kSpeed * kFrameSeconds * frame, 0, 1});
        const Mix pass = RunFrames();
        UpdateAllAudio(); // a second call in the frame changes nothing
        seconds[frame / 100].insert(seconds[frame / 100].end(), pass.begin(), pass.end());
    }
    // The tone rises to 1000 / (1 - 0.1) = 1111 Hz on approach and falls to 1000 / (1 + 0.1) = 909
    // Hz on the way out. The seconds around the passing are left out, as the pitch slides there.
    EXPECT_NEAR(MeasureHertz(seconds[1]), 1000 / 0.9f, 3);
    EXPECT_NEAR(MeasureHertz(seconds[5]), 1000 / 1.1f, 3);
    EXPECT_GT(GetPeak(seconds[1], 0), 10 * GetPeak(seconds[1], 1));
    EXPECT_GT(GetPeak(seconds[4], 1), 10 * GetPeak(seconds[4], 0));
    EXPECT_GT(GetPeak(seconds[4], 1), 1.3f * GetPeak(seconds[5], 1));

    // Neither a pause nor a jump of the listener leaves a trace.
    gFrameTimer.mPaused = true;
    RunFrames(5);
    gFrameTimer.mPaused = false;
    RunFrames(200);
    SetListenerTransform({170, 0, 0}, {}, 0);
    // The voice stands still by now, so the jump must not be taken for speed. Over one second a
    // single rise is 1 Hz, and the tolerance leaves room for one more or less.
    EXPECT_NEAR(MeasureHertz(RunFrames(100)), 1000, 1.5f);
}

TEST_F(Voices, FarSoundsAndThoseBehindAreDull)
{
    const NameHash hiss = AddWave("hiss", MakeSine(6000, 480), true);
    const auto measure = [&](const Vector3 &position, bool byDistance)
    {
        SoundVoice &voice = Place(MakeVoiceOf(hiss), position);
        // Puts the sound at half its range whatever the distance, so it is never silent.
        voice.SetVoiceRange(0, 2 * Length3(position));
        voice.SetDistanceFilterEnabled(byDistance);
        voice.Play();
        RunFrames(3);
        // Dividing by the speaker gain takes out distance and panning and leaves what the filter
        // did. The positions are straight ahead or behind, so both speakers have the same gain.
        const f32 level = GetPeak(RunFrames()) / voice.mOutputGains[0];
        ReleaseVoice(mHandle);
        return level;
    };
    EXPECT_NEAR(measure({0, 0, 40}, true), 0.5f, 0.05f);
    EXPECT_NEAR(measure({0, 0, 160}, false), 0.5f, 0.05f);
    EXPECT_LT(measure({0, 0, 160}, true), 0.01f);
    // The same distance as the first case, but behind the listener, and clearly duller.
    EXPECT_LT(measure({0, 0, -40}, true), 0.4f);
}

TEST_F(Voices, EveryKindOfHoldEndsAndTheWaveIsPlayedWhole)
{
    // Each hold is a function that is switched on and off again. Two of them change the global
    // timer, so the call with false also cleans up for the next case.
    const struct
    {
        const char *mName;
        void (*mHold)(SoundVoice &, bool);
    } kHolds[] = {
        {"timer", [](SoundVoice &, bool on) { gFrameTimer.mPaused = on; }},
        {"time scale", [](SoundVoice &, bool on) { gFrameTimer.mTimeScale = !on; }},
        {"pitch", [](SoundVoice &voice, bool on) { voice.SetVoicePitch(!on); }},
        {"suspend", [](SoundVoice &voice, bool on) { on ? voice.Suspend() : voice.Resume(); }},
        {"stop", [](SoundVoice &voice, bool on) { on ? voice.Stop() : voice.Play(); }},
    };
    const Samples samples = MakeConstant(0.5f, 20 * kAudioPassFrames);
    const NameHash wave = AddWave("beep", samples, false);
    AddStream("beep", samples, false);
    for (const auto &hold : kHolds)
    {
        // 0 holds the voice before it has made any sound, 5 in the middle of the wave.
        for (const u32 framesBefore : {0, 5})
        {
            for (const bool isStreamed : {false, true})
            {
                SCOPED_TRACE(testing::Message() << hold.mName << " " << framesBefore << " " << isStreamed);
                mHandle = isStreamed ? CreateStreamedVoice(wave, false, false, 0, 0)
                                     : CreateBufferedVoice(wave, false, false, 0);
                SoundVoice &voice = *GetSoundVoice(mHandle);
                voice.Play();
                const Mix before = RunFrames(framesBefore);
                hold.mHold(voice, true);
                // Samples from before the hold may still come out of the limiter in this pass, so
                // it is counted but need not be silent.
                const Mix edge = RunFrames();
                // 30 passes are longer than the wave of 20, so a voice whose time ran on during
                // the hold would be over afterwards.
                EXPECT_EQ(GetPeak(RunFrames(30)), 0);
                EXPECT_EQ(voice.IsPlaying(), hold.mName != std::string("stop"));
                hold.mHold(voice, false);
                const Mix after = RunFrames(22);
                EXPECT_FALSE(voice.IsPlaying());

                const auto count = [](const Mix &mix) { return std::count(mix.begin(), mix.end(), 0.5f); };
                // Each mono sample comes out on both speakers, so 9600 samples give 19,200 values.
                // They must be exactly 0.5, which leaves no room for a ramp, a gap or a repeat.
                EXPECT_EQ(count(before) + count(edge) + count(after), i64(2 * samples.size()));
                ReleaseVoice(mHandle);
            }
        }
    }
}

TEST_F(Voices, MenusSoundWhileTheGameStandsStill)
{
    SoundVoice &voice = MakeVoice();
    voice.SetFollowsTimeScale(false);
    // Resuming a voice that was never started must not start it.
    voice.Suspend();
    voice.Resume();
    gFrameTimer.mTimeScale = 0;
    ExpectLevels({0, 0}); // nobody has started it
    voice.Play();
    ExpectLevels({0.5f, 0.5f});

    // Invalid values are rejected.
    voice.SetVoiceVolume(NAN);
    voice.SetVoicePitch(NAN);
    voice.SetEnvironmentSend(INFINITY);
    // Two passes are mixed before valid values follow, so a NaN that got into the mix would have
    // had time to spoil it.
    RunFrames(2);
    voice.SetVoiceVolume(0.5f);
    voice.SetEnvironmentSend(0);
    ExpectLevels({0.25f, 0.25f});
}

TEST_F(Voices, MusicFadesOutWhenItIsReleased)
{
    SoundVoice &voice = MakeVoice(2, true);
    // The voice now rises to its full level over several passes, and it falls in the same way
    // after its release.
    voice.EnableFadeEffect();
    voice.Play();
    EXPECT_LT(GetPeak(RunFrames(4)), 0.26f);
    RunFrames(5);
    ReleaseVoice(mHandle);
    // The handle is dead at once, while the voice itself is counted until its fade is over.
    EXPECT_EQ(GetSoundVoice(mHandle), nullptr);
    EXPECT_NEAR(RunFrames(4).back(), 0.25f, 0.01f);
    EXPECT_EQ(GetVoiceCount(), 1u);
    EXPECT_EQ(RunFrames(6).back(), 0);
    EXPECT_EQ(GetVoiceCount(), 0u);

    // A pause in the middle of the fade doesn't keep it for ever.
    SoundVoice &second = MakeVoice(2, true);
    second.EnableFadeEffect();
    second.Play();
    ReleaseVoice(mHandle);
    gFrameTimer.mTimeScale = 0;
    RunFrames(2);
    // With time standing still the fade can't advance, so the voice has to go without it.
    EXPECT_EQ(GetVoiceCount(), 0u);
}

TEST_F(Voices, OldHandlesNameNoVoiceAndWavesOutliveTheirStore)
{
    MakeVoice();
    const VoiceHandle released = mHandle;
    ReleaseVoice(released);
    MakeVoice().Play();
    // A second release through the old handle must not hit the new voice, even if that took over
    // the same place.
    ReleaseVoice(released);
    ReleaseVoice(kNoVoice);
    // The playing voice holds on to its wave although the store has let go of it.
    ClearWaveSamples();
    ExpectLevels({0.5f, 0.5f});

    const VoiceHandle ofLastLevel = mHandle;
    UnloadLevelAudio();
    ExpectLevels({0, 0});
    // The unload also emptied the store, so the name gives no voice until MakeVoice adds the wave
    // again.
    EXPECT_EQ(CreateBufferedVoice(HashName("level1"), false, false, 0), kNoVoice);
    MakeVoice();
    EXPECT_EQ(GetSoundVoice(ofLastLevel), nullptr);
    EXPECT_EQ(GetVoiceCount(), 1u);
}

TEST_F(Voices, NothingPlaysWithoutAnEngine)
{
    ShutdownAudio();
    // The switch has to be in place while InitAudio runs, and the command line is freed only
    // afterwards.
    ASSERT_TRUE(SplitCommandLine("Gravecall -nosound", nullptr));
    InitAudio();
    FreeCommandLine();
    const NameHash wave = AddWave("beep", MakeConstant(0.5f, 100), false);
    AddStream("beep", MakeConstant(0.5f, 100), false);
    EXPECT_EQ(CreateBufferedVoice(wave, false, false, 0), kNoVoice);
    EXPECT_EQ(CreateStreamedVoice(wave, false, false, 0, 0), kNoVoice);
    EXPECT_EQ(CreateSubmixVoiceRecord(false, 0), kNoVoice);
    // These calls have no result to check. They have to return without an engine.
    SwitchEnvironmentEffects(0, 1);
    UpdateAllAudio();
    UnloadLevelAudio();
}

TEST_F(Voices, FedVoiceGivesEveryBufferBack)
{
    mHandle = CreateFormatVoice(MakePcmFormat(1, 11025), false, false, 0);
    SoundVoice &voice = *GetSoundVoice(mHandle);
    voice.SetBufferEndHook([](void *ends) { ++*static_cast<u32 *>(ends); });
    const Samples samples = MakeConstant(0.25f, 441); // 40 ms
    u32 ends[3] = {};
    for (u32 &count : ends)
    {
        ASSERT_TRUE(voice.SubmitBuffer(samples.data(), 882, &count));
    }
    voice.Play();
    // Six passes are 60 ms: the first buffer of 40 ms is finished and the second is halfway
    // through.
    EXPECT_EQ(RunFrames(6).back(), 0.25f);
    EXPECT_EQ(std::vector(ends, ends + 3), std::vector<u32>({1, 0, 0}));
    ReleaseVoice(mHandle);
    // No frame is run after the release, so the remaining buffers must come back within the call,
    // and none of them twice.
    EXPECT_EQ(std::vector(ends, ends + 3), std::vector<u32>({1, 1, 1}));
}

TEST_F(Voices, FilmIsHeardFromItsSpeakersInTheWorld)
{
    const VoiceHandle film = CreateStreamedVoice(AddStream("film", MakeConstant(0.5f, 99), true), false, false, 0, 0);
    const WorldSpeaker speakers[] = {{{17.5f, 0, 0}, 5, 30}, {{0, 0, 5}, 5, 30}};
    DynamicArray<VoiceHandle> handles;
    // Makes one voice for each speaker and feeds the film to them, with the handles in the order
    // of the speakers.
    ASSERT_TRUE(FanOutToSpeakers(film, speakers, handles));
    // A voice can't be its own output. The refusal leaves the routes as they were, which the
    // levels below confirm.
    EXPECT_FALSE(GetSoundVoice(film)->SetOutputVoices({&film, 1}));
    GetSoundVoice(film)->Play();
    // The sum of a speaker halfway out on the right and one straight ahead at full level.
    ExpectLevels({0.00326f + 0.28395f, 0.21896f + 0.28395f});
    ReleaseVoice(handles[1]);
    ExpectLevels({0.00326f, 0.21896f});
    // Without outputs the film goes straight to the mix again, unpanned and at full level.
    GetSoundVoice(film)->ClearOutputVoices();
    ExpectLevels({0.5f, 0.5f});
}

TEST_F(Voices, EnvironmentFadesOverToItsNewEffects)
{
    EffectChain quieter;
    quieter.mBlocks.GrowAndAppend(ThreeBandEqParameters{.mOutputGain = 0.2f});
    StoreEffectChain(HashName("quieter"), quieter);
    SoundVoice &voice = MakeVoice();
    voice.SetEnvironmentSend(0.5f);
    voice.Play();
    ExpectLevels({0.5f, 0.5f});

    SwitchEnvironmentEffects(HashName("quieter"), 1);
    // Half of the sound passes through the environment. Halfway between gains 1 and 0.2 that is
    // 0.5 * (0.5 + 0.5 * 0.6) = 0.4, and at the end 0.5 * (0.5 + 0.5 * 0.2) = 0.3.
    EXPECT_NEAR(RunFrames(51).back(), 0.4f, 1e-3f);
    EXPECT_NEAR(RunFrames(51).back(), 0.3f, 1e-3f);
    // A time of 0 switches at once.
    SwitchEnvironmentEffects(0, 0);
    ExpectLevels({0.5f, 0.5f});
    // An unknown name acts like no effects.
    SwitchEnvironmentEffects(HashName("unknown"), 0);
    ExpectLevels({0.5f, 0.5f});
}

TEST_F(Voices, RoomAnswersOnlyWhatIsInRange)
{
    SetEngineReverb({.mRoom = 0, .mDecayTime = 0.5f, .mReverb = 0}, 1);
    const NameHash bang = AddWave("bang", MakeSine(700, 2400), false);
    const auto measureTail = [&](f32 distance, f32 environment)
    {
        SoundVoice &voice = Place(MakeVoiceOf(bang), {0, 0, distance});
        voice.SetReverbSend(1);
        voice.SetEnvironmentSend(environment);
        voice.Play();
        // The wave lasts five passes, so ten take it to its end and what follows is reverb alone.
        // The 200 passes recorded next let the tail die away before another measurement.
        RunFrames(10);
        return GetPeak(RunFrames(200));
    };
    // Measured first, before any reverb has been excited, so exactly 0 can be asked for.
    EXPECT_EQ(measureTail(31, 0), 0);
    const f32 near = measureTail(5, 0);
    EXPECT_GT(near, 0.01f);
    // Half the gain gives half the tail, within a tenth. Sending the voice through the environment
    // must not change that.
    EXPECT_NEAR(measureTail(17.5f, 1), near / 2, near / 20);
}

TEST_F(Voices, LimiterGoesOverToNewSettingsInGameTime)
{
    MakeVoice().Play();
    SetLimiterSettings({2, 0.1f, 100, 0.2f}, 1);
    // Halfway from 1 to 0.2 the gain is 0.6, and 0.5 * 0.6 = 0.3.
    EXPECT_NEAR(RunFrames(50).back(), 0.3f, 1e-3f);
    SetLimiterSettings({2, 0.1f, 100, 1}, 1);
    // The new change starts from the 0.6 reached so far and not from the old target: halfway to 1
    // is 0.8, which gives 0.4.
    EXPECT_NEAR(RunFrames(50).back(), 0.4f, 1e-3f);
    SetLimiterSettings({2, 0.1f, 100, 0.5f}, 0);
    ExpectLevels({0.25f, 0.25f});
}
}
