#pragma once

// The current subtitle, as the HUD shows it. "Dravik2.HUD.SubtitlesPopFn" prints it, "Dravik2.HUD.ShowSubtitles" says
// whether subtitles are shown.
//
// Main thread.

namespace Kovra
{
/// Replaces the subtitle; at most 511 characters. Owner of the texts: dialogue.
void SetSubtitle(const char16_t *text);
/// Returns "" while nobody speaks or if the player has turned subtitles off. inPlay: outside cutscenes, where they have
/// an option of their own.
const char16_t *GetSubtitle(bool inPlay = false);

/// Sets the player's options. `inPlay`: also outside cutscenes.
void SetSubtitlesWanted(bool areWanted, bool inPlay);

/// True in a level, from the player's start to the level's end. Clears the subtitle.
void SetSubtitlesShown(bool areShown);

void RegisterSubtitleNames();
}
