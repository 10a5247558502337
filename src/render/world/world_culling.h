#pragma once

// Finds the world instances that the current view sees: WorldInstanceSet::mVisible. A job does it while the main thread
// goes on with its frame.
//
// Main thread.

namespace Kovra
{
/// Start-up.
void CreateWorldCullingJob();
/// Shut-down, before the task system.
void ShutdownWorldInstances();

/// Each frame, once the camera stands.
void KickWorldInstanceCulling();

/// Before anybody reads the marks. Does all the work when the view has changed since, or nobody has begun.
void FinishWorldInstanceCulling();

/// Only that no job runs any more.
void WaitForWorldCulling();
}
