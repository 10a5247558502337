#pragma once

// How well a character shoots. It always aims at somebody; chance decides for each shot whether it may hit.

#include "ai/characters/near_misses.h"

namespace Kovra
{
class CharacterAiController;
struct Blueprint;

/// Attributes of the blueprint that a character names with ActorAttribute::kAiWeaponBlueprint.
namespace AimAttribute
{
inline constexpr NameHash kHitChance = 0xE1C21328;                       // per cent
inline constexpr NameHash kCurve = 0x6E490E33, kCurveRange = 0xB7943AF7; // its factor, and metres where that ends
inline constexpr NameHash kWarning = 0x1C4938AB;                         // seconds
inline constexpr NameHash kFirstRange = 0xBAF73013; // metres: nobody farther is hit before his first nearer shot
}

struct Marksmanship
{
    void Read(const Blueprint &character);
    /// Applies a changed difficulty. Keeps what mFirstShots has counted down.
    void FollowRules(const Blueprint &character);
    /// Returns the shortest and the longest pause between two bursts, in seconds.
    Vector2 GetBurstPause(bool isMountedGun, f32 distance) const;
    /// Decides by chance whether a shot may hit. The first shots at a distant target always miss.
    bool MayHit(f32 distance);

    i32 mFirstShots = 3;   // that miss at long distance; 0 after the first near shot
    f32 mFirstRange = 30;  // metres
    f32 mHitChance = 50;   // per cent, before the distance counts
    NameHash mCurve = 0;   // its factor over the distance; 0: none
    f32 mCurveRange = 250; // metres, where it ends
    f32 mWarning = 0;      // seconds from the glint of his scope to the shot
    bool mAlwaysMisses = false;
    EntityId mMark = kNoEntity; // something to shoot at in place of his target
    NearMisses mNearMisses;
    Vector2 mClearCone{0.14f, 0.14f}; // sines, to the side and up, within which no friend may stand
    struct Pause
    {
        Vector2 mUsual{1, 2}; // seconds
        NameHash mCurve = 0;  // replaces mUsual by pairs over the distance; 0: none
        f32 mRange = 100;     // metres, where it ends
    };
    Pause mPause, mMountedPause;

    // At a sniper point.
    void DrawShotsBeforeMove();
    bool mTakesItsTime = false; // he is at one
    f32 mRecovery = 4;          // seconds after each shot
    f32 mHoldTime = 6;          // seconds for which he shoots at a target that has gone out of sight
    f32 mSteepCosine = 0.94f;   // of the steepest angle at which he lies down to shoot
    i32 mShotsBeforeMove = 4;   // left until he changes position
    i32 mFewestShots = 3, mMostShots = 5;
};

/// Returns the direction of a shot from `origin`: at his target, or just past it.
Vector3 ComputeAimDirection(CharacterAiController &controller, const Vector3 &origin);
}
