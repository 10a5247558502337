// Two machines with a network between them, made of the system's network namespaces, so that nothing leaves this
// machine. Skipped if the system doesn't allow them.

#include "net/talk/votes.h"
#include "tests/net/lobby_fixture.h"

#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <sched.h>
#include <sys/wait.h>

namespace Kovra
{
namespace
{
constexpr i32 kNotAllowed = 77;

struct Voter final : LobbyObserver
{
    explicit Voter(LobbyMachine &machine) : mLobby(machine.mLobby) { mLobby.SetObserver(this); }
    ~Voter() { mLobby.SetObserver(nullptr); }
    void OnMemberAdded(LobbyMember &) override {}
    void OnMemberRemoved(LobbyMember &) override {}
    void OnLobbyStateChanged(LobbyState) override {}
    void OnLobbyMessage(LobbyMessage type, Span<const u8> data, LobbyMember *sender) override
    {
        mVotes.HandleVoteMessage(type, data, sender);
    }

    Lobby &mLobby;
    Votes mVotes{mLobby};
};

/// Runs in a process of its own.
struct TwoMachines : LobbyTest
{
    void GoTo(LobbyMachine &machine) override { setns(mNetworks[&machine != mMachines[0].get()], CLONE_NEWNET); }

    LobbyMachine &AddOn(u32 network)
    {
        setns(mNetworks[network], CLONE_NEWNET);
        mMachines.push_back(std::make_unique<LobbyMachine>(++mLastNumber, false));
        return *mMachines.back();
    }

    static bool Run(const std::string &command) { return std::system((command + " 2>/dev/null").c_str()) == 0; }

    bool Connect()
    {
        const std::string user = std::to_string(getuid()), group = std::to_string(getgid());
        if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0)
        {
            return false;
        }
        WriteMap("/proc/self/setgroups", "deny");
        WriteMap("/proc/self/uid_map", "0 " + user + " 1");
        WriteMap("/proc/self/gid_map", "0 " + group + " 1");
        mNetworks[0] = open("/proc/self/ns/net", O_RDONLY);
        const pid_t keeper = fork(); // names the first network for the second
        if (keeper == 0)
        {
            pause();
            _exit(0);
        }
        const bool isDone = unshare(CLONE_NEWNET) == 0 &&
                            Run("ip link add wire0 type veth peer name wire1 netns " + std::to_string(keeper)) &&
                            Run("ip link set lo up && ip addr add 10.9.0.2/24 brd + dev wire0 && ip link set wire0 up");
        mNetworks[1] = open("/proc/self/ns/net", O_RDONLY);
        setns(mNetworks[0], CLONE_NEWNET);
        const bool isWhole =
            isDone && Run("ip link set lo up && ip addr add 10.9.0.1/24 brd + dev wire1 && ip link set wire1 up");
        kill(keeper, SIGKILL);
        waitpid(keeper, nullptr, 0);
        return isWhole;
    }

    static void WriteMap(const char *path, const std::string &text)
    {
        const i32 file = open(path, O_WRONLY);
        (void)!write(file, text.data(), text.size());
        close(file);
    }

    void Meet()
    {
        LobbyMachine &host = AddOn(0);
        Host(host, u"lantern");
        LobbyMachine &guest = AddOn(1);
        guest.mLobby.SetLobbyPassword(u"lantern");
        Join(guest);
        EXPECT_LT(StepUntil([&] { return Agree(2); }), 0.5f);
        guest.mLobby.LeaveLobby(DisconnectReason::ClientQuit);
        host.mLobby.LeaveLobby(DisconnectReason::ClientQuit);
        StepUntil([&] { return host.mLobby.GetState() == LobbyState::Idle; }, 12);

        setns(mNetworks[0], CLONE_NEWNET);
        host.mLobby.SetLobbyPassword(u"lantern");
        host.mLobby.CreateLobby({.mIsServer = true});
        StepUntil([&] { return host.IsInLobby() && guest.mLobby.GetState() == LobbyState::Idle; });
        guest.mLobby.SetLobbyPassword(u"lantern");
        Join(guest);
        EXPECT_LT(StepUntil([&] { return guest.IsInLobby() && host.CountMembers() == 1; }), 0.5f);
        EXPECT_TRUE(guest.mLobby.IsConnectedToServer());
    }

    /// A friend on the host's machine invites somebody on another one, and tells him where the host is.
    void Invite()
    {
        setns(mNetworks[0], CLONE_NEWNET);
        mMachines.clear();
        Host(AddOn(0));
        Join(AddOn(0));
        EXPECT_LT(StepUntil([&] { return Agree(2); }), 1);
        LobbyMachine &inviter = *mMachines[1], &guest = AddOn(1);
        inviter.mNode.AskAround();
        Wait(0.5f);
        inviter.mLobby.InviteUser(guest.GetUser());
        Wait(0.1f);
        guest.mLobby.JoinLobby({.mLobby = inviter.mService.GetCurrentLobbyId()});
        EXPECT_LT(StepUntil([&] { return Agree(3); }), 1);
    }

    /// Two of three players share a machine, and want to put the other one out. Those on the host's have a majority,
    /// but elsewhere it may be one person with two keys.
    void VoteTogether(u32 network)
    {
        setns(mNetworks[0], CLONE_NEWNET);
        mMachines.clear();
        Host(AddOn(0));
        Join(AddOn(network));
        Join(AddOn(1));
        EXPECT_LT(StepUntil([&] { return Agree(3); }), 1);
        Voter voters[] = {Voter(*mMachines[0]), Voter(*mMachines[1]), Voter(*mMachines[2])};
        const u64 other = mMachines[network == 0 ? 2 : 0]->GetUser();
        const LobbyMember &target = *mMachines[1]->mLobby.GetMembers()->FindLobbyMemberByUser(other);
        EXPECT_TRUE(voters[1].mVotes.RequestVote(VoteType::Kick, {.mLinkId = target.mLinkId}));
        Wait(0.2f);
        EXPECT_TRUE(voters[network == 0 ? 0 : 2].mVotes.CastBallot(true));
        Wait(0.2f);
        EXPECT_EQ(voters[0].mVotes.UpdateVote(), network == 0);
        EXPECT_NE(voters[0].mVotes.GetState(), VoteState::InProgress);
    }

    /// A host with two addresses is listed once, also if his game changes during the search.
    void FindOnce()
    {
        setns(mNetworks[0], CLONE_NEWNET);
        Run("ip addr add 10.8.0.1/24 brd + dev wire1");
        mMachines.clear();
        Lobby &host = AddOn(0).mLobby;
        Host(*mMachines[0]);
        setns(mNetworks[1], CLONE_NEWNET);
        Run("ip addr add 10.8.0.2/24 brd + dev wire0");
        Lobby &guest = AddOn(1).mLobby;
        constexpr WireFaults kUneven = {.mShortestDelay = 1, .mLongestDelay = 20}; // milliseconds
        SetSocketFaults(&kUneven, 1);
        for (u32 search = 0; search < 10; ++search)
        {
            guest.BeginListRefresh();
            Wait(0.1f);
            host.SetCapacity(4 + search);
            StepUntil([&] { return guest.GetSearchState() == SearchState::Complete; });
            EXPECT_EQ(guest.GetSearchResults().GetCount(), 1u);
        }
        SetSocketFaults(nullptr, 0);
    }

    /// Without any network, players can still open a lobby and wait.
    void BeAlone()
    {
        Run("ip link set lo down && ip link set wire1 down");
        Host(AddOn(0));
        mMachines.clear();
        Run("ip link set lo up && ip link set wire1 up");
    }

    void TestBody() override {}

    i32 mNetworks[2] = {-1, -1};
};
}

TEST(Machines, FindAndJoinEachOther)
{
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "its own thread can't move to another network";
#endif
    const pid_t child = fork();
    if (child == 0)
    {
        TwoMachines test;
        if (!test.Connect())
        {
            _exit(kNotAllowed);
        }
        test.BeAlone();
        test.Meet();
        test.Invite();
        test.VoteTogether(0);
        test.VoteTogether(1);
        test.FindOnce();
        _exit(testing::Test::HasFailure());
    }
    i32 status = -1;
    waitpid(child, &status, 0);
    if (WIFEXITED(status) && WEXITSTATUS(status) == kNotAllowed)
    {
        GTEST_SKIP() << "no namespaces here";
    }
    EXPECT_EQ(status, 0);
}
}
