#include "entity/messages/network/message_queues.h"

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "entity/messages/network/missing_clients.h"
#include "entity/messages/network/packed_message.h"
#include "entity/messages/remote_messages.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

namespace Kovra
{
namespace
{
std::vector<EntityMessage> sPosted;
std::vector<u32> sFirstBytes;

/// A host with one guest. Logs what reaches the game's rules.
struct MessageQueuesTest : testing::Test, MessageCarrier
{
    MessageQueuesTest()
    {
        GameSetup setup;
        setup.mIsNetworked = true;
        setup.mHostHandler = [](const EntityMessage &message)
        {
            sPosted.push_back(message);
            sFirstBytes.push_back(message.mPayloadSize ? *static_cast<const u8 *>(message.mPayload) : 0);
            return true;
        };
        setup.mClientHandler = [](const EntityMessage &) { return false; };
        setup.mPlayerCapacity = 4;
        setup.mMachineSlots = 4;
        EXPECT_TRUE(StartNetworkGame(setup));
        AddPlayerToMachine(1001, AddMachine(1));
        gMayBeSent = [](const EntityMessage &) { return true; };
        gFrameTimer.mGameClock = 20; // the stamps are older
        sPosted.clear();
        sFirstBytes.clear();
    }
    ~MessageQueuesTest() override
    {
        ResetMessageRouting();
        gMayBeSent = nullptr;
        gFrameTimer = {};
    }

    void CarryMessage(i32 machine, const EntityMessage &message) override
    {
        ++mCarried;
        if (message.mReliable && !mReceived.HasRoomFor(machine, true))
        {
            return; // it waits in its connection
        }
        EntityMessage *copy = CloneEntityMessage(message);
        ASSERT_TRUE(copy);
        mReceived.Receive(copy, machine);
    }

    void Queue(u8 first, u32 payloadSize, bool isReliable = true)
    {
        std::vector<u8> payload(payloadSize, first);
        EntityMessage message;
        message.mId = MessageId::PlayerReady;
        message.mAddress = ToGameSystem;
        message.mSecondId = 1001;
        message.mSenderClass = 0x8001;
        message.mTimeStamp = 12.5f;
        message.mReliable = isReliable;
        message.mPayload = payload.data();
        message.mPayloadSize = payloadSize;
        mQueues.QueueForMachine(1, message);
    }

    u32 mCarried = 0;
    ReceivedMessages mReceived;
    MessageQueues mQueues{*this, 4};
};
}

/// An object that is switched off and on within a frame has a client half again.
TEST_F(MessageQueuesTest, WhatIsMadeAnewAfterItsEndIsntTooLate)
{
    constexpr EntityId kObject = 5;
    constexpr f32 kEnd = 12.5f;
    StartMissingClients();
    gEntityHooks.mClientDestroyed(kObject, kEnd);
    const auto isTooLate = [](MessageId id, f32 time, bool isReliable)
    {
        EntityMessage message;
        message.mId = id;
        message.mSecondId = kObject;
        message.mTimeStamp = time;
        message.mReliable = isReliable;
        return gMessageHooks.mIsTooLate(message);
    };
    EXPECT_FALSE(isTooLate(MessageId::CreateClient, kEnd, true));
    EXPECT_TRUE(isTooLate(MessageId::CreateClient, kEnd, false)) << "it was sent before";
    EXPECT_TRUE(isTooLate(MessageId::CreateClient, kEnd - 0.1f, true));
    EXPECT_FALSE(isTooLate(MessageId::CreateClient, kEnd + 0.1f, false));
    EXPECT_TRUE(isTooLate(MessageId::ClassState, kEnd, true));
    FlushDestroyedIds();
    gMessageHooks.mIsTooLate = nullptr;
    gMessageHooks.mMissingClient = nullptr;
    gEntityHooks = {};
}

TEST_F(MessageQueuesTest, ManyTravelTogetherAndArriveInTheirOrder)
{
    for (u32 i = 0; i < 100; ++i)
    {
        Queue(u8(i + 1), i % 7 == 3 ? 1400 : 30);
    }
    mQueues.FlushAllQueues();
    EXPECT_LT(mCarried, 40u);
    mReceived.Post(0);
    ASSERT_EQ(sPosted.size(), 100u);
    for (u32 i = 0; i < 100; ++i)
    {
        EXPECT_EQ(sFirstBytes[i], i + 1);
        EXPECT_EQ(sPosted[i].mSecondId, 1001u);
        EXPECT_EQ(sPosted[i].mSenderClass, 0x8001);
        EXPECT_EQ(sPosted[i].mTimeStamp, 12.5f);
        EXPECT_EQ(sPosted[i].mSenderPlayer, 1001u);
        EXPECT_TRUE(sPosted[i].mReliable);
    }
    EXPECT_EQ(GetMessagesInUse(), 0u);
}

TEST_F(MessageQueuesTest, AFloodLeavesMessagesForTheHost)
{
    for (u32 i = 0; i < 5000; ++i)
    {
        Queue(1, 0);
    }
    mQueues.FlushAllQueues();
    EXPECT_LT(GetMessagesInUse(), 500u);
    mReceived.Post(0);
    EXPECT_EQ(GetMessagesInUse(), 0u);
}

TEST_F(MessageQueuesTest, OnlyMachinesWithPlayersGetMessages)
{
    const i32 empty = AddMachine(1);
    EntityMessage message;
    message.mId = MessageId::PlayerReady;
    mQueues.QueueForMachine(empty, message);
    mQueues.QueueForMachine(77, message);
    mQueues.FlushAllQueues();
    EXPECT_EQ(mCarried, 0u);
    Queue(1, 5);
    mQueues.ForgetMachine(1);
    mQueues.FlushAllQueues();
    EXPECT_EQ(mCarried, 0u);
}

TEST_F(MessageQueuesTest, TheHeaderIsAsSmallAsItsFields)
{
    const struct
    {
        u16 mClass;
        u32 mAddress;
        u32 mPayloadSize;
        u32 mSize;
    } kCases[] = {{0, kNoEntity, 0, 6}, {1, kNoEntity, 0, 7}, {0, 1000, 100, 109}};
    u8 payload[100] = {};
    for (const auto &test : kCases)
    {
        EntityMessage message;
        message.mId = MessageId::Trigger;
        message.mSenderClass = test.mClass;
        message.mAddress = test.mAddress;
        message.mPayload = payload;
        message.mPayloadSize = test.mPayloadSize;
        u8 packed[200];
        EXPECT_EQ(PackMessage({packed, test.mSize - 1}, message), 0u);
        EXPECT_EQ(PackMessage({packed, test.mSize}, message), test.mSize);
    }
}

TEST_F(MessageQueuesTest, DamagedBundlesEndWhereTheyAreDamaged)
{
    u8 bundle[kQueueSize];
    u32 size = 0;
    EntityMessage single;
    single.mId = MessageId::PlayerReady;
    single.mAddress = ToGameSystem;
    u8 payload[40] = {};
    single.mPayload = payload;
    single.mPayloadSize = sizeof payload;
    for (u32 i = 0; i < 10; ++i)
    {
        size += PackMessage({bundle + size, kQueueSize - size}, single);
    }
    RandomState random{5, 1};
    for (u32 round = 0; round < 20000; ++round)
    {
        EntityMessage *message = CreateEntityMessage(MessageId::Bundle, size);
        ASSERT_TRUE(message);
        memcpy(message->mPayload, bundle, size);
        auto *bytes = static_cast<u8 *>(message->mPayload);
        bytes[(StepRandom(random) >> 8) % size] ^= u8(StepRandom(random) >> 16);
        message->mPayloadSize = (StepRandom(random) >> 8) % size;
        mReceived.Receive(message, 1);
        mReceived.Clear();
        ASSERT_EQ(GetMessagesInUse(), 0u);
    }
}
}
