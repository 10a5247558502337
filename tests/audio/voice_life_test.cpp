/*
 * Stresses the life of voices from several threads and without a working sound card. RandomPlayer
 * creates, changes and releases voices in a few slots on the main thread, while a loader thread
 * replaces their waves and a mixer thread renders them. Two atomic counters keep the threads in
 * step, and at the end the counts of voices, streams and fed buffers have to balance. The second
 * test lets real time pass instead and waits for sounds to end.
 */
#include "audio/effects/effect_chains.h"
#include "audio/engine/audio_engine.h"
#include "core/maths/random.h"
#include "core/time/clock.h"
#include "platform/audio/drivers.h"
#include "tests/audio/audio_fixture.h"

#include <atomic>
#include <cstdlib>
#include <thread>

namespace Kovra
{
namespace
{
constexpr const char *kNames[] = {"a", "b", "c", "d"};

/// Does random things to voices, as a game might.
class RandomPlayer
{
public:
    void Act()
    {
        // A slot can be empty or hold the handle of a voice that was released or unloaded. Both
        // give null here, and the slot is then filled again.
        VoiceHandle &handle = mHandles[Draw(std::size(mHandles))];
        SoundVoice *voice = GetSoundVoice(handle);
        if (!voice)
        {
            handle = Create();
        }
        else if (Draw(4) == 0)
        {
            ReleaseVoice(handle);
        }
        else
        {
            Change(*voice);
        }
    }

    u32 CountOwnVoices() const { return std::count_if(std::begin(mHandles), std::end(mHandles), GetSoundVoice); }

    // Gives 0 to count - 1, so count must be at least 1: with 0 the upper bound would wrap round.
    u32 Draw(u32 count) { return RandomIntInRange(mRandom, 0, count - 1); }

    u32 mCreated = 0;
    // Buffers accepted and not yet given back. It is atomic because the hook may run on the mixer
    // thread, and signed because a buffer may come back before its submission has been added.
    std::atomic<i32> mBuffersOut = 0;

private:
    VoiceHandle Create()
    {
        const NameHash name = HashName(kNames[Draw(std::size(kNames))]);
        const NameHash chain = Draw(8) ? 0 : HashName("chain");
        const bool filter = Draw(2), music = Draw(3) == 0;
        // Of eight draws, three give a buffered voice, three a streamed one, one a voice that is
        // fed by hand and one a submix.
        const u32 kind = Draw(8);
        const VoiceHandle handle = kind < 3   ? CreateBufferedVoice(name, filter, music, chain)
                                   : kind < 6 ? CreateStreamedVoice(name, filter, music, f32(Draw(3)), chain)
                                   : kind < 7 ? CreateFormatVoice(MakePcmFormat(1, 11025), filter, music, chain)
                                              : CreateSubmixVoiceRecord(filter, chain);
        SoundVoice *voice = GetSoundVoice(handle);
        // Fails, for example, while the loader has not yet added the drawn name.
        if (!voice)
        {
            return kNoVoice;
        }
        ++mCreated;
        voice->mKeyRouted = Draw(4) == 0;
        voice->SetDopplerEnabled(true);
        voice->Play();
        if (kind == 6)
        {
            voice->SetBufferEndHook([](void *count) { --*static_cast<std::atomic<i32> *>(count); });
            for (u32 count = Draw(5); count > 0; --count)
            {
                // A refused buffer adds 0, so the hook's count down matches accepted buffers
                // alone. The hook writes to this object, which therefore has to outlive the
                // voices.
                mBuffersOut += voice->SubmitBuffer(mSpeech.data(), u32(mSpeech.size() * 2), &mBuffersOut);
            }
        }
        return handle;
    }

    void Change(SoundVoice &voice)
    {
        switch (Draw(8))
        {
        case 0:
            return voice.Stop();
        case 1:
            return voice.Play();
        case 2:
            return voice.IsSuspended() ? voice.Resume() : voice.Suspend();
        case 3:
            // Draws 0, 0.6, 1.2, 1.8 or 2.4, which takes in a pitch that holds the voice and one
            // above the limit of 2.
            return voice.SetVoicePitch(Draw(5) * 0.6f);
        case 4:
            return voice.EnableFadeEffect();
        case 5:
            voice.mPositioned = true;
            voice.mOutputMode = VoiceOutputMode::Panned;
            return voice.SetVoicePosition(RandomUnitVector(mRandom) * 5);
        case 6:
            // The slot may be empty, out of date, the voice itself or no submix at all. Such
            // routes must do no harm, and the answer is ignored.
            voice.SetOutputVoices({&mHandles[Draw(std::size(mHandles))], 1});
            return;
        default:
            voice.SetVoiceVolume(voice.GetPositionSeconds());
            voice.SubmitSampleBuffer(HashName(kNames[0]));
        }
    }

    RandomState mRandom;
    VoiceHandle mHandles[5] = {kNoVoice, kNoVoice, kNoVoice, kNoVoice, kNoVoice};
    const AudioFixture::Samples mSpeech = AudioFixture::MakeSine(200, 600);
};

using VoiceLife = AudioFixture;

/// Uses real time. Returns false after ten seconds, which only a hang takes.
template <class Condition>
bool UpdateUntil(Condition &&condition)
{
    // Nothing in this loop renders audio, so the condition comes true only if the mix is driven
    // from elsewhere.
    for (u32 round = 0; round < 5000 && !condition(); ++round)
    {
        AudioFixture::AdvanceClocks();
        UpdateAllAudio();
        SleepMicroseconds(2000);
    }
    return condition();
}
}

/// The main thread plays, the loader adds waves and streams, and a third thread mixes. SOUND_SECONDS says for how long.
TEST_F(VoiceLife, NothingIsLostWhileThreeThreadsAreAtWork)
{
    constexpr u32 kPassesPerFrame = 10;
    const char *seconds = std::getenv("SOUND_SECONDS");
    // A second has 100 passes, so the default of 200 seconds makes 2000 frames of ten passes.
    const u32 frames = (seconds ? std::atoi(seconds) : 200) * 100 / kPassesPerFrame;

    EffectChain chain;
    chain.mBlocks.GrowAndAppend(ThreeBandEqParameters{});
    StoreEffectChain(HashName("chain"), chain);
    const Samples samples = MakeSine(300, 70'000);

    // No thread gets more than a frame ahead.
    std::atomic<u32> played = 0, mixed = 0;
    std::thread mixer(
        [&]
        {
            for (u32 frame = 0; frame < frames; ++frame)
            {
                // Blocks while played still equals frame, that is until the main thread has begun
                // this frame. Rendering then overlaps with the changes made in it.
                played.wait(frame);
                RenderAudio(kPassesPerFrame, nullptr);
                ++mixed;
                // The main thread and the loader may both be waiting on this counter.
                mixed.notify_all();
            }
        });
    std::thread loader(
        [&]
        {
            for (u32 seen = 0, round = 0; seen < frames; seen = mixed, ++round)
            {
                const u32 kind = round % std::size(kNames);
                // The first name gets a wave of 70,000 frames and the others short ones, so voices
                // end and loop at very different times.
                const Samples part(samples.begin(), samples.begin() + (kind == 0 ? samples.size() : 2000));
                const WaveFormat format = kind == 1 ? MakeAdpcmFormat(2, 44100) : MakePcmFormat(1, 48000);
                AddWave(kNames[kind], part, kind == 1, format);
                AddStream(kNames[kind], part, kind == 2, format);
                // Adds one name about every ten frames. The cap at frames matters near the end, as
                // mixed goes no higher and the wait would not return.
                for (u32 now = mixed; now < std::min(seen + 10, frames); now = mixed)
                {
                    mixed.wait(now);
                }
            }
        });

    RandomPlayer player;
    for (u32 frame = 0; frame < frames; ++frame)
    {
        ++played;
        played.notify_all();
        // Moves game time on by as much as the mixer renders in this frame.
        AdvanceClocks(kPassesPerFrame * kFrameSeconds);
        for (u32 count = 0; count < 4; ++count)
        {
            player.Act();
        }
        gFrameTimer.mPaused = player.Draw(20) == 0;
        UpdateAllAudio();
        // Each of the three rare events comes about once in 300 frames, or some seven times in a
        // default run.
        switch (player.Draw(300))
        {
        case 0:
            UnloadLevelAudio();
            // Use EXPECT and not ASSERT until the threads are joined: an early return would
            // destroy a running std::thread, which terminates the program.
            EXPECT_EQ(GetVoiceCount() + GetVoiceStreamCount(), 0u);
            break;
        case 1:
            ClearWaveSamples();
            break;
        case 2:
            SwitchEnvironmentEffects(player.Draw(4) ? 0 : HashName("chain"), 1);
        }
        mixed.wait(frame);
    }
    mixer.join();
    loader.join();

    gFrameTimer.mPaused = false;
    // Released music still counts as a voice until it has faded out, so it is given time,
    // unpaused, before the counts are compared.
    RunFrames(20);
    EXPECT_EQ(GetVoiceCount(), player.CountOwnVoices());
    UnloadLevelAudio();
    EXPECT_EQ(GetVoiceStreamCount(), 0u);
    // Checked after the unload, which has to hand back the buffers that voices were still holding.
    EXPECT_EQ(player.mBuffersOut, 0);
    EXPECT_GT(player.mCreated, frames / 2);
}

TEST_F(VoiceLife, SoundsEndWithoutACardAndWhenItIsLost)
{
    // SDL's own stand-in for a card, and a driver that it doesn't have.
    for (const char *driver : {"dummy", "none"})
    {
        SCOPED_TRACE(driver);
        // The driver name is read when audio starts, so the engine of the fixture has to go first.
        ShutdownAudio();
        setenv("SDL_AUDIODRIVER", driver, true);
        InitAudio();
        unsetenv("SDL_AUDIODRIVER");
        const NameHash wave = AddWave("line", MakeConstant(0.5f, 2400), false);
        AddStream("line", MakeConstant(0.5f, 2400), false);
        // First the card takes no more sound, then it works again. Voices have to end in both
        // states, and the engine is left unstalled.
        for (const bool isLost : {true, false})
        {
            SoundVoice *buffered = GetSoundVoice(CreateBufferedVoice(wave, false, false, 0));
            SoundVoice *streamed = GetSoundVoice(CreateStreamedVoice(wave, false, false, 0, 0));
            ASSERT_TRUE(buffered && streamed);
            buffered->Play();
            streamed->Play();
            SetCardStalled(isLost);
            EXPECT_TRUE(UpdateUntil([&] { return !buffered->IsPlaying() && !streamed->IsPlaying(); }));
            // 2400 frames are 0.05 seconds. The position stays at the end of the wave after the
            // voice has stopped.
            EXPECT_NEAR(streamed->GetPositionSeconds(), 0.05f, 1e-4f);
        }
    }
}
}
