#pragma once

// How a skeleton falls: which of its bones have a body, and how those hang together. Definitions come in "RAGD" chunks,
// belong to their load set, and are found by name.
//
// The data builder makes one for each skeleton, from as few parts as will do (a person has about 15):
//
//     RagdollDefinition person;
//     MakeRagdollDefinition(person, "Person", bones, parts);
//     WriteRagdollChunk(stream, person);
//
// `bones` is the whole skeleton in the model's own space, as it is stored: parents stand before their children. What
// each part needs stands at RagdollPart.

#include "core/containers/dynamic_array.h"
#include "core/containers/dynamic_string.h"
#include "core/maths/matrix.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// No bone, no body.
inline constexpr u32 kNoRagdollIndex = 0x7fffffff;

/// One for each bone of the skeleton, in its order.
struct RagdollBone
{
    AxisRows mRotation; // in the stored pose, in the model's space
    Vector3 mPosition;
    u32 mBody = kNoRagdollIndex;   // that takes the bone along
    u32 mParent = kNoRagdollIndex; // the bone it hangs on, which stands before it
};

struct RagdollBodyDef
{
    bool IsSphere() const { return mShapeKind == 0; }
    f32 GetRadius() const { return mHalfExtents.x; }

    AxisRows mRotation;   // as seen from its bone; a capsule lies along the third axis
    Vector3 mCentre;      // as seen from its bone
    Vector3 mHalfExtents; // x is the radius, z half the length of a capsule with its round ends
    Vector3 mInverseInertia;
    u32 mBone = kNoRagdollIndex; // it stands where this one stands
    u32 mShapeKind = 1;          // 0 a sphere, else a capsule
    f32 mInverseMass = 1;
    f32 mDamping = 0.008f; // the part of its speed that it loses in each step
};

/// The frames are as seen from the bodies: the third axis is the main one, which swings, and twists about itself.
struct RagdollJointDef
{
    AxisRows mUnusedFrames[2]; // only stored
    AxisRows mFrames[2];       // they lie on each other in the middle of what the joint allows
    Vector3 mAnchors[2];       // from the bodies' centres
    u32 mBodies[2] = {kNoRagdollIndex, kNoRagdollIndex};
    u32 mBone = kNoRagdollIndex; // that begins at the joint; only stored
    f32 mFirstSwingLimit = 0;    // towards the first frame's second axis, radians to either side
    f32 mSecondSwingLimit = 0;   // and towards its first
    f32 mTwistLimit = 0;
    bool mHasLimits = true;
};

struct RagdollDefinition
{
    DynamicString mName;
    DynamicArray<RagdollBone> mBones;
    DynamicArray<RagdollBodyDef> mBodies;
    DynamicArray<RagdollJointDef> mJoints;
};

/// A bone as the skeleton is stored, in the model's space.
struct RagdollSkeletonBone
{
    Vector3 mPosition;
    Matrix3 mOrientation;
    u32 mParent = kNoRagdollIndex;
};

/// A piece of the body that stays in shape: a ball, or a capsule along a limb. Measured on the stored skeleton, in
/// metres, kilograms and radians.
struct RagdollPart
{
    u32 mBone = 0;                 // goes with it, and so do the bones that hang on this one and have no part
    u32 mParent = kNoRagdollIndex; // the part that it hangs on, which stands before it: the joint is where the bone
                                   // begins. Only the first part has none: the hips
    Vector3 mStart, mEnd;          // the tips of the capsule. Less than two radii apart it is a ball in the middle
    f32 mRadius = 0.05f;
    f32 mMass = 1;

    // How far the joint lets it turn away from the stored pose.
    Vector3 mHinge{1, 0, 0}; // across the limb: what it bends about
    f32 mLeastBend = -0.5f;  // about the hinge, counter-clockwise as seen from its tip
    f32 mMostBend = 0.5f;    // both less than 75 degrees from their middle
    f32 mSideways = 0.3f;    // across the bend, to either side
    f32 mTwist = 0.3f;       // about the limb itself, to either side
};

/// False, with a reason on the console, when bones or parts name what doesn't stand before them, when a part has no
/// size or mass, and without memory.
bool MakeRagdollDefinition(RagdollDefinition &outDefinition, const char *name, Span<const RagdollSkeletonBone> bones,
                           Span<const RagdollPart> parts);

void WriteRagdollChunk(Stream &stream, const RagdollDefinition &definition);
/// Loader thread. A name that is there already stays as it is.
bool ReadRagdollChunk(const ChunkHeader &header, Stream &stream);

/// By the hash of its name. Null when there is none. Main thread, which may keep it until it unloads a load set.
const RagdollDefinition *FindRagdollDefinition(NameHash name);

/// Start-up: chunks are read from here on. Shut-down: all definitions go.
void StartRagdollDefinitions();
void ClearRagdollDefinitions();
}
