#pragma once

#include "core/types.h"

namespace Kovra
{
/// Id of a body in the physics world. It isn't reused for a very long time.
using BodyId = i32;
inline constexpr BodyId kNoBody = -1;

/// How a body is moved. As in data files.
enum class BodyKind : u32
{
    Fixed,      // not at all
    FrameMoved, // by its owner's velocity, once a frame: characters, vehicles
    Free,       // by forces
    OwnerMoved, // by its owner, which sets its place: lifts. Other bodies yield
};
}
