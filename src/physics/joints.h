#pragma once

// Joints hold a point of a body to one of the world, or to one of another body, and may limit how far it swings and
// twists. The physics world keeps them; their owners keep ids:
//
//     AssignJointId(mJoint, JointKind::TwoBody);
//     if (Joint *joint = FindJoint(mJoint))
//     {
//         joint->mOptions = JointLimitsTwist; ...
//         AttachJointAtTransform(*joint, hinge, axes, door, frame);
//     }
//     ...
//     RemoveJoint(mJoint);
//
// A broken joint is removed automatically. A joint that loses a body lets go of the other, and can be attached again.
// Joined bodies still collide, unless SetPhysicsBodyLink says otherwise. Main thread, between the steps of the world.

#include "core/maths/matrix.h"
#include "physics/body_id.h"

namespace Kovra
{
class IslandSet;
class RecordFields;

using JointId = i32;
inline constexpr JointId kNoJoint = -1;

enum class JointKind : u8
{
    OneBody,
    TwoBody,
};

/// As in data files.
enum JointOption : u32
{
    JointBreaks = 0x1,
    JointLimitsFirstSwing = 0x2,  // of the main axis towards the frame's second axis
    JointLimitsSecondSwing = 0x4, // and towards its first
    JointLimitsTwist = 0x8,       // about the main axis
    JointSwingsInCone = 0x10,     // both swings together, unless one limit is twice the other or more
    JointWearsOut = 0x20,         // it breaks when its strength is used up
};

/// In the axes of the body and relative to its centre; in world space without a body.
struct JointSide
{
    AxisRows mFrame; // the third is the main axis
    Vector3 mAnchor;
    BodyId mBody = kNoBody;
};

struct Joint
{
    void ForgetImpulses() { mImpulse = mLimitImpulses[0] = mLimitImpulses[1] = mLimitImpulses[2] = {}; }

    f32 mStrength = 0;    // each step beyond the break speed reduces it by that
    f32 mBreakSpeed = 20; // between the anchors, metres per second
    f32 mReserved = 0;    // only stored
    f32 mSlack = 0.001f;  // metres that the anchors may be apart
    f32 mFirstSwingLimit = kPi, mSecondSwingLimit = kPi, mTwistLimit = kPi;
    u32 mOptions = 0; // JointOption

    JointKind mKind = JointKind::OneBody;
    bool mIsActive = false;
    bool mIsBroken = false;
    bool mLacksBodyFrame = false; // it was stored without its first side, which follows from the second
    JointSide mSides[2];          // the second of a one-body joint is its target in the world

    /// Its impulses in the last step: on the first side, and to turn that back from each limit. The next step will need
    /// about as much again, so the solver starts from there. If it started from zero, its iterations would end before
    /// the weight of a chain has reached its hook.
    Vector3 mImpulse;
    Vector3 mLimitImpulses[3];
    f32 mStiffness = 0; // the fraction of the bodies' relative spin that it takes in each step
};

/// Replaces the id's joint, if there is one, by a new one with the defaults. The id becomes kNoJoint if out of memory.
void AssignJointId(JointId &id, JointKind kind);
/// Returns null if there is no such joint any more. Valid until the joint is removed or the world steps.
Joint *FindJoint(JointId id);
/// Removes the joint and sets the id to kNoJoint. Returns false if there was no joint.
bool RemoveJoint(JointId &id);
/// Removes all joints between levels. Restarts the ids.
void ClearJointTables();
u32 GetJointCount();

/// Joins the bodies at their current places, at a point in the world. The joint is active if they exist.
void AttachJointAtTransform(Joint &joint, const Vector3 &position, const AxisRows &axes, BodyId first,
                            BodyId second = kNoBody);
/// Joins the bodies with the anchors and frames that the joint has, as after reading.
void AttachJoint(Joint &joint, BodyId first, BodyId second = kNoBody);

/// Transfers a joint according to its kind, without its bodies and its state.
void TransferFields(RecordFields &fields, const Joint &joint);
/// Nine numbers, axis by axis.
void TransferFields(RecordFields &fields, const AxisRows &frame);

/// For the physics world: removes broken joints, links those with awake bodies to their islands, and tests whether they
/// break.
void UpdateJointsForSubStep(IslandSet &islands);
}
