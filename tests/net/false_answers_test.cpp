// Somebody answers searches in place of others.

#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "tests/net/lobby_fixture.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// Answers each search with a newer version of somebody's lobby, and lets nobody in.
class FalseOwner final : SealedLinesOwner
{
public:
    FalseOwner()
    {
        SocketResult result;
        const u16 port = u16(27100 + u32(getpid()) % 5000); // where all are asked
        mEar = OpenDatagramSocket({.mLocal = {kThisMachineBroadcast, port}, .mSharesPort = true}, result);
        EXPECT_TRUE(mLines.Open({.mKey = &mKey, .mRoom = u32(getpid()), .mThisMachineOnly = true}));
    }
    ~FalseOwner() { CloseSocket(mEar); }

    /// key: the owner's, or this one's own. The lobby gets the changed text.
    void Answer(const LobbyContent &lobby, const PublicKey &key, const LobbyText &change)
    {
        u8 question[24];
        u32 size;
        SocketAddress asker;
        while (ReceiveDatagram(mEar, question, size, asker) == SocketResult::Done)
        {
            LobbyContent content;
            content.mLobby = lobby.mLobby;
            content.mVersion = lobby.mVersion + 5000;
            content.mSeats.GrowAndAppend({0, 1, {key, {}}});
            for (const LobbyText &text : lobby.mTexts)
            {
                content.SetText(text.mKey, text.mValue);
            }
            content.SetText(change.mKey, change.mValue);
            constexpr u8 kName[OnlinePerson::kNameSize] = {'x'};
            MemoryStream stream;
            WriteStreamU32(stream, u32(LineWord::Presence));
            WriteStreamBytes(stream, 8, question + 8);
            WriteStreamBytes(stream, sizeof key, &key);
            WriteStreamBytes(stream, sizeof kName, kName);
            WriteStreamBytes(stream, sizeof lobby.mLobby, &lobby.mLobby);
            WriteStreamBool(stream, true);
            WriteLobbyContent(stream, content);
            mLines.SendBare(asker, stream.GetData());
        }
        mLines.Receive(gFrameTimer.mMilliseconds);
        mLines.Update(gFrameTimer.mMilliseconds);
    }

    const SigningKey mKey = MakePlayerKey(200);

private:
    void OnLineMessage(u64 user, LineMessage, Span<const u8> data) override
    {
        constexpr LobbyEntry kFull = LobbyEntry::Full;
        const OnlineContact nobody;
        if (data[0] == u8(SharedLobbyMessage::Join))
        {
            MemoryStream stream;
            WriteStreamU8(stream, u8(SharedLobbyMessage::Refused));
            WriteStreamBytes(stream, data.mCount - 1, data.mData + 1); // lobby, number
            WriteStreamBytes(stream, sizeof kFull, &kFull);
            WriteStreamBytes(stream, sizeof nobody, &nobody);
            mLines.Send(user, LineMessage::Lobby, stream.GetData(), true);
        }
    }
    void OnLineLost(u64, SessionLoss) override {}
    bool IsKnown(u64) const override { return false; }
    void OnBareDatagram(const SocketAddress &, LineWord, Span<const u8>) override {}

    SealedLines mLines{*this};
    i32 mEar = kNoSocket;
};

class FalseAnswers : public LobbyTest
{
protected:
    void GoTo(LobbyMachine &) override
    {
        if (const LobbyContent *lobby = mFalseOwner ? (*this)[0].mNode.Lobbies().GetShown() : nullptr)
        {
            mFalseOwner->Answer(*lobby, mSaysOwnKey ? mFalseOwner->mKey.mPublic : (*this)[0].mNode.GetKey(), mChange);
        }
    }

    /// Returns true if he is then in the lobby of the first machine.
    bool Join(LobbyMachine &guest, const PlayerSlot &game)
    {
        guest.mLobby.JoinLobby(game);
        StepUntil([&] { return guest.IsInLobby() || guest.mLobby.GetState() == LobbyState::Idle; }, 40);
        return guest.IsInLobby() && (*this)[0].CountMembers() == 2;
    }

    FalseOwner *mFalseOwner = nullptr;
    bool mSaysOwnKey = false;
    LobbyText mChange;
};
}

TEST_F(FalseAnswers, HideNobodysGame)
{
    constexpr struct
    {
        bool mSaysOwnKey;
        LobbyText mChange;
    } kCases[] = {{true, {"Hidden", "0"}},
                  {false, {"Hidden", "0"}},
                  {false, {"NumPlayers", "99"}}, // isn't listed
                  {false, {"Passworded", "1"}},
                  {false, {"ServerPort", "9"}}};
    for (const auto &[saysOwnKey, change] : kCases)
    {
        mFalseOwner = nullptr;
        mMachines.clear();
        LobbyMachine &host = Add(), &guest = Add();
        Host(host);
        FalseOwner falseOwner;
        mFalseOwner = &falseOwner;
        mSaysOwnKey = saysOwnKey;
        mChange = change;
        guest.mLobby.BeginListRefresh();
        StepUntil([&] { return guest.mLobby.GetSearchState() == SearchState::Complete; });
        std::vector<PlayerSlot> games;
        while (const PlayerSlot *game = guest.mLobby.GetSearchResults().GetPlayerSlot(u32(games.size())))
        {
            games.push_back(*game);
        }
        EXPECT_TRUE(std::ranges::any_of(games, [&](const PlayerSlot &game) { return Join(guest, game); }))
            << saysOwnKey << change.mKey;

        guest.mLobby.LeaveLobby(DisconnectReason::ClientQuit);
        StepUntil([&] { return guest.mLobby.GetState() == LobbyState::Idle && host.CountMembers() == 1; });
        host.mNode.AskAround();
        Wait(1); // until their line has closed
        host.mLobby.InviteUser(guest.GetUser());
        Wait(0.1f);
        EXPECT_TRUE(Join(guest, {.mLobby = host.mService.GetCurrentLobbyId()})) << "by invitation";
    }
    mFalseOwner = nullptr;
}
}
