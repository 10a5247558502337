// A "RAGD" chunk is the name, then bones, bodies and joints, each behind their count. Frames are nine numbers, axis by
// axis. What later versions have added stands at RagdollVersion; tools left texts behind each record, which are
// skipped.

#include "physics/ragdoll_definition.h"

#include "core/console/print.h"
#include "core/maths/quaternion.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "physics/joints.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/load_set_store.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
enum RagdollVersion : u32
{
    kWithBody = 10,
    kWithLimits = 11,
    kWithFirstFrame = 12,
    kWithSecondFrame = 13,
    kWithMass = 14,
    kWithParents = 15,
    kWithJointTexts = 16, // and those of the bodies
    kWithBoneTexts = 17,  // and one at the end
    kWithLastText = 18,
    kWithDamping = 19,
    kRagdollVersion = 19,
};
}

static LoadSetStore<RagdollDefinition> sDefinitions(64);

// Making one.

static AxisRows RowsFromAxes(const Vector3 &x, const Vector3 &y, const Vector3 &z)
{
    return TransposeMatrix3ToRows(MatrixFromAxes(x, y, z));
}

/// Returns the axes as seen from `frame`.
static AxisRows RowsToLocal(const AxisRows &frame, const AxisRows &rows)
{
    const auto getAxis = [&](u32 i) { return ToLocal(frame, rows.mAxes[i]); };
    return RowsFromAxes(getAxis(0), getAxis(1), getAxis(2));
}

static AxisRows RowsToWorld(const AxisRows &frame, const AxisRows &rows)
{
    const auto getAxis = [&](u32 i) { return ToWorld(frame, rows.mAxes[i]); };
    return RowsFromAxes(getAxis(0), getAxis(1), getAxis(2));
}

static void ComputeRagdollInertia(RagdollBodyDef &body)
{
    constexpr f32 kLeastExtent = 0.01f;
    Vector3 squares;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const f32 extent = std::max(body.mHalfExtents[axis], kLeastExtent);
        squares[axis] = extent * extent;
    }
    for (u32 axis = 0; axis < 3; ++axis)
    {
        body.mInverseInertia[axis] =
            body.mInverseMass *
            (body.IsSphere() ? 2.5f / squares.x : 3 / (squares[(axis + 1) % 3] + squares[(axis + 2) % 3]));
    }
}

/// Sorts by the first body of each joint, so that neighbouring joints follow each other.
static void SortJoints(RagdollDefinition &definition)
{
    const auto getFirst = [](const RagdollJointDef &joint) { return std::min(joint.mBodies[0], joint.mBodies[1]); };
    std::stable_sort(definition.mJoints.begin(),
                     definition.mJoints.end(),
                     [&](const RagdollJointDef &a, const RagdollJointDef &b) { return getFirst(a) < getFirst(b); });
}

static const char *FindFault(Span<const RagdollSkeletonBone> bones, Span<const RagdollPart> parts)
{
    for (u32 i = 0; i < bones.mCount; ++i)
    {
        if (bones[i].mParent != kNoRagdollIndex && bones[i].mParent >= i)
        {
            return "a bone stands before its parent";
        }
    }
    for (u32 i = 0; i < parts.mCount; ++i)
    {
        const RagdollPart &part = parts[i];
        if (part.mBone >= bones.mCount || (i == 0) != (part.mParent == kNoRagdollIndex) || (i && part.mParent >= i))
        {
            return "a part has no bone, or stands before the one it hangs on";
        }
        if (!(part.mRadius > 0) || !(part.mMass > 0) || !(part.mLeastBend <= part.mMostBend))
        {
            return "a part has no size, mass or range";
        }
    }
    return parts.mCount == 0 ? "there are no parts" : nullptr;
}

namespace
{
/// A body of the stored pose in the model's space.
struct PlacedBody
{
    AxisRows mAxes; // the hinge, across it, along the limb
    Vector3 mCentre;
};
}

static PlacedBody PlacePart(const RagdollPart &part, const RagdollSkeletonBone &bone)
{
    const Vector3 centre = (part.mStart + part.mEnd) / 2;
    Vector3 along = part.mEnd - part.mStart;
    along = along == Vector3() ? centre - bone.mPosition : along;
    NormaliseVector3OrUp(along);
    Vector3 hinge = part.mHinge - Dot3(part.mHinge, along) * along;
    constexpr f32 kLeast = 0.01f;
    hinge = Length3(hinge) > kLeast ? Normalised(hinge) : BasisFromAxis(along).GetRight();
    return {RowsFromAxes(hinge, Cross3(along, hinge), along), centre};
}

static RagdollBodyDef MakeBodyDef(const RagdollPart &part, const RagdollSkeletonBone &bone, const PlacedBody &place)
{
    const AxisRows boneAxes = TransposeMatrix3ToRows(bone.mOrientation);
    const f32 halfLength = Length3(part.mEnd - part.mStart) / 2;
    RagdollBodyDef body;
    body.mRotation = RowsToLocal(boneAxes, place.mAxes);
    body.mCentre = ToLocal(boneAxes, place.mCentre - bone.mPosition);
    body.mShapeKind = halfLength > part.mRadius;
    body.mHalfExtents = {part.mRadius, part.mRadius, std::max(halfLength, part.mRadius)};
    body.mBone = part.mBone;
    body.mInverseMass = 1 / part.mMass;
    ComputeRagdollInertia(body);
    return body;
}

static RagdollJointDef MakeJointDef(const RagdollPart &part, const Vector3 &place, const PlacedBody &parent,
                                    const PlacedBody &child)
{
    const f32 middle = (part.mLeastBend + part.mMostBend) / 2;
    const AxisRows turn = QuaternionToRows(QuaternionFromAxisAngle(child.mAxes.mAxes[0], middle));
    RagdollJointDef joint;
    joint.mFrames[0] = RowsToLocal(parent.mAxes, RowsToWorld(turn, child.mAxes));
    joint.mAnchors[0] = ToLocal(parent.mAxes, place - parent.mCentre);
    joint.mAnchors[1] = ToLocal(child.mAxes, place - child.mCentre);
    joint.mBone = part.mBone;
    joint.mFirstSwingLimit = part.mMostBend - middle;
    joint.mSecondSwingLimit = part.mSideways;
    joint.mTwistLimit = part.mTwist;
    return joint;
}

/// Returns the body that moves the bone: its own, or that of the nearest parent with one. Returns the first body if
/// there is none.
static u32 FindBodyOfBone(Span<const RagdollSkeletonBone> bones, Span<const RagdollPart> parts, u32 bone)
{
    for (; bone != kNoRagdollIndex; bone = bones[bone].mParent)
    {
        for (u32 i = 0; i < parts.mCount; ++i)
        {
            if (parts[i].mBone == bone)
            {
                return i;
            }
        }
    }
    return 0;
}

bool MakeRagdollDefinition(RagdollDefinition &outDefinition, const char *name, Span<const RagdollSkeletonBone> bones,
                           Span<const RagdollPart> parts)
{
    outDefinition = RagdollDefinition();
    if (const char *fault = FindFault(bones, parts))
    {
        ConsolePrint(u"Ragdoll %s: %s", name, fault);
        return false;
    }
    DynamicArray<PlacedBody> places;
    if (!outDefinition.mName.AssignText(name) || !outDefinition.mBones.ReserveArray(bones.mCount) ||
        !outDefinition.mBodies.ReserveArray(parts.mCount) || !outDefinition.mJoints.ReserveArray(parts.mCount) ||
        !places.ReserveArray(parts.mCount))
    {
        ConsolePrint(u"Ragdoll %s: out of memory", name);
        return false;
    }
    for (u32 i = 0; i < bones.mCount; ++i)
    {
        outDefinition.mBones.AppendToArray({TransposeMatrix3ToRows(bones[i].mOrientation),
                                            bones[i].mPosition,
                                            FindBodyOfBone(bones, parts, i),
                                            bones[i].mParent});
    }
    for (u32 i = 0; i < parts.mCount; ++i)
    {
        const RagdollSkeletonBone &bone = bones[parts[i].mBone];
        places.AppendToArray(PlacePart(parts[i], bone));
        outDefinition.mBodies.AppendToArray(MakeBodyDef(parts[i], bone, places[i]));
        if (const u32 parent = parts[i].mParent; parent != kNoRagdollIndex)
        {
            RagdollJointDef joint = MakeJointDef(parts[i], bone.mPosition, places[parent], places[i]);
            joint.mBodies[0] = parent;
            joint.mBodies[1] = i;
            outDefinition.mJoints.AppendToArray(joint);
        }
    }
    SortJoints(outDefinition);
    return true;
}

// The stored form.

static void TransferRotation(RecordFields &fields, const AxisRows &rows)
{
    constexpr f32 kTolerance = 0.01f;
    fields(rows);
    const Vector3 x = rows.mAxes[0], y = rows.mAxes[1], z = rows.mAxes[2];
    if (fields.IsReading() && !(Length3(Cross3(x, y) - z) < kTolerance && Length3(Cross3(y, z) - x) < kTolerance &&
                                std::fabs(Length3(x) - 1) < kTolerance))
    {
        fields.Fail("axes of a ragdoll don't make a frame");
    }
}

static void SkipText(RecordFields &fields, u32 version, u32 firstVersion)
{
    fields.UnusedTexts(version >= firstVersion ? 1 : 0, nullptr);
}

static void TransferBone(RecordFields &fields, const RagdollBone &bone, u32 version)
{
    TransferRotation(fields, bone.mRotation);
    fields(bone.mPosition, bone.mBody);
    fields.If(version >= kWithParents, bone.mParent);
    SkipText(fields, version, kWithBoneTexts);
}

static void TransferBody(RecordFields &fields, const RagdollBodyDef &body, u32 version)
{
    TransferRotation(fields, body.mRotation);
    fields(body.mCentre, body.mHalfExtents, body.mBone, body.mShapeKind);
    fields.If(version >= kWithMass, body.mInverseMass);
    fields.If(version >= kWithDamping, body.mDamping);
    SkipText(fields, version, kWithJointTexts);
    if (fields.IsReading())
    {
        if (!(body.GetRadius() >= 0 && body.mHalfExtents.z >= 0 && body.mInverseMass >= 0 && body.mDamping >= 0 &&
              body.mDamping <= 1))
        {
            fields.Fail("a ragdoll's body has no size or mass");
        }
        ComputeRagdollInertia(fields.Edit(body));
    }
}

static void TransferJointDef(RecordFields &fields, const RagdollJointDef &joint, u32 version)
{
    fields.If(version >= kWithFirstFrame, joint.mUnusedFrames[0]);
    version >= kWithSecondFrame ? fields(joint.mUnusedFrames[1])
                                : fields.Set(joint.mUnusedFrames[1], joint.mUnusedFrames[0]);
    fields(joint.mAnchors, joint.mBodies, joint.mBone);
    if (version >= kWithLimits)
    {
        TransferRotation(fields, joint.mFrames[0]);
        TransferRotation(fields, joint.mFrames[1]);
        fields(joint.mHasLimits, joint.mFirstSwingLimit, joint.mSecondSwingLimit, joint.mTwistLimit);
    }
    SkipText(fields, version, kWithJointTexts);
}

static void DropIndexBeyond(u32 &index, u32 count)
{
    index = index < count ? index : kNoRagdollIndex;
}

/// Clears all indices that are out of range.
static void CheckIndices(RagdollDefinition &definition)
{
    const u32 bones = definition.mBones.GetCount(), bodies = definition.mBodies.GetCount();
    for (u32 i = 0; i < bones; ++i)
    {
        DropIndexBeyond(definition.mBones[i].mBody, bodies);
        DropIndexBeyond(definition.mBones[i].mParent, i);
    }
    for (RagdollBodyDef &body : definition.mBodies)
    {
        DropIndexBeyond(body.mBone, bones);
    }
    for (RagdollJointDef &joint : definition.mJoints)
    {
        DropIndexBeyond(joint.mBodies[0], bodies);
        DropIndexBeyond(joint.mBodies[1], bodies);
    }
}

static void TransferDefinition(RecordFields &fields, const RagdollDefinition &definition, u32 version)
{
    if (version < kWithBody)
    {
        return;
    }
    fields.List(definition.mBones, [&](const RagdollBone &bone) { TransferBone(fields, bone, version); });
    fields.List(definition.mBodies, [&](const RagdollBodyDef &body) { TransferBody(fields, body, version); });
    fields.List(definition.mJoints, [&](const RagdollJointDef &joint) { TransferJointDef(fields, joint, version); });
    SkipText(fields, version, kWithBoneTexts);
    SkipText(fields, version, kWithLastText);
    if (fields.IsReading())
    {
        CheckIndices(fields.Edit(definition));
        SortJoints(fields.Edit(definition));
    }
}

bool ReadRagdollChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > kRagdollVersion)
    {
        return false;
    }
    RagdollDefinition *definition = new (std::nothrow) RagdollDefinition;
    if (!definition)
    {
        return false;
    }
    ReadStreamString(stream, definition->mName);
    const NameHash name = HashName(definition->mName.GetText());
    if (sDefinitions.ShareStoreEntry(name))
    {
        delete definition;
        return SkipChunk(stream);
    }
    RecordFields fields(stream, true);
    TransferDefinition(fields, *definition, header.mVersion);
    if (stream.HasFailed())
    {
        delete definition;
        return false;
    }
    return sDefinitions.InsertStoreEntry(name, definition) != nullptr;
}

void WriteRagdollChunk(Stream &stream, const RagdollDefinition &definition)
{
    BeginChunk(stream, ChunkCode("RAGD"), kRagdollVersion, 0);
    WriteStreamString(stream, definition.mName.GetText());
    RecordFields fields(stream, false);
    TransferDefinition(fields, definition, kRagdollVersion);
    EndChunk(stream);
}

const RagdollDefinition *FindRagdollDefinition(NameHash name)
{
    return sDefinitions.FindStoreEntry(name);
}

void StartRagdollDefinitions()
{
    SetChunkReader(ChunkCode("RAGD"), ReadRagdollChunk);
}

void ClearRagdollDefinitions()
{
    sDefinitions.ClearStore();
}
}
