#pragma once

// A mixer state is a snapshot of settings for some categories, with an effect chain for the environment buses and a
// choice of ducking. Game events push and pop states on a stack; whenever another one comes to the top, the mix fades
// over to it.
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

// States that the game asks for by itself, and that its data should have.
inline constexpr NameHash kLowHealthMixerState = 0xfaf8b5a7;
inline constexpr NameHash kDeadMixerState = 0x05b09274;
inline constexpr NameHash kPlayerMode3MixerState = 0x65c9e647;
inline constexpr NameHash kPlayerMode4MixerState = 0x1af799ad;
inline constexpr NameHash kCharacterStatusMixerState = 0x4476241e;
inline constexpr NameHash kCalmMixerState = 0xb75be0bb;
inline constexpr NameHash kBulletCamMixerState = 0x1e6cc312;

/// In place of a fade's seconds: the time that the state or the sound event has in its data.
inline constexpr f32 kOwnFadeTime = -1;

/// Start-up of the mixer, without categories. Obeys "-mute". After the audio engine's.
void InitMixerAndMute();
/// Frees all categories and states. After ShutdownSounds, before the audio engine goes.
void ReleaseMixer();

/// Once a frame: lets timed states run out, fades the categories and computes their effective volumes.
void UpdateMixerStates();

/// Above all states that have no higher priority; a timed state takes the place of another timed one. False when there
/// is no such state or the stack is full.
bool PushMixerState(NameHash state, f32 fadeSeconds = kOwnFadeTime);
/// False when it isn't on the stack, and for a timed state before its time.
bool PopMixerState(NameHash state, f32 fadeSeconds = kOwnFadeTime);

/// For as long as a sound, a line, a scene or a camera goes on. True when that has to release it: not when it is
/// refused, or timed.
[[nodiscard]] bool HoldMixerState(NameHash state, f32 fadeSeconds = kOwnFadeTime);
void ReleaseMixerState(NameHash state);

bool IsMixerStateActive(NameHash state);
/// Pushes or pops as needed: may be called in every frame.
void SetMixerStateActive(bool active, NameHash state);

/// Back to the default state, at once.
void ResetMixerStates();

/// Sets the state's categories, whatever the stack says. False when there is no such state.
bool ApplyMixerState(NameHash state, f32 fadeSeconds);

bool TopMixerStateUsesDucking();

// The settings of the compressor that ducks all other sound under the key bus. They cross-fade in game time.
void SetCompressorSettings(const CompressorParameters &settings, f32 seconds);
/// As they are heard now, without a key buffer. Neutral before the mixer has started.
void GetCompressorSettings(CompressorParameters &outSettings);
/// Once a frame, before the engine's update.
void AdvanceCompressorFade(f32 gameSeconds);

// The stack in saved states ("SMXG"). Timed states begin anew. Those that are held aren't saved, since who holds one
// begins anew or not at all; nor does a restore take them away: their holders do.
void SaveMixerStates(Stream &stream);
bool RestoreMixerStates(const ChunkHeader &header, Stream &stream);
}
