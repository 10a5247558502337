#pragma once

// The other machine in a network game with the program, as its guest or host. It isn't a program itself: it stays
// connected as long as it is allowed to, records what it receives, and sends whatever a trial wants.

#include "core/time/frame_timer.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/network/packed_message.h"
#include "net/packets/driver.h"
#include "net/packets/game_messages.h"
#include "platform/network/sockets.h"
#include "play/disconnect_reason.h"
#include "tests/hostile/trial.h"

#include <functional>

namespace Kovra
{
struct Saying
{
    MessageId mId{};
    u16 mSenderClass = 0;
    u32 mAddress = 0;
    EntityId mSecondId = kNoEntity;
    bool mReliable = false;
    Bytes mPayload;
};

class MadeUpMachine final : ConnectedGame
{
public:
    /// Accepts one guest. Returns its port.
    u16 Host()
    {
        EXPECT_TRUE(mDriver.StartConnections(new SocketTransport(kThisMachine)) && mDriver.StartHosting(false));
        return mDriver.GetLocalPort();
    }
    /// Joins the host at `port`. Returns its own port.
    u16 Join(u16 port)
    {
        EXPECT_TRUE(mDriver.StartConnections(new SocketTransport(kThisMachine)));
        mDriver.ConnectToHost({.mIPv4 = kThisMachine}, port);
        return mDriver.GetLocalPort();
    }

    /// Each frame.
    void Update() { mDriver.UpdateNetwork(); }
    bool IsConnected() const { return !mDriver.GetSlots().IsEmpty() && mDriver.GetSlots()[mOther].mConnection; }
    /// Returns false if another reliable message would end the connection.
    bool HasRoom() const { return mDriver.GetFillLevel(mOther) < 0.5f; }

    /// Returns false if the line is full or disconnected.
    bool Say(const Saying &saying)
    {
        EntityMessage message;
        message.mId = saying.mId;
        message.mSenderClass = saying.mSenderClass;
        message.mAddress = saying.mAddress;
        message.mSecondId = saying.mSecondId;
        message.mReliable = saying.mReliable;
        message.mTimeStamp = gFrameTimer.mGameClock;
        message.mPayload = const_cast<u8 *>(saying.mPayload.data());
        message.mPayloadSize = static_cast<u32>(saying.mPayload.size());
        return IsConnected() && HasRoom() && mDriver.SendGameMessageToSlot(mOther, message);
    }

    std::vector<Saying> mHeard;
    std::function<void(const Saying &saying)> mOnHeard = [](const Saying &) {};

private:
    // ConnectedGame
    u32 GetMachineLimit() const override { return 2; }
    u32 GetMachineCount() const override { return 1; }
    u32 GetPlayerLimit() const override { return 2; }
    Span<const EntityId> GetPlayers() const override { return {}; }
    i32 FindMachine(EntityId) const override { return mOther; }
    DisconnectReason CheckJoiner(const NetAddress &, const ConnectionRequest &) const override
    {
        return DisconnectReason::None;
    }
    i32 AddJoiner(const ConnectionRequest &) override { return mOther = 1; }
    void OnJoined(i32) override {}
    void OnMachineLost(i32) override {}
    bool IsLevelRunning() const override { return true; }
    bool HasRoomFor(i32) const override { return true; }
    void ApplyPingList(Span<const PlayerPing>) override {}
    Span<const u8> DescribeHost(const FindHostsMessage &, HostInformationMessage &) override { return {}; }

    void ReceiveGameMessage(i32, const GameMessageHeader &header, Span<const u8> data, bool isReliable) override
    {
        if (MessageId(header.mId) != MessageId::Bundle)
        {
            Hear({MessageId(header.mId),
                  header.mSenderClass,
                  header.mAddress,
                  header.mSecondId,
                  isReliable,
                  {data.begin(), data.end()}});
            return;
        }
        u32 size;
        for (EntityMessage *message; (message = UnpackMessage(data, size)) != nullptr;)
        {
            const u8 *payload = static_cast<const u8 *>(message->mPayload);
            Hear({message->mId,
                  message->mSenderClass,
                  message->mAddress,
                  message->mSecondId,
                  isReliable,
                  {payload, payload + message->mPayloadSize}});
            ReleaseEntityMessage(message);
            data = {data.mData + size, data.mCount - size};
        }
    }
    void Hear(const Saying &saying)
    {
        mHeard.push_back(saying);
        mOnHeard(saying);
    }

    i32 mOther = 0; // its slot
    NetworkDriver mDriver{*this};
};
}
