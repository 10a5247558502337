/*
 * Builds the graph of buses between the voices and the device, feeds it while the game runs and
 * takes it down again. InitAudioEngine opens the output, creates the buses and starts the streams.
 * After that, UpdateAudioEngine passes on the voices' values at each call, and those of the buses
 * once per new frame. Fades are kept as times and turned into volumes and settings in UpdateBuses.
 * The limiter's fade lives apart from the graph, so it works without an engine and outlasts one.
 */
#include "audio/engine/audio_engine.h"

#include "audio/effects/dynamics.h"
#include "audio/effects/effect_chains.h"
#include "audio/engine/sound_voice.h"
#include "audio/engine/voice_stream.h"
#include "audio/mixer/mixer_states.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"

#include <algorithm>
#include <initializer_list>
#include <new>

namespace Kovra
{
namespace
{
// A bus needs a lower stage than the buses it sends to. The key stage must also come before the
// ducked one, though neither sends to the other, because the compressor reads what the key bus has
// just written to mKeyBuffer.
enum Stage : u32
{
    kSubmixStage = 0,
    kReverbStage = 1,
    kEnvironmentInputStage = 6,
    kEnvironmentStage = 7,
    kKeyStage = 8,
    kDuckedStage = 9,
    kMasterEffectsStage = 10,
    kOutputStage = 11,
};

/// All buses. They belong to the output and go with it.
struct Graph : AudioEngine
{
    AudioVoice *mOutputBus = nullptr;
    AudioVoice *mMasterFxBus = nullptr;
    AudioVoice *mEnvironmentBus[2] = {};

    u32 mEnvironmentIndex = 0; // of the one that is heard, or fades in
    f32 mEnvironmentFadeTime = 0;
    f32 mEnvironmentFadeRemaining = 0;
    ReverbSettings mReverb;

    // The key capture and the ducking compressor both hold a plain pointer to it, so it must stay
    // in place until the output is closed.
    alignas(16) f32 mKeyBuffer[kAudioPassFrames] = {}; // the sound thread's
};

// While mTime is 0 there is no fade and mTo applies at once, so a fresh object yields
// kWithoutData.
struct LimiterFade
{
    static constexpr LimiterParameters kWithoutData = {2, 0.1f, 100, 1};

    LimiterParameters mFrom = kWithoutData;
    LimiterParameters mTo = kWithoutData;
    f32 mTime = 0;
    f32 mElapsed = 0;
};
}

static Graph sGraph;
static bool sHasEngine;
static LimiterFade sLimiter;

/// Returns null if the bus, or one that it sends to, couldn't be created.
static AudioVoice *CreateBus(u32 channels, Stage stage, std::initializer_list<AudioVoice *> sends)
{
    // A missing target makes this bus null as well, so a failure travels along the chain and
    // CreateGraph can test for it at the end.
    AudioVoice *bus =
        std::count(sends.begin(), sends.end(), nullptr) ? nullptr : CreateAudioBus(channels, stage, false);
    return SetAudioSends(bus, sends.begin(), static_cast<u32>(sends.size())) ? bus : nullptr;
}

static bool SetEffect(AudioVoice *bus, MixerEffect *effect)
{
    return SetAudioEffects(bus, &effect, 1);
}

// Only bytes and a size are passed on, so Parameters must be the type that the effect reads. Place
// 0 is the one that SetEffect fills.
template <class Parameters>
static void SetEffectData(AudioVoice *bus, const Parameters &parameters)
{
    SetAudioEffectData(bus, 0, &parameters, sizeof(parameters));
}

/// The side speakers of 7.1 get some of what is in front of and behind them.
static void SpreadToSideSpeakers()
{
    // One row for each speaker of the device, one column for each channel of the output bus. Row 6
    // takes 0.4 of channel 0 and 0.25 of channel 4, so a level of 1 in both gives 0.65. The six
    // columns fit because a device with 8 channels gets an output bus with 6.
    static constexpr f32 kMatrix[8][kMostBusChannels] = {{1, 0, 0, 0, 0, 0},
                                                         {0, 1, 0, 0, 0, 0},
                                                         {0, 0, 1, 0, 0, 0},
                                                         {0, 0, 0, 1, 0, 0},
                                                         {0, 0, 0, 0, 1, 0},
                                                         {0, 0, 0, 0, 0, 1},
                                                         {0.4f, 0, 0, 0, 0.25f, 0},
                                                         {0, 0.4f, 0, 0, 0, 0.25f}};
    SetAudioMatrix(sGraph.mOutputBus, GetAudioDeviceBus(), kMatrix[0]);
}

/// The room is heard from the four corners.
static AudioVoice *CreateReverbBus(AudioVoice *target)
{
    static constexpr f32 kCorners[kMostBusChannels] = {1, 1, 0, 0, 1, 1};
    AudioVoice *bus = CreateBus(1, kReverbStage, {target});
    SetAudioMatrix(bus, target, kCorners);
    SetAudioVolume(bus, 0);
    return SetEffect(bus, CreateReverb()) ? bus : nullptr;
}

// Works from the output back towards the voices, because a bus can only be created once its
// targets exist.
static bool CreateGraph(u32 deviceChannels)
{
    Graph &graph = sGraph;
    const u32 channels = graph.mChannelCount = std::min(deviceChannels, kMostBusChannels);
    graph.mOutputBus = CreateBus(channels, kOutputStage, {GetAudioDeviceBus()});
    graph.mMasterFxBus = CreateBus(channels, kMasterEffectsStage, {graph.mOutputBus});
    graph.mKeyBus = CreateBus(channels, kKeyStage, {graph.mMasterFxBus});
    graph.mDuckedBus = CreateBus(channels, kDuckedStage, {graph.mMasterFxBus});
    for (AudioVoice *&bus : graph.mEnvironmentBus)
    {
        bus = CreateBus(channels, kEnvironmentStage, {graph.mDuckedBus});
    }
    graph.mEnvironmentInputBus =
        CreateBus(channels, kEnvironmentInputStage, {graph.mEnvironmentBus[0], graph.mEnvironmentBus[1]});
    graph.mReverbBus[0] = CreateReverbBus(graph.mEnvironmentInputBus);
    graph.mReverbBus[1] = CreateReverbBus(graph.mDuckedBus);
    if (deviceChannels == 8)
    {
        SpreadToSideSpeakers();
    }

    // The environment input is null if either environment, the ducked bus, the master effects bus
    // or the output bus failed, so this one test covers them too.
    if (!graph.mEnvironmentInputBus || !SetEffect(graph.mKeyBus, new (std::nothrow) KeyCapture) ||
        !SetEffect(graph.mDuckedBus, new (std::nothrow) DuckingCompressor) ||
        !SetEffect(graph.mMasterFxBus, new (std::nothrow) Limiter))
    {
        return false;
    }
    SetEffectData(graph.mKeyBus,
                  KeyCaptureParameters{sizeof(graph.mKeyBuffer), graph.mKeyBuffer, KeyCaptureMode::Maximum});
    return true;
}

// The volumes of the two environments add up to 1. With 0.5 seconds left of a fade of 2, the old
// one gets 0.25 and the new one 0.75. A fade time of 0 silences the old one at once and avoids the
// division.
static void UpdateBuses()
{
    const AudioHold hold;
    const f32 fadeTime = sGraph.mEnvironmentFadeTime;
    const f32 previous = fadeTime > 0 ? sGraph.mEnvironmentFadeRemaining / fadeTime : 0;
    SetAudioVolume(sGraph.mEnvironmentBus[1 - sGraph.mEnvironmentIndex], previous);
    SetAudioVolume(sGraph.mEnvironmentBus[sGraph.mEnvironmentIndex], 1 - previous);

    LimiterParameters limiter;
    GetLimiterSettings(limiter);
    SetEffectData(sGraph.mMasterFxBus, limiter);

    CompressorParameters compressor;
    GetCompressorSettings(compressor);
    // The pointer travels in the same block as the settings, so it has to be filled in before each
    // send.
    compressor.mKeyBuffer = sGraph.mKeyBuffer;
    SetEffectData(sGraph.mDuckedBus, compressor);
}

bool InitAudioEngine(AudioOutputKind output, u32 channels)
{
    AudioOutputInfo device;
    if (sHasEngine || !OpenAudioOutput(output, device, channels))
    {
        return false;
    }
    // Set before the graph is built, because ReleaseAudioEngine does nothing without it and must
    // clean up if the next step fails.
    sHasEngine = true;
    if (!CreateGraph(device.mChannels) || !StartVoiceStreams())
    {
        ReleaseAudioEngine();
        return false;
    }
    SetSpeakerCount(sGraph.mChannelCount);
    UpdateBuses();
    return true;
}

void ReleaseAudioEngine()
{
    if (!sHasEngine)
    {
        return;
    }
    // Voices send to the buses and the sound thread uses mKeyBuffer, so the graph is cleared only
    // after the voices are gone and the output is closed.
    ReleaseAllVoices();
    StopVoiceStreams();
    CloseAudioOutput();
    sGraph = {};
    sHasEngine = false;
}

const AudioEngine *GetAudioEngine()
{
    return sHasEngine ? &sGraph : nullptr;
}

void UpdateAudioEngine(bool isNewFrame)
{
    if (!sHasEngine)
    {
        return;
    }
    UpdateVoices(isNewFrame);
    if (isNewFrame)
    {
        UpdateBuses();
        // Counted down after the volumes are sent, so a new fade begins with the old environment
        // still at full volume.
        sGraph.mEnvironmentFadeRemaining = std::max(sGraph.mEnvironmentFadeRemaining - gFrameTimer.mFrameTime, 0.0f);
    }
}

void SwitchEnvironmentEffects(NameHash chainKey, f32 fadeSeconds)
{
    if (!sHasEngine)
    {
        return;
    }
    // The other bus takes the new effects and becomes the one that fades in. The volumes follow in
    // the next UpdateBuses.
    sGraph.mEnvironmentIndex = 1 - sGraph.mEnvironmentIndex;
    // A name without a chain must not bring back the effects that this bus had two changes ago.
    ApplyEffectChain(FindEffectChain(chainKey) ? chainKey : 0, sGraph.mEnvironmentBus[sGraph.mEnvironmentIndex]);
    sGraph.mEnvironmentFadeTime = sGraph.mEnvironmentFadeRemaining = fadeSeconds;
}

void ResetLimiterSettings()
{
    sLimiter = {};
}

void AdvanceLimiterFade(f32 gameSeconds)
{
    sLimiter.mElapsed = std::min(sLimiter.mElapsed + gameSeconds, sLimiter.mTime);
}

void SetLimiterSettings(const LimiterParameters &settings, f32 seconds)
{
    // A fade can be interrupted, so the new one starts from the values in force now. They must be
    // read before sLimiter is overwritten, which also sets mElapsed back to 0.
    LimiterParameters heard;
    GetLimiterSettings(heard);
    sLimiter = {heard, settings, seconds};
}

void GetLimiterSettings(LimiterParameters &outSettings)
{
    // Half a second into a fade of 2 seconds gives 0.25.
    const f32 t = sLimiter.mTime > 0 ? sLimiter.mElapsed / sLimiter.mTime : 1;
    const LimiterParameters &from = sLimiter.mFrom, &to = sLimiter.mTo;
    outSettings = {BlendValue(from.mThreshold, to.mThreshold, t),
                   BlendValue(from.mLookAheadMs, to.mLookAheadMs, t),
                   BlendValue(from.mReleaseMs, to.mReleaseMs, t),
                   BlendValue(from.mOutputGain, to.mOutputGain, t)};
}

void SetEngineReverb(const ReverbSettings &settings, f32 volume)
{
    if (!sHasEngine)
    {
        return;
    }
    // Stores the new settings and compares them with the old ones in one step. Unchanged settings
    // aren't sent again, but the volume is passed on at each call.
    const bool isNew = std::exchange(sGraph.mReverb, settings) != settings;
    const AudioHold hold;
    for (AudioVoice *bus : sGraph.mReverbBus)
    {
        if (isNew)
        {
            SetEffectData(bus, settings);
        }
        SetAudioVolume(bus, volume);
    }
}

AudioVoice *CreateMonoSubmixVoice(bool useFilter)
{
    return sHasEngine ? CreateAudioBus(1, kSubmixStage, useFilter) : nullptr;
}
}
