#include "tests/flow/flow_fixture.h"

#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/places/start_point.h"
#include "entity/core/logic_block.h"
#include "flow/checkpoint.h"
#include "game/characters/players.h"
#include "gui/draw2d/teleport_fade.h"
#include "play/game_rules.h"
#include "resources/blueprints/blueprint_file.h"

namespace Kovra
{
namespace
{
constexpr EntityId kCharacter = 5000;

/// Stands for a player's character: checkpoints hold it.
class Character : public LogicBlock
{
public:
    static constexpr u16 kClass = 0x803E;
    explicit Character(EntityId id) : LogicBlock(kClass, id)
    {
        mBlueprintCategory = HashName("Characters");
        mBlueprintName = HashName("Player");
    }
    void ApplyBlueprint(const Blueprint &) override { mHealth = 100; }
    void Read(Stream &stream) override
    {
        LogicBlock::Read(stream);
        mHealth = ReadStreamU32(stream);
    }
    void Write(Stream &stream) const override
    {
        LogicBlock::Write(stream);
        WriteStreamU32(stream, mHealth);
    }

    u32 mHealth = 0;
};

void WriteCharacterBlueprint(Stream &file)
{
    const BlueprintData blueprint = {HashName("Player"), 0, {}};
    const BlueprintCategoryData category = {HashName("Characters"), {&blueprint, 1}, {}};
    WriteBlueprintsChunk(file, {&category, 1});
}
}

class PlayersTest : public FlowTest
{
protected:
    void SetUp() override
    {
        Start(false);
        gFlowHooks.mIsCharacterDead = nullptr; // what tests of real characters have left
        static constexpr EntityClass kClass = {
            .mId = Character::kClass, .mName = "Character", .mCreate = CreateEntity<Character>};
        RegisterEntityClass(kClass);
        sSpawned.clear();
        gFlowHooks.mFindCharacter = [](EntityId) { return FindEntity(kCharacter) ? kCharacter : kNoEntity; };
        gFlowHooks.mCreateCharacter = [](EntityId player, const StartPoint &place)
        {
            sSpawned += std::to_string(player) + " at " + std::to_string(place.GetId()) + " ";
            auto *character = new Character(kCharacter);
            ApplyObjectBlueprint(*character);
            character->ReapplyState();
            return true;
        };
        ASSERT_TRUE(ReachFrontEnd());
    }
    void TearDown() override
    {
        Stop();
        FlowTest::TearDown();
    }

    static inline std::string sSpawned;
};

TEST_F(PlayersTest, GetsACharacterAtTheFirstActiveStartPoint)
{
    ChunkFileWriter file;
    WriteCharacterBlueprint(file);
    for (const EntityId id : {2003, 2001, 2002})
    {
        auto *point = new StartPoint(id);
        point->SetEntityEnabled(id != 2001);
        WriteEntityChunk(*point, 0, file);
        delete point;
    }
    const Span<const u8> data = file.Finish();
    ASSERT_TRUE(WriteWholeFile("Envs/Test.pc", data.mData, data.mCount));
    EXPECT_EQ(sSpawned, "") << "not in the menus";

    RunConsoleLine(u"Core.StartGame Test");
    ASSERT_TRUE(ReachPlay());
    EXPECT_EQ(sSpawned, "1000 at 2002 ");
    EXPECT_EQ(FindLocalCharacter(), kCharacter);

    // A checkpoint has him, and as he was.
    const auto getHealth = [] { return static_cast<Character *>(FindEntity(kCharacter))->mHealth; };
    EXPECT_EQ(getHealth(), 100u);
    static_cast<Character *>(FindEntity(kCharacter))->mHealth = 40;
    RunConsoleLine(u"Dravik2.Checkpoint.Save");
    Frame();
    RunConsoleLine(u"Dravik2.Checkpoint.Load");
    Frame();
    ASSERT_TRUE(ReachPlay());
    EXPECT_EQ(sSpawned, "1000 at 2002 ");
    EXPECT_EQ(getHealth(), 40u);
    RunConsoleLine(u"Core.Restart");
    Frame();
    ASSERT_TRUE(ReachPlay());
    EXPECT_EQ(sSpawned, "1000 at 2002 ");
    EXPECT_EQ(getHealth(), 100u);

    // A teleporter sends the first player to the first place.
    static EntityId sPlaced;
    static Vector3 sPlace;
    gLogicHooks.mPlaceObject = [](EntityId entity, const Vector3 &position, const Matrix3 &)
    {
        sPlaced = entity;
        sPlace = position;
    };
    TeleportPayload request;
    request.mDestinations = 3;
    request.mPositions[0] = {1, 2, 3};
    StartTeleportFade(request);
    Frame();
    Frame();
    EXPECT_EQ(sPlaced, kCharacter);
    EXPECT_EQ(sPlace.y, 2);
    gLogicHooks = {};

    const auto askForCharacter = []
    {
        EntityMessage *request = CreateEntityMessage(MessageId::RequestRespawn);
        request->mAddress = ToGameSystem;
        request->mSecondId = GetLocalPlayerObject()->GetId();
        PostEntityMessage(request);
    };
    askForCharacter();
    EXPECT_EQ(sSpawned, "1000 at 2002 ") << "he lives";
    FindEntity(kCharacter)->MarkForDestroy();
    Frame();
    // A guest without a character, too, can't restart the level of a host without one.
    EntityMessage *message = CreateEntityMessage(MessageId::AskRestart, FlagPayload{0});
    message->mSenderMachine = 1;
    HandleGameMessage(*message);
    ReleaseEntityMessage(message);
    Frame();
    EXPECT_EQ(GetLevelState(), LevelState::Play);
    askForCharacter();
    EXPECT_EQ(sSpawned, "1000 at 2002 1000 at 2002 ");

    // A level's link can do this.
    message = CreateEntityMessage(MessageId::Destroy);
    message->mAddress = ToAllPlayers;
    PostEntityMessage(message);
    Frame();
    EXPECT_EQ(GetLocalPlayerObject(), nullptr);
}

TEST_F(PlayersTest, RulesGoToTheirOwners)
{
    static std::string sHeard;
    sHeard.clear();
    const auto rule = [](const EntityMessage &) { return !(sHeard += "rule ").empty(); };
    const auto notice = [](const EntityMessage &) { return !(sHeard += "notice ").empty(); };
    EXPECT_FALSE(SetGameRule(MessageId::EndGame, rule)) << "has an owner";
    EXPECT_FALSE(SetGameRule(MessageId::Trigger, rule)) << "is no rule";
    SetGameRule(MessageId::Explosion, nullptr);
    SetGameNotice(MessageId::HitRecord, nullptr);
    EXPECT_TRUE(SetGameRule(MessageId::Explosion, rule));
    EXPECT_TRUE(SetGameNotice(MessageId::HitRecord, notice));
    for (const MessageId id : {MessageId::Explosion, MessageId::HitRecord, MessageId::RequestTeam})
    {
        EntityMessage *message = CreateEntityMessage(id);
        message->mAddress = ToGameSystem;
        PostEntityMessage(message);
    }
    EXPECT_EQ(sHeard, "rule notice ") << "hits are told to all machines";
    SetGameRule(MessageId::Explosion, nullptr);
    SetGameNotice(MessageId::HitRecord, nullptr);
}
}
