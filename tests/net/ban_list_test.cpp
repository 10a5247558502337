#include "core/startup/user_files.h"
#include "net/server/ban_list.h"
#include "tests/net/lobby_fixture.h"
#include "tests/saves/user_fixture.h"

#include <filesystem>
#include <fstream>

namespace Kovra
{
static constexpr u16 kPort = 27015;

struct BanList : UserTest
{
    ~BanList() override { ClearBanList(); }

    std::filesystem::path GetFile() const
    {
        char path[kLongestPath];
        EXPECT_TRUE(BuildSettingsPath("Corvane Velmoran 2/bans_27015.dat", path, sizeof path));
        return path;
    }

    void Change(u32 place, char byte) const
    {
        std::fstream file(GetFile(), std::ios::in | std::ios::out | std::ios::binary);
        file.seekp(place);
        file.put(byte);
    }
};

TEST_F(BanList, BansLastOverRestartsOfTheServer)
{
    AddBan(7, u"Before any server runs");
    EXPECT_FALSE(IsBanned(7));
    for (u64 user = 1; user <= 3; ++user) // each start adds one to those before
    {
        LoadBanList(kPort);
        AddBan(user, u"Somebody whose name is much longer than the sixty-three characters that fit into it");
        AddBan(user, u"Again");
        ClearBanList();
        EXPECT_FALSE(IsBanned(user));
        EXPECT_EQ(std::filesystem::file_size(GetFile()), 8 + 136 * user);
    }
    LoadBanList(kPort);
    EXPECT_EQ(GetBan(0)->mUser, 3u) << "the newest stands first";
    RemoveBan(2);
    LoadBanList(kPort + 1);
    EXPECT_FALSE(IsBanned(1)); // on another server
    LoadBanList(kPort);
    EXPECT_TRUE(IsBanned(1));
    EXPECT_FALSE(IsBanned(2));
    EXPECT_TRUE(IsBanned(3));
}

TEST_F(BanList, DamagedFilesGiveWhatIsWholeInThem)
{
    LoadBanList(kPort);
    for (u64 user = 1; user <= 3; ++user)
    {
        AddBan(user, u"Somebody");
    }
    std::filesystem::resize_file(GetFile(), 8 + 136 * 2 + 100); // the newest stand first
    LoadBanList(kPort);
    EXPECT_TRUE(IsBanned(3));
    EXPECT_TRUE(IsBanned(2));
    EXPECT_FALSE(IsBanned(1));

    Change(0, 2); // another version
    LoadBanList(kPort);
    EXPECT_FALSE(IsBanned(3));
    std::filesystem::resize_file(GetFile(), 5);
    LoadBanList(kPort);
    EXPECT_FALSE(IsBanned(3));

    AddBan(4, u"Somebody");
    EXPECT_EQ(std::filesystem::file_size(GetFile().string() + ".damaged"), 5u) << "the next ban doesn't overwrite it";
    LoadBanList(kPort);
    EXPECT_TRUE(IsBanned(4));
}

struct BansOfLobbies : LobbyTest
{
    BansOfLobbies() { SetUserFolder(UserFolder::Data, mFolder.GetPath().c_str()); }
    ~BansOfLobbies() override
    {
        ClearBanList();
        SetUserFolder(UserFolder::Data, nullptr);
    }

    TestFolder mFolder;
};

TEST_F(BansOfLobbies, WhoIsBannedCannotComeBackToLaterOnesEither)
{
    Gather(3);
    LobbyMachine &host = (*this)[0], &banned = (*this)[1];
    host.mLobby.BanMember(*host.mLobby.GetMembers()->FindLobbyMemberByUser(banned.GetUser()));
    StepUntil([&] { return banned.mLobby.GetState() == LobbyState::Idle; });
    EXPECT_EQ(banned.mLobby.GetError(), DisconnectReason::ServerKick);
    EXPECT_EQ(host.CountMembers(), 2u);

    host.mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    (*this)[2].mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    StepUntil([&] { return host.mLobby.GetState() == LobbyState::Idle && (*this)[2].CountMembers() == 0; });
    ClearBanList(); // as if the program had ended
    Host(host);
    Join(banned);
    StepUntil([&] { return banned.mLobby.GetError() != DisconnectReason::None; });
    EXPECT_EQ(banned.mLobby.GetError(), DisconnectReason::ServerKick);
    EXPECT_EQ(host.CountMembers(), 1u);
    Join((*this)[2]);
    StepUntil([&] { return host.CountMembers() == 2; });
    EXPECT_EQ(host.CountMembers(), 2u);
}

TEST_F(BansOfLobbies, WhoIsVotedOutMayComeAgainAfterTheGame)
{
    Gather(3);
    LobbyMachine &host = (*this)[0], &rude = (*this)[1];
    host.mLobby.RequestStartGame();
    StepUntil([&] { return IsTrueForAll([](LobbyMachine &machine) { return machine.mLobby.IsGameLaunching(); }); });
    for (u32 i = 0; i < 3; ++i)
    {
        host.mLobby.MarkMemberLoaded((*this)[i].GetUser(), 1000 + i);
    }
    const auto isPlaying = [](LobbyMachine &machine) { return machine.mLobby.GetState() == LobbyState::InGame; };
    ASSERT_LT(StepUntil([&] { return IsTrueForAll(isPlaying); }), 1);
    const auto endGame = [](LobbyMachine &machine)
    {
        machine.mLobby.EndNetworkGame();
        machine.mLobby.FinishGame();
    };
    BanForThisGame(rude.GetUser());
    host.mLobby.KickMember(*host.mLobby.GetMembers()->FindLobbyMemberByUser(rude.GetUser()));
    Wait(0.1f);
    endGame(rude);
    ASSERT_LT(StepUntil([&] { return rude.mLobby.GetState() == LobbyState::Idle; }), 5);

    Join(rude);
    StepUntil([&] { return rude.mLobby.GetState() == LobbyState::Idle; });
    EXPECT_EQ(rude.mLobby.GetError(), DisconnectReason::Voted);
    endGame(host);
    endGame((*this)[2]);
    ASSERT_LT(StepUntil([&] { return host.IsInLobby() && (*this)[2].IsInLobby(); }), 5);
    Join(rude);
    EXPECT_LT(StepUntil([&] { return Agree(3); }), 1);
}
}
