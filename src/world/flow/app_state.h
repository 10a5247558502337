#pragma once

#include "core/types.h"

// What the program as a whole is doing. Any code may request another state; the change happens at the top of the next
// frame. Main thread.

namespace Kovra
{
enum class ApplicationState : i32
{
    Startup,
    InLevel,
    LevelStartSync,
    Quit,
    FrontEnd,
};

void RequestApplicationState(ApplicationState state);

ApplicationState GetApplicationState();

/// One frame. False ends the main loop.
bool RunFrame();

/// Before the first frame: the program may start several times in one process.
void ResetApplicationState();
}
