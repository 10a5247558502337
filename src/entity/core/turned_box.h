#pragma once

#include "core/maths/bounds.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
class RecordFields;

/// A box from level data, rotated about its own centre.
struct TurnedBox
{
    Bounds mBounds;
    Quaternion mRotation;
};

inline constexpr u32 kStoredBoxSize = 40;

/// Stored as minimum corner, maximum corner and rotation.
void TransferFields(RecordFields &fields, const TurnedBox &box);
}
