#include "animation/animation_request.h"
#include "animation/facial_animation.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/animation/test_clips.h"

namespace Kovra
{
TEST_F(AnimationTest, FaceMovesItsClipsAndEyes)
{
    Skeleton skeleton;
    MakeChain(skeleton, 3);
    StoreClip(MakeTurningClip("bdgapbbd", 0, 0, 0, 0, AnimationClip::Additive));
    const NameHash still = StoreClip(MakeTurningClip("still", 3, 0, 0));
    const NameHash frown = StoreClip(MakeTurningClip("frown", 2, -20, -20, 1, AnimationClip::Additive));
    const NameHash smile = StoreClip(MakeTurningClip("smile", 2, 20, 20, 1, AnimationClip::Additive));

    FacialClip laugh, sulk;
    for (FacialClip *clip : {&laugh, &sulk})
    {
        const f32 side = clip == &laugh ? 0.5f : -1;
        clip->mLength = 1;
        clip->mChannels.GrowAndAppend(DynamicArray<FacialKey<2>>());
        clip->mChannels[0].GrowAndAppend({0, {side, 0}});
        clip->mChannels[0].GrowAndAppend({1, {side, 0}});
    }
    laugh.mHasEyeCurves = true;
    laugh.mEyeCurves[3].GrowAndAppend({0, {1}}); // eyes shut
    FacialRig rig;
    rig.mChannels.GrowAndAppend({FacialRig::Kind::EitherClip, 2, {frown, smile}});
    rig.mEyeBones.GrowAndAppend({2, 0, 0, 0, 0, FacialRig::EyeBone::IsEye});
    rig.mEyeBones.GrowAndAppend({1, 0.3f, 0, -1, 1, 0});
    RegisterFaces();
    ChunkFileWriter file;
    WriteFacialClip(file, 1, laugh);
    WriteFacialClip(file, 2, sulk);
    WriteFacialClip(file, still, sulk);
    WriteFacialRig(file, 3, rig);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "face"));

    AnimationTree tree;
    tree.mSkeleton = &skeleton;
    AddAnimationPlayerAutoId(tree, AnimationNode::Active | AnimationNode::Loop, 0x30000, still, nullptr);
    {
        constexpr EntityId kSpeaker = 7;
        FacialAnimation face(tree, 3, kSpeaker);
        const auto run = [&](f32 seconds)
        {
            for (f32 time = 0; time < seconds - 0.01f; time += 0.05f)
            {
                face.UpdateFacial(0.05f, 1);
                AdvanceAnimationTree(tree, 0.05f, true);
            }
            SampleTreeBones(tree);
            face.ApplyToPose(tree.GetPose());
            return GetPitch(tree.GetPose().mBones[0].mRotation);
        };
        EXPECT_NEAR(run(0.1f), 0, 0.1f);
        EXPECT_TRUE(face.AddEntry(1, true));
        EXPECT_FALSE(face.AddEntry(1, true));
        EXPECT_FALSE(face.AddEntry(99, true));
        EXPECT_NEAR(run(0.1f), 10, 0.1f);
        EXPECT_NEAR(GetPitch(tree.GetPose().mBones[1].mRotation), -0.3f * 180 / kPi, 0.1f) << "the lid";
        EXPECT_TRUE(face.AddEntry(2, false));
        EXPECT_NEAR(run(0.1f), -20, 0.1f) << "the stronger one";
        EXPECT_NEAR(run(1), 10, 0.1f) << "it is over";
        face.RemoveEntry(1);
        face.mBaseEyes.mPitch = 0.5f;
        EXPECT_NEAR(run(0.1f), 0, 0.1f);
        EXPECT_NEAR(GetPitch(tree.GetPose().mBones[2].mRotation), 14, 0.1f) << "looks up";
        AnimationRequest move;
        move.mClip = still;
        EXPECT_TRUE(move.Play(tree, false));
        EXPECT_NEAR(run(0.1f), -20, 0.1f) << "as the body's clip of the same name";
        move.Stop();
    }
    EXPECT_EQ(tree.mPlayers.GetCount(), 1u);
    ClearFaces();
}

TEST(Blink, ClosesTheEyesForAMomentNowAndThen)
{
    Blink blink;
    u32 count = 0;
    f32 before = 0;
    for (u32 frame = 0; frame < 60 * 300; ++frame)
    {
        const f32 now = blink.Update(1.0f / 60);
        count += now > 0.5f && before <= 0.5f;
        before = now;
    }
    EXPECT_GE(count, 9u);
    EXPECT_LE(count, 24u);
}
}
