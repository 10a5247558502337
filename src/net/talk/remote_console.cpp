#include "net/talk/remote_console.h"

#include "core/console/lines.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/console/remote_requests.h"
#include "core/console/run.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "core/time/rate_limit.h"
#include "net/lobby/lobby.h"
#include "net/lobby/lobby_messages.h"
#include "platform/system/password_proof.h"
#include "platform/system/secure_random.h"

#include <cstring>
#include <iterator>

namespace Kovra
{
static constexpr f32 kAnswerTime = 2;                       // seconds
static constexpr u32 kLongestOutput = kConsoleLineSize - 5; // it is printed behind "[R] "

namespace
{
struct ChallengeMessage
{
    u32 mChallenge;
    u8 mLock[PasswordLock::kSize];
};

/// What a proof is for. It holds for no other host or command.
struct CommandRequest
{
    u64 mHost;
    u64 mChallenge;
    char16_t mText[kConsoleLineSize] = {};
};

struct CommandMessage
{
    PasswordProof mProof;
    char16_t mText[kConsoleLineSize];
};

/// A command from a player who has proven that he knows the password.
struct AcceptedCommand
{
    u32 mRequester = 0;
    char16_t mText[kConsoleLineSize] = {};
};

char16_t sPassword[16];
RateLimit sWrongGuesses(2000); // by address, as a program could try thousands of passwords, each with another key
f32 sRequestTime;              // when the awaited command was requested
NodeList<AcceptedCommand> sAccepted;

// Set while a command runs
Lobby *sLobby;
u32 sRequester;
}

/// True if a request of that time has expired, or if the clock was reset since then.
static bool IsOld(f32 time)
{
    return gFrameTimer.mUnscaledTime - time > kAnswerTime || gFrameTimer.mUnscaledTime < time;
}

static Span<const u8> GetPasswordBytes()
{
    return {reinterpret_cast<const u8 *>(sPassword), GetWideTextLength(sPassword) * u32(sizeof(char16_t))};
}

/// Returns the host's lock. Making one takes time, so each password has only one.
static const PasswordLock &GetLock()
{
    static PasswordLock sLock;
    static char16_t sLocked[std::size(sPassword)];
    if (memcmp(sLocked, sPassword, sizeof sLocked) != 0)
    {
        memcpy(sLocked, sPassword, sizeof sLocked);
        sLock = MakePasswordLock(GetPasswordBytes());
    }
    return sLock;
}

/// Returns false if the text isn't terminated, or is longer than a console line.
static bool ReadText(Span<const u8> data, char16_t (&outText)[kConsoleLineSize])
{
    if (data.mCount < sizeof(char16_t) || data.mCount % sizeof(char16_t) != 0 || data.mCount > sizeof outText)
    {
        return false;
    }
    memcpy(outText, data.mData, data.mCount);
    return outText[data.mCount / sizeof(char16_t) - 1] == 0;
}

// Host

static void SendOutput(Lobby &lobby, u32 requester, const char16_t *text)
{
    const LobbyMember *member =
        lobby.IsLobbyActive() ? lobby.GetMembers()->FindLobbyMemberByLinkId(requester) : nullptr;
    do
    {
        char16_t part[kLongestOutput + 1];
        const u32 length = CopyWideStringBounded(part, text, std::size(part));
        if (member)
        {
            lobby.SendToMember(*member,
                               LobbyMessage::CommandOutput,
                               {reinterpret_cast<const u8 *>(part), u32((length + 1) * sizeof(char16_t))});
        }
        ConsolePrint(u"[R] %s", part);
        text += length;
    } while (*text != 0);
}

static bool SendLineOfCommand(const char16_t *line)
{
    SendOutput(*sLobby, sRequester, line);
    return true;
}

static RemoteConsoleRequest *FindRequest(u32 requester)
{
    for (auto &node : GetRemoteConsole().mRequests)
    {
        if (node.mValue.mRequester == requester)
        {
            return &node.mValue;
        }
    }
    return nullptr;
}

static void Deny(Lobby &lobby, const LobbyMember &member)
{
    sWrongGuesses.Count(lobby.GetMemberAddress(member).mIPv4, gFrameTimer.mMilliseconds);
    SendOutput(lobby, member.mLinkId, u"Rcon access denied.");
}

static void IssueChallenge(Lobby &lobby, const LobbyMember &member)
{
    const u32 requester = member.mLinkId;
    if (!sWrongGuesses.IsFree(lobby.GetMemberAddress(member).mIPv4, gFrameTimer.mMilliseconds))
    {
        return;
    }
    if (sPassword[0] == 0)
    {
        Deny(lobby, member);
        return;
    }
    RemoteConsoleRequest *request = FindRequest(requester);
    if (!request)
    {
        auto *node = GetRemoteConsole().mRequests.ListPushBack({.mRequester = requester});
        request = node ? &node->mValue : nullptr;
    }
    if (request)
    {
        request->mChallenge = MakeSecureRandom<u32>();
        request->mTime = gFrameTimer.mUnscaledTime;
        ChallengeMessage message = {.mChallenge = request->mChallenge};
        memcpy(message.mLock, GetLock().mPoint, sizeof message.mLock);
        lobby.SendToMember(member, LobbyMessage::CommandChallenge, GetMessageBytes(message));
    }
}

static void CheckCommand(Lobby &lobby, const LobbyMember &member, Span<const u8> data)
{
    const RemoteConsoleRequest *found = FindRequest(member.mLinkId);
    AcceptedCommand command = {.mRequester = member.mLinkId};
    CommandMessage message;
    if (!found || !ReadLobbyMessage(data, message))
    {
        return;
    }
    const RemoteConsoleRequest asked = *found;
    GetRemoteConsole().mRequests.RemoveListEntry(asked);
    CommandRequest request = {.mHost = lobby.GetHostUser(), .mChallenge = asked.mChallenge};
    memcpy(request.mText, message.mText, sizeof request.mText);
    if (!ReadText(GetMessageBytes(message.mText), command.mText) || sPassword[0] == 0 || IsOld(asked.mTime) ||
        !CheckPassword(GetLock(), GetMessageBytes(request), message.mProof))
    {
        ConsolePrint(u"%s has tried a wrong Rcon password", member.mName);
        Deny(lobby, member);
        return;
    }
    sAccepted.ListPushBack(command);
}

/// Must not run while the links deliver their messages, as a command may end the lobby or the program.
static void RunAcceptedCommands(Lobby &lobby)
{
    while (!sAccepted.IsEmpty())
    {
        const AcceptedCommand command = sAccepted.GetHead()->mValue;
        sAccepted.RemoveListNode(sAccepted.GetHead());
        const LobbyMember *member =
            lobby.IsLobbyActive() ? lobby.GetMembers()->FindLobbyMemberByLinkId(command.mRequester) : nullptr;
        if (member)
        {
            ConsolePrint(u"[R %s] %s", member->mName, ShownLine(command.mText).mText);
            sLobby = &lobby;
            sRequester = command.mRequester;
            RunConsoleLine(command.mText, nullptr, SendLineOfCommand);
        }
    }
}

// Requesting player

static void AnswerChallenge(Lobby &lobby, const ChallengeMessage &challenge)
{
    char16_t *command = GetRemoteConsole().mAwaitedCommand;
    if (command[0] == 0)
    {
        return;
    }
    CommandRequest request = {.mHost = lobby.GetHostUser(), .mChallenge = challenge.mChallenge};
    CopyWideStringBounded(request.mText, command, std::size(request.mText));
    CommandMessage message;
    memcpy(message.mText, request.mText, sizeof message.mText);
    if (ProvePassword(GetPasswordBytes(), challenge.mLock, GetMessageBytes(request), message.mProof))
    {
        lobby.SendLobbyMessage(LobbyMessage::Command, GetMessageBytes(message));
    }
    command[0] = 0;
}

bool SendRemoteCommand(Lobby &lobby, const char16_t *command)
{
    const LobbyState state = lobby.GetState();
    const bool isInGame = state == LobbyState::PreGame ||
                          (state >= LobbyState::MigratingAfterLoss && state <= LobbyState::ReturningToLobby);
    char16_t *awaited = GetRemoteConsole().mAwaitedCommand;
    const char16_t *problem = !isInGame || lobby.IsLobbyActive() ? u"This command can only be used from a client."
                              : sPassword[0] == 0                ? u"Need to set Rcon.Password first."
                              : awaited[0] != 0                  ? u"Still executing previous command."
                                                                 : nullptr;
    if (problem)
    {
        ConsolePrintLine(problem);
        return false;
    }
    CopyWideStringBounded(awaited, command, kConsoleLineSize);
    sRequestTime = gFrameTimer.mUnscaledTime;
    lobby.SendLobbyMessage(LobbyMessage::CommandWanted, {});
    return true;
}

// Both sides

void HandleRemoteConsoleMessage(Lobby &lobby, LobbyMessage type, Span<const u8> data, const LobbyMember *sender)
{
    ChallengeMessage challenge;
    char16_t text[kConsoleLineSize];
    if (sender && type == LobbyMessage::CommandWanted)
    {
        IssueChallenge(lobby, *sender);
    }
    else if (sender && type == LobbyMessage::Command)
    {
        CheckCommand(lobby, *sender, data);
    }
    else if (!sender && type == LobbyMessage::CommandChallenge && ReadLobbyMessage(data, challenge))
    {
        AnswerChallenge(lobby, challenge);
    }
    else if (!sender && type == LobbyMessage::CommandOutput && ReadText(data, text))
    {
        ConsolePrint(u"[R] %s", text);
        GetRemoteConsole().mAwaitedCommand[0] = 0;
    }
}

void UpdateRemoteConsole(Lobby &lobby)
{
    RemoteConsole &console = GetRemoteConsole();
    if (console.mAwaitedCommand[0] != 0 && IsOld(sRequestTime))
    {
        ConsolePrintLine(u"Remote command execution timed out.");
        console.mAwaitedCommand[0] = 0;
    }
    for (auto &node : console.mRequests)
    {
        if (IsOld(node.mValue.mTime))
        {
            console.mRequests.RemoveListNode(&node);
        }
    }
    RunAcceptedCommands(lobby);
}

static bool RunRcon(const char16_t *command, bool)
{
    return SendRemoteCommand(GetLobby(), command);
}

void RegisterRemoteConsole()
{
    const ConsolePermissionScope scope(kConsoleInputLine);
    RegisterRawTextCommand(
        u"Rcon",
        RunRcon,
        "Executes the command on the server, provided you have set the\nRcon.Password variable first.")
        ->mNeedsArgument = true;
    RegisterStringVariable(u"Rcon.Password", sPassword, std::size(sPassword))->mSecret = true;
}
}
