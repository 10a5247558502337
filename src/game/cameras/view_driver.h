#pragma once

// Which camera the player looks through. The first of these that there is:
//
//     the fly camera, a cutscene, a running bullet camera, the player's own when he watches others,
//     that of his character, the player's own
//
// Only this updates them. Main thread.

#include "core/types.h"

namespace Kovra
{
/// Once a frame, after everything has moved.
void UpdatePlayerView();
/// Whether a cutscene shows the player something else. Its owner enters it; null: never.
extern bool (*gHasCutsceneView)();
inline bool SeesCutscene()
{
    return gHasCutsceneView && gHasCutsceneView();
}

/// The camera of the player's character follows another one: takesLook: as that looks, else slowly turning to its aim.
/// kNoEntity: his own again. False when it is his own, or nobody.
bool SetRemoteCamera(EntityId id, bool takesLook);
/// Start-up: its console command.
void RegisterRemoteCamera();
}
