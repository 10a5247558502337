#pragma once

#include "core/maths/bounds.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
class Stream;

/// A box of a level's data, turned about its own centre.
struct TurnedBox
{
    Bounds mBounds;
    Quaternion mRotation;
};

inline constexpr u32 kStoredBoxSize = 40;

// As its lowest and highest corner and the rotation.
TurnedBox ReadTurnedBox(Stream &stream);
void WriteTurnedBox(Stream &stream, const TurnedBox &box);
}
