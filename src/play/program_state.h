#pragma once

// The state of the whole program. Any code may request another state; flow/app_state.h makes the change at the
// top of the next frame.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum class ApplicationState : i32
{
    Startup, // start-up screens, common data
    InLevel, // level_state.h
    LevelStartSync,
    Quit,
    FrontEnd,
};

void RequestApplicationState(ApplicationState state);
/// Ends the program, which then returns 1, so that the script or launcher that started it notices.
void EndWithFailure();
ApplicationState GetApplicationState();

/// Returns to the menus, from a level or while one loads.
void ReturnToFrontEnd();

// Only for the game flow
ApplicationState GetRequestedApplicationState();
void SetApplicationState(ApplicationState state);
bool HasFailed();
}
