#include "tests/animation/test_clips.h"

#include <map>
#include <vector>

namespace Kovra
{
namespace
{
class ClipPlayerTest : public AnimationTest
{
protected:
    void SetUp() override
    {
        MakeChain(mSkeleton, 1);
        mTree.mSkeleton = &mSkeleton;
    }

    AnimationClipPlayer &Play(NameHash clip, u32 flags = 0)
    {
        AnimationClipPlayer *player =
            AddAnimationPlayerAutoId(mTree, AnimationNode::Active | flags, 0, clip, new AnimationWeightModifier);
        player->RequestPlay();
        return *player;
    }

    void Advance(f32 dt) { AdvanceAnimationTree(mTree, dt, true); }

    void TearDown() override
    {
        ClearBlendNodeChildren(*mTree.mRoot);
        AnimationTest::TearDown();
    }

    Skeleton mSkeleton;
    AnimationTree mTree;
};
}

TEST_F(ClipPlayerTest, FinishedClipIsSeenOnceMoreAndGoes)
{
    const NameHash clip = StoreClip(MakeTurningClip("short", 1, 0, 90));
    const AnimationClipPlayer &player = Play(clip, AnimationNode::RemoveWhenFinished);
    Advance(0.75f);
    EXPECT_EQ(player.GetPosition(), 0.75f);
    EXPECT_NEAR(player.GetRemainingTime(), 0.25f, 1e-6f);
    Advance(0.5f);
    EXPECT_EQ(player.GetPosition(), 1);
    EXPECT_FALSE(player.IsFinished());
    Advance(0.1f);
    EXPECT_TRUE(player.IsFinished());
    SampleTreeBones(mTree);
    EXPECT_NEAR(GetPitch(mTree.GetPose().mBones[0].mRotation), 90, 0.01f);
    Advance(0.1f);
    EXPECT_TRUE(mTree.mRoot->mChildren.IsEmpty());
}

TEST_F(ClipPlayerTest, RangesStopsAndDelays)
{
    const NameHash clip = StoreClip(MakeTurningClip("clip", 1, 0, 90));
    AnimationClipPlayer &ranged = Play(clip, AnimationNode::Loop);
    SetPlayerRangeStart(ranged, 0.2f);
    SetPlayerRangeEnd(ranged, 0.8f);
    SetAnimationNodePosition(ranged, 0.79f);
    AnimationClipPlayer &delayed = Play(clip);
    SetPlayerStartDelay(delayed, 0.15f);
    AnimationClipPlayer &reversed = Play(clip, AnimationNode::Reversed);
    AnimationClipPlayer &ahead = Play(clip);
    SetPlayerDuration(ahead, 2);
    SetPlayerStartDelay(ahead, -0.5f);
    Advance(0.1f);
    EXPECT_NEAR(ranged.GetPosition(), 0.29f, 1e-5f);
    EXPECT_EQ(delayed.GetPosition(), 0);
    EXPECT_NEAR(reversed.GetTime(), 0.9f, 1e-6f);
    EXPECT_NEAR(ahead.GetPosition(), 0.3f, 1e-6f);
    Advance(0.1f);
    EXPECT_NEAR(delayed.GetPosition(), 0.05f, 1e-5f);

    // In the middle of the second round, and exactly at the end of the first.
    for (const f32 stop : {1.5f, 1.0f})
    {
        AnimationClipPlayer &player = Play(clip, AnimationNode::Loop);
        SetAnimationNodeStopPosition(player, stop);
        u32 frames = 0;
        while (!player.IsFinished() && ++frames < 100)
        {
            Advance(0.07f);
        }
        EXPECT_EQ(frames, u32(std::ceil(stop / 0.07f)) + 1);
        EXPECT_EQ(player.GetPosition(), stop > 1 ? 0.5f : 1.0f);
    }
}

TEST_F(ClipPlayerTest, FollowerRunsByItselfOnceItsLeaderEnds)
{
    const NameHash clip = StoreClip(MakeTurningClip("clip", 1, 0, 90));
    const NameHash other = StoreClip(MakeTurningClip("other", 1, 0, 90, 4));
    AnimationClipPlayer &leader = Play(clip, AnimationNode::RemoveOnCommand);
    SetAnimationNodePosition(leader, 0.5f);
    AnimationClipPlayer *follower =
        AddAnimationPlayerAutoId(mTree, AnimationNode::Active, 0, other, new CrossFadeEnvelopeModifier(0.2f, 0, true));
    Advance(0.1f);
    EXPECT_NEAR(follower->GetPosition(), leader.GetPosition(), 1e-6f);
    for (u32 i = 0; i < 10; ++i)
    {
        Advance(0.1f);
    }
    ASSERT_EQ(mTree.mRoot->mChildren.GetCount(), 1u) << "covered, so it went";
    const f32 position = follower->GetPosition();
    Advance(0.04f);
    EXPECT_NEAR(follower->GetPosition(), position + 0.01f, 1e-5f);
}

/// Every event and tag happens once in each round, whatever the frame times.
TEST_F(ClipPlayerTest, EventsHappenOnceInEachRound)
{
    static constexpr f32 kTimes[] = {0, 0.1f, 0.11f, 0.5f, 0.999f, 1};
    AnimationClip *clip = MakeTurningClip("steps", 1, 0, 90);
    for (const f32 &time : kTimes)
    {
        clip->mEvents.GrowAndAppend({time, time, u32(time * 1000)});
        clip->mTagRanges.GrowAndAppend({1u << u32(&time - &kTimes[0]), time, time});
    }
    clip->mEvents.GrowAndAppend({0.2f, 0.4f, 7, ClipMark::Reversed});
    const NameHash id = StoreClip(clip);
    RandomState random{7, 7};
    for (const f32 longest : {0.0f, 0.03f, 0.4f, 0.9f})
    {
        for (const u32 flags : {0u, u32(AnimationNode::Reversed)})
        {
            AnimationClipPlayer &player = Play(id, flags | AnimationNode::Loop);
            std::map<u32, u32> events;
            u32 tags[32] = {};
            f32 time = 0;
            while (time < 20.05f)
            {
                const f32 dt =
                    std::min(longest == 0 ? 1.0f / 64 : RandomFloatInRange(random, 0, longest), 20.05f - time);
                time += std::max(dt, 1e-4f);
                Advance(std::max(dt, 1e-4f));
                VisitClipEvents(player,
                                [&](const ClipEvent &event, ClipEventState state)
                                { events[event.mId] += state == ClipEventState::Passed; });
                for (u32 bit = 0; bit < 32; ++bit)
                {
                    tags[bit] += player.GetEventTags() >> bit & 1;
                }
            }
            for (u32 i = 1; i < 5; ++i)
            {
                const f32 position = flags ? 1 - kTimes[i] : kTimes[i];
                const u32 rounds = position < 0.05f ? 21 : 20;
                EXPECT_EQ(events[u32(kTimes[i] * 1000)], rounds) << kTimes[i] << ", frames up to " << longest;
                EXPECT_EQ(tags[i], rounds) << kTimes[i] << ", frames up to " << longest;
            }
            EXPECT_EQ(events[0] + events[1000], 41u) << "a loop's end is its start";
            RemoveAnimationNode(&player);
        }
    }
}

TEST_F(ClipPlayerTest, NothingHappensOutsideThePartThatPlays)
{
    AnimationClip *clip = MakeTurningClip("part", 1, 0, 90);
    for (const f32 time : {0.1f, 0.5f, 0.9f})
    {
        clip->mEvents.GrowAndAppend({time, time, u32(time * 10 + 0.5f)});
        clip->mTagRanges.GrowAndAppend({1u << u32(time * 10 + 0.5f), time - 0.05f, time + 0.05f});
    }
    const NameHash id = StoreClip(clip);
    for (const u32 flags : {0u, u32(AnimationNode::Reversed)})
    {
        AnimationClipPlayer &player = Play(id, flags | AnimationNode::Loop);
        SetPlayerRangeStart(player, 0.2f);
        SetPlayerRangeEnd(player, 0.8f);
        SetAnimationNodePosition(player, 0.2f);
        std::map<u32, u32> events;
        u32 tags = 0;
        for (u32 i = 0; i < 100; ++i)
        {
            Advance(0.06f); // 10 rounds
            VisitClipEvents(player, [&](const ClipEvent &event, ClipEventState) { ++events[event.mId]; });
            tags |= player.GetEventTags();
        }
        EXPECT_EQ(events.size(), 1u);
        EXPECT_NEAR(f32(events[5]), 10, 1);
        EXPECT_EQ(tags, 1u << 5);
        RemoveAnimationNode(&player);
    }
}

/// A path that speeds up and turns, which must be the same at any frame rate.
TEST_F(ClipPlayerTest, RootMotionAddsUpToTheTracksWay)
{
    AnimationClip *clip = MakeTurningClip("lunge", 1, 0, 0, 1.1f);
    const RotationKey keys[] = {{{}, 0}, {TurnAbout({0, 1, 0}, 20), 0.3f}, {TurnAbout({0, 1, 0}, 90), 1}};
    const Vector3 positions[] = {{}, {0, 0, 0.1f}, {0.5f, 0, 2}};
    ASSERT_TRUE(SetClipRootTrack(*clip, keys, positions));
    const NameHash id = StoreClip(clip);
    const u32 flags = AnimationNode::RootTranslation | AnimationNode::RootRotation;
    for (const f32 rate : {30.0f, 60.0f, 144.0f, 7.0f})
    {
        for (const u32 loops : {0u, u32(AnimationNode::Loop)})
        {
            AnimationClipPlayer &player = Play(id, flags | loops);
            Vector3 way;
            f32 angle = 0;
            for (f32 time = 0; time < 3.3f - 1e-4f;)
            {
                const f32 dt = std::min(1 / rate, 3.3f - time);
                time += dt;
                Advance(dt);
                SyncAnimationTreePose(mTree);
                way += mTree.GetPose().mRootTranslation * dt;
                angle += mTree.GetPose().mRootRotationAngle * mTree.GetPose().mRootRotationAxis.y * dt;
            }
            const f32 rounds = loops ? 3 : 1;
            EXPECT_NEAR(way.z, 2 * rounds, 0.002f) << rate;
            EXPECT_NEAR(way.x, 0.5f * rounds, 0.002f) << rate;
            EXPECT_NEAR(angle, kPi / 2 * rounds, 0.005f) << rate;
            RemoveAnimationNode(&player);
        }
    }
    // While the clip stands still, the keys at that place count.
    AnimationClipPlayer &paused = Play(id, flags | AnimationNode::Mirrored);
    paused.RequestPause();
    SetAnimationNodePosition(paused, 0.3f);
    Advance(0.1f);
    SyncAnimationTreePose(mTree);
    EXPECT_NEAR(mTree.GetPose().mRootTranslation.z, 1.9f / 0.77f, 1e-3f);
    EXPECT_NEAR(mTree.GetPose().mRootTranslation.x, -0.5f / 0.77f, 1e-3f);
}

namespace
{
struct FadeCase
{
    const char *mName;
    AnimationWeightModifier *(*mMakeLink)();
    f32 mStep;
    std::vector<f32> mWeights;
};
}

TEST_F(ClipPlayerTest, LinksFadeTheirClips)
{
    const NameHash clip = StoreClip(MakeTurningClip("one second", 1, 0, 90));
    const FadeCase cases[] = {
        {"at once", [] { return static_cast<AnimationWeightModifier *>(new CrossFadeEnvelopeModifier(0)); }, 0, {1, 1}},
        {"cross-fade that ends with the clip",
         [] { return static_cast<AnimationWeightModifier *>(new CrossFadeEnvelopeModifier(0.5f, 0.5f)); },
         0.25f,
         {0.5f, 1, 1, 1, 0.5f, 0}},
        {"fade-out after the clip",
         []
         {
             EnvelopeWeightModifier *link = new EnvelopeWeightModifier(0.25f, 0.5f);
             link->mPlayOnHold = true;
             return static_cast<AnimationWeightModifier *>(link);
         },
         0.25f,
         {1, 1, 1, 1, 0.5f, 0}},
        {"timed, once the clip is over",
         [] { return static_cast<AnimationWeightModifier *>(new TimedFadeOutModifier(0.5f)); },
         0.5f,
         {1, 1, 1, 0}},
        {"timed, now",
         [] { return static_cast<AnimationWeightModifier *>(new TimedFadeOutModifier(1, 0.8f)); },
         0.25f,
         {0.6f, 0.4f, 0.2f, 0}},
        {"up to a part",
         [] { return static_cast<AnimationWeightModifier *>(new ScaledEnvelopeModifier(0.4f, 0.5f, 0.5f)); },
         0.25f,
         {0.2f, 0.4f, 0.4f, 0.4f, 0.2f, 0}},
    };
    for (const FadeCase &fade : cases)
    {
        SCOPED_TRACE(fade.mName);
        Play(clip, AnimationNode::Loop);
        AnimationWeightModifier *link = fade.mMakeLink();
        AnimationClipPlayer *player =
            AddAnimationPlayerAutoId(mTree, AnimationNode::Active | AnimationNode::RemoveOnCommand, 0, clip, link);
        if (!link->IsEnvelope())
        {
            player->RequestPlay();
        }
        for (const f32 weight : fade.mWeights)
        {
            Advance(fade.mStep);
            EXPECT_NEAR(link->mWeight, weight, 1e-4f);
        }
        ClearBlendNodeChildren(*mTree.mRoot);
    }
}

TEST_F(ClipPlayerTest, ClipsBeginThoughTheOneBelowEndsWhileTheyFadeIn)
{
    Play(StoreClip(MakeTurningClip("ends", 1, 0, 90, 0.1f)), AnimationNode::RemoveWhenFinished);
    EnvelopeWeightModifier *link = new EnvelopeWeightModifier(0.2f);
    link->mPlayOnHold = true;
    const AnimationClipPlayer *player =
        AddAnimationPlayerAutoId(mTree, AnimationNode::Active, 0, StoreClip(MakeTurningClip("begins", 1, 0, 90)), link);
    for (u32 frame = 0; frame < 10; ++frame)
    {
        Advance(0.05f);
    }
    EXPECT_EQ(mTree.mPlayers.GetCount(), 1u);
    EXPECT_GT(player->GetPosition(), 0.2f);
}

TEST_F(ClipPlayerTest, GroupFadesWithItsClips)
{
    const NameHash clip = StoreClip(MakeTurningClip("clip", 1, 0, 90));
    Play(clip, AnimationNode::Loop);
    ChildEnvelopeModifier *link = new ChildEnvelopeModifier(0.5f, 0.5f, false, true, false, true);
    AnimationBlendNode *group = AddAnimationBlendNode(mTree, 9, AnimationNode::Active, 0, link);
    AnimationClipPlayer *player = AddAnimationPlayerAutoId(
        mTree, AnimationNode::Active | AnimationNode::RemoveOnCommand, 0, clip, new AnimationWeightModifier, group);
    player->RequestPlay();
    Advance(0.2f);
    EXPECT_NEAR(link->mWeight, 0.4f, 1e-5f);
    player->RequestFinish();
    Advance(0.1f); // the node is updated after its link
    Advance(0.1f);
    const f32 weight = link->mWeight;
    EXPECT_LT(weight, 0.61f);
    Advance(0.1f);
    EXPECT_NEAR(link->mWeight, weight - 0.2f, 1e-4f);

    // A new clip while it fades: in again from there.
    AddAnimationPlayerAutoId(mTree, AnimationNode::Active, 0, clip, new AnimationWeightModifier, group)->RequestPlay();
    Advance(0.05f);
    EXPECT_NEAR(link->mWeight, weight - 0.1f, 1e-4f);
}
}
