#include "animation/animation_request.h"
#include "animation/clip_tags.h"
#include "tests/animation/test_clips.h"

namespace Kovra
{
/// A character's own way of holding the head stays while a move leads from one gait to another.
TEST_F(AnimationTest, OwnVariationStaysOnTopOfABusyClip)
{
    Skeleton skeleton;
    MakeChain(skeleton, 1);
    const NameHash still = StoreClip(MakeTurningClip("still", 1, 0, 0));
    const NameHash own = StoreClip(MakeTurningClip("own", 1, 0, 40, 1, AnimationClip::Additive));
    AnimationClip *start = MakeTurningClip("start", 1, 30, 30, 2);
    start->mTagRanges.GrowAndAppend({ClipTag::StillBusy, 0.25f, 0.75f});
    const NameHash clip = StoreClip(start);

    for (const bool isStopped : {false, true})
    {
        AnimationTree tree;
        tree.mSkeleton = &skeleton;
        AddAnimationPlayerAutoId(tree, AnimationNode::Active | AnimationNode::Loop, 0x30000, still, nullptr);
        const auto run = [&](f32 seconds)
        {
            for (f32 time = 0; time < seconds - 0.01f; time += 0.05f)
            {
                AdvanceAnimationTree(tree, 0.05f, true);
            }
            SampleTreeBones(tree);
            return GetPitch(tree.GetPose().mBones[0].mRotation);
        };
        AnimationRequest request;
        request.mClip = clip;
        request.mVariation = own;
        request.mVariationPlace = 0.5f;
        request.mBlendTime = request.mFadeOutTime = 0.2f;
        request.mCrossFades = true;
        request.mIsPersistent = !isStopped;
        ASSERT_TRUE(request.Play(tree, false));
        EXPECT_NEAR(run(0.25f), 40, 1) << "half of it";
        EXPECT_NEAR(run(0.75f), 50, 0.5f);
        EXPECT_TRUE(request.Update());
        if (isStopped)
        {
            request.Stop();
            EXPECT_NEAR(run(0.05f), 0, 0.1f);
        }
        else
        {
            EXPECT_NEAR(run(0.9f), 20, 10) << "both fade out with the end";
            EXPECT_NEAR(run(0.5f), 0, 0.1f);
        }
        EXPECT_EQ(tree.mPlayers.GetCount() + tree.mBlendNodes.GetCount(), 1u);
    }
}
}
