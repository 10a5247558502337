#pragma once

// What the program starts and stops, in order. Each subsystem has its lines in the tables of startup_lists.cpp: a new
// one enters its function there. The order may not change, because later steps build on earlier ones.
//
// Main thread.

namespace Kovra
{
/// Console, tasks, clocks, files, device: what everything else stands on.
void RunCoreInitialisers();

/// What the loader thread and the data files need.
void RunLoaderInitialisers();

/// The subsystems, from display settings to world geometry.
void RunSubsystemInitialisers();

/// The other way: world and renderer first.
void ShutdownSubsystems();

/// Asks the program to end, through the hook that a start-up step installs.
void RequestQuit();
}
