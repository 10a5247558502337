#pragma once

// How a skeleton falls: which of its bones have a body, and how those are joined. Definitions come in "RAGD" chunks,
// belong to their load set, and are found by name.
//
// The data builder makes one for each skeleton, from as few parts as will do (a person has about 15):
//
//     RagdollDefinition person;
//     MakeRagdollDefinition(person, "Person", bones, parts);
//     WriteRagdollChunk(stream, person);
//
// `bones` is the whole skeleton in the model's own space, as it is stored: parents come before their children.
// RagdollPart describes what each part needs.

#include "core/containers/dynamic_array.h"
#include "core/containers/dynamic_string.h"
#include "core/maths/matrix.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// Stands for no bone or no body.
inline constexpr u32 kNoRagdollIndex = 0x7fffffff;

/// One for each bone of the skeleton, in its order.
struct RagdollBone
{
    AxisRows mRotation; // in the stored pose, in the model's space
    Vector3 mPosition;
    u32 mBody = kNoRagdollIndex;   // the body that moves the bone
    u32 mParent = kNoRagdollIndex; // its parent bone, which comes before it
};

struct RagdollBodyDef
{
    bool IsSphere() const { return mShapeKind == 0; }
    f32 GetRadius() const { return mHalfExtents.x; }

    AxisRows mRotation;   // relative to its bone; a capsule lies along the third axis
    Vector3 mCentre;      // relative to its bone
    Vector3 mHalfExtents; // x is the radius, z half the length of a capsule with its round ends
    Vector3 mInverseInertia;
    u32 mBone = kNoRagdollIndex; // the bone that it is placed by
    u32 mShapeKind = 1;          // 0 a sphere, else a capsule
    f32 mInverseMass = 1;
    f32 mDamping = 0.008f; // the part of its speed that it loses in each step
};

/// The frames are relative to the bodies: the third axis is the main one, which swings, and twists about itself.
struct RagdollJointDef
{
    AxisRows mUnusedFrames[2]; // only stored
    AxisRows mFrames[2];       // they coincide in the middle of the joint's range
    Vector3 mAnchors[2];       // from the bodies' centres
    u32 mBodies[2] = {kNoRagdollIndex, kNoRagdollIndex};
    u32 mBone = kNoRagdollIndex; // the bone that begins at the joint; only stored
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
    u32 mBone = 0;                 // the bone that it moves, with all child bones that have no part
    u32 mParent = kNoRagdollIndex; // the part that it hangs on, which comes before it: the joint is where the bone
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

/// Returns false, with a reason on the console, if a bone or part refers to one that doesn't come before it, if a part
/// has no size or mass, or if out of memory.
bool MakeRagdollDefinition(RagdollDefinition &outDefinition, const char *name, Span<const RagdollSkeletonBone> bones,
                           Span<const RagdollPart> parts);

void WriteRagdollChunk(Stream &stream, const RagdollDefinition &definition);
/// Loader thread. Skips a definition whose name already exists.
bool ReadRagdollChunk(const ChunkHeader &header, Stream &stream);

/// Finds a definition by the hash of its name. Returns null if there is none. Main thread, which may keep it until it
/// unloads a load set.
const RagdollDefinition *FindRagdollDefinition(NameHash name);

/// Start-up step, from which chunks can be read, and shut-down step, which frees all definitions.
void StartRagdollDefinitions();
void ClearRagdollDefinitions();
}
