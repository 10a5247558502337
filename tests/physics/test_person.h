/*
 * Builds the bones and parts of a ragdoll in its constructor, and Make turns them into a
 * definition. Each AddPart appends one bone and one part, so both share an index, which children
 * then use as their parent. SetRange changes the part added last and so must directly follow its
 * AddPart. Up is -y, so heights are negative.
 */
#pragma once

// A person with 15 parts, 1.8 metres high, who stands at the origin and looks along +z.

#include "physics/ragdoll_definition.h"

#include <vector>

namespace Kovra
{
struct TestPerson
{
    TestPerson()
    {
        constexpr f32 kHeavy = 80;
        // The root has no joint to limit and so no SetRange. This part weighs 12 and the chest 28;
        // all 15 together come to 78.
        AddPart(kNoRagdollIndex, {0, -0.95f, 0}, {-0.1f, -0.98f, 0}, {0.1f, -0.98f, 0}, 0.12f, 0.15f * kHeavy);
        const u32 chest = AddPart(0, {0, -1.08f, 0}, {0, -1.08f, 0}, {0, -1.5f, 0}, 0.15f, 0.35f * kHeavy);
        SetRange({1, 0, 0}, -0.4f, 0.8f, 0.3f, 0.4f);
        AddPart(chest, {0, -1.53f, 0}, {0, -1.53f, 0}, {0, -1.8f, 0}, 0.11f, 5);
        SetRange({1, 0, 0}, -0.6f, 0.6f, 0.5f, 0.8f);
        // Mirrors arms and legs by the sign of x.
        for (const f32 side : {-1.0f, 1.0f})
        {
            const u32 arm = AddPart(
                chest, {0.18f * side, -1.45f, 0}, {0.18f * side, -1.47f, 0}, {0.2f * side, -1.15f, 0}, 0.05f, 2.2f);
            SetRange({1, 0, 0}, -0.6f, 1.9f, 1, 0.6f);
            const u32 forearm =
                AddPart(arm, {0.2f * side, -1.17f, 0}, {0.2f * side, -1.19f, 0}, {0.2f * side, -0.9f, 0}, 0.045f, 1.3f);
            // All joints share the hinge +x, so the sign tells which way one bends: the forearm
            // from 0 up to 2.4, the shin from -2.4 to 0.
            SetRange({1, 0, 0}, 0, 2.4f, 0.1f, 0.6f);
            AddPart(forearm, {0.2f * side, -0.92f, 0}, {0.2f * side, -0.92f, 0}, {0.2f * side, -0.76f, 0}, 0.04f, 0.5f);
            SetRange({1, 0, 0}, -1, 1, 0.4f, 0.2f);

            const u32 thigh =
                AddPart(0, {0.1f * side, -0.92f, 0}, {0.1f * side, -0.94f, 0}, {0.1f * side, -0.48f, 0}, 0.085f, 8);
            SetRange({1, 0, 0}, -0.4f, 2, 0.6f, 0.4f);
            const u32 shin = AddPart(
                thigh, {0.1f * side, -0.5f, 0}, {0.1f * side, -0.53f, 0}, {0.1f * side, -0.08f, 0}, 0.06f, 3.5f);
            SetRange({1, 0, 0}, -2.4f, 0, 0.1f, 0.1f);
            // The foot runs from 0.07 behind the ankle to 0.19 before it. At height -0.05 with
            // radius 0.05 its underside is exactly at 0.
            AddPart(
                shin, {0.1f * side, -0.08f, 0}, {0.1f * side, -0.05f, -0.07f}, {0.1f * side, -0.05f, 0.19f}, 0.05f, 1);
            SetRange({1, 0, 0}, -0.6f, 0.5f, 0.2f, 0.2f);
        }
    }

    RagdollDefinition Make(const char *name = "Person") const
    {
        RagdollDefinition definition;
        MakeRagdollDefinition(definition, name, mBones, mParts);
        return definition;
    }

    std::vector<RagdollSkeletonBone> mBones;
    std::vector<RagdollPart> mParts;

private:
    // A parent has to be added before its children, as its index is needed here.
    u32 AddPart(u32 parent, const Vector3 &joint, const Vector3 &start, const Vector3 &end, f32 radius, f32 mass)
    {
        const u32 index = u32(mParts.size());
        mBones.push_back({joint, {}, parent});
        mParts.push_back(
            {.mBone = index, .mParent = parent, .mStart = start, .mEnd = end, .mRadius = radius, .mMass = mass});
        return index;
    }

    void SetRange(const Vector3 &hinge, f32 least, f32 most, f32 sideways, f32 twist)
    {
        RagdollPart &part = mParts.back();
        part.mHinge = hinge;
        part.mLeastBend = least;
        part.mMostBend = most;
        part.mSideways = sideways;
        part.mTwist = twist;
    }
};
}
