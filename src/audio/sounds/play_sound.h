#pragma once

// Plays sound events for game code. Each accepted play takes one of 300 instances.
//
//     PlaySound({.mEvent = FindSoundEvent(HashName("Door")), .mPosition = &position}); // and forget it
//
//     PlaySound({.mEvent = engine, .mOutHandle = &mSound, .mPosition = &position, .mOwner = GetId()});
//     SetSoundPosition(mSound, position); // in each frame
//     StopSound(&mSound);                 // or ReleaseSound: a kept handle occupies its instance even after the end
//
// Main thread. Every function accepts kNoSound, and handles that StopAllSounds has invalidated.

#include "audio/mixer/mixer_states.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
class EntityObject;
class VolumeShapeSet;
struct SoundEvent;

/// A released handle is never used again.
using SoundHandle = i32;
inline constexpr SoundHandle kNoSound = -1;

struct PlaySoundRequest
{
    SoundEvent *mEvent = nullptr;       // null plays nothing
    SoundHandle *mOutHandle = nullptr;  // gets kNoSound if the play is refused; required for looping events
    const Vector3 *mPosition = nullptr; // null: no position
    f32 mVolume = 1;
    EntityId mOwner = kNoEntity; // the AI hears the sound as made by this entity
    f32 mPitch = 1;
};

/// The event's chance, audible distance, repeat interval or limit may refuse the play. A looping sound with a position
/// is audible only while a listener is in range, but always counts as playing.
void PlaySound(const PlaySoundRequest &request);

/// Plays an event with the entity as its owner, at the entity's position unless one is given. Returns false if there is
/// no such event, but true if the play was refused.
bool PlaySoundAtEntity(const EntityObject &entity, NameHash event, f32 volume = 1, SoundHandle *outHandle = nullptr,
                       const Vector3 *position = nullptr);

/// Stops the sound and releases the handle. The fade takes real seconds; with 0 the sound ends at once, without an
/// outro.
void StopSound(SoundHandle *handle, f32 fadeSeconds = kOwnFadeTime, bool playOutro = true);
/// Releases the handle. The sound plays to its end; a looping one ends at once.
void ReleaseSound(SoundHandle *handle);

bool IsSoundPlaying(SoundHandle handle);
bool IsSoundLooping(SoundHandle handle);

/// Moving sounds alert the AI again every two seconds.
void SetSoundPosition(SoundHandle handle, const Vector3 &position);
void SetSoundVolume(SoundHandle handle, f32 volume);
/// `pitch`: a factor.
void SetSoundPitch(SoundHandle handle, f32 pitch);

/// Stops all sounds immediately and invalidates all handles.
void StopAllSounds();
/// Fades out all sounds but looping ones, even if their handles are held. For the restart of a level.
void StopPassingSounds();

/// Returns how many sounds with this SoundEvent::GetLimitKey are playing.
u32 GetPlayingCount(u32 limitKey);
/// The instance limit of events that have none of their own; 0 is unlimited. Thread-safe.
u32 GetDefaultSoundLimit();
void SetDefaultSoundLimit(u32 limit);

/// Tells the AI that the owner has made a sound. The position may be null.
using SoundHearingHook = void (*)(EntityId owner, const Vector3 *position, u32 stimulusKind, f32 radius);
/// `hearsRejected`: the hook also gets plays that are refused. A null hook removes it.
void SetSoundHearingHook(SoundHearingHook hook, bool hearsRejected);

/// The region in which a placed emitter is audible; replaces the distances of its event.
struct SoundRegion
{
    bool mIsBox = false;
    f32 mMinDistance = 0;
    f32 mMaxDistance = 0;
    Vector3 mInnerHalfExtents;
    Vector3 mOuterHalfExtents;
    Quaternion mRotation;

    /// May be null. The shapes must outlive the sound, including its fade-out.
    const VolumeShapeSet *mZoneShapes = nullptr;
    bool mZoneInverted = false;
    f32 mZoneFadeDistance = 0;
};

/// The data of a phonon that its sound needs.
struct PhononSound
{
    EntityId mId = kNoEntity;
    SoundEvent *mEvent = nullptr;
    Vector3 mPosition;
    SoundRegion mRegion;
};

/// Creates an instance that doesn't play yet. Returns kNoSound without an event, or if all instances are taken.
[[nodiscard]] SoundHandle CreatePhononInstance(const PhononSound &phonon);
/// Starts or restarts it, even if no listener is near. At the event's limit it never steals an instance: nothing
/// changes.
void PlayPhononInstance(SoundHandle handle, const PhononSound &phonon);
/// Ends at once all sounds whose region uses the shapes, including those that are fading out. Call it before the shapes
/// are freed.
void StopSoundsOfZone(const VolumeShapeSet &shapes);

/// Call it after InitMixerAndMute. Nothing plays before.
void InitSounds();
/// Once a frame, after UpdateMixerStates.
void UpdateSounds();
/// Stops all sounds and frees all events and samples. Call it before ReleaseMixer.
void ShutdownSounds();
}
