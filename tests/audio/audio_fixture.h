#pragma once

#include "audio/audio.h"
#include "audio/engine/sound_voice.h"
#include "audio/engine/streamed_sources.h"
#include "audio/engine/voice_stream.h"
#include "audio/engine/wave_samples.h"
#include "audio/space/listeners.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "platform/files/files.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/stores/resource_chunks.h"
#include "tests/support/test_folder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

namespace Kovra
{
/// The whole audio system with its output in memory, in an empty folder. The listener is at the origin and looks along
/// +z. A frame takes 10 ms, like a pass of the mixer, and only RunFrames mixes.
class AudioFixture : public testing::Test
{
public:
    using Samples = std::vector<i16>;
    using Mix = std::vector<f32>; // interleaved frames

    static constexpr f32 kFrameSeconds = 0.01f;

    /// Frames by which the limiter delays the mix, without mixer data.
    static constexpr u32 kLimiterDelay = 4;

    static Samples MakeConstant(f32 level, u32 count) { return Samples(count, static_cast<i16>(level * 32768)); }

    /// Each further channel is an octave higher.
    static Samples MakeSine(f32 hertz, u32 frames, f32 level = 0.5f, u32 channels = 1, u32 rate = kAudioRate)
    {
        Samples samples(frames * channels);
        for (u32 index = 0; index < samples.size(); ++index)
        {
            const f64 turns = f64(index / channels) * hertz * (1 << index % channels) / rate;
            samples[index] = static_cast<i16>(std::lround(level * 32767 * std::sin(2 * M_PI * turns)));
        }
        return samples;
    }

    static Span<const i16> ToSpan(const Samples &samples) { return samples; }

    static void Load(ChunkFileWriter &file)
    {
        MemoryStream stream(file.Finish());
        EXPECT_TRUE(ReadChunks(stream, "test.asr"));
    }

    static NameHash AddWave(const char *name, const Samples &samples, bool loops,
                            const WaveFormat &format = MakePcmFormat(1, kAudioRate))
    {
        ChunkFileWriter file;
        WriteWaveResource(file, name, format, ToSpan(samples), loops);
        Load(file);
        return HashName(name);
    }

    /// Adds a stream in the file NAME.ssm.
    static NameHash AddStream(const char *name, const Samples &samples, bool loops,
                              const WaveFormat &format = MakePcmFormat(1, kAudioRate))
    {
        ChunkFileWriter file;
        const StreamedWave waves[] = {{name, format, ToSpan(samples), loops}};
        WriteStreamedSourcesChunk(file, waves);
        const Span<const u8> bytes = file.Finish();
        const std::string path = std::string(name) + ".ssm";
        EXPECT_TRUE(WriteWholeFile(path.c_str(), bytes.mData, bytes.mCount) && LoadChunkFile(path.c_str()));
        return HashName(name);
    }

    static void AdvanceClocks(f32 seconds = kFrameSeconds)
    {
        ++gFrameTimer.mFrameCounter;
        gFrameTimer.mFrameTime = seconds;
        gFrameTimer.mUnscaledTime += seconds;
        gFrameTimer.mGameClock += seconds;
        gFrameTimer.mScaledFrameTime = seconds * GetGameTimeScale();
        gFrameTimer.mScaledTime += gFrameTimer.mScaledFrameTime;
    }

protected:
    void SetUp() override
    {
        InitFrameTimer();
        StartResourceChunks();
        Restart(2);
    }

    void TearDown() override
    {
        ShutdownAudio();
        EXPECT_EQ(GetVoiceCount(), 0u);
        InitFrameTimer();
    }

    /// Restarts with this number of speakers and without any data.
    void Restart(u32 channels)
    {
        ShutdownAudio();
        InitAudioOn(AudioOutputKind::Memory, mChannels = channels);
        SetListenerTransform({}, {}, 0);
    }

    /// Mixes frames. Streams are always ready in time.
    Mix RunFrames(u32 count = 1)
    {
        Mix mix(count * kAudioPassFrames * mChannels);
        for (u32 frame = 0; frame < count; ++frame)
        {
            AdvanceClocks();
            WaitForVoiceStreams();
            UpdateAllAudio();
            RenderAudio(1, &mix[frame * kAudioPassFrames * mChannels]);
        }
        return mix;
    }

    /// Returns the level of each speaker after the gains have settled. For constant waves.
    Mix HearLevels()
    {
        const Mix mix = RunFrames(3);
        return Mix(mix.end() - mChannels, mix.end());
    }

    f32 GetPeak(const Mix &mix, u32 channel = 0) const
    {
        f32 peak = 0;
        for (size_t index = channel; index < mix.size(); index += mChannels)
        {
            peak = std::max(peak, std::fabs(mix[index]));
        }
        return peak;
    }

    TestFolder mFolder;
    u32 mChannels = 2;
};
}
