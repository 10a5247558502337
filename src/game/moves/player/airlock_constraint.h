#pragma once

// Airlocks hold players back: one that is sealed lets nobody in, any other lets nobody out on its closed side. The
// player walks along that side, or back from it.

#include "core/maths/matrix.h"
#include "core/types.h"

namespace Kovra
{
/// The side of an airlock that blocks the player, in this frame.
struct AirlockBlock
{
    bool mIsBlocked = false;
    Vector3 mNormal; // level; he may not go against it
};
extern AirlockBlock gAirlockBlock;

/// Seconds for which he has been in an airlock whose other players are missing: "DV2.HUD.TimeInLockedAirlock".
extern f32 gTimeInLockedAirlock;

void ClearAirlockBlock();

/// Returns true if an airlock keeps the player from getting there.
bool IsCutOffByAirlock(const Vector3 &from, const Vector3 &to);

/// Each frame, with the player's stick: x to the right, z ahead, relative to his look (aim). The stick may be turned,
/// and the sprint cancelled. Returns the highest speed class that is left to him.
i32 ApplyAirlockConstraint(const Vector3 &position, const Matrix3 &aim, Vector3 &stick, bool &sprints);
}
