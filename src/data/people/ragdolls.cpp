/*
 * Turns a body plan into a ragdoll: one table for the middle and the left side is scaled, mirrored
 * and attached to the plan's joints. MakePersonRagdoll fills a list of bones and then a list of
 * parts, whose parents are given by index, so both lists depend on their order. WriteRagdoll
 * builds such a definition and writes it to a stream, or marks the stream as failed.
 */
#include "data/people/ragdolls.h"

#include "core/maths/scalar.h"
#include "core/streams/stream.h"
#include "physics/ragdoll_definition.h"

#include <vector>

namespace Kovra
{
namespace
{
struct PartRow
{
    u32 mBone;
    u32 mParentBone;
    f32 mFrom, mTo; // share of the bone that the part covers
    f32 mRadius;
    f32 mMass;                                    // kilograms, of 80 in total
    f32 mLeastBend, mMostBend, mSideways, mTwist; // degrees; bending lifts the limb forwards
};

// The middle and the left side. The right side mirrors the left.
constexpr PartRow kParts[] = {{kHips, kNoRagdollIndex, 0, 0, 0.13f, 14, 0, 0, 0, 0},
                              {kBelly, kHips, 0.3f, 1.9f, 0.12f, 12, -34, 20, 20, 18},
                              {kChest, kBelly, 0, 0.8f, 0.14f, 17, -30, 20, 18, 20},
                              {kNeck, kChest, 1, 2.4f, 0.095f, 5, -45, 35, 30, 40},
                              {kUpperArm, kChest, 0, 1, 0.05f, 2.3f, -45, 85, 48, 45},
                              {kForearm, kUpperArm, 0, 1.2f, 0.042f, 1.8f, -2, 138, 4, 50},
                              {kThigh, kHips, 0.1f, 1, 0.08f, 8.2f, -28, 105, 28, 25},
                              {kShin, kThigh, 0, 0.95f, 0.058f, 3.6f, -138, 2, 4, 12},
                              {kFoot, kShin, 0, 1.3f, 0.04f, 1.1f, -48, 30, 12, 12}};
}

// Finds only parts that are already in the list, so a row of kParts must come after its parent's
// row. The hips' parent, kNoRagdollIndex, matches no part and yields kNoRagdollIndex again.
static u32 FindPart(const std::vector<RagdollPart> &parts, u32 bone)
{
    for (u32 i = 0; i < parts.size(); ++i)
    {
        if (parts[i].mBone == bone)
        {
            return i;
        }
    }
    return kNoRagdollIndex;
}

bool MakePersonRagdoll(RagdollDefinition &outDefinition, const char *name, Build build)
{
    const BodyPlan &plan = GetBodyPlan(build);
    std::vector<RagdollSkeletonBone> bones;
    for (u32 bone = 0; bone < kPeopleBones; ++bone)
    {
        const i32 parent = GetParentBone(bone);
        // Bones go in by number, so a parent's bone number is also its index here.
        bones.push_back({plan.mJoints[bone], {}, parent < 0 ? kNoRagdollIndex : static_cast<u32>(parent)});
    }
    // Mass grows with the cube: 1.35 makes a thigh of 8.2 kg weigh about 20.2 kg. Lengths need no
    // factor, since they come from the plan.
    const f32 size = build == Build::Heavy ? 1.35f : 1;
    std::vector<RagdollPart> parts;
    for (const PartRow &row : kParts)
    {
        for (const bool isRight : {false, true})
        {
            const u32 bone = isRight ? GetMirroredBone(row.mBone) : row.mBone;
            // Bones in the middle are their own mirror image and would be added twice.
            if (isRight && bone == row.mBone)
            {
                continue;
            }
            const Vector3 &joint = plan.mJoints[bone];
            const Vector3 way = plan.mEnds[bone] - joint;
            const u32 sameSide =
                isRight && row.mParentBone != kNoRagdollIndex ? GetMirroredBone(row.mParentBone) : row.mParentBone;
            // row.mBone is the left bone even on the right side, so this holds for both arms. The
            // arms point away from each other, which turns their hinges opposite ways and lets the
            // same limits fit both.
            const bool isArm = row.mBone == kUpperArm || row.mBone == kForearm;
            // In the bind pose the arms are spread. This hinge makes them bend forwards like the other parts.
            const Vector3 hinge = isArm ? Normalised(Cross3(way, {0, 0, 1})) : Vector3{1, 0, 0};
            parts.push_back({.mBone = bone,
                             .mParent = FindPart(parts, sameSide),
                             .mStart = joint + way * row.mFrom,
                             .mEnd = joint + way * row.mTo,
                             .mRadius = row.mRadius * size,
                             .mMass = row.mMass * size * size * size,
                             .mHinge = hinge,
                             .mLeastBend = row.mLeastBend * kDegree,
                             .mMostBend = row.mMostBend * kDegree,
                             .mSideways = row.mSideways * kDegree,
                             .mTwist = row.mTwist * kDegree});
        }
    }
    return MakeRagdollDefinition(outDefinition, name, bones, parts);
}

void WriteRagdoll(Stream &file, const char *name, Build build)
{
    RagdollDefinition definition;
    if (!MakePersonRagdoll(definition, name, build))
    {
        file.Fail("a ragdoll doesn't fit together");
        return;
    }
    WriteRagdollChunk(file, definition);
}
}
