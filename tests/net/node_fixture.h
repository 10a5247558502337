#pragma once

#include "net/node/online_node.h"
#include "platform/network/bad_wire.h"
#include "tests/support/test_clock.h"
#include "tests/support/waiting_time.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <unistd.h>
#include <vector>

namespace Kovra
{
inline SigningKey MakeTestKey(u32 number)
{
    u8 seed[SigningKey::kSeedSize] = {u8(number), u8(number >> 8), 77};
    return MakeSigningKey(seed);
}

/// The network part of a program, without the program.
struct TestNode
{
    explicit TestNode(u32 number) : mKey(MakeTestKey(number)), mName("Player " + std::to_string(number))
    {
        mNode.Start({.mKey = &mKey, .mName = mName.c_str(), .mRoom = u32(getpid()), .mThisMachineOnly = true});
        mEntered.Register(mNode);
        mCreated.Register(mNode);
        mMembers.Register(mNode);
        mFound.Register(mNode);
        mInvited.Register(mNode);
        mWanted.Register(mNode);
        mLost.Register(mNode);
        EXPECT_TRUE(mNode.Connect());
    }

    void OnEntered(const LobbyEnteredEvent &event) { mEntries.push_back(event); }
    void OnCreated(const LobbyCreatedEvent &event) { mLobby = event.mLobby; }
    void OnMembers(const LobbyMemberChangedEvent &event) { mChanges.push_back(event); }
    void OnFound(const LobbiesFoundEvent &event) { mFoundCount = i32(event.mCount); }
    void OnInvited(const InvitedEvent &event) { mInvitation = event; }
    void OnWanted(const SessionWantedEvent &event) { mStrangers.push_back(event.mUser); }
    void OnLost(const SessionLostEvent &event) { mLosses.push_back(event); }

    u64 GetUser() const { return mNode.GetUser(); }
    OnlineLobbies &Lobbies() { return mNode.Lobbies(); }
    u32 CountMembers() { return Lobbies().CountMembers(mLobby); }

    SigningKey mKey;
    std::string mName;
    OnlineNode mNode;

    u64 mLobby = 0;
    i32 mFoundCount = -1;
    InvitedEvent mInvitation = {};
    std::vector<LobbyEnteredEvent> mEntries;
    std::vector<LobbyMemberChangedEvent> mChanges;
    std::vector<u64> mStrangers;
    std::vector<SessionLostEvent> mLosses;

    SteamCallbackObject mEntered = SteamCallbackObject::To<&TestNode::OnEntered>(this);
    SteamCallbackObject mCreated = SteamCallbackObject::To<&TestNode::OnCreated>(this);
    SteamCallbackObject mMembers = SteamCallbackObject::To<&TestNode::OnMembers>(this);
    SteamCallbackObject mFound = SteamCallbackObject::To<&TestNode::OnFound>(this);
    SteamCallbackObject mInvited = SteamCallbackObject::To<&TestNode::OnInvited>(this);
    SteamCallbackObject mWanted = SteamCallbackObject::To<&TestNode::OnWanted>(this);
    SteamCallbackObject mLost = SteamCallbackObject::To<&TestNode::OnLost>(this);
};

/// Several nodes on one machine, at 60 frames a second of time controlled by the test. A tenth of all datagrams is
/// lost.
class NodesTest : public testing::Test
{
protected:
    NodesTest() { LoseDatagrams(0.1f); }
    ~NodesTest() override
    {
        mNodes.clear();
        SetSocketFaults(nullptr, 0);
    }

    void LoseDatagrams(f32 share, u32 seed = 1)
    {
        const WireFaults faults = {.mLost = share};
        SetSocketFaults(&faults, seed);
    }

    TestNode &Add()
    {
        mNodes.push_back(std::make_unique<TestNode>(++mLastNumber));
        return *mNodes.back();
    }

    /// Ends a node without notice.
    void Kill(std::unique_ptr<TestNode> &node)
    {
        LoseDatagrams(1);
        node.reset();
        LoseDatagrams(0.1f, 2);
    }

    void Step()
    {
        TestClock::Advance(1.0 / 60);
        for (const auto &node : mNodes)
        {
            if (node)
            {
                node->mNode.RunEvents();
            }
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
        return {time, time > limit ? DescribeNodes() : ""};
    }

    /// Lists the lobby's members as each node sees them, the owner first.
    std::string DescribeNodes()
    {
        std::string text;
        for (const auto &node : mNodes)
        {
            text += node ? "\n    " + node->mName + " sees" : "";
            for (u32 i = 0; node && i < node->CountMembers(); ++i)
            {
                const u64 user = node->Lobbies().GetMember(node->mLobby, i);
                text += (i == 0 ? " " : ", ") + std::string(node->mNode.GetNameOf(user));
            }
        }
        return text;
    }

    /// The first node opens a lobby, the others find and join it.
    void Gather(u32 count, u32 limit = kMostLobbyMembers)
    {
        TestNode &owner = Add();
        owner.Lobbies().Create(true, limit);
        StepUntil([&] { return owner.mLobby != 0; });
        for (u32 i = 1; i < count; ++i)
        {
            TestNode &node = Add();
            node.Lobbies().Search({});
        }
        EXPECT_LT(StepUntil(
                      [&]
                      {
                          bool haveFound = true;
                          for (u32 i = 1; i < count; ++i)
                          {
                              haveFound &= mNodes[i]->mFoundCount == 1;
                          }
                          return haveFound;
                      }),
                  0.5f);
        for (u32 i = 1; i < count; ++i)
        {
            mNodes[i]->mLobby = owner.mLobby;
            mNodes[i]->Lobbies().Join(owner.mLobby);
        }
    }

    /// Returns true if all nodes see this number of members and this owner.
    bool Agree(u32 count, const TestNode *owner = nullptr)
    {
        for (const auto &node : mNodes)
        {
            if (node && node->mLobby != 0 &&
                (node->CountMembers() != count ||
                 (owner && node->Lobbies().GetOwner(node->mLobby) != owner->GetUser())))
            {
                return false;
            }
        }
        return true;
    }

    TestClock mClock;
    u32 mLastNumber = 0;
    std::vector<std::unique_ptr<TestNode>> mNodes;
};
}
