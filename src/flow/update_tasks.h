#pragma once

// The tasks of each frame of a level, and of the front end, whose menus stand in a small level of their own. One table
// in update_tasks.cpp lists them in their order, and new tasks are entered there.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
void RunUpdateTasks();

/// Switches the tasks that only levels need: players, bullets, HUD. Calling it twice does no harm.
void SetLevelHooks(bool isInLevel);

/// Runs the task that is also needed while a level fades in: screen fade, effects, surroundings.
void RunWorkerTask();
}
