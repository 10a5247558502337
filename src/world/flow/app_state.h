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

/// The shape of the picture that cameras and 2D layout use, as width / height. Nothing for values that aren't above 0.
void SetDisplayAspect(f32 width, f32 height);
f32 GetDisplayAspect();

/// The world with everything over it, as a whole frame.
void DrawWorldFrame();

/// "Player.UsingGamePad"
void RegisterGamePadFlag();
}
