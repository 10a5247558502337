#include "frontend/online/lobby_pages.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "frontend/online/lobby_boxes.h"
#include "frontend/online/map_rotation.h"
#include "frontend/online/network_menus.h"
#include "frontend/online/page_commands.h"
#include "frontend/online/quick_match.h"
#include "frontend/online/server_settings.h"
#include "frontend/online/team_lists.h"
#include "frontend/screens/confirm_box.h"
#include "frontend/screens/menu_camera.h"
#include "frontend/screens/result_pages.h"
#include "game/moves/player/player_console.h"
#include "gui/core/message_box.h"
#include "gui/core/message_box_page.h"
#include "gui/core/open_pages.h"
#include "gui/core/page_registry.h"
#include "net/game/lobby_game.h"
#include "net/lobby/lobby.h"
#include "net/lobby/muting.h"
#include "play/game_settings.h"
#include "resources/data_names.h"
#include "resources/levels/level_catalogue.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace Kovra
{
static i32 sSelectedRow; // in the list of players
// Whether players may join the running game, and whether the player has just changed that.
static bool sMayJoinLate = true; // console variable
static bool sIsJoinChoiceNew;
static bool sWasInLobby;    // in the previous frame
static f32 sMatchStart;     // console variable: on the game clock, in seconds; 0 if no game is about to start
static NameHash sWonLevel;  // mission that the lobby has just won
static NameHash sNextLevel; // mission after it; 0: none, or already selected
static i32 sCharacters[4];  // characters of the first members, as console variables
static bool sIsCharacterNew;

static constexpr const char *kLobbyPages[] = {Names::kLobbyPage, Names::kTeamLobbyPage};

static GameMode GetLobbyMode(const LobbyMemberList &members)
{
    return static_cast<GameMode>(std::min(members.mBlock.mSettings.mGameMode, static_cast<u32>(GameMode::Unknown)));
}

// Changing pages

u32 GetLobbyPageId()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    const u32 teams = members ? members->GetTeamCount() : 0;
    return teams >= 1 && teams <= std::size(kLobbyPages) ? HashName(kLobbyPages[teams - 1]) : 0;
}

/// Replaces the page that the player sees, whatever he is doing there.
static void ReplacePage(u32 id, u32 backTarget)
{
    const u32 current = GetCurrentMenuPageName();
    u32 before = current == kMessageBoxPage ? GetPageBelowMessageBox() : current;
    before = IsMenuPageListedOpen(before) ? before : 0;          // it may have closed below a message box
    before = before == id && IsMenuPageClosing(id) ? 0 : before; // a closing page opens again
    MenuPage *page = FindMenuPage(id);
    if (!page || before == id || !OpenMenuPage(id))
    {
        return;
    }
    if (const MenuPage *left = FindMenuPage(before))
    {
        SetBackLink(*page, *left, true);
        CloseMenuPage(before);
    }
    SetPageBackTarget(id, backTarget);
    if (current == kMessageBoxPage)
    {
        SetPageBelowMessageBox(id);
    }
}

/// Applies a choice that the player made before he opened the lobby.
static void FollowJoinChoice()
{
    Lobby &lobby = GetLobby();
    const bool isInLobby = lobby.GetMembers() != nullptr;
    if (sIsJoinChoiceNew && lobby.IsLobbyActive())
    {
        lobby.SetAllowJoinInProgress(sMayJoinLate);
    }
    sIsJoinChoiceNew &= !isInLobby;
    if (!sIsJoinChoiceNew)
    {
        sMayJoinLate = !isInLobby || lobby.IsJoinInProgressAllowed();
    }
}

/// Selects the next mission if the old host left after a victory, before he could do so.
static void GoOnToNextMission()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    if (!members || members->mBlock.mSettings.mLevel != sWonLevel)
    {
        sNextLevel = 0;
    }
    else if (sNextLevel != 0 && members->mIsHosting && !IsMigrating(GetLobby().GetState()))
    {
        HostSettings settings = gGameSettings;
        settings.mLevel = std::exchange(sNextLevel, 0);
        ChangeHostedGame(settings);
    }
}

void FollowLobby()
{
    FollowJoinChoice();
    GoOnToNextMission();
    const Lobby &lobby = GetLobby();
    const bool isInLobby = lobby.GetState() == LobbyState::PreGame && GetLobbyPageId() != 0 && !lobby.IsServer();
    const bool isOut = lobby.GetState() == LobbyState::Idle;
    const u32 menu = HashName(GetMenuToReturnTo());
    if (isInLobby && !sWasInLobby)
    {
        DropConfirmBox(); // its question no longer applies
        ReplacePage(GetLobbyPageId(), menu);
        // After a level the menu opens in this frame, too, so no page has the focus yet. After another lobby, that
        // lobby's menu is open.
        for (const char *name : {Names::kMainMenuPage, Names::kCoopMenuPage, Names::kMatchMenuPage})
        {
            CloseMenuPage(HashName(name));
        }
    }
    else if (isOut && sWasInLobby)
    {
        DropConfirmBox(); // it may ask whether to leave the lobby
        ReplacePage(menu, HashName(Names::kMainMenuPage));
        for (const char *name : kLobbyPages)
        {
            CloseMenuPage(HashName(name)); // it may still be waiting for the menu to close
        }
    }
    sWasInLobby = isInLobby || (sWasInLobby && !isOut);
}

void ForgetLobbyPage()
{
    DropEditedSettings(); // the match may have started while the host was editing the next one
    sNextLevel = TakeNextLevelTogether();
    sWonLevel = gGameSettings.mLevel;
    if (GetLobby().IsLobbyActive() && IsAdversarialMode(gGameSettings.mMode))
    {
        RotateAfterMatch();
    }
    GoOnToNextMission();
    sWasInLobby = false;
}

static void SetCharacter(u8 character)
{
    LobbyMemberData data = GetLobby().GetLocalMemberData();
    data.mCharacter = character;
    GetLobby().SetLocalMemberData(data);
}

/// Sends the player's new choice of character unless he is ready, and reads everybody else's.
static void UpdateCharacters()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    const bool isNew = std::exchange(sIsCharacterNew, false) && !GetLobby().IsReady();
    for (u32 i = 0; i < std::size(sCharacters); ++i)
    {
        const LobbyMember *member = members && i < members->GetCount() ? members->GetLobbyMember(i) : nullptr;
        if (member && member->mIsLocal && isNew)
        {
            SetCharacter(static_cast<u8>(sCharacters[i]));
        }
        sCharacters[i] = !member            ? 0
                         : member->mIsLocal ? GetLobby().GetLocalMemberData().mCharacter
                                            : member->mData.mCharacter;
    }
}

/// Changes the lobby page if the new mode has another number of teams.
static void UpdateLobbyPage()
{
    const f32 left = GetMatchCountdown();
    sMatchStart = left >= 0 ? gFrameTimer.mGameClock + left : 0;
    const u32 wanted = GetLobbyPageId();
    for (const char *name : kLobbyPages)
    {
        const u32 id = HashName(name);
        if (wanted != 0 && id != wanted && IsMenuPageListedOpen(id))
        {
            ReplacePage(wanted, FindMenuPage(id)->mBackPageId);
        }
    }
    CommitEditedSettings();
    UpdateCharacters();
}

static void CloseLobbyPage()
{
    CloseMenuPage(GetLobbyPageId(), true);
}

// The list of players. With several teams, each has a header row above its slots.

namespace
{
struct ListRow
{
    bool mExists = false;
    bool mIsHeader = false;
    u32 mTeam = 0;
    u32 mSlot = 0;
};
}

static u32 GetSlotsPerTeam(const LobbyMemberList &members)
{
    const u32 teams = std::max(members.GetTeamCount(), 1u);
    return (members.mBlock.mCapacity + teams - 1) / teams;
}

static ListRow GetListRow(i32 row)
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    if (!members || row < 0)
    {
        return {};
    }
    const u32 place = static_cast<u32>(row);
    const u32 teams = members->GetTeamCount();
    if (teams < 2)
    {
        return {.mExists = place < members->mBlock.mCapacity, .mSlot = place};
    }
    const u32 block = GetSlotsPerTeam(*members) + 1;
    const u32 placeInBlock = place % block;
    return {.mExists = place < teams + members->mBlock.mCapacity,
            .mIsHeader = placeInBlock == 0,
            .mTeam = place / block,
            .mSlot = placeInBlock == 0 ? 0 : placeInBlock - 1};
}

/// Returns null for headers and free slots.
static LobbyMember *FindMember(const ListRow &row)
{
    return row.mExists && !row.mIsHeader ? FindTeamMember(row.mTeam, row.mSlot) : nullptr;
}

/// Prints 0 for headers and free slots. Returns false behind the last row, which ends the list.
template <bool (*kAsk)(const LobbyMember &)>
static bool ForPlayer(i32 row, bool noArgument)
{
    if (noArgument)
    {
        return false;
    }
    const ListRow place = GetListRow(row);
    const LobbyMember *member = FindMember(place);
    PrintAnswer(member && kAsk(*member));
    return place.mExists;
}

template <bool (*kAsk)(const ListRow &)>
static bool ForPlace(i32 row, bool noArgument)
{
    if (noArgument)
    {
        return false;
    }
    const ListRow place = GetListRow(row);
    PrintAnswer(place.mExists && kAsk(place));
    return place.mExists;
}

static bool IsHeader(const ListRow &place)
{
    return place.mIsHeader;
}

static bool HasPlayer(const ListRow &place)
{
    return FindMember(place);
}

static bool IsFree(const ListRow &place)
{
    return !place.mIsHeader && !FindMember(place);
}

static bool IsOwnTeam(const ListRow &place)
{
    const LobbyMember *local = GetLobby().FindLocalLobbyMember();
    return place.mIsHeader && local && local->mTeam == place.mTeam;
}

static bool IsNoOwnTeam(const ListRow &place)
{
    return !IsOwnTeam(place);
}

static bool IsNotReady(const LobbyMember &member)
{
    return !IsMemberReady(member);
}

static bool PrintPlayer(i32 row, bool noArgument)
{
    if (noArgument)
    {
        return false;
    }
    const ListRow place = GetListRow(row);
    const LobbyMember *member = FindMember(place);
    ConsolePrintLine(member ? member->mName : u"");
    return place.mExists;
}

static bool PrintTeamOfRow(i32 row, bool noArgument)
{
    if (noArgument)
    {
        return false;
    }
    const ListRow place = GetListRow(row);
    ConsolePrintLine(place.mExists && place.mIsHeader ? GetTeamName(place.mTeam) : u"");
    return place.mExists;
}

static bool SelectRow(i32 row, bool noArgument)
{
    if (!noArgument)
    {
        sSelectedRow = row;
    }
    return ForPlace<IsHeader>(row, noArgument);
}

static bool ToggleMuteOf(i32 row)
{
    const ListRow place = GetListRow(row);
    if (LobbyMember *member = FindMember(place))
    {
        SetMuted(*member, !member->mIsMuted);
    }
    return place.mExists;
}

// Teams

static bool HasRoom(const LobbyMemberList &members, u32 team)
{
    return members.GetTeam(team).mCount < GetSlotsPerTeam(members);
}

static bool JoinTeam(i32 row, bool noArgument)
{
    const ListRow place = noArgument ? ListRow() : GetListRow(row);
    if (place.mExists && HasRoom(*GetLobby().GetMembers(), place.mTeam))
    {
        GetLobby().RequestTeam(static_cast<u8>(place.mTeam));
    }
    return noArgument || place.mExists;
}

static void ChangeTeam()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    const LobbyMember *local = GetLobby().FindLocalLobbyMember();
    if (local && members->GetTeamCount() > 1)
    {
        const u32 next = (local->mTeam + 1) % members->GetTeamCount();
        if (HasRoom(*members, next))
        {
            GetLobby().RequestTeam(static_cast<u8>(next));
        }
    }
}

// Roles: on a few maps one player shoots and the other spots for him.

static bool DoRolesApply()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    return members && members->mBlock.mSettings.mGameMode == static_cast<u32>(GameMode::CoopSniperTeams);
}

static u32 GetRole(const LobbyMember &member)
{
    return DoRolesApply() ? member.mData.mIsSpotter & 1u : 0;
}

static LobbyMember *FindMemberOfRow(i32 row)
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    return members && row >= 0 ? members->GetLobbyMember(static_cast<u32>(row)) : nullptr;
}

static bool PrintRole(i32 row, bool)
{
    const LobbyMember *member = FindMemberOfRow(row);
    return member && ConsolePrint(u"%d", static_cast<i32>(GetRole(*member)));
}

static bool PrintRoleName(i32 row, bool)
{
    const LobbyMember *member = FindMemberOfRow(row);
    return member && PrintMenuText(GetRole(*member) == 0 ? "Lobby.Sniper" : "Lobby.Spotter");
}

static bool HasInvalidRoles()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    for (u32 i = 1; DoRolesApply() && i < members->GetCount(); ++i)
    {
        if (GetRole(*members->GetLobbyMember(i)) == GetRole(*members->GetLobbyMember(i - 1)))
        {
            return true;
        }
    }
    return false;
}

// Starting the game

static bool IsReady()
{
    return GetLobby().IsReady();
}

static void ToggleReady()
{
    GetLobby().SetReady(!IsReady());
}

static bool CanUnready()
{
    constexpr f32 kTooLate = 5; // seconds
    const f32 left = GetMatchCountdown();
    return left < 0 || left > kTooLate || GetLobby().IsConnectedToServer();
}

static bool IsLaunching()
{
    return GetMatchCountdown() >= 0 && (!GetLobby().IsJoiningInProgress() || IsReady());
}

static bool PrintCountdown(i32 row, bool noArgument)
{
    const f32 left = std::max(GetMatchCountdown(), 0.0f);
    return noArgument || (row == 0 && ConsolePrint(u"%02d", static_cast<i32>(std::ceil(left))));
}

static bool CanInvite()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    return GetLobby().IsLobbyActive() && members && members->GetFreePlaces() > 0;
}

static bool HasOwnMicrophone()
{
    const LobbyMember *local = GetLobby().FindLocalLobbyMember();
    return local && HasMicrophone(*local);
}

static bool IsAnyoneFinishing()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    return members && std::ranges::any_of(members->GetMembers(),
                                          [](const LobbyMember *member) { return member->mData.mReadsResults == 1; });
}

/// Prepares menus and chat for the lobby.
static void EnterLobby()
{
    if (const LobbyMemberList *members = GetLobby().GetMembers())
    {
        TakeMenusOfLobby(GetLobbyMode(*members));
    }
    gUsesTeamChat = false; // the last match may have used it
    EndEditingSettings();
}

static bool IsHost()
{
    return GetLobby().IsLobbyActive();
}

static void OpenInvitePage()
{
    LeadToPage(HashName(Names::kInvitePage));
}

static void OpenSettings()
{
    if (IsHost())
    {
        GetLobby().SetReady(false); // the game could start while he edits the settings
        LeadToPage(HashName(IsAdversarialMenuActive() ? Names::kMatchSettingsPage : Names::kCoopSettingsPage));
    }
}

/// Creates a lobby with the default rules.
static bool CreateGame()
{
    if (GetLobby().GetState() == LobbyState::Idle)
    {
        ApplyLobbyGameSettings(GetDefaultHostSettings(), true);
        HostLobby(GetEditedSettings());
    }
    return true;
}

static void ToggleCharacter()
{
    constexpr u8 kCharacters = 4;
    if (!IsReady())
    {
        SetCharacter(static_cast<u8>((GetLobby().GetLocalMemberData().mCharacter + 1) % kCharacters));
    }
}

static void ToggleRole()
{
    if (!IsReady())
    {
        LobbyMemberData data = GetLobby().GetLocalMemberData();
        data.mIsSpotter ^= 1;
        GetLobby().SetLocalMemberData(data);
    }
}

// Information beside the list

static bool PrintPlayerCount(i32 row, bool)
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    return row == 0 && members &&
           ConsolePrint(GetMenuText("Lobby.PlayerCount"),
                        static_cast<i32>(members->GetCount()),
                        static_cast<i32>(members->mBlock.mCapacity));
}

/// Prints nothing if the host hasn't named the game.
static bool PrintLobbyName()
{
    char16_t name[kLobbyNameSize];
    GetLobby().GetLobbyName(name);
    return ConsolePrintLine(name);
}

static bool PrintMap()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    const LevelEntry *level = members ? FindMap(members->mBlock.mSettings.mLevel, GetLobbyMode(*members)) : nullptr;
    const char16_t *name = level ? GetLevelDisplayName(*level) : nullptr;
    return ConsolePrintLine(name ? name : u"");
}

static bool PrintMode()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    return ConsolePrintLine(members ? GetGameTypeName(GetLobbyMode(*members)) : u"");
}

/// Prints the difficulty of a mission, or the limits of a match.
static bool PrintDetails()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    if (!members)
    {
        return ConsolePrintLine(u"");
    }
    const LobbySettingsBlock &settings = members->mBlock.mSettings;
    if (!IsAdversarialMode(GetLobbyMode(*members)))
    {
        return ConsolePrintLine(GetDifficultyName(settings.mDifficulty));
    }
    char16_t time[64] = u"", score[64] = u"";
    if (settings.mTimeLimit != 0)
    {
        FormatWideString(time, std::size(time), u"%d min", static_cast<i32>(settings.mTimeLimit));
    }
    if (settings.mScoreLimit != 0)
    {
        FormatWideString(score, std::size(score), GetMenuText("Lobby.UpTo"), static_cast<i32>(settings.mScoreLimit));
    }
    return ConsolePrint(time[0] && score[0] ? u"%s, %s" : u"%s%s", time, score);
}

/// Prints what the lobby is waiting for.
static bool PrintStatus()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    const bool isTooSmall = members && IsAdversarialMode(GetLobbyMode(*members)) && members->GetCount() < 2;
    char path[96];
    const bool lacksMap =
        members && members->mIsHosting && !GetLevelPath(members->mBlock.mSettings.mLevel, path, sizeof path);
    return PrintMenuText(!members                           ? ""
                         : IsLookingForPlayers()            ? "Quick.Waiting"
                         : GetLobby().IsJoiningInProgress() ? "Lobby.OthersPlay"
                         : lacksMap                         ? "Lobby.NoMap" // the last host had it
                         : isTooSmall                       ? "Lobby.TooFew"
                                                            : "Lobby.WhenReady");
}

// Details about the player in a row

static bool PrintPlayerOrFree(i32 row, bool noArgument)
{
    const ListRow place = noArgument ? ListRow() : GetListRow(row);
    const LobbyMember *member = FindMember(place);
    return place.mExists && (member ? ConsolePrintLine(member->mName) : PrintMenuText("Lobby.FreePlace"));
}

static bool PrintPlayerState(i32 row, bool noArgument)
{
    const ListRow place = noArgument ? ListRow() : GetListRow(row);
    const LobbyMember *member = FindMember(place);
    const LobbyMemberList *members = GetLobby().GetMembers();
    const char *key = !member                              ? ""
                      : member->mIsMuted                   ? "Lobby.IsMuted"
                      : IsTalking(*member)                 ? "Lobby.IsTalking"
                      : IsInGame(*member)                  ? "Lobby.IsInGame"
                      : members->GetHostMember() == member ? "Lobby.IsHost"
                                                           : "";
    return place.mExists && PrintMenuText(key);
}

static bool PrintPlayerPing(i32 row, bool noArgument)
{
    const ListRow place = noArgument ? ListRow() : GetListRow(row);
    const LobbyMember *member = FindMember(place);
    return place.mExists && (member && member->mPing > 0 ? ConsolePrint(u"%d ms", static_cast<i32>(member->mPing))
                                                         : ConsolePrintLine(u""));
}

static bool PrintNameOfMember(i32 row, bool noArgument)
{
    const LobbyMember *member = noArgument ? nullptr : FindMemberOfRow(row);
    return noArgument || ConsolePrintLine(member ? member->mName : u"");
}

template <u32 (*kGet)(const LobbyMemberList &, const LobbyMember &)>
static bool PrintLocal()
{
    const LobbyMember *local = GetLobby().FindLocalLobbyMember();
    return ConsolePrint(u"%d", local ? static_cast<i32>(kGet(*GetLobby().GetMembers(), *local)) : 0);
}

static u32 GetLocalIndex(const LobbyMemberList &members, const LobbyMember &local)
{
    const auto all = members.GetMembers();
    return static_cast<u32>(std::ranges::find(all, &local) - all.begin());
}

static u32 GetLocalTeam(const LobbyMemberList &, const LobbyMember &local)
{
    return local.mTeam;
}

// Muting by name, from the console

template <bool kIsMuted>
static bool MuteByName(const char16_t *text, bool noArgument)
{
    const LobbyMemberList *members = noArgument ? nullptr : GetLobby().GetMembers();
    if (LobbyMember *member = members ? members->FindLobbyMemberByName(text) : nullptr)
    {
        if (CompareWideNoCase(member->mName, text) != 0)
        {
            ConsolePrint(u"Matched '%s' to player %s", text, member->mName);
        }
        SetMuted(*member, kIsMuted);
    }
    return true;
}

/// Leaves the lobby. way: path of the menu camera.
static bool ShutdownAndMoveCamera(const char *way, bool noArgument)
{
    ShutdownLobbyController();
    ActivateCutscene(noArgument ? "" : way);
    return true;
}

static bool IsInitialised()
{
    return GetLobby().IsInitialised();
}

#define LOBBY(name) u"Frontend.Lobby." name
#define VISIBLE_IF(condition) "Visibility function to return true if " condition "."

static void RegisterPlayerList()
{
    RegisterUnsignedCommand(
        LOBBY("TemplateLookup"), ForPlace<IsHeader>, "Return the entry to use for each lobby player list index.");
    RegisterUnsignedCommand(u"FrontEnd.PlayerList.GetSelectedEntry", SelectRow);
    RegisterUnsignedCommand(
        LOBBY("DoPlayerListAction"),
        [](i32 row, bool noArgument) { return noArgument || ToggleMuteOf(row); },
        "Trigger selected player list action.");
    RegisterUnsignedCommand(LOBBY("Pop.TeamName"), PrintTeamOfRow, "Populate lobby listbox with team name.");
    RegisterUnsignedCommand(
        LOBBY("Pop.PlayerDetails"), PrintPlayer, "Populate lobby listbox with players name and stats.");
    RegisterUnsignedCommand(LOBBY("Vis.TeamIsLocal"), ForPlace<IsOwnTeam>, VISIBLE_IF("team is local players team"));
    RegisterUnsignedCommand(
        LOBBY("Vis.TeamIsRemote"), ForPlace<IsNoOwnTeam>, VISIBLE_IF("team is not local players team"));
    RegisterUnsignedCommand(
        LOBBY("Vis.IsPlayerInSlot"), ForPlace<HasPlayer>, VISIBLE_IF("a players is in the index slot"));
    RegisterUnsignedCommand(
        LOBBY("Vis.IsNoPlayerInSlot"), ForPlace<IsFree>, VISIBLE_IF("no player is in the index slot"));
    RegisterUnsignedCommand(LOBBY("Vis.PlayerReady"), ForPlayer<IsMemberReady>, VISIBLE_IF("player is ready"));
    RegisterUnsignedCommand(LOBBY("Vis.PlayerNotReady"), ForPlayer<IsNotReady>, VISIBLE_IF("player is not ready"));
    RegisterUnsignedCommand(
        LOBBY("Vis.IsMicAttached"), ForPlayer<HasMicrophone>, VISIBLE_IF("players mic is attached"));
    RegisterUnsignedCommand(
        LOBBY("Vis.IsPlayerTalking"), ForPlayer<IsTalking>, VISIBLE_IF("player is talking is attached"));
    RegisterUnsignedCommand(LOBBY("Vis.IsPlayerMuted"), ForPlayer<IsMuted>, VISIBLE_IF("player is muted is attached"));
    RegisterUnsignedCommand(
        LOBBY("Vis.IsPlayerInGame"), ForPlayer<IsInGame>, VISIBLE_IF("player is in game is attached"));
    RegisterUnsignedCommand(
        LOBBY("Vis.IsPlayerAFriend"), ForPlayer<IsMemberFriend>, VISIBLE_IF("player is a friend is attached"));
    RegisterUnsignedCommand(
        LOBBY("Cmd.TogglePlayerMute"),
        [](i32, bool noArgument) { return noArgument || ToggleMuteOf(sSelectedRow); },
        "Command console function to toggle player mute status");
    RegisterUnsignedCommand(
        LOBBY("GetPlayerName"), PrintNameOfMember, "Project version of GetPlayerName, updating always");
    RegisterUnsignedCommand(LOBBY("GetPlayerSlot"), PrintRoleName, "Populate list box with player slot")
        ->mNeedsArgument = true;
    RegisterUnsignedCommand(LOBBY("GetPlayerRole"), PrintRole, "Returns player role, Sniper=0, Spotter=1")
        ->mNeedsArgument = true;
    RegisterUnsignedCommand(
        LOBBY("Pop.PlayerCount"), PrintPlayerCount, "Display the current and max player count for the lobby.")
        ->mNeedsArgument = true;
    RegisterCommand(LOBBY("GetLocalPlayerIndex"), PrintLocal<GetLocalIndex>, "Get local player index");
    RegisterCommand(LOBBY("GetLocalPlayerTeam"), PrintLocal<GetLocalTeam>);
}

void RegisterLobbyPages()
{
    const ConsolePermissionScope scope(kConsoleEveryone);
    sSelectedRow = 0;
    sMayJoinLate = true;
    sIsJoinChoiceNew = false;
    sWasInLobby = false;
    sNextLevel = 0;
    std::ranges::fill(sCharacters, 0);
    sIsCharacterNew = false;
    RegisterPlayerList();
    RegisterTeamLists();
    RegisterUnsignedCommand(LOBBY("Pop.PlayerOrFree"), PrintPlayerOrFree);
    RegisterUnsignedCommand(LOBBY("Pop.PlayerState"), PrintPlayerState);
    RegisterUnsignedCommand(LOBBY("Pop.PlayerPing"), PrintPlayerPing);
    RegisterCommand(LOBBY("Pop.Ready"), [] { return PrintMenuText(IsReady() ? "Answer.Yes" : "Answer.No"); });
    RegisterCommand(LOBBY("Pop.Name"), PrintLobbyName);
    RegisterCommand(LOBBY("Pop.Map"), PrintMap);
    RegisterCommand(LOBBY("Pop.Mode"), PrintMode);
    RegisterCommand(LOBBY("Pop.Details"), PrintDetails);
    RegisterCommand(LOBBY("Pop.Status"), PrintStatus);
    RegisterCommand(LOBBY("IsHost"), Answer<IsHost>);
    RegisterCommand(LOBBY("OpenInvitePage"), RunAction<OpenInvitePage>);
    RegisterCommand(LOBBY("OpenSettings"), RunAction<OpenSettings>);
    RegisterCommand(LOBBY("EnterLobby"), RunAction<EnterLobby>);
    RegisterCommand(LOBBY("IsInitalised"), Answer<IsInitialised>);
    RegisterCommand(
        LOBBY("LeaveGameLobby"), [] { return true; }, "Called when backing out of a lobby menu.");
    RegisterCommand(
        LOBBY("Initialise"), [] { return InitLobbyController(); }, "Called to initialise the lobby menus.");
    RegisterCommand(LOBBY("Shutdown"), RunAction<ShutdownLobbyController>);
    RegisterTextCommand(LOBBY("ShutdownAndOnBackCutscene"),
                        ShutdownAndMoveCamera,
                        "Called when leaving the lobby/multiplayer menus, ensures the lobby and network are shutdown.");
    RegisterCommand(LOBBY("GetLocalPlayerHasMic"), Answer<HasOwnMicrophone>);
    RegisterBoolVariable(LOBBY("AllowJoinInProgress"), &sMayJoinLate)->mChanged = &sIsJoinChoiceNew;
    RegisterIntVariable(LOBBY("PlayerCharacter1"), &sCharacters[0], 0, 3)->mChanged = &sIsCharacterNew;
    RegisterIntVariable(LOBBY("PlayerCharacter2"), &sCharacters[1], 0, 3)->mChanged = &sIsCharacterNew;
    RegisterIntVariable(LOBBY("PlayerCharacter3"), &sCharacters[2], 0, 3)->mChanged = &sIsCharacterNew;
    RegisterIntVariable(LOBBY("PlayerCharacter4"), &sCharacters[3], 0, 3)->mChanged = &sIsCharacterNew;
    RegisterCommand(LOBBY("UpdateLobby"), RunAction<UpdateLobbyPage>, "Called when in the lobby menu.");
    RegisterCommand(LOBBY("LeaveLobby"), RunAction<CloseLobbyPage>, "Called when leaving a lobby menu.");
    RegisterCommand(LOBBY("CreateGame"), CreateGame, "Create Lobby from hosts settings.");
    RegisterCommand(LOBBY("IsReady"), Answer<IsReady>);
    RegisterCommand(LOBBY("ToggleReady"), RunAction<ToggleReady>);
    RegisterCommand(LOBBY("CanStartGame"), Answer<CanLaunchMatch>);
    RegisterCommand(LOBBY("ForceStartGame"), RunAction<ForceMatchStart>);
    RegisterCommand(LOBBY("HasForcedStartGame"), Answer<IsMatchStartForced>);
    RegisterCommand(LOBBY("CanPlayersUnready"), Answer<CanUnready>);
    RegisterCommand(LOBBY("CanInviteFriends"), Answer<CanInvite>);
    RegisterCommand(LOBBY("OnBackKeypress"), RunAction<AskToLeaveLobby>);
    RegisterCommand(LOBBY("IsMatchLaunching"), Answer<IsLaunching>);
    RegisterFloatVariable(LOBBY("MatchStartTime"), &sMatchStart, 0, 1e30f)->mReadOnly = true;
    RegisterUnsignedCommand(LOBBY("PopulateCountdownTime"), PrintCountdown);
    RegisterCommand(LOBBY("CanSelectRole"), Answer<[] { return true; }>, "Return if player can select role.");
    RegisterCommand(LOBBY("InvalidRoleSelection"),
                    Answer<HasInvalidRoles>,
                    "Return if both players have selected the same role, which is invalid");
    RegisterUnsignedCommand(LOBBY("JoinTeam"), JoinTeam);
    RegisterCommand(LOBBY("ChangeTeam"), RunAction<ChangeTeam>);
    RegisterCommand(LOBBY("IsFinishingGame"), Answer<IsAnyoneFinishing>);
    RegisterCommand(LOBBY("TogglePlayerCharacter"), RunAction<ToggleCharacter>, "Toggle player character");
    RegisterCommand(LOBBY("ToggleLocalPlayerSlot"), RunAction<ToggleRole>, "Toggle player slot");
    RegisterCommand(u"Network.Lobby.InviteFriends", [] { return CanInvite() && (OpenInvitePage(), true); });
    RegisterCommand(u"Network.Lobby.OpenFriendsList", RunAction<OpenInvitePage>);
    RegisterRawTextCommand(
        u"Voice.Mute",
        MuteByName<true>,
        "Mute a player (you may provide a substring of the player name and it will attempt to be matched)");
    RegisterRawTextCommand(u"Voice.UnMute", MuteByName<false>, "Clear a player mute status");
}
#undef LOBBY
#undef VISIBLE_IF
}
