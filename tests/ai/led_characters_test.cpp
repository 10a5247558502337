// Messages between the trees of characters and the entities that lead them.

#include "ai/behaviour/tree_registry.h"
#include "ai/guidance/guidance_task.h"
#include "ai/navigation/nav_graph.h"
#include "ai/navigation/nav_store.h"
#include "ai/navigation/navigation.h"
#include "core/streams/record_fields.h"
#include "entity/messages/message_router.h"
#include "game/objects/physics_object.h"
#include "physics/nearby_bodies.h"
#include "tests/ai/character_mind_fixture.h"

namespace Kovra
{
namespace
{
class LedCharacters : public CharacterMindTest
{
protected:
    void SetUp() override
    {
        CharacterMindTest::SetUp();
        EntityMessage activate;
        activate.mId = MessageId::Activate;
        mMind->HandleMessage(activate);
        ASSERT_TRUE(mMind->IsRunning());
    }

    template <class Payload>
    void Tell(MessageId id, const Payload &payload)
    {
        EntityMessage *message = CreateEntityMessage(id, payload);
        message->mAddress = message->mSecondId = mActor->GetId();
        PostEntityMessage(message);
    }

    /// Sends the message to all characters at the place.
    template <class Payload>
    static void TellThose(GuidanceNode &place, MessageId id, const Payload &payload)
    {
        EntityMessage *message = CreateEntityMessage(id, payload);
        message->mAddress = message->mSecondId = place.GetId();
        PostEntityMessage(message);
    }

    static GuidanceNode &AddNode(const Vector3 &place, BehaviourNode *tree)
    {
        auto *node = new GuidanceNode(kNoEntity);
        node->mPosition = place;
        EXPECT_TRUE(!tree || node->mTree.Own(tree, std::to_string(node->GetId()).c_str()));
        return *node;
    }

    static EntityId AddWay(const GuidanceNode &from, const GuidanceNode &to, SplineTravel kind = SplineTravel::BySpline)
    {
        auto *spline = new GuidanceSpline(kNoEntity);
        const Vector3 points[] = {from.mPosition, to.mPosition};
        EXPECT_TRUE(spline->Connect(from.GetId(), to.GetId(), points));
        auto *travel = new StateMachineNodeB;
        travel->mTravel = kind;
        EXPECT_TRUE(spline->mTree.Own(travel, std::to_string(spline->GetId()).c_str()));
        return spline->GetId();
    }

    EntityId GetPlace() const
    {
        BehaviourTask *top = mMind->GetTaskStackTop();
        return top && top->mType == GuidanceTask::kType ? static_cast<GuidanceTask *>(top)->GetCurrentEntity()
                                                        : kNoEntity;
    }
};
}

/// The node's tree decides where to go next. By chance alone, characters would go there once in eight times.
TEST_F(LedCharacters, GoWhereTheNodeSends)
{
    GuidanceNode &goal = AddNode({0, 0, 9}, nullptr);
    GuidanceNode &start = AddNode({}, nullptr);
    std::vector<EntityId> ways;
    for (u32 i = 0; i < 8; ++i)
    {
        ways.push_back(AddWay(start, goal));
    }
    ASSERT_TRUE(start.mTree.Own(MakeNode(114, {MakeEntityIdValue(ways[5])}), "start"));
    start.SetNodeLinks(ways);
    Tell(MessageId::EnterGuidanceNode, GuidanceNodePayload{.mNode = start.GetId(), .mPlaces = 1});
    ASSERT_EQ(GetPlace(), start.GetId());
    for (u32 i = 0; i < 4 && GetPlace() == start.GetId(); ++i)
    {
        mMind->Think(0.1f);
    }
    EXPECT_EQ(GetPlace(), ways[5]);
    EXPECT_EQ(start.GetUsers().mCount, 0u);
    EXPECT_EQ(goal.GetComing(), 1u);
    DestroyEntityAndNotify(*mActor);
    FlushDestroyQueue();
    EXPECT_EQ(goal.GetComing(), 0u);
}

/// Each way is as likely as its weight says, which level logic may change.
TEST_F(LedCharacters, GoWhereLevelLogicWants)
{
    GuidanceNode &goal = AddNode({0, 0, 9}, nullptr);
    auto *post = new StateMachineNodeA;
    post->mActs = true;
    post->mWait = NodeWait::ForTime;
    post->mLeastWait = post->mMostWait = 100;
    GuidanceNode &start = AddNode({}, post);
    std::vector<EntityId> ways;
    for (u32 i = 0; i < 8; ++i)
    {
        ways.push_back(AddWay(start, goal));
    }
    start.SetNodeLinks(ways);
    struct
    {
        u32 mCount = 1;
        LinkWeight mWeight;
    } weights;
    weights.mWeight.mNode = ways[6];
    weights.mWeight.mWeight = 1;
    weights.mWeight.mIsSet = true;
    TellThose(start, MessageId::SetLinkWeights, weights);
    Tell(MessageId::EnterGuidanceNode, GuidanceNodePayload{.mNode = start.GetId(), .mPlaces = 1});
    mMind->Think(0.1f);
    ASSERT_EQ(GetPlace(), start.GetId());
    TellThose(start, MessageId::LeaveGuidanceNode, 0u);
    mMind->Think(0.1f);
    mMind->Think(0.1f);
    EXPECT_EQ(GetPlace(), ways[6]);
}

/// Opens 9 m of ground ahead of the character.
static void LoadGround()
{
    StartNavigation();
    NavGraph graph;
    ASSERT_TRUE(graph.mNodes.ReserveArray(2) && graph.mLinks.ReserveArray(2));
    for (const u16 other : {1, 0})
    {
        graph.mNodes.AppendToArray({.mPosition = {0, 0, other ? 0.0f : 9.0f}, .mLinkCount = 1, .mRadius = 500});
        graph.mLinks.AppendToArray({.mTarget = other, .mCost = 900});
    }
    ASSERT_TRUE(FinishNavGraph(graph));
    ChunkFileWriter file;
    WriteNavigationGraph(file, graph);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "way"));
}

/// Nothing moves the character's body here, as if his way were blocked.
TEST_F(LedCharacters, ArePutAtTheEndOfTheirWayOnlyWhereNoPlayerSeesIt)
{
    ASSERT_NO_FATAL_FAILURE(LoadGround());
    const GuidanceNode &goal = AddNode({0, 0, 9}, nullptr);
    GuidanceNode &start = AddNode({}, nullptr);
    const EntityId way = AddWay(start, goal, SplineTravel::OnFoot);
    start.SetNodeLinks({&way, 1});
    const Actor &player = AddCharacter(kFirstPlayer, {0, 0, 1.2f});
    Tell(MessageId::EnterGuidanceNode, GuidanceNodePayload{.mNode = start.GetId(), .mPlaces = 1});
    const auto think = [&]
    {
        for (u32 i = 0; i < 150; ++i)
        {
            mMind->Think(0.1f);
        }
    };
    think();
    EXPECT_LT(mActor->GetPosition().z, 1);
    FindActor(player.GetId())->SetTransform({0, 0, 25}, {}, false);
    think();
    EXPECT_LT(mActor->GetPosition().z, 1);
    FindActor(player.GetId())->SetTransform({0, 0, 90}, {}, false);
    think();
    EXPECT_NEAR(mActor->GetPosition().z, 9, 0.1f);
    StopNavigation();
}

/// A walk that something interrupts doesn't go on by itself.
TEST_F(LedCharacters, StandStillWhileTheyDoSomethingElse)
{
    constexpr u32 kWalk = 107, kIdle = 103, kAbove = 0, kInstead = 1;
    ASSERT_NO_FATAL_FAILURE(LoadGround());
    const TypedValue goal = MakeVector3Value({0, 0, 9}), none = MakeFloatValue(0);
    for (BehaviourNode *node : {MakeNode(kWalk, {goal, none, none, MakeFloatValue(0.2f)}), MakeNode(kIdle, {})})
    {
        auto *tree = new BehaviourTree;
        tree->mTreeId = node->mClassId;
        tree->mRoot = node;
        tree->mNodeCount = 1;
        ASSERT_TRUE(RegisterBehaviourTree(tree));
    }
    const auto run = [this](u32 how, u32 tree)
    {
        Tell(MessageId::ReplaceBehaviourTree, KeyValuePayload{how, i32(tree)});
        for (u32 i = 0; i < 3; ++i)
        {
            mMind->Think(0.1f);
        }
        return mActor->mSpeedClass;
    };
    ASSERT_NE(run(kInstead, kWalk), SpeedClass::Idle);
    EXPECT_EQ(run(kAbove, kIdle), SpeedClass::Idle);
    MemoryStream checkpoint;
    WriteRecord(checkpoint, *mMind);
    checkpoint.SetPosition(0);
    ReadRecord(checkpoint, *mMind);
    mMind->Think(0.1f);
    EXPECT_EQ(mActor->mSpeedClass, SpeedClass::Idle);

    ASSERT_NE(run(kInstead, kWalk), SpeedClass::Idle);
    Tell(MessageId::PauseAi, EntityFlagPayload{0, true});
    EXPECT_EQ(mActor->mSpeedClass, SpeedClass::Idle);
    mMind->ClearTaskStack();
    ClearBehaviourTrees();
    StopNavigation();
}

/// Others can walk through them on ways that allow it, also after a checkpoint.
TEST_F(LedCharacters, LetOthersPass)
{
    const GuidanceNode &goal = AddNode({0, 0, 9}, nullptr);
    GuidanceNode &start = AddNode({}, nullptr);
    const EntityId way = AddWay(start, goal);
    GetGuidanceSplines().FindClassInstance(way)->mGuideFlags = 0;
    start.SetNodeLinks({&way, 1});
    const auto isInTheWay = []
    {
        DynamicArray<NearbyBody> bodies;
        CollectNearbyBodies(bodies, {{-20, 20}, {-20, 20}, {-20, 20}}, ~0u);
        return !bodies.IsEmpty();
    };
    EXPECT_TRUE(isInTheWay());
    Tell(MessageId::EnterGuidanceNode, GuidanceNodePayload{.mNode = start.GetId(), .mPlaces = 1});
    mMind->Think(0.1f);
    ASSERT_EQ(GetPlace(), way);
    EXPECT_FALSE(isInTheWay());

    MemoryStream checkpoint;
    WriteRecord(checkpoint, *mMind);
    mMind->GetHost().SetBodyEnabled(true); // as that of a new character
    checkpoint.SetPosition(0);
    ReadRecord(checkpoint, *mMind);
    mMind->Think(0.1f);
    EXPECT_FALSE(isInTheWay());
}

TEST_F(LedCharacters, ThingsAreLedToo)
{
    const GuidanceNode &goal = AddNode({0, 0, 3}, nullptr);
    GuidanceNode &start = AddNode({}, nullptr);
    const EntityId way = AddWay(start, goal);
    start.SetNodeLinks({&way, 1});
    auto *cart = new PhysicsObject(kNoEntity);
    StartObject(*cart);
    cart->CreateAiController();
    AiController *mind = FindAiControllerById(cart->GetId());
    ASSERT_TRUE(mind);
    for (EntityMessage *message :
         {CreateEntityMessage(MessageId::Activate),
          CreateEntityMessage(MessageId::EnterGuidanceNode, GuidanceNodePayload{.mNode = start.GetId()})})
    {
        mind->HandleMessage(*message);
        ReleaseEntityMessage(message);
    }
    for (u32 i = 0; i < 30; ++i)
    {
        mind->Think(0.1f);
    }
    EXPECT_EQ(cart->GetPosition().z, 3);
}

TEST_F(LedCharacters, GoRoundWhatTheyCouldntCrossForAWhile)
{
    const NavLink link{.mTypes = NavLinkRestrictive};
    mMind->GetHostRecord().mLinkMask = 0;
    mMind->GetHostRecord().AvoidLinks(NavLinkRestrictive);
    EXPECT_FALSE(mMind->GetHostRecord().AcceptLink(link));
    gFrameTimer.mScaledTime += 60;
    EXPECT_TRUE(mMind->GetHostRecord().AcceptLink(link));
}

/// A place that calls characters. Nobody comes before it is switched on.
TEST_F(LedCharacters, OneOfThemIsCalledToAPlace)
{
    auto &place = *new GuidanceAttractor(kNoEntity);
    place.mPosition = {0, 0, 4};
    place.mOrder = 1; // the nearest first
    place.mRadius = 9;
    auto *post = new StateMachineNodeA;
    post->mActs = true;
    post->mWait = NodeWait::ForTime;
    post->mLeastWait = post->mMostWait = 100;
    ASSERT_TRUE(place.mTree.Own(post, "post") && place.mWayTree.Own(new StateMachineNodeC, "way"));
    place.SetEntityEnabled(false);
    auto &controller = *new AttractorController(kNoEntity);
    controller.mAttractors.GrowAndAppend(place.GetId());

    const std::pair<EntityId, Vector3> others[] = {{kNoEntity, {0, 0, 8}}, {kNoEntity, {0, 0, 20}}};
    std::vector<CharacterAiController *> minds{mMind};
    for (const auto &[id, position] : others)
    {
        Actor &other = AddCharacter(id, position);
        other.CreateAiController();
        minds.push_back(GetCharacterMind(other));
        EntityMessage activate;
        activate.mId = MessageId::Activate;
        minds.back()->HandleMessage(activate);
    }
    mActor->SetTransform({0, 0, 1}, {}, false);
    gFrameTimer.mScaledFrameTime = 0.1f;
    const auto think = [&]
    {
        for (u32 i = 0; i < 10; ++i)
        {
            place.Update();
            for (CharacterAiController *mind : minds)
            {
                mind->Think(0.1f);
            }
        }
    };
    think();
    EXPECT_EQ(place.GetOccupant(), kNoEntity);

    controller.OnActivated();
    think();
    EXPECT_EQ(place.GetOccupant(), mActor->GetId());
    EXPECT_EQ(GetPlace(), place.GetId());
    EXPECT_EQ(place.GetUsers().mCount, 1u);
    EXPECT_FALSE(minds[1]->IsBusy() || minds[2]->IsBusy());
    EXPECT_NEAR(mActor->GetPosition().z, 4, 0.1f);

    // A character who is told to leave goes, and the next one comes.
    TellThose(place, MessageId::FinishGuidance, FlagPayload{0});
    mMind->Think(0.1f);
    EXPECT_FALSE(mMind->IsBusy());
    EXPECT_EQ(place.GetOccupant(), kNoEntity);
    DestroyEntityAndNotify(*mActor);
    minds.erase(minds.begin());
    FlushDestroyQueue();
    think();
    EXPECT_TRUE(minds[0]->IsBusy());
    EXPECT_FALSE(minds[1]->IsBusy()) << "too far away";
    controller.OnDeactivated();
    EXPECT_EQ(place.GetOccupant(), kNoEntity);
}

/// A node whose tree sends a character back to itself doesn't restart for ever.
TEST_F(LedCharacters, ArentSentWhereTheyAre)
{
    GuidanceNode &post = AddNode({}, nullptr);
    ASSERT_TRUE(post.mTree.Own(MakeNode(106, {MakeEntityIdValue(post.GetId())}), "post"));
    Tell(MessageId::EnterGuidanceNode, GuidanceNodePayload{.mNode = post.GetId()});
    ASSERT_TRUE(mMind->IsBusy());
    for (u32 i = 0; i < 4; ++i)
    {
        mMind->Think(0.1f);
    }
    EXPECT_FALSE(mMind->IsBusy()) << "its tree has failed";
    EXPECT_EQ(post.GetUsers().mCount, 0u);
}
}
