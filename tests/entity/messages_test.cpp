#include "tests/entity/entity_fixture.h"

#include "entity/messages/remote_messages.h"

#include <functional>
#include <string>
#include <vector>

namespace Kovra
{
namespace
{
std::string sHeard; // "who:message " for each delivery
std::function<void(const EntityMessage &)> sOnHeard;

void Hear(const std::string &who, const EntityMessage &message)
{
    sHeard += who + ":" + std::to_string(static_cast<u32>(message.mId)) + " ";
    if (sOnHeard)
    {
        sOnHeard(message);
    }
}

class HearingEntity : public BaseEntity
{
public:
    explicit HearingEntity(EntityId id) : BaseEntity(1, id) {}
    bool MirrorsStateToClient() const override { return false; }
    bool HandleMessage(const EntityMessage &message) override
    {
        Hear("e" + std::to_string(GetId()), message);
        return BaseEntity::HandleMessage(message);
    }
};

class HearingClient : public ClientObject
{
public:
    explicit HearingClient(EntityId id) : ClientObject(1, id) {}
    bool HandleMessage(const EntityMessage &message) override
    {
        Hear("c" + std::to_string(GetId()), message);
        return ClientObject::HandleMessage(message);
    }
};

class HearingPlayer : public PlayerObjectBase
{
public:
    HearingPlayer() : PlayerObjectBase(1, kNoEntity, true) {}
    bool HandleMessage(const EntityMessage &message) override
    {
        Hear("p" + std::to_string(GetId()), message);
        return true;
    }
};

bool HearAsGame(const EntityMessage &message)
{
    Hear("game", message);
    return true;
}

bool HearAsServices(const EntityMessage &message)
{
    Hear("services", message);
    return true;
}

class EntityMessages : public EntityTest
{
protected:
    void SetUp() override
    {
        EntityTest::SetUp();
        Start(2);
        sHeard.clear();
        sOnHeard = nullptr;
    }
    void TearDown() override
    {
        sOnHeard = nullptr;
        gMessageHooks = {};
        EntityTest::TearDown();
    }

    static void Start(u32 players, bool networked = false, bool host = true)
    {
        GameSetup setup;
        setup.mHostHandler = host ? HearAsGame : nullptr;
        setup.mClientHandler = HearAsServices;
        setup.mIsNetworked = networked;
        setup.mIsHost = host;
        setup.mLocalPlayerCount = players;
        setup.mPlayerCapacity = 8;
        setup.mMachineSlots = 4;
        ASSERT_TRUE(StartNetworkGame(setup));
    }
};
}

static std::string Post(u32 address, EntityId secondId = kNoEntity, MessageId id = MessageId::Trigger)
{
    EntityMessage *message = CreateEntityMessage(id);
    message->mAddress = address;
    message->mSecondId = secondId;
    PostEntityMessage(message);
    return std::exchange(sHeard, "");
}

TEST_F(EntityMessages, EachAddressReachesItsOwn)
{
    HearingPlayer first;
    HearingPlayer second;
    EXPECT_EQ(std::exchange(sHeard, ""), "game:159 game:159 ");
    EXPECT_EQ(second.GetId(), 1001u);
    new HearingEntity(70);
    new HearingClient(70);
    const struct
    {
        u32 mAddress;
        EntityId mSecondId;
        const char *mHeard;
    } cases[] = {
        {ToGameSystem, kNoEntity, "game:5 "},
        {ToEngineSystem, kNoEntity, "services:5 "},
        {ToClientObjects, 70, "c70:5 "},
        {ToClientObjects, 71, ""},
        {ToPlayer, 1001, "p1001:5 "},
        {ToPlayer, 1002, ""},
        {ToPlayerHere, 1000, "p1000:5 "},
        {ToOtherPlayers, 1000, "p1001:5 "},
        {ToGameAndAllMachines, kNoEntity, "game:5 services:5 "},
        {ToAllMachines, kNoEntity, "services:5 "},
        {ToOtherMachines, kNoEntity, ""},
        {ToMachinesWithoutPlayer, 1001, ""},
        {ToMachinesWithoutPlayer, 1002, "services:5 "},
        {ToMachineOfPlayer, 1001, "services:5 "},
        {70, kNoEntity, "e70:5 "},
        {71, kNoEntity, ""},
        {kNoEntity, kNoEntity, ""},
    };
    for (const auto &test : cases)
    {
        EXPECT_EQ(Post(test.mAddress, test.mSecondId), test.mHeard) << test.mAddress << ' ' << test.mSecondId;
    }
    EXPECT_EQ(Post(ToAllPlayers).size(), 16u);

    gMessageHooks.mWorldMessage = [](const EntityMessage &message) { return message.mAddress == ToInteractingEntity; };
    new HearingEntity(ToInteractingEntity);
    EXPECT_EQ(Post(ToInteractingEntity), "") << "the hook took it";
    {
        ForwardMessagesToPlayer forward(1000);
        EXPECT_EQ(Post(ToGameSystem, 70), "c70:5 ") << "everything goes to the client objects of one machine";
    }
    EXPECT_EQ(Post(ToGameSystem, 70), "game:5 ");
}

TEST_F(EntityMessages, PoolHandsOutAThousand)
{
    std::vector<EntityMessage *> messages;
    while (EntityMessage *message = CreateEntityMessage(MessageId::Trigger, 8))
    {
        EXPECT_EQ(*message->GetPayload<u64>(), 0u);
        *static_cast<u64 *>(message->mPayload) = ~0ull;
        messages.push_back(message);
    }
    EXPECT_EQ(messages.size(), 1000u);
    EXPECT_EQ(messages[0]->GetPayload<TransformPayload>(), nullptr) << "the payload is shorter";
    // Code that still holds messages when the game ends frees them later.
    ResetMessageRouting();
    EXPECT_EQ(CreateEntityMessage(MessageId::Trigger), nullptr);
    for (EntityMessage *message : messages)
    {
        ReleaseEntityMessage(message);
    }
    EXPECT_EQ(CreateEntityMessage(MessageId::Trigger), nullptr);
    Start(1);
    EntityMessage *source = CreateEntityMessage(MessageId::Trigger, WordPayload{7});
    source->mAddress = 5;
    source->mReliable = true;
    EntityMessage *copy = CloneEntityMessage(*source);
    ReleaseEntityMessage(source);
    EXPECT_TRUE(copy->mAddress == 5 && copy->mReliable && copy->GetPayload<WordPayload>()->mValue == 7);
    ReleaseEntityMessage(copy);
}

TEST_F(EntityMessages, DeliveriesNestTwentyOneDeep)
{
    new HearingEntity(70);
    sOnHeard = [](const EntityMessage &message) { RepostEntityMessage(message, 70); };
    u32 deliveries = 0;
    for (const char c : Post(70))
    {
        deliveries += c == ' ';
    }
    EXPECT_EQ(deliveries, 21u);

    // Three entities that forward everything to all three would go on for minutes.
    deliveries = 0;
    new HearingEntity(71);
    new HearingEntity(72);
    sOnHeard = [&](const EntityMessage &message)
    {
        sHeard.clear();
        ++deliveries;
        for (const EntityId id : {70u, 71u, 72u})
        {
            RepostEntityMessage(message, id);
        }
    };
    Post(70);
    EXPECT_GT(deliveries, 10'000u);
    EXPECT_LT(deliveries, 1'000'000u);
}

TEST_F(EntityMessages, HandlerMayEndTheReceiver)
{
    auto &entity = *new HearingEntity(70);
    sOnHeard = [&](const EntityMessage &) { entity.MarkForDestroy(); };
    EXPECT_EQ(Post(70), "e70:5 ");
    EXPECT_EQ(Post(70), "") << "marked ones hear nothing more";
}

TEST_F(EntityMessages, ClientSendsToTheHost)
{
    Start(1, true, false);
    static std::string sSent;
    sSent.clear();
    gMessageHooks.mSendToHost = [](const EntityMessage &message) { sSent += std::to_string(message.mAddress) + " "; };
    new HearingEntity(70);
    new HearingClient(70);
    EXPECT_EQ(GetLocalMachineId(), kNoEntity);
    for (const u32 address : {70u, u32(ToGameSystem), u32(ToPlayer)})
    {
        EXPECT_EQ(Post(address, 1000), "");
    }
    EXPECT_EQ(sSent, "70 0 3 ");
    EXPECT_EQ(Post(ToClientObjects, 70), "c70:5 ");
}

TEST_F(EntityMessages, HostSendsToTheMachineOfThePlayer)
{
    Start(2, true);
    const i32 slot = AddMachine(1);
    EXPECT_TRUE(AddPlayerToMachine(1002, slot));
    EXPECT_FALSE(AddPlayerToMachine(1003, slot)) << "the machine has announced one player";
    EXPECT_EQ(FindMachineOfPlayer(1001), 0);
    EXPECT_EQ(FindMachineOfPlayer(1002), slot);

    static std::string sSent;
    sSent.clear();
    gMessageHooks.mSendToMachine = [](const EntityMessage &message, i32 machine)
    { sSent += std::to_string(message.mAddress) + ">" + std::to_string(machine) + " "; };
    gMessageHooks.mSendToAllClients = [](const EntityMessage &message)
    { sSent += std::to_string(message.mAddress) + ">all "; };
    Post(ToPlayer, 1002);
    Post(ToMachineOfPlayer, 1002);
    Post(ToMachinesWithoutPlayer, 1002);
    Post(ToOtherMachines);
    Post(ToClientObjects, 70);
    EXPECT_EQ(sSent, "4>1 1>1 1>1 2>all ");

    // Messages from a machine can act only for its own players, even if another machine forwards them.
    static std::string sAllowed;
    sOnHeard = [](const EntityMessage &message)
    {
        for (const EntityId player : {1000u, 1002u, 1003u, kNoEntity})
        {
            sAllowed += MayActForPlayer(message, player) ? 'y' : 'n';
        }
        sAllowed += ' ';
        if (message.mId == MessageId::Trigger && message.mAddress == 70)
        {
            RepostEntityMessage(message, 71);
        }
    };
    new HearingEntity(70);
    new HearingEntity(71);
    gMayBeSent = nullptr;
    const auto receive = [slot]
    {
        EntityMessage *received = CreateEntityMessage(MessageId::Trigger);
        received->mAddress = 70;
        received->mSecondId = 1000;
        PostReceivedMessage(received, slot);
    };
    receive();
    EXPECT_EQ(sAllowed, "") << "nobody has said that it may send this";
    gMayBeSent = [](const EntityMessage &message) { return message.mId == MessageId::Trigger; };
    receive();
    EXPECT_EQ(std::exchange(sAllowed, ""), "nynn nynn ");
    Post(70);
    EXPECT_EQ(std::exchange(sAllowed, ""), "yyyy yyyy ");
    sOnHeard = nullptr;

    Start(0, true);
    EXPECT_EQ(FindMachineOfPlayer(1000), 0) << "a host without players of its own";
    for (u32 i = 0; i < 4; ++i)
    {
        EXPECT_NE(AddMachine(1), kNoMachine);
    }
    EXPECT_EQ(AddMachine(1), kNoMachine);
}
}
