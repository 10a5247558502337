#pragma once

// Tracers: a glowing trail that goes where a bullet went, as fast as that. The way of a bullet is known as soon as it
// is fired, so its trail only shows it.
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
    u32 mSplit = 0; // where it glanced off last; the point count: nowhere
    Vector3 mDirection;
    NameHash mEffects[2] = {}; // of the way up to there, and of the rest; 0: the same
    f32 mSpeed = 0;            // metres a second
    Vector3 mPoints[kMostPoints];
};
static_assert(sizeof(ShotTrailRecord) == 272);

/// Nothing without an effect, and when the player doesn't want to see them.
void StartShotTrail(const ShotTrailRecord &shot);

/// On this machine, and told to the others of a network game.
void TellShotTrail(const ShotTrailRecord &shot, EntityId shooter);

u32 GetShotTrailCount();

/// An update task of a level, after the shots.
void UpdateShotTrails();
/// When a level begins or ends.
void ClearShotTrails();
/// Start-up: shows what other machines tell.
void StartShotTrails();
}
