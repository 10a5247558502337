#pragma once

// The skeleton shared by all characters. The game knows its bone numbers (hits, aiming, attachments). Bones have no
// rotation in the bind pose, so tracks store rotations relative to it, and a mirrored clip only changes signs.
//
// The character stands on the ground at (0, 0, 0) and looks along +z; left is -x.

#include "core/maths/vector.h"

namespace Kovra
{
/// Bones of the left side. GetMirroredBone returns those of the right side.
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
    kHold = 21, // carries what is in the hand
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
    kGrip = 61,    // left only: the right hand's place on a weapon held with both hands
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
    Vector3 mEnds[kPeopleBones];   // where the bone's flesh ends
    bool mHoldsPistol = false;     // in both hands, wherever a stance has a rifle

    Vector3 GetOffset(u32 bone) const; ///< From its parent.
};

const BodyPlan &GetBodyPlan(Build build);

/// Converts a place on the body: metres to the right, up and forward.
constexpr Vector3 Measure(f32 right, f32 up, f32 forward)
{
    return {right, -up, forward};
}
}
