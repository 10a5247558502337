#include "platform/system/sealing.h"

#include "platform/system/password_proof.h"

#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace Kovra
{
static Span<const u8> BytesOf(const std::string &text)
{
    return {reinterpret_cast<const u8 *>(text.data()), u32(text.size())};
}

TEST(DatagramSeal, OpensWhatTheOtherOneHasSealedOnce)
{
    const ExchangeKey players = MakeExchangeKey(), servers = MakeExchangeKey();
    SealKeys called, calling;
    ASSERT_TRUE(AgreeOnKeys(players, servers.mPublic, {}, true, calling));
    ASSERT_TRUE(AgreeOnKeys(servers, players.mPublic, {}, false, called));
    u32 playersToken, serversToken;
    DatagramSeal player = DatagramSeal::MakeBeside(calling, playersToken);
    DatagramSeal server = DatagramSeal::MakeBeside(called, serversToken);
    EXPECT_EQ(player.mTheirToken, serversToken);
    EXPECT_EQ(server.mTheirToken, playersToken);
    EXPECT_NE(playersToken, serversToken);

    std::vector<std::vector<u8>> datagrams(100);
    for (std::vector<u8> &datagram : datagrams)
    {
        datagram.resize(5 + DatagramSeal::kAddedSize);
        EXPECT_EQ(player.Seal(BytesOf("hello"), datagram.data()), datagram.size());
    }
    const auto opens = [](DatagramSeal &seal, std::vector<u8> datagram, u32 size = 33)
    {
        u8 data[64];
        return seal.Open({datagram.data(), size}, data) && std::string(data, data + 5) == "hello";
    };
    for (const u32 number : {3u, 0u, 2u, 70u, 20u})
    {
        EXPECT_TRUE(opens(server, datagrams[number])) << number;
        EXPECT_FALSE(opens(server, datagrams[number])) << number << " again";
    }
    EXPECT_FALSE(opens(server, datagrams[1])) << "too old to tell";
    EXPECT_FALSE(opens(player, datagrams[80])) << "thrown back at its sender";
    for (u32 place = 0; place < datagrams[80].size(); ++place)
    {
        std::vector<u8> changed = datagrams[80];
        changed[place] ^= 1;
        EXPECT_FALSE(opens(server, changed)) << place;
    }
    EXPECT_FALSE(opens(server, datagrams[80], 27));
    EXPECT_TRUE(opens(server, datagrams[80]));
}

TEST(PasswordProof, HoldsForWhoKnowsThePasswordAndForNobodyElse)
{
    const PasswordLock lock = MakePasswordLock(BytesOf("lantern"));
    PasswordProof proof, wrong;
    ASSERT_TRUE(ProvePassword(BytesOf("lantern"), lock.mPoint, BytesOf("Anna to Ben"), proof));
    ASSERT_TRUE(ProvePassword(BytesOf("Lantern"), lock.mPoint, BytesOf("Anna to Ben"), wrong));
    EXPECT_TRUE(CheckPassword(lock, BytesOf("Anna to Ben"), proof));
    EXPECT_FALSE(CheckPassword(lock, BytesOf("Anna to Ben"), wrong));
    EXPECT_FALSE(CheckPassword(lock, BytesOf("Carl to Ben"), proof)) << "somebody who has read it";
    EXPECT_FALSE(CheckPassword(MakePasswordLock(BytesOf("lantern")), BytesOf("Anna to Ben"), proof)) << "later";
    EXPECT_FALSE(CheckPassword(lock, BytesOf("Anna to Ben"), {}));

    // An attacker who doesn't know the password can't try a list of words afterwards: each answer differs, and his own
    // lock opens it only for the word that he made the lock of.
    const PasswordLock guess = MakePasswordLock(BytesOf("candle"));
    ASSERT_TRUE(ProvePassword(BytesOf("lantern"), guess.mPoint, BytesOf("Anna to Ben"), proof));
    EXPECT_FALSE(CheckPassword(guess, BytesOf("Anna to Ben"), proof));
    EXPECT_FALSE(ProvePassword(BytesOf("lantern"), PasswordLock().mPoint, {}, proof)) << "no lock at all";
}
}
