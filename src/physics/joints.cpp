/*
 * Keeps the joints in a table by id, ties them to bodies and hands them to the islands in each
 * sub-step. Attaching turns a place in the world into a frame and an anchor local to each body,
 * from which the solver later finds both sides again. UpdateJointsForSubStep removes joints marked
 * as broken, links the active ones and marks those that are strained too far. The last functions
 * transfer a joint's settings and sides to or from a record.
 */
#include "physics/joints.h"

#include "core/containers/hash_table.h"
#include "core/streams/record_fields.h"
#include "physics/islands.h"
#include "physics/physics_world.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static HashTable<Joint> sJoints(256);
// Counts up only when a joint is really inserted, and numbers of removed joints aren't used again
// until ClearJointTables.
static JointId sNextId = 0;

/// Wakes both bodies: one of them may have hung in the joint, and has to fall.
static void WakeJointBodies(const Joint &joint)
{
    for (const JointSide &side : joint.mSides)
    {
        if (PhysicsBody *body = FindPhysicsBodyById(side.mBody))
        {
            WakePhysicsBody(*body);
        }
    }
}

// The id must hold kNoJoint or a joint's id beforehand, as the joint it names is removed first. It
// ends as kNoJoint if the insertion fails.
void AssignJointId(JointId &id, JointKind kind)
{
    RemoveJoint(id);
    id = sJoints.InsertHashEntry(u32(sNextId), {.mKind = kind}) ? sNextId++ : kNoJoint;
}

Joint *FindJoint(JointId id)
{
    return sJoints.FindHashEntry(u32(id));
}

bool RemoveJoint(JointId &id)
{
    // The bodies are woken first, while the joint still tells which they are.
    if (const Joint *joint = FindJoint(id))
    {
        WakeJointBodies(*joint);
    }
    return sJoints.RemoveHashEntry(u32(std::exchange(id, kNoJoint)));
}

void ClearJointTables()
{
    sJoints.DestroyHashTable();
    sNextId = 0;
}

u32 GetJointCount()
{
    return sJoints.GetCount();
}

static JointSide GetBodyLocalFrame(const Vector3 &position, const AxisRows &axes, BodyId id)
{
    const PhysicsBody *body = FindPhysicsBodyById(id);
    // Without a body the side stays in world space, which is how the solver reads it. With an
    // unturned body at (10, 0, 0), a joint at (12, 0, 0) gets the anchor (2, 0, 0).
    if (!body)
    {
        return {axes, position, id};
    }
    const auto getAxis = [&](u32 i) { return ToLocal(body->mRotation, axes.mAxes[i]); };
    return {TransposeMatrix3ToRows(MatrixFromAxes(getAxis(0), getAxis(1), getAxis(2))),
            ToLocal(body->mRotation, position - body->mPosition),
            id};
}

void AttachJointAtTransform(Joint &joint, const Vector3 &position, const AxisRows &axes, BodyId first, BodyId second)
{
    // The old bodies must be woken before the sides are overwritten, as AttachJoint will find only
    // the new ones there.
    WakeJointBodies(joint);
    second = joint.mKind == JointKind::TwoBody ? second : kNoBody;
    joint.mSides[0] = GetBodyLocalFrame(position, axes, first);
    joint.mSides[1] = GetBodyLocalFrame(position, axes, second);
    // Both sides are complete now, so AttachJoint mustn't derive the first from the second.
    joint.mLacksBodyFrame = false;
    AttachJoint(joint, first, second);
}

void AttachJoint(Joint &joint, BodyId first, BodyId second)
{
    WakeJointBodies(joint);
    const bool hasTwo = joint.mKind == JointKind::TwoBody;
    joint.ForgetImpulses();
    joint.mSides[0].mBody = first;
    joint.mSides[1].mBody = hasTwo ? second : kNoBody;
    // A joint that lacks a body, or would tie one to itself, stays in the table but is passed over
    // in each sub-step.
    joint.mIsActive = FindPhysicsBodyById(first) && (!hasTwo || (second != first && FindPhysicsBodyById(second)));
    // The flag is cleared only once the body exists, since its frame is worked out from where the
    // body is at that moment. The target on the second side is in world space and becomes the
    // first side's frame.
    if (joint.mIsActive && std::exchange(joint.mLacksBodyFrame, false))
    {
        joint.mSides[0] = GetBodyLocalFrame(joint.mSides[1].mAnchor, joint.mSides[1].mFrame, first);
    }
    WakeJointBodies(joint);
}

// In each step.

static Vector3 GetAnchorVelocity(const PhysicsBody *body, const JointSide &side)
{
    return body ? BodyPointVelocity(*body, ToWorld(body->mRotation, side.mAnchor)) : Vector3();
}

static void CheckJointBreak(Joint &joint, const PhysicsBody &a, const PhysicsBody *b)
{
    if (!(joint.mOptions & JointBreaks))
    {
        return;
    }
    // Strain is the speed at which the anchors part or slide past each other, not their distance.
    const Vector3 velocity = GetAnchorVelocity(b, joint.mSides[1]) - GetAnchorVelocity(&a, joint.mSides[0]);
    const bool isStrained = Length3(velocity) > joint.mBreakSpeed * kPhysicsStep;
    if (joint.mOptions & JointWearsOut)
    {
        // With a break speed of 2 and a strength of 5, strained steps leave 3, 1 and 0, and the
        // third breaks the joint. Stopping at 0 makes the exact comparison below work.
        joint.mStrength = std::max(joint.mStrength - (isStrained ? joint.mBreakSpeed : 0), 0.0f);
    }
    joint.mIsBroken = joint.mOptions & JointWearsOut ? joint.mStrength == 0 : isStrained;
}

static bool MayPull(const PhysicsBody &body)
{
    return body.mKind != BodyKind::Fixed && !body.Has(BodyAsleep) &&
           !(body.mKind == BodyKind::FrameMoved && body.Has(BodyStill));
}

static void UpdateJoint(Joint &joint, IslandSet &islands)
{
    PhysicsBody *a = FindPhysicsBodyById(joint.mSides[0].mBody), *b = FindPhysicsBodyById(joint.mSides[1].mBody);
    if (!a || (!b && joint.mKind == JointKind::TwoBody))
    {
        // This makes the joint inactive and wakes the body that is left.
        return AttachJoint(joint, kNoBody, kNoBody);
    }
    if (!a->TakesPart() || (b && !b->TakesPart()))
    {
        return;
    }
    // Nothing here can set the other side moving, so the joint wakes nobody and isn't tested for
    // breaking.
    if (!MayPull(*a) && !(b && MayPull(*b)))
    {
        joint.ForgetImpulses(); // so have the contacts that bore what hangs there
        return islands.LinkSleepingJoint({a, b, &joint});
    }
    // The islands keep a pointer to the joint, so one that breaks below is only marked, and goes
    // in the next sub-step.
    islands.LinkJointToIsland({a, b, &joint});
    if (b && a->mKind == BodyKind::Free && b->mKind == BodyKind::Free)
    {
        // They must fall asleep in the same step, or each would wake the other for ever.
        a->mStillTime = b->mStillTime = std::min(a->mStillTime, b->mStillTime);
    }
    CheckJointBreak(joint, *a, b);
}

void UpdateJointsForSubStep(IslandSet &islands)
{
    for (auto &entry : sJoints)
    {
        if (entry.mValue.mIsBroken)
        {
            JointId id = JointId(entry.mKey);
            RemoveJoint(id);
        }
        else if (entry.mValue.mIsActive)
        {
            UpdateJoint(entry.mValue, islands);
        }
    }
}

// The stored form: a head of ten words, a version, then each side behind a word that is 0 when the side follows. The
// target of a one-body joint has no such word, and its anchor comes first.

static constexpr f32 Joint::*kHeadValues[] = {&Joint::mBreakSpeed, // stands there twice, and the second counts
                                              &Joint::mStrength,
                                              &Joint::mBreakSpeed,
                                              &Joint::mReserved,
                                              &Joint::mSlack,
                                              &Joint::mFirstSwingLimit,
                                              &Joint::mSecondSwingLimit,
                                              &Joint::mTwistLimit};

void TransferFields(RecordFields &fields, const AxisRows &frame)
{
    for (const Vector4 &axis : frame.mAxes)
    {
        fields(axis.x, axis.y, axis.z);
    }
}

/// Returns false if the side is left out.
static bool TransferSide(RecordFields &fields, const JointSide &side, bool isLeftOut)
{
    // From here on the record's word decides, not what the caller passed.
    isLeftOut = fields.Value(u32(isLeftOut)) != 0;
    fields.If(!isLeftOut, side.mFrame, side.mAnchor);
    return !isLeftOut;
}

// The joint's kind isn't in the record but decides its layout, so it must be set before. Bodies
// aren't in it either: AttachJoint has to name them after loading.
void TransferFields(RecordFields &fields, const Joint &joint)
{
    fields.Unused(4); // the version of the head: there is only one
    for (f32 Joint::*value : kHeadValues)
    {
        fields(joint.*value);
    }
    fields(joint.mOptions);
    // Sides are transferred for version 0 alone.
    if (fields.Value(0u) != 0)
    {
        return;
    }
    const bool hasFirstSide = TransferSide(fields, joint.mSides[0], joint.mLacksBodyFrame);
    if (joint.mKind == JointKind::TwoBody)
    {
        TransferSide(fields, joint.mSides[1], false);
        return;
    }
    // Remembered so that AttachJoint can build the missing side from the target.
    fields.Set(joint.mLacksBodyFrame, !hasFirstSide);
    fields(joint.mSides[1].mAnchor, joint.mSides[1].mFrame);
}
}
