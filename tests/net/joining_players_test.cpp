#include "net/game/joining_players.h"

#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "game/characters/player_info.h"
#include "net/game/lasting_messages.h"
#include "play/game_rules.h"

#include <gtest/gtest.h>
#include <vector>

namespace Kovra
{
namespace
{
constexpr EntityId kFriend = 1001, kStranger = 1002;

/// A host with two guests.
class JoiningPlayers : public testing::Test
{
protected:
    void SetUp() override
    {
        GameSetup setup;
        setup.mHostHandler = HandleGameMessage;
        setup.mClientHandler = OnGameMessageReceived;
        setup.mIsNetworked = true;
        setup.mPlayerCapacity = setup.mMachineSlots = 3;
        ASSERT_TRUE(StartNetworkGame(setup));
        gMessageHooks.mSendToMachine = [](const EntityMessage &message, i32) { sSent.push_back(message.mId); };
        StartJoiningPlayers();
        for (const EntityId player : {kFriend, kStranger})
        {
            ASSERT_TRUE(AddPlayerToMachine(player, AddMachine(1)));
            NoteJoiningMachine(player);
        }
        sSent.clear();
    }
    void TearDown() override
    {
        StopJoiningPlayers();
        ForgetNetworkPlayers();
        EXPECT_EQ(GetMessagesInUse(), 0u);
        ResetMessageRouting();
        gMessageHooks = {};
        gFrameTimer = {};
    }

    /// Reports that the player has loaded the level, after so many restarts.
    static void SayReady(EntityId sender, EntityId player, u32 restarts)
    {
        EntityMessage *message =
            CreateEntityMessage(MessageId::PlayerReady, KeyValuePayload{player, static_cast<i32>(restarts)});
        message->mSenderMachine = FindMachineOfPlayer(sender);
        message->mSenderPlayer = sender;
        message->mTimeStamp = 20;
        HandleGameMessage(*message);
        ReleaseEntityMessage(message);
    }

    static bool Counts(MessageId id, f32 stamp, bool isReliable)
    {
        EntityMessage message;
        message.mId = id;
        message.mTimeStamp = stamp;
        message.mReliable = isReliable;
        return IsOfThisWorld(message, FindMachineOfPlayer(kFriend));
    }

    template <class Payload>
    static void TellAll(MessageId id, const Payload &payload, u32 address)
    {
        EntityMessage *message = CreateEntityMessage(id, payload);
        message->mAddress = address;
        PostEntityMessage(message);
    }

    static inline std::vector<MessageId> sSent;
};
}

TEST_F(JoiningPlayers, NothingOfTheLastWorldCountsInThisOne)
{
    SayReady(kFriend, kFriend, 0);
    SayReady(kStranger, kFriend, 0);
    EXPECT_FALSE(AreOtherPlayersReady()) << "he speaks for somebody else";
    SayReady(kStranger, kStranger, 0);
    EXPECT_TRUE(AreOtherPlayersReady());

    ForgetJoiningPlayers();
    CountRestart(0);
    SayReady(kFriend, kFriend, 0); // was under way
    SayReady(kStranger, kStranger, 7);
    SayReady(kStranger, kStranger, 1);
    EXPECT_FALSE(AreOtherPlayersReady());
    EXPECT_FALSE(Counts(MessageId::PackedDamage, 30, true));
    EXPECT_TRUE(Counts(MessageId::PlayerReady, 30, true));
    SayReady(kFriend, kFriend, 1);
    EXPECT_TRUE(AreOtherPlayersReady());
    EXPECT_TRUE(Counts(MessageId::PackedDamage, 19, true)) << "reliable ones come in their order";
    EXPECT_FALSE(Counts(MessageId::NearMiss, 19, false));
    EXPECT_TRUE(Counts(MessageId::NearMiss, 21, false));
}

TEST_F(JoiningPlayers, NobodyHasTheScoreOfWhoLeftBeforeHim)
{
    constexpr EntityId kFreed = 1003;
    EnsurePlayerInfoRecord(kFreed)->mScore.mScore = 7;
    NoteJoiningMachine(kFreed);
    EXPECT_EQ(EnsurePlayerInfoRecord(kFreed)->mScore.mScore, 0);
    ClearPlayerInfoRecords();
}

TEST_F(JoiningPlayers, OneWhoLoadsForLongHoldsUpHisFriendAlone)
{
    SayReady(kFriend, kFriend, 0);
    const auto areReadyAfter = [](u32 seconds)
    {
        gFrameTimer.mMilliseconds = seconds * 1000;
        return AreOtherPlayersReady();
    };
    EXPECT_FALSE(areReadyAfter(1));
    EXPECT_FALSE(areReadyAfter(40));
    EXPECT_TRUE(areReadyAfter(50)) << "he comes in later";

    ForgetJoiningPlayers();
    EXPECT_FALSE(areReadyAfter(51));
    EXPECT_TRUE(areReadyAfter(100)) << "two at once take no longer";

    ForgetJoiningPlayers();
    RemoveMachine(FindMachineOfPlayer(kFriend));
    ForgetJoiningPlayer(kFriend);
    EXPECT_FALSE(areReadyAfter(110));
    EXPECT_FALSE(areReadyAfter(250));
    SayReady(kStranger, kStranger, 0);
    EXPECT_TRUE(areReadyAfter(251));
}

TEST_F(JoiningPlayers, WhoComesLaterIsToldWhatStillHolds)
{
    const auto tell = []
    {
        sSent.clear();
        TellLastingMessages(kFriend);
        return sSent;
    };
    TellAll(MessageId::QueueMixerPreset, MixerPresetPayload{1}, ToAllMachines);
    TellAll(MessageId::QueueMixerPreset, MixerPresetPayload{2}, ToAllMachines);
    TellAll(MessageId::QueueMixerPreset, MixerPresetPayload{2}, ToAllMachines);
    TellAll(MessageId::ShowPrompt, PromptPayload{.mSlot = 60}, ToAllPlayers);
    TellAll(MessageId::ShowPrompt, PromptPayload{.mSlot = 61}, ToAllPlayers);
    TellAll(MessageId::StartCameraShake, WordPayload{1}, ToAllMachines); // is over at once
    EXPECT_EQ(tell().size(), 4u);
    TellAll(MessageId::UnqueueMixerPreset, MixerPresetPayload{1}, ToAllMachines);
    TellAll(MessageId::HidePrompt, WordPayload{61}, ToAllPlayers);
    const std::vector atCheckpoint = {MessageId::QueueMixerPreset, MessageId::ShowPrompt};
    EXPECT_EQ(tell(), atCheckpoint);
    KeepLastingMessages();
    ForgetJoiningPlayers(); // the level begins again
    EXPECT_TRUE(tell().empty());
    BringBackLastingMessages();
    EXPECT_EQ(tell(), atCheckpoint);
}
}
