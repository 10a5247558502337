#include "net/lobby/lobby_names.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "net/lobby/lobby.h"
#include "net/lobby/muting.h"
#include "net/server/ban_list.h"
#include "net/service/join_request.h"
#include "net/service/online_layer.h"
#include "play/disconnect_reason.h"
#include "play/server_mode.h"
#include "saves/boards/leaderboards.h"

namespace Kovra
{
static bool Answer(bool isTrue)
{
    return ConsolePrintLine(isTrue ? u"1" : u"0");
}

static bool CanInviteFriends()
{
    const Lobby &lobby = GetLobby();
    return lobby.GetMembers() && !lobby.IsRanked() &&
           (lobby.IsJoinInProgressAllowed() || lobby.GetState() == LobbyState::PreGame);
}

namespace
{
struct Question
{
    const char16_t *mName;
    bool (*mCommand)();
};

struct MemberQuestion
{
    const char16_t *mName;
    bool (*mCommand)(i32 index, bool noArgument);
};

/// Answers a question about the lobby.
template <auto kIsTrue>
bool AnswerQuestion()
{
    return Answer(kIsTrue());
}

/// Answers a question about a member. Prints nothing if there is no such member.
template <auto kIsTrue>
bool AnswerAboutMember(i32 index, bool noArgument)
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    const LobbyMember *member = members && !noArgument ? members->GetLobbyMember(u32(index)) : nullptr;
    return member && Answer(kIsTrue(*member));
}
}

static constexpr Question kQuestions[] = {
    {u"Network.Lobby.IsStartingGame", AnswerQuestion<[] { return IsStartingGame(GetLobby().GetState()); }>},
    {u"Network.Lobby.IsEndingGame", AnswerQuestion<[] { return IsEndingGame(GetLobby().GetState()); }>},
    {u"Network.Lobby.IsReturningToLobby",
     AnswerQuestion<[]
                    {
                        const Lobby &lobby = GetLobby();
                        return lobby.GetMembers() && !lobby.IsRanked() && lobby.GetError() == DisconnectReason::None;
                    }>},
    {u"Network.Lobby.IsCreating", AnswerQuestion<[] { return GetLobby().GetState() == LobbyState::Creating; }>},
    {u"Network.Lobby.IsJoining", AnswerQuestion<[] { return IsJoiningLobby(GetLobby().GetState()); }>},
    {u"Network.Lobby.IsPreGame", AnswerQuestion<[] { return GetLobby().GetState() == LobbyState::PreGame; }>},
    {u"Network.Lobby.IsSearchComplete",
     AnswerQuestion<[] { return GetLobby().GetSearchState() == SearchState::Complete; }>},
    {u"Network.Lobby.IsMigrating", AnswerQuestion<[] { return IsMigrating(GetLobby().GetState()); }>},
    {u"Network.Lobby.IsError", AnswerQuestion<[] { return GetLobby().GetError() != DisconnectReason::None; }>},
    {u"Network.Lobby.IsTerminating", AnswerQuestion<[] { return GetLobby().GetState() == LobbyState::Terminating; }>},
    {u"Network.Lobby.IsNull", AnswerQuestion<[] { return !GetLobby().GetMembers(); }>},
    {u"Network.Lobby.IsHost", AnswerQuestion<[] { return GetLobby().IsLobbyActive(); }>},
    {u"Network.Lobby.IsJoiningGameInProgress", AnswerQuestion<[] { return GetLobby().IsJoiningInProgress(); }>},
    {u"Network.Lobby.InvitedToGame", AnswerQuestion<[] { return GetLobby().IsInvited(); }>},
    {u"Network.Lobby.JoiningGameInProgress", AnswerQuestion<[] { return GetLobby().IsJoiningInProgress(); }>},
    {u"Network.Lobby.InvitePending", AnswerQuestion<[] { return GetJoinRequest().mIsPending; }>},
    {u"Network.Lobby.IsConnectedToDedServer", AnswerQuestion<[] { return GetLobby().IsConnectedToServer(); }>},
    {u"Network.Lobby.CanStartGame", AnswerQuestion<[] { return GetLobby().CanStartGame(); }>},
    {u"Network.Lobby.CanInviteFriends", AnswerQuestion<CanInviteFriends>},
};

static constexpr MemberQuestion kMemberQuestions[] = {
    {u"Network.Lobby.IsPlayerReady", AnswerAboutMember<[](const LobbyMember &member) { return member.mIsReady != 0; }>},
    {u"Network.Lobby.IsPlayerNotReady",
     AnswerAboutMember<[](const LobbyMember &member) { return member.mIsReady == 0; }>},
    {u"Network.Lobby.IsPlayerInGame",
     AnswerAboutMember<[](const LobbyMember &member) { return member.mIsInGame != 0; }>},
    {u"Network.Lobby.IsPlayerAFriend",
     AnswerAboutMember<[](const LobbyMember &member) { return IsFriend(member.mUser); }>},
    {u"Network.Lobby.IsPlayerMuted", AnswerAboutMember<[](const LobbyMember &member) { return member.mIsMuted; }>},
    {u"Network.Lobby.IsPlayerTalking",
     AnswerAboutMember<[](const LobbyMember &member) { return GetVoiceChat().IsPlayerTalking(member.mUser); }>},
    {u"Network.Lobby.IsPlayerHost",
     AnswerAboutMember<[](const LobbyMember &member) { return member.mLinkId == kHostLinkId; }>},
    {u"Network.Lobby.IsPlayerMicAttached",
     AnswerAboutMember<[](const LobbyMember &member) { return member.mHasMicrophone != 0; }>},
};

static bool ToggleReady()
{
    Lobby &lobby = GetLobby();
    if (lobby.GetState() == LobbyState::PreGame)
    {
        lobby.SetReady(!lobby.IsReady());
    }
    return true;
}

static bool PrintMemberName(i32 index, bool noArgument)
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    const LobbyMember *member = members && !noArgument ? members->GetLobbyMember(u32(index)) : nullptr;
    return member && ConsolePrintLine(member->mName);
}

static bool ToggleMuted(i32 index, bool noArgument)
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    LobbyMember *member = members && !noArgument ? members->GetLobbyMember(u32(index)) : nullptr;
    if (member)
    {
        SetMuted(*member, !member->mIsMuted);
    }
    return member != nullptr;
}

static bool AllowJoinInProgress(bool isAllowed, bool noArgument)
{
    if (noArgument)
    {
        return Answer(GetLobby().IsJoinInProgressAllowed());
    }
    GetLobby().SetAllowJoinInProgress(isAllowed);
    return true;
}

static bool UseRankedMatch(bool isRanked, bool noArgument)
{
    if (noArgument)
    {
        return Answer(GetLobby().UsesRankedMatch());
    }
    return GetLobby().SetUsesRankedMatch(isRanked);
}

/// Sets the password. It is never shown again, not even to the player. Servers set it before the lobby opens.
static bool SetPassword(const char16_t *text, bool noArgument)
{
    if (noArgument)
    {
        return ConsolePrintLine(GetLobby().HasPassword() ? u"A password is set" : u"No password is set");
    }
    return ConsolePrintLine(GetLobby().SetLobbyPassword(text) ? u"Password set"
                            : IsDedicatedServer()             ? u"You cannot set a password after hosting"
                                                              : u"You cannot set a password while connected to a game");
}

static bool ClearPassword()
{
    if (!GetLobby().HasPassword())
    {
        return ConsolePrintLine(u"no password to clear");
    }
    return ConsolePrintLine(GetLobby().SetLobbyPassword(u"")
                                ? u"password cleared"
                                : u"You cannot clear the password while connected to a game");
}

/// Prints a number that only the lobby changes.
template <auto kGet>
static bool PrintNumber()
{
    return ConsolePrint(u"%d", i32(kGet()));
}

static void RegisterNumbers()
{
    RegisterCommand(u"Network.Lobby.ErrorCode", PrintNumber<[] { return GetLobby().GetError(); }>);
    RegisterCommand(u"Network.Lobby.NumSearchResults",
                    PrintNumber<[] { return GetLobby().GetSearchResults().GetCount(); }>);
    RegisterCommand(u"Network.Lobby.NumTeams",
                    PrintNumber<[] { return GetLobby().GetMembers() ? GetLobby().GetMembers()->GetTeamCount() : 0; }>);
}

static void RegisterDeeds()
{
    RegisterCommand(u"Network.Lobby.ToggleReady", ToggleReady);
    RegisterCommand(u"Network.Lobby.RequestStartGame",
                    []
                    {
                        GetLobby().RequestStartGame();
                        return true;
                    });
    RegisterCommand(u"Network.Lobby.LeaveLobby",
                    []
                    {
                        GetLobby().LeaveLobby(DisconnectReason::ClientQuit);
                        return true;
                    });
    RegisterCommand(u"Network.Lobby.GetNumPlayers",
                    []
                    {
                        const LobbyMemberList *members = GetLobby().GetMembers();
                        return members && ConsolePrint(u"%u", members->GetCount());
                    });
    RegisterUnsignedCommand(u"Network.Lobby.GetPlayerName", PrintMemberName);
    RegisterUnsignedCommand(u"Network.Lobby.TogglePlayerMuted", ToggleMuted);
    RegisterBoolCommand(u"Network.Lobby.AllowJoinInProgress", AllowJoinInProgress);
    RegisterBoolCommand(u"Network.Lobby.UseRankedMatch", UseRankedMatch);
}

/// Lists the members if called without an index, as indices change when somebody leaves.
static bool BanMember(i32 index, bool noArgument)
{
    LobbyMemberList *members = GetLobby().IsLobbyActive() ? GetLobby().GetMembers() : nullptr;
    for (u32 i = 0; noArgument && members && i < members->GetCount(); ++i)
    {
        const LobbyMember &member = *members->GetLobbyMember(i);
        char address[kLongestAddressText];
        HostToText(GetLobby().GetMemberAddress(member), address);
        ConsolePrint(u"%u %s (%S)", i, member.mName, address);
    }
    if (noArgument)
    {
        return (members && members->GetCount() != 0) || ConsolePrintLine(u"No players");
    }
    LobbyMember *member = members ? members->GetLobbyMember(u32(index)) : nullptr;
    if (!member || member->mIsLocal)
    {
        ConsolePrint(u"No player has the number %d", index);
        return false;
    }
    ConsolePrint(u"%s is banned", member->mName);
    GetLobby().BanMember(*member);
    return true;
}

/// Lifts a ban by its index in the list that "Lobby.ListBans" prints.
static bool RemoveBanOf(i32 index, bool)
{
    const BanEntry *ban = GetBan(u32(index));
    if (!ban)
    {
        ConsolePrint(u"No ban has the number %d", index);
        return false;
    }
    ConsolePrint(u"%s is no longer banned", ban->mName);
    RemoveBan(ban->mUser);
    return true;
}

static bool ListBans()
{
    const BanEntry *ban;
    for (u32 i = 0; (ban = GetBan(i)); ++i)
    {
        ConsolePrint(u"%u %s", i, ban->mName);
    }
    return GetBan(0) || ConsolePrintLine(u"Nobody is banned");
}

void RegisterLobbyConsoleFunctions()
{
    {
        const ConsolePermissionScope scope(kConsoleRestrictedLine);
        for (const Question &question : kQuestions)
        {
            RegisterCommand(question.mName, question.mCommand);
        }
        for (const MemberQuestion &question : kMemberQuestions)
        {
            RegisterUnsignedCommand(question.mName, question.mCommand);
        }
        RegisterDeeds();
        RegisterNumbers();
    }
    const ConsolePermissionScope scope(kConsoleInputLine);
    RegisterRawTextCommand(u"Lobby.Password",
                           SetPassword,
                           IsDedicatedServer() ? "Set the password required to join this server"
                                               : "Set the password to use when connecting to servers")
        ->mSecret = true;
    RegisterCommand(u"Lobby.ClearPassword", ClearPassword, "Clear the password required for clients to connect");
    RegisterUnsignedCommand(u"Lobby.BanMember",
                            BanMember,
                            "Kicks and bans the player with this number. Without a number, lists all players");
    RegisterUnsignedCommand(u"Lobby.RemoveBan", RemoveBanOf, "Lifts the ban with this number in Lobby.ListBans")
        ->mNeedsArgument = true;
    RegisterCommand(u"Lobby.ListBans", ListBans, "Lists the players who are banned from lobbies on this computer");
}
}
