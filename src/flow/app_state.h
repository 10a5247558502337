#pragma once

// The frames of the program, and its states, which any code may request (play/program_state.h). What is done when a
// state is entered or left stands in flow_steps.cpp.
//
//     ResetApplicationState(); // start-up, before everything else
//     InitAsyncLoader(false);  // async_loader.h
//     InitGame();              // core_commands.h, after all subsystems
//     while (RunFrame())
//     {
//     }
//     ShutdownGameFlow();      // before the first subsystem goes
//
// Main thread.

#include "play/program_state.h"

namespace Kovra
{
/// One frame. False ends the main loop.
bool RunFrame();

/// The program may start several times in one process.
void ResetApplicationState();

/// Leaves the state that the program is in, and ends the loader.
void ShutdownGameFlow();

/// "Player.UsingGamePad"
void RegisterGamePadFlag();
}
