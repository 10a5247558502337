#include "net/lobby/automatch.h"

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "net/lobby/automatch_tuning.h"
#include "net/lobby/lobby.h"
#include "play/disconnect_reason.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr u8 kAutomatchLobby = 0x80; // flag in LobbyBlock::mFlags; the other bits count the missing players

/// Rates a game by its ping, from 0 to 1.
static f32 ScoreSearchResult(const PlayerSlot &game)
{
    const AutomatchTuning &tuning = gAutomatchTuning;
    return game.mPing == OnlinePerson::kNoPing
               ? tuning.mUnknownWorth
               : std::clamp((tuning.mFar - f32(game.mPing)) / (tuning.mFar - tuning.mNear), 0.0f, 1.0f);
}

void Automatch::SetAutomatchPlayerLimits(u32 fewest, u32 most)
{
    if (most >= fewest)
    {
        mFewest = fewest;
        mMost = most;
    }
}

void Automatch::SetAutomatchMode(AutomatchMode mode)
{
    const AutomatchMode oldMode = mMode;
    if (mode == oldMode)
    {
        return;
    }
    mMode = mode;
    mModeTime = 0;
    if (mObserver)
    {
        mObserver->OnAutomatchMode(oldMode, mode);
    }
}

void Automatch::StartAutomatchSearch()
{
    mTried.ClearBuffer();
    mSearchesFromLobby = mLobby.IsLobbyActive();
    mLobby.SetSearchFilter(mIsWanted);
    mLobby.BeginListRefresh();
    SetAutomatchMode(AutomatchMode::Searching);
}

void Automatch::Loosen()
{
    mThreshold = std::max(mThreshold - gAutomatchTuning.mThresholdStep, 0.0f);
    mRequiredLevel = std::max(mRequiredLevel - gAutomatchTuning.mHostLevelStep, 0);
}

void Automatch::MarkLobby(bool isAutomatch)
{
    LobbyMemberList *members = mLobby.IsLobbyActive() ? mLobby.GetMembers() : nullptr;
    const u8 flags = isAutomatch ? kAutomatchLobby : u8(0);
    if (members && (members->mBlock.mFlags & kAutomatchLobby) != flags)
    {
        members->mBlock.mFlags = flags;
        members->mIsBlockChanged = true;
    }
}

void Automatch::ResetLooseness()
{
    mThreshold = gAutomatchTuning.mThreshold;
    mRequiredLevel = gAutomatchTuning.mHostLevel;
    MarkLobby(false);
}

void Automatch::BeginAutomatch()
{
    if (IsActive() && mMode != AutomatchMode::Failed)
    {
        return;
    }
    ResetLooseness();
    mPromptTime = 0;
    mLastUpdate = gFrameTimer.mMilliseconds;
    if (mObserver)
    {
        mObserver->OnAutomatchBegun();
    }
    StartAutomatchSearch();
}

void Automatch::CancelAutomatch()
{
    mLobby.CancelSearch();
    if (mLobby.GetState() != LobbyState::Idle && mLobby.GetState() != LobbyState::Terminating)
    {
        mLobby.LeaveLobby(DisconnectReason::ClientQuit);
    }
    ResetLooseness();
    SetAutomatchMode(AutomatchMode::Off);
}

void Automatch::ForceAutomatchStart()
{
    if (mLobby.IsLobbyActive() && IsActive())
    {
        ResetLooseness();
        SetAutomatchMode(AutomatchMode::Complete);
    }
}

bool Automatch::AnswerPrompt(bool createsGame)
{
    if (mMode != AutomatchMode::AskToCreate)
    {
        return false;
    }
    (createsGame ? mAccepts : mDeclines) = true;
    return true;
}

// Hosting

u32 Automatch::GetTargetPlayers() const
{
    const LobbyMemberList *members = mLobby.GetMembers();
    if (!members)
    {
        return mMost;
    }
    const u32 most = std::min<u32>(members->mBlock.mCapacity, mMost);
    const u32 fewest = std::clamp(std::max(members->GetTeamCount(), std::min(mFewest, most)), 1u, most);
    const f32 left = std::clamp(
        (gAutomatchTuning.mFullTime + gAutomatchTuning.mRampTime - mHostTime) / gAutomatchTuning.mRampTime, 0.0f, 1.0f);
    return fewest + u32(std::lround(left * f32(most - fewest)));
}

void Automatch::CountPlayers()
{
    LobbyMemberList *members = mLobby.IsLobbyActive() ? mLobby.GetMembers() : nullptr;
    if (!members)
    {
        return;
    }
    const u32 count = members->GetCount();
    mGrowthTime = count > mLastMembers ? 0 : mGrowthTime;
    mLastMembers = count;
    const u32 target = GetTargetPlayers();
    const u8 flags = u8((members->mBlock.mFlags & kAutomatchLobby) | (count < target ? target - count : 0));
    if (members->mBlock.mFlags != flags)
    {
        members->mBlock.mFlags = flags;
        members->mIsBlockChanged = true;
    }
}

void Automatch::BeginHosting()
{
    mHasOwnLobby = true;
    mHostTime = mGrowthTime = 0;
    mLastMembers = 0;
    SetAutomatchMode(AutomatchMode::Hosting);
}

void Automatch::StepHosting()
{
    const LobbyMemberList *members = mLobby.GetMembers();
    if (!mLobby.IsLobbyActive())
    {
        if (!mHasOwnLobby)
        {
            mHostLobby();
        }
        SetAutomatchMode(mHasOwnLobby ? AutomatchMode::Off : AutomatchMode::Creating); // the player has left it
        return;
    }
    const u32 count = members->GetCount();
    const bool isEnough = count >= GetTargetPlayers() &&
                          (count == members->mBlock.mCapacity || mGrowthTime > gAutomatchTuning.mGrace) && count > 1;
    if (isEnough || IsStartingGame(mLobby.GetState()))
    {
        ResetLooseness();
        SetAutomatchMode(AutomatchMode::Complete);
    }
    else if (mModeTime > (count <= 1 ? gAutomatchTuning.mHostsAlone : gAutomatchTuning.mHostsOthers))
    {
        Loosen();
        StartAutomatchSearch();
    }
}

void Automatch::StepCreating()
{
    if (mLobby.GetState() == LobbyState::Idle)
    {
        SetAutomatchMode(AutomatchMode::Failed);
    }
    else if (mLobby.GetState() != LobbyState::Creating)
    {
        MarkLobby(true);
        BeginHosting();
    }
}

// Searching

void Automatch::StepSearching()
{
    if (mLobby.GetSearchState() == SearchState::Complete)
    {
        mSearchEnd = gFrameTimer.mMilliseconds;
        if (mObserver)
        {
            mObserver->OnAutomatchFound(mLobby.GetSearchResults().GetCount());
        }
        SetAutomatchMode(AutomatchMode::Choosing);
    }
}

/// If two hosts find each other, only one may move to the other.
static bool IsWorthMoving(const PlayerSlot &game, const LobbyMemberList &own, u64 ownUser)
{
    return game.mAdvert.mMembers > own.GetCount() || (game.mAdvert.mMembers == own.GetCount() && game.mHost < ownUser);
}

/// Chooses the best game, and among equal ones the one with most players.
const PlayerSlot *Automatch::SelectAutomatchCandidate(u32 &outIndex) const
{
    const PlayerSlot *best = nullptr;
    const LobbyMember *own = mLobby.IsLobbyActive() ? mLobby.FindLocalLobbyMember() : nullptr;
    const SearchResults &results = mLobby.GetSearchResults();
    const u32 count = results.GetCount();
    // Players who search at the same time shouldn't all try the same one of equal games.
    const u32 first = static_cast<u32>(RandomIntInRange(0, static_cast<i32>(count) - 1));
    for (u32 step = 0; step < count; ++step)
    {
        const u32 i = (first + step) % count;
        const PlayerSlot &game = *results.GetPlayerSlot(i);
        const bool isOpen = game.mAdvert.mMembers < game.mAdvert.mCapacity && !game.mAdvert.mHasPassword &&
                            !game.mHasFailedRecently &&
                            std::find(mTried.begin(), mTried.end(), game.mHost) == mTried.end();
        const f32 score = ScoreSearchResult(game);
        if (!isOpen || score < mThreshold || (own && !IsWorthMoving(game, *mLobby.GetMembers(), own->mUser)))
        {
            continue;
        }
        const f32 bestScore = best ? ScoreSearchResult(*best) : -1;
        if (score > bestScore || (score == bestScore && game.mAdvert.mMembers > best->mAdvert.mMembers))
        {
            best = &game;
            outIndex = i;
        }
    }
    return best;
}

void Automatch::StepChoosing()
{
    if (f32(gFrameTimer.mMilliseconds - mSearchEnd) > gAutomatchTuning.mStaleResults * 1000)
    {
        StartAutomatchSearch();
    }
    else if (SelectAutomatchCandidate(mCandidate))
    {
        if (mLobby.GetState() != LobbyState::Idle)
        {
            mLobby.LeaveLobby(DisconnectReason::ClientQuit);
        }
        mSearchesFromLobby = false;
        mIsJoining = false;
        SetAutomatchMode(AutomatchMode::Joining);
    }
    else
    {
        mAccepts = mDeclines = false;
        mPromptTime = 0;
        SetAutomatchMode(mLobby.IsLobbyActive() ? AutomatchMode::Hosting : AutomatchMode::AskToCreate);
    }
}

void Automatch::StepJoining()
{
    const LobbyState state = mLobby.GetState();
    if (!mIsJoining)
    {
        const PlayerSlot *game = mLobby.GetSearchResults().GetPlayerSlot(mCandidate);
        if (state != LobbyState::Idle)
        {
            return; // still leaving its own lobby
        }
        mIsJoining = game && mTried.GrowAndAppend(game->mHost);
        if (mIsJoining)
        {
            mLobby.SetLobbyPassword(u"");
            mLobby.JoinSearchResult(mCandidate);
            return;
        }
    }
    if (state == LobbyState::Idle) // joining has failed
    {
        mLobby.ClearError();
        SetAutomatchMode(AutomatchMode::Choosing);
    }
    else if (state == LobbyState::PreGame)
    {
        SetAutomatchMode(AutomatchMode::Joined);
    }
}

void Automatch::StepAskToCreate()
{
    constexpr i32 kLevelInLocalNetwork = 10; // everybody is near enough to host
    if (mDeclines || kLevelInLocalNetwork < mRequiredLevel)
    {
        SetAutomatchMode(AutomatchMode::Waiting);
    }
    else if (mAccepts)
    {
        mHasOwnLobby = false;
        SetAutomatchMode(AutomatchMode::Hosting);
    }
}

void Automatch::StepWaiting()
{
    if (mModeTime > gAutomatchTuning.mSearchInterval)
    {
        Loosen();
        StartAutomatchSearch();
    }
}

/// The lobby has closed, or the player has left it.
void Automatch::GoOnWithoutLobby()
{
    const DisconnectReason reason = mLobby.GetError();
    if (reason == DisconnectReason::None || reason == DisconnectReason::ClientQuit)
    {
        ResetLooseness();
        SetAutomatchMode(AutomatchMode::Off);
    }
    else if (mLobby.GetState() == LobbyState::Idle) // until then its links are still closing
    {
        const u64 lostHost = mTried[mTried.GetCount() - 1];
        mLobby.ClearError();
        mPromptTime = 0;
        Loosen();
        StartAutomatchSearch();
        (void)mTried.GrowAndAppend(lostHost); // he may have kicked the player, or may still be found for a while
    }
}

void Automatch::StepJoined()
{
    const LobbyMemberList *members = mLobby.GetMembers();
    if (!members)
    {
        GoOnWithoutLobby();
    }
    else if (members->mIsHosting)
    {
        BeginHosting();
    }
    else if (!(members->mBlock.mFlags & kAutomatchLobby) || IsStartingGame(mLobby.GetState()))
    {
        ResetLooseness();
        SetAutomatchMode(AutomatchMode::Complete);
    }
}

/// True if the player has accepted an invitation, or has left his lobby while the search for a fuller one ran.
bool Automatch::HasPlayerGoneElsewhere() const
{
    const bool isSearching = mMode == AutomatchMode::Searching || mMode == AutomatchMode::Choosing;
    const bool hasLeft = isSearching && mSearchesFromLobby && !mLobby.IsLobbyActive();
    const bool isSearchLost = mMode == AutomatchMode::Searching && mLobby.GetSearchState() == SearchState::Idle;
    return mMode != AutomatchMode::Failed && (mLobby.IsInvited() || hasLeft || isSearchLost);
}

void Automatch::UpdateAutomatch()
{
    const u32 now = gFrameTimer.mMilliseconds;
    const f32 time = f32(now - mLastUpdate) / 1000;
    mLastUpdate = now;
    for (f32 *sum : {&mModeTime, &mHostTime, &mGrowthTime, &mPromptTime})
    {
        *sum += time;
    }
    if (!IsActive())
    {
        return;
    }
    if (HasPlayerGoneElsewhere())
    {
        ResetLooseness();
        SetAutomatchMode(AutomatchMode::Off);
        return;
    }
    CountPlayers();
    switch (mMode)
    {
    case AutomatchMode::Searching:
        StepSearching();
        break;
    case AutomatchMode::Joining:
        StepJoining();
        break;
    case AutomatchMode::Hosting:
        StepHosting();
        break;
    case AutomatchMode::Choosing:
        StepChoosing();
        break;
    case AutomatchMode::AskToCreate:
        StepAskToCreate();
        break;
    case AutomatchMode::Waiting:
        StepWaiting();
        break;
    case AutomatchMode::Creating:
        StepCreating();
        break;
    case AutomatchMode::Joined:
        StepJoined();
        break;
    default:
        break;
    }
}
}
