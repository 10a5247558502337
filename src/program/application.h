#pragma once

#include "core/types.h"

// The program's life: command line, working folder, window, start-up lists, frames, shut-down. main.cpp calls
// RunApplication; tests and the scripted play of CI start and step the same program themselves.
//
// Main thread.

namespace Kovra
{
/// The whole life. Returns the exit code.
i32 RunApplication(i32 argumentCount, char **arguments);

/// Everything before the first frame. `commandLine` is one text: options, grouped by double quotes. False: the program
/// can't run, and nothing has to be shut down. `dataFolder`: for a caller that isn't installed beside the data.
bool StartApplication(const char *commandLine, const char *dataFolder = nullptr);

/// Window messages, then one frame. False: the program has ended.
bool StepApplication();

/// After the last frame.
void StopApplication();

/// The folder above the one that holds the executable: data paths start there. ".." for a path without folders.
void FindWorkingFolder(const char *executablePath, char *folder, u32 size);
}
