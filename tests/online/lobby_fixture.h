/*
 * Runs several copies of the lobby in one process, on a clock that the test drives, so that a test
 * can say how soon something has to happen. Each LobbyMachine owns a key, a node, its peers and a
 * lobby, and the fixture owns the machines. Step() moves the clock, then the frame timer, then the
 * machines, and the helpers that wait do so by calling it. Host() opens a lobby, Join() finds it
 * and asks to enter, and Gather() does both for a whole group.
 */
#pragma once

#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "online/lobby/lobby.h"
#include "online/server/ban_list.h"
#include "platform/network/bad_wire.h"
#include "play/disconnect_reason.h"
#include "tests/support/test_clock.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <unistd.h>
#include <vector>

namespace Kovra
{
inline SigningKey MakePlayerKey(u32 number)
{
    // The same number gives the same key. Only its lowest byte counts, so 1 and 257 would be the
    // same player.
    u8 seed[SigningKey::kSeedSize] = {u8(number), 99};
    return MakeSigningKey(seed);
}

/// What a copy of the program has for its lobbies. Its network game is as quick as lightning.
struct LobbyMachine
{
    explicit LobbyMachine(u32 number) : mKey(MakePlayerKey(number)), mName("Player " + std::to_string(number))
    {
        // The node gets pointers to the key and the name, which are declared before it and so
        // outlive it. The process id as the room keeps test programs that run at the same time
        // apart.
        mNode.Start({.mKey = &mKey, .mName = mName.c_str(), .mRoom = u32(getpid()), .mThisMachineOnly = true});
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

/// Several machines at 60 frames a second of a time that the test drives.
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
        // The machines go while the clock and the settings are still there. The rest is shared by
        // the whole process and is put back for the next test.
        mMachines.clear();
        SetSocketFaults(nullptr, 0);
        ClearBanList();
        gGameSettings = {};
    }

    static void LoseDatagrams(f32 share, u32 seed = 1)
    {
        const WireFaults faults = {.mLost = share};
        SetSocketFaults(&faults, seed);
    }

    LobbyMachine &Add()
    {
        // Machines are held by pointer, so references to them stay valid when others are added.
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

    /// Seconds until it's so; more than `limit` when it never was.
    template <class Condition>
    f32 StepUntil(Condition condition, f32 limit = 5)
    {
        f32 time = 0;
        // The condition is checked before the first step, so 0 means that it was true already. Six
        // steps return about 0.1.
        for (; time <= limit && !condition(); time += 1 / 60.0f)
        {
            Step();
        }
        return time;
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

    /// All others see that many, under the same host.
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

    /// Finds the only lobby there is, and wants to join it.
    void Join(LobbyMachine &machine)
    {
        machine.mLobby.BeginListRefresh();
        StepUntil([&] { return machine.mLobby.GetSearchState() == SearchState::Complete; });
        EXPECT_EQ(machine.mLobby.GetSearchResults().GetCount(), 1u);
        // This only asks to join. The caller has to go on stepping until the answer is there.
        machine.mLobby.JoinSearchResult(0);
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
        // Datagrams are lost while the machine is destroyed, so the others hear no farewell. An
        // empty place stays in mMachines, which Step() and IsTrueForAll() skip.
        LoseDatagrams(1);
        mMachines[index].reset();
        SetSocketFaults(nullptr, 0);
    }

    TestClock mClock;
    u32 mLastNumber = 0;
    std::vector<std::unique_ptr<LobbyMachine>> mMachines;
    LobbyMachine *mFrozen = nullptr;
};
}
