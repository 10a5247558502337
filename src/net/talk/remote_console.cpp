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
#include "platform/system/secure_random.h"
#include "resources/files/digest.h"

#include <cstring>
#include <iterator>

namespace Kovra
{
static constexpr f32 kAnswerTime = 2;                       // seconds
static constexpr u32 kLongestOutput = kConsoleLineSize - 5; // it is printed behind "[R] "

namespace
{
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

static void MakeProof(u32 challenge, const char16_t *command, u8 (&outDigest)[kDigestSize])
{
    char16_t text[RemoteConsole::kLongestCommand + 1];
    const u32 length = FormatWideString(text, std::size(text), u"%i%s%s", i32(challenge), sPassword, command);
    Md5Context context;
    Md5Init(context);
    Md5Update(context, text, length * u32(sizeof(char16_t)));
    Md5Final(context, outDigest);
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
        lobby.SendToMember(member, LobbyMessage::CommandChallenge, GetMessageBytes(request->mChallenge));
    }
}

static void CheckCommand(Lobby &lobby, const LobbyMember &member, Span<const u8> data)
{
    const RemoteConsoleRequest *found = FindRequest(member.mLinkId);
    AcceptedCommand command = {.mRequester = member.mLinkId};
    if (!found || data.mCount <= kDigestSize)
    {
        return;
    }
    const RemoteConsoleRequest request = *found;
    GetRemoteConsole().mRequests.RemoveListEntry(request);
    u8 proof[kDigestSize];
    const bool isText = ReadText({data.mData + kDigestSize, data.mCount - kDigestSize}, command.mText);
    MakeProof(request.mChallenge, command.mText, proof);
    if (!isText || sPassword[0] == 0 || IsOld(request.mTime) || memcmp(proof, data.mData, sizeof proof) != 0)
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

static void AnswerChallenge(Lobby &lobby, u32 challenge)
{
    char16_t *command = GetRemoteConsole().mAwaitedCommand;
    if (command[0] == 0)
    {
        return;
    }
    u8 message[kDigestSize + kConsoleLineSize * sizeof(char16_t)];
    u8 proof[kDigestSize];
    MakeProof(challenge, command, proof);
    const u32 textSize = (GetWideTextLength(command) + 1) * u32(sizeof(char16_t));
    memcpy(message, proof, sizeof proof);
    memcpy(message + sizeof proof, command, textSize);
    lobby.SendLobbyMessage(LobbyMessage::Command, {message, u32(sizeof proof) + textSize});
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
    u32 challenge;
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
