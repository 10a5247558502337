#include "frontend/match/scoreboard.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "entity/core/class_instance_table.h"
#include "frontend/hud/team_mates.h"
#include "frontend/online/team_lists.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/match/match.h"
#include "game/moves/player/player_object.h"
#include "game/moves/player/tagging.h"
#include "gui/core/open_pages.h"
#include "gui/draw2d/chat_display.h"
#include "gui/elements/row_content.h"
#include "net/game/network_game.h"
#include "net/lobby/lobby.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "render/core/view.h"
#include "render/models/model_instance.h"
#include "render/world/visibility.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace Kovra
{
static TeamList sBoards[kMatchTeams];
static i32 sTeams[64]; // by player id, as of the last frame

const TeamList &GetTeamList(u32 team)
{
    return sBoards[team];
}

bool IsBetter(const ScoreRow &row, const ScoreRow &other)
{
    const MemberScoreBlock &a = row.mScore, &b = other.mScore;
    return a.mScore != b.mScore               ? a.mScore > b.mScore
           : a.mKills != b.mKills             ? a.mKills > b.mKills
           : a.mDeaths != b.mDeaths           ? a.mDeaths < b.mDeaths
           : a.mLongestShot != b.mLongestShot ? a.mLongestShot > b.mLongestShot
                                              : row.mPlayer > other.mPlayer;
}

/// Tells everybody in the chat that the player has changed teams.
static void TellNewTeam(EntityId player, i32 team)
{
    const char16_t *format =
        FindText(HashName(Names::kMenuTexts), HashName(team == 0 ? "Match.NowRed" : "Match.NowBlue"));
    char16_t line[kMostChatLine];
    FormatWideString(line, std::size(line), format ? format : u"%s", GetPlayerName(player));
    AddSystemLine(line);
}

void ResetTeamNotices()
{
    std::fill(std::begin(sTeams), std::end(sTeams), kNoTeam);
}

void UpdateTeamLists()
{
    const bool hasTeams = HasTeamScores();
    i32 teamsBefore[std::size(sTeams)];
    std::copy(std::begin(sTeams), std::end(sTeams), teamsBefore);
    ResetTeamNotices(); // ids are reused: a new player must not inherit the team of one who has left
    for (u32 team = 0; team < kMatchTeams; ++team)
    {
        sBoards[team].mCount = 0;
        sBoards[team].mPoints = GetTeamScore(team);
    }
    for (const PlayerInfoClient *player : GetPlayerInfoClients())
    {
        const PlayerInfoRecord *record = FindPlayerRecord(player->GetId());
        const u32 team = record && hasTeams ? static_cast<u32>(record->mTeamSlot) : 0;
        if (!record || team >= kMatchTeams || sBoards[team].mCount == TeamList::kMostRows)
        {
            continue;
        }
        const u32 index = player->GetId() % std::size(sTeams);
        sTeams[index] = hasTeams ? record->mTeamSlot : kNoTeam;
        if (sTeams[index] != teamsBefore[index] && sTeams[index] != kNoTeam && teamsBefore[index] != kNoTeam)
        {
            TellNewTeam(player->GetId(), sTeams[index]);
        }
        ScoreRow &row = sBoards[team].mRows[sBoards[team].mCount++];
        row.mPlayer = player->GetId();
        row.mScore = record->mScore;
        FormatWideString(row.mName, std::size(row.mName), u"%s", GetPlayerName(row.mPlayer));
    }
    for (TeamList &board : sBoards)
    {
        std::sort(board.mRows, board.mRows + board.mCount, IsBetter);
    }
}

const ScoreRow *FindBestPlayer()
{
    const ScoreRow *best = nullptr;
    for (const TeamList &board : sBoards)
    {
        const bool hasBetter = board.mCount != 0 && (!best || IsBetter(board.mRows[0], *best));
        best = hasBetter ? board.mRows : best;
    }
    return best && (best->mScore.mScore > 0 || best->mScore.mKills > 0) ? best : nullptr;
}

i32 GetBoardWinner()
{
    if (!HasTeamScores())
    {
        return kNoTeam;
    }
    if (IsLevelComplete() && GetLevelResult().mOutcome == static_cast<u32>(GameOutcome::TooFewPlayers))
    {
        return GetPlayerTeam(GetLocalPlayerEntityId()); // everybody else has left
    }
    const i32 first = sBoards[0].mPoints, second = sBoards[1].mPoints;
    return first == second ? kNoTeam : second > first;
}

bool IsLocalNotBehind()
{
    const EntityId player = GetLocalPlayerEntityId();
    if (HasTeamScores())
    {
        const i32 winner = GetBoardWinner(), own = GetPlayerTeam(player);
        return own != kNoTeam && (winner == own || winner == kNoTeam);
    }
    const TeamList &all = sBoards[0];
    const ScoreRow *end = all.mRows + all.mCount;
    const ScoreRow *own = std::find_if(all.mRows, end, [=](const ScoreRow &row) { return row.mPlayer == player; });
    return own != end && own->mScore.mScore == all.mRows[0].mScore.mScore;
}

// Console commands for the pages

static EntityId FindLongestShot()
{
    u32 longest = 0;
    EntityId player = kNoEntity;
    for (const TeamList &board : sBoards)
    {
        for (u32 i = 0; i < board.mCount; ++i)
        {
            const ScoreRow &row = board.mRows[i];
            player = row.mScore.mLongestShot > longest ? row.mPlayer : player;
            longest = std::max(longest, row.mScore.mLongestShot);
        }
    }
    return player;
}

static const ActorClient *FindCharacterOf(const ScoreRow &row)
{
    const PlayerInfoClient *player = GetPlayerInfoClients().FindClassInstance(row.mPlayer);
    return player ? FindActorClient(player->mState.mCharacter) : nullptr;
}

static bool IsDead(const ScoreRow &row)
{
    const ActorClient *character = FindCharacterOf(row);
    return !character || !character->IsAlive();
}

static bool IsLocal(const ScoreRow &row)
{
    return row.mPlayer == GetLocalPlayerEntityId();
}

/// Returns whether the name over a friend's head is in the picture, no farther from its middle than `part` of the way
/// to the side.
static bool IsNameSeen(const ScoreRow &row, f32 part)
{
    const ActorClient *character = FindCharacterOf(row), *own = FindLocalPlayerActor();
    if (!character || !own || character == own || !character->IsAlive() || !IsTeamGameType(gGameSettings.mMode) ||
        character->GetActorTeam() != own->GetActorTeam())
    {
        return false;
    }
    constexpr f32 kRadius = 0.25f; // metres
    const RenderView &view = GetCurrentView();
    const Vector3 name = FindTagAnchor(*character);
    const Vector3 place = ToLocal(view.mOrientation, name - view.mPosition);
    return IsSphereInView(name, kRadius) && std::fabs(place.x * view.mHorizontal.mScale) < part * place.z;
}

static bool PrintNumber(i64 number)
{
    return ConsolePrint(u"%d", static_cast<i32>(number));
}

static bool PrintCounter(const ScoreRow &row, ModeCounter counter)
{
    return PrintNumber(row.mScore.mOfModes[static_cast<u32>(counter)]);
}

static bool PrintLatency(const ScoreRow &row)
{
    const i32 ping = GetPlayerPing(row.mPlayer);
    return PrintNumber(ping >= 0 ? ping : IsLocal(row) ? 0 : 999);
}

namespace
{
struct RowFunction
{
    const char *mName;
    const char *mHelp; // with %d for the team
    bool (*mPrint)(const ScoreRow &row);
};

constexpr RowFunction kRowFunctions[] = {
    {"GetPlayerName",
     "List player name in team%d of current game",
     [](const ScoreRow &row) { return ConsolePrintLine(row.mName); }},
    {"GetPlayerScore",
     "List player score in team%d of current game",
     [](const ScoreRow &row) { return PrintNumber(row.mScore.mScore); }},
    {"GetPlayerKills",
     "List player kills in team%d of current game",
     [](const ScoreRow &row) { return PrintNumber(row.mScore.mKills); }},
    {"GetPlayerDeaths",
     "List player deaths in team%d of current game",
     [](const ScoreRow &row) { return PrintNumber(row.mScore.mDeaths); }},
    {"GetPlayerTagsCollected",
     "List player tags collected in team%d of current game",
     [](const ScoreRow &row) { return PrintCounter(row, ModeCounter::TagsCollected); }},
    {"GetPlayerTagsLost",
     "List player tags lost in team%d of current game",
     [](const ScoreRow &row) { return PrintCounter(row, ModeCounter::TagsLost); }},
    {"GetPlayerTagAssists",
     "List player tag assist kills in team%d of current game",
     [](const ScoreRow &row) { return PrintCounter(row, ModeCounter::TagAssists); }},
    {"GetPlayerLatency", "List player latency%d of current game", PrintLatency},
    {"IsPlayerLongestShot",
     "Return true if players longest shot in team%d is the greatest of all players, regardless of teams.",
     [](const ScoreRow &row) { return PrintNumber(row.mPlayer == FindLongestShot()); }},
    {"GetPlayerLongestShot",
     "List player longest shot in team%d of current game",
     [](const ScoreRow &row) { return ConsolePrint(u"%'.1f", static_cast<f32>(row.mScore.mLongestShot) * 0.1f); }},
    {"IsPlayerMarkerInScreen",
     "List if player is in local players view on team %d of current game",
     [](const ScoreRow &row) { return PrintNumber(IsNameSeen(row, 1)); }},
    {"IsLocalPlayerLookingAtPlayer",
     "List if local player is in looking at the player on team %d of current game",
     [](const ScoreRow &row) { return PrintNumber(IsNameSeen(row, 0.4f)); }},
    {"IsPlayerDead",
     "Is the player dead %d of current game",
     [](const ScoreRow &row) { return PrintNumber(IsDead(row)); }},
    {"IsLocalPlayer",
     "Is the player local %d of current game",
     [](const ScoreRow &row) { return PrintNumber(IsLocal(row)); }},
    {"IsDefault",
     "Is the player neither dead or local %d of current game",
     [](const ScoreRow &row) { return PrintNumber(!IsLocal(row) && !IsDead(row)); }},
    {"ScoreboardTemplateLookup",
     "Template look up for local team %d of current game",
     [](const ScoreRow &row) { return PrintNumber(IsLocal(row) ? 2 : IsDead(row)); }},
};
}

/// Returns false behind the last row, which ends the list.
template <u32 Team, size_t Function>
static bool PrintOfRow(i32 row, bool)
{
    const TeamList &board = sBoards[Team];
    return static_cast<u32>(row) < board.mCount && kRowFunctions[Function].mPrint(board.mRows[row]);
}

template <u32 Team>
static bool PrintTeamSize(i32 row, bool)
{
    return row == 0 && PrintNumber(sBoards[Team].mCount);
}

template <u32 Team>
static bool PrintTeamPoints(i32 row, bool)
{
    return row == 0 && PrintNumber(sBoards[Team].mPoints);
}

/// Shows the face of the character as he is dressed now, or no picture if he is null.
static bool ShowFaceOf(const ActorClient *character)
{
    constexpr NameHash kNobody = HashName("Nobody"); // no picture has that name
    const ModelResource *model = character && character->GetModel() ? character->GetModel()->GetPart(0) : nullptr;
    return ApplyImageSourceToTarget({.mTile = model ? model->mId : kNobody});
}

/// Shows the face of the first player who isn't this machine's.
static bool ShowOtherFace()
{
    const ActorClient *other = nullptr;
    for (const PlayerInfoClient *player : GetPlayerInfoClients())
    {
        const bool isOther = !other && player->GetId() != GetLocalPlayerEntityId();
        other = isOther ? FindActorClient(player->mState.mCharacter) : other;
    }
    return ShowFaceOf(other);
}

template <u32 Team>
static bool ShowFace(i32 row, bool)
{
    const TeamList &board = sBoards[Team];
    return ShowFaceOf(static_cast<u32>(row) < board.mCount ? FindCharacterOf(board.mRows[row]) : nullptr);
}

template <u32 Team>
static bool ShowSign(i32 row, bool)
{
    const TeamList &board = sBoards[Team];
    const LobbyMemberList *members = GetLobby().GetMembers();
    const bool isThere = members && static_cast<u32>(row) < board.mCount;
    return ShowSignOf(isThere ? members->FindLobbyMemberById(board.mRows[row].mPlayer) : nullptr);
}

template <u32 Team>
static bool PrintIsOwnTeam()
{
    return PrintNumber(GetPlayerTeam(GetLocalPlayerEntityId()) == i32(Team));
}

template <u32 Team, size_t... Functions>
static void RegisterTeam(std::index_sequence<Functions...>)
{
    char16_t name[64];
    const auto makeName = [&name](const char *ending) -> const char16_t *
    {
        FormatWideString(name, std::size(name), u"Dravik2.MP.Team%d.%S", Team + 1, ending);
        return name;
    };
    const auto registerRows = [&](const char *ending, bool (*function)(i32, bool), const char *help)
    {
        char text[128];
        FormatString(text, sizeof(text), help, Team);
        RegisterUnsignedCommand(makeName(ending), function, text)->mNeedsArgument = true;
    };
    registerRows("GetTeamSize", PrintTeamSize<Team>, "List team%d size.");
    registerRows("GetTeamPoints", PrintTeamPoints<Team>, "List team points%d size.");
    registerRows("PopulatePlayerIcon", ShowFace<Team>, "Populate players icon in team%d of current game");
    registerRows("ShowSign", ShowSign<Team>, "Show who is muted, speaks or hosts in team%d of current game");
    (registerRows(kRowFunctions[Functions].mName, PrintOfRow<Team, Functions>, kRowFunctions[Functions].mHelp), ...);
    RegisterCommand(makeName("IsLocalPlayerTeam"),
                    PrintIsOwnTeam<Team>,
                    Team == 0 ? "Return true if team0 is local players team."
                              : "Return true if team1 is local players team.");
}

void RegisterScoreboards()
{
    for (TeamList &board : sBoards)
    {
        board = {};
    }
    RegisterCommand(u"Dravik2.Multiplayer.IsScoreboardOpen",
                    [] { return PrintNumber(IsMenuPageListedOpen(kScoreboardPage)); });
    RegisterCommand(u"Frontend.MP.LocalPlayerImage", [] { return ShowFaceOf(FindLocalPlayerActor()); });
    RegisterCommand(u"Frontend.MP.RemotePlayerImage", ShowOtherFace);
    ResetTeamNotices();
    RegisterTeam<0>(std::make_index_sequence<std::size(kRowFunctions)>());
    RegisterTeam<1>(std::make_index_sequence<std::size(kRowFunctions)>());
}
}
