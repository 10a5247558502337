#pragma once

// Console names by which the HUD and the in-game menus ask for checkpoints, subtitles and the warm-up.
//
// Main thread.

namespace Kovra
{
void RegisterLevelCommands();

/// What the HUD shows from now on; at most 511 characters. Owner of the texts: dialogue.
void SetSubtitle(const char16_t *text);

/// "Dravik2.HUD.ShowSubtitles": in a level, from the player's start to its end.
void SetSubtitlesShown(bool areShown);

/// "Dravik2.MP.WarmupTime", each frame.
void UpdateWarmup();
}
