// Messages that an attacker can send to members or the host of his lobby: on his links to it, as chat, as voice, and to
// the online layer itself.

#include "core/cipher/byte_hash.h"
#include "core/streams/memory_stream.h"
#include "net/game/lobby_game.h"
#include "net/lobby/lobby_messages.h"
#include "net/node/lobby_content.h"
#include "net/service/online_layer.h"
#include "saves/users/local_user.h"
#include "tests/hostile/trial.h"
#include "tests/net/lobby_fixture.h"
#include "tests/program/player.h"

#include <cstring>
#include <map>

namespace Kovra
{
namespace
{
// The two links at the end carry a LinkHeader and are damaged by DamageLinkMessage. The other
// kinds are damaged as plain bytes.
constexpr PeerMessage kKinds[] = {
    PeerMessage::Voice, PeerMessage::Chat, PeerMessage::GamePacket, PeerMessage::ToHostLink, PeerMessage::ToClientLink};

/// Precedes each message on a link.
struct LinkHeader
{
    // The header is copied to and from the bytes of a message, so the order and size of these
    // fields are the format itself: eight bytes without padding.
    u16 mType;
    u16 mValue;
    // Counts only the bytes after the header, as the checksum does.
    u16 mLength;
    u16 mChecksum;
};

struct Said
{
    u16 mPort = 0;
    Bytes mData;
};

/// Records what others send to a machine.
class Listener final : PeerListener
{
public:
    // Registers itself for one kind and takes itself off in the destructor. The peers and the list
    // must therefore outlive it, and it can't be moved while registered.
    Listener(Peers &peers, PeerMessage kind, std::vector<Said> &said) : mPeers(peers), mSaid(said)
    {
        peers.AddListener(kind, *this);
    }
    ~Listener() { mPeers.RemoveListener(*this); }

private:
    void OnPeerMessage(u64, u16 port, Span<const u8> data) override
    {
        constexpr size_t kMost = 500;
        // The list is kept across sessions and shared by both directions, so this limits a kind
        // for the whole test. Later messages are dropped.
        if (mSaid.size() < kMost)
        {
            mSaid.push_back({port, {data.begin(), data.end()}});
        }
    }

    Peers &mPeers;
    std::vector<Said> &mSaid;
};

/// The program and another machine in a lobby. One of them hosts it.
class LobbyOfTwo
{
public:
    explicit LobbyOfTwo(GameDriver &game, std::map<PeerMessage, std::vector<Said>> &said) : mGame(game)
    {
        for (const PeerMessage kind : kKinds)
        {
            // Both machines are listened to, so a kind holds what either role sends. References
            // into a std::map stay valid when further kinds are added, and the pointers keep the
            // listeners in place.
            mListeners.push_back(std::make_unique<Listener>(GetPeers(), kind, said[kind]));
            mListeners.push_back(std::make_unique<Listener>(mOther.mPeers, kind, said[kind]));
        }
    }
    ~LobbyOfTwo()
    {
        // If Gather has failed, the listeners are still there. They go first, so that the
        // farewells aren't recorded.
        mListeners.clear();
        GetLobby().LeaveLobby(DisconnectReason::ClientQuit);
        mOther.mLobby.LeaveLobby(DisconnectReason::ClientQuit);
        // Leaving takes frames in which both machines run, and the next session needs an idle
        // lobby.
        Wait([] { return GetLobby().GetState() == LobbyState::Idle; });
    }

    // Creates a lobby on one side, then finds and joins it from the other. Returns false as soon
    // as one of the steps doesn't come about in time.
    [[nodiscard]] bool Gather(bool isOtherHost)
    {
        Lobby &host = isOtherHost ? mOther.mLobby : GetLobby();
        Lobby &guest = isOtherHost ? GetLobby() : mOther.mLobby;
        LobbyOptions options;
        CopyWideStringBounded(options.mName, u"Friday evening", 41);
        host.CreateLobby(options);
        const auto isInside = [](const Lobby &lobby) { return lobby.GetState() == LobbyState::PreGame; };
        if (!Wait([&] { return isInside(host); }))
        {
            return false;
        }
        guest.BeginListRefresh();
        if (!Wait([&] { return guest.GetSearchState() == SearchState::Complete; }) ||
            guest.GetSearchResults().GetCount() == 0)
        {
            return false;
        }
        guest.JoinSearchResult(0);
        // The guest may be inside before the host has counted him, so both sides are asked.
        if (!Wait([&] { return isInside(guest) && host.GetMembers()->GetCount() == 2; }))
        {
            return false;
        }
        // Both roles act while the listeners are still on, which fills the lists that SaySomething
        // draws from.
        DoWhatMembersDo(host);
        DoWhatMembersDo(guest);
        mListeners.clear(); // from now on it isn't as it should be
        return true;
    }

    void Frame()
    {
        mGame.Frame();
        mOther.Update();
    }

    template <class Condition>
    bool Wait(Condition condition)
    {
        // A condition that already holds costs no frame. After the last frame it is tested once
        // more, so a success in that frame still counts.
        for (u32 i = 0; i < 600 && !condition(); ++i)
        {
            Frame();
        }
        return condition();
    }

    LobbyMachine mOther{1};

private:
    void DoWhatMembersDo(Lobby &lobby)
    {
        constexpr char16_t kText[] = u"Hello";
        LobbyMemberData data = lobby.GetLocalMemberData();
        // Flips the lowest bit, so 4 becomes 5 and 5 becomes 4. The data thus differs from what
        // the lobby had.
        data.mCharacter ^= 1;
        lobby.SetLocalMemberData(data);
        lobby.SetHasMicrophone(true);
        lobby.RequestTeam(1);
        for (const LobbyMessage type : {LobbyMessage::Chat, LobbyMessage::CommandWanted, LobbyMessage::CallVote})
        {
            // The size is in bytes and includes the final zero: six characters of two bytes make
            // 12.
            lobby.SendLobbyMessage(type, {reinterpret_cast<const u8 *>(kText), sizeof(kText)});
        }
        for (const bool isReady : {true, false})
        {
            lobby.SetReady(isReady);
            for (u32 i = 0; i < 10; ++i)
            {
                // Time for both sides to exchange the state before it changes again.
                Frame();
            }
        }
    }

    GameDriver &mGame;
    std::vector<std::unique_ptr<Listener>> mListeners;
};

/// Damages a message but keeps its length and its checksum right.
void DamageLinkMessage(Bytes &message, RandomState &random)
{
    constexpr u16 kData = 9;
    constexpr u16 kTypes[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 0x8091, 0x8092, 0x8093, 0x8094};
    Damage(message, random, sizeof(LinkHeader));
    // At least a whole header must be left, since it is read next. A shorter message is filled up
    // with zeros.
    message.resize(std::clamp<size_t>(message.size(), sizeof(LinkHeader), 1500));
    LinkHeader header;
    std::memcpy(&header, message.data(), sizeof(header));
    // One message in three gets a new type and value. Of these, seven in eight become kData with a
    // value from the table, while the others get a type from 0 to 12.
    if (Choose(random, 3) == 0)
    {
        header.mType = Choose(random, 8) == 0 ? static_cast<u16>(Choose(random, 13)) : kData;
        header.mValue = kTypes[Choose(random, std::size(kTypes))];
    }
    // Length and checksum come last because they depend on the damaged bytes. A message of 40
    // bytes gets the length 32, and the checksum covers just these 32.
    header.mLength = static_cast<u16>(message.size() - sizeof(header));
    header.mChecksum = PacketChecksum16(message.data() + sizeof(header), header.mLength, false);
    std::memcpy(message.data(), &header, sizeof(header));
}

/// Makes a state of the layer's own lobby.
Bytes MakeLobbyState(const LobbyOfTwo &lobby, u64 id, RandomState &random)
{
    const OnlineNode &node = lobby.mOther.mNode;
    LobbyContent content;
    content.mLobby = id;
    // A random version can be lower or higher than the one sent before, so states also arrive out
    // of order.
    content.mVersion = Choose(random, 10000);
    const SocketAddress address = {kThisMachine, static_cast<u16>(Choose(random, 65536))};
    // Both users keep their seats and real keys, but share a made-up port on this machine.
    content.mSeats.GrowAndAppend({node.GetUser(), 1, {node.GetKey(), address}});
    content.mSeats.GrowAndAppend({GetUserId(), 2, {GetUserKey().mPublic, address}});
    content.SetText("Key", "value");
    MemoryStream stream;
    // Three in four states start with kind 2, the rest with a number from 0 to 8.
    const u8 kind = static_cast<u8>(Choose(random, 4) == 0 ? Choose(random, 9) : 2);
    stream.Write(1, &kind);
    // The id is inserted in one case of three, so the content is found at two different offsets.
    if (Choose(random, 3) == 0)
    {
        stream.Write(sizeof(id), &id);
    }
    WriteLobbyContent(stream, content);
    return {stream.GetData().begin(), stream.GetData().end()};
}

void SaySomething(LobbyOfTwo &lobby, const std::map<PeerMessage, std::vector<Said>> &said, Trial &trial)
{
    RandomState &random = trial.mRandom;
    // One message in six bypasses the peer messages and goes to the online layer on its own line.
    if (Choose(random, 6) == 0)
    {
        Bytes state = MakeLobbyState(lobby, lobby.mOther.mNode.Lobbies().GetPublicLobby(), random);
        Damage(state, random);
        trial.Say("lobby of the layer");
        lobby.mOther.mNode.Lines().Send(GetUserId(), LineMessage::Lobby, state, true);
        return;
    }
    const auto &[kind, sayings] = *std::next(said.begin(), Choose(random, static_cast<u32>(said.size())));
    // A kind that nobody has used yet is still tried, with 40 zero bytes on port 0.
    Said saying = sayings.empty() ? Said{0, Bytes(40)} : sayings[Choose(random, static_cast<u32>(sayings.size()))];
    if (kind == PeerMessage::ToHostLink || kind == PeerMessage::ToClientLink)
    {
        DamageLinkMessage(saying.mData, random);
    }
    else
    {
        Damage(saying.mData, random);
    }
    // Damage may have changed the size, so the limit is applied right before sending.
    saying.mData.resize(std::min<size_t>(saying.mData.size(), kLargestPeerData));
    trial.Say("peer message " + std::to_string(u32(kind)) + " of " + std::to_string(saying.mData.size()) + " bytes");
    lobby.mOther.mPeers.SendP2PMessage(GetUserId(), kind, saying.mPort, saying.mData, Choose(random, 4) != 0);
}
}

TEST(HostileMessages, DISABLED_InALobby)
{
    Player game({.mWidth = 320, .mHeight = 180, .mDrawsWorld = false});
    ASSERT_TRUE(game.ReachFrontEnd());
    // Lives outside the loop, so later sessions can draw on what earlier ones recorded. It also
    // has to outlive the listeners of each lobby.
    std::map<PeerMessage, std::vector<Said>> said;
    Trial trial;
    for (u32 session = 0; trial.GoOn(); ++session)
    {
        ASSERT_TRUE(InitLobbyController());
        LobbyOfTwo lobby(game, said);
        // The roles alternate: the other machine hosts in session 0, the program in session 1.
        const bool areTogether = lobby.Gather(session % 2 == 0);
        // The first two sessions must succeed, which covers both roles. A later failure only skips
        // the messages of that session.
        EXPECT_TRUE(areTogether || session > 1);
        const WireFaults faults = {.mChanged = 0.05f};
        // Set only after Gather, so that the lobby comes about undisturbed.
        SetSocketFaults(&faults, session + 1);
        // Until he is kicked.
        while (areTogether && GetLobby().GetMembers() && GetLobby().GetMembers()->GetCount() == 2 && trial.GoOn())
        {
            SaySomething(lobby, said, trial);
            if (Choose(trial.mRandom, 6) == 0)
            {
                lobby.Frame();
                game.TakeOutput();
            }
        }
        // Has to happen before the faults go out of scope, and lets both machines leave the lobby
        // without disturbance.
        SetSocketFaults(nullptr, 0);
        // A message may have taken the program out of the front end, where the next session has to
        // begin.
        if (GetApplicationState() != ApplicationState::FrontEnd)
        {
            game.Run("Core.Quit");
            ASSERT_TRUE(game.ReachFrontEnd());
        }
    }
}
}
