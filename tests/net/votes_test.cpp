/*
 * Plays votes among several lobby machines: who may call one, how ballots are counted, and what
 * becomes of a vote when members leave, join or come back. Begin() gathers the lobby and gives
 * each machine an Observer, which passes lobby messages on to its Votes. Vote() then steps the
 * machines and updates the Votes of each observer, adding up in mDone how often a result had to be
 * carried out. Machine 0 opens the lobby and is its host until it leaves.
 */
#include "net/talk/votes.h"

#include "tests/net/lobby_fixture.h"

namespace Kovra
{
/// A lobby whose members can vote.
class VotesTest : public LobbyTest
{
protected:
    class Observer final : public LobbyObserver
    {
    public:
        explicit Observer(Lobby &lobby) : mVotes(lobby) {}
        void OnMemberAdded(LobbyMember &) override {}
        void OnMemberRemoved(LobbyMember &) override {}
        void OnLobbyStateChanged(LobbyState) override {}
        void OnLobbyMessage(LobbyMessage type, Span<const u8> data, LobbyMember *sender) override
        {
            mVotes.HandleVoteMessage(type, data, sender);
        }

        Votes mVotes;
        u32 mDone = 0; // times that it had to carry one out
    };

    // mObservers belongs to this class and would be destroyed before the machines of the base
    // class, so the machines have to go first.
    ~VotesTest() override { mMachines.clear(); } // they still tell the observers

    void Begin(u32 count)
    {
        Gather(count);
        // Observers get the same indices as the machines. The vector holds owners, not the
        // observers themselves, so the plain pointers given to the lobbies stay valid when it
        // grows. A machine that is added later gets no observer, so Of() must not be asked for it.
        for (const auto &machine : mMachines)
        {
            mObservers.push_back(std::make_unique<Observer>(machine->mLobby));
            machine->mLobby.SetObserver(mObservers.back().get());
        }
    }

    void Vote(f32 seconds)
    {
        // Vote(1 / 60.0f) is exactly one step, which lets a test act in each frame.
        for (; seconds > 0; seconds -= 1 / 60.0f)
        {
            Step();
            for (const auto &observer : mObservers)
            {
                observer->mDone += observer->mVotes.UpdateVote();
            }
        }
    }

    Votes &Of(u32 machine) { return mObservers[machine]->mVotes; }
    u64 GetTarget(u32 machine)
    {
        const LobbyMember *member = Of(machine).FindTarget();
        return member ? member->mUser : 0;
    }

    std::vector<std::unique_ptr<Observer>> mObservers;
};

TEST_F(VotesTest, MostOfThemDecide)
{
    Begin(5);
    const LobbyMember &target = *(*this)[1].mLobby.GetMembers()->FindLobbyMemberByUser((*this)[4].GetUser());
    ASSERT_TRUE(Of(1).RequestVote(VoteType::Kick, {.mLinkId = target.mLinkId}));
    Vote(0.2f);
    for (u32 i = 0; i < 5; ++i)
    {
        EXPECT_EQ(Of(i).GetState(), VoteState::InProgress);
        EXPECT_EQ(GetTarget(i), (*this)[4].GetUser());
        EXPECT_EQ(Of(i).HasVoted(), i == 1) << "who calls it wants it";
        EXPECT_FALSE(Of(i).RequestVote(VoteType::StartGame)) << "one after the other";
    }
    // The caller and the host are for it and machine 3 is against it: two of five, which decides
    // nothing yet. A second ballot from the same member is refused. Machine 2 then brings the
    // third vote, and nobody waits for machine 4.
    EXPECT_TRUE(Of(0).CastBallot(true));
    EXPECT_FALSE(Of(0).CastBallot(false));
    EXPECT_TRUE(Of(3).CastBallot(false));
    Vote(1);
    EXPECT_EQ(Of(2).GetState(), VoteState::InProgress);
    EXPECT_TRUE(Of(2).CastBallot(true));
    Vote(0.2f);
    for (u32 i = 0; i < 4; ++i)
    {
        EXPECT_EQ(Of(i).GetState(), VoteState::Passed) << "nobody waits for the player to be kicked";
        // Only the host has to carry it out; the others just learn the result.
        EXPECT_EQ(mObservers[i]->mDone, i == 0 ? 1u : 0u);
    }
    EXPECT_EQ((*this)[4].mLobby.GetError(), DisconnectReason::Voted) << "he reads who has kicked him";
    Vote(5.2f);
    EXPECT_EQ(Of(1).GetState(), VoteState::None);

    // Half of the members isn't enough, and members who don't answer count as against.
    ASSERT_TRUE(Of(0).RequestVote(VoteType::StartGame));
    Vote(0.2f);
    EXPECT_TRUE(Of(1).CastBallot(true));
    // Four members remain and two are for it. The vote is still open after 17.2 s and has failed
    // by 18.4 s, so its time runs out in between.
    Vote(17);
    EXPECT_EQ(Of(1).GetState(), VoteState::InProgress);
    Vote(1.2f);
    EXPECT_EQ(Of(1).GetState(), VoteState::Failed);
    EXPECT_EQ(mObservers[0]->mDone, 1u);
}

TEST_F(VotesTest, OfTwoPlayersOnlyTheHostCanKickTheOther)
{
    Begin(2);
    const auto kick = [this](u32 caller)
    {
        const u64 other = (*this)[1 - caller].GetUser();
        const LobbyMember &target = *(*this)[caller].mLobby.GetMembers()->FindLobbyMemberByUser(other);
        EXPECT_TRUE(Of(caller).RequestVote(VoteType::Kick, {.mLinkId = target.mLinkId}));
    };
    // One of two is for it both times: it fails when the guest calls it and passes when the host
    // does.
    kick(1);
    Vote(0.2f);
    EXPECT_EQ(Of(0).GetState(), VoteState::Failed);
    Vote(5.2f);
    kick(0);
    Vote(0.2f);
    EXPECT_EQ(Of(0).GetState(), VoteState::Passed) << "nobody else has to agree";
    EXPECT_EQ(mObservers[0]->mDone, 1u);
}

TEST_F(VotesTest, OnlyMembersCountAndOnlyTheHostDecides)
{
    Begin(4);
    ASSERT_TRUE(Of(1).RequestVote(VoteType::EndGame));
    Vote(0.2f);
    // A guest claims that a vote has passed, and another one votes for others.
    const u8 passed[] = {0, 90};
    // The first byte takes every value from 1 to 255, whichever of them the host may expect there.
    for (u32 vote = 1; vote < 256; ++vote)
    {
        const u8 ballot[] = {u8(vote), 90};
        (*this)[1].mLobby.SendLobbyMessage(LobbyMessage::Ballot, {ballot, 2});
        (*this)[1].mLobby.SendLobbyMessage(LobbyMessage::VoteEnds, {passed, 2});
        (*this)[1].mLobby.SendLobbyMessage(LobbyMessage::CallVote, {passed, 2});
    }
    Vote(0.5f);
    EXPECT_EQ(Of(0).GetState(), VoteState::InProgress);
    (*this)[2].mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    Vote(0.5f);
    EXPECT_EQ(Of(0).GetState(), VoteState::InProgress) << "the host hasn't voted yet";
    // Three members are left. Machine 1 is for it because it called the vote, machine 3 is against
    // it and the host is for it: two of three.
    Of(3).CastBallot(false);
    Of(0).CastBallot(true);
    Vote(0.2f);
    EXPECT_EQ(Of(1).GetState(), VoteState::Passed) << "two of three: nobody waits for who has left";
    EXPECT_EQ(Of(2).GetState(), VoteState::None);
}

TEST_F(VotesTest, NobodyWaitsForThoseWhoJoinLater)
{
    Begin(3);
    ASSERT_TRUE(Of(1).RequestVote(VoteType::StartGame));
    Vote(0.2f);
    // The fourth machine has no observer and can't answer. If it counted, two of four would be
    // only half, and the vote would not pass.
    Join(Add());
    ASSERT_LT(StepUntil([&] { return Agree(4); }), 1);
    EXPECT_TRUE(Of(0).CastBallot(false) && Of(2).CastBallot(true));
    Vote(0.2f);
    EXPECT_EQ(Of(1).GetState(), VoteState::Passed) << "two of the three who were asked";
}

TEST_F(VotesTest, NobodyEscapesAVoteByRejoining)
{
    Begin(4);
    LobbyMachine &rude = (*this)[3];
    const LobbyMember &seat = *(*this)[1].mLobby.GetMembers()->FindLobbyMemberByUser(rude.GetUser());
    ASSERT_TRUE(Of(1).RequestVote(VoteType::Kick, {.mLinkId = seat.mLinkId}));
    Vote(0.2f);
    rude.mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    ASSERT_LT(StepUntil([&] { return rude.mLobby.GetState() == LobbyState::Idle; }), 1);
    // The member is gone from the list, but the vote still knows the user, so it reaches him after
    // he has joined again.
    EXPECT_EQ(GetTarget(0), 0u);
    EXPECT_EQ(Of(0).GetAccused(), rude.GetUser());
    Join(rude);
    ASSERT_LT(StepUntil([&] { return Agree(4); }), 1);
    EXPECT_TRUE(Of(0).CastBallot(true) && Of(2).CastBallot(true));
    Vote(0.2f);
    EXPECT_EQ(mObservers[0]->mDone, 1u);
    EXPECT_EQ(Of(0).GetAccused(), rude.GetUser());
    EXPECT_EQ(rude.mLobby.GetState(), LobbyState::Idle);
}

TEST_F(VotesTest, AHostWhoWasVotedOutStaysOut)
{
    Begin(3);
    LobbyMachine &rude = (*this)[0];
    const LobbyMember &seat = *(*this)[1].mLobby.GetMembers()->GetHostMember();
    ASSERT_TRUE(Of(1).RequestVote(VoteType::Kick, {.mLinkId = seat.mLinkId}));
    Vote(0.2f);
    EXPECT_TRUE(Of(2).CastBallot(true));
    Vote(0.2f);
    ASSERT_EQ(mObservers[0]->mDone, 1u);
    // The vote only reports that the host has to carry it out, so the test makes him leave itself.
    rude.mLobby.LeaveLobby(DisconnectReason::Voted);
    const auto goesOn = [this](u32 machine)
    { return (*this)[machine].IsInLobby() && (*this)[machine].CountMembers() == 2; };
    ASSERT_LT(StepUntil([&] { return rude.mLobby.GetState() == LobbyState::Idle && goesOn(1) && goesOn(2); }), 5);
    Join(rude);
    StepUntil([&] { return rude.mLobby.GetState() == LobbyState::Idle; });
    EXPECT_EQ(rude.mLobby.GetError(), DisconnectReason::Voted) << "he reads why";
    EXPECT_TRUE(goesOn(1) && goesOn(2));
}

TEST_F(VotesTest, AHostCannotMakeUpVotesToPartTheOthersWhenHeLeaves)
{
    Begin(3);
    LobbyMachine &rude = (*this)[0];
    const LobbyMemberList &members = *rude.mLobby.GetMembers();
    const auto goesOn = [this](u32 machine)
    { return (*this)[machine].IsInLobby() && (*this)[machine].CountMembers() == 2; };
    for (const u32 machine : {1u, 2u})
    {
        const LobbyMember &told = *members.FindLobbyMemberByUser((*this)[machine].GetUser());
        // 3 - machine is the other guest: 2 for 1 and 1 for 2. Each guest is told that a vote
        // against the other one has passed.
        const LobbyMember &other = *members.FindLobbyMemberByUser((*this)[3 - machine].GetUser());
        u8 call[22] = {u8(VoteType::Kick), 7};
        // Copied as bytes, since this place in the message need not be aligned for the type of the
        // id.
        memcpy(call + 6 + offsetof(VoteTarget, mLinkId), &other.mLinkId, sizeof other.mLinkId);
        constexpr u8 kPassed[] = {7, 90};
        EXPECT_TRUE(rude.mLobby.SendToMember(told, LobbyMessage::VoteBegins, GetMessageBytes(call)));
        EXPECT_TRUE(rude.mLobby.SendToMember(told, LobbyMessage::VoteEnds, GetMessageBytes(kPassed)));
    }
    // Wait() updates the lobbies but doesn't call UpdateVote(), so what is checked next comes from
    // the messages alone.
    Wait(0.2f);
    ASSERT_TRUE(IsVotedOut((*this)[1].GetUser()) && IsVotedOut((*this)[2].GetUser()));
    rude.mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    EXPECT_LT(StepUntil([&] { return goesOn(1) && goesOn(2); }), 5);
}

/// A member who calls votes without end can still be voted out.
TEST_F(VotesTest, OthersGetTheirTurn)
{
    Begin(3);
    const LobbyMember &rude = *(*this)[1].mLobby.GetMembers()->FindLobbyMemberByUser((*this)[2].GetUser());
    bool isOut = false;
    // At most 3600 frames, which is a minute of the test's time. Machine 2 asks in each of them,
    // machine 1 only in every twentieth, and it still has to get its turn.
    for (u32 frame = 0; frame < 60 * 60 && !isOut; ++frame)
    {
        Of(2).RequestVote(VoteType::StartGame);
        Vote(1 / 60.0f);
        if (frame % 20 == 0)
        {
            Of(1).RequestVote(VoteType::Kick, {.mLinkId = rude.mLinkId});
        }
        const bool isAboutHim = Of(0).GetType() == VoteType::Kick;
        isOut = isAboutHim && Of(0).GetState() == VoteState::Passed;
        // The host answers only the vote against the rude one. With machine 1, who called it, that
        // makes two of three.
        isAboutHim ? Of(0).CastBallot(true) : false;
    }
    EXPECT_TRUE(isOut);
}

TEST_F(VotesTest, ANewHostDecidesNothingThatOthersWereAsked)
{
    Begin(3);
    const LobbyMember &target = *(*this)[1].mLobby.GetMembers()->FindLobbyMemberByUser((*this)[2].GetUser());
    ASSERT_TRUE(Of(2).RequestVote(VoteType::Kick, {.mLinkId = target.mLinkId}));
    Vote(0.2f);
    ASSERT_EQ(Of(1).GetState(), VoteState::InProgress);
    (*this)[0].mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    // For five seconds, while the lobby loses its host, both who remain are for it in each frame.
    // The host who had asked them is gone, so even two votes must not make either of them carry it
    // out.
    for (u32 i = 0; i < 300; ++i)
    {
        Vote(1 / 60.0f);
        Of(1).CastBallot(true);
        Of(2).CastBallot(true);
    }
    EXPECT_TRUE((*this)[1].mLobby.IsLobbyActive() || (*this)[2].mLobby.IsLobbyActive());
    Vote(20);
    for (u32 i = 1; i < 3; ++i)
    {
        EXPECT_EQ(Of(i).GetState(), VoteState::None);
        EXPECT_EQ(mObservers[i]->mDone, 0u);
    }
    EXPECT_TRUE(Of(1).RequestVote(VoteType::StartGame)) << "and others may be asked again";
}
}
