#include "tests/flow/flow_fixture.h"

#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/places/start_point.h"
#include "entity/core/class_instance_table.h"
#include "flow/checkpoint.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/player_spawn.h"
#include "game/characters/players.h"
#include "game/objects/objects.h"
#include "gui/draw2d/teleport_fade.h"
#include "physics/physics.h"
#include "play/game_rules.h"

namespace Kovra
{
class PlayersTest : public FlowTest
{
protected:
    void SetUp() override
    {
        Start(false);
        InitPhysicsWorld();
        StartPhysicalObjects();
        StartCharacters();
        ASSERT_TRUE(ReachFrontEnd());
    }
    void TearDown() override
    {
        Stop();
        ShutdownPhysicsWorld();
        gLogicHooks = {};
        FlowTest::TearDown();
    }
};

TEST_F(PlayersTest, GetsACharacterAtTheFirstActiveStartPoint)
{
    ChunkFileWriter file;
    for (const EntityId id : {2003, 2001, 2002})
    {
        auto *point = new StartPoint(id);
        point->mPosition = {f32(id), 0, 0};
        point->SetEntityEnabled(id != 2001);
        WriteEntityChunk(*point, 0, file);
        delete point;
    }
    const Span<const u8> data = file.Finish();
    ASSERT_TRUE(WriteWholeFile("Envs/Test.pc", data.mData, data.mCount));
    EXPECT_EQ(FindLocalCharacter(), kNoEntity) << "not in the menus";

    const auto getCharacter = []() -> Actor & { return *FindActor(FindLocalCharacter()); };
    RunConsoleLine(u"Core.StartGame Test");
    ASSERT_TRUE(ReachPlay());
    ASSERT_NE(FindLocalCharacter(), kNoEntity);
    EXPECT_EQ(getCharacter().GetPosition().x, 2002);

    // A checkpoint contains the character as he was. None is saved that would restore somebody who is about to die.
    EXPECT_EQ(getCharacter().GetHealth(), 100);
    getCharacter().SetHealth(40);
    RunConsoleLine(u"Dravik2.Checkpoint.Save");
    Frame();
    EXPECT_FALSE(HasCheckpoint());
    getCharacter().SetHealth(70);
    Frame();
    ASSERT_TRUE(HasCheckpoint());
    getCharacter().SetHealth(20);
    RunConsoleLine(u"Dravik2.Checkpoint.Load");
    Frame();
    ASSERT_TRUE(ReachPlay());
    EXPECT_EQ(getCharacter().GetHealth(), 70);
    RunConsoleLine(u"Core.Restart");
    Frame();
    ASSERT_TRUE(ReachPlay());
    EXPECT_EQ(GetActors().GetCount(), 1u);
    EXPECT_EQ(getCharacter().GetHealth(), 100);

    // A teleporter sends the first player to the first place, and his friends to the second. One of them has left and
    // come back, so his id isn't the one after the first player's.
    TeleportPayload request;
    request.mDestinations = 3;
    request.mPositions[0] = {1, 2, 3};
    request.mPositions[1] = {1, 2, 9};
    constexpr EntityId kFriends[] = {1002, 1003};
    for (const EntityId player : kFriends)
    {
        ASSERT_TRUE(SpawnPlayer(player));
    }
    StartTeleportFade(request);
    Frame();
    Frame();
    EXPECT_EQ(getCharacter().GetPosition().z, 3);
    for (const EntityId player : kFriends)
    {
        Actor &character = *FindActor(FindPlayerCharacter(player));
        EXPECT_EQ(character.GetPosition().z, 9) << player;
        character.MarkForDestroy();
    }

    const auto askForCharacter = []
    {
        EntityMessage *request = CreateEntityMessage(MessageId::RequestRespawn);
        request->mAddress = ToGameSystem;
        request->mSecondId = GetLocalPlayerObject()->GetId();
        PostEntityMessage(request);
    };
    const EntityId first = FindLocalCharacter();
    askForCharacter();
    EXPECT_EQ(FindLocalCharacter(), first) << "he lives";
    getCharacter().MarkForDestroy();
    Frame();
    // Even without a character, a guest can't restart the level of a host without one.
    EntityMessage *message = CreateEntityMessage(MessageId::AskRestart, FlagPayload{0});
    message->mSenderMachine = 1;
    HandleGameMessage(*message);
    ReleaseEntityMessage(message);
    Frame();
    EXPECT_EQ(GetLevelState(), LevelState::Play);
    EXPECT_EQ(FindLocalCharacter(), kNoEntity);
    askForCharacter();
    ASSERT_NE(FindLocalCharacter(), kNoEntity);
    EXPECT_EQ(getCharacter().GetPosition().x, 2002);

    // A level's link can do this.
    message = CreateEntityMessage(MessageId::Destroy);
    message->mAddress = ToAllPlayers;
    PostEntityMessage(message);
    Frame();
    EXPECT_EQ(GetLocalPlayerObject(), nullptr);
}
}
