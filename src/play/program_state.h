#pragma once

// What the program as a whole is doing. Any code may request another state; flow/app_state.h makes the change at the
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
ApplicationState GetApplicationState();

/// Back to the menus, from a level or on the way to one.
void ReturnToFrontEnd();

// For the game flow alone
ApplicationState GetRequestedApplicationState();
void SetApplicationState(ApplicationState state);
}
