#include "tests/animation/test_clips.h"

namespace Kovra
{
using AnimationTreeTest = AnimationTest;

TEST_F(AnimationTreeTest, ClipMovesBonesAndFadesOverAnother)
{
    Skeleton skeleton;
    MakeChain(skeleton, 4);
    const NameHash still = StoreClip(MakeTurningClip("still", 4, 10, 10));
    const NameHash bend = StoreClip(MakeTurningClip("bend", 4, 50, 50));
    AnimationTree tree;
    tree.mSkeleton = &skeleton;
    AddAnimationPlayerAutoId(tree, AnimationNode::Active | AnimationNode::Loop, 0, still, nullptr);
    AnimationClipPlayer *player = AddAnimationPlayerAutoId(
        tree, AnimationNode::Active | AnimationNode::Loop, 0, bend, new CrossFadeEnvelopeModifier(1));
    ASSERT_TRUE(player);
    for (u32 i = 0; i < 8; ++i)
    {
        AdvanceAnimationTree(tree, 0.0625f, true);
    }
    EXPECT_TRUE(SampleTreeBones(tree));
    EXPECT_FALSE(SampleTreeBones(tree));
    for (u32 bone = 0; bone < 4; ++bone)
    {
        EXPECT_NEAR(GetPitch(tree.GetPose().mBones[bone].mRotation), 30, 0.01f);
    }
}
}
