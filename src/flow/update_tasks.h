#pragma once

// What happens in each frame of a level and of the front end, whose menus stand in a small level of their own. The
// tasks and their order are one table in update_tasks.cpp: whoever builds one enters its function there.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
void RunUpdateTasks();

/// Turns the tasks on that only levels need: players, bullets, HUD. Calling it twice does no harm.
void SetLevelHooks(bool isInLevel);

/// The task that also runs while a level fades in: screen fade, effects, surroundings.
void RunWorkerTask();
}
