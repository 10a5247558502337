// 128 voices that circle the listener, with filter, doppler and both reverbs, through the engine's whole graph.

#include "audio/audio.h"
#include "audio/engine/audio_engine.h"
#include "audio/engine/sound_voice.h"
#include "audio/engine/wave_samples.h"
#include "audio/space/listeners.h"
#include "bench.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/stores/resource_chunks.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace Kovra
{
static constexpr u32 kVoiceCount = 128;

static void LoadTone()
{
    std::vector<i16> samples(44100);
    for (u32 index = 0; index < samples.size(); ++index)
    {
        // One period is 100 samples, or 441 Hz, and 44,100 samples hold exactly 441 periods, so
        // the loop joins without a jump.
        samples[index] = static_cast<i16>(1000 * std::sin(index * 2 * kPi / 100));
    }
    ChunkFileWriter file;
    WriteWaveResource(file, "tone", MakePcmFormat(1, 44100), samples, true);
    MemoryStream stream(file.Finish());
    ReadChunks(stream, "tone.asr");
}

static SoundVoice &StartCirclingVoice(u32 index)
{
    SoundVoice &voice = *GetSoundVoice(CreateBufferedVoice(HashName("tone"), true, false, 0));
    voice.mPositioned = true;
    voice.mOutputMode = VoiceOutputMode::Panned;
    voice.SetVoiceRange(5, 200);
    // Runs from 0.8 for voice 0 to about 1.197 for voice 127, so that no two voices step through
    // the tone alike.
    voice.SetVoicePitch(0.8f + 0.4f * index / kVoiceCount);
    voice.SetEnvironmentSend(0.5f);
    voice.SetReverbSend(0.5f);
    voice.SetDopplerEnabled(true);
    voice.SetDistanceFilterEnabled(true);
    voice.Play();
    return voice;
}

void Bench_audio_voices()
{
    StartResourceChunks();
    InitAudioOn(AudioOutputKind::Memory);
    SetListenerTransform({}, {}, 0);
    SetEngineReverb({.mRoom = -1000, .mReflections = -500, .mReverb = -200}, 1);
    LoadTone();
    std::vector<SoundVoice *> voices;
    for (u32 index = 0; index < kVoiceCount; ++index)
    {
        voices.push_back(&StartCirclingVoice(index));
    }

    // Frames of 10 ms match the one pass that is rendered in each. The timer is global, hence the
    // InitFrameTimer at the end.
    gFrameTimer.mFrameTime = gFrameTimer.mScaledFrameTime = 0.01f;
    gFrameTimer.mTimeScale = 1;
    f64 update = 1e30, pass = 1e30;
    for (u32 frame = 0; frame < 500; ++frame)
    {
        for (u32 index = 0; index < kVoiceCount; ++index)
        {
            // Neighbours are one radian apart. The circle's centre lies 30 from the listener and
            // its radius is 100, so distances swing between 70 and 130, within the voice range of
            // 5 to 200, and doppler has a changing distance to work on.
            const f32 angle = index + frame * 0.002f;
            voices[index]->SetVoicePosition({30 + 100 * std::sin(angle), 0, 100 * std::cos(angle)});
        }
        ++gFrameTimer.mFrameCounter;
        update = std::min(update, MeasureSeconds(1, UpdateAllAudio));
        const f64 time = MeasureSeconds(1, [] { RenderAudio(1, nullptr); });
        // Up to frame 49 each time replaces the last one, so the minimum covers frames 49 to 499.
        pass = frame < 50 ? time : std::min(pass, time); // by then the reverbs are at work
    }
    ReportBenchmark("audio: update 128 moving voices", update, 0, 0.0001);
    ReportBenchmark("audio: mix them through all buses", pass, 0, 0.0005);
    ShutdownAudio();
    InitFrameTimer();
}
}
