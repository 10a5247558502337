// The lobby's state machine. The host leads: guests follow the phase of his game.

#include "core/time/frame_timer.h"
#include "net/lobby/lobby.h"
#include "net/lobby/lobby_messages.h"
#include "net/lobby/quality_rating.h"
#include "net/server/ban_list.h"
#include "play/disconnect_reason.h"

namespace Kovra
{
void Lobby::SetTimer(f32 seconds)
{
    mDeadline = gFrameTimer.mMilliseconds + u32(seconds * 1000);
}

bool Lobby::IsTimeUp() const
{
    return i32(gFrameTimer.mMilliseconds - mDeadline) >= 0;
}

void Lobby::LeaveWhenTimeIsUp()
{
    if (IsTimeUp())
    {
        LeaveLobby(DisconnectReason::Timeout);
    }
}

f32 Lobby::GetTimeInState() const
{
    return f32(gFrameTimer.mMilliseconds - mStateStart) / 1000;
}

void Lobby::SetPhase(LobbyPhase phase)
{
    if (IsLobbyActive() && mMembers->mBlock.mPhase != phase)
    {
        mMembers->mBlock.mPhase = phase;
        mMembers->mIsBlockChanged = true;
    }
}

void Lobby::SetLobbyState(LobbyState state)
{
    const LobbyState oldState = mState;
    if (state == oldState)
    {
        return;
    }
    if (oldState == LobbyState::PreGame && mMembers &&
        (GetPhase() != LobbyPhase::Lobby || state == LobbyState::StartRequested))
    {
        mSavedGameCounter = mMembers->mBlock.mGameCounter;
    }
    if (oldState == LobbyState::Terminating)
    {
        mLobbyLink->CloseAll();
        mService->LeavePlatformLobby();
        mError = mError == DisconnectReason::ClientQuit ? DisconnectReason::None : mError;
    }
    mState = state;
    mStateStart = gFrameTimer.mMilliseconds;
    EnterLobbyState(oldState);
    mMemberData.mLobbyState = u8(mState);
    mIsDataChanged = true;
    if (mObserver)
    {
        mObserver->OnLobbyStateChanged(oldState);
    }
}

void Lobby::EnterLobbyState(LobbyState oldState)
{
    switch (mState)
    {
    case LobbyState::Creating:
    case LobbyState::Terminating:
    case LobbyState::ReturningToLobby:
        SetTimer(10);
        break;
    case LobbyState::PreGame:
        SetPhase(LobbyPhase::Lobby);
        RestoreJoinInProgress();
        BalanceTeams();
        // Not under a new host, as the last one may have been voted out, nor after a cancelled start.
        if (!IsMigrating(oldState) && !IsStartingGame(oldState))
        {
            EndBansForThisGame();
        }
        mIsJoiningInProgress = !mMembers->mIsHosting && mMembers->mBlock.mGameCounter == mSavedGameCounter;
        break;
    case LobbyState::MigratingAfterLoss:
    case LobbyState::MigratingBeforeStart:
    case LobbyState::MigratingOnRequest:
        BeginMigration(oldState);
        break;
    case LobbyState::ResumingGame:
        mIsResuming = true;
        break;
    case LobbyState::PreparingServer:
        SetTimer(20);
        SetPhase(LobbyPhase::PreparingServer);
        break;
    case LobbyState::PreparingGame:
        SetTimer(mMembers->mIsHosting ? 30 : 35); // guests wait until the host has removed those who don't connect
        if (mMembers->mIsHosting || !mIsJoiningInProgress)
        {
            for (LobbyMember *member : mMembers->GetMembers())
            {
                member->mIsLoaded = 0;
            }
        }
        if (mMembers->mIsHosting && GameMode(mMembers->mBlock.mSettings.mGameMode) == GameMode::RifleVersusMachineGun)
        {
            mMembers->AssignLoneTeam();
        }
        SetPhase(LobbyPhase::PreparingGame);
        break;
    case LobbyState::StartingGame:
        SetPhase(LobbyPhase::Starting);
        CountBegunGame(mMembers->mIsHosting);
        break;
    case LobbyState::InGame:
        SetPhase(LobbyPhase::InGame);
        mIsResuming = false;
        mIsGameFinished = false;
        mIsInGame = true;
        if (LobbyMember *member = FindLocalLobbyMember())
        {
            member->mIsInGame = 1;
        }
        SetReady(false);
        SendLobbySettings();
        break;
    case LobbyState::EndingGame:
        if (mMembers->mIsHosting)
        {
            ++mMembers->mBlock.mGameCounter;
            mMembers->mIsBlockChanged = true;
            SetPhase(LobbyPhase::Ending);
        }
        break;
    case LobbyState::PostGame:
        SetTimer(15);
        mIsInGame = false;
        mIsDataChanged = true;
        if (LobbyMember *member = FindLocalLobbyMember())
        {
            member->mIsInGame = 0;
        }
        break;
    default:
        SetTimer(30);
        break;
    }
}

void Lobby::UpdateLobbyState()
{
    switch (mState)
    {
    case LobbyState::Creating:
        UpdateCreating();
        break;
    case LobbyState::PreGame:
        UpdatePreGame();
        break;
    case LobbyState::AwaitingPassword:
        UpdateAwaitingPassword();
        break;
    case LobbyState::JoiningLobby:
        UpdateJoining();
        break;
    case LobbyState::Connecting:
        UpdateConnecting();
        break;
    case LobbyState::MigratingAfterLoss:
    case LobbyState::MigratingBeforeStart:
    case LobbyState::MigratingOnRequest:
        UpdateMigration();
        break;
    case LobbyState::ResumingGame:
        SetLobbyState(LobbyState::PreparingGame);
        break;
    case LobbyState::StartRequested:
        UpdateStartRequested();
        break;
    case LobbyState::PreparingServer:
        UpdatePreparingServer();
        break;
    case LobbyState::PreparingGame:
        UpdatePreparingGame();
        break;
    case LobbyState::StartingGame:
        mService->BeginGame(mAllowsJoining && !IsRanked());
        SetLobbyState(LobbyState::InGame);
        break;
    case LobbyState::InGame:
        UpdateInGame();
        break;
    case LobbyState::EndingGame:
        SetLobbyState(LobbyState::PostGame);
        break;
    case LobbyState::PostGame:
        UpdatePostGame();
        break;
    case LobbyState::ReturningToLobby:
        UpdateReturning();
        break;
    case LobbyState::Terminating:
        UpdateTerminating();
        break;
    default:
        break;
    }
}

// Joining a lobby

void Lobby::UpdateCreating()
{
    if (!mService->IsLobbyReady())
    {
        LeaveWhenTimeIsUp();
        return;
    }
    SetLobbyName(mTarget.mDescription);
    if (IsServer())
    {
        mService->PublishServer(mLobbyLink->GetPort());
        SetLobbyState(LobbyState::PreGame);
        return;
    }
    LobbyMemberRecord record;
    record.mUser = mPeers->GetNode().GetUser();
    record.mTeam = 0;
    record.mLinkId = kHostLinkId;
    record.mHostPreference = GetQualityLevel();
    mService->GetLocalPlayerName(record.mName, sizeof(record.mName) / sizeof(char16_t));
    mMembers->mBlock.mHostLinkId = kHostLinkId;
    mMembers->AddLobbyMember(record);
    SetLobbyState(LobbyState::PreGame);
}

void Lobby::UpdateAwaitingPassword()
{
    if (HasPassword())
    {
        const PlayerSlot slot = mTarget;
        JoinLobby(slot);
    }
    else if (IsTimeUp())
    {
        LeaveLobby(DisconnectReason::Password);
    }
}

void Lobby::UpdateJoining()
{
    constexpr f32 kTimeToForget = 0.5f; // seconds, for the host's machine to forget a failed attempt
    if (mAttempts != 0 && GetTimeInState() < kTimeToForget)
    {
        return;
    }
    NetAddress address;
    u16 port = 0;
    auto error = DisconnectReason::None;
    switch (mService->JoinPlatformLobby(mTarget, address, port, error))
    {
    case PlatformJoin::UnderWay:
        LeaveWhenTimeIsUp();
        break;
    case PlatformJoin::Ready:
        ConnectToHost(address, port);
        SetLobbyState(LobbyState::Connecting);
        break;
    case PlatformJoin::Failed:
        LeaveLobby(error);
        break;
    }
}

void Lobby::UpdateConnecting()
{
    if (mHasLobbyBlock && mHostLink->GetState() == LinkState::Connected)
    {
        SetLobbyState(LobbyState::PreGame);
    }
    else
    {
        LeaveWhenTimeIsUp();
    }
}

// Starting a game

void Lobby::UpdatePreGame()
{
    if (mMembers->mIsHosting)
    {
        return;
    }
    switch (GetPhase())
    {
    case LobbyPhase::Lobby:
    case LobbyPhase::Ending:
        mIsJoiningInProgress = mHasLeftGame = false;
        break;
    case LobbyPhase::HandingOverToStart:
        SetLobbyState(LobbyState::MigratingBeforeStart);
        break;
    case LobbyPhase::HandingOver:
        SetLobbyState(LobbyState::MigratingOnRequest);
        break;
    case LobbyPhase::PreparingServer:
        SetLobbyState(LobbyState::PreparingServer);
        break;
    case LobbyPhase::PreparingGame:
    case LobbyPhase::Starting:
    case LobbyPhase::InGame:
        if (!mIsJoiningInProgress)
        {
            SetLobbyState(LobbyState::PreparingGame);
        }
        break;
    default:
        break;
    }
}

void Lobby::UpdateStartRequested()
{
    const bool isHosting = mMembers->mIsHosting;
    SetLobbyState(isHosting && mMigration.mStartsByMigration && !IsServer() ? LobbyState::MigratingBeforeStart
                  : isHosting && IsRanked()                                 ? LobbyState::PreparingServer
                                                                            : LobbyState::PreparingGame);
}

/// Removes members who don't confirm that they take part in a ranked game.
void Lobby::UpdatePreparingServer()
{
    constexpr f32 kTimeToAnswer = 10;
    if (!mMembers->mIsHosting)
    {
        const LobbyPhase phase = GetPhase();
        if (phase == LobbyPhase::PreparingServer)
        {
            LeaveWhenTimeIsUp();
            return;
        }
        SetLobbyState(phase == LobbyPhase::Lobby ? LobbyState::PreGame : LobbyState::PreparingGame);
        return;
    }
    for (u32 i = mMembers->GetCount(); i-- > 0;)
    {
        LobbyMember &member = *mMembers->GetLobbyMember(i);
        if (member.mIsServerReady || member.mIsLocal)
        {
            continue;
        }
        if (GetTimeInState() < kTimeToAnswer)
        {
            return;
        }
        PutOut(member, LinkCode::Kicked);
    }
    SetLobbyState(HasEnoughMembers() ? LobbyState::PreparingGame : LobbyState::PreGame);
}

void Lobby::UpdatePreparingGame()
{
    if (!mMembers->mIsHosting)
    {
        const LobbyPhase phase = GetPhase();
        if (phase == LobbyPhase::Starting || phase == LobbyPhase::InGame)
        {
            SetLobbyState(mIsResuming ? LobbyState::InGame : LobbyState::StartingGame);
        }
        else if (phase != LobbyPhase::PreparingGame)
        {
            SetLobbyState(LobbyState::PreGame); // the host has cancelled the start
        }
        else
        {
            LeaveWhenTimeIsUp();
        }
        return;
    }
    const bool isTimeUp = IsTimeUp();
    const bool hasServerFailed = isTimeUp && IsServer() && mMembers->mBlock.mGamePort == 0;
    if (mMembers->GetCount() == 0 || hasServerFailed)
    {
        SetLobbyState(LobbyState::PreGame);
        return;
    }
    for (u32 i = 0; i < mMembers->GetCount();)
    {
        LobbyMember &member = *mMembers->GetLobbyMember(i);
        if (member.mIsLoaded)
        {
            ++i;
        }
        else if (!isTimeUp)
        {
            return;
        }
        else if (member.mIsLocal) // there is no game to join
        {
            SetLobbyState(LobbyState::PreGame);
            return;
        }
        else
        {
            PutOut(member, LinkCode::TimedOut);
        }
    }
    SetLobbyState(mIsResuming                        ? LobbyState::InGame
                  : IsServer() || HasEnoughMembers() ? LobbyState::StartingGame
                                                     : LobbyState::PreGame); // the others have left meanwhile
}

void Lobby::UpdateInGame()
{
    for (u32 i = mMembers->GetCount(); i-- > 0 && mMembers->mIsHosting;)
    {
        LobbyMember &member = *mMembers->GetLobbyMember(i);
        if (!member.mIsLoaded && !member.mIsLocal && i32(gFrameTimer.mMilliseconds - member.mLoadDeadline) >= 0)
        {
            PutOut(member, LinkCode::Kicked);
        }
    }
}

// Returning to the lobby

bool Lobby::IsAnyMemberInGame() const
{
    for (const LobbyMember *member : mMembers->GetMembers())
    {
        if (member->mIsInGame)
        {
            return true;
        }
    }
    return false;
}

void Lobby::UpdatePostGame()
{
    const bool isHostReturning = mError == DisconnectReason::None && GetPhase() == LobbyPhase::Ending &&
                                 mMembers->mBlock.mGameCounter != mSavedGameCounter;
    const bool isWaiting = mMembers->mIsHosting ? IsAnyMemberInGame() : isHostReturning;
    if (!mIsGameFinished || (isWaiting && !IsTimeUp()))
    {
        return;
    }
    SetPhase(LobbyPhase::Lobby);
    if (mError != DisconnectReason::None || IsRanked())
    {
        LeaveLobby(mError);
        return;
    }
    SetLobbyState(LobbyState::ReturningToLobby);
    SetReady(false);
}

void Lobby::UpdateReturning()
{
    mService->EndGame();
    mHasLeftGame = !mMembers->mIsHosting;
    SetLobbyState(LobbyState::PreGame);
    SendLobbySettings();
}

void Lobby::UpdateTerminating()
{
    const bool isUnderWay = mLobbyLink->GetPeerCount() != 0 || mHostLink->GetState() != LinkState::Idle;
    if (!isUnderWay || IsTimeUp())
    {
        SetLobbyState(LobbyState::Idle);
    }
}
}
