#include "net/lobby/lobby.h"

#include "net/lobby/lobby_messages.h"
#include "net/service/join_request.h"
#include "tests/net/lobby_fixture.h"

namespace Kovra
{
TEST_F(LobbyTest, PeopleFindEachOtherChooseAndLeave)
{
    LobbyMachine &host = Add();
    Host(host, u"éclair");
    LobbyMachine &guest = Add();
    guest.mLobby.SetLobbyPassword(u"eclair");
    Join(guest);
    const PlayerSlot &found = *guest.mLobby.GetSearchResults().GetPlayerSlot(0);
    EXPECT_EQ(found.mHost, host.GetUser());
    EXPECT_TRUE(found.mAdvert.mHasPassword);
    EXPECT_EQ(GetGameSettings(found).mGameMode, u32(GameMode::TeamDeathmatch));
    StepUntil([&] { return guest.mLobby.GetError() != DisconnectReason::None; });
    EXPECT_EQ(guest.mLobby.GetError(), DisconnectReason::Password);
    StepUntil([&] { return guest.mLobby.GetState() == LobbyState::Idle; });

    // The guest is asked for the password.
    guest.mLobby.SetLobbyPassword(u"");
    Join(guest);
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
        EXPECT_NE(members.GetTeam(0).mCount, members.GetTeam(1).mCount);
    }

    const u8 team = u8(1 - host.mLobby.FindLocalLobbyMember()->mTeam);
    guest.mLobby.SetReady(true);
    guest.mLobby.RequestTeam(team);
    const auto hasChosen = [&](LobbyMachine &machine)
    {
        const LobbyMember *member = machine.mLobby.GetMembers()->FindLobbyMemberByUser(guest.GetUser());
        return member->mIsReady && member->mTeam == team;
    };
    EXPECT_LT(StepUntil([&] { return IsTrueForAll(hasChosen); }), 1.2f);

    // A friend of a member needs no password.
    LobbyMachine &friends = Add();
    friends.mNode.AskAround();
    third.mNode.AskAround();
    StepUntil([&] { return friends.mNode.GetPeople().mCount == 3 && third.mNode.GetPeople().mCount == 3; });
    third.mLobby.InviteUser(friends.GetUser());
    Wait(0.2f);
    EXPECT_TRUE(RequestLobbyJoin(host.mService.GetCurrentLobbyId()));
    friends.mLobby.TakeJoinRequest();
    EXPECT_LT(StepUntil([&] { return Agree(4); }), 0.5f);
    host.mLobby.KickMember(*host.mLobby.GetMembers()->FindLobbyMemberByUser(friends.GetUser()));
    StepUntil([&] { return third.CountMembers() == 3 && friends.mLobby.GetState() == LobbyState::Idle; });
    friends.mLobby.SetLobbyPassword(u"any");
    Join(friends);
    StepUntil([&] { return friends.mLobby.GetState() == LobbyState::Idle; });
    EXPECT_EQ(friends.mLobby.GetError(), DisconnectReason::Password) << "he isn't invited any more";
    SetJoinPassword("éclair"); // as the command line has it
    EXPECT_TRUE(RequestLobbyJoin(host.mService.GetCurrentLobbyId()));
    friends.mLobby.TakeJoinRequest();
    EXPECT_LT(StepUntil([&] { return Agree(4); }), 1);

    guest.mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    EXPECT_LT(StepUntil([&] { return host.CountMembers() == 3 && third.CountMembers() == 3; }), 0.1f);
    EXPECT_LT(StepUntil([&] { return guest.mLobby.GetState() == LobbyState::Idle; }), 1);
    EXPECT_EQ(guest.mLobby.GetError(), DisconnectReason::None);
}

TEST_F(LobbyTest, TheThirteenthReadsThatItIsFull)
{
    Gather(11);
    LobbyMachine &late = Add();
    late.mLobby.BeginListRefresh();
    StepUntil([&] { return late.mLobby.GetSearchState() == SearchState::Complete; });
    Join(Add());
    StepUntil([&] { return (*this)[0].CountMembers() == 12; });
    late.mLobby.JoinSearchResult(0);
    StepUntil([&] { return late.mLobby.GetError() != DisconnectReason::None; });
    EXPECT_EQ(late.mLobby.GetError(), DisconnectReason::ServerFull);
}

TEST_F(LobbyTest, PlayersOfAnotherVersionReadWhyTheyCannotJoin)
{
    LobbyMachine &host = Add();
    Host(host);
    const auto fail = [&](LobbyMachine &guest)
    {
        StepUntil([&] { return guest.mLobby.GetError() != DisconnectReason::None; });
        EXPECT_EQ(guest.mLobby.GetError(), DisconnectReason::Version);
        StepUntil([&] { return guest.mLobby.GetState() == LobbyState::Idle; });
        EXPECT_EQ(host.CountMembers(), 1u);
    };
    for (const u16 version : {kPacketProtocolVersion - 1, kPacketProtocolVersion + 1})
    {
        mMachines.push_back(std::make_unique<LobbyMachine>(++mLastNumber, true, version));
        LobbyMachine &guest = *mMachines.back();
        Join(guest);
        fail(guest);

        host.mNode.AskAround();
        StepUntil([&] { return host.mNode.GetPeople().mCount == mMachines.size() - 1; });
        host.mLobby.InviteUser(guest.GetUser());
        Wait(0.2f);
        EXPECT_TRUE(RequestLobbyJoin(host.mService.GetCurrentLobbyId()));
        guest.mLobby.TakeJoinRequest();
        fail(guest);
    }
}

TEST_F(LobbyTest, AllGoIntoTheGameAndBack)
{
    Gather(4);
    for (u32 game = 0; game < 2; ++game)
    {
        gGameSettings.mMode = game == 0 ? GameMode::TeamDeathmatch : GameMode::RifleVersusMachineGun;
        (*this)[0].mLobby.SendLobbySettings();
        Wait(0.1f);
        (*this)[0].mLobby.RequestStartGame();
        EXPECT_LT(StepUntil([&] { return IsTrueForAll([](LobbyMachine &m) { return m.mLobby.IsGameLaunching(); }); }),
                  0.2f);
        for (u32 i = 0; i < 4; ++i)
        {
            (*this)[0].mLobby.MarkMemberLoaded((*this)[i].GetUser(), kNoEntity + 1 + i);
        }
        const auto isPlaying = [](LobbyMachine &machine) { return machine.mLobby.GetState() == LobbyState::InGame; };
        EXPECT_LT(StepUntil([&] { return IsTrueForAll(isPlaying); }), 0.2f);
        Wait(2);
        for (const auto &machine : mMachines)
        {
            const LobbyMemberList &members = *machine->mLobby.GetMembers();
            EXPECT_EQ(members.FindLobbyMemberById(kNoEntity + 3)->mUser, (*this)[2].GetUser());
            EXPECT_EQ(members.GetTeam(1).mCount, game == 0 ? 2u : 1u) << "one plays against all others";
            machine->mLobby.EndNetworkGame();
            machine->mLobby.FinishGame();
            Wait(0.5f);
        }
        EXPECT_LT(StepUntil([&] { return Agree(4); }), 2);
    }
}

/// Nobody plays on the server's machine, and the others connect by its address.
TEST_F(LobbyTest, PeopleGatherOnAServer)
{
    gGameSettings.mMaximumPlayerCount = 3;
    LobbyMachine &server = Add();
    server.mLobby.SetLobbyPassword(u"lantern");
    server.mLobby.CreateLobby({.mIsServer = true});
    EXPECT_LT(StepUntil([&] { return server.IsInLobby(); }), 0.5f);
    EXPECT_EQ(server.CountMembers(), 0u);
    const auto isInside = [this](LobbyMachine &machine)
    { return &machine == mMachines[0].get() || machine.IsInLobby(); };
    for (u32 i = 1; i < 4; ++i)
    {
        LobbyMachine &guest = Add();
        guest.mLobby.SetLobbyPassword(i == 1 ? u"candle" : u"lantern");
        Join(guest);
        if (i == 1)
        {
            StepUntil([&] { return guest.mLobby.GetState() == LobbyState::Idle; });
            EXPECT_EQ(guest.mLobby.GetError(), DisconnectReason::Password);
            guest.mLobby.SetLobbyPassword(u"lantern");
            Join(guest);
            const PlayerSlot &found = *guest.mLobby.GetSearchResults().GetPlayerSlot(0);
            EXPECT_TRUE(GetGameSettings(found).mSwitches & LobbySettingsBlock::IsDedicated);
            EXPECT_LT(found.mPing, 50);
        }
        EXPECT_LT(StepUntil([&] { return server.CountMembers() == i && IsTrueForAll(isInside); }), 0.5f);
        EXPECT_TRUE(guest.mLobby.IsConnectedToServer());
    }
    const auto seesThree = [](LobbyMachine &machine) { return machine.CountMembers() == 3; };
    EXPECT_LT(StepUntil([&] { return IsTrueForAll(seesThree); }), 0.5f);
    for (const auto &machine : mMachines)
    {
        EXPECT_FALSE(machine->mLobby.GetMembers()->GetHostMember());
    }

    // The players enter its game only when that has begun, and return afterwards.
    server.mLobby.RequestStartGame();
    Wait(0.5f);
    server.mLobby.SetGamePort(3658);
    for (u32 i = 1; i < 4; ++i)
    {
        server.mLobby.MarkMemberLoaded((*this)[i].GetUser(), 1000 + i);
    }
    const auto isPlaying = [](LobbyMachine &machine) { return machine.mLobby.GetState() == LobbyState::InGame; };
    EXPECT_LT(StepUntil([&] { return IsTrueForAll(isPlaying); }), 0.5f);
    for (const auto &machine : mMachines)
    {
        machine->mLobby.EndNetworkGame();
        machine->mLobby.FinishGame();
    }
    EXPECT_LT(StepUntil([&] { return IsTrueForAll([](LobbyMachine &machine) { return machine.IsInLobby(); }); }), 2);

    // A kicked player is told why, and nobody takes over from a server that ends.
    server.mLobby.KickMember(*server.mLobby.GetMembers()->FindLobbyMemberByUser((*this)[3].GetUser()));
    EXPECT_LT(StepUntil([&] { return (*this)[3].mLobby.GetState() == LobbyState::Idle; }), 1);
    EXPECT_EQ((*this)[3].mLobby.GetError(), DisconnectReason::ServerKick);
    server.mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    const auto isOut = [](LobbyMachine &machine) { return machine.mLobby.GetState() == LobbyState::Idle; };
    EXPECT_LT(StepUntil([&] { return IsTrueForAll(isOut); }), 2);
    EXPECT_EQ((*this)[1].mLobby.GetError(), DisconnectReason::ServerQuit);

    // Lobbies of players work as before.
    (*this)[2].mLobby.SetLobbyPassword(u"");
    Host((*this)[1]);
    Join((*this)[2]);
    EXPECT_LT(StepUntil([&] { return (*this)[2].IsInLobby() && (*this)[1].CountMembers() == 2; }), 0.5f);
}

TEST_F(LobbyTest, WhoCallsAServerBetweenMatchesWaitsForTheNext)
{
    LobbyMachine &server = Add(), &first = Add(), &late = Add();
    server.mLobby.CreateLobby({.mIsServer = true});
    StepUntil([&] { return server.IsInLobby(); });
    Join(first);
    StepUntil([&] { return first.IsInLobby(); });
    server.mLobby.RequestStartGame();
    Wait(0.5f);
    server.mLobby.SetGamePort(3658);
    server.mLobby.MarkMemberLoaded(first.GetUser(), 1001);
    ASSERT_LT(StepUntil([&] { return server.mLobby.GetState() == LobbyState::InGame; }), 0.5f);
    server.mLobby.CloseJoinInProgress();
    Join(late);
    Wait(20);
    EXPECT_EQ(server.CountMembers(), 1u);
    server.mLobby.RestoreJoinInProgress();
    EXPECT_LT(StepUntil([&] { return late.IsInLobby(); }), 1);
}

TEST_F(LobbyTest, MembersInviteToTheirServerUntilItIsFull)
{
    gGameSettings.mMaximumPlayerCount = 2;
    LobbyMachine &server = Add(), &guest = Add(), &invited = Add();
    server.mLobby.SetLobbyPassword(u"lantern");
    server.mLobby.CreateLobby({.mName = u"Friday night", .mIsServer = true});
    StepUntil([&] { return server.IsInLobby(); });
    guest.mLobby.SetLobbyPassword(u"lantern");
    Join(guest);
    EXPECT_LT(StepUntil([&] { return guest.IsInLobby(); }), 0.5f);

    guest.mNode.AskAround();
    StepUntil([&] { return guest.mNode.GetPeople().mCount == 2; });
    for (const OnlinePerson &person : guest.mNode.GetPeople())
    {
        EXPECT_EQ(person.mIsServer, person.mUser == server.GetUser()) << "nobody there to be invited";
    }
    struct Listener
    {
        void OnInvited(const InvitedEvent &event) { mInvitation = event; }
        InvitedEvent mInvitation = {};
    } listener;
    SteamCallbackObject callback = SteamCallbackObject::To<&Listener::OnInvited>(&listener);
    callback.Register(invited.mNode);
    guest.mLobby.InviteUser(invited.GetUser());
    EXPECT_LT(StepUntil([&] { return listener.mInvitation.mInviter == guest.GetUser(); }), 0.5f);
    RequestServerJoin({.mIPv4 = listener.mInvitation.mServer.mAddress}, listener.mInvitation.mServer.mPort);
    invited.mLobby.TakeJoinRequest();
    EXPECT_LT(StepUntil([&] { return invited.IsInLobby() && guest.CountMembers() == 2; }), 0.5f);
    const auto reads = [](const LobbyMachine &machine, std::u16string_view wanted)
    {
        char16_t name[kLobbyNameSize];
        machine.mLobby.GetLobbyName(name);
        return name == wanted;
    };
    EXPECT_TRUE(reads(invited, u"Friday night")) << "although he hasn't searched for it";
    server.mLobby.SetLobbyName(u"Last night");
    EXPECT_LT(StepUntil([&] { return reads(invited, u"Last night") && reads(guest, u"Last night"); }), 0.5f);
    server.mLobby.SetLobbyName(u"Friday night");

    LobbyMachine &late = Add();
    late.mLobby.BeginListRefresh();
    StepUntil([&] { return late.mLobby.GetSearchState() == SearchState::Complete; });
    const PlayerSlot *full = late.mLobby.GetSearchResults().GetPlayerSlot(0);
    ASSERT_TRUE(full) << "full servers are listed as well";
    EXPECT_EQ(full->mAdvert.mMembers, full->mAdvert.mCapacity);
    EXPECT_STREQ(std::string(full->mDescription, std::end(full->mDescription)).c_str(), "Friday night");
}

TEST_F(LobbyTest, ANewHostAsksForThePasswordAndKnowsWhoNeedsNone)
{
    LobbyMachine &host = Add();
    Host(host, u"lantern");
    LobbyMachine &invited = Add();
    invited.mNode.AskAround();
    StepUntil([&] { return invited.mNode.GetPeople().mCount == 1; });
    host.mLobby.InviteUser(invited.GetUser());
    EXPECT_TRUE(RequestLobbyJoin(host.mService.GetCurrentLobbyId()));
    invited.mLobby.TakeJoinRequest();
    EXPECT_LT(StepUntil([&] { return Agree(2); }), 0.5f);
    LobbyMachine &late = Add();
    late.mNode.AskAround();
    StepUntil([&] { return late.mNode.GetPeople().mCount == 2; });
    host.mLobby.InviteUser(late.GetUser());
    Wait(0.2f);
    Kill(0);
    mMachines.erase(mMachines.begin());
    EXPECT_LT(StepUntil([&] { return invited.IsInLobby() && invited.CountMembers() == 1; }, 20), 3);
    EXPECT_TRUE(RequestLobbyJoin(invited.mService.GetCurrentLobbyId()));
    late.mLobby.TakeJoinRequest();
    EXPECT_LT(StepUntil([&] { return Agree(2); }), 0.5f);

    LobbyMachine &stranger = Add();
    for (const char16_t *password : {u"candle", u"lantern"})
    {
        Join(stranger);
        EXPECT_EQ(stranger.mLobby.GetState(), LobbyState::AwaitingPassword);
        stranger.mLobby.SetLobbyPassword(password);
        StepUntil([&] { return stranger.IsInLobby() || stranger.mLobby.GetState() == LobbyState::Idle; });
    }
    EXPECT_LT(StepUntil([&] { return Agree(3); }), 0.5f);
}

TEST_F(LobbyTest, GoesOnUnderANewHost)
{
    Gather(4);
    (*this)[0].mLobby.CloseJoinInProgress();
    Wait(0.1f);
    for (LobbyMember *member : (*this)[1].mLobby.GetMembers()->GetMembers())
    {
        member->mPing = 80;
    }
    (*this)[0].mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    EXPECT_LT(StepUntil([&] { return (*this)[0].mLobby.GetState() == LobbyState::Idle; }), 2);
    mMachines.erase(mMachines.begin());
    EXPECT_LT(StepUntil([&] { return Agree(3); }), 1) << "he has left";
    EXPECT_TRUE(IsTrueForAll([](LobbyMachine &machine) { return machine.mLobby.IsJoinInProgressAllowed(); }))
        << "it was closed for a moment only";
    EXPECT_EQ((*this)[0].mLobby.GetMembers()->GetHostMember()->mPing, -1) << "nobody has measured the way to this one";
    const u64 next = (*this)[0].mLobby.GetMembers()->GetHostMember()->mUser;
    const u32 host = next == (*this)[0].GetUser() ? 0 : next == (*this)[1].GetUser() ? 1 : 2;
    Kill(host);
    mMachines.erase(mMachines.begin() + host);
    gGameSettings.mMode = GameMode::CoopCampaign; // what the next one has played by himself before
    EXPECT_LT(StepUntil([&] { return Agree(2); }, 20), 3) << "his program has ended";
    EXPECT_EQ(gGameSettings.mMode, GameMode::TeamDeathmatch) << "the rules stay";
    Join(Add());
    EXPECT_LT(StepUntil([&] { return Agree(3); }), 1) << "others find it";
}

TEST_F(LobbyTest, AnotherHostTakesOverBeforeARankedGame)
{
    (*this).Add().mLobby.SetUsesRankedMatch(true);
    Host((*this)[0]);
    for (u32 i = 1; i < 4; ++i)
    {
        LobbyMachine &guest = Add();
        guest.mLobby.BeginListRefresh();
        StepUntil([&] { return guest.mLobby.GetSearchState() == SearchState::Complete; });
        EXPECT_EQ(guest.mLobby.GetSearchResults().GetCount(), 0u) << "others don't find it";
        EXPECT_TRUE(guest.mLobby.SetUsesRankedMatch(true));
        Join(guest);
    }
    EXPECT_LT(StepUntil([&] { return Agree(4); }), 1);
    for (const auto &machine : mMachines)
    {
        machine->mLobby.SetMigrationOptions({.mStartsByMigration = true});
    }
    const u64 best = (*this)[2].GetUser();
    (*this)[0].mLobby.GetMembers()->FindLobbyMemberByUser(best)->mHostPreference = 9;
    (*this)[0].mLobby.GetMembers()->FindLobbyMemberByUser(best)->mIsChanged = true;
    Wait(0.1f);
    (*this)[0].mLobby.HandOverLobby();
    const auto isUnderBest = [best](LobbyMachine &machine)
    {
        const LobbyMember *host = machine.mLobby.GetMembers() ? machine.mLobby.GetMembers()->GetHostMember() : nullptr;
        return host && host->mUser == best;
    };
    EXPECT_LT(StepUntil([&] { return Agree(4) && IsTrueForAll(isUnderBest); }), 2);

    // The game begins under the first again, who is by now the better one.
    Wait(1.5f); // what all say of themselves has arrived
    const u64 first = (*this)[0].GetUser();
    for (const auto &machine : mMachines)
    {
        machine->mLobby.GetMembers()->FindLobbyMemberByUser(first)->mHostPreference = 10;
    }
    (*this)[2].mLobby.RequestStartGame();
    EXPECT_LT(StepUntil([&] { return IsTrueForAll([](LobbyMachine &m) { return m.mLobby.IsGameLaunching(); }); }), 4);
    EXPECT_TRUE((*this)[0].mLobby.IsLobbyActive());
    for (u32 i = 0; i < 4; ++i)
    {
        (*this)[0].mLobby.MarkMemberLoaded((*this)[i].GetUser(), 1000 + i);
    }
    const auto isPlaying = [](LobbyMachine &machine) { return machine.mLobby.GetState() == LobbyState::InGame; };
    EXPECT_LT(StepUntil([&] { return IsTrueForAll(isPlaying); }), 0.5f);
    for (const auto &machine : mMachines)
    {
        machine->mLobby.EndNetworkGame();
        machine->mLobby.FinishGame();
    }
    const auto isOut = [](LobbyMachine &m)
    { return m.mLobby.GetState() == LobbyState::Idle && m.mLobby.GetError() == DisconnectReason::None; };
    EXPECT_LT(StepUntil([&] { return IsTrueForAll(isOut); }, 30), 30) << "all part after it";
}

/// Players who don't answer at the start are kicked, and nobody plays a match against himself.
TEST_F(LobbyTest, NoMatchBeginsWithItsHostAlone)
{
    for (const bool isRanked : {true, false})
    {
        LobbyMachine &host = Add(), &guest = Add();
        host.mLobby.SetUsesRankedMatch(isRanked);
        guest.mLobby.SetUsesRankedMatch(isRanked);
        Host(host);
        Join(guest);
        EXPECT_LT(StepUntil([&] { return Agree(2); }), 1);
        host.mLobby.RequestStartGame();
        mFrozen = isRanked ? &guest : nullptr;
        StepUntil([&] { return host.mLobby.IsGameLaunching() || host.CountMembers() == 1; }, 14);
        host.mLobby.MarkMemberLoaded(host.GetUser(), kNoEntity + 1);
        EXPECT_LT(StepUntil([&] { return host.IsInLobby() && host.CountMembers() == 1; }, 40), 31);
        EXPECT_FALSE(host.mLobby.HasEnoughMembers());
        mFrozen = nullptr;
        mMachines.clear();
    }
}

TEST_F(LobbyTest, WhoStandsStillIsOutAndReadsSo)
{
    LoseDatagrams(0.1f);
    Gather(3);
    LobbyMachine &still = (*this)[1];
    mFrozen = &still;
    EXPECT_LT(StepUntil([&] { return Agree(2); }, 20), 16.5f);
    mFrozen = nullptr;
    EXPECT_LT(StepUntil([&] { return still.mLobby.GetState() == LobbyState::Idle; }, 20), 12);
    EXPECT_EQ(still.mLobby.GetError(), DisconnectReason::Timeout);
    Join(still);
    EXPECT_LT(StepUntil([&] { return Agree(3); }), 1);

    // The host himself
    LobbyMachine &host = (*this)[0];
    mFrozen = &host;
    EXPECT_LT(StepUntil([&] { return Agree(2); }, 30), 18);
    mFrozen = nullptr;
    StepUntil([&] { return host.mLobby.GetState() == LobbyState::Idle; }, 20);
    EXPECT_EQ(host.mLobby.GetError(), DisconnectReason::Timeout) << "he doesn't sit alone in a lobby of his own";
}

TEST_F(LobbyTest, NobodySpeaksForOthers)
{
    Gather(2);
    LobbyMachine &host = (*this)[0];
    LobbyMachine &victim = (*this)[1];
    LobbyMachine &machine = Add();
    Liar liar(machine);
    const NetAddress address = ReachHostAsLiar(machine);
    const auto step = [&](f32 seconds)
    {
        for (; seconds > 0; seconds -= 1 / 60.0f)
        {
            liar.Update();
            Step();
        }
    };

    // Claims another player's seat
    ReconnectRequest reconnection;
    reconnection.mUser = victim.GetUser();
    liar.mLink->Connect(address, kLobbyLinkPort, GetMessageBytes(reconnection));
    step(1);
    EXPECT_NE(liar.mCode, LinkCode::Accepted);

    // Claims a seat of his own, with another player's number and a name without an end
    JoinRequest request;
    request.mUser = victim.GetUser();
    std::fill(std::begin(request.mName), std::end(request.mName), u'x');
    liar.mLink->Connect(address, kLobbyLinkPort, GetMessageBytes(request));
    step(1);
    ASSERT_EQ(host.CountMembers(), 3u);
    const LobbyMember *member = host.mLobby.GetMembers()->FindLobbyMemberByUser(machine.GetUser());
    ASSERT_TRUE(member);
    EXPECT_EQ(member->mName[32], 0);

    // Sends from there everything that only a host may send, and everything with wrong lengths
    const u32 victimsLink = host.mLobby.GetMembers()->FindLobbyMemberByUser(victim.GetUser())->mLinkId;
    liar.mLink->Send(u16(LobbyMessage::MemberLeft), GetMessageBytes(victimsLink));
    MemberDataMessage choice;
    choice.mWantedTeam = 77;
    liar.mLink->Send(u16(LobbyMessage::MemberData), GetMessageBytes(choice));
    u8 bytes[256];
    std::fill(std::begin(bytes), std::end(bytes), u8(0xEE));
    for (u16 type = 0; type < 20; ++type)
    {
        for (const u32 size : {0u, 1u, 43u, 76u, 183u, 256u})
        {
            liar.mLink->Send(type, {bytes, size});
        }
    }
    step(1);
    for (LobbyMachine *honest : {&host, &victim})
    {
        EXPECT_EQ(honest->CountMembers(), 3u);
        EXPECT_TRUE(honest->IsInLobby());
        EXPECT_LT(honest->mLobby.GetMembers()->FindLobbyMemberByUser(machine.GetUser())->mTeam, 2);
    }
}

TEST_F(LobbyTest, AllSeeWhoCouldSpeak)
{
    Gather(3);
    (*this)[1].mLobby.SetHasMicrophone(true);
    const auto isSeen = [&](LobbyMachine &machine)
    { return machine.mLobby.GetMembers()->FindLobbyMemberByUser((*this)[1].GetUser())->mHasMicrophone != 0; };
    EXPECT_LT(StepUntil([&] { return IsTrueForAll(isSeen); }), 2);
    Wait(1);
    EXPECT_TRUE(IsTrueForAll(isSeen)) << "and what the host tells doesn't take it away";
}
}
