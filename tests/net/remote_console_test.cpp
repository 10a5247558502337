#include "net/talk/remote_console.h"

#include "core/console/lines.h"
#include "core/console/registry.h"
#include "core/console/remote_requests.h"
#include "core/console/run.h"
#include "net/lobby/lobby_messages.h"
#include "platform/system/password_proof.h"
#include "tests/net/lobby_fixture.h"

#include <algorithm>
#include <string>

namespace Kovra
{
namespace
{
i32 sRuns;
std::u16string sPrinted;

/// Gives each machine its own password, though all of them share a process.
struct Talker final : LobbyObserver
{
    Talker(LobbyMachine &machine, const char16_t *password) : mLobby(machine.mLobby), mPassword(password)
    {
        mLobby.SetObserver(this);
    }
    ~Talker() { mLobby.SetObserver(nullptr); }

    void UsePassword() const { SetConsoleVariableFromText(u"Rcon.Password", mPassword); }
    void OnMemberAdded(LobbyMember &) override {}
    void OnMemberRemoved(LobbyMember &) override {}
    void OnLobbyStateChanged(LobbyState) override {}
    void OnLobbyMessage(LobbyMessage type, Span<const u8> data, LobbyMember *sender) override
    {
        mLast.assign(data.begin(), data.end());
        if (!mIsSilent)
        {
            UsePassword();
            HandleRemoteConsoleMessage(mLobby, type, data, sender);
        }
    }

    Lobby &mLobby;
    const char16_t *mPassword;
    bool mIsSilent = false;
    std::vector<u8> mLast;
};

struct RemoteConsoleTest : LobbyTest
{
    RemoteConsoleTest()
    {
        InitConsole();
        RegisterRemoteConsole();
        RegisterCommand(u"T.Count",
                        []
                        {
                            ++sRuns;
                            return ConsolePrint(u"one") && ConsolePrint(u"two");
                        });
        SetConsoleListener([](const char16_t *text) { sPrinted += std::u16string(text) + u"|"; });
        sRuns = 0;
        Gather(2);
    }
    ~RemoteConsoleTest() override
    {
        SetConsoleListener(nullptr);
        ShutdownConsole();
    }

    /// Returns what both consoles print.
    std::u16string Run(Talker &guest, const char16_t *command, f32 seconds = 0.5f)
    {
        sPrinted.clear();
        guest.UsePassword();
        SendRemoteCommand(guest.mLobby, command);
        for (; seconds > 0; seconds -= 1 / 60.0f)
        {
            Step();
            UpdateRemoteConsole((*this)[0].mLobby);
        }
        return sPrinted;
    }
};
}

TEST_F(RemoteConsoleTest, WhoKnowsThePasswordRunsCommandsOnTheHost)
{
    Talker host((*this)[0], u"secret"), guest((*this)[1], u"secret");
    EXPECT_EQ(Run(guest, u"T.Count"), u"[R Player 2] T.Count|[R] one|[R] two|[R] one|[R] two|");
    EXPECT_EQ(sRuns, 1);

    // The same proof again, without a challenge and with a new one
    const std::vector<u8> command = host.mLast;
    for (const bool asksFirst : {false, true})
    {
        if (asksFirst)
        {
            guest.mLobby.SendLobbyMessage(LobbyMessage::CommandWanted, {});
        }
        guest.mLobby.SendLobbyMessage(LobbyMessage::Command, command);
        Run(host, u"T.Count");
    }
    EXPECT_EQ(sRuns, 1);
    Wait(2); // the host counts it as a guess, and ignores him until then

    // Long lines arrive whole, in parts.
    static const std::u16string sText(300, u'x');
    RegisterCommand(u"T.Long", [] { return ConsolePrintLine(sText.c_str()); });
    const std::u16string shown = Run(guest, u"T.Long");
    EXPECT_EQ(std::count(shown.begin(), shown.end(), u'x'), 2 * 300);
}

TEST_F(RemoteConsoleTest, OthersAreDenied)
{
    Talker host((*this)[0], u"secret"), guest((*this)[1], u"guess");
    EXPECT_EQ(Run(guest, u"T.Count"),
              u"Player 2 has tried a wrong Rcon password|[R] Rcon access denied.|[R] Rcon access denied.|");
    EXPECT_EQ(Run(guest, u"T.Count", 1), u"") << "he has to wait before he can guess again";
    Run(guest, u"T.Count", 2);
    host.mPassword = u""; // then nobody may
    EXPECT_EQ(Run(guest, u"T.Count"), u"[R] Rcon access denied.|[R] Rcon access denied.|");
    EXPECT_EQ(Run(guest, u"T.Count", 1), u"") << "he can't fill the host's log";
    Run(guest, u"T.Count", 2);
    guest.mPassword = u"";
    EXPECT_EQ(Run(guest, u"T.Count"), u"Need to set Rcon.Password first.|");
    EXPECT_EQ(Run(host, u"T.Count"), u"This command can only be used from a client.|");

    // Damaged ones, each after a challenge
    host.mPassword = u"secret";
    for (const u32 size : {0u, 16u, 17u, 18u, 19u, 40u, 1000u})
    {
        const std::vector<u8> junk(size, 0x41);
        guest.mLobby.SendLobbyMessage(LobbyMessage::CommandWanted, {});
        guest.mLobby.SendLobbyMessage(LobbyMessage::Command, {junk.data(), size});
        Wait(0.1f);
    }
    EXPECT_EQ(sRuns, 0);

    // Another key doesn't help, as one person can have many.
    Wait(2);
    Join(Add());
    StepUntil([&] { return Agree(3); });
    Talker sameGuest((*this)[2], u"guess");
    guest.mPassword = u"guess";
    Run(guest, u"T.Count");
    EXPECT_EQ(Run(sameGuest, u"T.Count", 1), u"");
    Run(sameGuest, u"T.Count", 2);

    // A host that doesn't answer
    host.mIsSilent = true;
    guest.mPassword = u"secret";
    EXPECT_EQ(Run(guest, u"T.Count", 1), u"");
    EXPECT_EQ(Run(guest, u"T.Count", 2), u"Still executing previous command.|Remote command execution timed out.|");
    host.mIsSilent = false;
    Run(guest, u"T.Count");
    EXPECT_EQ(sRuns, 1);
}

/// A host can't run an admin's command on another host by passing on its challenge.
TEST_F(RemoteConsoleTest, AProofIsForOneHost)
{
    LobbyMachine &other = Add(), &admin = Add();
    Host(other);
    admin.mLobby.BeginListRefresh();
    StepUntil([&] { return admin.mLobby.GetSearchState() == SearchState::Complete; });
    const auto &found = admin.mLobby.GetSearchResults();
    ASSERT_EQ(found.GetCount(), 2u);
    admin.mLobby.JoinSearchResult(found.GetPlayerSlot(0)->mHost == other.GetUser() ? 0 : 1);
    StepUntil([&] { return other.CountMembers() == 2 && admin.IsInLobby(); });

    Talker host((*this)[0], u"secret"), member((*this)[1], u""), passesOn(other, u""), asked(admin, u"secret");
    member.mIsSilent = passesOn.mIsSilent = true;
    asked.UsePassword();
    SendRemoteCommand(admin.mLobby, u"T.Count");
    member.mLobby.SendLobbyMessage(LobbyMessage::CommandWanted, {});
    Wait(0.2f);
    other.mLobby.SendToMember(*other.mLobby.GetMembers()->FindLobbyMemberByUser(admin.GetUser()),
                              LobbyMessage::CommandChallenge,
                              member.mLast);
    Wait(0.2f);
    ASSERT_GT(passesOn.mLast.size(), sizeof(PasswordProof));
    sPrinted.clear();
    member.mLobby.SendLobbyMessage(LobbyMessage::Command, passesOn.mLast);
    Wait(0.2f);
    UpdateRemoteConsole(host.mLobby);
    EXPECT_TRUE(sPrinted.starts_with(u"Player 2 has tried a wrong Rcon password|")) << sPrinted.size();
    EXPECT_EQ(sRuns, 0);
}

TEST_F(RemoteConsoleTest, ACommandMayEndTheLobby)
{
    static Lobby *sLobby;
    sLobby = &(*this)[0].mLobby;
    RegisterCommand(u"T.End",
                    []
                    {
                        sLobby->ShutdownLobby();
                        return ConsolePrint(u"done");
                    });
    Talker host((*this)[0], u"secret"), guest((*this)[1], u"secret");
    EXPECT_EQ(Run(guest, u"T.End", 0.1f), u"[R Player 2] T.End|[R] done|");
    EXPECT_FALSE(sLobby->IsInitialised());
}
}
