#pragma once

#include "core/types.h"

namespace Kovra
{
/// Names a body of the physics world. A number isn't used again before a very long time.
using BodyId = i32;
inline constexpr BodyId kNoBody = -1;

/// What moves a body. As in data files.
enum class BodyKind : u32
{
    Fixed,      // nothing
    FrameMoved, // its owner's velocity, once a frame: characters, vehicles
    Free,       // forces
    OwnerMoved, // its owner sets its place: lifts. The other bodies yield
};
}
