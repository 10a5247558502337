#include "animation/animation_request.h"
#include "animation/character/action_clips.h"
#include "animation/character/animation_controller.h"
#include "animation/character/clip_names.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/animation/test_clips.h"

namespace Kovra
{
namespace
{
constexpr NameHash kTable = 77;
constexpr u32 kBones = 4;

/// A figure whose clips bend all bones by an angle of their own, so that a pose tells what plays.
class AnimationControllerTest : public AnimationTest
{
protected:
    void SetUp() override
    {
        MakeChain(mSkeleton, kBones);
        mTree.mSkeleton = &mSkeleton;
        AnimationClip *rest = new AnimationClip;
        rest->mName.AssignText("bdgapbbd");
        rest->mFlags = AnimationClip::Additive;
        ASSERT_EQ(StoreClip(rest), 0x2370C850u);

        PoseTable *table = new PoseTable;
        for (const PoseAim aim : {PoseAim::Aim, PoseAim::Ready, PoseAim::Neutral})
        {
            AddStance(*table, aim, PoseStance::Stand, 0, 1);
            AddStance(*table, aim, PoseStance::Crouch, 60, 2);
        }
        ASSERT_TRUE(StorePoseTable(kTable, table));
        mController.mState.mPoseTable = kTable;
        mController.Init();
    }

    void TearDown() override
    {
        mController.Shutdown();
        ClearBlendNodeChildren(*mTree.mRoot);
        ClearPoseTables();
        AnimationTest::TearDown();
    }

    static NameHash MakeClip(f32 angle, f32 duration)
    {
        const std::string name = "bend." + std::to_string(i32(angle));
        AnimationClip *clip = MakeTurningClip(name.c_str(), kBones, angle, angle, duration);
        const RotationKey keys[] = {{{}, 0}, {{}, 1}};
        const Vector3 way[] = {{}, {0, 0, duration}};
        EXPECT_TRUE(SetClipRootTrack(*clip, keys, way));
        clip->mEvents.GrowAndAppend({0.5f, 0.5f, 1}); // a step
        return StoreAnimationClip(clip)->mNameHash;
    }

    /// Idle bends by the base; walking by 10 more ahead, 20 to the right, 30 to the left; running by 40.
    void AddStance(PoseTable &table, PoseAim aim, PoseStance stance, f32 base, f32 cycle)
    {
        table.At(aim, stance, PoseSpeed::Idle) = new PoseTableEntry;
        table.At(aim, stance, PoseSpeed::Idle)->mClips = {.mClip = MakeClip(base, 3), .mHitReaction = HashName("man")};
        PoseTableEntry *walk = table.At(aim, stance, PoseSpeed::Slow) = new PoseTableEntry;
        PoseEntryGroup *group = walk->AddGroup();
        group->mStart = -kPi / 2;
        group->mEnd = kPi / 2;
        group->mItemCount = 3;
        group->mItems[0] = {-kPi / 2, 0, {.mClip = MakeClip(base + 30, cycle)}};
        group->mItems[1] = {0, 0, {.mClip = MakeClip(base + 10, cycle)}};
        group->mItems[2] = {kPi / 2, 0, {.mClip = MakeClip(base + 20, cycle * 0.8f)}};
        table.At(aim, stance, PoseSpeed::Medium) = new PoseTableEntry;
        table.At(aim, stance, PoseSpeed::Medium)->mClips = {.mClip = MakeClip(base + 40, cycle * 0.7f),
                                                            .mHitReaction = HashName("man")};
    }

    void Go(PoseSpeed speed, f32 angle = 0)
    {
        mController.mState.mSpeed = speed;
        mController.mState.mVelocity = Vector3{std::sin(angle), 0, std::cos(angle)} * (2.0f * f32(speed));
    }

    /// Returns how far the last bone is bent.
    f32 Run(f32 seconds, f32 dt = 1.0f / 60)
    {
        for (f32 time = 0; time < seconds - dt / 2; time += dt)
        {
            mController.Tick(dt);
            AdvanceAnimationTree(mTree, dt, true);
        }
        SampleTreeBones(mTree);
        return GetPitch(mTree.GetPose().mBones[kBones - 1].mRotation);
    }

    u32 CountNodes() const { return mTree.mPlayers.GetCount() + mTree.mBlendNodes.GetCount(); }

    Skeleton mSkeleton;
    AnimationTree mTree;
    CharacterAnimationController mController{mTree, 1};
};
}

TEST_F(AnimationControllerTest, GaitsFollowSpeedAndDirection)
{
    EXPECT_NEAR(Run(0.1f), 0, 0.1f);
    Go(PoseSpeed::Slow);
    EXPECT_NEAR(Run(1), 10, 0.1f);
    Go(PoseSpeed::Slow, kPi / 4);
    EXPECT_NEAR(Run(1), 15, 0.1f);
    Go(PoseSpeed::Slow, -kPi / 2);
    EXPECT_NEAR(Run(1), 30, 0.1f);
    Go(PoseSpeed::Slow);
    Run(1);

    // Walk and run keep one cycle while they blend, so that their feet come down together.
    Go(PoseSpeed::Medium);
    f32 bend = 10;
    while (bend < 38)
    {
        const f32 next = Run(1.0f / 60);
        EXPECT_LE(next - bend, 3) << "no jump";
        bend = next;
        f32 position = -1;
        for (const auto &entry : mTree.mPlayers)
        {
            const AnimationClipPlayer &player = *entry.mValue;
            if (player.HasFlag(AnimationNode::RootTranslation) && !player.IsFinished())
            {
                position = position < 0 ? player.GetPosition() : position;
                EXPECT_NEAR(player.GetPosition(), position, 1e-4f);
            }
        }
    }
    EXPECT_NEAR(Run(1), 40, 0.1f);
    SyncAnimationTreePose(mTree);
    EXPECT_NEAR(mTree.GetPose().mRootTranslation.z, 1, 0.01f);

    // Running against a wall.
    mController.mState.mVelocity = {0, 0, 0.1f};
    EXPECT_NEAR(Run(1), 0, 0.1f);
}

TEST_F(AnimationControllerTest, EachStepIsHeardOnce)
{
    Go(PoseSpeed::Slow, 0.5f); // between the clips of two directions
    Run(1);
    u32 steps = 0;
    f32 way = 0; // rounds of the clip
    f32 last = 0;
    for (u32 frame = 0; frame < 600; ++frame)
    {
        if (frame % 150 == 149)
        {
            Go(frame < 300 ? PoseSpeed::Medium : PoseSpeed::Slow, frame < 300 ? 0.5f : -0.8f);
        }
        Run(1.0f / 60);
        for (const auto &entry : mTree.mPlayers)
        {
            VisitClipEvents(*entry.mValue, [&](const ClipEvent &, ClipEventState) { ++steps; });
            if (entry.mValue->HasFlag(AnimationNode::FullBonePosition))
            {
                const f32 position = entry.mValue->GetPosition();
                way += position - last + (position < last ? 1 : 0);
                last = position;
            }
        }
    }
    EXPECT_GT(way, 9);
    EXPECT_NEAR(f32(steps), way, 1.5f);
}

TEST_F(AnimationControllerTest, SteadyFramesTakeNoMemory)
{
    for (const PoseSpeed speed : {PoseSpeed::Idle, PoseSpeed::Slow})
    {
        Go(speed);
        Run(2);
        EXPECT_EQ(CountAllocationsIn([this] { Run(1); }), 0u);
    }
}

TEST_F(AnimationControllerTest, LegsRestWhileAMoveHoldsThePose)
{
    const auto getPosition = [this]
    {
        f32 position = -1;
        for (const auto &entry : mTree.mPlayers)
        {
            const bool isSteps = entry.mValue->HasFlag(AnimationNode::FullBonePosition);
            position = isSteps ? entry.mValue->GetPosition() : position;
        }
        return position;
    };
    Go(PoseSpeed::Slow);
    Run(1.4f);
    EXPECT_GT(getPosition(), 0.1f);
    mController.mState.mMoveHoldsPose = true;
    for (const f32 angle : {0.0f, kPi / 4})
    {
        Go(PoseSpeed::Slow, angle);
        Run(0.55f);
        EXPECT_NEAR(getPosition(), 0, 0.03f) << angle;
    }
    mController.mState.mMoveHoldsPose = false;
    Run(0.5f);
    EXPECT_NEAR(getPosition(), 0.5f, 0.1f);
}

TEST_F(AnimationControllerTest, LegsGiveWayToAMoveAndCoverItAgain)
{
    AnimationRequest move;
    move.mClip = StoreClip(MakeTurningClip("move", kBones, 50, 50, 1));
    move.mCrossFades = move.mIsPersistent = true;
    Go(PoseSpeed::Slow);
    Run(1);
    const u32 nodes = CountNodes();
    f32 before = 10;
    const auto expectNoJump = [&]
    {
        for (u32 i = 0; i < 30; ++i)
        {
            const f32 now = Run(1.0f / 60);
            EXPECT_NEAR(now, before, 4);
            before = now;
        }
    };
    for (u32 round = 0; round < 3; ++round)
    {
        move.mLayer = mController.AddMoveLayer(0.2f, 0.2f);
        ASSERT_TRUE(move.Play(mTree, false));
        mController.mState.mMoveReplacesStance = true;
        mController.mState.mStance = PoseStance::Crouch;
        expectNoJump();
        EXPECT_NEAR(before, 50, 0.1f) << "they rest, also in a new stance";
        Run(1);
        mController.mState.mMoveReplacesStance = false;
        expectNoJump();
        EXPECT_NEAR(before, 70, 0.1f);
    }
    EXPECT_LE(CountNodes(), nodes + 1) << "what is covered has gone";
}

TEST_F(AnimationControllerTest, NewStanceFadesOverTheOldOne)
{
    Run(0.1f);
    const u32 nodes = CountNodes();
    mController.mState.mStance = PoseStance::Crouch;
    f32 before = 0;
    for (u32 i = 0; i < 20; ++i)
    {
        const f32 now = Run(1.0f / 60);
        EXPECT_GE(now, before);
        EXPECT_LT(now - before, 6);
        before = now;
    }
    EXPECT_LT(before, 60) << "it takes 0.35 seconds";
    EXPECT_NEAR(Run(0.5f), 60, 0.1f);
    EXPECT_LE(CountNodes(), nodes + 1) << "what it covers has gone";
}

TEST_F(AnimationControllerTest, OldNodesDontPileUp)
{
    RandomState random{5, 5};
    for (u32 i = 0; i < 2000; ++i)
    {
        Go(PoseSpeed(RandomIntInRange(random, 0, 2)), RandomFloatInRange(random, -3, 3));
        mController.mState.mStance = RandomUnitFloat(random) < 0.1f ? PoseStance::Crouch : PoseStance::Stand;
        mController.mState.mIsAiming = RandomUnitFloat(random) < 0.3f;
        Run(RandomFloatInRange(random, 0.01f, 0.3f), 0.02f);
        ASSERT_LT(CountNodes(), 100u);
    }
    Go(PoseSpeed::Slow);
    mController.mState.mStance = PoseStance::Stand;
    EXPECT_NEAR(Run(2), 10, 0.1f);
    EXPECT_LT(CountNodes(), 18u);
}

/// Blueprints of the weapon that it holds.
static void LoadWeaponClips()
{
    AnimationClip *reload = new AnimationClip; // arms alone
    reload->mName.AssignText("reload");
    reload->mDuration = 1;
    const RotationKey key{TurnAbout({1, 0, 0}, -60), 0};
    const Vector3 position{0, -1, 0};
    EXPECT_TRUE(AddClipTrack(*reload, {}, {}) && AddClipTrack(*reload, {}, {}) && AddClipTrack(*reload, {}, {}) &&
                AddClipTrack(*reload, {&key, 1}, {&position, 1}));
    StoreClip(reload);
    StoreClip(MakeTurningClip("shot", kBones, 5, 5, 0.2f, AnimationClip::Additive));
    StoreClip(MakeTurningClip("prone.reload", kBones, -80, -80));
    StoreClip(MakeTurningClip("draw", kBones, 33, 33, 2));

    const BlueprintAttributeData clips[] = {BlueprintAttributeData::Hash("Reload", HashName("reload")),
                                            BlueprintAttributeData::Hash("Reload.Crouch", HashName("prone.reload")),
                                            BlueprintAttributeData::Hash("Shot", HashName("shot")),
                                            BlueprintAttributeData::Hash("ActionClips", HashName("flinches")),
                                            BlueprintAttributeData::Hash("DeathClips", HashName("deaths"))};
    const BlueprintData weapon{HashName("rifle"), 0, clips};
    StoreClip(MakeTurningClip("back", kBones, 20, 20, 0.5f, AnimationClip::Additive));
    StoreClip(MakeTurningClip("front", kBones, -20, -20, 0.5f, AnimationClip::Additive));
    StoreClip(MakeTurningClip("death", kBones, 0, 90));
    StoreClip(MakeTurningClip("trips", kBones, 7, 7, 2, AnimationClip::Additive));
    StoreClip(MakeTurningClip("buckles", kBones, 13, 13, 2, AnimationClip::Additive));
    StoreClip(MakeTurningClip("falters", kBones, 3, 3, 2, AnimationClip::Additive));
    const BlueprintAttributeData flinches[] = {
        BlueprintAttributeData::Hash("Torso.BackHit.Anim1", HashName("back")),
        BlueprintAttributeData::Hash("Torso.FrontHit.Anim1", HashName("front")),
        BlueprintAttributeData::Hash("Legs.FrontHit.Anim1", HashName("trips")),
        BlueprintAttributeData::Hash("Legs.BackHit.Anim1", HashName("buckles")),
        BlueprintAttributeData::Hash("Legs.InCompany.Anim1", HashName("falters")),
        BlueprintAttributeData::Hash("Legs.InCompany.Instead01", HashName("trips"))};
    StoreClip(MakeTurningClip("topples", kBones, 0, 60));
    const BlueprintAttributeData deaths[] = {BlueprintAttributeData::Hash("Torso.FrontHit.Anim1", HashName("death")),
                                             BlueprintAttributeData::Integer("Head.FrontHit.NumberOfVersions", 2),
                                             BlueprintAttributeData::Hash("Head.FrontHit.Anim1", HashName("death")),
                                             BlueprintAttributeData::Hash("Head.FrontHit.Anim2", HashName("topples"))};
    const BlueprintAttributeData moods[] = {BlueprintAttributeData::Hash("Calm.Anim1", HashName("back")),
                                            BlueprintAttributeData::Hash("Startled.Anim1", HashName("startled")),
                                            BlueprintAttributeData::Hash("Fighting.Anim1", HashName("fighting"))};
    const BlueprintData sets[] = {
        {HashName("flinches"), 0, flinches}, {HashName("deaths"), 0, deaths}, {HashName("moods"), 0, moods}};
    const BlueprintAttributeData felt[] = {BlueprintAttributeData::Bool("Torso.PlayTorsoReaction", true),
                                           BlueprintAttributeData::Float("Torso.TorsoUseHitDirection", 1),
                                           BlueprintAttributeData::Bool("Arms.PlayLegsReaction", true)};
    const BlueprintData man{HashName("man"), 0, felt};
    const BlueprintCategoryData categories[] = {
        {kWeaponClipsCategory, {&weapon, 1}, {}}, {kClipSetCategory, sets, {}}, {kHitReactionCategory, {&man, 1}, {}}};
    InitBlueprints();
    ChunkFileWriter file;
    WriteBlueprintsChunk(file, categories);
    MemoryStream stream(file.Finish());
    EXPECT_TRUE(ReadChunks(stream, "weapon clips"));
}

TEST_F(AnimationControllerTest, HandsReloadWhileTheLegsWalk)
{
    LoadWeaponClips();
    WeaponAnimationState weapon;
    mController.mState.mWeaponClips = HashName("rifle");
    mController.mState.mWeaponAnimation = &weapon;
    Go(PoseSpeed::Slow);
    Run(1);
    const u32 nodes = CountNodes();
    ASSERT_NE(PlayWeaponAction(mController, weapon, WeaponAction::ReloadEmpty), 0u) << "as a plain reload";
    EXPECT_NEAR(Run(0.1f), (10 - 60) / 2, 5) << "half-way in";
    EXPECT_NEAR(Run(0.3f), -60, 0.1f);
    EXPECT_NEAR(GetPitch(mTree.GetPose().mBones[1].mRotation), 10, 0.1f);
    EXPECT_TRUE(IsWeaponActionPlaying(mController, weapon));
    EXPECT_FALSE(IsWeaponActionPlaying(mController, weapon, WeaponAction::Shot));

    // Down, with the clip for that, from the same point.
    mController.mState.mStance = PoseStance::Crouch;
    Run(0.3f);
    EXPECT_EQ(weapon.mLastClip, HashName("prone.reload"));
    const AnimationClipPlayer *player = FindAnimationNode(mTree, weapon.mClipNode);
    ASSERT_TRUE(player);
    EXPECT_GT(player->GetPosition(), 0.5f);
    EXPECT_NEAR(Run(1.5f), 70, 0.1f);
    EXPECT_FALSE(IsWeaponActionPlaying(mController, weapon));
    EXPECT_LE(CountNodes(), nodes + 1);

    PlayWeaponAction(mController, weapon, WeaponAction::LastShot);
    EXPECT_NEAR(Run(0.1f), 75, 0.5f);
    EXPECT_NEAR(Run(0.5f), 70, 0.1f);
    EXPECT_LE(CountNodes(), nodes + 1);

    // An action that isn't the weapon's own goes on when he gets up, although he reloaded last.
    PlayWeaponAction(mController, weapon, WeaponAction::Reload);
    Run(1.5f);
    mController.PlayActionA(HashName("draw"));
    Run(0.3f);
    mController.mState.mStance = PoseStance::Stand;
    EXPECT_NEAR(Run(0.5f), 33, 0.1f);
    ClearBlueprints();
}

TEST_F(AnimationControllerTest, WhoLiesAimsThoughHisFeetAreFree)
{
    constexpr f32 kLying = 15, kMost = 8; // degrees
    AnimationClip *lying = MakeTurningClip("lying", kBones, kLying, kLying);
    lying->mTagRanges.GrowAndAppend({ClipTag::FeetFree, 0, 1});
    StoreClip(lying);
    StoreClip(MakeTurningClip("aims", kBones, -kMost, kMost, 1, AnimationClip::Additive));
    PoseTable *table = new PoseTable;
    for (const PoseStance stance : {PoseStance::Prone, PoseStance::Stand})
    {
        for (const PoseSpeed speed : {PoseSpeed::Idle, PoseSpeed::Slow})
        {
            table->At(PoseAim::Ready, stance, speed) = new PoseTableEntry;
            table->At(PoseAim::Ready, stance, speed)->mClips = {.mClip = HashName("lying"),
                                                                .mAimPitchClip = HashName("aims")};
        }
    }
    ASSERT_TRUE(StorePoseTable(kTable + 1, table));
    mController.mState.mPoseTable = kTable + 1;
    mController.mState.mHasWeapon = mController.mState.mIsPlayerControlled = true;
    mController.mState.mAimDirection = Normalised({0, -1, 1}); // half-way up
    mController.mState.mStance = PoseStance::Prone;
    EXPECT_NEAR(Run(1), kLying + kMost / 2, 0.1f);
    mController.mState.mStance = PoseStance::Stand; // as somebody who vaults
    EXPECT_NEAR(Run(1), kLying, 0.1f);
}

TEST_F(AnimationControllerTest, TheStartledFightOnUntilTheyCalmDown)
{
    StoreClip(MakeTurningClip("startled", kBones, 4, 4, 0.7f, AnimationClip::Additive));
    StoreClip(MakeTurningClip("fighting", kBones, 9, 9, 1, AnimationClip::Additive));
    LoadWeaponClips();
    mController.mState.mMoodClips = HashName("moods");
    mController.mState.mAlertness = 2;
    EXPECT_NEAR(Run(0.4f), 4, 0.1f);
    EXPECT_NEAR(Run(1.5f), 9, 0.1f);
    EXPECT_NEAR(Run(20), 9, 0.1f);
    mController.mState.mAlertness = 0;
    EXPECT_NEAR(Run(1), 20, 0.1f);
    ClearBlueprints();
}

TEST_F(AnimationControllerTest, MindsHaveTemplatesPlayed)
{
    auto *wave = new AnimTemplate;
    wave->mId = 9;
    for (const f32 angle : {70.0f, 80.0f})
    {
        AnimTemplateEntry entry;
        entry.mFlags |= AnimTemplateEntry::NamesClip;
        entry.mClip = MakeClip(angle, 2);
        entry.mFadeOutTime = 0.2f;
        wave->mEntries.GrowAndAppend(std::move(entry));
    }
    ASSERT_TRUE(RegisterAnimTemplate(wave));
    Run(0.5f);
    const u32 nodes = CountNodes();
    mController.PlayTemplate(9, 0.5f);
    EXPECT_NEAR(Run(1), 70, 0.1f);
    EXPECT_TRUE(mController.IsPlayingTemplate());
    EXPECT_NEAR(Run(1), 80, 0.1f) << "it began half a second before it was heard of";
    mController.PlayTemplate(kNoTemplate, 0);
    EXPECT_NEAR(Run(1), 0, 0.1f);
    EXPECT_FALSE(mController.IsPlayingTemplate());
    EXPECT_EQ(CountNodes(), nodes);
    ClearAnimTemplates();
}

TEST_F(AnimationControllerTest, HitsAreSeenFromTheirSide)
{
    LoadWeaponClips();
    mController.mState.mWeaponClips = HashName("rifle");
    Run(0.1f);
    const u32 nodes = CountNodes();
    CharacterHit hit;
    for (const f32 side : {1.0f, -1.0f}) // from behind, from the front
    {
        hit.mDirection = {0, 0.3f, side};
        EXPECT_EQ(mController.ReactToHit(hit), HitOutcome::Flinches);
        EXPECT_NEAR(Run(0.15f), 20 * side, 0.5f);
        EXPECT_NEAR(Run(1.5f), 0, 0.1f);
        EXPECT_FALSE(mController.IsFlinching());
        EXPECT_EQ(CountNodes(), nodes);
    }
    hit.mZone = 15; // nothing is to be seen of a hit in the leg
    mController.ReactToHit(hit);
    EXPECT_NEAR(Run(0.15f), 0, 0.1f);

    mController.mState.mIsAlive = false;
    hit.mZone = 4;
    EXPECT_EQ(mController.ReactToKillingHit(hit), HitOutcome::Dies);
    EXPECT_NEAR(Run(1.2f), 90, 0.1f);
    EXPECT_TRUE(mController.HasDied());
    hit.mThrowsOver = true;
    EXPECT_EQ(mController.ReactToKillingHit(hit), HitOutcome::Collapses);
    ClearBlueprints();
}

TEST_F(AnimationControllerTest, ThoseWhoDieInARowDontFallAlike)
{
    LoadWeaponClips();
    mController.mState.mWeaponClips = HashName("rifle");
    CharacterHit hit;
    hit.mZone = 10;
    hit.mDirection = {0, 0, -1};
    f32 last = 0;
    for (u32 i = 0; i < 8; ++i)
    {
        mController.mState.mIsAlive = true;
        Run(0.1f);
        mController.mState.mIsAlive = false;
        EXPECT_EQ(mController.ReactToKillingHit(hit), HitOutcome::Dies);
        const f32 angle = Run(1.2f);
        EXPECT_GT(std::fabs(angle - last), 20);
        last = angle;
    }
    ClearBlueprints();
}

/// For standing characters the place of the hit counts. Running ones trip over their own speed.
TEST_F(AnimationControllerTest, RunnersTripWhenTheyAreHit)
{
    LoadWeaponClips();
    CharacterAnimationState &state = mController.mState;
    state.mWeaponClips = HashName("rifle");
    state.mIsAiDriven = true;
    CharacterHit hit;
    hit.mZone = 25; // an arm, from behind
    hit.mDirection = {0, 0, 1};
    struct Case
    {
        PoseSpeed mSpeed;
        bool mIsInCompany;
        f32 mBend;
    };
    for (const Case &test :
         {Case{PoseSpeed::Idle, false, 13}, {PoseSpeed::Medium, false, 7}, {PoseSpeed::Medium, true, 3}})
    {
        Go(test.mSpeed);
        state.mIsInCompany = test.mIsInCompany;
        const f32 before = Run(4);
        mController.ReactToHit(hit);
        EXPECT_NEAR(Run(0.6f) - before, test.mBend, 0.3f);
        Run(3);
        EXPECT_FALSE(mController.IsFlinching());
    }
    ClearBlueprints();
}

TEST_F(AnimationControllerTest, DeathEndsWithItsClip)
{
    const NameHash fall = StoreClip(MakeTurningClip("fall", kBones, 0, 90));
    Run(0.1f);
    mController.mState.mIsAlive = false;
    ASSERT_TRUE(mController.PlayDeathClip(fall));
    EXPECT_NEAR(Run(0.5f), 45, 2);
    EXPECT_FALSE(mController.HasDied());
    EXPECT_NEAR(Run(0.6f), 90, 0.1f);
    EXPECT_TRUE(mController.HasDied());
    EXPECT_FALSE(mController.PlayDeathClip(HashName("unknown")));
}
}
