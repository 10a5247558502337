#pragma once

// What an agent knows about somebody: who, how it learned of him, where he was, how old that is.

#include "core/maths/vector.h"

namespace Kovra
{
/// Stored numbers.
enum class PerceptionOrigin : i32
{
    None = -1,
    Seen = 0, // or assigned
    Heard = 1,
    Touched = 2, // or told
};

/// Stored numbers.
enum class PerceptionState : i32
{
    Noticed = 0, // not yet sure
    Perceived = 1,
    Remembered = 2,
    Stale = 3, // never chosen
};

struct PerceptionRecord
{
    u32 mSerial = 0; // unlike that of any other record
    EntityId mEntity = kNoEntity;
    u32 mClass = 0;
    PerceptionOrigin mOrigin = PerceptionOrigin::None;
    u32 mKind = 0;              // seen: 1 alive, 3 dead; else the kind of stimulus
    f32 mAge = 0;               // seconds since it was last confirmed
    f32 mAgeB = 0;              // seconds, as its component has them
    f32 mAgeC = 0;              // seconds
    f32 mScore = 0;             // -1: a stimulus that this update hasn't looked at
    Vector3 mPerceivedPosition; // a point of the body, or of the stimulus
    Vector3 mSourcePosition;    // where the entity stood
    Vector3 mDirection;         // from the agent, of length 1
    f32 mDistance = 0;          // metres
    f32 mCountdown = 1e30f;     // seconds until it is sure; 1e30: not counting
    PerceptionState mState = PerceptionState::Noticed;
    bool mIsPreferred = false;
    EntityId mReporter = kNoEntity; // who told; kNoEntity: it found out itself
    u32 mStimulusSerial = 0;
    EntityId mOriginEntity = kNoEntity; // a turret or a grenade, when the record is about who used it
};
}
