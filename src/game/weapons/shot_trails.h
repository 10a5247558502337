#pragma once

// Tracers: a glowing trail that follows the path of a bullet, at the bullet's speed. The path is known as soon as the
// bullet is fired, so its trail only shows it.
//
// Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
/// Payload of MessageId::ShotTrail. The layout can't change.
struct ShotTrailRecord
{
    static constexpr u32 kMostPoints = 20;

    u32 mPointCount = 0;
    u32 mSplit = 0; // index of the last ricochet; the point count: none
    Vector3 mDirection;
    NameHash mEffects[2] = {}; // for the path up to there, and for the rest; 0: the same
    f32 mSpeed = 0;            // metres a second
    Vector3 mPoints[kMostPoints];
};
static_assert(sizeof(ShotTrailRecord) == 272);

/// Returns false if the payload is damaged.
[[nodiscard]] bool ReadShotTrail(const struct EntityMessage &message, ShotTrailRecord &outShot);
/// Does nothing without an effect, or if the player has turned tracers off.
void StartShotTrail(const ShotTrailRecord &shot);

/// Starts the trail on this machine and on the others of a network game.
void TellShotTrail(const ShotTrailRecord &shot, EntityId shooter);

u32 GetShotTrailCount();

/// An update task of a level, after the shots.
void UpdateShotTrails();
/// Call it when a level begins or ends.
void ClearShotTrails();
/// Start-up: lets trails from other machines be shown.
void StartShotTrails();
}
