#pragma once

// Airlocks hold players back: one that is sealed lets nobody in, any other lets nobody out on its closed side. The
// player walks along that side, or back from it.

#include "core/maths/matrix.h"
#include "core/types.h"

namespace Kovra
{
/// What an airlock doesn't let the player through, in this frame.
struct AirlockBlock
{
    bool mIsBlocked = false;
    Vector3 mNormal; // level; he may not go against it
};
extern AirlockBlock gAirlockBlock;

/// Seconds that he has been in one whose other players are missing: "DV2.HUD.TimeInLockedAirlock".
extern f32 gTimeInLockedAirlock;

void ClearAirlockBlock();

/// Nothing that he does brings him through an airlock's closed side.
bool IsCutOffByAirlock(const Vector3 &from, const Vector3 &to);

/// Each frame, with what the player asks for: x to the right, z ahead, as he looks (aim). It may be turned, and the
/// sprint be taken. Returns the highest speed class that is left to him.
i32 ApplyAirlockConstraint(const Vector3 &position, const Matrix3 &aim, Vector3 &stick, bool &sprints);
}
