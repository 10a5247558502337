#pragma once

// A level from its first file to its end. Any code may request another state (play/level_state.h); the change happens
// at the top of the next frame. A single player's game goes
//
//     Load, CountDown, Synchronise, WaitForPlayers, StartWorld, FadeIn, Play, Results
//
// and from there to the front end, or through End to the next level. The others are for clients of a network game,
// which wait for their host, and for going back to a checkpoint. flow_steps.cpp lists what other subsystems do when a
// state is entered or left.
//
// Main thread.

#include "play/level_state.h"

namespace Kovra
{
/// Restarts the level from the last checkpoint, or from its start.
void RequestLevelRestart(bool fromCheckpoint);
/// Host: returns true if the restart that has begun does so from a checkpoint.
bool GoesBackToCheckpoint();

// For application states and their steps.
void ResetLevelPlayState();
void RunLevelPlayState();
void LeaveLevelStates();
void LoadLevelSet();
void ShowRestoreScreen();
}
