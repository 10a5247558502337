#pragma once

// Reads the game's data in the background while the main thread goes on drawing.
//
//     ResetLoadQueue();
//     QueueLoadFile("GUIMenu\\in_game.gui");
//     QueueNeededFile("Envs\\Test\\Test.pc");
//     RequestLoadSet("InGame", 3);
//     ... each frame: ServiceLoader(), until IsLoaderIdle()
//     FinishLoading();
//
// A thread reads the files in order. Chunks that belong to the main thread are handed to ServiceLoader, which reads
// them for 10 ms a frame; a load ends when none is left. Then it waits for "Load.ReadyToContinue", which the code that
// requested the load has to set, and for the loading screen to close (loading_screen.h).
//
// There is one load at a time. The queue belongs to the thread from the request to the end of the load.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Start-up, after the console. Without a thread ServiceLoader reads everything at once: for tests that drive the
/// clock.
void InitAsyncLoader(bool withoutThread);

/// Ends a running load, and the thread.
void ShutdownAsyncLoader();

/// Forgets the last load. Ends it first if it still runs.
void ResetLoadQueue();

// Up to 20 entries. These return false if there are more, or while something is loading. digest: 16 bytes, set to 0 by
// the caller, which take up the file's MD5 digest; complete when the load is. Several files may share them.

/// Silently skips missing files.
bool QueueLoadFile(const char *path, u8 *digest = nullptr);
/// If the file is missing, tells the player on the console.
bool QueueNeededFile(const char *path, u8 *digest = nullptr);
/// callback: called between two files, on the loader thread.
bool QueueLoadCallback(void (*callback)());

/// Starts loading into a set, which is opened if need be. Everything that the main thread itself loads from now on
/// belongs to the set too. The load isn't ready to continue until SetReadyToContinue says so.
void RequestLoadSet(const char *name, u32 group);

/// Sets "Load.ReadyToContinue": the loading screen may close.
void SetReadyToContinue(bool isReady);

/// Returns true while files are being read.
bool IsLoading();
/// Returns true if the last load lacks something that it needed: a file was missing or couldn't be read to its end.
bool IsLoadIncomplete();
/// Returns true if there is nothing to do, or if only FinishLoading is missing.
bool IsLoaderIdle();

/// Does one step. Call once a frame while the loader isn't idle.
void ServiceLoader();

/// Closes the loading screen, and ends the load.
void FinishLoading();

/// Skips everything that isn't read yet. The load then ends like any other, but soon.
void AbortLoading();
/// Aborts the load, and waits for its end.
void StopLoading();

/// If off, "Load.Progress" stays 0 during the loads that are requested from now on.
void SetProgressTracking(bool isOn);

/// Loads a file at once, into a set that is opened if need be.
bool LoadChunkFileInGroup(const char *path, const char *set, u32 group);
}
