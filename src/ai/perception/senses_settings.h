#pragma once

// How well a character sees, hears and remembers, from the blueprints that his own names for each degree of alertness.

#include "core/containers/dynamic_array.h"
#include "core/maths/vector.h"

namespace Kovra
{
struct Blueprint;

/// Attributes of a character's blueprint.
namespace SenseAttribute
{
// Names of the blueprints for his eyes, ears and touch, by alertness.
inline constexpr NameHash kEyes[] = {0xCDB1A9A7, 0xA847B0DD, 0xCFFD63DC, 0xE4B09184};
inline constexpr NameHash kEars[] = {0xAFB280A7, 0xE80379DD, 0x1A47FADC, 0x246C5A84};
inline constexpr NameHash kTouch[] = {0x8E7D9032, 0x98693A72, 0xEF177127, 0xD4D21B19};
inline constexpr NameHash kIgnoresBodies = 0x4E583FF6; // default: false
inline constexpr NameHash kShareDelay = 0x1D7D63E7;    // seconds until his squad knows too; default: 3

// Attribute of his eyes, ears and touch: seconds until members of a squad forget. Others never do.
inline constexpr NameHash kForgetTime = 0x1003D031;

// Attributes of his eyes: the score from which he notices somebody, and the seconds of doubt; factors for targets that
// stand, crouch or lie.
inline constexpr NameHash kThreshold = 0xCA199AC0, kDoubtLimit = 0x2666301A;
inline constexpr NameHash kStanding = 0xAAAE3428, kCrouched = 0xDB14F3B5, kProne = 0x1AC93EC8;

// Attributes of his ears: metres.
inline constexpr NameHash kHearsSteps = 0x4795F9CB, kHearsRunning = 0x715D7E9F, kHearsShots = 0xA476A3C5;
inline constexpr NameHash kHearsGrenades = 0xF8B6A098;
inline constexpr NameHash kHearsImpacts = 0xD3F6A0C8, kHearsOtherImpacts = 0x1B1BE8D5; // by the weapon's class
}

/// Seconds after which a sighting is too old to tell the squad.
inline constexpr f32 kOldNews = 240;

/// A part of the field of view. Cones lie within each other, and their scores add up.
struct VisionCone
{
    /// direction: in view space.
    bool Contains(const Vector3 &direction) const;
    /// Returns 0 from mRange on.
    f32 GetScore(f32 distance) const;

    f32 mRange = 0; // metres
    f32 mSideTangent = 0, mUpTangent = 0, mDownTangent = 0;
    f32 mNearScore = 0, mFarScore = 0;
};

/// Reads the attributes "Cone.00.Range" and so on, up to the first missing number.
void ReadVisionCones(const Blueprint *eyes, DynamicArray<VisionCone> &outCones);

struct SensesSettings
{
    /// alertness: 0 to 3.
    void Read(const Blueprint *character, u32 alertness);
    f32 GetHearingRange(u32 stimulusKind) const;

    DynamicArray<VisionCone> mCones;

    f32 mThreshold = 100; // score from which it notices somebody
    f32 mDoubtLimit = 20; // at which the countdown starts
    f32 mCloseRange = 2;  // metres within which it doesn't lose the one it fights
    f32 mMovingBonus = 0; // added to the score of whoever moves
    f32 mInStance = 0;    // factors of the score: in cover, or by posture
    f32 mCrouched = 0;
    f32 mProne = 0;
    f32 mStanding = 0;

    f32 mHearing[8] = {}; // metres, by kind

    // Seconds after which it forgets what it has seen, heard and touched.
    f32 mForgetsSeen = 1e30f, mForgetsHeard = 30, mForgetsTouched = 240;
    f32 mShareDelay = 3; // seconds until its squad knows too
    bool mIgnoresBodies = false;
};
}
