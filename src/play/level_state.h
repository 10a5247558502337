#pragma once

// The state of the running level, and requests that any code may make. Requests take effect at the top of the next
// frame; flow/level_states.h lists the order of the states.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum class DisconnectReason : u32;

enum class LevelState : i32
{
    None = -1,
    Load,
    CountDown,
    WaitForHost, // to be admitted
    Synchronise,
    WaitForPlayers,
    WaitForLevel, // for the host's level to run and for the local player
    StartWorld,
    FadeIn,
    Play,
    CloseMenus,
    Restore, // back to a checkpoint
    Results,
    End,
};

void RequestLevelState(LevelState state);
/// None outside levels.
LevelState GetLevelState();

/// Ends the level early and records why.
void EndLevel(DisconnectReason reason);
/// After the results: loads the level that was selected in the meantime.
void ContinueToNextLevel();

/// Set by the game's rules when the objective is reached or lost.
void SetLevelComplete(bool isComplete);
bool IsLevelComplete();

/// True if the level was read from a saved state, not only from its files.
bool IsLevelRestored();
/// True if that saved state is a checkpoint, not the level's start.
bool IsLevelFromCheckpoint();
/// True if the player continued that checkpoint from the menus and may have forgotten what to do.
bool IsLevelContinued();

/// True once after a level couldn't be loaded: the menus tell the player.
bool TakeLevelFailure();
/// Returns why the last level ended early, and None from then on.
DisconnectReason TakeEndReason();

/// The data from which the running level was created.
enum class LevelOrigin : u8
{
    Files,
    LevelStart, // the state saved at the level's start
    Checkpoint,
};

/// Written only by the game flow. Reset whenever a level is loaded.
struct LevelProgress
{
    static constexpr u32 kDigestSize = 16;

    LevelState mState = LevelState::None;
    LevelState mRequested = LevelState::None;
    DisconnectReason mEndReason = {};
    LevelOrigin mOrigin = LevelOrigin::Files;
    bool mIsContinued = false; // the checkpoint was continued from the menus
    bool mIsComplete = false;
    bool mHasNextLevel = false;
    u8 mDigest[kDigestSize]{}; // of the level's files; the same on all machines of a game
};
extern LevelProgress gLevelProgress;

void NoteLevelFailure();
}
