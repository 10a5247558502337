#pragma once

#include "core/types.h"

// The program's life: command line, working folder, window, start-up lists, frames, shut-down. main.cpp calls
// RunApplication; tests and the scripted play of CI start and step the same program themselves.
//
// Main thread.

namespace Kovra
{
/// Runs the whole program. Returns the exit code.
i32 RunApplication(i32 argumentCount, char **arguments);

/// Does everything before the first frame. `commandLine` is one text: options, grouped by double quotes. Returns false
/// if the program can't run; nothing has to be shut down then. `dataFolder`: for a caller that isn't installed beside
/// the data.
bool StartApplication(const char *commandLine, const char *dataFolder = nullptr);

/// Handles window messages, then runs one frame. Returns false if the program has ended.
bool StepApplication();

/// Shuts the program down after the last frame.
void StopApplication();

/// Gets the folder above the one that holds the executable: data paths start there. ".." for a path without folders.
void FindWorkingFolder(const char *executablePath, char *folder, u32 size);
}
