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
// them for 10 ms a frame; a load ends when none is left. Then it waits for "Load.ReadyToContinue", which whoever
// started the load has to set, and for the loading screen to close (loading_screen.h).
//
// There is one load at a time. The queue is the thread's from the request to the end of the load.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Start-up, after the console. Without a thread ServiceLoader reads everything at once: for tests that drive the
/// clock.
void InitAsyncLoader(bool withoutThread);

/// Ends a load that runs, and the thread.
void ShutdownAsyncLoader();

/// Forgets the last load; one that runs ends first.
void ResetLoadQueue();

// Up to 20 entries. False when there are more, or when something is loading. digest: 16 bytes, begun as 0, which
// take up the file's MD5 digest; complete when the load is. Several files may share them.

/// Missing files are skipped without a word.
bool QueueLoadFile(const char *path, u8 *digest = nullptr);
/// The same, but the console tells the player when it is missing.
bool QueueNeededFile(const char *path, u8 *digest = nullptr);
/// Called between two files, on the loader thread.
bool QueueLoadCallback(void (*callback)());

/// Begins to load into a set, which is opened if need be. What the main thread itself loads from now on belongs to the
/// set too. The load isn't ready to continue until somebody says so.
void RequestLoadSet(const char *name, u32 group);

/// "Load.ReadyToContinue": the loading screen may close.
void SetReadyToContinue(bool isReady);

/// Files are still being read.
bool IsLoading();
/// The last load lacks something that it needed: the file is missing or can't be read to its end.
bool IsLoadIncomplete();
/// Nothing to do, or all done and only FinishLoading is missing.
bool IsLoaderIdle();

/// One step. Once a frame while the loader isn't idle.
void ServiceLoader();

/// Closes the loading screen. The load is over.
void FinishLoading();

/// Leaves out what isn't read yet. The load then ends like any other, but soon.
void AbortLoading();
/// The same, and waits for the end.
void StopLoading();

/// "Load.Progress" stays 0 during the loads that are requested from now on.
void SetProgressTracking(bool isOn);

/// Loads a file at once, into a set that is opened if need be.
bool LoadChunkFileInGroup(const char *path, const char *set, u32 group);
}
