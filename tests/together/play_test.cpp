// What friends see of one another in the fort.

#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/characters/players.h"
#include "play/game_settings.h"
#include "tests/together/party.h"

namespace Kovra
{
namespace
{
constexpr char kFort[] = "Fort/Fort";

/// What a program has, for comparison: the sum of the ids tells worlds apart.
struct World
{
    u32 mClients = 0;
    u64 mIds = 0;
    f32 mLevelTimer = 0;
};

World Look(GameDriver &)
{
    World world;
    world.mLevelTimer = GetLevelTimer();
    for (const ClientObject *object : WalkClientObjects())
    {
        ++world.mClients;
        world.mIds += object->GetId();
    }
    return world;
}

EntityId FindCharacter(GameDriver &)
{
    return FindLocalCharacter();
}

Vector3 FindPlace(Program &program, EntityId character)
{
    return program.Ask(
        [character](GameDriver &)
        {
            const ActorClient *client = FindActorClient(character);
            return client ? client->GetPosition() : Vector3{0, 1e9f, 0};
        });
}
}

TEST(Together, EveryoneSeesTheSameWorld)
{
    Party party(2);
    ASSERT_TRUE(party.Begin(kFort));
    party.Wait(1);
    const World host = party[0].Ask(Look), guest = party[1].Ask(Look);
    EXPECT_EQ(host.mClients, guest.mClients);
    EXPECT_EQ(host.mIds, guest.mIds);
    EXPECT_EQ(host.mLevelTimer, guest.mLevelTimer);

    const EntityId character = party[1].Ask(FindCharacter);
    ASSERT_NE(character, kNoEntity);
    const Vector3 start = FindPlace(party[1], character);
    party[1].Do([](GameDriver &) { FeedKey('W', true); });
    party.Wait(2);
    party[1].Do([](GameDriver &) { FeedKey('W', false); });
    party.Wait(1);
    const Vector3 there = FindPlace(party[1], character);
    EXPECT_GT(Length3(there - start), 2);
    EXPECT_LT(Length3(there - FindPlace(party[0], character)), 0.1f);
    EXPECT_EQ(party[0].TakeOutput(), "");
    EXPECT_EQ(party[1].TakeOutput(), "");
}
}
