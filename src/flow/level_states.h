#pragma once

// A level from its first file to its end. Any code may request another state; the change happens at the top of the next
// frame. A single player's game goes
//
//     Load, CountDown, Synchronise, WaitForPlayers, StartWorld, FadeIn, Play, Results
//
// and from there to the front end, or through End to the next level. The others are for clients of a network game,
// which wait for their host, and for going back to a checkpoint. What belongs to other subsystems when a state is
// entered or left stands in flow_steps.cpp.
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
DisconnectReason GetLevelEndReason();
/// Whether the last level couldn't be loaded. True only once: the menus tell the player.
bool TakeLevelFailure();

/// The game's rules say that its goal is reached, or lost.
void SetLevelComplete(bool isComplete);
bool IsLevelComplete();

/// Back to the menus, from a level or on the way to one.
void ReturnToFrontEnd();
/// After the results: the level that was selected meanwhile.
void ContinueToNextLevel();
/// From the last checkpoint, or from the start.
void RequestLevelRestart(bool fromCheckpoint);

/// MD5 digest of the level's file, the same on all machines of a game.
Span<const u8> GetLevelDigest();

/// Seconds of game time since the level was entered.
f32 GetLevelPlayTime();

// For application states and their steps.
void ResetLevelPlayState();
void RunLevelPlayState();
void LeaveLevelStates();
void StartLevelSync();
void RunLevelStartSync();
void LoadLevelSet();
void ShowRestoreScreen();
void CountPlayTime();
}
