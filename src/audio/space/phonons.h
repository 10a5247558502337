#pragma once

// A phonon is a sound that a level has placed: a fire, a brook, a bell. A looping one plays while a listener is in its
// range. Any other plays when it is asked to, and with kPhononRetriggers whenever a listener comes back.
//
//     if (Phonon *phonon = FindPhonon(guid))
//     {
//         PlayPhononOnce(*phonon);
//     }
//
// Keep the GUID, not the pointer: the end of a level takes all phonons along.

#include "audio/sounds/play_sound.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
/// As in data files.
enum PhononFlags : u32
{
    kPhononIsBox = 0x001, // else its range is a sphere
    kPhononStartsActive = 0x002,
    kPhononHasZone = 0x004, // heard only inside its shapes
    kPhononZoneInverted = 0x008,
    kPhononIsTurned = 0x010, // the box
    kPhononRetriggers = 0x020,
    kPhononWaitsForListener = 0x040, // a start is put off until one is in range
    kPhononHasOuterRadius = 0x080,

    // What a listener must leave and enter to retrigger it. Without either: its range.
    kPhononTriggeredByRadius = 0x100,
    kPhononTriggeredByBox = 0x200,
};

/// What a level says of a phonon.
struct PhononSettings
{
    u32 mFlags = 0;
    Vector3 mPosition;

    // At full gain up to the first, silent beyond the second.
    f32 mMinDistance = 0;
    f32 mRadius = 0;
    // The same of a box.
    Vector3 mInnerHalfExtents;
    Vector3 mHalfExtents;
    Quaternion mOrientation;

    f32 mOuterRadius = 0;       // within it, a sound that has begun goes on
    f32 mZoneFadeDistance = 0;  // how deep inside the shapes it is fully heard
    f32 mRetriggerInterval = 0; // real seconds from one start to the next, at least
    f32 mTriggerRadius = 0;
    Bounds mTriggerBox;
};

struct Phonon : PhononSettings
{
    ~Phonon();

    u32 mGuid = kNoEntity;             // also whom the AI hears
    SoundEvent *mSoundEvent = nullptr; // it is a user. Without one it is silent.
    VolumeShapeSet mShapes;

    SoundHandle mSound = kNoSound; // only while that plays
    f32 mLastStart = -1e30f;       // real time
    bool mIsActive = false;
    bool mIsPlayRequested = true;
    bool mIsArmed = false; // the listeners have left since the last start
};

/// Null when there is none.
Phonon *FindPhonon(u32 guid);
/// An inactive one. kNoEntity takes a fresh GUID. Null when the GUID is taken.
Phonon *CreatePhonon(u32 guid);
/// Destroys it; its sound ends at once. Nothing happens when there is none.
void RemovePhononNode(u32 guid);

// All take effect with the next update.
void SetPhononActive(Phonon &phonon);
/// It fades out, with its outro.
void SetPhononInactive(Phonon &phonon);
/// Makes it active, and asks for a start unless the last one was too recent.
void PlayPhononOnce(Phonon &phonon);

void SetPhononPosition(Phonon &phonon, const Vector3 &position);

/// Once a frame: starts and stops their sounds. A machine without players of its own plays none.
void UpdatePhonons();
/// As of the last update.
u32 GetPlayingPhononCount();

/// Destroys them all. After StopAllSounds: sounds that fade out still look at their phonon's shapes.
void ResetPhononRegistry();
}
