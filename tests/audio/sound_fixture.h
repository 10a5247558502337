#pragma once

#include "audio/mixer/mixer_data.h"
#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_chunks.h"
#include "audio/sounds/sound_nodes.h"
#include "tests/audio/audio_fixture.h"

#include <algorithm>

namespace Kovra
{
/// Sound events of constant waves, so that the level of the output tells what plays.
class SoundFixture : public AudioFixture
{
public:
    static constexpr f32 kExact = 1e-4f;

    /// Plays with the wave's own level on both speakers.
    static constexpr SoundEventSettings kFlat = {.mOutputMode = VoiceOutputMode::DistanceOnly};
    static constexpr SoundEventSettings kFlatLoop = {.mLooping = true, .mOutputMode = VoiceOutputMode::DistanceOnly};

    /// Adds a wave and a sample of the same name. frames: length in game frames; 0: loops.
    static SoundChild AddSample(const char *name, f32 level, u32 frames = 0, SoundSampleSettings sample = {})
    {
        const Samples samples = MakeConstant(level, std::max(frames, 1u) * kAudioPassFrames);
        sample.mLoops = frames == 0;
        sample.mWave =
            sample.mStreamed ? AddStream(name, samples, sample.mLoops) : AddWave(name, samples, sample.mLoops);
        return AddSample(name, sample);
    }

    static SoundChild AddSample(const char *name, const SoundSampleSettings &sample)
    {
        ChunkFileWriter file;
        WriteSoundSampleChunk(file, name, sample);
        Load(file);
        return {HashName(name)};
    }

    static SoundEvent *AddEvent(const char *name, const std::vector<SoundChild> &children,
                                const SoundEventSettings &settings = kFlat, const char *category = "master")
    {
        ChunkFileWriter file;
        WriteSoundEventChunk(file, {name, category, children, settings});
        Load(file);
        return FindSoundEvent(HashName(name));
    }

    static void AddMixer(const MixerData &data)
    {
        ChunkFileWriter file;
        WriteMixerChunk(file, data);
        Load(file);
    }

    static SoundHandle Play(SoundEvent *event, const Vector3 *position = nullptr)
    {
        SoundHandle handle;
        PlaySound({event, &handle, position});
        return handle;
    }

    /// Starts an endless sound in the category.
    static SoundHandle PlayHum(const char *category, f32 level, SoundEventSettings settings = kFlatLoop)
    {
        const std::string name = std::string("Hum of ") + category;
        return Play(AddEvent(name.c_str(), {AddSample(name.c_str(), level)}, settings, category));
    }

protected:
    void TearDown() override
    {
        AudioFixture::TearDown();
        EXPECT_EQ(GetSoundNodeCount(), 0u);
        SetSoundHearingHook(nullptr, false);
    }

    /// Takes three frames.
    f32 Hear() { return HearLevels()[0]; }
    f32 HearAfter(u32 frames) { return RunFrames(frames).back(); }
};
}
