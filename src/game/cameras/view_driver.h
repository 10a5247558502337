#pragma once

// Chooses the camera through which the player looks. The first of these that there is:
//
//     the fly camera, a cutscene, a running bullet camera, the player's own when he watches others,
//     that of his character, the player's own
//
// Only this file updates the cameras. Main thread.

#include "core/types.h"

namespace Kovra
{
/// Once a frame, after everything has moved.
void UpdatePlayerView();
/// Returns true while a cutscene shows the player something else. Set by its owner; null: never.
extern bool (*gHasCutsceneView)();
inline bool SeesCutscene()
{
    return gHasCutsceneView && gHasCutsceneView();
}

/// Makes the camera of the player's character follow another one. takesLook: it takes over that one's look, else it
/// turns slowly to its aim. kNoEntity: it follows his own again. Returns false if it follows his own, or nobody.
bool SetRemoteCamera(EntityId id, bool takesLook);
/// Start-up: its console command.
void RegisterRemoteCamera();
}
