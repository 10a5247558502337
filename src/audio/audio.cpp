#include "audio/audio.h"

#include "audio/dialogue/dialogue.h"
#include "audio/dialogue/dialogue_data.h"
#include "audio/dialogue/spoken_lines.h"
#include "audio/effects/effect_chains.h"
#include "audio/engine/audio_engine.h"
#include "audio/engine/sound_voice.h"
#include "audio/engine/streamed_sources.h"
#include "audio/engine/wave_samples.h"
#include "audio/mixer/mixer_states.h"
#include "audio/music/music.h"
#include "audio/sounds/menu_sounds.h"
#include "audio/sounds/play_sound.h"
#include "audio/space/ambience.h"
#include "audio/space/ambient_zones.h"
#include "audio/space/listeners.h"
#include "audio/space/occlusion.h"
#include "audio/space/phonons.h"
#include "audio/space/reverb_blend.h"
#include "audio/space/reverb_zones.h"
#include "core/console/print.h"
#include "core/startup/command_line.h"
#include "core/startup/flow_step.h"
#include "core/time/clock.h"
#include "core/time/frame_timer.h"
#include "play/server_mode.h"

namespace Kovra
{
namespace
{
struct FlaggedStep
{
    u32 mFlag;
    FlowStep mStep;
};
}

/// A line that is requested when another one ends starts in the same frame.
static void UpdateSpeech()
{
    UpdateDialogue();
    UpdateSpokenLines();
}

static void AdvanceDynamicsFades()
{
    AdvanceLimiterFade(gFrameTimer.mScaledFrameTime);
    AdvanceCompressorFade(gFrameTimer.mScaledFrameTime);
}

/// After the engine, and also without one.
static constexpr FlowStep kStartSteps[] = {
    {"chunk readers", RegisterAudioReaders},
    {"categories, mute", InitMixerAndMute},
    {"sounds", InitSounds},
    {"sounds of the GUI", ConnectGUISounds},
    {"dialogue", StartDialogue},
    {"spoken lines", StartSpokenLines},
    {"music", InitMusicLayers},
    {"reverb zones", StartReverbZones},
};

/// Once a frame, before the engine's update.
static constexpr FlowStep kFrameSteps[] = {
    {"listener's move", TrackListenerForDoppler},
    {"waves that have been loaded", UpdateWaveLoads},
    {"reverb blend", AdvanceReverbBlend},
    {"limiter and compressor", AdvanceDynamicsFades},
};

/// At most once a frame, after it.
static constexpr FlaggedStep kFlaggedSteps[] = {
    {kUpdateMixer, {"mixer states", UpdateMixerStates}},
    {kUpdateSounds, {"sounds", UpdateSounds}},
    {kUpdateDialogue, {"dialogue, spoken lines", UpdateSpeech}},
    {kUpdatePhonons, {"phonons", UpdatePhonons}},
    {kUpdateAmbientZones, {"ambient zones", UpdateAmbientZones}},
    {kUpdateMusic, {"music", UpdateMusic}},
    {kUpdateReverbZones, {"reverb zones", UpdateReverbZones}},
};

static AudioOutputKind sOutput = AudioOutputKind::Card;

/// Music and sounds would click if they ended in the middle of a wave.
static void FallSilent()
{
    constexpr u32 kTwoPasses = 25000; // microseconds
    if (sOutput == AudioOutputKind::Card && GetVoiceCount() > 0)
    {
        HushAllVoices();
        SleepMicroseconds(kTwoPasses);
    }
}

static constexpr FlowStep kUnloadSteps[] = {
    {"voices fall silent", FallSilent},
    {"mixer states", ResetMixerStates},
    {"spoken lines", ResetSpokenLines},
    {"ambient zones", ClearAmbientZones},
    {"music", StopMusic},
    {"reverb zones", ClearReverbZones},
    {"reverb", EndReverb},
    {"sounds", StopAllSounds},
    {"phonons", ResetPhononRegistry},
    {"voices", ReleaseAllVoices},
};

static constexpr FlowStep kShutdownSteps[] = {
    {"reverb zones", ClearReverbZones},
    {"reverb", ReleaseReverb},
    {"music", ReleaseMusic},
    {"ambient zones", ClearAmbientZones},
    {"spoken lines", ResetSpokenLines},
    {"dialogue", ClearDialogueStores},
    {"sounds", ShutdownSounds},
    {"phonons", ResetPhononRegistry},
    {"categories", ReleaseMixer},
    {"engine", ReleaseAudioEngine},
    {"waves", ClearWaveSamples},
    {"effect chains", ClearEffectChains},
    {"streamed sources", ClearStreamedSources},
};

static bool sIsInitialised;
static u32 sUpdatedFrame;
static u32 sDoneFlags; // in that frame

static void FinishStart()
{
    ResetListeners();
    ResetLimiterSettings();
    RunFlowSteps(kStartSteps);
    sUpdatedFrame = gFrameTimer.mFrameCounter - 1;
    sIsInitialised = true;
}

void InitAudio()
{
    if (sIsInitialised)
    {
        return;
    }
    const bool isWanted = !HasCommandLineSwitch("-nosound") && !IsDedicatedServer();
    if (isWanted && !InitAudioEngine(sOutput, 2))
    {
        // Spoken lines still take their time and show their subtitles, and levels wait for them.
        ConsolePrint(u"No sound card: the game is silent");
        InitAudioEngine(AudioOutputKind::Silent, 2);
    }
    FinishStart();
    RegisterAudioCommands();
}

void ChooseAudioOutput(AudioOutputKind output)
{
    sOutput = output;
}

void InitAudioOn(AudioOutputKind output, u32 channels)
{
    if (!sIsInitialised)
    {
        InitAudioEngine(output, channels);
        FinishStart();
    }
}

void UpdateAudio(u32 flags)
{
    if (!sIsInitialised)
    {
        return;
    }
    const bool isNewFrame = sUpdatedFrame != gFrameTimer.mFrameCounter;
    if (isNewFrame)
    {
        sUpdatedFrame = gFrameTimer.mFrameCounter;
        sDoneFlags = 0;
        RunFlowSteps(kFrameSteps);
    }
    BeginOcclusionFrame(flags & kUpdateOcclusion);
    UpdateAudioEngine(isNewFrame);
    EndOcclusionFrame();

    for (const FlaggedStep &step : kFlaggedSteps)
    {
        if (flags & step.mFlag & ~sDoneFlags)
        {
            sDoneFlags |= step.mFlag;
            RunFlowSteps({&step.mStep, 1});
        }
    }
}

void UpdateAllAudio()
{
    UpdateAudio(kUpdateAllAudio);
}

void UnloadLevelAudio()
{
    if (sIsInitialised)
    {
        RunFlowSteps(kUnloadSteps);
        BeginOcclusionFrame(false); // no rays into a world that is being loaded
    }
}

void ShutdownAudio()
{
    if (sIsInitialised)
    {
        RunFlowSteps(kShutdownSteps);
        sIsInitialised = false;
    }
}
}
