#pragma once

// The path of a bullet as the shot has recorded it, point by point. Plain data: a bullet camera keeps a copy.

#include "core/maths/vector.h"

namespace Kovra
{
struct BulletPathSegment
{
    enum class Kind : u8
    {
        Start = 1,   // the muzzle
        Surface = 2, // ends the flight
        Passing = 3, // nothing happens there
        Ricochet = 4,
        Entry = 5, // into an entity
        Exit = 6,  // out of the one that it entered before
    };

    Vector3 mPoint;
    Vector3 mNormal; // of what was hit
    Kind mKind = Kind::Passing;
    bool mIsTrigger = false; // worth a bullet camera
    bool mKills = false;
    i32 mBone = -1;
    NameHash mPart = 0;           // of a vehicle
    EntityId mTarget = kNoEntity; // entered or left
    Vector3 mTargetPosition;      // where the target stands at that moment
};

inline constexpr u32 kMostBulletSegments = 20;
}
