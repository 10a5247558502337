/*
 * Drops ragdolls on a floor and checks that they come to rest low down. The first test starts from
 * the plan's standing joints and hits the chest, then also compares bone lengths with the plan.
 * The second takes two neighbouring poses from a death clip, so that the ragdoll starts with the
 * clip's movement. Both read the settled pose back before releasing the ragdoll.
 */
#include "animation/clip_tags.h"
#include "data/clips/soldier_clips.h"
#include "data/people/ragdolls.h"
#include "physics/ragdoll.h"
#include "tests/physics/test_bodies.h"

#include <algorithm>

namespace Kovra
{
class PeopleFalls : public BodiesTest
{
};

TEST_F(PeopleFalls, WhoeverIsHitLiesStillOnTheFloorInOnePiece)
{
    LoadFloor();
    for (const Build build : {Build::Soldier, Build::Undead, Build::Heavy})
    {
        RagdollDefinition definition;
        ASSERT_TRUE(MakePersonRagdoll(definition, "somebody", build));
        const BodyPlan &plan = GetBodyPlan(build);
        // Opposite signs along z make the same build fall both ways.
        for (const f32 push : {-90.0f, 90.0f})
        {
            BodyPlace bones[kPeopleBones];
            for (u32 bone = 0; bone < kPeopleBones; ++bone)
            {
                // y runs downwards, so this lifts the joints by 2 cm before the fall.
                bones[bone].mPosition = plan.mJoints[bone] + Vector3{0, -0.02f, 0};
            }
            const i32 index = CreateRagdoll(definition, bones);
            ASSERT_NE(index, kNoIndex);
            Ragdoll &ragdoll = *FindRagdoll(index);
            HitRagdoll(ragdoll, bones[kChest].mPosition, {15, 0, push});
            Step(90 * 6);
            EXPECT_TRUE(IsRagdollAtRest(ragdoll));
            // Overwrites the starting places; the checks below compare with the plan instead.
            GetRagdollPose(ragdoll, bones);
            for (const u32 bone : {u32(kHips), u32(kChest), u32(kHead), u32(kPalm), 14u, u32(kFoot), 20u})
            {
                EXPECT_LT(bones[bone].mPosition.y, 0.03f) << GetBoneName(bone);
                EXPECT_GT(bones[bone].mPosition.y, -0.6f) << GetBoneName(bone);
            }
            for (const u32 bone : {u32(kForearm), u32(kPalm), u32(kShin), u32(kFoot), u32(kNeck)})
            {
                const i32 parent = GetParentBone(bone);
                // Compares lengths and not offsets, as a fallen limb may point anywhere but must
                // not have come apart from its parent.
                EXPECT_NEAR(
                    Length3(bones[bone].mPosition - bones[parent].mPosition), Length3(plan.GetOffset(bone)), 0.03f)
                    << GetBoneName(bone);
            }
            ReleaseRagdoll(index);
        }
    }
}

/// As in the game: the clip moves the body a part of the way, and its weight does the rest.
TEST_F(PeopleFalls, WhoeverDiesComesToLie)
{
    LoadFloor();
    RagdollDefinition definition;
    ASSERT_TRUE(MakePersonRagdoll(definition, "somebody", Build::Soldier));
    const BodyPlan &plan = GetBodyPlan(Build::Soldier);
    for (const MadeClip &clip : MakeSoldierClips())
    {
        if (clip.mName.find("_death") == std::string::npos)
        {
            continue;
        }
        const auto tag = std::ranges::find(clip.mMarks, u32(ClipTag::Decided), &ClipMarkRow::mTags);
        // mStart is a share of the clip, and n poses have n - 1 gaps: 0.5 of 31 poses gives pose
        // 15, so poses 14 and 15 are used.
        const size_t last = size_t(tag->mStart * f32(clip.mPoses.size() - 1));
        BodyPlace bones[2][kPeopleBones];
        for (size_t i = 0; i < 2; ++i)
        {
            const PosedBody body = PlaceJoints(plan, clip.mPoses[last - 1 + i]);
            for (u32 bone = 0; bone < kPeopleBones; ++bone)
            {
                bones[i][bone] = {body.mJoints[bone].mPlace + clip.mRoot[last - 1 + i].mPlace,
                                  MatrixFromQuaternion(body.mJoints[bone].mTurn)};
            }
        }
        const i32 index = CreateRagdoll(definition, bones[1]);
        Ragdoll &ragdoll = *FindRagdoll(index);
        // The time between the two poses: 3 seconds over 31 poses would be 0.1.
        SetRagdollMotion(ragdoll, definition, bones[0], bones[1], clip.mSeconds / f32(clip.mPoses.size() - 1));
        Step(90 * 4);
        EXPECT_TRUE(IsRagdollAtRest(ragdoll)) << clip.mName;
        GetRagdollPose(ragdoll, bones[0]);
        // Negated, y is a height: hips and chest must end less than 25 cm up.
        EXPECT_LT(-bones[0][kHips].mPosition.y, 0.25f) << clip.mName;
        EXPECT_LT(-bones[0][kChest].mPosition.y, 0.25f) << clip.mName;
        ReleaseRagdoll(index);
    }
}
}
