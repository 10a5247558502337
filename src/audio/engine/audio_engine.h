#pragma once

// The buses through which every voice reaches the device. In brackets the stage: a bus runs after all of lower stages.
//
//     voice --+--> ducked (9)                                         x (1 - environment send)
//             +--> environment input (6) --> two environments (7) --> ducked     x environment send
//             +--> reverb 0 --> environment input                     x reverb send x environment send
//             +--> reverb 1 --> ducked                                x reverb send x (1 - environment send)
//     voice that ducks the others --> key (8), and both reverbs
//     key, ducked --> master effects (10) --> output (11) --> device
//
// The key bus notes how loud it is, and the compressor of the ducked bus lowers all other sound by that in the same
// pass. The master effects are the limiter. One environment bus fades in while the other fades out.

#include "platform/audio/audio_output.h"

namespace Kovra
{
struct LimiterParameters;

inline constexpr u32 kMostBusChannels = 6;

/// What voices send to.
struct AudioEngine
{
    AudioVoice *mKeyBus = nullptr;
    AudioVoice *mDuckedBus = nullptr;
    AudioVoice *mEnvironmentInputBus = nullptr;
    AudioVoice *mReverbBus[2] = {}; // mono
    u32 mChannelCount = 0;          // of all other buses: 2 or 6. Channel n is speaker slot n.
};

/// False, and there is no engine, when the output can't be opened. `channels`: of an output without a card.
bool InitAudioEngine(AudioOutputKind output, u32 channels);

/// Destroys all voices and buses, and closes the output.
void ReleaseAudioEngine();

/// Null while there is none.
const AudioEngine *GetAudioEngine();

/// Serves the streams and hands the values of voices and buses to the mixer. `isNewFrame`: time has passed since the
/// last call.
void UpdateAudioEngine(bool isNewFrame);

/// Cross-fades the environment to the effect chain of that name; 0 is none. Real time.
void SwitchEnvironmentEffects(NameHash chainKey, f32 fadeSeconds);

/// As before any mixer data: it lets twice the full level pass.
void ResetLimiterSettings();
/// Once a frame.
void AdvanceLimiterFade(f32 gameSeconds);
/// The limiter goes over to these settings, in game time. Also without an engine.
void SetLimiterSettings(const LimiterParameters &settings, f32 seconds);
/// As they are at this moment of the change.
void GetLimiterSettings(LimiterParameters &outSettings);

/// What both reverbs play from now on. They are silent until it is called.
void SetEngineReverb(const ReverbSettings &settings, f32 volume);

/// A bus that voices can send to, and that can send to all of the above. Null without an engine. The caller destroys
/// it.
[[nodiscard]] AudioVoice *CreateMonoSubmixVoice(bool useFilter);
}
