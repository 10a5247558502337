#pragma once

// A mixer state is a snapshot of settings for some categories, with an effect chain for the environment buses and a
// choice of ducking. Game events push and pop states on a stack; whenever the top changes, the mix fades to the new
// state.
//
//     const bool isPushed = PushMixerState(HashName("Flashback"));
//     ...
//     if (isPushed)
//     {
//         PopMixerState(HashName("Flashback"));
//     }
//
// Main thread.

#include "core/text/name_hash.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;
struct CompressorParameters;

/// Always at the bottom of the stack; never pushed or popped.
inline constexpr NameHash kDefaultMixerState = HashName("default");

// States that game code pushes, and that the data should define.
inline constexpr NameHash kLowHealthMixerState = 0xfaf8b5a7;
inline constexpr NameHash kDeadMixerState = 0x05b09274;
inline constexpr NameHash kPlayerMode3MixerState = 0x65c9e647;
inline constexpr NameHash kPlayerMode4MixerState = 0x1af799ad;
inline constexpr NameHash kHeldBreathMixerState = 0x4476241e;
inline constexpr NameHash kCalmMixerState = 0xb75be0bb;
inline constexpr NameHash kBulletCamMixerState = 0x1e6cc312;

/// As a fade time: uses the time from the data of the state or sound event.
inline constexpr f32 kOwnFadeTime = -1;

/// Starts the mixer, without categories. Obeys "-mute". Call it after starting the audio engine.
void InitMixerAndMute();
/// Frees all categories and states. Call it after ShutdownSounds, before the audio engine is released.
void ReleaseMixer();

/// Once a frame: lets timed states run out, fades the categories and computes their effective volumes.
void UpdateMixerStates();

/// Pushes the state above all others of the same or a lower priority; a timed state replaces another timed one. Returns
/// false if there is no such state or the stack is full.
bool PushMixerState(NameHash state, f32 fadeSeconds = kOwnFadeTime);
/// Returns false if the state isn't on the stack, or is a timed one that hasn't run out.
bool PopMixerState(NameHash state, f32 fadeSeconds = kOwnFadeTime);

/// Pushes a state for the duration of a sound, a line, a scene or a camera. Returns true if the caller must release it:
/// false if the state was refused, or is timed.
[[nodiscard]] bool HoldMixerState(NameHash state, f32 fadeSeconds = kOwnFadeTime);
void ReleaseMixerState(NameHash state);

bool IsMixerStateActive(NameHash state);
/// Pushes or pops as needed: may be called in every frame.
void SetMixerStateActive(bool active, NameHash state);
/// The same for a state that only counts in part. level: 0 (popped) to 1.
void SetMixerStateLevel(f32 level, NameHash state);

/// Returns to the default state at once.
void ResetMixerStates();

/// Applies the state's categories without changing the stack. Returns false if there is no such state.
bool ApplyMixerState(NameHash state, f32 fadeSeconds);

bool TopMixerStateUsesDucking();

// The settings of the compressor that ducks all other sound under the key bus. They cross-fade in game time.
void SetCompressorSettings(const CompressorParameters &settings, f32 seconds);
/// Gets the current settings, without a key buffer. They are neutral before the mixer has started.
void GetCompressorSettings(CompressorParameters &outSettings);
/// Once a frame, before the engine's update.
void AdvanceCompressorFade(f32 gameSeconds);

// The stack in saved states ("SMXG"). Timed states restart. Held states are neither saved nor removed by a restore:
// their holders push and release them.
void SaveMixerStates(Stream &stream);
bool RestoreMixerStates(const ChunkHeader &header, Stream &stream);
}
