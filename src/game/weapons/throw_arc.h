#pragma once

// Predicts where a throwable flies, for the player's aim and for the AI. Like other bodies it is subject to gravity
// alone.
//
// Main thread.

#include "core/maths/matrix.h"

namespace Kovra
{
class ActorClient;
class Item;
struct ItemDefinition;

/// Returns where a throw begins, near the hand. The path that a player sees while aiming starts there.
Vector3 FindThrowOrigin(const ActorClient &thrower);
/// Returns zero without a definition.
Vector3 ComputeLaunchVelocity(const Vector3 &aim, const ItemDefinition *definition);

struct ThrowArc
{
    static constexpr u32 kFewestPoints = 20, kMostPoints = 40;

    const ItemDefinition *mDefinition = nullptr;
    EntityId mThrower = kNoEntity; // isn't hit
    Vector3 mStart, mVelocity;

    // Found by UpdateThrowArc.
    Vector3 mPoints[kMostPoints];
    u32 mPointCount = 0;
    bool mHasLanded = false; // within the time of the fuse
    Vector3 mLandingPoint, mLandingNormal;
};
void UpdateThrowArc(ThrowArc &arc);
}
