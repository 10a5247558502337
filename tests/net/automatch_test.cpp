#include "net/lobby/automatch.h"

#include "net/service/join_request.h"
#include "tests/net/lobby_fixture.h"

namespace Kovra
{
namespace
{
LobbyMachine *sHosts; // whose turn it is
void OpenLobby()
{
    sHosts->mLobby.CreateLobby({});
}
bool IsAnyWanted(const PlayerSlot &)
{
    return true;
}

class AutomatchTest : public LobbyTest
{
protected:
    struct Seeker
    {
        explicit Seeker(LobbyMachine &machine) : mMachine(machine) {}
        LobbyMachine &mMachine;
        Automatch mAutomatch{mMachine.mLobby, OpenLobby, IsAnyWanted};
    };

    Seeker &Seek()
    {
        mSeekers.push_back(std::make_unique<Seeker>(Add()));
        Seeker &seeker = *mSeekers.back();
        seeker.mAutomatch.SetAutomatchPlayerLimits(2, 2);
        seeker.mAutomatch.BeginAutomatch();
        return seeker;
    }

    template <class Condition>
    WaitingTime SeekUntil(Condition condition, f32 limit = 5)
    {
        return StepUntil(
            [&]
            {
                for (const auto &seeker : mSeekers)
                {
                    sHosts = &seeker->mMachine;
                    seeker->mAutomatch.AnswerPrompt(mCreates);
                    seeker->mAutomatch.UpdateAutomatch();
                }
                return condition();
            },
            limit);
    }

    std::vector<std::unique_ptr<Seeker>> mSeekers;
    bool mCreates = true;
};
}

TEST_F(AutomatchTest, JoinsWhoWasThereFirst)
{
    Seeker &first = Seek();
    EXPECT_LT(SeekUntil([&] { return first.mMachine.IsInLobby(); }), 1) << "there is no game: he opens one";
    EXPECT_EQ(first.mAutomatch.GetMode(), AutomatchMode::Hosting);
    Seeker &second = Seek();
    EXPECT_LT(SeekUntil([&] { return first.mMachine.CountMembers() == 2 && second.mMachine.IsInLobby(); }), 1);
    const auto isComplete = [&]
    {
        return first.mAutomatch.GetMode() == AutomatchMode::Complete &&
               second.mAutomatch.GetMode() == AutomatchMode::Complete;
    };
    EXPECT_LT(SeekUntil(isComplete, 10), 6) << "somebody else might just be coming";
}

/// Both have opened a game at the same moment. Only one may join the other.
TEST_F(AutomatchTest, TwoWhoWaitAloneFindEachOther)
{
    Seeker &first = Seek(), &second = Seek();
    EXPECT_LT(SeekUntil([&] { return first.mMachine.IsInLobby() && second.mMachine.IsInLobby(); }), 1);
    EXPECT_EQ(first.mMachine.CountMembers(), 1u);
    EXPECT_LT(SeekUntil([&] { return first.mMachine.CountMembers() == 2 && second.mMachine.CountMembers() == 2; }, 70),
              62);
    first.mAutomatch.CancelAutomatch();
    EXPECT_LT(SeekUntil([&] { return first.mMachine.mLobby.GetState() == LobbyState::Idle; }), 2);
    EXPECT_EQ(first.mAutomatch.GetMode(), AutomatchMode::Off);
}

TEST_F(AutomatchTest, GoesOnWhenTheLobbyIsLost)
{
    Seeker &host = Seek();
    ASSERT_LT(SeekUntil([&] { return host.mAutomatch.GetMode() == AutomatchMode::Hosting; }), 1);
    Seeker &guest = Seek();
    Lobby &lobby = guest.mMachine.mLobby;
    const auto isJoined = [&] { return guest.mAutomatch.GetMode() == AutomatchMode::Joined; };
    ASSERT_LT(SeekUntil(isJoined), 1);

    // A player who leaves on his own has had enough.
    lobby.LeaveLobby(DisconnectReason::ClientQuit);
    EXPECT_LT(SeekUntil([&] { return lobby.GetState() == LobbyState::Idle; }), 1);
    SeekUntil([] { return false; }, 1);
    EXPECT_EQ(guest.mAutomatch.GetMode(), AutomatchMode::Off);
    EXPECT_EQ(lobby.GetState(), LobbyState::Idle);

    // A player who was kicked doesn't return to the same host.
    guest.mAutomatch.BeginAutomatch();
    ASSERT_LT(SeekUntil(isJoined), 1);
    LobbyMachine &other = Add();
    Host(other);
    host.mMachine.mLobby.KickMember(
        *host.mMachine.mLobby.GetMembers()->FindLobbyMemberByUser(guest.mMachine.GetUser()));
    EXPECT_LT(SeekUntil([&] { return other.CountMembers() == 2 && guest.mMachine.IsInLobby(); }), 2);
    EXPECT_EQ(lobby.GetError(), DisconnectReason::None) << "there is nothing to read";
}

TEST_F(AutomatchTest, DemandsLessFromTimeToTime)
{
    mCreates = false;
    Seeker &seeker = Seek();
    EXPECT_LT(SeekUntil([&] { return seeker.mAutomatch.GetMode() == AutomatchMode::Waiting; }), 1);
    SeekUntil([&] { return seeker.mAutomatch.GetThreshold() < 0.31f; }, 200);
    EXPECT_NEAR(seeker.mAutomatch.GetThreshold(), 0.3f, 0.001f);
    EXPECT_FALSE(seeker.mMachine.mLobby.GetMembers());
}

TEST_F(AutomatchTest, LetsWhoGoesElsewhereGo)
{
    Host(Add());
    LobbyMachine &friendly = (*this)[0];
    const u64 lobby = friendly.mService.GetCurrentLobbyId();
    ASSERT_NE(lobby, 0u);
    friendly.mLobby.SetAllowJoinInProgress(true);
    Seeker &invited = Seek();
    EXPECT_EQ(invited.mAutomatch.GetMode(), AutomatchMode::Searching);
    ASSERT_TRUE(RequestLobbyJoin(lobby));
    invited.mMachine.mLobby.TakeJoinRequest(); // in the middle of its search
    EXPECT_LT(SeekUntil([&] { return invited.mMachine.IsInLobby(); }), 1);
    EXPECT_EQ(invited.mAutomatch.GetMode(), AutomatchMode::Off);

    friendly.mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    invited.mMachine.mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    SeekUntil([&] { return invited.mMachine.mLobby.GetState() == LobbyState::Idle; });
    Seeker &leaver = Seek();
    EXPECT_LT(SeekUntil([&] { return leaver.mAutomatch.GetMode() == AutomatchMode::Hosting; }), 1);
    SeekUntil([&] { return leaver.mAutomatch.GetMode() == AutomatchMode::Searching; }, 70);
    leaver.mMachine.mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    SeekUntil([] { return false; }, 3);
    EXPECT_FALSE(leaver.mMachine.mLobby.GetMembers()) << "he is pulled into another one";
    EXPECT_EQ(leaver.mAutomatch.GetMode(), AutomatchMode::Off);
}
}
