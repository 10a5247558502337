#pragma once

// Runs the program's frames and its states, which any code may request (play/program_state.h). flow_steps.cpp lists
// what happens when a state is entered or left.
//
//     ResetApplicationState(); // start-up, before everything else
//     InitAsyncLoader(false);  // async_loader.h
//     InitGame();              // core_commands.h, after all subsystems
//     while (RunFrame())
//     {
//     }
//     ShutdownGameFlow();      // before the first subsystem is shut down
//
// Main thread.

#include "play/program_state.h"

namespace Kovra
{
/// Runs one frame. Returns false to end the main loop.
bool RunFrame();

/// Resets the state, as the program may start several times in one process.
void ResetApplicationState();

/// Leaves the program's present state, and ends the loader.
void ShutdownGameFlow();

/// Registers "Player.UsingGamePad".
void RegisterGamePadFlag();
}
