#include "core/threads/parallel_for.h"
#include "tests/animation/test_clips.h"
#include "tests/support/count_allocations.h"

#include <memory>
#include <vector>

namespace Kovra
{
using AnimationTreeTest = AnimationTest;

static constexpr u32 kPlaying = AnimationNode::Active | AnimationNode::Loop;

static std::vector<u32> GetChildIds(const AnimationBlendNode &node)
{
    std::vector<u32> ids;
    for (const AnimationNode *child : node.mChildren)
    {
        ids.push_back(child->mId);
    }
    return ids;
}

TEST_F(AnimationTreeTest, ChildrenStandByPriority)
{
    AnimationTree tree;
    const auto add = [&](u32 id, u32 priority, AnimationWeightModifier *link)
    { return AddAnimationClipPlayer(tree, id, AnimationNode::Active, priority, 0, link); };
    AnimationClipPlayer *first = add(1, 5, new AnimationWeightModifier(0.5f));
    EXPECT_EQ(first->mOwnLink, nullptr);
    add(2, 3, new AnimationWeightModifier(0.5f));
    add(3, 7, new AnimationWeightModifier(0.5f));
    add(4, 5, new AnimationWeightModifier(0.5f));
    EXPECT_EQ(GetChildIds(*tree.mRoot), (std::vector<u32>{3, 1, 4, 2}));
    ASSERT_TRUE(first->mOwnLink);
    EXPECT_EQ(first->mOwnLink->GetFullWeight(), 1);
    EXPECT_EQ(GetPreviousSibling(*first)->mId, 3u);

    EXPECT_EQ(add(4, 5, new AnimationWeightModifier), nullptr) << "the id is taken";
    EXPECT_EQ(add(0, 5, new AnimationWeightModifier), nullptr);
    AnimationClipPlayer *automatic = AddAnimationPlayerAutoId(tree, 0, 1, 3, new AnimationWeightModifier);
    EXPECT_EQ(automatic->mId, 5u);
    EXPECT_TRUE(RemoveAnimationNode(tree, 3));
    EXPECT_FALSE(RemoveAnimationNode(tree, 3));
    EXPECT_EQ(first->mOwnLink, nullptr) << "now the first one";

    add(9, 5, nullptr);
    EXPECT_EQ(GetChildIds(*tree.mRoot), (std::vector<u32>{9})) << "without a link it replaces all others";
    EXPECT_EQ(tree.mPlayers.GetCount(), 1u);
}

namespace
{
struct Exact
{
    f64 x = 0, y = 0, z = 0, w = 1;
};

/// A bone with exact arithmetic.
struct ExactBone
{
    f64 mPosition[3] = {};
    Exact mRotation;
};
}

static Exact Multiply(const Exact &a, const Exact &b)
{
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
            a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
            a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x,
            a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

static Exact Normalise(const Exact &q)
{
    const f64 s = 1 / std::sqrt(q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w);
    return {q.x * s, q.y * s, q.z * s, q.w * s};
}

static Exact Mix(const Exact &a, const Exact &b, f64 weightA, f64 weightB)
{
    return Normalise({a.x * weightA + b.x * weightB,
                      a.y * weightA + b.y * weightB,
                      a.z * weightA + b.z * weightB,
                      a.w * weightA + b.w * weightB});
}

static Exact Slerp(const Exact &a, const Exact &b, f64 t)
{
    const f64 dot = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
    const f64 angle = std::acos(std::min(std::fabs(dot), 1.0));
    const f64 sign = dot < 0 ? -1 : 1;
    return angle < 1e-7
               ? Mix(a, b, 1 - t, sign * t)
               : Mix(a, b, std::sin((1 - t) * angle) / std::sin(angle), sign * std::sin(t * angle) / std::sin(angle));
}

static void Rotate(const Exact &q, const f64 (&v)[3], f64 (&out)[3])
{
    const Exact r = Multiply(Multiply(q, {v[0], v[1], v[2], 0}), {-q.x, -q.y, -q.z, q.w});
    out[0] = r.x;
    out[1] = r.y;
    out[2] = r.z;
}

static void BlendOver(ExactBone &bone, const ExactBone &other, f64 weight)
{
    for (u32 i = 0; i < 3; ++i)
    {
        bone.mPosition[i] += (other.mPosition[i] - bone.mPosition[i]) * weight;
    }
    bone.mRotation = Slerp(bone.mRotation, other.mRotation, weight);
}

static void AddOver(ExactBone &bone, const ExactBone &change, f64 weight)
{
    f64 turned[3];
    Rotate(bone.mRotation, change.mPosition, turned);
    for (u32 i = 0; i < 3; ++i)
    {
        bone.mPosition[i] += turned[i] * weight;
    }
    const f64 sign = change.mRotation.w < 0 ? -1 : 1;
    bone.mRotation = Multiply(bone.mRotation, Mix({}, change.mRotation, 1 - weight, sign * weight));
}

/// The simple calculation: no stamps, no caches, one bone at a time.
static ExactBone EvaluateByHand(const AnimationNode &node, u32 bone)
{
    if (const AnimationClipPlayer *player = node.AsPlayer())
    {
        const AnimationClip &clip = *player->GetClip();
        const ClipTrack &track = clip.mTracks[bone];
        const RotationKey *keys = &clip.mKeys[track.mFirstKey];
        const Vector3 *positions = &clip.mPositions[track.mFirstPosition];
        const auto get = [&](u32 key)
        {
            const Vector3 &p = positions[track.mSinglePosition ? 0 : key];
            const Quaternion &q = keys[key].mRotation;
            return ExactBone{{p.x, p.y, p.z}, {q.x, q.y, q.z, q.w}};
        };
        u32 next = 1;
        while (keys[next].mTime < player->GetTime() && next + 1 < track.mKeyCount)
        {
            ++next;
        }
        ExactBone result = get(next - 1);
        BlendOver(result,
                  get(next),
                  f64(player->GetTime() - keys[next - 1].mTime) / f64(keys[next].mTime - keys[next - 1].mTime));
        return result;
    }
    const AnimationBlendNode &group = *const_cast<AnimationNode &>(node).AsBlendNode();
    ExactBone result;
    for (u32 i = 0; i < group.mChildren.GetCount(); ++i)
    {
        const AnimationNode &child = *group.mChildren[i];
        const f64 weight = child.mOwnLink ? f64(child.mOwnLink->GetFullWeight()) : 1;
        const ExactBone bones = EvaluateByHand(child, bone);
        if (i == 0)
        {
            result = bones;
        }
        else
        {
            child.IsAdditive() ? AddOver(result, bones, weight) : BlendOver(result, bones, weight);
        }
    }
    return result;
}

namespace
{
/// Trees of three levels with clips of random keys.
class RandomTrees : public AnimationTreeTest
{
protected:
    static constexpr u32 kBones = 11;

    void SetUp() override
    {
        MakeChain(mSkeleton, kBones);
        for (u32 i = 0; i < 8; ++i)
        {
            mClips[i] = MakeClip(i);
        }
    }

    f32 Random(f32 from = 0, f32 to = 1) { return RandomFloatInRange(mRandom, from, to); }
    Quaternion RandomTurn(f32 most) { return QuaternionFromAxisAngle(RandomUnitVector(mRandom), Random(0, most)); }

    /// Returns a clip. The last two are additive.
    NameHash MakeClip(u32 index)
    {
        AnimationClip *clip = new AnimationClip;
        clip->mName.AssignText(("random." + std::to_string(index)).c_str());
        clip->mDuration = Random(0.5f, 2);
        clip->mFlags = (index >= 6) * AnimationClip::Additive;
        for (u32 bone = 0; bone < kBones; ++bone)
        {
            std::vector<RotationKey> keys;
            std::vector<Vector3> positions;
            const u32 count = 2 + bone % 4;
            for (u32 i = 0; i < count; ++i)
            {
                keys.push_back({RandomTurn(index >= 6 ? 1.0f : 3.0f), f32(i) / f32(count - 1)});
                positions.push_back(RandomUnitVector(mRandom));
            }
            EXPECT_TRUE(AddClipTrack(*clip, {keys.data(), count}, {positions.data(), bone % 2 ? 1 : count}));
        }
        return StoreClip(clip);
    }

    void AddPlayer(AnimationTree &tree, AnimationBlendNode *parent, u32 clip)
    {
        AnimationClipPlayer *player = AddAnimationPlayerAutoId(
            tree, kPlaying, 0, mClips[clip], new AnimationWeightModifier(Random(0.1f, 0.9f)), parent);
        SetAnimationNodePosition(*player, Random());
        player->RequestPlay();
    }

    void Fill(AnimationTree &tree, AnimationBlendNode *parent, u32 depth)
    {
        AddPlayer(tree, parent, u32(RandomIntInRange(mRandom, 0, 5)));
        for (u32 i = 0; i < 3; ++i)
        {
            if (depth > 0 && Random() < 0.5f)
            {
                Fill(tree,
                     AddAnimationBlendNode(tree,
                                           100,
                                           AnimationNode::Active | AnimationNode::AutomaticId,
                                           0,
                                           new AnimationWeightModifier(Random()),
                                           parent),
                     depth - 1);
            }
            else
            {
                AddPlayer(tree, parent, u32(RandomIntInRange(mRandom, 0, 7)));
            }
        }
    }

    std::unique_ptr<AnimationTree> MakeTree()
    {
        std::unique_ptr<AnimationTree> tree = std::make_unique<AnimationTree>();
        tree->mSkeleton = &mSkeleton;
        Fill(*tree, nullptr, 2);
        return tree;
    }

    RandomState mRandom{42, 1};
    Skeleton mSkeleton;
    NameHash mClips[8];
};
}

static bool AreSame(const Pose &a, const Pose &b)
{
    return a.GetBoneCount() == b.GetBoneCount() &&
           __builtin_memcmp(a.mBones.GetData(), b.mBones.GetData(), a.GetBoneCount() * sizeof(BoneTransform)) == 0;
}

TEST_F(RandomTrees, GiveWhatOneComputesByHand)
{
    for (u32 run = 0; run < 200; ++run)
    {
        const std::unique_ptr<AnimationTree> tree = MakeTree();
        for (u32 frame = 0; frame < 3; ++frame)
        {
            AdvanceAnimationTree(*tree, Random(0, 0.4f), true);
            SampleTreeBones(*tree);
            for (u32 bone = 0; bone < kBones; ++bone)
            {
                const ExactBone wanted = EvaluateByHand(*tree->mRoot, bone);
                const BoneTransform &found = tree->GetPose().mBones[bone];
                const Exact &q = wanted.mRotation;
                const f64 same = q.x * f64(found.mRotation.x) + q.y * f64(found.mRotation.y) +
                                 q.z * f64(found.mRotation.z) + q.w * f64(found.mRotation.w);
                ASSERT_NEAR(std::fabs(same), 1, 1e-5) << "run " << run << " bone " << bone;
                ASSERT_NEAR(wanted.mPosition[0], f64(found.mPosition.x), 2e-3);
                ASSERT_NEAR(wanted.mPosition[2], f64(found.mPosition.z), 2e-3);
            }
        }
    }
}

TEST_F(RandomTrees, PoseIsTheSameHoweverItIsAskedFor)
{
    for (u32 run = 0; run < 50; ++run)
    {
        const std::unique_ptr<AnimationTree> tree = MakeTree();
        AdvanceAnimationTree(*tree, 0.3f, true);
        AnimationTree copy, eager;
        CopyAnimationTree(copy, *tree);
        CopyAnimationTree(eager, *tree);
        for (u32 frame = 0; frame < 20; ++frame)
        {
            const f32 dt = Random(0, 0.1f);
            AdvanceAnimationTree(*tree, dt, true);
            AdvanceAnimationTree(copy, dt, true);
            AdvanceAnimationTree(eager, dt, true);
            SampleTreeRootBone(eager);
            SyncAnimationTreePose(eager);
            SampleTreeBones(eager);
            EXPECT_FALSE(SampleTreeBones(eager));
        }
        SampleTreeBones(*tree);
        SampleTreeBones(copy);
        ASSERT_TRUE(AreSame(tree->GetPose(), copy.GetPose())) << run;
        ASSERT_TRUE(AreSame(tree->GetPose(), eager.GetPose())) << run;
    }
}

TEST_F(RandomTrees, JobsSampleManyAtOnce)
{
    InitTaskSystem();
    std::vector<std::unique_ptr<AnimationTree>> trees, alone;
    for (u32 i = 0; i < 64; ++i)
    {
        trees.push_back(MakeTree());
        alone.push_back(std::make_unique<AnimationTree>());
        CopyAnimationTree(*alone[i], *trees[i]);
    }
    for (u32 frame = 0; frame < 10; ++frame)
    {
        for (u32 i = 0; i < 64; ++i)
        {
            AdvanceAnimationTree(*trees[i], 0.05f, true);
            AdvanceAnimationTree(*alone[i], 0.05f, true);
            SampleTreeBones(*alone[i]);
        }
        ParallelFor(64, 2, [&](u32 i) { SampleTreeBones(*trees[i]); });
    }
    for (u32 i = 0; i < 64; ++i)
    {
        EXPECT_TRUE(AreSame(trees[i]->GetPose(), alone[i]->GetPose())) << i;
    }
    ShutdownTaskSystem();
}

u32 CountAllocationsIn(const std::function<void()> &work)
{
#ifdef CAN_COUNT_ALLOCATIONS
    const AllocationCounter counter;
    work();
    return counter.GetCount();
#else
    work();
    return 0;
#endif
}

TEST_F(RandomTrees, SteadyFramesTakeNoMemory)
{
    const std::unique_ptr<AnimationTree> tree = MakeTree();
    AdvanceAnimationTree(*tree, 0.1f, true);
    SampleTreeBones(*tree);
    const auto run = [&tree]
    {
        for (u32 frame = 0; frame < 100; ++frame)
        {
            AdvanceAnimationTree(*tree, 0.016f, true);
            SampleTreeBones(*tree);
            SyncAnimationTreePose(*tree);
            CollectActiveChildFlags(*tree);
        }
    };
    EXPECT_EQ(CountAllocationsIn(run), 0u);
}

TEST_F(AnimationTreeTest, BonesWithoutKeysKeepWhatLiesBelow)
{
    Skeleton skeleton;
    MakeChain(skeleton, 3);
    skeleton.mReference[2].mPosition = {7, 0, 0};
    const NameHash body = StoreClip(MakeTurningClip("body", 2, 10, 10));
    AnimationClip *arm = new AnimationClip;
    arm->mName.AssignText("arm");
    arm->mDuration = 1;
    const RotationKey key{TurnAbout({1, 0, 0}, 50), 0};
    const Vector3 position{};
    AddClipTrack(*arm, {}, {});
    AddClipTrack(*arm, {&key, 1}, {&position, 1});
    const NameHash armId = StoreClip(arm);

    AnimationTree tree;
    tree.mSkeleton = &skeleton;
    AddAnimationPlayerAutoId(tree, kPlaying, 0, body, nullptr);
    AddAnimationPlayerAutoId(tree, kPlaying, 0, armId, new AnimationWeightModifier(0.5f));
    AddAnimationPlayerAutoId(
        tree, kPlaying | AnimationNode::Mirrored, 0, HashName("lost"), new AnimationWeightModifier(0));
    AdvanceAnimationTree(tree, 0.1f, true);
    SampleTreeBones(tree);
    EXPECT_NEAR(GetPitch(tree.GetPose().mBones[0].mRotation), 10, 0.01f);
    EXPECT_NEAR(GetPitch(tree.GetPose().mBones[1].mRotation), 30, 0.01f);
    EXPECT_EQ(tree.GetPose().mBones[2].mPosition.x, 7) << "nobody has it";
}

TEST_F(AnimationTreeTest, StoredPoseHoldsWhatWasThere)
{
    Skeleton skeleton;
    MakeChain(skeleton, 3);
    const NameHash clip = StoreClip(MakeTurningClip("move", 3, 0, 90));
    AnimationTree tree;
    tree.mSkeleton = &skeleton;
    AddAnimationPlayerAutoId(tree, kPlaying, 0, clip, nullptr)->RequestPlay();
    AdvanceAnimationTree(tree, 0.5f, true);
    SampleTreeBones(tree);

    // A ragdoll's pose: places in the world, of a model that stands somewhere.
    Pose &pose = tree.GetPose();
    const BoneTransform model{{10, 0, 5}, TurnAbout({0, 1, 0}, 90)};
    BoneTransform place = model;
    for (u32 bone = 0; bone < 3; ++bone)
    {
        place = place * pose.mBones[bone];
        pose.mBones[bone] = place;
    }
    pose.mFlags |= Pose::InWorldSpace;
    ASSERT_TRUE(AddStoredPosePlayer(tree, 5, kPlaying, 0, nullptr, model));
    AdvanceAnimationTree(tree, 0.2f, true);
    SampleTreeBones(tree);
    for (u32 bone = 0; bone < 3; ++bone)
    {
        EXPECT_NEAR(GetPitch(pose.mBones[bone].mRotation), 45, 0.01f);
        EXPECT_NEAR(pose.mBones[bone].mPosition.y, bone == 0 ? 0 : -1, 1e-4f);
    }
    AnimationTree copy;
    CopyAnimationTree(copy, tree);
    AdvanceAnimationTree(copy, 0.2f, true);
    SampleTreeBones(copy);
    EXPECT_TRUE(AreSame(copy.GetPose(), pose));
}

TEST_F(AnimationTreeTest, ClipsOfOtherSkeletonsMoveBonesOfTheSameName)
{
    Skeleton skeleton;
    MakeChain(skeleton, 3);
    skeleton.mId = 1;
    for (const u32 bone : {0, 2, 1})
    {
        skeleton.mMirror.GrowAndAppend(bone);
    }
    for (const char *name : {"hips", "left", "right"})
    {
        skeleton.mBoneNames.GrowAndAppend(HashName(name));
    }
    AnimationClip *clip = MakeTurningClip("foreign", 2, 40, 40);
    clip->mSkeletonId = 2;
    clip->mTrackBones.GrowAndAppend(HashName("hips"));
    clip->mTrackBones.GrowAndAppend(HashName("right"));
    clip->mReferenceLengths.GrowAndAppend(0);
    clip->mReferenceLengths.GrowAndAppend(0.5f);
    const NameHash id = StoreClip(clip);

    const auto getPose = [&](u32 flags, u32 bone)
    {
        AnimationTree tree;
        tree.mSkeleton = &skeleton;
        AddAnimationPlayerAutoId(tree, kPlaying | flags, 0, id, nullptr);
        AdvanceAnimationTree(tree, 0.1f, true);
        SampleTreeBones(tree);
        return tree.GetPose().mBones[bone];
    };
    EXPECT_NEAR(GetPitch(getPose(0, 0).mRotation), 40, 0.01f);
    EXPECT_NEAR(GetPitch(getPose(0, 1).mRotation), 0, 0.01f);
    EXPECT_NEAR(GetPitch(getPose(0, 2).mRotation), 40, 0.01f);
    EXPECT_NEAR(getPose(0, 2).mPosition.y, -2, 1e-4f) << "this skeleton's bone is twice as long";
    EXPECT_NEAR(GetPitch(getPose(AnimationNode::Mirrored, 1).mRotation), 40, 0.01f);
    EXPECT_NEAR(GetPitch(getPose(AnimationNode::Mirrored, 2).mRotation), 0, 0.01f);
}
}
