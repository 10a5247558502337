// Programs that end, connections that break and players who join at the worst moment. Afterwards everybody must be in a
// working lobby, or out of it with a reason to read.

#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "net/links/socket_links.h"
#include "net/lobby/lobby_messages.h"
#include "tests/net/lobby_fixture.h"

#include <utility>

namespace Kovra
{
namespace
{
struct LobbyLosses : LobbyTest
{
    /// Does what the game does for its lobby (net/game/lobby_game.h): connects everybody at once, and returns players
    /// from a match that can't go on.
    void Play(LobbyMachine &machine, bool isOver)
    {
        Lobby &lobby = machine.mLobby;
        const LobbyState state = lobby.GetState();
        for (u32 i = 0; lobby.IsLobbyActive() && state == LobbyState::PreparingGame && i < mMachines.size(); ++i)
        {
            if (mAreAllLoaded && mMachines[i])
            {
                lobby.MarkMemberLoaded(mMachines[i]->GetUser(), kNoEntity + 1 + i);
            }
        }
        if (state == LobbyState::InGame && (isOver || lobby.GetError() != DisconnectReason::None))
        {
            lobby.EndNetworkGame();
        }
        if (state == LobbyState::EndingGame || state == LobbyState::PostGame)
        {
            lobby.FinishGame();
        }
    }

    void PlayOn(f32 seconds, bool isOver)
    {
        for (; seconds > 0; seconds -= 1 / 60.0f)
        {
            StepGame(isOver);
        }
    }

    void StepGame(bool isOver)
    {
        Step();
        for (const auto &machine : mMachines)
        {
            if (machine)
            {
                Play(*machine, isOver);
            }
        }
    }

    bool ReachState(LobbyMachine &machine, LobbyState state, bool isOver)
    {
        for (u32 i = 0; i < 1200 && machine.mLobby.GetState() != state; ++i)
        {
            StepGame(isOver);
        }
        return machine.mLobby.GetState() == state;
    }

    /// Returns whether members of a lobby see only each other, under one host, and everybody else is out with a reason.
    bool IsInOrder()
    {
        u32 hosts = 0;
        mInside = 0;
        for (const auto &machine : mMachines)
        {
            mInside += machine && machine->IsInLobby();
            hosts += machine && machine->IsInLobby() && machine->mLobby.IsLobbyActive();
        }
        const auto isWell = [this](LobbyMachine &machine)
        {
            return machine.IsInLobby()
                       ? machine.CountMembers() == mInside && machine.mLobby.GetMembers()->GetHostMember()
                       : machine.mLobby.GetState() == LobbyState::Idle &&
                             machine.mLobby.GetError() != DisconnectReason::None;
        };
        return hosts == (mInside != 0) && IsTrueForAll(isWell);
    }

    bool mAreAllLoaded = true;
    u32 mInside = 0;
};
}

/// Computers that were set up as copies of one have the same key. Two of them can't play together, but they must not
/// throw each other out without end.
TEST_F(LobbyLosses, WhoJoinsWithTheSameKeyReplacesTheOtherForGood)
{
    for (const u32 count : {2u, 3u})
    {
        mMachines.clear();
        mLastNumber = 0;
        Gather(count);
        mMachines.push_back(std::make_unique<LobbyMachine>(count));
        Join(*mMachines[count]);
        const auto isSettled = [&]
        {
            return IsTrueForAll(
                [&](LobbyMachine &machine)
                {
                    return &machine == mMachines[count - 1].get()
                               ? machine.mLobby.GetState() == LobbyState::Idle &&
                                     machine.mLobby.GetError() == DisconnectReason::ProfileLoggedOut
                               : machine.IsInLobby() && machine.CountMembers() == count;
                });
        };
        EXPECT_LT(StepUntil(isSettled), 3);
        for (u32 second = 0; second < 20; ++second)
        {
            Wait(1);
            ASSERT_TRUE(isSettled()) << "after " << second << " s" << DescribeMachines();
        }
    }
}

TEST_F(LobbyLosses, WhoWasReplacedMayComeBackAtOnce)
{
    for (u32 seed = 0; seed < 6; ++seed)
    {
        mMachines.clear();
        mLastNumber = 0;
        SetSocketFaults(nullptr, 0);
        Gather(2);
        mMachines.push_back(std::make_unique<LobbyMachine>(2));
        // On a slow line, messages that were sent together arrive one after the other.
        const WireFaults slowLine = {.mShortestDelay = 160, .mLongestDelay = 240};
        SetSocketFaults(seed > 0 ? &slowLine : nullptr, seed);
        for (const u32 joiner : {2u, 1u, 2u})
        {
            Join(*mMachines[joiner]);
            const auto hasReplaced = [&]
            { return mMachines[joiner]->IsInLobby() && mMachines[3 - joiner]->mLobby.GetState() == LobbyState::Idle; };
            EXPECT_LT(StepUntil(hasReplaced), seed > 0 ? 4 : 3) << joiner;
            Wait(2);
            EXPECT_TRUE(hasReplaced()) << joiner << DescribeMachines();
        }
    }
}

TEST_F(LobbyLosses, TheHostsProgramEndsInEachState)
{
    constexpr LobbyState kStates[] = {LobbyState::PreGame,
                                      LobbyState::StartRequested,
                                      LobbyState::PreparingServer,
                                      LobbyState::PreparingGame,
                                      LobbyState::StartingGame,
                                      LobbyState::InGame,
                                      LobbyState::EndingGame,
                                      LobbyState::PostGame,
                                      LobbyState::ReturningToLobby};
    for (u32 run = 0; run < 2 * std::size(kStates); ++run)
    {
        const LobbyState state = kStates[run / 2];
        LoseDatagrams(run % 2 == 0 ? 0 : 0.1f, run + 1);
        for (const f32 next : {-1.0f, 0.0f, 0.7f}) // seconds until the next host ends, too; -1: he doesn't
        {
            const bool isOver = state > LobbyState::InGame;
            const std::string when = "state " + std::to_string(u32(state)) + ", the next after " + std::to_string(next);
            mMachines.clear();
            for (u32 i = 0; i < 4; ++i)
            {
                Add().mLobby.SetUsesRankedMatch(state == LobbyState::PreparingServer);
                i == 0 ? Host((*this)[0]) : Join((*this)[i]);
            }
            ASSERT_LT(StepUntil([&] { return Agree(4); }), 2) << when;
            mAreAllLoaded = state != LobbyState::PreparingGame;
            if (state != LobbyState::PreGame)
            {
                (*this)[0].mLobby.RequestStartGame();
                ASSERT_TRUE(ReachState((*this)[0], std::min(state, LobbyState::InGame), false)) << when;
                PlayOn(state == LobbyState::PreparingGame || state >= LobbyState::InGame ? 1 : 0, false);
                ASSERT_TRUE(ReachState((*this)[0], state, isOver)) << when;
            }
            Kill(0);
            mAreAllLoaded = true;
            PlayOn(next, isOver);
            if (next >= 0)
            {
                Kill(1);
            }
            f32 time = 0;
            for (; time < 40 && !IsInOrder(); time += 1 / 60.0f)
            {
                StepGame(isOver);
            }
            EXPECT_LT(time, 3) << when << DescribeMachines();
            // On the way into a game all go back to the menus.
            const bool isOnItsWay = state == LobbyState::PreparingGame || state == LobbyState::StartingGame;
            const auto reason = mMachines[3]->mLobby.GetError();
            if (!isOnItsWay || mLoss == 0) // else some haven't heard yet that it begins
            {
                EXPECT_EQ(mInside, isOnItsWay ? 0u : next < 0 ? 3u : 2u) << when;
                EXPECT_EQ(reason, isOnItsWay ? DisconnectReason::Timeout : DisconnectReason::None) << when;
            }
            if (isOnItsWay && mInside == 0) // they gather anew
            {
                Host((*this)[2]);
                Join((*this)[3]);
                EXPECT_LT(StepUntil([&] { return (*this)[3].IsInLobby() && (*this)[2].CountMembers() == 2; }), 1);
            }
        }
    }
}

/// The game of a host who quits the program ends first. Matches continue under another host, missions don't.
TEST_F(LobbyLosses, GuestsLearnAtOnceThatTheHostHasQuitTheProgram)
{
    for (const bool isMission : {false, true})
    {
        for (const bool isPlaying : {false, true})
        {
            const std::string when = std::string(isMission ? "mission" : "match") + (isPlaying ? ", playing" : "");
            mMachines.clear();
            gGameSettings.mMode = isMission ? GameMode::CoopCampaign : GameMode::TeamDeathmatch;
            ApplyGameModeFlags();
            Gather(3);
            if (isPlaying)
            {
                (*this)[0].mLobby.RequestStartGame();
                ASSERT_TRUE(ReachState((*this)[0], LobbyState::InGame, false)) << when;
                PlayOn(1, false);
                (*this)[0].mLobby.EndNetworkGame();
                (*this)[0].mLobby.FinishGame();
                Step();
            }
            mMachines[0].reset();
            f32 time = 0;
            for (; time < 20 && !IsInOrder(); time += 1 / 60.0f)
            {
                StepGame(false);
            }
            EXPECT_LT(time, 1) << when << DescribeMachines();
            const bool isOver = isMission && isPlaying;
            EXPECT_EQ(mInside, isOver ? 0u : 2u) << when;
            EXPECT_EQ(mMachines[2]->mLobby.GetError(), isOver ? DisconnectReason::ServerQuit : DisconnectReason::None)
                << when;
        }
    }
}

TEST_F(LobbyLosses, WhoComesWhileAMatchEndsIsInTheLobbyWithAllOthers)
{
    for (const LobbyState state :
         {LobbyState::InGame, LobbyState::EndingGame, LobbyState::PostGame, LobbyState::ReturningToLobby})
    {
        const std::string when = "state " + std::to_string(u32(state));
        mMachines.clear();
        Gather(3);
        (*this)[0].mLobby.RequestStartGame();
        ASSERT_TRUE(ReachState((*this)[0], LobbyState::InGame, false)) << when;
        PlayOn(1, false);
        LobbyMachine &late = Add();
        late.mLobby.BeginListRefresh();
        StepUntil([&] { return late.mLobby.GetSearchState() == SearchState::Complete; });
        ASSERT_EQ(late.mLobby.GetSearchResults().GetCount(), 1u) << when;
        ASSERT_TRUE(ReachState((*this)[0], state, state != LobbyState::InGame)) << when;
        late.mLobby.JoinSearchResult(0);
        PlayOn(20, true);
        EXPECT_TRUE(IsInOrder() && mInside == 4) << when;
    }
}

TEST_F(LobbyLosses, OneHostAfterTheOtherEnds)
{
    LoseDatagrams(0.1f);
    Gather(6);
    for (u32 left = 5; left > 0; --left)
    {
        u32 host = 0;
        while (!mMachines[host] || !mMachines[host]->mLobby.IsLobbyActive())
        {
            ++host;
        }
        Kill(host);
        EXPECT_LT(StepUntil([&] { return Agree(left); }), 3) << left << " left";
    }
}

TEST_F(LobbyLosses, MembersWhoEndAreMissedSoon)
{
    Gather(4);
    Kill(2);
    EXPECT_LT(StepUntil([&] { return Agree(3); }), 1);
}

/// Each message of the layer's lobby, well-formed, from users in each relation to it.
TEST_F(LobbyLosses, NobodyCanEndALobbyForOthersByItsLayer)
{
    enum Role : u32
    {
        Stranger,
        Applicant, // has a place in the layer's lobby, but hasn't shown that he knows the password
        Member,
        Kicked, // and his program stays
        Owner,
        FormerOwner,
    };
    constexpr u8 kState = u8(SharedLobbyMessage::State), kAsk = u8(SharedLobbyMessage::Ask),
                 kLast = u8(SharedLobbyMessage::InviteToServer);
    for (u32 run = 0; run < 2 * (FormerOwner + 1); ++run)
    {
        const Role role = Role(run / 2);
        const bool isInGame = run % 2 != 0;
        const std::string when = "role " + std::to_string(role) + (isInGame ? " in the game" : " in the lobby");
        mMachines.clear();
        gGameSettings.mMaximumPlayerCount = 4;
        Gather(3);
        LobbyMachine &speaker = role < Owner ? Add() : (*this)[0];
        Liar liar(speaker);
        const auto play = [&](u32 frames)
        {
            for (u32 i = 0; i < frames; ++i)
            {
                liar.Update();
                StepGame(false);
            }
        };
        speaker.mNode.AskAround();
        play(10);
        if (role != Stranger && role < Owner)
        {
            const NetAddress address = ReachHostAsLiar(speaker);
            role == Applicant ? false : liar.mLink->Connect(address, kLobbyLinkPort, GetMessageBytes(JoinRequest()));
            play(30);
        }
        if (role == FormerOwner)
        {
            for (const auto &machine : mMachines)
            {
                machine->mLobby.GetMembers()->FindLobbyMemberByUser((*this)[1].GetUser())->mHostPreference = 9;
            }
            speaker.mLobby.HandOverLobby();
            ASSERT_LT(StepUntil([&] { return !speaker.mLobby.IsLobbyActive() && Agree(3); }), 3);
            play(30);
        }
        LobbyMachine &host = (*this)[role == FormerOwner ? 1 : 0];
        ASSERT_EQ(host.CountMembers(), role == Member || role == Kicked ? 4u : 3u) << when;
        if (isInGame)
        {
            host.mLobby.RequestStartGame();
            play(120);
        }
        if (role == Kicked)
        {
            host.mLobby.KickMember(*host.mLobby.GetMembers()->FindLobbyMemberByUser(speaker.GetUser()));
            play(30);
        }

        const u64 lobby = host.mService.GetCurrentLobbyId();
        for (const auto &machine : mMachines)
        {
            for (u8 message = 0; machine.get() != &speaker && message <= kLast; ++message)
            {
                MemoryStream stream;
                WriteStreamU8(stream, message);
                LobbyContent content;
                content.mLobby = lobby;
                content.mVersion = 5000;
                content.mSeats.GrowAndAppend({0, 1, {speaker.mNode.GetKey(), speaker.mNode.Lines().GetOwnAddress()}});
                message == kState ? WriteLobbyContent(stream, content) : WriteStreamBytes(stream, sizeof lobby, &lobby);
                const u8 rest[64] = {1}; // a number, and what else may follow
                if (message != kState)
                {
                    WriteStreamBytes(stream, sizeof rest, rest);
                }
                speaker.mNode.Meet(machine->GetUser());
                if (role != Owner || (message != kState && message != kAsk)) // the owner may kick anybody
                {
                    speaker.mNode.Lines().Send(machine->GetUser(), LineMessage::Lobby, stream.GetData(), true);
                }
            }
        }
        play(60);
        const u32 first = role == FormerOwner ? 1 : 0; // he may leave, too
        for (u32 i = first; i < 3; ++i)
        {
            LobbyMachine &machine = (*this)[i];
            EXPECT_EQ(machine.mLobby.GetState(), isInGame ? LobbyState::InGame : LobbyState::PreGame) << when;
            for (u32 other = first; other < 3 && machine.mLobby.GetMembers(); ++other)
            {
                EXPECT_TRUE(machine.mLobby.GetMembers()->FindLobbyMemberByUser((*this)[other].GetUser())) << when;
            }
            EXPECT_EQ(machine.mNode.Lobbies().GetOwner(lobby), host.GetUser()) << when;
        }
        if (!isInGame && role != Member)
        {
            LobbyMachine &late = Add();
            Join(late);
            EXPECT_LT(StepUntil([&] { return late.IsInLobby() && host.CountMembers() >= 3; }), 1) << when;
        }
    }
}

TEST_F(LobbyLosses, WhoNeverConnectsToTheGamePutsNobodyElseOut)
{
    Gather(3);
    Lobby &host = (*this)[0].mLobby;
    const Lobby &guest = (*this)[1].mLobby;
    host.RequestStartGame();
    StepUntil([&] { return guest.GetState() == LobbyState::PreparingGame; });
    host.MarkMemberLoaded((*this)[0].GetUser(), kNoEntity + 1);
    host.MarkMemberLoaded((*this)[1].GetUser(), kNoEntity + 2);
    constexpr WireFaults kSlow = {.mShortestDelay = 200, .mLongestDelay = 200}; // milliseconds
    SetSocketFaults(&kSlow, 1);
    Wait(31);
    EXPECT_EQ(host.GetState(), LobbyState::InGame);
    EXPECT_EQ(guest.GetState(), LobbyState::InGame);
    EXPECT_EQ((*this)[2].mLobby.GetError(), DisconnectReason::Timeout);
}

TEST_F(LobbyLosses, WhoOnlyAsksToBeLetInTakesNobodysPlace)
{
    gGameSettings.mMaximumPlayerCount = 4;
    LobbyMachine &host = Add();
    Host(host, u"lantern");
    for (u32 i = 0; i < 5; ++i)
    {
        ReachHostAsLiar(Add()); // and says nothing any more
    }
    for (u32 i = 0; i < 3; ++i)
    {
        LobbyMachine &guest = Add();
        guest.mLobby.SetLobbyPassword(u"lantern");
        Join(guest);
        EXPECT_LT(StepUntil([&] { return guest.IsInLobby() && host.CountMembers() == i + 2; }), 1);
    }
}

/// A program could try thousands of passwords a second, and keep the host busy with them.
TEST_F(LobbyLosses, WhoTriesAWrongPasswordHasToWait)
{
    struct Guesser : Liar
    {
        using Liar::Liar;
        void OnGreeted(u64 host, Span<const u8> greeting, Span<u8> wish) override
        {
            u8 lock[PasswordLock::kSize];
            memcpy(lock, greeting.mData, sizeof lock);
            const u64 names[] = {host, mMachine.GetUser()};
            JoinRequest request;
            EXPECT_TRUE(ProvePassword(GetMessageBytes(mGuess), lock, GetMessageBytes(names), request.mPassword));
            memcpy(wish.mData, &request, sizeof request);
        }
        char16_t mGuess[32] = u"candle";
    };
    LobbyMachine &host = Add();
    Host(host, u"lantern");
    LobbyMachine &machine = Add();
    Guesser liar(machine);
    const NetAddress address = ReachHostAsLiar(machine);
    const auto guess = [&]
    {
        const JoinRequest request;
        liar.mLink->Connect(address, kLobbyLinkPort, GetMessageBytes(request));
        StepUntil(
            [&]
            {
                liar.Update();
                return liar.mLink->GetState() != LinkState::Connecting;
            });
    };
    guess();
    memcpy(liar.mGuess, u"lantern", sizeof u"lantern");
    guess();
    EXPECT_EQ(liar.mCode, LinkCode::Failed);
    EXPECT_EQ(host.CountMembers(), 1u) << "even the right one isn't looked at";
    Wait(0.3f);
    guess();
    EXPECT_EQ(host.CountMembers(), 2u);
}

TEST_F(LobbyLosses, WhoHasManyKeysGuessesNoFaster)
{
    for (const bool isServer : {false, true})
    {
        mMachines.clear();
        LobbyMachine &host = Add(), &first = Add(), &second = Add();
        host.mLobby.SetLobbyPassword(u"lantern");
        host.mLobby.CreateLobby({.mPassword = u"lantern", .mIsServer = isServer});
        StepUntil([&] { return host.IsInLobby(); });
        for (LobbyMachine *guest : {&first, &second})
        {
            guest->mLobby.SetLobbyPassword(guest == &first ? u"candle" : u"lantern");
            guest->mLobby.BeginListRefresh();
        }
        Wait(1);
        first.mLobby.JoinSearchResult(0);
        StepUntil([&] { return first.mLobby.GetState() == LobbyState::Idle; });
        EXPECT_EQ(first.mLobby.GetError(), DisconnectReason::Password);
        second.mLobby.JoinSearchResult(0);
        EXPECT_GT(StepUntil([&] { return second.IsInLobby(); }), 0.5f);
        EXPECT_TRUE(second.IsInLobby()) << "a friend at the same address is only late";
    }
}

/// All others would read of each coming and going, and of nothing else.
TEST_F(LobbyLosses, WhoJoinsAndLeavesWithoutEndHasToWait)
{
    struct Restless final : StreamLinkOwner
    {
        ~Restless() { delete mLink; }
        void OnLinkClosed(LinkCode) override {}
        void OnLinkMessage(u16 type, Span<const u8>) override { mHasJoined |= type == u16(LobbyMessage::Lobby); }

        SigningKey mKey = MakePlayerKey(77);
        StreamLink *mLink = MakeSocketClientLink(*this, &mKey);
        bool mHasJoined = false;
    } restless;
    LobbyMachine &server = Add();
    server.mLobby.CreateLobby({.mIsServer = true});
    StepUntil([&] { return server.IsInLobby(); });
    u32 joins = 0;
    for (u32 frame = 0; frame < 600; ++frame)
    {
        if (std::exchange(restless.mHasJoined, false))
        {
            ++joins;
            restless.mLink->Close(true, LinkCode::HostClosed);
        }
        if (restless.mLink->GetState() == LinkState::Idle)
        {
            const JoinRequest request;
            restless.mLink->Connect({.mIPv4 = kThisMachine}, server.mLobby.GetServerPort(), GetMessageBytes(request));
        }
        restless.mLink->Poll();
        Step();
    }
    EXPECT_GT(joins, 10u) << "friends may share an address";
    EXPECT_LT(joins, 70u);
    restless.mLink->Close(true, LinkCode::HostClosed); // his neighbours are only late
    for (u32 i = 0; i < 3; ++i)
    {
        Join(Add());
    }
    EXPECT_LT(StepUntil([&] { return server.CountMembers() == 3; }, 12), 10);
}

/// Complete messages that only a host may send, truncated ones, repeated ones and own messages that come too late, in
/// every state in which a lobby stays for longer than a frame.
TEST_F(LobbyLosses, WhatAMemberMakesUpChangesNothing)
{
    for (const LobbyState state :
         {LobbyState::PreGame, LobbyState::PreparingGame, LobbyState::InGame, LobbyState::PostGame})
    {
        const std::string when = "state " + std::to_string(u32(state));
        mMachines.clear();
        Gather(2);
        LobbyMachine &host = (*this)[0], &victim = (*this)[1], &machine = Add();
        Liar liar(machine);
        JoinRequest request;
        liar.mLink->Connect(ReachHostAsLiar(machine), kLobbyLinkPort, GetMessageBytes(request));
        const auto play = [&](u32 frames)
        {
            for (u32 i = 0; i < frames; ++i)
            {
                liar.Update();
                StepGame(false);
            }
        };
        play(30);
        ASSERT_EQ(host.CountMembers(), 3u) << when;
        mAreAllLoaded = state != LobbyState::PreparingGame;
        if (state != LobbyState::PreGame)
        {
            host.mLobby.RequestStartGame();
            play(90);
        }
        if (state == LobbyState::PostGame)
        {
            host.mLobby.EndNetworkGame(); // and waits there for the others
            host.Update();
        }
        ASSERT_EQ(host.mLobby.GetState(), state) << when;

        const LobbyMember &seat = *host.mLobby.GetMembers()->FindLobbyMemberByUser(victim.GetUser());
        const u32 victimsLink = seat.mLinkId;
        LobbyBlock block = host.mLobby.GetMembers()->mBlock;
        block.mPhase = LobbyPhase::Ending;
        block.mCapacity = 1;
        LobbyMemberRecord record = seat;
        record.mTeam = kNoLobbyTeam;
        MemberUpdateMessage update;
        update.mLinkId = victimsLink;
        MemberDataMessage choice;
        choice.mIsServerReady = 1;
        const f32 time = 1e9f;
        const struct
        {
            LobbyMessage mType;
            Span<const u8> mData;
        } messages[] = {
            {LobbyMessage::Lobby, GetMessageBytes(block)},
            {LobbyMessage::Member, GetMessageBytes(record)},
            {LobbyMessage::MemberUpdate, GetMessageBytes(update)},
            {LobbyMessage::MemberLeft, GetMessageBytes(victimsLink)},
            {LobbyMessage::Clock, GetMessageBytes(time)},
            {LobbyMessage::MatchStart, GetMessageBytes(time)},
            {LobbyMessage::MemberData, GetMessageBytes(choice)},
            {LobbyMessage::Teams, GetMessageBytes(record)},
        };
        const u8 team = seat.mTeam;
        for (const auto &message : messages)
        {
            u8 twice[2 * sizeof record];
            memcpy(twice, message.mData.mData, message.mData.mCount);
            memcpy(twice + message.mData.mCount, message.mData.mData, message.mData.mCount);
            for (const u32 size : {message.mData.mCount, message.mData.mCount - 1, 2 * message.mData.mCount, 0u})
            {
                liar.mLink->Send(u16(message.mType), {twice, size});
                liar.mLink->Send(u16(message.mType), {twice, size});
            }
        }
        play(60);
        EXPECT_EQ(host.mLobby.GetState(), state) << when;
        EXPECT_EQ(host.CountMembers(), 3u) << when;
        EXPECT_EQ(victim.CountMembers(), 3u) << when;
        EXPECT_EQ(seat.mLinkId, victimsLink) << when;
        EXPECT_EQ(seat.mTeam, team) << when;
        EXPECT_LT(gFrameTimer.mGameClock, 1e6f) << when;
    }
}
}
