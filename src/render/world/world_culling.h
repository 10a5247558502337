#pragma once

// Finds the world instances that the current view sees: WorldInstanceSet::mVisible. A job does it while the main thread
// continues its frame.
//
// Main thread.

namespace Kovra
{
/// Start-up.
void CreateWorldCullingJob();
/// Shut-down, before the task system.
void ShutdownWorldInstances();

/// Each frame, once the camera is final.
void KickWorldInstanceCulling();

/// Call it before the marks are read. Does all the work if the view has changed since, or if no job was started.
void FinishWorldInstanceCulling();

/// Waits until no job runs, without finishing the work.
void WaitForWorldCulling();
}
