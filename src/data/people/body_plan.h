#pragma once

// The skeleton that all people share: bones whose numbers the game knows (hits, aiming, attachments). Bones have no
// turn of their own in the bind pose, so a track says how far a bone is turned away from it, and a mirrored clip only
// changes signs.
//
// The person stands on the ground at (0, 0, 0) and looks along +z; left is -x.

#include "core/maths/vector.h"

namespace Kovra
{
/// Of the left side; the right side's bones are found by GetMirroredBone.
enum Bone : u32
{
    kRootBone,
    kHips,
    kBelly,
    kRibs,
    kChest,
    kCollar,
    kUpperArm,
    kForearm,
    kPalm,
    kNeck,
    kHead,
    kThigh = 15,
    kShin,
    kFoot,
    kHold = 21, // what the hand carries
    kForearmTwist1 = 23,
    kForearmTwist2,
    kUpperArmTwist,
    kJaw,
    kPack = 30,
    kCape,
    kGear,
    kCoatFront = 33,
    kCoatFrontLow = 35,
    kCoatBack = 37,
    kCoatBackSide = 38,
    kFingers = 40, // thumb first, two bones each
    kLoose = 50,   // left only: a magazine in the hand
    kGrip = 61,    // left only: where the right hand has the weapon that both hold
    kToe = 62,
    kEye = 64,
    kLid = 66, // the upper one
    kPeopleBones = 68,
};

u32 GetMirroredBone(u32 bone);
i32 GetParentBone(u32 bone); ///< -1 for the root.
const char *GetBoneName(u32 bone);

enum class Build : u8
{
    Soldier,
    Undead,
    Heavy,
};

struct BodyPlan
{
    Vector3 mJoints[kPeopleBones]; // in the bind pose
    Vector3 mEnds[kPeopleBones];   // as far as the bone's flesh reaches
    bool mHoldsPistol = false;     // in both hands, wherever a stance has a rifle

    Vector3 GetOffset(u32 bone) const; ///< From its parent.
};

const BodyPlan &GetBodyPlan(Build build);

/// A place as people are measured: metres to the right, up and forward.
constexpr Vector3 Measure(f32 right, f32 up, f32 forward)
{
    return {right, -up, forward};
}
}
