#include "core/maths/random.h"
#include "platform/audio/drivers.h"
#include "platform/audio/microphone.h"
#include "platform/audio/mixer_effect.h"
#include "tests/support/count_allocations.h"
#include "tests/support/sound_output.h"
#include "tests/support/test_folder.h"

#include <atomic>
#include <fstream>
#include <sys/socket.h>
#include <sys/un.h>
#include <thread>
#include <unistd.h>

namespace Kovra
{
namespace
{
/// Returns false after a time that no machine should need.
template <class Condition>
bool WaitUntil(Condition condition)
{
    for (u32 i = 0; i < 30'000 && !condition(); ++i)
    {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return condition();
}

/// Buffers free themselves at their end, so that the sanitizers see any later use.
struct BufferCounter final : AudioSourceEvents
{
    void Submit(AudioVoice *source, u32 samples, bool loops)
    {
        auto *wave = new PcmSamples(samples, 1000);
        if (SubmitAudioBuffer(source, {wave->data(), samples * u32(sizeof(i16)), loops, wave}))
        {
            ++mSubmitted;
            return;
        }
        delete wave;
    }
    void OnBufferStart(void *) override {}
    void OnBufferEnd(void *context) override
    {
        delete static_cast<PcmSamples *>(context);
        ++mEnded;
    }

    std::atomic<u32> mSubmitted = 0;
    std::atomic<u32> mEnded = 0;
};

/// Writes to memory that its voice's owner frees right after the voice.
struct CountingEffect final : AudioEffect<u32 *>
{
    CountingEffect()
    {
        mParameters = nullptr;
        ++sAlive;
    }
    ~CountingEffect() override { --sAlive; }
    void ProcessSamples(f32 *, u32) override
    {
        if (mParameters)
        {
            ++*mParameters;
        }
    }

    static inline std::atomic<i32> sAlive = 0;
};

/// One thread's voices: a bus and some sources.
class RandomPlayer
{
public:
    RandomPlayer(u32 seed, BufferCounter &buffers) : mRandom{seed, ~seed * 31}, mBuffers(buffers) {}
    ~RandomPlayer()
    {
        for (u32 i = 0; i < kVoices; ++i)
        {
            Destroy(i);
        }
    }

    void Act()
    {
        const u32 index = Draw(kVoices);
        AudioVoice *voice = mVoices[index];
        const f32 value = RandomFloatInRange(mRandom, 0, 2);
        switch (voice ? Draw(12) : 0)
        {
        case 0:
            return Replace(index);
        case 1:
            return StartAudioSource(voice);
        case 2:
            return StopAudioSource(voice);
        case 3:
            return SetAudioVolume(voice, value);
        case 4:
            return SetAudioRatio(voice, value);
        case 5:
            return SetAudioFilter(voice, value, value);
        case 6:
            return SetAudioMatrix(voice, mVoices[0], Samples(4, value).data());
        case 7:
            return (void)SetAudioSends(voice, mVoices, 1);
        case 8:
            return SetEffect(index);
        case 9:
            return EnableAudioEffect(voice, 0, Draw(2));
        default:
            return mBuffers.Submit(voice, 1 + Draw(1000), Draw(20) == 0);
        }
    }

private:
    static constexpr u32 kVoices = 4;

    u32 Draw(u32 count) { return u32(RandomIntInRange(mRandom, 0, i32(count) - 1)); }

    void Destroy(u32 index)
    {
        DestroyAudioVoice(mVoices[index]);
        delete mPassCounts[index];
    }

    void Replace(u32 index)
    {
        Destroy(index);
        mVoices[index] = index == 0 ? CreateAudioBus(1 + Draw(2), Draw(12), Draw(4) == 0)
                                    : CreateAudioSource({8000 + Draw(40000), 1 + Draw(2)}, &mBuffers, Draw(4) == 0);
        mPassCounts[index] = new u32(0);
        EXPECT_NE(mVoices[index], nullptr);
    }

    void SetEffect(u32 index)
    {
        const AudioHold hold;
        MixerEffect *effect = new CountingEffect;
        EXPECT_TRUE(SetAudioEffects(mVoices[index], &effect, 1));
        EXPECT_TRUE(SetAudioEffectData(mVoices[index], 0, &mPassCounts[index], sizeof(u32 *)));
    }

    RandomState mRandom;
    BufferCounter &mBuffers;
    AudioVoice *mVoices[kVoices] = {};
    u32 *mPassCounts[kVoices] = {};
};

/// SDL's stand-in for a card, which writes to a file in real time.
class AudioCard : public testing::Test
{
protected:
    void TearDown() override
    {
        CloseAudioOutput();
        SetCardStalled(false);
        unsetenv("SDL_AUDIODRIVER");
        unsetenv("SDL_DISKAUDIOFILE");
    }

    bool Open()
    {
        setenv("SDL_AUDIODRIVER", "disk", 1);
        setenv("SDL_DISKAUDIOFILE", kFile, 1);
        return OpenAudioOutput(AudioOutputKind::Card, mInfo);
    }

    void PlayForEver()
    {
        static const i16 kHalf = 16384;
        AudioVoice *source = CreateAudioSource({}, nullptr, false);
        SubmitAudioBuffer(source, {&kHalf, sizeof(kHalf), true});
        StartAudioSource(source);
    }

    bool PlaysASoundToItsEnd()
    {
        static const i16 kSilence[3 * kAudioPassFrames] = {};
        AudioVoice *source = CreateAudioSource({}, nullptr, false);
        EXPECT_TRUE(SubmitAudioBuffer(source, {kSilence, sizeof(kSilence)}));
        StartAudioSource(source);
        return WaitUntil([=] { return GetAudioSourceState(source).mBuffersQueued == 0; });
    }

    static bool IsHeard()
    {
        f32 last = 0;
        std::ifstream(kFile).seekg(-4, std::ios::end).read(reinterpret_cast<char *>(&last), 4);
        return last == 0.5f;
    }

    static constexpr char kFile[] = "card.raw";
    TestFolder mFolder;
    AudioOutputInfo mInfo;
};
}

// SOUND_MINUTES=60 makes it an hour of sound.
TEST(AudioThreads, RandomCallsFromThreeThreadsLoseNothing)
{
    const char *minutes = std::getenv("SOUND_MINUTES");
    const u32 passes = minutes ? u32(std::atoi(minutes)) * 6000 : 3000;
    BufferCounter buffers;
    {
        MemorySoundOutput output;
        std::atomic<u32> pass = 0;
        std::atomic<u32> calls = 0;
        const auto play = [&](u32 seed)
        {
            for (RandomPlayer player(seed, buffers); pass < passes; calls.fetch_add(1, std::memory_order_relaxed))
            {
                player.Act();
            }
        };
        std::thread threads[] = {std::thread(play, 1), std::thread(play, 2), std::thread(play, 3)};
        for (; pass < passes; pass.fetch_add(1, std::memory_order_relaxed))
        {
            RenderAudio(1, nullptr);
            while (calls.load(std::memory_order_relaxed) < 8 * pass) // however the system shares out the time
            {
                std::this_thread::yield();
            }
        }
        for (std::thread &thread : threads)
        {
            thread.join();
        }
        EXPECT_GT(buffers.mSubmitted, 100u);
        EXPECT_EQ(buffers.mEnded, buffers.mSubmitted);
        output.LoopConstant(0.5f);
        EXPECT_TRUE(SamplesStayAt(output.Render(), 0.5)); // and nothing else plays
    }
    EXPECT_EQ(CountingEffect::sAlive, 0);
}

#ifdef CAN_COUNT_ALLOCATIONS
TEST(AudioThreads, PassTakesNoMemory)
{
    MemorySoundOutput output;
    AudioVoice *bus = CreateAudioBus(1, 0, true);
    MixerEffect *reverb = CreateReverb();
    const ReverbSettings settings = {.mRoom = 0, .mReverb = 0};
    SetAudioEffects(bus, &reverb, 1);
    SetAudioEffectData(bus, 0, &settings, sizeof(settings));
    SetAudioSends(output.Loop(PcmSamples(1000, 99), {44100, 2}, true), &bus, 1);
    DestroyAudioVoice(output.LoopConstant(0.5f));

    const AllocationCounter counter;
    RenderAudio(10, nullptr);
    EXPECT_EQ(counter.GetCount(), 0u);
}
#endif

TEST_F(AudioCard, SoundsEndWithoutACardAndAreHeardWhenOneComes)
{
    std::filesystem::create_directory(kFile); // can't be opened
    ASSERT_TRUE(Open());
    PlayForEver();
    EXPECT_TRUE(PlaysASoundToItsEnd());
    std::filesystem::remove(kFile);
    EXPECT_TRUE(WaitUntil(IsHeard));
}

TEST_F(AudioCard, NobodyWaitsForASoundServerThatHangs)
{
    const int server = socket(AF_UNIX, SOCK_STREAM, 0); // takes calls, and never answers
    const sockaddr_un address = {AF_UNIX, "server"};
    ASSERT_EQ(bind(server, reinterpret_cast<const sockaddr *>(&address), sizeof(address)), 0);
    ASSERT_EQ(listen(server, 0), 0); // one caller can wait, the next is refused
    setenv("PULSE_SERVER", ("unix:" + mFolder.GetPath() + "/server").c_str(), 1);
    setenv("SDL_DISKAUDIOFILEIN", "/dev/zero", 1);
    const auto start = std::chrono::steady_clock::now();
    ASSERT_TRUE(Open());
    PlayForEver();
    StartMicrophone();
    EXPECT_TRUE(PlaysASoundToItsEnd());
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
    close(server);
    EXPECT_TRUE(WaitUntil(IsHeard));
    i16 samples[100];
    EXPECT_TRUE(WaitUntil([&] { return ReadMicrophone(samples) > 0; }));
    EXPECT_TRUE(HasMicrophone());
    unsetenv("SDL_DISKAUDIOFILEIN");
    unsetenv("PULSE_SERVER");
}

TEST_F(AudioCard, MixingGoesOnWhileACallerIsInTheMiddleOfItsChanges)
{
    ASSERT_TRUE(Open());
    PlayForEver();
    const AudioHold hold;
    EXPECT_TRUE(WaitUntil(IsHeard));
}

TEST_F(AudioCard, SoundsEndWhileTheCardIsStalledAndAreHeardAfterwards)
{
    ASSERT_TRUE(Open());
    PlayForEver();
    ASSERT_TRUE(WaitUntil(IsHeard));
    SetCardStalled(true);
    EXPECT_TRUE(PlaysASoundToItsEnd());
    EXPECT_TRUE(WaitUntil([] { return !IsHeard(); }));
    SetCardStalled(false);
    EXPECT_TRUE(WaitUntil(IsHeard));
}

TEST_F(AudioCard, UnpluggedCardIsReplaced)
{
    std::filesystem::create_symlink("/dev/full", kFile); // to SDL, a failed write is a card that is gone
    ASSERT_TRUE(Open());
    PlayForEver();
    EXPECT_TRUE(PlaysASoundToItsEnd());
    std::filesystem::remove(kFile);
    EXPECT_TRUE(WaitUntil(IsHeard));
}
}
