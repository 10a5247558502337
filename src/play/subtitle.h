#pragma once

// What is being said, as the HUD shows it: "Dravik2.HUD.SubtitlesPopFn" prints it, "Dravik2.HUD.ShowSubtitles" says
// whether there is anybody to read it.
//
// Main thread.

namespace Kovra
{
/// From now on; at most 511 characters. Owner of the texts: dialogue.
void SetSubtitle(const char16_t *text);
/// "" while nothing is said, and for a player who doesn't want to read it.
const char16_t *GetSubtitle();

/// The player's options. `inPlay`: not only in scenes.
void SetSubtitlesWanted(bool areWanted, bool inPlay);

/// In a level, from the player's start to its end.
void SetSubtitlesShown(bool areShown);

void RegisterSubtitleNames();
}
