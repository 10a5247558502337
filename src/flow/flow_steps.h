#pragma once

// Steps that run when the program, the front end or a level begins and ends. Most of them belong to other subsystems:
// the tables in flow_steps.cpp list them in their order, and new steps are entered there. Tasks of a frame are in
// update_tasks.cpp.
//
// Main thread.

#include "core/startup/flow_step.h"

namespace Kovra
{
enum class ApplicationState : i32;
enum class LevelState : i32;

enum class Moment : u8
{
    Enter,
    Leave,
};
void RunApplicationSteps(ApplicationState state, Moment moment);
void RunLevelSteps(LevelState state, Moment moment);

/// Keeps everything that the program has loaded so far beyond the end of levels.
void KeepStartupData();

/// Activates the loaded entities, when a level or the front end begins.
void StartWorld();

/// Runs one frame of a level that is played.
void UpdateLevel();

/// Forgets what has happened in the level, and keeps its files. Call it before a saved state is read.
void ForgetLevelPlay();

/// Ends a running load, forgets the level, and drops what its files have brought. Call it before others are loaded.
void PrepareLevelLoad();

/// Removes everything of a level that is over, its files last.
void TearDownLevel();
}
