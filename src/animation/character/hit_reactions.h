#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// Regions of the body, as in the keys of clips.
enum class BodyRegion
{
    None,
    Torso,
    Head,
    Legs,
    Arms,
};
/// zone: index of the bone that was hit.
BodyRegion GetHitRegion(u32 zone);
/// Returns "" for None.
const char *GetHitRegionName(BodyRegion region);

/// The properties of a hit that its animation depends on.
struct CharacterHit
{
    u32 mZone = 4;      // index of the bone; default: the chest
    Vector3 mDirection; // direction of travel, in the world
    f32 mWeight = 1;    // of the weapon
    f32 mHealthBefore = 0;
    bool mIsExplosive = false;
    bool mIsCharge = false;      // buckshot at close range: knocks the character off its feet
    bool mIsStrong = false;      // moves the whole upper body
    bool mIsLow = false;         // at the hips: the trunk bends the other way
    bool mShowsReaction = false; // even for characters that react only now and then
    bool mThrowsOver = false;    // the damage type asks for a ragdoll
    bool mIsOwnFault = false;    // a fall
};

/// Forgets the latest death clips, which aren't repeated in a row. Call it between levels.
void ForgetLastDeaths();

/// How the character must react.
enum class HitOutcome
{
    Nothing,
    Flinches,  // a clip plays
    Dies,      // a clip plays; HasDied tells when it is over
    Collapses, // ragdoll
    IsThrown,  // ragdoll, thrown by the hit
};
}
