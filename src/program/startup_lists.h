#pragma once

// The steps that start and stop the program, in order. Each subsystem has its lines in the tables of startup_lists.cpp:
// a new one adds its function there. The order may not change, because later steps build on earlier ones.
//
// Main thread.

namespace Kovra
{
/// Console, tasks, clocks, files, device: the base of everything else.
void RunCoreInitialisers();

/// The steps that the loader thread and the data files need.
void RunLoaderInitialisers();

/// The subsystems, from display settings to world geometry.
void RunSubsystemInitialisers();

/// Shuts down in reverse: world and renderer first.
void ShutdownSubsystems();

/// Asks the program to end, through the hook that a start-up step installs.
void RequestQuit();
}
