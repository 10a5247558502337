#include "net/links/peer_links.h"
#include "net/service/online_service.h"
#include "play/disconnect_reason.h"
#include "tests/net/node_fixture.h"

#include <string>

namespace Kovra
{
static Span<const u8> BytesOf(const std::string &text)
{
    return {reinterpret_cast<const u8 *>(text.data()), u32(text.size())};
}

static std::string TextOf(Span<const u8> data)
{
    return {reinterpret_cast<const char *>(data.mData), data.mCount};
}

namespace
{
/// A copy of the program with a place for a lobby, as its host or a member, or as both.
struct Machine final : DatagramLinkOwner, StreamLinkOwner
{
    explicit Machine(TestNode &node) : mNode(node) {}
    ~Machine()
    {
        delete mHostLink;
        delete mLink;
    }

    LinkCode CheckJoin(u32, Span<const u8> data) override
    {
        return TextOf(data) == "let me in" ? LinkCode::Accepted : LinkCode(11);
    }
    void OnPeerConnected(u32 peer) override { mConnected.push_back(peer); }
    void OnPeerClosed(u32 peer, LinkCode code) override
    {
        mClosed.push_back(peer);
        mCode = code;
    }
    void OnPeerMessage(u32 peer, u16 type, Span<const u8> data) override
    {
        mHeard += std::to_string(type) + TextOf(data) + " ";
        EXPECT_TRUE(mHostLink->SendTo(peer, u16(type + 1), BytesOf("back")));
    }
    void OnLinkClosed(LinkCode code) override
    {
        mLinkHasClosed = true;
        mCode = code;
    }
    void OnLinkMessage(u16 type, Span<const u8> data) override { mHeard += std::to_string(type) + TextOf(data) + " "; }

    void Update()
    {
        mPeers.PumpP2PPackets();
        mService.UpdateFrame();
        mHostLink->Update();
        mLink->Poll();
    }

    TestNode &mNode;
    Peers mPeers{mNode.mNode};
    OnlineService mService{mPeers};
    DatagramLink *mHostLink = MakePeerHostLink(mPeers, *this);
    StreamLink *mLink = MakePeerClientLink(mPeers, *this);
    std::vector<u32> mConnected;
    std::vector<u32> mClosed;
    bool mLinkHasClosed = false;
    LinkCode mCode = LinkCode::Accepted;
    std::string mHeard;
};

class LinksTest : public NodesTest
{
protected:
    ~LinksTest() override { mMachines.clear(); }

    Machine &AddMachine()
    {
        mMachines.push_back(std::make_unique<Machine>(Add()));
        return *mMachines.back();
    }

    template <class Condition>
    WaitingTime RunUntil(Condition condition, f32 limit = 5)
    {
        return StepUntil(
            [&]
            {
                for (const auto &machine : mMachines)
                {
                    if (machine)
                    {
                        machine->Update();
                    }
                }
                return condition();
            },
            limit);
    }

    Machine &AddHost()
    {
        Machine &host = AddMachine();
        LobbyAdvert advert = {.mCapacity = 4, .mMembers = 1, .mFreePublicSlots = 3, .mHasPassword = true};
        advert.mAttributes.mValues[2] = -7;
        advert.mAttributes.mBlob[31] = 0xAB;
        host.mService.PublishLobbyAttributes(advert);
        RunUntil([&] { return host.mService.IsLobbyReady(); });
        EXPECT_TRUE(host.mHostLink->Open(kLobbyLinkPort));
        EXPECT_TRUE(host.mLink->Connect({.mUser = host.mNode.GetUser()}, kLobbyLinkPort, BytesOf("let me in")));
        RunUntil([&] { return host.mConnected.size() == 1; });
        return host;
    }

    /// A player searches, joins what he finds, and calls its host.
    Machine &AddMember(const std::string &password = "let me in")
    {
        Machine &member = AddMachine();
        member.mService.StartLobbySearch();
        RunUntil([&] { return member.mService.PollServerList(); });
        EXPECT_EQ(member.mService.GetResults().mCount, 1u);
        if (!member.mService.GetResults().IsEmpty())
        {
            NetAddress address;
            u16 port = 0;
            DisconnectReason error = {};
            const PlayerSlot slot = member.mService.GetResults()[0];
            RunUntil(
                [&]
                { return member.mService.JoinPlatformLobby(slot, address, port, error) != PlatformJoin::UnderWay; });
            EXPECT_TRUE(member.mLink->Connect(address, port, BytesOf(password)));
            RunUntil([&] { return member.mLink->GetState() != LinkState::Connecting; });
        }
        return member;
    }

    void KillMachine(u32 index)
    {
        LoseDatagrams(1);
        mMachines[index].reset();
        Kill(mNodes[index]);
    }

    std::vector<std::unique_ptr<Machine>> mMachines;
};
}

TEST_F(LinksTest, FoundJoinedAndHeard)
{
    Machine &host = AddHost();
    Machine &member = AddMember();
    const PlayerSlot &slot = member.mService.GetResults()[0];
    EXPECT_EQ(slot.mHost, host.mNode.GetUser());
    EXPECT_EQ(std::u16string(slot.mName), u"Player 1");
    EXPECT_EQ(slot.mAdvert.mAttributes.mValues[2], -7);
    EXPECT_EQ(slot.mAdvert.mAttributes.mBlob[31], 0xAB);
    EXPECT_EQ(slot.mAdvert.mCapacity, 4u);
    EXPECT_TRUE(slot.mAdvert.mHasPassword);
    ASSERT_EQ(host.mConnected.size(), 2u);
    EXPECT_EQ(host.mHostLink->GetPeerAddress(host.mConnected[1]).mUser, member.mNode.GetUser());

    EXPECT_TRUE(member.mLink->Send(20, BytesOf("one")));
    EXPECT_TRUE(member.mLink->Send(22, BytesOf("two")));
    RunUntil([&] { return member.mHeard.size() >= 14; });
    EXPECT_EQ(host.mHeard, "20one 22two ");
    EXPECT_EQ(member.mHeard, "21back 23back ");

    // The host kicks him.
    host.mHostLink->ClosePeer(host.mConnected[1], LinkCode(10));
    RunUntil([&] { return !host.mClosed.empty(); });
    EXPECT_TRUE(member.mLinkHasClosed);
    EXPECT_EQ(member.mCode, LinkCode(10));
    EXPECT_EQ(member.mLink->GetState(), LinkState::Idle);
}

TEST_F(LinksTest, WhoIsRefusedMayAskAgain)
{
    Machine &host = AddHost();
    Machine &member = AddMember("guess");
    EXPECT_TRUE(member.mLinkHasClosed);
    EXPECT_EQ(member.mCode, LinkCode(11));
    EXPECT_EQ(host.mConnected.size(), 1u);
    member.mLink->Connect({.mUser = host.mNode.GetUser()}, kLobbyLinkPort, BytesOf("let me in"));
    RunUntil([&] { return member.mLink->GetState() == LinkState::Connected; });
    EXPECT_EQ(host.mConnected.size(), 2u);
}

TEST_F(LinksTest, InvitedAndJoinedByNumber)
{
    Machine &host = AddHost();
    // Searches don't find the lobby.
    host.mService.UpdateLobbyAttributes({.mCapacity = 4, .mPrivateSlots = 4, .mMembers = 1});
    Machine &guest = AddMachine();
    guest.mService.StartLobbySearch();
    RunUntil([&] { return guest.mService.PollServerList(); });
    EXPECT_EQ(guest.mService.GetResults().mCount, 0u);

    host.mNode.mNode.AskAround();
    RunUntil([&] { return host.mNode.mNode.GetPeople().mCount == 1; });
    host.mService.Invite(guest.mNode.GetUser());
    RunUntil([&] { return guest.mNode.mInvitation.mLobby != 0; });
    EXPECT_EQ(guest.mNode.mInvitation.mInviter, host.mNode.GetUser());
    const auto join = [&](Machine &machine, u64 lobby)
    {
        NetAddress address;
        u16 port = 0;
        DisconnectReason error = {};
        PlatformJoin result = PlatformJoin::UnderWay;
        RunUntil(
            [&]
            {
                result = machine.mService.JoinPlatformLobby({.mLobby = lobby}, address, port, error);
                return result != PlatformJoin::UnderWay;
            });
        EXPECT_EQ(address.mUser, result == PlatformJoin::Ready ? host.mNode.GetUser() : 0);
        return error;
    };
    EXPECT_EQ(join(guest, guest.mNode.mInvitation.mLobby), DisconnectReason::None);
    EXPECT_EQ(join(AddMachine(), host.mService.GetCurrentLobbyId()), DisconnectReason::None) << "by its number alone";
    EXPECT_EQ(join(AddMachine(), 12345), DisconnectReason::LobbyGone) << "there is no such lobby";
    host.mService.SetLobbyJoinable(false);
    EXPECT_EQ(join(AddMachine(), host.mService.GetCurrentLobbyId()), DisconnectReason::JoiningClosed);
}

TEST_F(LinksTest, ThoseWhoGoAreMissedAtOnce)
{
    Machine &host = AddHost();
    Machine &leaver = AddMember();
    AddMember();
    leaver.mService.LeavePlatformLobby();
    EXPECT_LT(RunUntil([&] { return host.mClosed.size() == 1; }), 0.3f);

    // One member's program ends. When the host's ends, too, the lobby goes on without it.
    Machine &last = AddMember();
    KillMachine(2);
    EXPECT_LT(RunUntil([&] { return host.mClosed.size() == 2; }), 1);
    KillMachine(0);
    EXPECT_LT(RunUntil([&] { return last.mLinkHasClosed; }), 1);
    EXPECT_LT(RunUntil([&] { return last.mService.GetLobbyOwner() == last.mNode.GetUser(); }), 0.3f);

    // It can be found again.
    Machine &finder = AddMember();
    EXPECT_EQ(finder.mService.GetResults()[0].mHost, last.mNode.GetUser());
}
}
