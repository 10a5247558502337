#pragma once

// Shows what the player must know while he plays: his health, his ammunition, how wide his shots scatter, from where he
// is hit. Pages of level data display it (data/pages/hud_pages.cpp). They read the variables of hud_state.h by their
// console names and run the commands of hud_names.cpp.
//
//     StartHUD();                       // a step of start-up
//     UpdateHUD();                      // each frame of a level, once its entities have moved
//     ShowHUDTemporarily();             // weapon and rounds, for a few seconds
//     GetHUDPrompts().AddPrompt(...)    // prompts.h
//
// Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
/// Registers all console names of the HUD.
void StartHUD();

/// Follows the character of this machine's player.
void UpdateHUD();
/// Call when a level ends or restarts.
void ResetHUD();

/// Shows the weapon and its rounds.
void ShowHUDTemporarily();

/// Shows the player what he has to do, and where, when he asks for it.
void PulseHudMarkers();
}
