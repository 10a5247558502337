#pragma once

// What game code calls to be heard. Each play that is accepted takes one of 300 instances.
//
//     PlaySound({.mEvent = FindSoundEvent(HashName("Door")), .mPosition = &position}); // and forget it
//
//     PlaySound({.mEvent = engine, .mOutHandle = &mSound, .mPosition = &position, .mOwner = GetId()});
//     SetSoundPosition(mSound, position); // in each frame
//     StopSound(&mSound);                 // or ReleaseSound: a kept handle holds its instance, also after the end
//
// Main thread. Every function takes kNoSound, and handles that StopAllSounds has taken away.

#include "audio/mixer/mixer_states.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
class EntityObject;
class VolumeShapeSet;
struct SoundEvent;

/// One that was given up names no sound, not even a later one.
using SoundHandle = i32;
inline constexpr SoundHandle kNoSound = -1;

struct PlaySoundRequest
{
    SoundEvent *mEvent = nullptr;       // null plays nothing
    SoundHandle *mOutHandle = nullptr;  // gets kNoSound when the play is refused; looping events need it
    const Vector3 *mPosition = nullptr; // null: it has none
    f32 mVolume = 1;
    EntityId mOwner = kNoEntity; // whom the AI hears
    f32 mPitch = 1;
};

/// Unless the event's chance, audible distance, repeat interval or limit refuses it. A looping sound with a position
/// comes and goes with the listeners in its range, and counts as playing all the while.
void PlaySound(const PlaySoundRequest &request);

/// In the entity's name and, without a position, where it is. False when there is no such event; true also for a play
/// that was refused.
bool PlaySoundAtEntity(const EntityObject &entity, NameHash event, f32 volume = 1, SoundHandle *outHandle = nullptr,
                       const Vector3 *position = nullptr);

/// Gives the handle up. The fade takes real seconds; with 0 it ends at once, and has no outro.
void StopSound(SoundHandle *handle, f32 fadeSeconds = kOwnFadeTime, bool playOutro = true);
/// Gives the handle up. It plays on to its end; a looping one ends at once.
void ReleaseSound(SoundHandle *handle);

bool IsSoundPlaying(SoundHandle handle);
bool IsSoundLooping(SoundHandle handle);

/// The AI hears a moving sound anew every two seconds.
void SetSoundPosition(SoundHandle handle, const Vector3 &position);
void SetSoundVolume(SoundHandle handle, f32 volume);
/// A factor.
void SetSoundPitch(SoundHandle handle, f32 pitch);

/// At once. All handles are void afterwards.
void StopAllSounds();
/// All but the looping ones fade out, also where somebody holds them: what they tell of never happened.
void StopPassingSounds();

/// How many sound under this SoundEvent::GetLimitKey.
u32 GetPlayingCount(u32 limitKey);
/// For events without a limit of their own; 0 is none. Any thread.
u32 GetDefaultSoundLimit();
void SetDefaultSoundLimit(u32 limit);

/// Tells the AI that the owner has made a sound. The position may be null.
using SoundHearingHook = void (*)(EntityId owner, const Vector3 *position, u32 stimulusKind, f32 radius);
/// `hearsRejected`: also of plays that no player gets to hear. Null: nobody listens.
void SetSoundHearingHook(SoundHearingHook hook, bool hearsRejected);

/// Where a placed emitter is heard, in place of its event's distances.
struct SoundRegion
{
    bool mIsBox = false;
    f32 mMinDistance = 0;
    f32 mMaxDistance = 0;
    Vector3 mInnerHalfExtents;
    Vector3 mOuterHalfExtents;
    Quaternion mRotation;

    /// Null for none. They must outlive the sound, with its fade-out.
    const VolumeShapeSet *mZoneShapes = nullptr;
    bool mZoneInverted = false;
    f32 mZoneFadeDistance = 0;
};

/// What a sound needs of the phonon that plays it.
struct PhononSound
{
    EntityId mId = kNoEntity;
    SoundEvent *mEvent = nullptr;
    Vector3 mPosition;
    SoundRegion mRegion;
};

/// An instance that doesn't play yet. kNoSound without an event, and when all are taken.
[[nodiscard]] SoundHandle CreatePhononInstance(const PhononSound &phonon);
/// Starts it, or starts it anew, whether listeners are near or not. At its limit it steals nothing, and stays as it is.
void PlayPhononInstance(SoundHandle handle, const PhononSound &phonon);
/// Before the shapes go: ends at once all sounds whose region has them, also those that are fading out.
void StopSoundsOfZone(const VolumeShapeSet &shapes);

/// After InitMixerAndMute. Until then nothing plays.
void InitSounds();
/// Once a frame, after UpdateMixerStates.
void UpdateSounds();
/// Stops all, and empties the stores of events and samples. Before ReleaseMixer.
void ShutdownSounds();
}
