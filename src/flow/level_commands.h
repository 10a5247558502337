#pragma once

// Console names by which the HUD and the in-game menus ask for checkpoints and the warm-up.
//
// Main thread.

namespace Kovra
{
void RegisterLevelCommands();

/// "Dravik2.MP.WarmupTime", each frame.
void UpdateWarmup();
}
