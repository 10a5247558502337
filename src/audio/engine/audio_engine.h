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
// The key bus records its loudness, and the compressor of the ducked bus lowers all other sound by that in the same
// pass. The master effects are the limiter. One environment bus fades in while the other fades out.

#include "platform/audio/audio_output.h"

namespace Kovra
{
struct LimiterParameters;

inline constexpr u32 kMostBusChannels = 6;

/// The buses that voices send to.
struct AudioEngine
{
    AudioVoice *mKeyBus = nullptr;
    AudioVoice *mDuckedBus = nullptr;
    AudioVoice *mEnvironmentInputBus = nullptr;
    AudioVoice *mReverbBus[2] = {}; // mono
    u32 mChannelCount = 0;          // of all other buses: 2 or 6. Channel n is speaker slot n.
};

/// Returns false, without an engine, if the output can't be opened. `channels`: of an output without a sound card.
bool InitAudioEngine(AudioOutputKind output, u32 channels);

/// Destroys all voices and buses, and closes the output.
void ReleaseAudioEngine();

/// Returns null while there is no engine.
const AudioEngine *GetAudioEngine();

/// Refills the streams and passes the values of voices and buses to the mixer. `isNewFrame`: time has passed since the
/// last call.
void UpdateAudioEngine(bool isNewFrame);

/// Cross-fades the environment to the effect chain of that name; 0 is none. Real time.
void SwitchEnvironmentEffects(NameHash chainKey, f32 fadeSeconds);

/// Restores the settings that apply without mixer data: a threshold of twice the full level.
void ResetLimiterSettings();
/// Once a frame.
void AdvanceLimiterFade(f32 gameSeconds);
/// Fades the limiter to these settings over so many seconds of game time. Works without an engine too.
void SetLimiterSettings(const LimiterParameters &settings, f32 seconds);
/// Gets the current settings, also in the middle of a fade.
void GetLimiterSettings(LimiterParameters &outSettings);

/// Sets both reverbs. They are silent until the first call.
void SetEngineReverb(const ReverbSettings &settings, f32 volume);

/// Creates a bus that voices can send to, and that can send to all of the above. The caller destroys it. Returns null
/// without an engine.
[[nodiscard]] AudioVoice *CreateMonoSubmixVoice(bool useFilter);
}
