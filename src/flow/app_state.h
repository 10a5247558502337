#pragma once

// What the program as a whole is doing. Any code may request another state; the change happens at the top of the next
// frame. What is done when a state is entered or left stands in flow_steps.cpp.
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

#include "core/types.h"

namespace Kovra
{
enum class ApplicationState : i32
{
    Startup, // start-up screens, common data
    InLevel, // level_states.h
    LevelStartSync,
    Quit,
    FrontEnd,
};

void RequestApplicationState(ApplicationState state);

ApplicationState GetApplicationState();

/// One frame. False ends the main loop.
bool RunFrame();

/// The program may start several times in one process.
void ResetApplicationState();

/// Leaves the state that the program is in, and ends the loader.
void ShutdownGameFlow();

/// The shape that cameras of cutscenes give their picture, as width / height: black bars fill the rest.
void SetLetterboxAspect(f32 aspect);
f32 GetLetterboxAspect();

/// "Player.UsingGamePad"
void RegisterGamePadFlag();

void ListUnbuiltFrameSteps();
}
