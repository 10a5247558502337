// Crowds of minds with everything happening at once, and minds that are ordered to do everything possible. Whatever
// they were doing, nothing of it is left when they are gone.

#include "ai/behaviour/node_fields.h"
#include "ai/behaviour/node_types.h"
#include "ai/behaviour/tree_registry.h"
#include "ai/characters/character_controller.h"
#include "ai/guidance/guidance_entities.h"
#include "ai/navigation/nav_graph.h"
#include "ai/navigation/navigation.h"
#include "ai/squads/squad.h"
#include "ai/tasks/task_pools.h"
#include "core/streams/memory_stream.h"
#include "data/fort/fort_plan.h"
#include "data/fort/patrols.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/nodes/cover_point.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint.h"
#include "game/objects/sniper_point.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

#include <vector>

namespace Kovra
{
namespace
{
constexpr const char *kKinds[] = {"Drudge", "Climber", "Fuse", "Rifleman", "Marksman", "Captain"};
constexpr f32 kFrame = 1.0f / 15;

/// How often things happen, as intervals in frames.
struct Pace
{
    f32 mFrame = kFrame;
    i32 mOrders = 1; // in each frame
    i32 mHit = 10, mRemoved = 15, mNodeRemoved = 150;
};
/// A frame costs a lot. So each is as long as the physics can fully make up for, and much happens in it.
constexpr Pace kDense = {0.1f, 3, 4, 5, 40};

template <class T>
const T &AnyOf(const std::vector<T> &all)
{
    return all[u32(RandomIntInRange(0, i32(all.size()) - 1))];
}

class CrowdsInTheFort : public testing::Test
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(mGame.StartLevel(Names::kFortLevel));
        Prepare();
    }

    void Prepare()
    {
        EmptyTheFort(mGame);
        mGame.Wait(1);
        FindActor(FindLocalPlayerActor()->GetId())->SetActorOptionByte(true); // nobody hurts him
        gLogicHooks.mPlaceObject(FindLocalPlayerActor()->GetId(), At(-1, -8, 0), {});
        mCrowd.clear();
        mBefore = Count();
    }

    /// Counts of everything that minds allocate or reserve.
    struct Things
    {
        u32 mTasks = 0, mMinds = 0, mRoutes = 0, mClaims = 0, mNodes = 0, mMembers = 0;
        bool operator==(const Things &) const = default;
    };
    static Things Count()
    {
        Things count{GetTaskCount(), GetAiControllers().GetCount(), GetWaitingRouteCount()};
        for (u32 i = 0; i < GetNavNodeCount(); ++i)
        {
            count.mClaims += GetNavNodeClaimCost(u16(i), kNoEntity) > 0;
        }
        for (const Node *node : GetNodes())
        {
            count.mNodes += (node->mNodeFlags & Node::InUse) != 0;
        }
        for (const GuidanceNode *node : GetGuidanceNodes())
        {
            count.mNodes += node->GetUsers().mCount + node->GetComing();
        }
        for (const Squad *squad : GetSquads())
        {
            count.mMembers += squad->GetMembers().mCount;
        }
        return count;
    }
    friend std::ostream &operator<<(std::ostream &out, const Things &count)
    {
        return out << count.mTasks << " tasks, " << count.mMinds << " minds, " << count.mRoutes << " routes, "
                   << count.mClaims << " claims, " << count.mNodes << " nodes, " << count.mMembers << " members";
    }

    void AddSomebody()
    {
        // At any place that can be reached.
        const NavNode *node = GetNavNode(u32(RandomIntInRange(0, i32(GetNavNodeCount()) - 1)));
        mCrowd.push_back(AddEnemy(kKinds[RandomIntInRange(0, 5)], node->mPosition).GetId());
    }

    /// Sends an order, half of which is missing or wrong.
    void Disturb(EntityId id)
    {
        constexpr MessageId kOrders[] = {MessageId::Activate,
                                         MessageId::Deactivate,
                                         MessageId::PauseAi,
                                         MessageId::AddTarget,
                                         MessageId::SetStance,
                                         MessageId::ReplaceBehaviourTree,
                                         MessageId::EnterGuidanceNode,
                                         MessageId::GoToGuidanceNode,
                                         MessageId::FollowGuidanceSpline,
                                         MessageId::SkipGuidanceNodes,
                                         MessageId::LeaveGuidanceNode,
                                         MessageId::FinishGuidance,
                                         MessageId::StartTimedMode,
                                         MessageId::OfferAttractor,
                                         MessageId::ReleaseFromAttractor,
                                         MessageId::EndMove,
                                         MessageId::Activate,
                                         MessageId::SenseRecord};
        const u32 size = u32(RandomIntInRange(0, 20));
        EntityMessage *message = CreateEntityMessage(kOrders[RandomIntInRange(0, std::size(kOrders) - 1)], size);
        if (!message)
        {
            return;
        }
        for (u32 i = 0; i < size; ++i)
        {
            static_cast<u8 *>(message->mPayload)[i] = u8(RandomIntInRange(0, 3) == 0 ? RandomIntInRange(0, 255) : 0);
        }
        message->mAddress = message->mSecondId = id;
        PostEntityMessage(message);
        if (RandomIntInRange(0, 9) == 0)
        {
            message = CreateEntityMessage(MessageId::EnterGuidanceNode,
                                          GuidanceNodePayload{.mNode = kWallPatrol, .mPlaces = 1, .mReplaces = 1});
            message->mAddress = message->mSecondId = id;
            PostEntityMessage(message);
        }
    }

    /// There are always 64 of them.
    void Fight(f32 seconds, const Pace &pace = {})
    {
        constexpr u32 kMost = 64;
        for (i32 frame = 0; f32(frame) * pace.mFrame < seconds; ++frame)
        {
            std::erase_if(mCrowd, [](EntityId id) { return !FindActor(id) || FindActor(id)->GetHealth() <= 0; });
            for (u32 i = 0; i < 8 && mCrowd.size() < kMost; ++i)
            {
                AddSomebody();
            }
            for (i32 i = 0; i < pace.mOrders; ++i)
            {
                Disturb(AnyOf(mCrowd));
            }
            if (frame % pace.mHit == pace.mHit - 1)
            {
                SendDamageEvent(MakeDamageEvent(HashName("Base"), AnyOf(mCrowd), 1000));
            }
            if (frame % pace.mRemoved == pace.mRemoved - 1)
            {
                DestroyEntityAndNotify(*FindActor(AnyOf(mCrowd)));
            }
            if (frame % pace.mNodeRemoved == pace.mNodeRemoved - 1) // the ground is pulled from under somebody
            {
                const Node *node = nullptr;
                for (const Node *each : GetNodes())
                {
                    const bool isTaken = each->IsKindOf(CoverpointNode::kClass) || each->IsKindOf(SniperPoint::kClass);
                    node = isTaken && each->mNodeFlags & Node::InUse ? each : node;
                }
                if (node)
                {
                    DestroyEntityAndNotify(*const_cast<Node *>(node));
                }
            }
            mGame.Frame(pace.mFrame);
        }
    }

    void TestCrowd(f32 seconds)
    {
        SeedRandom(7);
        Fight(seconds, kDense);
        Things busy = Count();
        for (u32 i = 0; i < 20 && busy.mClaims == 0; ++i) // nobody has one all the time
        {
            Fight(0.5f, kDense);
            busy = Count();
        }
        EXPECT_TRUE(busy.mTasks > 200 && busy.mClaims > 0 && busy.mNodes > mBefore.mNodes) << busy;
        EmptyTheFort(mGame);
        mGame.Wait(1);
        const Things left = Count();
        EXPECT_EQ(left, mBefore);
        // The next crowd is in the middle of it when the level ends.
        Fight(3, kDense);
        ReturnToFrontEnd();
        ASSERT_TRUE(mGame.Frame() && mGame.ReachFrontEnd());
        EXPECT_EQ(Count(), Things());
        EXPECT_EQ(mGame.TakeOutput(), "");
    }

    Player mGame{kQuick};
    std::vector<EntityId> mCrowd;
    Things mBefore;
};

/// Fills fields with any plausible value.
class Guesses final : public FieldSource
{
public:
    void Set(NodeParameter &field) override
    {
        const ActorClient *player = FindLocalPlayerActor();
        const TypedValue values[] = {
            MakeEntityRefValue(player->GetId(), kActorClass),
            MakeEntityRefValue(kWallPatrol, GuidanceNode::kClass),
            MakeVector3Value(player->GetPosition()),
            MakeFloatValue(f32(RandomIntInRange(1, 8))),
            MakeBoolValue(RandomIntInRange(0, 1)),
            MakeValue(&TypedValue::AssignEnumValue, EnumValue{u32(RandomIntInRange(0, 28)), 0}),
        };
        field = NodeParameter(values[RandomIntInRange(0, std::size(values) - 1)]);
    }
    void Set(f32 &field) override { field = f32(RandomIntInRange(0, 3)); }
    void Set(u32 &field) override { field = u32(RandomIntInRange(0, 4)); }
    void Set(bool &field) override { field = RandomIntInRange(0, 1); }
};
}

TEST_F(CrowdsInTheFort, LeaveNothing)
{
    TestCrowd(25);
}

/// Whatever they were doing when the game was saved.
TEST_F(CrowdsInTheFort, LeaveNothingAfterCheckpoints)
{
    SeedRandom(9);
    for (u32 round = 0; round < 3; ++round)
    {
        SCOPED_TRACE(round);
        Fight(4);
        ASSERT_TRUE(SaveCheckpoint() && mGame.Frame());
        const Things saved = Count();
        Fight(1);
        ASSERT_TRUE(RestartFromCheckpoint(true));
        ASSERT_TRUE(mGame.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && mGame.ReachPlay());
        EXPECT_GT(Count().mTasks, saved.mTasks / 2) << "they go on";
        EXPECT_NEAR(Count().mMinds, saved.mMinds, 12) << "captains have called some";
        FindActor(FindLocalPlayerActor()->GetId())->SetActorOptionByte(true);
    }
    EmptyTheFort(mGame);
    mGame.Wait(1);
    EXPECT_EQ(Count(), mBefore);
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(CrowdsInTheFort, DISABLED_LeaveNothingAfterTenMinutes)
{
    TestCrowd(600);
}

/// Runs each kind of node with children, for a character who has everything he could need.
TEST_F(CrowdsInTheFort, DoWhateverTreesSay)
{
    constexpr u32 kTree = 0x7E57, kGuesses = 4;
    SeedRandom(5);
    const Vector3 place = At(-1, -4, 0);
    const HostState usual = GetCharacterMind(AddEnemy("Rifleman", place))->GetHost().GetState();
    EntityId soldier = kNoEntity;
    for (const NodeType *type : GetNodeTypes())
    {
        for (u32 guess = 0; guess < kGuesses && type->mCreateNode && type->mCharacterTask.mConstruct; ++guess)
        {
            SCOPED_TRACE(type->mId);
            if (!FindActor(soldier) || FindActor(soldier)->GetHealth() <= 0)
            {
                EmptyTheFort(mGame);
                soldier = AddEnemy("Rifleman", place).GetId();
                mGame.Frame(kFrame);
            }
            BehaviourNode *root = CreateBehaviourNode(type->mId, type->mId);
            Guesses source;
            MemoryStream nothing;
            NodeFields fields(nothing, source);
            root->TransferFields(fields, root->GetBodyVersion());
            root->AppendChild(CreateBehaviourNode(guess % 2 == 0 ? 107 : 1002, guess % 2 == 0 ? 107 : 1002));
            auto *tree = new BehaviourTree;
            tree->mTreeId = kTree;
            tree->mRoot = root;
            tree->mNodeCount = 2;
            ASSERT_TRUE(RegisterBehaviourTree(tree));
            CharacterAiController &mind = *GetCharacterMind(*FindActor(soldier));
            mind.ReplaceTaskStackWithTree(kTree);
            mGame.Wait(0.2f, kFrame);
            if (FindActor(soldier) && GetCharacterMind(*FindActor(soldier)) == &mind)
            {
                mind.ClearTaskStack();
                EXPECT_EQ(mind.GetHost().GetState(), usual);
                EXPECT_FALSE(mind.IsBusy());
            }
            UnregisterBehaviourTree(kTree);
            ForgetRemovedTrees();
        }
    }
    EmptyTheFort(mGame);
    mGame.Wait(1);
    EXPECT_EQ(Count(), mBefore);
    EXPECT_EQ(mGame.TakeOutput(), "");
}
}
