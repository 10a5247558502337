#pragma once

// How far the level has come that is played, and what anybody may ask of it. What is asked happens at the top of the
// next frame: flow/level_states.h says in which order the states come.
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
    WaitForLevel, // the host's, and the own player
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

/// The level can't go on.
void EndLevel(DisconnectReason reason);
/// After the results: the level that was selected meanwhile.
void ContinueToNextLevel();

/// The game's rules say that its goal is reached, or lost.
void SetLevelComplete(bool isComplete);
bool IsLevelComplete();

/// The level was read from a saved state and not only from its files.
bool IsLevelRestored();
/// The same, and something has happened in it before.
bool IsLevelFromCheckpoint();
/// The same, and the player comes from the menus: he may have forgotten what he was about.
bool IsLevelContinued();

/// Whether the last level couldn't be loaded. True only once: the menus tell the player.
bool TakeLevelFailure();
/// Why the last level ended before its time. The same, None afterwards.
DisconnectReason TakeEndReason();

/// From what the level that runs was made.
enum class LevelOrigin : u8
{
    Files,
    LevelStart, // as it was then
    Checkpoint,
};

/// The game flow alone writes to it. It begins anew with each level that is loaded.
struct LevelProgress
{
    static constexpr u32 kDigestSize = 16;

    LevelState mState = LevelState::None;
    LevelState mRequested = LevelState::None;
    DisconnectReason mEndReason = {};
    LevelOrigin mOrigin = LevelOrigin::Files;
    bool mIsContinued = false; // the checkpoint that it was last read from
    bool mIsComplete = false;
    bool mHasNextLevel = false;
    u8 mDigest[kDigestSize]{}; // of the level's files, the same on all machines of a game
};
extern LevelProgress gLevelProgress;

void NoteLevelFailure();
}
