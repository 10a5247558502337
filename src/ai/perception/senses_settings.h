#pragma once

// How well somebody sees, hears and remembers, from the blueprints that his own names for each degree of alertness.

#include "core/containers/dynamic_array.h"
#include "core/maths/vector.h"

namespace Kovra
{
struct Blueprint;

/// Of a character's blueprint.
namespace SenseAttribute
{
// They name his eyes, ears and touch, by alertness.
inline constexpr NameHash kEyes[] = {0xCDB1A9A7, 0xA847B0DD, 0xCFFD63DC, 0xE4B09184};
inline constexpr NameHash kEars[] = {0xAFB280A7, 0xE80379DD, 0x1A47FADC, 0x246C5A84};
inline constexpr NameHash kTouch[] = {0x8E7D9032, 0x98693A72, 0xEF177127, 0xD4D21B19};
inline constexpr NameHash kIgnoresBodies = 0x4E583FF6; // false
inline constexpr NameHash kShareDelay = 0x1D7D63E7;    // seconds until its squad knows too: 3

// Of his eyes, ears and touch: seconds, for members of a squad. Others never forget.
inline constexpr NameHash kForgetTime = 0x1003D031;

// Of his eyes: the score from which he notices somebody, and the seconds of doubt; factors for who stands, crouches or
// lies.
inline constexpr NameHash kThreshold = 0xCA199AC0, kDoubtLimit = 0x2666301A;
inline constexpr NameHash kStanding = 0xAAAE3428, kCrouched = 0xDB14F3B5, kProne = 0x1AC93EC8;

// Of his ears: metres.
inline constexpr NameHash kHearsSteps = 0x4795F9CB, kHearsRunning = 0x715D7E9F, kHearsShots = 0xA476A3C5;
inline constexpr NameHash kHearsGrenades = 0xF8B6A098;
inline constexpr NameHash kHearsImpacts = 0xD3F6A0C8, kHearsOtherImpacts = 0x1B1BE8D5; // by the weapon's class
}

/// Seconds: nobody tells his squad of what is older.
inline constexpr f32 kOldNews = 240;

/// A part of what somebody sees. Cones lie within each other, and their scores add up.
struct VisionCone
{
    /// In the space of his view.
    bool Contains(const Vector3 &direction) const;
    /// 0 from its range on.
    f32 GetScore(f32 distance) const;

    f32 mRange = 0; // metres
    f32 mSideTangent = 0, mUpTangent = 0, mDownTangent = 0;
    f32 mNearScore = 0, mFarScore = 0;
};

/// From the attributes "Cone.00.Range" and so on. The list ends where a number is missing.
void ReadVisionCones(const Blueprint *eyes, DynamicArray<VisionCone> &outCones);

struct SensesSettings
{
    /// alertness: 0 to 3.
    void Read(const Blueprint *character, u32 alertness);
    f32 GetHearingRange(u32 stimulusKind) const;

    DynamicArray<VisionCone> mCones;

    f32 mThreshold = 100; // of the score of whom it notices
    f32 mDoubtLimit = 20; // of the countdown
    f32 mCloseRange = 2;  // metres, in which it doesn't lose whom it fights
    f32 mMovingBonus = 0; // of the score, for whoever moves
    f32 mInStance = 0;    // factors of the score, by how he holds himself
    f32 mCrouched = 0;
    f32 mProne = 0;
    f32 mStanding = 0;

    f32 mHearing[8] = {}; // metres, by kind

    // Seconds after which it forgets whom it saw, heard and touched.
    f32 mForgetsSeen = 1e30f, mForgetsHeard = 30, mForgetsTouched = 240;
    f32 mShareDelay = 3; // seconds until its squad knows too
    bool mIgnoresBodies = false;
};
}
