// Nodes that query or change a character's body.

#include "ai/behaviour/tree_registry.h"
#include "ai/navigation/nav_graph.h"
#include "game/characters/character_change.h"
#include "game/objects/markup_nodes.h"
#include "game/objects/turret.h"
#include "tests/ai/character_mind_fixture.h"

namespace Kovra
{
namespace
{
class CharacterNodes : public CharacterMindTest
{
protected:
    void TearDown() override
    {
        mMind->ClearTaskStack();
        ClearBehaviourTrees();
        CharacterMindTest::TearDown();
    }

    /// Replaces the previous task.
    BehaviourTask *Run(u32 id, std::initializer_list<TypedValue> parameters = {})
    {
        constexpr u32 kTree = 1;
        mMind->ClearTaskStack();
        UnregisterBehaviourTree(kTree);
        auto *tree = new BehaviourTree;
        tree->mTreeId = kTree;
        tree->mRoot = MakeNode(id, parameters);
        EXPECT_TRUE(RegisterBehaviourTree(tree));
        return mMind->PushTreeById(kTree, true);
    }
};
}

TEST_F(CharacterNodes, KeepWhoIsTiedToAPlaceInIt)
{
    constexpr u32 kStay = 1023;
    auto *anchor = new AnchorPoint(kNoEntity);
    anchor->mRadius = 5;
    ASSERT_TRUE(anchor->mEntities.GrowAndAppend(mActor->GetId()));
    anchor->Activate();
    NavNode near, far;
    near.mPosition = {0, 0, 4};
    far.mPosition = {0, 0, 6};
    const auto mayGoTo = [this](const NavNode &node) { return mMind->GetHostRecord().AcceptNode(node); };
    EXPECT_TRUE(mayGoTo(near) && mayGoTo(far)) << "nobody has told him to stay";

    const BehaviourTask *task = Run(kStay);
    ASSERT_TRUE(task);
    EXPECT_TRUE(task->HasFlag(BehaviourTask::Running) && !task->HasFlag(BehaviourTask::Done));
    EXPECT_TRUE(mayGoTo(near));
    EXPECT_FALSE(mayGoTo(far));
    anchor->mAnswer = false; // it ties, but not the ways
    EXPECT_TRUE(mayGoTo(far));
    anchor->mAnswer = true;
    anchor->Deactivate();
    EXPECT_TRUE(mayGoTo(far));
}

TEST_F(CharacterNodes, KnowWhereAGunCanPoint)
{
    constexpr u32 kCanPoint = 4005;
    constexpr NameHash kPost = HashName("Post");
    const BlueprintAttributeData limits[] = {BlueprintAttributeData::Float(TurretAttribute::kYawLimit, 60),
                                             BlueprintAttributeData::Float(TurretAttribute::kPitchLimit, 30)};
    LoadBlueprints(kTurretCategory, {{kPost, 0, limits}});
    auto *gun = new Turret(kNoEntity);
    gun->mBlueprintName = kPost;
    ApplyObjectBlueprint(*gun);
    StartObject(*gun);
    const auto canPoint = [&](EntityId id, const Vector3 &place)
    {
        TypedValue point;
        point.AssignVector3Value(place);
        BehaviourTask *task = Run(kCanPoint, {MakeEntityRefValue(id, Turret::kClass), point});
        return task && task->GetStatus() == TaskStatus::Holds;
    };
    const struct
    {
        Vector3 mPlace;
        bool mIsInReach;
        bool mIsInReachBesideWall;
    } kPlaces[] = {{{0, -1, 10}, true, true},
                   {{-12, -1, 10}, true, true},
                   {{12, -1, 10}, true, false}, // where the wall is he would have to stand
                   {{4, -1, 10}, true, true},   // so far it turns without him
                   {{20, -1, 10}, false, false},
                   {{0, -8, 10}, false, false},
                   {{0, -1, -10}, false, false}};
    for (const auto &test : kPlaces)
    {
        EXPECT_EQ(canPoint(gun->GetId(), test.mPlace), test.mIsInReach) << test.mPlace.x << ' ' << test.mPlace.z;
    }
    EXPECT_FALSE(canPoint(mActor->GetId(), {0, -1, 10})) << "that is no gun";

    Triangles triangles;
    AddFloor(triangles, {-40, 0, -40}, 40, 2);
    AddBox(triangles, {{-0.5f, -0.4f}, {-3, 0}, {-2, 2}});
    LoadTestWorld(triangles);
    for (const auto &test : kPlaces)
    {
        EXPECT_EQ(canPoint(gun->GetId(), test.mPlace), test.mIsInReachBesideWall) << test.mPlace.x;
    }
}

/// However much its damage table makes of a hit, the health that is left is what the tree asks for.
TEST_F(CharacterNodes, LeaveThemselvesTheHealthThatTheyWant)
{
    constexpr u32 kHurtSelf = 1045;
    constexpr NameHash kTough = HashName("Tough"), kTable = HashName("ToughTable");
    using Data = BlueprintAttributeData;
    const Data table[] = {Data::Float(kBullet, 0.1f)}, tough[] = {Data::Hash(ActorAttribute::kDamageTable, kTable)};
    LoadBlueprints(kDamageTableCategory, {{kTable, 0, table}});
    LoadBlueprints(kActorCategory, {{kTough, 0, tough}});
    mActor->mBlueprintName = kTough;
    mActor->mBlueprintCategory = kActorCategory;
    const TypedValue bullet = MakeAttributeRefValue(kDamageTypeCategory, kBullet);
    for (const f32 left : {30.0f, 0.0f})
    {
        EXPECT_TRUE(Run(kHurtSelf, {MakeFloatValue(left), bullet}));
        EXPECT_EQ(mActor->GetHealth(), left);
    }
}

/// Damage that spares its own side may turn comrades into others. Those who take their place are spared.
TEST_F(CharacterNodes, ChangeComradesAroundThem)
{
    constexpr u32 kHurtAround = 1046;
    constexpr NameHash kSparing = HashName("Sparing"), kOther = HashName("Other"), kWeak = HashName("Weak");
    using Data = BlueprintAttributeData;
    const Data sparing[] = {Data::Bool(DamageTypeAttribute::kHurtsOthers, false)};
    const Data other[] = {Data::Integer(ActorAttribute::kClassId, kActorClass)};
    const Data weak[] = {Data::Hash(kChangedTree, HashName("OtherTree")), Data::Hash(0xFBA58E20, kOther)};
    LoadBlueprints(kDamageTypeCategory, {{kSparing, 0, sparing}});
    LoadBlueprints(kActorCategory, {{kOther, 0, other}, {kWeak, 0, weak}});
    Actor &player = AddCharacter(kFirstPlayer, {0, 0, 2});
    Actor &comrade = AddCharacter(kNoEntity, {2, 0, 0}), &distant = AddCharacter(kNoEntity, {6, 0, 0});
    for (Actor *actor : {&comrade, &distant})
    {
        actor->mBlueprintName = kWeak;
        actor->mBlueprintCategory = kActorCategory;
    }
    const f32 health = player.GetHealth();
    Run(kHurtAround, {MakeFloatValue(5), MakeAttributeRefValue(kDamageTypeCategory, kSparing), MakeFloatValue(10)});
    EXPECT_EQ(player.GetHealth(), health - 10);
    EXPECT_TRUE(comrade.IsMarkedForDestroy());
    EXPECT_FALSE(distant.IsMarkedForDestroy());
    u32 others = 0;
    for (const Actor *actor : GetActors())
    {
        others += actor->mBlueprintName == kOther;
    }
    EXPECT_EQ(others, 1u);
}

/// Slow walkers keep to their path. Fast ones look further ahead and cut corners.
TEST_F(CharacterNodes, LookAheadAsTheyWalk)
{
    mActor->mSpeedClass = SpeedClass::Slow;
    EXPECT_EQ(mMind->GetLocomotionScale(), 1);
    mActor->mSpeedClass = SpeedClass::Medium;
    EXPECT_EQ(mMind->GetLocomotionScale(), 2.5f);
    mActor->mSpeedClass = SpeedClass::Slow;
    mMind->SetAwareness(Awareness::Fighting);
    EXPECT_EQ(mMind->GetLocomotionScale(), 2.5f);
}
}
