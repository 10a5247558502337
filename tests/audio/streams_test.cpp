/*
 * Tests voices that read their samples from a file while they play. Some cases store the same
 * samples in memory with AddWave and on disk with AddStream, under one name and therefore one
 * hash, and compare the two recordings sample by sample. Others pack, cut or remove the file, or
 * mix faster than it is read, and count the frames until the voice ends. Recordings are compared
 * exactly, so what one voice leaves in the limiter has to be flushed before the next one is
 * recorded.
 */
#include "resources/files/compressed.h"
#include "resources/files/data_file.h"
#include "tests/audio/audio_fixture.h"

#include <algorithm>
#include <filesystem>

namespace Kovra
{
namespace
{
class Streams : public AudioFixture
{
protected:
    static SoundVoice &Play(VoiceHandle handle)
    {
        // The handle has to name a live voice, as the result is used unchecked. The returned
        // reference is good until that voice is released.
        GetSoundVoice(handle)->Play();
        return *GetSoundVoice(handle);
    }

    /// Records from silence to silence.
    Mix Listen(VoiceHandle handle, u32 frames)
    {
        Play(handle);
        const Mix mix = RunFrames(frames);
        ReleaseVoice(handle);
        // The limiter delays the sound, so a further frame is run to flush it. Without this the
        // tail would open the next recording.
        RunFrames();
        return mix;
    }

    // Linux lists the open descriptors of the process there. The iterator's own descriptor is
    // counted too, so compare two counts rather than rely on one.
    static auto CountOpenFiles() { return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {}); }
};
}

TEST_F(Streams, SoundLikeTheSameWaveInMemory)
{
    const WaveFormat kFormats[] = {MakePcmFormat(2, 44100),
                                   MakePcmFormat(1, 48000),
                                   MakeAdpcmFormat(2, 48000, 1024),
                                   MakeAdpcmFormat(1, 22050, 36)};
    u32 count = 0;
    for (const WaveFormat &format : kFormats)
    {
        // Longer than both blocks, and shorter than a pass.
        for (const u32 frames : {70'002u, 150u})
        {
            for (const bool loops : {false, true})
            {
                // A wave already stored under a name stays there, so a reused name would test the
                // samples of an earlier case.
                const std::string name = "wave" + std::to_string(count++);
                SCOPED_TRACE(name);
                const Samples samples = MakeSine(333, frames, 0.5f, format.mChannels, format.mSampleRate);
                const NameHash wave = AddWave(name.c_str(), samples, loops, format);
                AddStream(name.c_str(), samples, loops, format);
                // 400 passes of 480 frames are four seconds. The longest wave, 70,002 frames at
                // 22,050 Hz, takes 3.2 seconds, so a single play ends and a loop wraps within the
                // recording.
                const Mix buffered = Listen(CreateBufferedVoice(wave, false, false, 0), 400);
                // Two silent recordings would be equal as well.
                EXPECT_GT(GetPeak(buffered), 0.45f);
                EXPECT_TRUE(Listen(CreateStreamedVoice(wave, false, false, 0, 0), 400) == buffered);
            }
        }
    }
}

TEST_F(Streams, StartAtTheVeryFrameAndKnowTheirPlaceOverLoops)
{
    constexpr u32 kFrames = 60'002, kSkipped = 24'000;
    const Samples samples = MakeSine(333, kFrames, 0.5f, 2);
    for (const WaveFormat &format : {MakePcmFormat(2, kAudioRate), MakeAdpcmFormat(2, kAudioRate, 2048)})
    {
        const char *name = format.mTag == WaveTag::Pcm ? "plain" : "packed";
        const NameHash wave = AddWave(name, samples, true, format);
        AddStream(name, samples, true, format);
        // 450 passes are 216,000 frames: the 24,000 that the stream skips and the 192,000 over
        // which the two are compared.
        const Mix buffered = Listen(CreateBufferedVoice(wave, false, false, 0), 450);

        const VoiceHandle handle = CreateStreamedVoice(wave, false, false, 0.5f, 0);
        const SoundVoice &voice = Play(handle);
        EXPECT_TRUE(voice.IsNotLive() && voice.IsPlaying());
        const Mix streamed = RunFrames(400);
        // Counted in samples of two channels. While the limiter's delay fills, the stream gives
        // silence where the buffered voice is already in full sound, so the comparison starts
        // after it.
        constexpr u32 kOnset = 2 * (kLimiterDelay + 2);
        EXPECT_TRUE(std::equal(streamed.begin() + kOnset, streamed.end(), buffered.begin() + 2 * kSkipped + kOnset));
        // 24,000 + 192,000 frames are three loops of 60,002 and 35,994 more, which is the place
        // expected here.
        EXPECT_NEAR(voice.GetPositionSeconds() * kAudioRate, (kSkipped + 400 * kAudioPassFrames) % kFrames, 2.1);
        ReleaseVoice(handle);
        RunFrames();
    }
}

TEST_F(Streams, PlayFromPackedFiles)
{
    const Samples samples = MakeSine(333, 70'000);
    const NameHash wave = AddStream("wind", samples, true);
    // Has to be recorded before the file is replaced by its packed form under the same name.
    const Mix plain = Listen(CreateStreamedVoice(wave, false, false, 0.25f, 0), 320);
    u32 size;
    char *bytes = ReadWholeFile("wind.ssm", ~0u, size);
    ASSERT_TRUE(WriteDataFile("wind.ssm", {reinterpret_cast<u8 *>(bytes), size}, DataFileMode::Zlb));
    FreeHeap(bytes);
    EXPECT_TRUE(Listen(CreateStreamedVoice(wave, false, false, 0.25f, 0), 320) == plain);
}

TEST_F(Streams, EndWhateverHappensToTheirFile)
{
    const Samples samples = MakeConstant(0.5f, 200'000);
    const auto countFramesToEnd = [&](SoundVoice &voice, bool readerKeepsUp)
    {
        u32 frames = 0;
        // The limit turns a voice that never ends into a wrong count instead of a hang.
        for (; voice.IsPlaying() && frames < 5000; ++frames)
        {
            RunFrames();
            // The 300 extra passes are mixed in one go, so the file reader gets no time to keep
            // pace with them.
            RenderAudio(readerKeepsUp ? 0 : 300, nullptr);
        }
        return frames;
    };
    const NameHash wave = AddStream("line", samples, false);
    // 200,000 frames / 480 = 416.7, so the voice ends in pass 417.
    EXPECT_EQ(countFramesToEnd(Play(CreateStreamedVoice(wave, false, false, 0, 0)), true), 417u);
    // With 301 passes a round, 417 passes are over in the second round. The voice must not wait
    // for data that comes late.
    EXPECT_LE(countFramesToEnd(Play(CreateStreamedVoice(wave, false, false, 0, 0)), false), 4u);
    EXPECT_EQ(countFramesToEnd(Play(CreateStreamedVoice(wave, false, false, 99, 0)), true), 1u);

    AddStream("line", samples, true);
    SoundVoice &cut = Play(CreateStreamedVoice(wave, false, false, 0, 0));
    RunFrames();
    // The voice has the file open by now. What it has read ahead, roughly 140 passes, is still
    // played, and then it ends although it loops.
    std::filesystem::resize_file("line.ssm", 1000);
    EXPECT_NEAR(countFramesToEnd(cut, true), 140, 40);
    EXPECT_EQ(countFramesToEnd(Play(CreateStreamedVoice(wave, false, false, 0, 0)), true), 1u);
    std::filesystem::remove("line.ssm");
    EXPECT_EQ(countFramesToEnd(Play(CreateStreamedVoice(wave, false, false, 0, 0)), true), 1u);
    // A file that is bad or gone still gives a voice, which ends at once. A name that was never
    // added gives none.
    EXPECT_EQ(CreateStreamedVoice(HashName("unknown"), false, false, 0, 0), kNoVoice);
}

TEST_F(Streams, GoOnWhileTheMainThreadIsBusy)
{
    Play(CreateStreamedVoice(AddStream("music", MakeConstant(0.5f, 5000), true), false, true, 0, 0));
    Mix mix = RunFrames();
    for (u32 pass = 0; pass < 400; ++pass)
    {
        // No audio update runs in this loop. Waiting for the reader before each pass keeps the
        // result independent of thread timing.
        WaitForVoiceStreams();
        RenderAudio(1, mix.data());
        // The wave is constant, so a gap or a bad loop seam would show as a lower sample. It loops
        // about every ten passes.
        ASSERT_EQ(*std::min_element(mix.begin(), mix.end()), 0.5f) << pass;
    }
}

TEST_F(Streams, LeaveTheDataFilesFreeAndCloseTheirOwn)
{
    const NameHash wave = AddStream("music", MakeConstant(1.0f / 128, 5000), true);
    const auto filesBefore = CountOpenFiles();
    for (u32 count = 0; count < 32; ++count)
    {
        Play(CreateStreamedVoice(wave, false, true, 0, 0));
        WaitForVoiceStreams();
    }
    // 32 voices of 1/128 add up to exactly 0.25, so all of them are heard.
    EXPECT_EQ(HearLevels()[0], 0.25f);
    i32 handles[12];
    for (i32 &handle : handles)
    {
        // Twelve files are held open at once while the 32 streams play, so the streams must not
        // use up these handles.
        EXPECT_NE(handle = OpenDataFile("music.ssm"), kNoDataFile);
    }
    std::for_each(handles, handles + 12, [](i32 handle) { CloseDataFile(handle); });

    // Also releases voices that are still being opened.
    ReleaseVoice(CreateStreamedVoice(wave, false, true, 0, 0));
    Play(CreateStreamedVoice(wave, false, true, 0, 0));
    UnloadLevelAudio();
    EXPECT_EQ(GetVoiceStreamCount(), 0u);
    // Compared after the twelve handles are closed, so a difference could come only from the
    // streams.
    EXPECT_EQ(CountOpenFiles(), filesBefore);
}
}
