#pragma once

// Console names by which the HUD and the in-game menus ask for checkpoints and the warm-up time.
//
// Main thread.

namespace Kovra
{
void RegisterLevelCommands();

/// Updates "Dravik2.MP.WarmupTime". Call each frame.
void UpdateWarmup();
}
