#include "frontend/online/team_lists.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "frontend/match/page_names.h"
#include "frontend/online/page_commands.h"
#include "gui/elements/row_content.h"
#include "net/lobby/lobby.h"
#include "net/lobby/muting.h"
#include "net/service/online_layer.h"
#include "saves/boards/leaderboards.h"

#include <iterator>
#include <utility>

namespace Kovra
{
LobbyMember *FindTeamMember(u32 team, u32 place)
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    const Span<LobbyMember *const> all =
        members && team < members->GetTeamCount() ? members->GetTeam(team) : Span<LobbyMember *const>{};
    return place < all.mCount ? all[place] : nullptr;
}

const char16_t *GetTeamName(u32 team)
{
    char key[16];
    FormatString(key, sizeof key, "Team.%u", team + 1);
    return GetMenuText(key);
}

/// Returns this machine's player's own choice at once, without waiting for the host.
bool IsMemberReady(const LobbyMember &member)
{
    return member.mIsLocal ? GetLobby().IsReady() : member.mIsReady != 0;
}

bool IsInGame(const LobbyMember &member)
{
    return member.mIsInGame != 0;
}

bool IsMuted(const LobbyMember &member)
{
    return member.mIsMuted;
}

bool IsTalking(const LobbyMember &member)
{
    return IsSteamRunning() && GetVoiceChat().IsPlayerTalking(member.mUser);
}

bool HasMicrophone(const LobbyMember &member)
{
    return member.mHasMicrophone != 0;
}

bool IsMemberFriend(const LobbyMember &member)
{
    return IsFriend(member.mUser);
}

static bool IsNotReady(const LobbyMember &member)
{
    return !IsMemberReady(member);
}

static bool IsHost(const LobbyMember &member)
{
    return GetLobby().GetMembers()->GetHostMember() == &member;
}

bool ShowSignOf(const LobbyMember *member)
{
    const char *tile = !member              ? "none" // no picture has that name
                       : IsMuted(*member)   ? MatchNames::kMutedTile
                       : IsTalking(*member) ? MatchNames::kSpeaksTile
                       : IsHost(*member)    ? MatchNames::kHostTile
                                            : "none";
    return ApplyImageSourceToTarget({.mTile = HashName(tile)});
}

// Commands that take a member's index in his team.

template <u32 kTeam, bool (*kPrint)(const LobbyMember &)>
static bool ForMember(i32 place, bool noArgument)
{
    if (noArgument)
    {
        return false;
    }
    const LobbyMember *member = place < 0 ? nullptr : FindTeamMember(kTeam, static_cast<u32>(place));
    return member && kPrint(*member);
}

template <bool (*kAsk)(const LobbyMember &)>
static bool Print(const LobbyMember &member)
{
    return PrintAnswer(kAsk(member));
}

static bool PrintName(const LobbyMember &member)
{
    return ConsolePrintLine(member.mName);
}

static bool PrintPing(const LobbyMember &member)
{
    return member.mPing > 0 ? ConsolePrint(u"%d ms", static_cast<i32>(member.mPing)) : ConsolePrintLine(u"");
}

static bool ShowSign(const LobbyMember &member)
{
    return ShowSignOf(&member);
}

static bool ToggleMute(const LobbyMember &member)
{
    SetMuted(*GetLobby().GetMembers()->FindLobbyMemberByUser(member.mUser), !member.mIsMuted);
    return true;
}

template <u32 kTeam>
static bool PrintTeamName(i32 row, bool noArgument)
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    return noArgument ||
           (row == 0 && members && kTeam < members->GetTeamCount() && ConsolePrintLine(GetTeamName(kTeam)));
}

using RowFunction = bool (*)(i32, bool);

static void Register(const char16_t *format, u32 number, RowFunction function, const char *help = nullptr)
{
    char16_t name[64];
    FormatWideString(name, std::size(name), format, number);
    RegisterUnsignedCommand(name, function, help);
}

template <u32 kTeam>
static void RegisterTeam()
{
    constexpr u32 kFromOne = kTeam + 1;
    Register(u"Frontend.Lobby.Team%u.GetTeamName", kFromOne, PrintTeamName<kTeam>);
    Register(u"Frontend.Lobby.Team%u.GetPlayerName",
             kFromOne,
             ForMember<kTeam, PrintName>,
             "Populate listbox with players name.");
    Register(u"Frontend.Lobby.Team%u.GetPlayerLatency",
             kFromOne,
             ForMember<kTeam, PrintPing>,
             "Populate listbox with players latency.");
    Register(
        u"Frontend.Lobby.Team%u.IsPlayerHost", kFromOne, ForMember<kTeam, Print<IsHost>>, "Return if player is host.");
    Register(u"Frontend.Lobby.Team%u.IsPlayerReady",
             kFromOne,
             ForMember<kTeam, Print<IsMemberReady>>,
             "Return if player is ready.");
    Register(u"Frontend.Lobby.Team%u.ShowSign", kFromOne, ForMember<kTeam, ShowSign>);

    Register(u"Network.Lobby.GetTeamName%u", kTeam, PrintTeamName<kTeam>);
    Register(u"Network.Lobby.GetPlayerNameTeam%u", kTeam, ForMember<kTeam, PrintName>);
    Register(u"Network.Lobby.IsPlayerReadyTeam%u", kTeam, ForMember<kTeam, Print<IsMemberReady>>);
    Register(u"Network.Lobby.IsPlayerNotReadyTeam%u", kTeam, ForMember<kTeam, Print<IsNotReady>>);
    Register(u"Network.Lobby.IsPlayerInGameTeam%u", kTeam, ForMember<kTeam, Print<IsInGame>>);
    Register(u"Network.Lobby.IsPlayerAFriendTeam%u", kTeam, ForMember<kTeam, Print<IsMemberFriend>>);
    Register(u"Network.Lobby.IsPlayerTalkingTeam%u", kTeam, ForMember<kTeam, Print<IsTalking>>);
    Register(u"Network.Lobby.IsPlayerMutedTeam%u", kTeam, ForMember<kTeam, Print<IsMuted>>);
    Register(u"Network.Lobby.IsMicAttachedTeam%u", kTeam, ForMember<kTeam, Print<HasMicrophone>>);
    Register(u"Network.Lobby.DoPlayerListActionTeam%u", kTeam, ForMember<kTeam, ToggleMute>);
}

template <u32... kTeams>
static void RegisterTeams(std::integer_sequence<u32, kTeams...>)
{
    (RegisterTeam<kTeams>(), ...);
}

// All players in one list, in the order in which they joined.

static bool ShowSignOfMember(i32 index, bool noArgument)
{
    const LobbyMemberList *members = noArgument ? nullptr : GetLobby().GetMembers();
    const LobbyMember *member = members ? members->GetLobbyMember(static_cast<u32>(index)) : nullptr;
    return ShowSignOf(member) && member;
}

static bool PrintTeamOfMember(i32 index, bool noArgument)
{
    const LobbyMemberList *members = noArgument ? nullptr : GetLobby().GetMembers();
    const LobbyMember *member = members ? members->GetLobbyMember(static_cast<u32>(index)) : nullptr;
    const bool hasTeam = member && members->GetTeamCount() > 1 && member->mTeam < members->GetTeamCount();
    return member && ConsolePrintLine(hasTeam ? GetTeamName(member->mTeam) : u"");
}

void RegisterTeamLists()
{
    RegisterUnsignedCommand(u"Frontend.Players.ShowSign", ShowSignOfMember);
    RegisterUnsignedCommand(u"Frontend.Players.Pop.Team", PrintTeamOfMember);
    RegisterTeams(std::make_integer_sequence<u32, kMostLobbyTeams>());
}
}
