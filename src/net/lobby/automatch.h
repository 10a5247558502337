#pragma once

// Finds a game automatically. It searches, joins the best game that is good enough, and hosts one if there is none.
// While nobody joins, it keeps searching with lower requirements, so that two players who both host find each other.
//
//     Searching -> Choosing -> Joining -> Joined -> Complete
//                           -> AskToCreate -> Creating -> Hosting -> Complete, or Searching again
//                                          -> Waiting -> Searching
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "core/types.h"
#include "net/lobby/automatch_tuning.h"

namespace Kovra
{
class Lobby;
struct PlayerSlot;

enum class AutomatchMode : u32
{
    Off,
    Searching,
    Joining,
    Hosting,
    Choosing,
    AskToCreate, // waits for AnswerPrompt
    Waiting,
    Creating,
    Joined,
    Complete,
    Failed,
};

/// Shows the progress to the player.
class AutomatchObserver
{
public:
    virtual void OnAutomatchBegun() = 0;
    virtual void OnAutomatchMode(AutomatchMode oldMode, AutomatchMode mode) = 0;
    virtual void OnAutomatchFound(u32 games) = 0;

protected:
    ~AutomatchObserver() = default;
};

class Automatch
{
public:
    /// hostLobby: opens a lobby with the usual settings. isWanted: returns true if this machine can play that game.
    Automatch(Lobby &lobby, void (*hostLobby)(), bool (*isWanted)(const PlayerSlot &game))
        : mLobby(lobby), mHostLobby(hostLobby), mIsWanted(isWanted)
    {
    }
    Automatch(const Automatch &) = delete;
    Automatch &operator=(const Automatch &) = delete;

    void SetObserver(AutomatchObserver *observer) { mObserver = observer; }
    /// Sets how many players a host waits for.
    void SetAutomatchPlayerLimits(u32 fewest, u32 most);

    void BeginAutomatch();
    /// Also leaves the lobby.
    void CancelAutomatch();
    /// Host: starts with the players who are there.
    void ForceAutomatchStart();
    /// Passes on the player's answer in AskToCreate. Returns false in other modes.
    bool AnswerPrompt(bool createsGame);
    /// Once a frame.
    void UpdateAutomatch();

    AutomatchMode GetMode() const { return mMode; }
    bool IsActive() const { return mMode != AutomatchMode::Off && mMode != AutomatchMode::Complete; }
    /// The minimum rating of a game, 0 to 1.
    f32 GetThreshold() const { return mThreshold; }
    u32 GetTargetPlayers() const;

private:
    void SetAutomatchMode(AutomatchMode mode);
    void StartAutomatchSearch();
    void Loosen();
    void ResetLooseness();
    void MarkLobby(bool isAutomatch);
    const PlayerSlot *SelectAutomatchCandidate(u32 &outIndex) const;
    bool HasPlayerGoneElsewhere() const;
    void CountPlayers();
    void BeginHosting();
    void GoOnWithoutLobby();

    void StepSearching();
    void StepChoosing();
    void StepJoining();
    void StepHosting();
    void StepAskToCreate();
    void StepWaiting();
    void StepCreating();
    void StepJoined();

    Lobby &mLobby;
    void (*const mHostLobby)();
    bool (*const mIsWanted)(const PlayerSlot &game);
    AutomatchObserver *mObserver = nullptr;

    AutomatchMode mMode = AutomatchMode::Off;
    u32 mLastUpdate = 0; // milliseconds
    // Seconds
    f32 mModeTime = 0;
    f32 mHostTime = 0;   // since this machine hosts
    f32 mGrowthTime = 0; // since the last player joined
    f32 mPromptTime = 0;

    f32 mThreshold = gAutomatchTuning.mThreshold;
    i32 mRequiredLevel = gAutomatchTuning.mHostLevel; // of this machine as a host
    u32 mLastMembers = 0;
    u32 mSearchEnd = 0; // milliseconds
    u32 mCandidate = 0;
    bool mIsJoining = false;
    bool mHasOwnLobby = false; // created, or taken over from another host
    bool mSearchesFromLobby = false;
    bool mAccepts = false;
    bool mDeclines = false;
    DynamicArray<u64> mTried; // hosts, since the last search
    u32 mFewest = 6;
    u32 mMost = 12;
};
}
