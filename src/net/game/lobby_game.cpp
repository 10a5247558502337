#include "net/game/lobby_game.h"

#include "core/console/print.h"
#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "game/characters/player_info.h"
#include "gui/draw2d/chat_display.h"
#include "net/game/network_game.h"
#include "net/links/socket_links.h"
#include "net/lobby/automatch_tuning.h"
#include "net/lobby/board_exchange.h"
#include "net/lobby/lobby.h"
#include "net/lobby/lobby_messages.h"
#include "net/lobby/quality_rating.h"
#include "net/packets/driver.h"
#include "net/packets/sealed_transport.h"
#include "net/peers/peer_transport.h"
#include "net/server/ban_list.h"
#include "net/service/join_request.h"
#include "net/service/online_layer.h"
#include "net/status/network_link.h"
#include "net/talk/chat.h"
#include "net/talk/remote_console.h"
#include "net/talk/votes.h"
#include "net/voice/push_to_talk.h"
#include "play/disconnect_reason.h"
#include "play/flow_hooks.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "play/program_state.h"
#include "resources/levels/level_catalogue.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>
#include <new>
#include <utility>

namespace Kovra
{
namespace
{
constexpr f32 kCountdown = 5;         // seconds
constexpr f32 kServersCountdown = 60; // how long a server waits for members who aren't ready
constexpr f32 kLongestLaunch = 40;    // seconds; missing players are removed after 30
constexpr u32 kStartInterval = 250;   // milliseconds between the host's messages about the start

enum class GameStage : u8
{
    None,
    Launching, // connecting, still in the menus
    Playing,
};

class LobbyGame final : public LobbyObserver
{
public:
    void OnMemberAdded(LobbyMember &member) override;
    void OnMemberRemoved(LobbyMember &member) override;
    void OnLobbyStateChanged(LobbyState oldState) override;
    void OnLobbyMessage(LobbyMessage type, Span<const u8> data, LobbyMember *sender) override;

    void UpdateMatchCountdown();
    void SetMatchStart(f32 time);
    void TellMatchStart();
    bool MayGoOn(const LobbyMemberList &members);

    GameStage mStage = GameStage::None;
    u32 mLaunchStart = 0; // milliseconds
    f32 mMatchStart = 0;  // game clock; 0: no countdown
    bool mIsForced = false;
    bool mGoesOn = false; // the next game's countdown begins as soon as all are back in the lobby
    bool mIsStartChanged = false;
    u32 mLastTold = 0;
    u64 mStoppers[kLobbyCapacity] = {}; // users who have already stopped a countdown
    u32 mNextStopper = 0;
};

LobbyGame sGame;
}

// Countdown

bool CanLaunchMatch()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    char path[96];
    return GetLobby().HasEnoughMembers() && GetLobby().CanStartGame() &&
           GetLevelPath(members->mBlock.mSettings.mLevel, path, sizeof path); // a new host may lack the last one's map
}

void LobbyGame::SetMatchStart(f32 time)
{
    if (mMatchStart != time)
    {
        mMatchStart = time;
        mIsStartChanged = true;
    }
}

void LobbyGame::TellMatchStart()
{
    const u32 now = gFrameTimer.mMilliseconds;
    if (mIsStartChanged && now - mLastTold >= kStartInterval)
    {
        mIsStartChanged = false;
        mLastTold = now;
        GetLobby().SendLobbyMessage(LobbyMessage::MatchStart, GetMessageBytes(mMatchStart));
    }
}

static f32 GetLongestCountdown(const LobbyMemberList &members, bool isForced)
{
    if (!isForced && !members.AreAllMembersReady())
    {
        return kServersCountdown;
    }
    return members.GetCount() == 1 ? 0 : kCountdown;
}

/// Each guest may stop the countdown only once, whether he changes his mind or has just joined the lobby. Else one
/// guest could keep all others from playing.
bool LobbyGame::MayGoOn(const LobbyMemberList &members)
{
    bool mayGoOn = mMatchStart > 0;
    for (const LobbyMember *member : members.GetMembers())
    {
        if (!mayGoOn || member->mIsReady)
        {
            continue;
        }
        mayGoOn = !member->mIsLocal && std::ranges::find(mStoppers, member->mUser) != std::end(mStoppers);
        if (!mayGoOn && !member->mIsLocal)
        {
            mStoppers[mNextStopper++ % kLobbyCapacity] = member->mUser;
        }
    }
    return mayGoOn;
}

void LobbyGame::UpdateMatchCountdown()
{
    const Lobby &lobby = GetLobby();
    const f32 now = gFrameTimer.mGameClock;
    if (!CanLaunchMatch() ||
        (!lobby.IsServer() && !lobby.GetMembers()->AreAllMembersReady() && !mIsForced && !MayGoOn(*lobby.GetMembers())))
    {
        mIsForced = false;
        SetMatchStart(0);
    }
    else
    {
        const f32 start = now + GetLongestCountdown(*lobby.GetMembers(), mIsForced);
        if (mMatchStart <= 0 || mMatchStart > start)
        {
            SetMatchStart(start);
        }
        if (now >= mMatchStart)
        {
            GetLobby().RequestStartGame();
        }
    }
    TellMatchStart();
}

f32 GetMatchCountdown()
{
    // The clock is reset when the game starts.
    const f32 left = sGame.mStage == GameStage::None ? sGame.mMatchStart - gFrameTimer.mGameClock : 0;
    return sGame.mMatchStart == 0 ? -1 : std::clamp(left, 0.0f, kServersCountdown);
}

void ForceMatchStart()
{
    sGame.mIsForced = GetLobby().IsLobbyActive();
}

bool IsMatchStartForced()
{
    return sGame.mIsForced;
}

// Lobby events

/// Logs joining and leaving players on servers.
static void ReportServerMember(const LobbyMember &member, bool hasLeft)
{
    const Lobby &lobby = GetLobby();
    if (!lobby.IsServer())
    {
        return;
    }
    const u32 count = lobby.GetMembers()->GetCount() - hasLeft;
    const char *ending = count == 1 ? "" : "s";
    if (!hasLeft)
    {
        char address[kLongestAddressText];
        HostToText(lobby.GetMemberAddress(member), address);
        ConsolePrint(u"%s connected (%S) (%u player%S total)", member.mName, address, count, ending);
        return;
    }
    const u32 seconds = (gFrameTimer.mMilliseconds - member.mJoined) / 1000;
    const u32 hours = seconds / 3600, minutes = seconds / 60 % 60;
    const auto code = LinkCode(member.mLeaveCode);
    code == LinkCode::Accepted || code == LinkCode::HostClosed
        ? ConsolePrint(u"%s quit (Connected time = %02u:%02u:%02u)", member.mName, hours, minutes, seconds % 60)
        : ConsolePrint(u"%s disconnected (%d). (Connected time = %02u:%02u:%02u)",
                       member.mName,
                       i32(code),
                       hours,
                       minutes,
                       seconds % 60);
    ConsolePrint(u"There are %u player%S left.", count, ending);
}

void LobbyGame::OnMemberAdded(LobbyMember &member)
{
    ReportServerMember(member, false);
    if (!member.mIsLocal && GetLobby().IsConnectedToServer()) // he isn't in a lobby of the online layer
    {
        GetPeers().AddP2PPeer(member.mUser, true);
        GetOnlineNode().AskAround();
    }
    mIsStartChanged = true;
    const LobbyMemberList *members = GetLobby().GetMembers();
    if (!member.mIsLocal && members && members->FindLocalMember())
    {
        AddJoinedLine(member);
    }
}

void LobbyGame::OnMemberRemoved(LobbyMember &member)
{
    ReportServerMember(member, true);
    if (!member.mIsLocal && GetLobby().IsConnectedToServer())
    {
        GetPeers().RemoveP2PPeer(member.mUser, true);
    }
    if (!member.mIsLocal)
    {
        AddLeftLine(member);
    }
    if (mStage != GameStage::None && !member.mIsLocal && member.mIsLoaded)
    {
        const bool isKicked = LinkCode(member.mLeaveCode) == LinkCode::Kicked;
        DisconnectPlayer(member.mId,
                         !isKicked                  ? DisconnectReason::ClientQuit
                         : IsVotedOut(member.mUser) ? DisconnectReason::Voted
                                                    : DisconnectReason::ServerKick);
    }
}

void LobbyGame::OnLobbyStateChanged(LobbyState oldState)
{
    const LobbyState state = GetLobby().GetState();
    // Members who join, or return from a game, may have heard of a countdown before they were in the lobby.
    const bool comesIn =
        IsEndingGame(oldState) || (state == LobbyState::PreGame && (IsJoiningLobby(oldState) || IsMigrating(oldState)));
    if (!IsStartingGame(state) && !comesIn)
    {
        mIsForced = std::exchange(mGoesOn, false);
        mMatchStart = 0;
    }
    if (state == LobbyState::InGame || state == LobbyState::Terminating)
    {
        std::ranges::fill(mStoppers, 0);
    }
    if (state == LobbyState::ReturningToLobby || state == LobbyState::Terminating)
    {
        ForgetTexts();
    }
}

void LobbyGame::OnLobbyMessage(LobbyMessage type, Span<const u8> data, LobbyMember *sender)
{
    f32 time;
    u8 goesOn;
    if (type == LobbyMessage::MatchStart && !sender && ReadLobbyMessage(data, time) && time >= 0 && std::isfinite(time))
    {
        mMatchStart = time;
    }
    else if (type == LobbyMessage::Continue && !sender && ReadLobbyMessage(data, goesOn))
    {
        if (goesOn == 1 && GetLevelState() == LevelState::Results)
        {
            ReturnToFrontEnd();
        }
    }
    else if (type == LobbyMessage::Chat)
    {
        HandleServerChat(data, sender);
    }
    else if (IsRemoteConsoleMessage(type))
    {
        HandleRemoteConsoleMessage(GetLobby(), type, data, sender);
    }
    else if (IsVoteMessage(type))
    {
        TakeVoteMessage(type, data, sender);
    }
    else if (type == LobbyMessage::BoardFile)
    {
        GetBoardExchange().HandleMessage(data, sender);
    }
}

// Starting the game

static bool ApplyLobbyToGame()
{
    const LobbyMemberList &members = *GetLobby().GetMembers();
    gGameSettings.mIsCampaign = false;
    gGameSettings.mIsNetworked = true;
    gGameSettings.mIsHosting = members.mIsHosting;
    gGameSettings.mLocalPlayerCount = !GetLobby().IsServer();
    const bool hasLevel = members.mIsHosting || ApplyLobbySettingsBlock(members.mBlock.mSettings);
    gGameSettings.mMaximumPlayerCount = members.mBlock.mCapacity;
    ApplyGameModeFlags();
    return hasLevel;
}

static void BeginLaunch()
{
    Lobby &lobby = GetLobby();
    sGame.mStage = GameStage::Launching;
    sGame.mLaunchStart = gFrameTimer.mMilliseconds;
    ClearGameLines(); // messages from the lobby, such as who joined it
    if (!ApplyLobbyToGame())
    {
        lobby.LeaveLobby(DisconnectReason::Checksum); // this machine lacks the host's level
        return;
    }
    if (!StartGameSession() || !IsHost())
    {
        return;
    }
    if (const LobbyMember *host = lobby.GetMembers()->GetHostMember())
    {
        lobby.MarkMemberLoaded(host->mUser, kHostId);
    }
    lobby.SetGamePort(GetNetworkDriver() ? GetNetworkDriver()->GetLocalPort() : u16(0));
}

/// Restarts the menus' own game, which runs on this machine alone.
static void AbortLaunch()
{
    sGame.mStage = GameStage::None;
    gGameSettings.mIsNetworked = false;
    gGameSettings.mIsHosting = true;
    gGameSettings.mIsCampaign = true;
    gGameSettings.mLocalPlayerCount = 1;
    StartGameSession();
    GetLobby().SetGamePort(0);
    GetLobby().EndNetworkGame();
    GetLobby().FinishGame();
}

/// True if the host ended the game while this machine was still joining it. It then returns to the lobby like all
/// others.
static bool HasMissedGame(const Lobby &lobby)
{
    const LobbyPhase phase = lobby.GetPhase();
    const bool isGameOver = phase == LobbyPhase::Ending || phase == LobbyPhase::Lobby;
    return !lobby.IsLobbyActive() && lobby.GetError() == DisconnectReason::None &&
           lobby.GetState() == LobbyState::InGame && (isGameOver || GetNetworkEnd() == DisconnectReason::ServerQuit);
}

static bool UpdateLaunch()
{
    Lobby &lobby = GetLobby();
    const LobbyState state = lobby.GetState();
    if (HasMissedGame(lobby))
    {
        AbortLaunch();
        return false;
    }
    const bool isStarted = state == LobbyState::StartingGame || state == LobbyState::InGame;
    const DisconnectReason end = lobby.GetError() != DisconnectReason::None ? lobby.GetError() : GetNetworkEnd();
    if (end != DisconnectReason::None || (!isStarted && state != LobbyState::PreparingGame))
    {
        AbortLaunch();
        if (end != DisconnectReason::None && !lobby.IsLobbyActive())
        {
            lobby.LeaveLobby(end);
        }
        return false;
    }
    if (isStarted && GetLocalMachineId() != kNoEntity)
    {
        sGame.mStage = GameStage::Playing;
        return true;
    }
    if (f32(gFrameTimer.mMilliseconds - sGame.mLaunchStart) > kLongestLaunch * 1000)
    {
        AbortLaunch();
        lobby.LeaveLobby(DisconnectReason::Timeout);
    }
    return false;
}

bool UpdateLobbyController()
{
    constexpr f32 kTimeToHear = 1; // seconds until all machines know that it begins
    Lobby &lobby = GetLobby();
    // If a join request came from the command line, no page has initialised the lobby yet.
    if (!lobby.IsInitialised() && !(GetJoinRequest().mIsPending && InitLobbyController()))
    {
        return false;
    }
    lobby.TakeJoinRequest();
    if (sGame.mStage != GameStage::None)
    {
        return UpdateLaunch();
    }
    // The game was over, or the player had left it, before this machine could join it.
    if (HasMissedGame(lobby) || (lobby.GetState() == LobbyState::InGame && lobby.GetError() != DisconnectReason::None))
    {
        lobby.EndNetworkGame();
        lobby.FinishGame();
        return false;
    }
    if (lobby.IsLobbyActive() && lobby.GetState() == LobbyState::PreGame)
    {
        sGame.UpdateMatchCountdown();
    }
    const LobbyPhase phase = lobby.GetPhase();
    const bool isRunning = phase >= LobbyPhase::PreparingGame && phase <= LobbyPhase::InGame;
    // A player who has closed the results before the host may already be ready for the next game.
    if (lobby.IsJoiningInProgress() && isRunning &&
        (!lobby.HasLeftGame() || (lobby.IsReady() && lobby.GetMembers()->mBlock.mAllowsJoining)))
    {
        lobby.RequestStartGame();
    }
    const bool hasHostBegun = !lobby.IsConnectedToServer() || lobby.GetMembers()->mBlock.mGamePort != 0;
    if (lobby.IsGameLaunching() && hasHostBegun &&
        (lobby.IsJoiningInProgress() || lobby.GetTimeInState() > kTimeToHear))
    {
        BeginLaunch();
    }
    return false;
}

// Leaving the game

void QuitNetworkGame()
{
    const bool isOver = GetLevelState() == LevelState::Results;
    if (IsLobbyGame() && !IsHost() && !isOver)
    {
        GetLobby().LeaveLobby(DisconnectReason::ClientQuit); // this ends the level
    }
    else
    {
        ReturnToFrontEnd();
    }
}

bool CanGoOnTogether()
{
    const LobbyMemberList *members = IsLobbyGame() ? GetLobby().GetMembers() : nullptr;
    const auto isDone = [](const LobbyMember *member)
    { return member->mIsLocal || !member->mIsInGame || member->mData.mLevelState == u8(LevelState::Results); };
    return members && members->mIsHosting && std::ranges::all_of(members->GetMembers(), isDone);
}

void GoOnTogether()
{
    GetLobby().SendLobbyMessage(LobbyMessage::Continue, GetMessageBytes(u8(1)));
    sGame.mGoesOn = true;
    ReturnToFrontEnd();
}

void OpenLobbyGame()
{
    GetLobby().RestoreJoinInProgress();
}

void CloseLobbyGame()
{
    GetLobby().CloseJoinInProgress();
}

void FinishLobbyGame()
{
    const EndGamePayload &result = GetLevelResult();
    const bool isCompleted = result.mKind != 0 || result.mOutcome == u32(GameOutcome::ScoreReached);
    const bool canBeCompleted =
        gGameSettings.mMode != GameMode::CoopWaves && gGameSettings.mMode != GameMode::CoopBombingRun;
    if (IsLobbyGame() && (isCompleted || !canBeCompleted))
    {
        CountFinishedGame();
    }
}

void LeaveLobbyGame()
{
    const ApplicationState next = GetRequestedApplicationState();
    if (IsLobbyGame() && (next == ApplicationState::FrontEnd || next == ApplicationState::Quit))
    {
        sGame.mStage = GameStage::None;
        if (IsAdversarialGame() && GetNetworkEnd() == DisconnectReason::Idle)
        {
            GetLobby().LeaveLobby(DisconnectReason::Idle); // else the others would wait for him before each match
        }
        GetLobby().SetGamePort(0);
        GetLobby().EndNetworkGame();
        GetLobby().FinishGame();
    }
}

// Queries of the network game

bool IsLobbyGame()
{
    return sGame.mStage != GameStage::None;
}

NetAddress GetLobbyHost(u16 &outPort)
{
    const Lobby &lobby = GetLobby();
    const LobbyMemberList *members = lobby.GetMembers();
    const LobbyMember *host = members ? members->GetHostMember() : nullptr;
    outPort = lobby.IsConnectedToServer() ? members->mBlock.mGamePort : u16(0);
    return outPort != 0 ? lobby.GetServerAddress() : NetAddress{.mUser = host ? host->mUser : 0};
}

Transport *MakeLobbyTransport()
{
    const Lobby &lobby = GetLobby();
    if (lobby.IsServer() || lobby.IsConnectedToServer())
    {
        const bool isLocal = GetOnlineNode().GetSettings().mThisMachineOnly;
        return new (std::nothrow) SealedTransport(lobby.IsServer() ? GetListeningAddress(isLocal) : 0);
    }
    return new (std::nothrow) PeerTransport(GetPeers());
}

DisconnectReason CheckLobbyJoiner(u64 user)
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    return members && user != 0 && members->FindLobbyMemberByUser(user) ? DisconnectReason::None
                                                                        : DisconnectReason::NotInLobby;
}

void NoteLobbyPing(EntityId player, u32 roundTrip)
{
    LobbyMemberList *members = GetLobby().GetMembers();
    if (LobbyMember *member = members ? members->FindLobbyMemberById(player) : nullptr)
    {
        member->mPing = i16(std::min(roundTrip, 999u));
    }
}

void NoteLobbyPlayer(u64 user, EntityId player)
{
    GetLobby().MarkMemberLoaded(user, player);
}

// Per-frame update

/// The host's game starts with the teams of the lobby, and reports team changes and scores to it.
static void ShareMember(LobbyMember &member, PlayerInfoRecord &record)
{
    if (IsTeamGameType(gGameSettings.mMode) && record.mTeamSlot == kNoTeam)
    {
        record.mSide = record.mTeamSlot = member.mTeam < kMostLobbyTeams ? member.mTeam : kNoTeam;
    }
    else if (IsTeamGameType(gGameSettings.mMode))
    {
        GetLobby().GetMembers()->SetMemberTeam(member, u8(record.mTeamSlot));
    }
    if (memcmp(member.mScore, &record.mScore, sizeof record.mScore) != 0)
    {
        memcpy(member.mScore, &record.mScore, sizeof record.mScore);
        member.mIsChanged = true;
    }
}

static void ShareMembers()
{
    const LobbyMemberList *members = sGame.mStage == GameStage::Playing ? GetLobby().GetMembers() : nullptr;
    for (u32 i = 0; members && i < members->GetCount(); ++i)
    {
        LobbyMember &member = *members->GetLobbyMember(i);
        if (PlayerInfoRecord *record = EnsurePlayerInfoRecord(member.mId))
        {
            SetPlayerClientName(*record, member.mName);
            if (members->mIsHosting)
            {
                ShareMember(member, *record);
            }
        }
    }
}

/// Tells the others how far this machine is with the level, and whether its player still reads the match's results.
static void ShareProgress()
{
    LobbyMemberData data = GetLobby().GetLocalMemberData();
    data.mLevelState = static_cast<u8>(GetLevelState());
    data.mReadsResults = IsAdversarialGame() && GetLevelState() == LevelState::Results;
    GetLobby().SetLocalMemberData(data);
}

/// The host may change the difficulty of a mission while it runs, and guests follow.
static void FollowHostsDifficulty()
{
    const LobbyMemberList *members = sGame.mStage == GameStage::Playing ? GetLobby().GetMembers() : nullptr;
    if (members && !members->mIsHosting && !IsAdversarialGame())
    {
        const LobbySettingsBlock &settings = members->mBlock.mSettings;
        GameRuleOptions &options = gGameSettings.mOptions;
        options.mDifficulty = settings.mDifficulty;
        options.mAiDifficulty = settings.mAiDifficulty;
        options.mWeaponDifficulty = settings.mWeaponDifficulty;
        options.mTacticalDifficulty = settings.mTacticalDifficulty;
    }
}

/// Ends a server's game when no members are left.
static void LeaveEmptyGame()
{
    const Lobby &lobby = GetLobby();
    if (sGame.mStage == GameStage::Playing && lobby.IsServer() && lobby.GetMembers()->GetCount() == 0 &&
        GetApplicationState() == ApplicationState::InLevel && GetRequestedApplicationState() == GetApplicationState() &&
        lobby.GetState() == LobbyState::InGame)
    {
        ReturnToFrontEnd();
    }
}

/// Connects members of a server's lobby who share a network, so that they hear each other's voices.
static void MeetFellows()
{
    const LobbyMemberList *members = GetLobby().IsConnectedToServer() ? GetLobby().GetMembers() : nullptr;
    for (u32 i = 0; members && i < members->GetCount(); ++i)
    {
        GetOnlineNode().Meet(members->GetLobbyMember(i)->mUser);
    }
}

static const LobbyMember *FindMember(u64 user)
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    return members ? members->FindLobbyMemberByUser(user) : nullptr;
}

/// Members of the lobby hear each other. During team games only team mates do.
static bool HearsVoice(u64 user)
{
    const LobbyMember *own = GetLobby().FindLocalLobbyMember();
    const LobbyMember *other = FindMember(user);
    const bool isForTeam = sGame.mStage == GameStage::Playing && IsTeamGameType(gGameSettings.mMode);
    return own && other && (!isForTeam || own->mTeam == other->mTeam);
}

/// Mutes everybody outside the lobby, as others have a line to this machine, too, such as players invited to the lobby.
static bool IsVoiceMuted(u64 user)
{
    const LobbyMember *member = FindMember(user);
    return !member || member->mIsMuted;
}

void UpdateLobbies()
{
    if (IsSteamRunning())
    {
        UpdateSteam();
        GetLobby().UpdateLobby();
        GetBoardExchange().Update();
        ShareMembers();
        ShareProgress();
        FollowHostsDifficulty();
        MeetFellows();
        LeaveEmptyGame();
    }
    UpdateNetworkLink();
}

bool InitLobbyController()
{
    if (!StartSteam() || !GetOnlineNode().Connect())
    {
        return false;
    }
    if (!GetLobby().IsInitialised())
    {
        LoadAutomatchTuning();
        GetLobby().InitLobbySystem(GetOnlineService(), GetPeers());
        GetLobby().SetObserver(&sGame);
        GetVoiceChat().SetMuteCheck(IsVoiceMuted);
    }
    return true;
}

void ShutdownLobbyController()
{
    if (sGame.mStage == GameStage::Launching)
    {
        AbortLaunch();
    }
    GetLobby().ShutdownLobby(); // this ends a running game
    ForgetTexts();
    GetLobby().SetObserver(nullptr);
    if (IsSteamRunning())
    {
        GetOnlineNode().Disconnect();
    }
}

void StartLobbyGames()
{
    SetVoiceAudience(HearsVoice);
    gFlowHooks.mIsGameReady = []
    {
        const LobbyState state = GetLobby().GetState();
        return !IsLobbyGame() || state == LobbyState::StartingGame || state == LobbyState::InGame;
    };
    gFlowHooks.mGetSessionEnd = []
    {
        const Lobby &lobby = GetLobby();
        if (IsLobbyGame() && !lobby.GetMembers() && lobby.GetError() == DisconnectReason::None)
        {
            return DisconnectReason::ConnectionDropped;
        }
        return IsLobbyGame() && lobby.GetError() != DisconnectReason::None ? lobby.GetError() : GetNetworkEnd();
    };
}

void StopLobbyGames()
{
    if (IsLobbyGame())
    {
        ResetMessageRouting(); // its packets go through the online layer
        sGame.mStage = GameStage::None;
    }
    ShutdownLobbyController();
    gFlowHooks.mIsGameReady = nullptr;
    gFlowHooks.mGetSessionEnd = nullptr;
}
}
