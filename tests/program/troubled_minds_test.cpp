// Minds in the fort whose world changes: a checkpoint is loaded, their way is closed, or their partner or the entity
// that leads them disappears.

#include "ai/characters/character_controller.h"
#include "ai/guidance/guidance_entities.h"
#include "ai/navigation/nav_graph.h"
#include "ai/perception/character_brain.h"
#include "ai/tasks/follow_path.h"
#include "data/fort/fort_plan.h"
#include "data/fort/patrols.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/class_instance_table.h"
#include "flow/checkpoint.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

#include <vector>

namespace Kovra
{
namespace
{
class TroubledMinds : public testing::Test
{
protected:
    void SetUp() override { ASSERT_TRUE(mGame.StartLevel(Names::kFortLevel)); }

    static Actor *FindSentinel()
    {
        for (Actor *actor : GetActors())
        {
            if (actor->mGuidanceNode == kWallPatrol)
            {
                return actor;
            }
        }
        return nullptr;
    }

    static CharacterAiController &GetMind(const Actor &actor) { return *GetCharacterMind(actor); }

    static FollowPathTask *FindWalk(const Actor &actor)
    {
        BehaviourTask *top = GetMind(actor).GetTaskStackTop();
        return top ? static_cast<FollowPathTask *>(FindChildTaskOfType(*top, FollowPathTask::kType, true)) : nullptr;
    }

    void SaveAndRestart()
    {
        ASSERT_TRUE(mGame.ReachCheckpoint() && RestartFromCheckpoint(true));
        ASSERT_TRUE(mGame.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame.ReachPlay());
    }

    static u32 CountBlocks()
    {
        u32 count = 0;
        for (u32 i = 0; i < GetNavNodeCount(); ++i)
        {
            for (const NavLink &link : GetNavNode(i)->GetLinks())
            {
                count += link.mBlockCount;
            }
        }
        return count;
    }

    Player mGame{kQuick};
};
}

/// He is led along a spline, stands at a post, and so on. Whenever a checkpoint is loaded, he continues from there.
TEST_F(TroubledMinds, TheSentinelGoesOnAfterCheckpoints)
{
    Actor *sentinel = FindSentinel();
    ASSERT_TRUE(sentinel);
    const Vector3 start = sentinel->GetPosition();
    ASSERT_TRUE(mGame.WaitUntil([&] { return sentinel->GetPosition().x > start.x + 4; }));
    for (u32 round = 0; round < 3; ++round)
    {
        SCOPED_TRACE(round);
        const Vector3 before = FindSentinel()->GetPosition();
        const HostState state = GetMind(*FindSentinel()).GetHost().GetState();
        const u32 blocks = CountBlocks();
        SaveAndRestart();
        sentinel = FindSentinel();
        ASSERT_TRUE(sentinel);
        EXPECT_LT(Length3(sentinel->GetPosition() - before), 5) << "he has gone on while the picture came";
        EXPECT_EQ(GetMind(*sentinel).GetHost().GetState(), state);
        EXPECT_TRUE(GetMind(*sentinel).IsBusy());
        EXPECT_EQ(CountBlocks(), blocks);
        const f32 from = sentinel->GetPosition().x;
        EXPECT_TRUE(mGame.WaitUntil([&] { return std::abs(sentinel->GetPosition().x - from) > 3; }));
        EXPECT_NEAR(sentinel->GetPosition().y, start.y, 0.5f) << "on the wall";
    }
    EXPECT_EQ(mGame.TakeOutput(), "");
}

/// The tree that he follows belongs to the entity that leads him.
TEST_F(TroubledMinds, TheSentinelOutlivesHisWay)
{
    Actor *sentinel = FindSentinel();
    ASSERT_TRUE(sentinel);
    const f32 start = sentinel->GetPosition().x;
    ASSERT_TRUE(mGame.WaitUntil([&] { return sentinel->GetPosition().x > start + 2; }));
    for (u32 i = 0; i < 4; ++i)
    {
        BaseEntity *part = FindEntity(kWallPatrol + (i + 2) % 4); // the way on which he is first
        ASSERT_TRUE(part);
        DestroyEntityAndNotify(*part);
        mGame.Wait(0.5f, 1.0f / 60);
    }
    mGame.Wait(3);
    EXPECT_TRUE(GetMind(*sentinel).GetTaskStackTop()) << "he still has a mind";
    GetCharacterBrain(*sentinel)->AcquireNearestTarget(true);
    EXPECT_TRUE(mGame.WaitUntil([&] { return GetMind(*sentinel).GetCurrentTargetId() != kNoEntity; }));
    EXPECT_EQ(mGame.TakeOutput(), "");
}

/// First the hunter's current way is closed, then everything around his goal.
TEST_F(TroubledMinds, WaysAreClosedBeforeAHunter)
{
    EmptyTheFort(mGame);
    mGame.Wait(1);
    const Vector3 prey = At(-1, -8, 0);
    const u32 blocks = CountBlocks(); // of what stands about
    gLogicHooks.mPlaceObject(FindLocalPlayerActor()->GetId(), prey, {});
    FindActor(FindLocalPlayerActor()->GetId())->SetActorOptionByte(true);
    const Actor &hunter = AddEnemy("Drudge", At(-3, 9, 0));
    GetCharacterBrain(hunter)->AcquireNearestTarget(true);
    const auto walks = [&] { return FindWalk(hunter) && FindWalk(hunter)->GetPath().GetCount() > 4; };
    const auto distance = [&] { return Length3(hunter.GetPosition() - FindLocalPlayerActor()->GetPosition()); };
    ASSERT_TRUE(mGame.WaitUntil(walks, 1.0f / 60));
    std::vector<std::pair<u16, u32>> closed;
    const auto close = [&](u16 node)
    {
        for (u32 link = 0; GetNavNode(node) && link < GetNavNode(node)->mLinkCount; ++link)
        {
            SetNavLinkBlocked(node, link, true);
            closed.push_back({node, link});
        }
    };
    const NavPath &path = FindWalk(hunter)->GetPath();
    std::vector<u16> ahead;
    for (const PathPoint &point : path)
    {
        const f32 away = Length3(point.mPosition - hunter.GetPosition());
        if (point.mNode != kNoNavNode && away > 3 && away < 7)
        {
            ahead.push_back(point.mNode);
        }
    }
    ASSERT_FALSE(ahead.empty());
    for (const u16 node : ahead)
    {
        close(node);
    }
    EXPECT_TRUE(mGame.WaitUntil([&] { return distance() < 2.5f; }, 1.0f / 30)) << "round what is closed";

    // Nobody can get there any more.
    gLogicHooks.mPlaceObject(hunter.GetId(), At(-3, 9, 0), {});
    for (u32 i = 0; i < GetNavNodeCount(); ++i)
    {
        const f32 away = Length3(GetNavNode(i)->mPosition - prey);
        if (away > 3 && away < 6)
        {
            close(u16(i));
        }
    }
    mGame.Wait(4, 1.0f / 30);
    EXPECT_GT(distance(), 2.5f);
    for (const auto &[node, link] : closed)
    {
        SetNavLinkBlocked(node, link, false);
    }
    EXPECT_EQ(CountBlocks(), blocks);
    EXPECT_TRUE(mGame.WaitUntil([&] { return distance() < 2.5f; }, 1.0f / 30)) << "it is open again";
    EXPECT_EQ(mGame.TakeOutput(), "");
}

/// Some go up the tower, others come down, and there isn't room for all anywhere. Then they go back, while the player
/// watches them.
TEST_F(TroubledMinds, TheyMeetOnTheStairs)
{
    EmptyTheFort(mGame);
    const Vector3 landings[] = {At(17.3f, 19.3f, 7),
                                At(17.3f, 14.7f, 9),
                                At(12.7f, 14.7f, 11),
                                At(12.7f, 19.3f, 13),
                                At(17.3f, 19.3f, 15),
                                At(17.3f, 14.7f, 17)};
    constexpr u32 kCount = std::size(landings);
    std::vector<const Actor *> walkers;
    for (const Vector3 &landing : landings)
    {
        walkers.push_back(&AddEnemy("Drudge", landing));
    }
    mGame.Wait(0.3f);
    for (const Actor *walker : walkers)
    {
        GetMind(*walker).ClearTaskStack();
    }
    bool isWayBack = false;
    const auto areThere = [&]
    {
        // On the way back the player is held between the flights, where he sees them all.
        gLogicHooks.mPlaceObject(FindLocalPlayerActor()->GetId(), isWayBack ? At(15, 17, 11) : At(-1, -8, 0), {});
        u32 count = 0;
        for (u32 i = 0; i < kCount; ++i)
        {
            const Vector3 &goal = landings[isWayBack ? i : kCount - 1 - i];
            CharacterAiController &mind = GetMind(*walkers[i]);
            auto *walk = static_cast<FollowPathTask *>(mind.GetTaskStackTop());
            if (!walk || walk->HasFlag(BehaviourTask::Failed) || (isWayBack && walk->HasFlag(BehaviourTask::Done)))
            {
                mind.ClearTaskStack();
                walk = static_cast<FollowPathTask *>(mind.PushTask(FollowPathTask::kType, true));
                EXPECT_TRUE(walk && walk->PlanPathTo(goal) && walk->StartFollowing());
            }
            count += Length3(walkers[i]->GetPosition() - goal) < 1;
        }
        return count == kCount;
    };
    EXPECT_TRUE(mGame.WaitUntil(areThere));
    isWayBack = true;
    EXPECT_TRUE(mGame.WaitUntil(areThere));
}

/// There is room for one. The others stop beside him instead of pushing, also in front of doors and on stairs.
TEST_F(TroubledMinds, TheyWalkToTheSamePlace)
{
    struct Case
    {
        const char *mName;
        Vector3 mStart, mGoal;
        u32 mCount;
    };
    const Case cases[] = {{"into the hall", At(-5, 2, 0), At(-5, 8, 0), 4},
                          {"many", At(-5, 2, 0), At(-5, 8, 0), 9},
                          {"out of the hall", At(-5, 10, 0), At(-5, 5.5f, 0), 6},
                          {"through the back door", At(4, 12, 0), At(-1.7f, 16.2f, 0), 5},
                          {"up to the gallery", At(-4, 9.5f, 0), At(1.6f, 14.2f, 3.4f), 5},
                          {"up the stone stairs", At(-13, 3, 0), At(-14.7f, -7.4f, 5), 6}};
    constexpr f32 kStep = 0.25f, kLongest = 30; // seconds
    struct Walker
    {
        Actor *mActor;
        Vector3 mPlace;
        f32 mHeldUp = 0, mLongestHeldUp = 0; // seconds
    };
    EmptyTheFort(mGame);
    gLogicHooks.mPlaceObject(FindLocalPlayerActor()->GetId(), At(10, -8, 0), {});
    for (const Case &each : cases)
    {
        SCOPED_TRACE(each.mName);
        std::vector<Walker> walkers;
        for (u32 i = 0; i < each.mCount; ++i)
        {
            const Vector3 aside = At(0.9f * (f32(i % 3) - 1), -0.9f * f32(i / 3), 0);
            walkers.push_back({&AddEnemy("Drudge", each.mStart + aside)});
        }
        mGame.Wait(0.3f);
        for (const Walker &walker : walkers)
        {
            CharacterAiController &mind = GetMind(*walker.mActor);
            mind.ClearTaskStack();
            auto *walk = static_cast<FollowPathTask *>(mind.PushTask(FollowPathTask::kType, true));
            ASSERT_TRUE(walk && walk->PlanPathTo(each.mGoal) && walk->StartFollowing());
        }
        u32 walking = each.mCount;
        for (f32 time = 0; time < kLongest && walking > 0; time += kStep)
        {
            mGame.Wait(kStep);
            walking = 0;
            for (Walker &walker : walkers)
            {
                const BehaviourTask *walk = GetMind(*walker.mActor).GetTaskStackTop();
                const bool isWalking = walk && !walk->HasFlag(BehaviourTask::Done);
                const Vector3 place = walker.mActor->GetPosition();
                const f32 way = Length3(place - std::exchange(walker.mPlace, place));
                walker.mHeldUp = isWalking && way < 0.1f ? walker.mHeldUp + kStep : 0;
                walker.mLongestHeldUp = std::max(walker.mLongestHeldUp, walker.mHeldUp);
                walking += isWalking;
            }
        }
        EXPECT_EQ(walking, 0u);
        for (const Walker &walker : walkers)
        {
            EXPECT_LT(walker.mLongestHeldUp, 2);
            EXPECT_LT(Length3(walker.mActor->GetPosition() - each.mGoal), 4);
            DestroyEntityAndNotify(*walker.mActor);
        }
        mGame.Wait(0.2f);
    }
}

/// A character who helps another one up comes to his side, from a place a step further out. He stays on that side when
/// he is there.
TEST_F(TroubledMinds, ThereIsRoomBesideAPartner)
{
    constexpr NameHash kBeside = 0x181C9CC1, kFurtherOut = 0xD5F35748;
    EmptyTheFort(mGame);
    mGame.Wait(1);
    const EntityId partner = FindLocalPlayerActor()->GetId();
    const Vector3 place = At(-1, -8, 0);
    gLogicHooks.mPlaceObject(partner, place, {});
    Actor &helper = AddEnemy("Rifleman", place + At(3, 0, 0));
    helper.SetTeam(FindActor(partner)->GetTeam());
    mGame.Wait(0.2f);
    const auto ask = [&](NameHash key)
    {
        TypedValue value;
        Vector3 answer;
        EXPECT_TRUE(helper.GetProperty(key, value, nullptr) && value.GetVector3Value(answer));
        return answer;
    };
    EXPECT_TRUE(ask(kBeside) == Vector3()) << "of nobody";
    helper.mPartner = partner;
    const Vector3 beside = ask(kBeside), out = ask(kFurtherOut), middle = FindActor(partner)->GetPosition();
    EXPECT_NEAR(Length3(beside - middle), 1, 0.01f);
    EXPECT_NEAR(Length3(out - middle), 2.5f, 0.01f);
    EXPECT_NEAR(Length3(out - beside), 1.5f, 0.01f);
    EXPECT_LT(Length3(out - helper.GetPosition()), Length3(2 * middle - out - helper.GetPosition())) << "on his side";
    gLogicHooks.mPlaceObject(helper.GetId(), beside, {});
    EXPECT_TRUE(ask(kBeside) == beside);
}

/// All kinds of enemies fight a player who disappears in the next moment, at any frame rate.
TEST_F(TroubledMinds, TheirEnemyVanishes)
{
    for (const f32 frame : {0.2f, 1.0f / 240})
    {
        SCOPED_TRACE(frame);
        EmptyTheFort(mGame);
        mGame.Wait(0.5f);
        FindActor(FindLocalPlayerActor()->GetId())->SetActorOptionByte(true);
        const Vector3 yard = At(-1, -8, 0);
        std::vector<EntityId> crowd;
        for (const char *kind : {"Drudge", "Climber", "Fuse", "Rifleman", "Marksman", "Captain"})
        {
            crowd.push_back(AddEnemy(kind, yard + At(f32(crowd.size()) * 1.6f - 4, 5, 0)).GetId());
        }
        Actor &prey = AddEnemy("Soldier", yard);
        prey.SetTeam(FindActor(FindLocalPlayerActor()->GetId())->GetTeam());
        prey.SetActorOptionByte(true);
        const EntityId id = prey.GetId();
        mGame.Wait(0.3f, 0.1f);
        for (const EntityId each : crowd)
        {
            GetCharacterBrain(*FindActor(each))->AcquireNearestTarget(false);
        }
        mGame.Wait(1.5f, frame);
        u32 know = 0;
        for (const EntityId each : crowd)
        {
            know += FindActor(each) && GetMind(*FindActor(each)).GetCurrentTargetId() == id;
        }
        EXPECT_GT(know, 0u);
        DestroyEntityAndNotify(prey);
        mGame.Wait(1.5f, frame);
        for (const EntityId each : crowd)
        {
            const Actor *actor = FindActor(each);
            if (actor && actor->GetHealth() > 0)
            {
                EXPECT_FALSE(GetCharacterBrain(*actor)->GetTargetMemory().FindRecord(id));
                EXPECT_TRUE(GetMind(*actor).GetTaskStackTop());
            }
        }
    }
    EXPECT_EQ(mGame.TakeOutput(), "");
}
}
