#include "net/packets/sealed_transport.h"

#include "net/links/session_seal.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>

namespace Kovra
{
namespace
{
constexpr u64 kServer = 1, kPlayer = 2;

struct HeardPackets final : PacketListener
{
    void HandleListenerPacket(const NetAddress &address, u16 port, Span<const u8> packet) override
    {
        mText.append(reinterpret_cast<const char *>(packet.mData), packet.mCount);
        mSender = address.mUser;
        mPort = port;
    }
    void OnPeerGone(const NetAddress &, u16) override {}

    std::string mText;
    u64 mSender = 0;
    u16 mPort = 0;
};

Span<const u8> GetBytes(const std::string &text)
{
    return {reinterpret_cast<const u8 *>(text.data()), u32(text.size())};
}

/// Receives until the last packet is there, because the system takes a moment.
void Hear(Transport &transport, HeardPackets &heard, const std::string &last)
{
    for (u32 attempt = 0; attempt < 2000 && !heard.mText.ends_with(last); ++attempt)
    {
        ASSERT_TRUE(transport.Receive(heard));
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_TRUE(heard.mText.ends_with(last));
}
}

TEST(SealedTransport, HearsOnlyWhoIsInTheLobby)
{
    const ExchangeKey serverKey = MakeExchangeKey(), playerKey = MakeExchangeKey();
    SealKeys ofServer, ofPlayer;
    ASSERT_TRUE(AgreeOnKeys(serverKey, playerKey.mPublic, {}, false, ofServer));
    ASSERT_TRUE(AgreeOnKeys(playerKey, serverKey.mPublic, {}, true, ofPlayer));
    SessionSeal serversSeal, playersSeal;
    serversSeal.Begin(kPlayer, ofServer);
    playersSeal.Begin(kServer, ofPlayer);

    SealedTransport server(kThisMachine), player(kThisMachine);
    SocketTransport stranger(kThisMachine);
    u16 serverPort = 0, playerPort = 0, strangerPort = 0;
    ASSERT_TRUE(server.Open(serverPort) && player.Open(playerPort) && stranger.Open(strangerPort));
    HeardPackets atServer, atPlayer;
    const NetAddress toServer{.mIPv4 = kThisMachine, .mUser = kServer};

    ASSERT_TRUE(stranger.Send(toServer, serverPort, GetBytes("I am the player, believe me, and this is long enough")));
    ASSERT_TRUE(player.Send(toServer, serverPort, GetBytes("hello")));
    Hear(server, atServer, "hello");
    EXPECT_EQ(atServer.mText, "hello");
    EXPECT_EQ(atServer.mSender, kPlayer);
    EXPECT_EQ(atServer.mPort, playerPort);
    ASSERT_TRUE(server.Send({.mIPv4 = kThisMachine, .mUser = kPlayer}, atServer.mPort, GetBytes("welcome")));
    Hear(player, atPlayer, "welcome");
    EXPECT_EQ(atPlayer.mSender, kServer);

    // Packets to and from a player who has left the lobby are dropped.
    serversSeal.End();
    EXPECT_FALSE(server.Send({.mIPv4 = kThisMachine, .mUser = kPlayer}, playerPort, GetBytes("secret")));
    EXPECT_TRUE(player.Send(toServer, serverPort, GetBytes("still here")));
    for (u32 attempt = 0; attempt < 20; ++attempt)
    {
        ASSERT_TRUE(server.Receive(atServer));
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_EQ(atServer.mText, "hello");
}
}
