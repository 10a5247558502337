#pragma once

// An agent's knowledge about somebody: who he is, how it learned of him, where he was, how old that is.

#include "core/maths/vector.h"

namespace Kovra
{
class Stream;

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

/// Kinds of what was seen. Stored numbers.
namespace SeenKind
{
inline constexpr u32 kAlive = 1;
inline constexpr u32 kDead = 3;
}

/// Kinds of what was heard or touched. Stored numbers, in sound events too.
namespace StimulusKind
{
inline constexpr u32 kNone = 0;
inline constexpr u32 kStep = 1;
inline constexpr u32 kShot = 2;
inline constexpr u32 kTrace = 3; // by nobody in particular, like kCall
inline constexpr u32 kCall = 4;
inline constexpr u32 kNoise = 0x10000;
inline constexpr u32 kVoice = 0x10001;
inline constexpr u32 kCountedShot = 0x10002; // with a number of its own
inline constexpr u32 kOtherTrace = 0x10003;
inline constexpr u32 kEverywhere = 0x10004; // heard at any distance
inline constexpr u32 kFromAnybody = 0x10005;

constexpr bool IsShot(u32 kind)
{
    return kind == kShot || kind == kCountedShot;
}
constexpr bool IsTrace(u32 kind)
{
    return kind == kTrace || kind == kOtherTrace;
}
constexpr bool IsOnGround(u32 kind)
{
    return kind == kStep || kind == kNoise;
}
}

class RecordFields;

struct PerceptionRecord
{
    static constexpr f32 kNotCounting = 1e30f;

    u32 mSerial = 0; // unique
    EntityId mEntity = kNoEntity;
    u32 mClass = 0;
    PerceptionOrigin mOrigin = PerceptionOrigin::None;
    u32 mKind = 0;              // SeenKind or StimulusKind
    f32 mAge = 0;               // seconds since it was last confirmed
    f32 mAgeB = 0;              // seconds; the component decides from when on
    f32 mAgeC = 0;              // seconds
    f32 mScore = 0;             // how well it was seen last
    Vector3 mPerceivedPosition; // a point of the body, or of the stimulus
    Vector3 mSourcePosition;    // where the entity stood
    Vector3 mDirection;         // from the agent, unit vector
    f32 mDistance = 0;          // metres
    f32 mCountdown = kNotCounting;
    PerceptionState mState = PerceptionState::Noticed;
    bool mIsPreferred = false;
    EntityId mReporter = kNoEntity; // who reported it; kNoEntity: perceived by itself
    u32 mStimulusSerial = 0;
    EntityId mOriginEntity = kNoEntity; // a turret or a grenade, when the record is about who used it
};

u32 TakePerceptionSerial();

/// For checkpoints. Serials given out later are above those that were read.
void TransferFields(RecordFields &fields, const PerceptionRecord &record);
}
