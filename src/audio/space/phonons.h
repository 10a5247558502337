#pragma once

// A phonon is a sound placed in a level: a fire, a brook, a bell. A looping one plays while a listener is in range.
// Others play on request, and with kPhononRetriggers whenever a listener returns.
//
//     if (Phonon *phonon = FindPhonon(guid))
//     {
//         PlayPhononOnce(*phonon);
//     }
//
// Keep the GUID, not the pointer: the end of a level removes all phonons.

#include "audio/sounds/play_sound.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
/// Values are stored in data files.
enum PhononFlags : u32
{
    kPhononIsBox = 0x001, // else its range is a sphere
    kPhononStartsActive = 0x002,
    kPhononHasZone = 0x004, // heard only inside its shapes
    kPhononZoneInverted = 0x008,
    kPhononIsTurned = 0x010, // the box
    kPhononRetriggers = 0x020,
    kPhononWaitsForListener = 0x040, // starts only once a listener is in range
    kPhononHasOuterRadius = 0x080,

    // The region that a listener must leave and re-enter to retrigger it. Without either flag: its range.
    kPhononTriggeredByRadius = 0x100,
    kPhononTriggeredByBox = 0x200,
};

/// The settings of a phonon in a level's data.
struct PhononSettings
{
    u32 mFlags = 0;
    Vector3 mPosition;

    // Full gain up to mMinDistance, silent beyond mRadius.
    f32 mMinDistance = 0;
    f32 mRadius = 0;
    // For a box: full gain in the inner one, silent outside the outer one.
    Vector3 mInnerHalfExtents;
    Vector3 mHalfExtents;
    Quaternion mOrientation;

    f32 mOuterRadius = 0;       // within it, a sound that has started keeps playing
    f32 mZoneFadeDistance = 0;  // how deep inside the shapes it is fully heard
    f32 mRetriggerInterval = 0; // minimum real seconds between starts
    f32 mTriggerRadius = 0;
    Bounds mTriggerBox;
};

struct Phonon : PhononSettings
{
    ~Phonon();

    u32 mGuid = kNoEntity;             // the AI hears its sounds as made by this entity
    SoundEvent *mSoundEvent = nullptr; // the phonon is a user. Null: silent.
    VolumeShapeSet mShapes;

    SoundHandle mSound = kNoSound; // valid only while it plays
    f32 mLastStart = -1e30f;       // real time
    bool mIsActive = false;
    bool mIsPlayRequested = true;
    bool mIsArmed = false; // the listeners have left since the last start
};

/// Returns null if there is none.
Phonon *FindPhonon(u32 guid);
/// Creates an inactive phonon. kNoEntity assigns a new GUID. Returns null if the GUID is taken.
Phonon *CreatePhonon(u32 guid);
/// Destroys the phonon and stops its sound at once. Does nothing if there is none.
void RemovePhononNode(u32 guid);

// These take effect with the next update.
void SetPhononActive(Phonon &phonon);
/// Fades the sound out, with its outro.
void SetPhononInactive(Phonon &phonon);
/// Activates the phonon and requests a start, unless the last one was too recent.
void PlayPhononOnce(Phonon &phonon);

void SetPhononPosition(Phonon &phonon, const Vector3 &position);

/// Once a frame: starts and stops their sounds. Plays nothing on machines without local players.
void UpdatePhonons();
/// As of the last update.
u32 GetPlayingPhononCount();

/// Destroys all phonons. Call it after StopAllSounds: sounds that fade out still use their phonon's shapes.
void ResetPhononRegistry();
}
