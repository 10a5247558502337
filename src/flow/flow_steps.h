#pragma once

// What is to be done when the program, the front end or a level begins and ends. Most of it belongs to other
// subsystems: the tables in flow_steps.cpp name it in the order in which it happens, and whoever builds a step enters
// its function there. Tasks of a frame are in update_tasks.cpp.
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

/// Keeps what the program has loaded so far beyond the end of levels.
void KeepStartupData();

/// Activates the entities that were loaded: a level begins, or the front end.
void StartWorld();

/// One frame of a level that is played.
void UpdateLevel();

/// Forgets what has happened in the level, and keeps its files. Call it before a saved state is read.
void ForgetLevelPlay();

/// Ends a load that runs, forgets the level, and drops what its files have brought. Call it before others are loaded.
void PrepareLevelLoad();

/// The level is over: everything of it goes, at last its files.
void TearDownLevel();
}
