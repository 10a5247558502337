#pragma once

#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "net/links/peer_links.h"
#include "net/lobby/lobby.h"
#include "net/server/ban_list.h"
#include "platform/network/bad_wire.h"
#include "play/disconnect_reason.h"
#include "tests/support/test_clock.h"
#include "tests/support/waiting_time.h"

#include <gtest/gtest.h>
#include <iterator>
#include <memory>
#include <string>
#include <unistd.h>
#include <vector>

namespace Kovra
{
inline SigningKey MakePlayerKey(u32 number)
{
    u8 seed[SigningKey::kSeedSize] = {u8(number), 99};
    return MakeSigningKey(seed);
}

/// What a program needs for its lobbies. Its network game starts immediately.
struct LobbyMachine
{
    explicit LobbyMachine(u32 number, bool thisMachineOnly = true, u16 gameVersion = kPacketProtocolVersion)
        : mKey(MakePlayerKey(number)), mName("Player " + std::to_string(number))
    {
        mNode.Start({.mKey = &mKey,
                     .mName = mName.c_str(),
                     .mRoom = u32(getpid()),
                     .mThisMachineOnly = thisMachineOnly,
                     .mGameVersion = gameVersion});
        EXPECT_TRUE(mNode.Connect());
        mLobby.InitLobbySystem(mService, mPeers);
    }

    void Update()
    {
        mNode.RunEvents();
        mPeers.PumpP2PPackets();
        mLobby.UpdateLobby();
    }

    u64 GetUser() const { return mNode.GetUser(); }
    u32 CountMembers() const { return mLobby.GetMembers() ? mLobby.GetMembers()->GetCount() : 0; }
    bool IsInLobby() const { return mLobby.GetState() == LobbyState::PreGame; }

    SigningKey mKey;
    std::string mName;
    OnlineNode mNode;
    Peers mPeers{mNode};
    OnlineService mService{mPeers};
    Lobby mLobby;
};

/// A member whose program sends whatever it likes.
struct Liar : StreamLinkOwner
{
    explicit Liar(LobbyMachine &machine) : mMachine(machine), mLink(MakePeerClientLink(machine.mPeers, *this)) {}
    ~Liar() { delete mLink; }

    void OnLinkClosed(LinkCode code) override { mCode = code; }
    void OnLinkMessage(u16, Span<const u8>) override {}
    void Update()
    {
        mMachine.mNode.RunEvents();
        mMachine.mPeers.PumpP2PPackets();
        mLink->Poll();
    }

    LobbyMachine &mMachine;
    StreamLink *mLink;
    LinkCode mCode = LinkCode::Accepted;
};

/// Several machines at 60 frames a second, with time controlled by the test.
class LobbyTest : public testing::Test
{
protected:
    LobbyTest()
    {
        StartTimers();
        gGameSettings = {};
        gGameSettings.mMode = GameMode::TeamDeathmatch;
        gGameSettings.mMaximumPlayerCount = 12;
        ApplyGameModeFlags();
    }
    ~LobbyTest() override
    {
        mMachines.clear();
        SetSocketFaults(nullptr, 0);
        ClearBanList();
        gGameSettings = {};
    }

    void LoseDatagrams(f32 share, u32 seed = 1)
    {
        mLoss = share;
        const WireFaults faults = {.mLost = share};
        SetSocketFaults(share > 0 ? &faults : nullptr, seed);
    }

    LobbyMachine &Add()
    {
        mMachines.push_back(std::make_unique<LobbyMachine>(++mLastNumber));
        return *mMachines.back();
    }
    LobbyMachine &operator[](u32 index) { return *mMachines[index]; }

    void Step()
    {
        TestClock::Advance(1.0 / 60);
        UpdateFrameTimer();
        for (const auto &machine : mMachines)
        {
            if (machine && machine.get() != mFrozen)
            {
                GoTo(*machine);
                machine->Update();
            }
        }
    }

    void Wait(f32 seconds)
    {
        for (; seconds > 0; seconds -= 1 / 60.0f)
        {
            Step();
        }
    }

    /// Returns the seconds until the condition holds, or more than `limit` if it never does.
    template <class Condition>
    WaitingTime StepUntil(Condition condition, f32 limit = 5)
    {
        f32 time = 0;
        for (; time <= limit && !condition(); time += 1 / 60.0f)
        {
            Step();
        }
        return {time, time > limit ? DescribeMachines() : ""};
    }

    /// Lists the lobby as each machine sees it.
    std::string DescribeMachines() const
    {
        constexpr const char *kStates[] = {"Idle",
                                           "Creating",
                                           "PreGame",
                                           "AwaitingPassword",
                                           "JoiningLobby",
                                           "Connecting",
                                           "AwaitingLobbyReady",
                                           "MigratingAfterLoss",
                                           "MigratingBeforeStart",
                                           "MigratingOnRequest",
                                           "ResumingGame",
                                           "StartRequested",
                                           "PreparingServer",
                                           "PreparingGame",
                                           "StartingGame",
                                           "InGame",
                                           "EndingGame",
                                           "PostGame",
                                           "ReturningToLobby",
                                           "Terminating"};
        static_assert(std::size(kStates) == u32(LobbyState::Terminating) + 1);
        std::string text;
        for (const auto &machine : mMachines)
        {
            if (!machine)
            {
                continue;
            }
            const Lobby &lobby = machine->mLobby;
            text += "\n    " + machine->mName + ": " + kStates[u32(lobby.GetState())];
            text += lobby.GetError() != DisconnectReason::None
                        ? std::string(", error ") + DisconnectReasonName(lobby.GetError())
                        : "";
            const LobbyMemberList *members = lobby.GetMembers();
            for (u32 i = 0; members && i < members->GetCount(); ++i)
            {
                char name[64];
                const LobbyMember *member = members->GetLobbyMember(i);
                NarrowText(name, member->mName, sizeof name);
                text += std::string(i == 0 ? ", sees " : ", ") + name +
                        (member == members->GetHostMember() ? " (host)" : "");
            }
        }
        return text;
    }

    template <class Condition>
    bool IsTrueForAll(Condition condition)
    {
        for (const auto &machine : mMachines)
        {
            if (machine && machine.get() != mFrozen && !condition(*machine))
            {
                return false;
            }
        }
        return true;
    }

    /// Returns true if all others see this number of members and the same host.
    bool Agree(u32 count)
    {
        return IsTrueForAll(
            [count](LobbyMachine &machine) {
                return machine.IsInLobby() && machine.CountMembers() == count &&
                       machine.mLobby.GetMembers()->GetHostMember();
            });
    }

    void Host(LobbyMachine &machine, const char16_t *password = u"")
    {
        LobbyOptions options;
        CopyWideStringBounded(options.mName, u"Friday evening", 41);
        CopyWideStringBounded(options.mPassword, password, 32);
        machine.mLobby.CreateLobby(options);
        EXPECT_LT(StepUntil([&] { return machine.IsInLobby(); }), 0.5f);
    }

    /// Finds the only lobby, and asks to join it.
    void Join(LobbyMachine &machine)
    {
        machine.mLobby.BeginListRefresh();
        StepUntil([&] { return machine.mLobby.GetSearchState() == SearchState::Complete; });
        EXPECT_EQ(machine.mLobby.GetSearchResults().GetCount(), 1u);
        machine.mLobby.JoinSearchResult(0);
    }

    /// Joins the lobby of the network layer, bypassing the game's own. Returns the host's address.
    NetAddress ReachHostAsLiar(LobbyMachine &machine)
    {
        machine.mLobby.BeginListRefresh();
        StepUntil([&] { return machine.mLobby.GetSearchState() == SearchState::Complete; });
        const PlayerSlot found = *machine.mLobby.GetSearchResults().GetPlayerSlot(0);
        machine.mLobby.ShutdownLobby();
        NetAddress address;
        u16 port = 0;
        DisconnectReason error = {};
        StepUntil([&]
                  { return machine.mService.JoinPlatformLobby(found, address, port, error) == PlatformJoin::Ready; });
        return address;
    }

    void Gather(u32 count)
    {
        Host(Add());
        for (u32 i = 1; i < count; ++i)
        {
            Join(Add());
        }
        EXPECT_LT(StepUntil([&] { return Agree(count); }), 1);
    }

    void Kill(u32 index)
    {
        const f32 loss = mLoss;
        LoseDatagrams(1);
        mMachines[index].reset();
        LoseDatagrams(loss, ++mLastNumber);
    }

    /// Called before the lobby does anything.
    virtual void GoTo(LobbyMachine &) {}

    TestClock mClock;
    f32 mLoss = 0; // fraction of the datagrams
    u32 mLastNumber = 0;
    std::vector<std::unique_ptr<LobbyMachine>> mMachines;
    LobbyMachine *mFrozen = nullptr;
};
}
