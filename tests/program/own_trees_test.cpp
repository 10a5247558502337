// What new levels may ask of their people, though the game's own levels don't.

#include "ai/behaviour/node_fields.h"
#include "ai/behaviour/node_types.h"
#include "ai/behaviour/tree_registry.h"
#include "ai/guidance/guidance_entities.h"
#include "ai/guidance/guidance_task.h"
#include "animation/animation_template.h"
#include "core/streams/memory_stream.h"
#include "data/level/groups.h"
#include "data/level/level_kit.h"
#include "data/level/link_sets.h"
#include "entity/core/entity_record.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/turret.h"
#include "game/weapons/firearm.h"
#include "platform/files/files.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

namespace Kovra
{
namespace
{
constexpr f32 kFrame = 1 / 60.0f; // seconds
constexpr Piece kYard[] = {{Shape::Block, Stuff::Flagstones, {-16, 16, -16, 16, -0.5f, 0}}};
constexpr EntityId kGun = 4000, kSquad = 4001;
constexpr Vector3 kGunPlace = At(-10, 2, 0);
constexpr PlanThing kThings[] = {{Shape::Crate, At(-6, 6, 0)}};

struct Way
{
    EntityId mId; // and the next two
    SplineTravel mTravel;
    Vector3 mFrom, mTo;
};
// They lead away from the player, whom people see first.
constexpr Way kWays[] = {{4010, SplineTravel::AtOwnSpeed, At(4, 0, 0), At(4, 8, 0)},
                         {4020, SplineTravel::BySpline, At(8, 0, 0), At(8, 8, 0)}};

/// Sets a node's fields, in their order. Those that are left keep their defaults.
class Fields final : public FieldSource
{
public:
    explicit Fields(std::vector<TypedValue> values) : mValues(std::move(values)) {}
    void Set(NodeParameter &field) override
    {
        if (mNext < mValues.size())
        {
            field = NodeParameter(mValues[mNext++]);
        }
    }
    void Set(bool &field) override
    {
        if (mNext < mValues.size())
        {
            mValues[mNext++].GetBoolValue(field);
        }
    }
    void Set(f32 &) override {}
    void Set(u32 &field) override
    {
        if (i32 value = 0; mNext < mValues.size() && mValues[mNext].GetIntValue(value))
        {
            field = u32(value);
            ++mNext;
        }
    }

private:
    const std::vector<TypedValue> mValues;
    size_t mNext = 0;
};

void WriteWay(Stream &file, const Way &way)
{
    const EntityId spline = way.mId + 1;
    GuidanceNode start(way.mId), end(way.mId + 2);
    start.mPosition = way.mFrom;
    start.SetNodeLinks({&spline, 1});
    end.mPosition = way.mTo;
    GuidanceSpline line(spline);
    auto *step = new StateMachineNodeB;
    step->mTravel = way.mTravel;
    step->mAnimation = HashName("walk");
    const Vector3 places[] = {way.mFrom, way.mTo};
    ASSERT_TRUE(line.Connect(start.GetId(), end.GetId(), places) && line.mTree.Own(step, "way"));
    WriteEntityChunk(start, 0, file);
    WriteEntityChunk(end, 0, file);
    WriteEntityChunk(line, 0, file);
}

void WriteYard()
{
    ChunkFileWriter file;
    WriteLevel(file,
               {.mPieces = kYard,
                .mThings = kThings,
                .mStart = At(0, -14, 0),
                .mAhead = {},
                .mGround = {{-16, 16}, {-4, 1}, {-16, 16}}});
    class Turret gun(kGun);
    gun.mBlueprintName = HashName("RampartGun");
    gun.SetTransform(kGunPlace, MatrixFromDirection(GetDirection(Heading::South)), false);
    WriteEntityChunk(gun, 0, file);
    WriteSquad(file, kSquad);
    AnimTemplate walk;
    walk.mId = HashName("walk");
    walk.mEntries.GrowAndAppend(
        {.mFlags = AnimTemplateEntry::Loops | AnimTemplateEntry::NamesClip | AnimTemplateEntry::MovesRoot,
         .mClip = HashName("undead_walk")});
    const AnimTemplate *const templates[] = {&walk};
    WriteAnimTemplates(file, templates);
    for (const Way &way : kWays)
    {
        WriteWay(file, way);
    }
    LinkSets links;
    EventLinkSet blocksGun;
    blocksGun.AddLink(MessageId::Deactivate, kGun);
    links.Add(0, std::move(blocksGun));
    links.Write(file);
    const Span<const u8> data = file.Finish();
    ASSERT_TRUE(WriteWholeFile("Envs/Yard.pc", data.mData, data.mCount));
}

class OwnTrees : public testing::Test
{
protected:
    void SetUp() override
    {
        GameDriver::LinkDataWithoutLevels();
        mGame = std::make_unique<Player>(
            GameOptions{.mWidth = 320, .mHeight = 240, .mDataFolder = mFolder.GetPath(), .mDrawsWorld = false});
        ASSERT_TRUE(mGame->ReachFrontEnd());
        WriteYard();
        ASSERT_TRUE(mGame->StartLevel("Yard"));
        GetSoldier().mDowned.mIsInvulnerable = true;
    }

    static Actor &GetSoldier() { return *FindActor(FindLocalPlayerActor()->GetId()); }

    struct Step
    {
        u32 mNode;
        std::vector<TypedValue> mFields;
    };
    /// Adds an enemy who takes these steps and then idles. He faces the player.
    static Actor &Add(const char *blueprint, const Vector3 &place, std::vector<Step> steps)
    {
        constexpr u32 kSequence = 701;
        Actor &enemy = AddEnemy(blueprint, place);
        auto *tree = new BehaviourTree;
        tree->mTreeId = HashName("Own") + enemy.GetId();
        tree->mRoot = CreateBehaviourNode(kSequence, kSequence);
        steps.push_back({kIdle, {}});
        for (const Step &step : steps)
        {
            BehaviourNode *node = CreateBehaviourNode(step.mNode, step.mNode);
            node->mNodeId = ++tree->mNodeCount;
            Fields source(step.mFields);
            MemoryStream nothing;
            NodeFields fields(nothing, source);
            node->TransferFields(fields, node->GetBodyVersion());
            tree->mRoot->AppendChild(node);
        }
        ++tree->mNodeCount;
        EXPECT_TRUE(RegisterBehaviourTree(tree));
        GetCharacterMind(enemy)->PushTreeById(tree->mTreeId, false);
        return enemy;
    }
    static bool IsDone(const Actor &enemy)
    {
        BehaviourTask *top = GetCharacterMind(enemy)->GetTaskStackTop();
        const BehaviourTask *idle = top ? FindChildTaskOfType(*top, kIdle, true) : nullptr;
        return idle && idle->HasFlag(BehaviourTask::Running);
    }

    static constexpr u32 kIdle = 103, kUseWay = 106, kFireLinks = 809, kShoot = 1002, kMount = 1016, kTakeBody = 1019,
                         kDropBody = 1020, kStrike = 1036, kFollow = 1040, kShake = 1048;
    const TestFolder mFolder;
    std::unique_ptr<Player> mGame;
};
}

TEST_F(OwnTrees, FireMountedGuns)
{
    const TypedValue soldier = MakeEntityIdValue(GetSoldier().GetId());
    Actor &enemy = Add("Rifleman", kGunPlace + At(0, 1, 0), {{kMount, {}}, {kShoot, {soldier}}});
    GetCharacterMind(enemy)->mMemory.mTurret = kGun;
    ASSERT_TRUE(mGame->WaitUntil([&] { return enemy.mTurret == kGun; }));
    const auto &gun = *static_cast<const Firearm *>(FindTurretClient(kGun)->GetCurrentWeapon());
    const u32 full = gun.GetClipRounds();
    mGame->Wait(5, kFrame);
    EXPECT_LT(gun.GetClipRounds(), full);

    // From a checkpoint he is at his gun again, and his squad can call him off.
    static_cast<Squad *>(FindEntity(kSquad))->AddMember(enemy.GetId());
    SendEntityMessage(*FindEntity(kSquad), CreateEntityMessage(MessageId::ManTurret, WordPayload{kGun}));
    ASSERT_TRUE(SaveCheckpoint() && RestartFromCheckpoint(true) &&
                mGame->WaitUntil([] { return GetLevelState() != LevelState::Play; }) && mGame->ReachPlay());
    const auto isManned = [] { return FindTurretClient(kGun)->GetOperator() != kNoEntity; };
    EXPECT_TRUE(mGame->WaitUntil(isManned));
    mGame->Wait(3);
    SendEntityMessage(*FindEntity(kSquad), CreateEntityMessage(MessageId::LeaveTurret, FlagPayload{1}));
    EXPECT_TRUE(mGame->WaitUntil([&] { return !isManned(); }));
}

TEST_F(OwnTrees, CarryBodies)
{
    Actor &body = AddEnemy("Rifleman", At(0, 2, 0));
    SendDamageEvent(MakeDamageEvent(HashName("Bullet"), body.GetId(), 1000));
    mGame->Wait(3);
    Actor &bearer = Add("Rifleman", At(0, 2.8f, 0), {{kTakeBody, {}}, {kDropBody, {}}});
    bearer.mPartner = body.GetId();
    const bool &carries = bearer.FindClient()->mCarriesBody;
    EXPECT_TRUE(mGame->WaitUntil([&] { return carries; }));
    EXPECT_TRUE(mGame->WaitUntil([&] { return !carries && IsDone(bearer); }));
}

TEST_F(OwnTrees, FireLinksByTheirKeys)
{
    constexpr i32 kPhases = 4, kKey = 77;
    Actor &enemy = Add("Drudge", At(0, 0, 0), {{kFireLinks, {MakeIntValue(kPhases), MakeIntValue(kKey)}}});
    enemy.AddKeyedLinks(kKey, 0);
    EXPECT_TRUE(mGame->WaitUntil([] { return !FindEntity(kGun)->IsActive(); }));
}

TEST_F(OwnTrees, LeadPeopleAlongTheGround)
{
    const Actor *people[std::size(kWays)];
    for (u32 i = 0; i < std::size(kWays); ++i)
    {
        const Way &way = kWays[i];
        people[i] = &Add("Drudge", way.mFrom, {{kUseWay, {MakeEntityIdValue(way.mId), MakeBoolValue(true)}}});
    }
    mGame->Wait(12, kFrame);
    for (u32 i = 0; i < std::size(kWays); ++i)
    {
        EXPECT_LT(Length3(people[i]->GetPosition() - kWays[i].mTo), 0.5f) << i;
    }
}

TEST_F(OwnTrees, BreakWhatTheyAreSentAt)
{
    const ContainerEntity &crate = **GetContainers().begin();
    const auto countPieces = [&]
    {
        u32 pieces = 0;
        const auto count = [&](const ModelObject &, const PhysicsComponent &) { ++pieces; };
        FindContainerClient(crate.GetId())->VisitBodies(count);
        return pieces;
    };
    ASSERT_EQ(countPieces(), 1u);
    Actor &enemy = Add("Drudge", kThings[0].mPlace + At(0, 1.2f, 0), {{kStrike, {}}});
    CharacterAiController &mind = *GetCharacterMind(enemy);
    mind.mMemory.mScriptedTarget = {crate.GetId(), ContainerEntity::kClass};
    ASSERT_TRUE(mGame->WaitUntil([&] { return mind.GetCurrentTargetId() == crate.GetId(); }));
    mind.PushTreeById(HashName("Own") + enemy.GetId(), false);
    EXPECT_TRUE(mGame->WaitUntil([&] { return countPieces() > 1; }));
}

TEST_F(OwnTrees, ShakeTheView)
{
    Add("Drudge", At(0, -12, 0), {{kShake, {MakeAttributeRefValue(HashName("shakes"), HashName("HeavyStep"))}}});
    EXPECT_TRUE(mGame->WaitUntil([] { return CountCameraShakes() != 0; }, kFrame));
}

TEST_F(OwnTrees, StopShootingOnceEmpty)
{
    const TypedValue soldier = MakeEntityIdValue(GetSoldier().GetId());
    const Actor &enemy = Add("Rifleman", At(4, 0, 0), {{kShoot, {soldier, MakeBoolValue(true)}}});
    EXPECT_TRUE(mGame->WaitUntil([&] { return IsDone(enemy); }, kFrame));
}

TEST_F(OwnTrees, StopWhereTheyJumpTo)
{
    constexpr f32 kWay = 8, kNearest = 2, kFarthest = 3, kSoon = 0.01f, kAhead = kWay - 0.1f; // metres, seconds
    const Actor &soldier = GetSoldier();
    const Actor &enemy = Add("Drudge",
                             soldier.GetPosition() + At(0, kWay, 0),
                             {{kFollow,
                               {MakeEntityIdValue(soldier.GetId()),
                                MakeFloatValue(kNearest),
                                MakeFloatValue(kFarthest),
                                MakeFloatValue(kSoon),
                                MakeFloatValue(kAhead)}}});
    EXPECT_TRUE(mGame->WaitUntil([&] { return IsDone(enemy); }, kFrame));
    EXPECT_EQ(enemy.mSpeedClass, SpeedClass::Idle);
}
}
