#pragma once

// How well a character shoots. It always aims at somebody; whether the shot may hit is drawn anew for each.

#include "ai/characters/near_misses.h"

namespace Kovra
{
class CharacterAiController;
struct Blueprint;

/// Of the blueprint that a character names with ActorAttribute::kAiWeaponBlueprint.
namespace AimAttribute
{
inline constexpr NameHash kHitChance = 0xE1C21328;                       // per cent
inline constexpr NameHash kCurve = 0x6E490E33, kCurveRange = 0xB7943AF7; // factor of it, and metres where that ends
inline constexpr NameHash kWarning = 0x1C4938AB;                         // seconds
inline constexpr NameHash kFirstRange = 0xBAF73013; // metres: nobody hits who is farther away until he has shot nearer
}

struct Marksmanship
{
    void Read(const Blueprint &character);
    /// The difficulty has changed. What he has got used to stays.
    void FollowRules(const Blueprint &character);
    /// Seconds between two bursts, from and to.
    Vector2 GetBurstPause(bool isMountedGun, f32 distance) const;
    /// Draws. The first shots at whom is far away miss.
    bool MayHit(f32 distance);

    i32 mFirstShots = 3;   // 0: the first near shot has been made
    f32 mFirstRange = 30;  // metres
    f32 mHitChance = 50;   // per cent, before the distance counts
    NameHash mCurve = 0;   // factor of it; 0: none
    f32 mCurveRange = 250; // metres, where it ends
    f32 mWarning = 0;      // seconds from the flash of his telescopic sight to the shot
    bool mAlwaysMisses = false;
    EntityId mMark = kNoEntity; // a thing that he shoots at, whoever he deals with
    NearMisses mNearMisses;
    Vector2 mClearCone{0.14f, 0.14f}; // sines, to the side and up, in which nobody of his own may stand
    struct Pause
    {
        Vector2 mUsual{1, 2}; // seconds
        NameHash mCurve = 0;  // of pairs over the distance, instead of them; 0: none
        f32 mRange = 100;     // metres, where it ends
    };
    Pause mPause, mMountedPause;

    // From a sniper point.
    void DrawShotsBeforeMove();
    bool mTakesItsTime = false; // he is there
    f32 mRecovery = 4;          // seconds after each shot
    f32 mHoldTime = 6;          // seconds for which he shoots at who has gone out of sight
    f32 mSteepCosine = 0.94f;   // from there on he doesn't lie to shoot
    i32 mShotsBeforeMove = 4;   // until he changes his place
    i32 mFewestShots = 3, mMostShots = 5;
};

/// Where a shot from there goes: at whom it deals with, or beside him.
Vector3 ComputeAimDirection(CharacterAiController &controller, const Vector3 &origin);
}
