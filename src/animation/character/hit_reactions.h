#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// Of the body, as the keys of clips name them.
enum class BodyRegion
{
    None,
    Torso,
    Head,
    Legs,
    Arms,
};
/// zone: the bone that was hit.
BodyRegion GetHitRegion(u32 zone);
/// "" for none.
const char *GetHitRegionName(BodyRegion region);

/// A hit, as far as it is seen.
struct CharacterHit
{
    u32 mZone = 4;      // the bone; the chest
    Vector3 mDirection; // in which it went, in the world
    f32 mWeight = 1;    // of the weapon that it came from
    f32 mHealthBefore = 0;
    bool mIsExplosive = false;
    bool mIsCharge = false;      // of shot, from near: it takes him off his feet
    bool mIsStrong = false;      // the whole upper body takes it
    bool mIsLow = false;         // at the hips: the trunk bends against it
    bool mShowsReaction = false; // also on those who react only now and then
    bool mThrowsOver = false;    // the damage wants a ragdoll
    bool mIsOwnFault = false;    // a fall
};

/// Between levels: those who die next may do so as the last ones did.
void ForgetLastDeaths();

/// What the character is to do about it.
enum class HitOutcome
{
    Nothing,
    Flinches,  // a clip plays
    Dies,      // a clip plays, and HasDied tells when it is over
    Collapses, // ragdoll
    IsThrown,  // ragdoll, pushed by the hit
};
}
