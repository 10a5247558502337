/*
 * Follows lobbies from the search for one to a game and back. The tests act on one machine, step
 * all of them and then ask what the others see, often with a limit on the time it may take.
 * Gather() puts the host at index 0. Erasing a machine moves the later ones down, so an index
 * holds only until then.
 */
#include "online/lobby/lobby.h"

#include "online/lobby/lobby_messages.h"
#include "tests/online/lobby_fixture.h"

namespace Kovra
{
TEST_F(LobbyTest, PeopleFindEachOtherChooseAndLeave)
{
    LobbyMachine &host = Add();
    Host(host, u"éclair");
    LobbyMachine &guest = Add();
    // Differs from the password only in the accent, which has to count.
    guest.mLobby.SetLobbyPassword(u"eclair");
    Join(guest);
    const PlayerSlot &found = *guest.mLobby.GetSearchResults().GetPlayerSlot(0);
    EXPECT_EQ(found.mHost, host.GetUser());
    EXPECT_TRUE(found.mAdvert.mHasPassword);
    EXPECT_EQ(GetGameSettings(found).mGameMode, u32(GameMode::TeamDeathmatch));
    StepUntil([&] { return guest.mLobby.GetError() != DisconnectReason::None; });
    EXPECT_EQ(guest.mLobby.GetError(), DisconnectReason::Password);
    StepUntil([&] { return guest.mLobby.GetState() == LobbyState::Idle; });

    // He is asked for it.
    guest.mLobby.SetLobbyPassword(u"");
    Join(guest);
    // Join() doesn't step after its request, so the lobby knows from the search alone that it has
    // to ask.
    EXPECT_EQ(guest.mLobby.GetState(), LobbyState::AwaitingPassword);
    guest.mLobby.SetLobbyPassword(u"éclair");
    EXPECT_LT(StepUntil([&] { return Agree(2); }), 0.5f);
    LobbyMachine &third = Add();
    third.mLobby.SetLobbyPassword(u"éclair");
    Join(third);
    EXPECT_LT(StepUntil([&] { return Agree(3); }), 0.5f);

    for (const auto &machine : mMachines)
    {
        const LobbyMemberList &members = *machine->mLobby.GetMembers();
        EXPECT_EQ(members.GetHostMember()->mUser, host.GetUser());
        EXPECT_EQ(members.FindLocalMember()->mUser, machine->GetUser());
        // Equal counts would add up to an even number, so one of the three would be in neither
        // team.
        EXPECT_NE(members.GetTeam(0).mCount, members.GetTeam(1).mCount);
    }

    // The team that the host isn't in: 1 for 0, and 0 for 1.
    const u8 team = u8(1 - host.mLobby.FindLocalLobbyMember()->mTeam);
    guest.mLobby.SetReady(true);
    guest.mLobby.RequestTeam(team);
    const auto hasChosen = [&](LobbyMachine &machine)
    {
        const LobbyMember *member = machine.mLobby.GetMembers()->FindLobbyMemberByUser(guest.GetUser());
        return member->mIsReady && member->mTeam == team;
    };
    EXPECT_LT(StepUntil([&] { return IsTrueForAll(hasChosen); }), 1.2f);

    guest.mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    EXPECT_LT(StepUntil([&] { return host.CountMembers() == 2 && third.CountMembers() == 2; }), 0.1f);
    EXPECT_LT(StepUntil([&] { return guest.mLobby.GetState() == LobbyState::Idle; }), 1);
    EXPECT_EQ(guest.mLobby.GetError(), DisconnectReason::None);
}

TEST_F(LobbyTest, TheThirteenthReadsThatItIsFull)
{
    Gather(11);
    LobbyMachine &late = Add();
    // Searches while one of the twelve places is still free, and uses that result after the last
    // one has been taken.
    late.mLobby.BeginListRefresh();
    StepUntil([&] { return late.mLobby.GetSearchState() == SearchState::Complete; });
    Join(Add());
    StepUntil([&] { return (*this)[0].CountMembers() == 12; });
    late.mLobby.JoinSearchResult(0);
    StepUntil([&] { return late.mLobby.GetError() != DisconnectReason::None; });
    EXPECT_EQ(late.mLobby.GetError(), DisconnectReason::ServerFull);
}

TEST_F(LobbyTest, AllGoIntoTheGameAndBack)
{
    Gather(3);
    for (u32 game = 0; game < 2; ++game)
    {
        (*this)[0].mLobby.RequestStartGame();
        EXPECT_LT(StepUntil([&] { return IsTrueForAll([](LobbyMachine &m) { return m.mLobby.IsGameLaunching(); }); }),
                  0.2f);
        // Only the host is told who has loaded. The others have to learn it from him, and the ids
        // as well.
        for (u32 i = 0; i < 3; ++i)
        {
            (*this)[0].mLobby.MarkMemberLoaded((*this)[i].GetUser(), kNoEntity + 1 + i);
        }
        const auto isPlaying = [](LobbyMachine &machine) { return machine.mLobby.GetState() == LobbyState::InGame; };
        EXPECT_LT(StepUntil([&] { return IsTrueForAll(isPlaying); }), 0.2f);
        Wait(2);
        for (const auto &machine : mMachines)
        {
            // Machine 2 was given this id above: kNoEntity + 1 + 2.
            EXPECT_EQ(machine->mLobby.GetMembers()->FindLobbyMemberById(kNoEntity + 3)->mUser, (*this)[2].GetUser());
            // They come back half a second apart, the host first, and still have to end up in one
            // lobby.
            machine->mLobby.EndNetworkGame();
            machine->mLobby.FinishGame();
            Wait(0.5f);
        }
        EXPECT_LT(StepUntil([&] { return Agree(3); }), 2);
    }
}

TEST_F(LobbyTest, GoesOnUnderANewHost)
{
    Gather(4);
    (*this)[0].mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    EXPECT_LT(StepUntil([&] { return (*this)[0].mLobby.GetState() == LobbyState::Idle; }), 2);
    mMachines.erase(mMachines.begin());
    EXPECT_LT(StepUntil([&] { return Agree(3); }), 1) << "he has left";
    const u64 next = (*this)[0].mLobby.GetMembers()->GetHostMember()->mUser;
    // The first machine has been erased, so the three that remain are 0 to 2. A host who is
    // neither 0 nor 1 must be 2.
    const u32 host = next == (*this)[0].GetUser() ? 0 : next == (*this)[1].GetUser() ? 1 : 2;
    Kill(host);
    mMachines.erase(mMachines.begin() + host);
    // Waits up to 20 s, so that a failure shows how long it really took, but only less than 3 s
    // will do.
    EXPECT_LT(StepUntil([&] { return Agree(2); }, 20), 3) << "his program has ended";
    // Join() also expects exactly one search result, so the lobbies of the former hosts must be
    // gone from the list.
    Join(Add());
    EXPECT_LT(StepUntil([&] { return Agree(3); }), 1) << "others find it";
}
}
